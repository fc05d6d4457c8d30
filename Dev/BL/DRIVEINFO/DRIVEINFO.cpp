// The export of the disk information library, and a manager that knows no drive yet.

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"

namespace {

class DiskInfoManager : public IDIM {
 public:
  void Release() const override { delete this; }
  void SetZOR(ISILDevIndexList*, ISILManager*) override {}
  void SetSIM(ISIM*) override {}
  void SetHOSTOPS(const ICPLManager*) override {}
  int ClaimDeviceLock(unsigned char, IDIMOwningDev**) const override { return 2; }
  int ReleaseDeviceLock(unsigned char) const override { return 2; }
  int ClaimAllDeviceLock(IDIMOwningAllDev** token) const override {
    *token = &all_;
    return 1;
  }
  int ReleaseAllDeviceLock() const override { return 1; }
  int UpdateDiskInfo() override { return 1; }
  int UpdateDiskInfoHome() override { return 1; }
  int UpdateVolumeAndPartitionInfo() override { return 1; }
  int UpdateOneDiskInfo(unsigned char) override { return 1; }
  int UpdateSMARTInfo(unsigned char) override { return 2; }
  int UpdateCleanupInfoTargetVolume(unsigned char, std::wstring, uint64_t) override { return 2; }
  unsigned GetDiskCount() const override { return 0; }
  IDIComm* GetNewDiskInfo_Common(uint64_t) const override { return nullptr; }
  IDINVMe* GetNewDiskInfo_ExtNVMe(unsigned) const override { return nullptr; }
  IDISata* GetNewDiskInfo_ExtSata(unsigned) const override { return nullptr; }
  IDIUsb* GetNewDiskInfo_ExtUSB(unsigned) const override { return nullptr; }
  IDIMM_UFD_SDC* GetNewDiskInfo_ExtSDC_UFD(unsigned) const override { return nullptr; }
  ISICommon* GetNewSmartInfo_Common(unsigned) const override { return nullptr; }
  eDIM_IntfType GetIntfTypeOfDev(unsigned) const override { return DIM_UNKNOWN; }
  const char* GetDevPath(unsigned) const override { return ""; }
  const char* GetDetail(unsigned) const override { return ""; }
  void SetIsOrvendaSSD(unsigned, bool) override {}
  void SetIsOrvendaUFD(unsigned, bool) override {}
  void SetIsOrvendaSDC(unsigned, bool) override {}
  void SetIsOrvendaSDXCNVMe(unsigned, bool) override {}
  void SetIsOrvendaSSDWithEnclosure(unsigned, bool) override {}
  void SetAuthMode(unsigned, eDIM_AuthMode) override {}
  void SetArrangedDiskIndex(unsigned) override {}
  void ResetArrangedDiskIndexVec() override {}
  std::vector<unsigned> GetArrangedDiskIndex() const override { return {}; }
  void SetTempCriteria(unsigned, unsigned, unsigned) override {}
  void SetVardenSupported(unsigned, bool, const wchar_t*) override {}
  void SetBenchProfile(unsigned, int, int, int, int, int, int, int, int, int, int, int, int, int,
                       int) override {}

 private:
  struct OwningAllDev : IDIMOwningAllDev {
    int UpdateDiskInfoHome() override { return 1; }
    int UpdateVolumeAndPartitionInfo() override { return 1; }
  };

  mutable OwningAllDev all_;
};

}  // namespace

extern "C" EXPORTED int GetNewDIM(IDIM** manager) {
  return AtBoundary(L"DRIVEINFO", __func__, 2, [&] {
    *manager = new DiskInfoManager;
    return 1;
  });
}
