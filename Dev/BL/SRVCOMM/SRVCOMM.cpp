#include "Dev/BL/SRVCOMM/communicator.h"
#include "Dev/Foun/export.h"

EXPORTED ICOM* CreateNew_COM() { return new Communicator; }
