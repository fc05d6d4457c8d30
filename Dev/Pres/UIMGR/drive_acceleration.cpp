#include "Dev/Pres/UIMGR/drive_acceleration.h"

bool DriveAcceleration::DownloadVardenUpdate(const char*, const wchar_t*) { return false; }
bool DriveAcceleration::ReplaceVardenUpdate() { return false; }
bool DriveAcceleration::ForceDeleteVardenUpdate() { return false; }
void DriveAcceleration::WriteVARDENT3Data(std::string, std::string, uint8_t) {}
VardenStatusInfo DriveAcceleration::GetVardenStatus() { return {}; }
