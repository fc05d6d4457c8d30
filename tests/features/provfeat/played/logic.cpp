// A logic that can analyse and change partitions. It finds the same ones on every drive. An
// analysis with the flag false throws. A change of so many bytes succeeds once as many changes are
// under way at the same time; clearing takes a moment.

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <stdexcept>
#include <thread>

#include "Dev/BL/PROVLOGIC/manager.h"
#include "Dev/Foun/export.h"
#include "tests/support/patience.h"

namespace {

std::mutex s_mutex;
std::condition_variable s_changed;
int64_t s_underWay = 0, s_together = 0;  // now; the most so far

PARTITION_INFO_ Part(ePARTITION_TYPE type, uint64_t start, uint64_t length, const wchar_t* label,
                     bool isTarget) {
  PARTITION_INFO_ part;
  part.type = type;
  part.startOffset = start;
  part.length = length;
  part.driveLabel = label;
  part.isTarget = isTarget;
  return part;
}

class PlayedLogic : public IPROVLOGIC {
 public:
  void Release() override { delete this; }
  void SetHOSTOPS(const ICPLManager*) override {}

  int32_t AnalyzeVolume(uint32_t, bool flag) override {
    if (!flag) throw std::runtime_error("played");
    partitions_ = {Part(PARTITION_NTFS, 0, 2000, L"Дом", false),
                   Part(PARTITION_UNALLOCATED, 2000, 500, L"", false),
                   Part(PARTITION_FREE, 2500, 500, L"", true)};
    return PROVLOGIC_OK;
  }
  const std::vector<PARTITION_INFO_>& GetPartitionInfoList() const override { return partitions_; }
  int64_t GetBytesOfDiskSize() override { return 3000; }
  int64_t GetAvailableOPSize() override { return 2000; }

  int32_t SetOP(uint32_t, int64_t bytes) override {
    std::unique_lock lock(s_mutex);
    s_together = std::max(s_together, ++s_underWay);
    s_changed.notify_all();
    const bool met = s_changed.wait_for(lock, kPatience, [&] { return s_together >= bytes; });
    --s_underWay;
    return met ? PROVLOGIC_OK : PROVLOGIC_FAILED;
  }
  int32_t ClearOP(uint32_t) override {
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    return PROVLOGIC_LAYOUT_CHANGED;
  }

 private:
  std::vector<PARTITION_INFO_> partitions_;
};

}  // namespace

extern "C" EXPORTED int GetNewPROVLOGIC(IPROVLOGIC** out) {
  *out = new PlayedLogic;
  return 1;
}
