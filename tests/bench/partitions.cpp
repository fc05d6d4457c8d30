// What the layout of a disk costs a user interface, beside the questions that can't be spared.
#include <stdexcept>
#include <thread>

#include "Dev/CPL/disk.h"
#include "Dev/Foun/ProductData/features.h"
#include "bench.h"
#include "tests/support/interface_port.h"
#include "tests/support/running_service.h"
#include "tests/support/server.h"

namespace bench {
namespace {

// Compares direct questions to the platform layer with the same disk's layout asked of a running
// service. The direct way creates its manager and disk object anew in each call. The other way
// keeps one Session, which starts the service, registers as an interface and waits for it to be
// idle; each timed call then sends one command and listens for the layout.
constexpr unsigned char kDisk = 2;  // with a GPT: reading an MBR asks the user

std::function<void()> PlatformCalls() {
  return [] {
    const Owned<ICPLManager> platform(CreateNew_CPL_Manager());
    const auto disk = Make<ICPLDisk>(*platform);
    long long size = 0;
    unsigned scheme = 0;
    std::vector<CPLPartitionInfo> partitions;
    std::vector<CPLVolumeInfo> volumes;
    disk->GetDiskSize(kDisk, &size);
    disk->GetDiskPartitionType(kDisk, &scheme);
    disk->GetDiskPartitionList(partitions, kDisk, true);
    disk->GetDiskVolumeList(volumes, kDisk, true, true);
    if (partitions.empty() || volumes.empty()) throw std::runtime_error("no partitions");
  };
}

// A service that has the feature, since there is a server to offer it.
class Session {
 public:
  Session() {
    mac::control::AddProcess(mac::NSUserName(), ProductFile("Tools/TalCLI/bin/TalCLI"));
    while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();
    Say("registerName", R"({"uiMsgServerName":"TalCLI-1"})");
    Say("registerFeatCB", R"({"uiMsgServerName":"TalCLI-1","featMsgCallbacks":[")" + kId + "\"]}");
    // Asks again after each message that doesn't say idle, since other messages may arrive in
    // between.
    do Say("queryState", "{}");
    while (port_.Next(1min).find("idle") == std::string::npos);
    std::this_thread::sleep_for(5s);  // until it has come to rest
  }
  ~Session() { service_.endGroup(); }

  void ShowLayout() {
    // The command is JSON text inside a JSON string, hence the backslashes before the inner
    // quotes. With kDisk 2 it ends in `:2}"}`.
    Say("featCMD", R"({"GUID":")" + kId + R"(","msg":"{\"DP_CMD_TYPE\":1,\"DP_DISK_INDEX\":255,)" +
                       R"(\"PHYSICAL_DRIVE_NUMBER\":)" + std::to_string(kDisk) + "}\"}");
    // Messages without a partition list are skipped; "nothing" stops the wait, which would
    // otherwise go on without end.
    for (std::string heard; heard.find("PARTITION_LIST") == std::string::npos;) {
      heard = port_.Next(1min);
      if (heard == "nothing") throw std::runtime_error("no layout");
    }
  }

 private:
  void Say(const std::string& command, const std::string& params) {
    Tell(R"({"to":"SVC","from":"TalCLI-1","cmd":")" + command + R"(","params":)" + params + "}");
  }

  // The order of these members matters: the servers and the port exist before the service starts,
  // and the constructor's body talks to it only after that. They are destroyed in reverse, after
  // endGroup.
  const std::string kId = product::FeatureId("DP");
  const Servers servers_;
  InterfacePort port_{"TalCLI-1"};
  mac::NSTask service_ = StartService();
};

std::function<void()> LayoutThroughTheService() {
  // Shared, because std::function needs a closure that can be copied; the service ends with the
  // last copy.
  const auto session = std::make_shared<Session>();
  return [session] { session->ShowLayout(); };
}

const Measurements kPartitions = {
    {"layout by the platform layer", "", PlatformCalls},
    {"layout through the service", "layout by the platform layer", LayoutThroughTheService},
};

}  // namespace
}  // namespace bench
