#include <exception>
#include <memory>
#include <string>

#include "Dev/BL/PROVLOGIC/manager.h"
#include "Dev/BL/PROVLOGIC/partition_workers.h"
#include "Dev/CPL/disk.h"
#include "Dev/CPL/system.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/logger.h"

namespace {

constexpr wchar_t kModule[] = L"PROVLOGIC";

// Behind every "error code:".
enum Code {
  kNoSystemObject = 110,
  kNoDiskSize = 124,
  kUnknownScheme = 125,
  kNoDiskObject = 126,
};

void LogError(const char* function, Code code) {
  TP_LOG_AS(function, kModule, Failure,
            "Unexpected exception, error code:T090PROVLOGIC_MODULE_CODE1" << std::to_string(code));
}

class OverProvManager : public IPROVLOGIC {
 public:
  void Release() override { delete this; }
  void SetHOSTOPS(const ICPLManager* platform) override { platform_ = platform; }

  int32_t AnalyzeVolume(uint32_t disk, bool flag) override {
    return AtBoundary(kModule, __func__, PROVLOGIC_FAILED, [&] { return Analyze(disk, flag); });
  }
  const std::vector<PARTITION_INFO_>& GetPartitionInfoList() const override { return partitions_; }
  int64_t GetBytesOfDiskSize() override { return diskSize_; }
  int64_t GetAvailableOPSize() override { return worker_ ? worker_->GetAvailableOPSize() : 0; }

  int32_t SetOP(uint32_t disk, int64_t bytes) override {
    return Change(__func__, disk, [&] { return worker_->SetOP(bytes); });
  }
  int32_t ClearOP(uint32_t disk) override {
    return Change(__func__, disk, [&] { return worker_->ClearOP(); });
  }

 private:
  int32_t Analyze(uint32_t disk, bool flag) {
    TP_LOG_AS("AnalyzeVolume", kModule, Info, "AnalyzeVolume: Start");
    if (!_GetDiskSize(disk)) {
      LogError("AnalyzeVolume", kNoDiskSize);
      return PROVLOGIC_NO_DISK_SIZE;
    }
    TP_LOG_AS("AnalyzeVolume", kModule, Info, "AnalyzeVolume: GetDiskSize: done");
    worker_ = NewWorker(disk);
    if (!worker_) {
      LogError("AnalyzeVolume", kUnknownScheme);
      return PROVLOGIC_UNKNOWN_SCHEME;
    }
    int32_t result = worker_->AnalyzeVolume(_CheckService(), flag);
    partitions_ = worker_->GetPartitionInfoList();
    if (result == PROVLOGIC_OK && !_GetDiskSize(disk)) result = PROVLOGIC_FAILED;
    TP_LOG_AS("AnalyzeVolume", kModule, Info, "AnalyzeVolume: End");
    return result;
  }

  // The drive must look as it did when the user decided. Whatever comes before `change` has passed,
  // or its result is the answer.
  template <class Work>
  int32_t Change(const char* function, uint32_t disk, Work change) {
    return AtBoundary(kModule, function, PROVLOGIC_FAILED, [&] {
      int32_t result = _CheckService();
      if (result == PROVLOGIC_OK) result = _CheckLayoutModified(disk);
      if (result == PROVLOGIC_OK) result = change();
      return result == PROVLOGIC_OK ? Analyze(disk, true) : result;
    });
  }

  int32_t _CheckLayoutModified(uint32_t disk) {
    const std::vector<PARTITION_INFO_> before = partitions_;
    const int32_t result = Analyze(disk, true);
    return result == PROVLOGIC_OK && partitions_ != before ? PROVLOGIC_LAYOUT_CHANGED : result;
  }

  // Services that work on partitions themselves must not do so now.
  int32_t _CheckService() const {
    const auto system = Platform<ICPLSystem>();
    if (!system) {
      LogError(__func__, kNoSystemObject);
      return PROVLOGIC_FAILED;
    }
    for (const char* service : {"defragsvc", "vds"}) {
      const int status = system->CheckAndSetServiceStatus(service);
      if (status == 1) return PROVLOGIC_SERVICE_STATE_1;
      if (status == 2) return PROVLOGIC_SERVICE_STATE_2;
    }
    return PROVLOGIC_OK;
  }

  bool _GetDiskSize(uint32_t disk) {
    const auto object = DiskObject(__func__);
    long long size = 0;
    if (!object || !object->GetDiskSize(disk, &size)) return false;
    diskSize_ = size;
    return true;
  }

  // For its partition table; null for one that is neither MBR nor GPT, or can't be read.
  std::unique_ptr<BasePartitionWorkerImplMac> NewWorker(uint32_t disk) const {
    const auto object = DiskObject("_GetDiskPartitionType");
    unsigned scheme = 0;
    if (!object || !object->GetDiskPartitionType(disk, &scheme)) return nullptr;
    if (scheme == BasePartitionWorkerImplMac::kGPT)
      return std::make_unique<GPTPartitionWorkerImplMac>(disk, diskSize_);
    if (scheme == BasePartitionWorkerImplMac::kMBR)
      return std::make_unique<MBRPartitionWorkerImplMac>(disk, diskSize_);
    return nullptr;
  }

  Owned<ICPLDisk> DiskObject(const char* function) const {
    auto object = Platform<ICPLDisk>();
    if (!object) LogError(function, kNoDiskObject);
    return object;
  }
  template <class Interface>
  Owned<Interface> Platform() const {
    return platform_ != nullptr ? Make<Interface>(*platform_) : nullptr;
  }

  std::vector<PARTITION_INFO_> partitions_;
  std::unique_ptr<BasePartitionWorkerImplMac> worker_;  // null before the first analysis
  int64_t diskSize_ = 0;                                // bytes
  const ICPLManager* platform_ = nullptr;
};

}  // namespace

extern "C" EXPORTED int GetNewPROVLOGIC(IPROVLOGIC** out) try {
  *out = new OverProvManager;
  return 1;
} catch (const std::exception& e) {
  TP_LOG(kModule, Failure, "std::exception[" << e.what() << "]");
  return 0;
}

// Part of the library's interface elsewhere.
extern "C" EXPORTED bool IsWow64() { return true; }
