// Whether a disk node is there, and how the user gets at one that belongs to the system.

#include <cstring>

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/Transfers/raw_disk.h"
#include "mac/registry.h"

bool CheckPathExist(const std::string& path) {
  for (const char* prefix : {"/dev/rdisk", "/dev/disk"}) {
    if (path.rfind(prefix, 0) != 0) continue;
    const std::string disk = "disk" + path.substr(std::strlen(prefix));
    if (mac::IOServiceGetMatchingService(mac::IOBSDNameMatching(disk))) return true;
    TP_LOG(L"SILUX", Failure, L"CheckPathExist path left");
    return false;
  }
  return false;
}

bool MacGenericXfer::_GetAuthorization(const std::string&) {
  TP_LOG(L"SILUX", Failure, L"AuthorizationCreate failed");  // nobody can be asked yet
  return false;
}
