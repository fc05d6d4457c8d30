#include "Dev/BL/DIAGLOGIC/diagnosis_manager.h"
bool DiagnosisManager::RetrieveDiskInfo(unsigned) { return false; }
