// The export of the platform layer, and its manager.

#include <cerrno>
#include <string_view>

#include "Dev/CPL/HOSTOPS/disk_object.h"
#include "Dev/CPL/HOSTOPS/monitors_object.h"
#include "Dev/CPL/HOSTOPS/system_object.h"
#include "Dev/CPL/manager.h"
#include "Dev/Foun/export.h"

namespace {

class CPLMgr : public ICPLManager {
 public:
  void Release() override { delete this; }

  int CreateOSALObj(void** object, const char* id) const override {
    const int lastError = errno;
    const int result = Create(object, id ? id : "");
    errno = lastError;
    return result;
  }

 private:
  // The receiver casts to the interface, so that is what must be stored.
  static int Create(void** object, std::string_view id) {
    if (id == kCPLSystem) {
      *object = static_cast<ICPLSystem*>(new CPLSystemImplMac);
    } else if (id == kCPLPSSDAppMgmt) {
      *object = static_cast<ICPLPSSDAppMgmt*>(new CPLPSSDAppMgmtImplMac);
    } else if (id == kCPLDisk) {
      *object = static_cast<ICPLDisk*>(new CPLDiskImplMac);
    } else {
      return 2;
    }
    return 1;
  }
};

}  // namespace

extern "C" EXPORTED ICPLManager* CreateNew_CPL_Manager() { return new CPLMgr; }
