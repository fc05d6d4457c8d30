#include "outside/featmodules/authentication.h"

#include <map>
#include <string>

#include "outside/include/dauth.h"

namespace {

class Proofs : public IAuthResult {
 public:
  struct Proof {
    std::string serialNumber, firmwareRevision;
  };

  void Release() override { delete this; }
  bool IsAuthenticated(unsigned disk) override { return proofs.count(disk) != 0; }
  const char* GetAuthSerialNo(unsigned disk) override {
    return IsAuthenticated(disk) ? proofs[disk].serialNumber.c_str() : nullptr;
  }
  const char* GetAuthFWRevision(unsigned disk) override {
    return IsAuthenticated(disk) ? proofs[disk].firmwareRevision.c_str() : nullptr;
  }

  std::map<unsigned, Proof> proofs;
};

}  // namespace

Owned<IAuthResult> Authenticate(const FEATMODULES::__IAuthRequired& targets, const IDIM& drives,
                                const Storage& storage, Claims& claims) {
  const LoadedLibrary library("DAUTH");
  const auto authenticate = library.Find<AuthenticateDriveFunction>("AuthenticateDrive");
  if (authenticate == nullptr) return nullptr;

  Owned<Proofs> result(new Proofs);
  for (unsigned disk = 0; disk < drives.GetDiskCount(); ++disk) {
    if (!targets.IsTarget(disk)) continue;
    const Held claim = claims.One(disk);
    const ISILDevIndex* index = nullptr;
    if (!claim || storage.drives.GetDevIndex(&index, disk) != ZOR_OK) continue;
    const Owned<IDIComm> record(drives.GetNewDiskInfo_Common(disk));
    // Cards are found by their disk's number, and another one may have got it since the scan.
    if (record && authenticate(&storage.manager, index) == 1 && storage.drives.IsThere(disk)) {
      result->proofs[disk] = {record->GetSerialNo(), record->GetFWRevision()};
    }
  }
  return Owned<IAuthResult>(result.release());
}
