#include "outside/featmodules/authentication.h"

#include <map>
#include <string>

#include "Dev/ZOR/ZORCommon/device_objects.h"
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

// Memory cards and flash drives are found by their disk's number, and another one may have got it
// since the scan.
bool IsStillThere(const IDIComm& record, const ISILManager& manager, const ISILDevIndex& index) {
  if (index.IntfType() < ISILDevIndex::SD_CARD_USB_READER) return true;
  const auto info = Make<ISILDevInfo>(manager, index);
  if (!info || info->Execute() != DEV_OK) return false;
  const char* const serialNumber = info->GetSN();
  return serialNumber != nullptr && std::string(record.GetSerialNo()) == serialNumber;
}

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
    if (record && authenticate(&storage.manager, index) == 1 &&
        IsStillThere(*record, storage.manager, *index)) {
      result->proofs[disk] = {record->GetSerialNo(), record->GetFWRevision()};
    }
  }
  return Owned<IAuthResult>(result.release());
}
