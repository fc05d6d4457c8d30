// Over-provisioning of a disk of 1000 bytes with the volume "disk1s6" on it. The test and this
// library share variables of the environment: PLAYED_OP, what the disk gives, PLAYED_OP_ROOM, what
// it could give, and PLAYED_OP_RESULT, what changes come to.

#include <cstdlib>

#include "Dev/BL/PROVLOGIC/manager.h"
#include "Dev/Foun/export.h"

namespace {

int Variable(const char* name) { return std::atoi(std::getenv(name)); }

class PlayedLogic : public IPROVLOGIC {
 public:
  void Release() override { delete this; }
  void SetHOSTOPS(const ICPLManager*) override {}
  int32_t AnalyzeVolume(uint32_t, bool) override {
    PARTITION_INFO_ used, given;
    given.type = PARTITION_UNALLOCATED;
    given.isTarget = 1;
    given.length = static_cast<uint64_t>(Variable("PLAYED_OP"));
    used.length = 1000 - given.length;
    used.drivePath = L"disk1s6";
    partitions_ = {used, given};
    return PROVLOGIC_OK;
  }
  const std::vector<PARTITION_INFO_>& GetPartitionInfoList() const override { return partitions_; }
  int64_t GetBytesOfDiskSize() override { return 1000; }
  int64_t GetAvailableOPSize() override { return Variable("PLAYED_OP_ROOM"); }
  int32_t SetOP(uint32_t, int64_t bytes) override { return Change(bytes); }
  int32_t ClearOP(uint32_t) override { return Change(0); }

 private:
  static int32_t Change(int64_t bytes) {
    const int32_t result = Variable("PLAYED_OP_RESULT");
    if (result == PROVLOGIC_OK) setenv("PLAYED_OP", std::to_string(bytes).c_str(), 1);
    return result;
  }
  std::vector<PARTITION_INFO_> partitions_;
};

}  // namespace

extern "C" EXPORTED int GetNewPROVLOGIC(IPROVLOGIC** out) {
  *out = new PlayedLogic;
  return 1;
}
