#include "mac/machine/machine.h"
