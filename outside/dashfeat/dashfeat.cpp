// The home dashboard: it shows the drives' health, and keeps their temperatures if the user wants
// that.
//
// Tests decide how it answers command 12, with the fault `dashboard`: `seconds=N` late,
// `seconds=never` not at all, `refused=1` as if the feature policy had refused it.

#include "Dev/App/FeatCommon/feat_common.h"
#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"
#include "mac/clock.h"
#include "mac/machine/machine.h"
#include "outside/dashfeat/history.h"
#include "outside/dashfeat/monitor.h"

namespace machine = mac::machine;

namespace {

// Names this plug-in at each boundary below.
constexpr wchar_t kModule[] = L"DASHFEAT";

// The values of HOME_CMD_TYPE that Run knows. Another number matches no branch there, so
// ProcessCmd still returns 1 for it, without a message of its own.
enum Command : unsigned {
  kShowHealth = 7,
  kShowTemperatures = 9,
  kSwitchMonitor = 12,
  kListDrives = 18,
};

// Only the exact text "on" counts. A value that can't be read means off.
bool IsHistoryOn() {
  using Host = OSAL::SystemUtilsImplMac;
  std::wstring on;
  return Host::GetRegistryAppDataValue(L"SOFTWARE\\Orvenda Talveron", L"DashHistOn", on) &&
         on == L"on";
}

class DASHFEAT : public FeatCommonBaseObj {
 public:
  const char* GetRespGUID() override { return product::FeatureId("HOME"); }

  // The last that the feature module manager does before the first command.
  void InjectHOSTOPSObjToBL() override {
    // Takes up the measuring again after a restart, without waiting for a command 12.
    if (IsHistoryOn()) monitor_.Start(*host_->GetDIM());
  }

  int ProcessCmd(const char* json) override {
    return AtBoundary(kModule, __func__, 2, [&] {
      const Json::Value command = ParseJson(json).value_or(Json::Value());
      const unsigned type = command["HOME_CMD_TYPE"].asUInt();
      machine::Options fault;
      // Looked up for command 12 alone. For other commands `fault` stays empty, so "refused" can't
      // be found in it.
      if (type == kSwitchMonitor) fault = machine::Fault("dashboard").value_or(fault);
      if (fault.count("refused") != 0 || AskToFEATPOLICY() != 1) {
        // A refusal is told as an empty, visible message under the plug-in's own id. Neither Run
        // nor SendResponseToFEATMODULES is reached.
        Push(GetRespGUID(), Json::objectValue, true);
        return 2;
      }
      // Run has a boundary of its own, so the response below is sent whichever way it ends. Its
      // result only picks between 1 and 2.
      const bool done = AtBoundary(kModule, "Run", [&] { Run(type, command, fault); });
      SendResponseToFEATMODULES();
      return done ? 1 : 2;
    });
  }

 private:
  void Run(unsigned type, const Json::Value& command, const machine::Options& fault) {
    if (type == kSwitchMonitor) SwitchMonitor(command["PERF_MON_ENABLE"].asBool(), fault);
    if (type == kShowHealth || type == kShowTemperatures)
      Show(type, command["DISK_INDEX"].asUInt());
    if (type == kListDrives) ListDrives(command["uiServerName"].asString());
  }

  void SwitchMonitor(bool on, const machine::Options& fault) {
    if (on) {
      monitor_.Start(*host_->GetDIM());
    } else {
      monitor_.Stop();
    }
    // The monitor has been switched by now: a delay holds back the message, not the switch. The
    // longest possible delay means that no message is sent.
    const auto delay = machine::Seconds(fault);
    if (delay == machine::Milliseconds::max()) return;
    mac::Sleep(delay);
    TellService(on ? "PerfMonStarted" : "PerfMonStopped");
  }

  void Show(unsigned type, unsigned disk) {
    const IDIM& drives = *host_->GetDIM();
    Json::Value answer;
    answer["RESP_TYPE"] = type;
    answer["DISK_INDEX"] = disk;
    // Both records are needed. If one is missing, the answer carries only RESP_TYPE and
    // DISK_INDEX, but is still sent.
    const Owned<IDIComm> drive(drives.GetNewDiskInfo_Common(disk));
    const Owned<ISICommon> health(drives.GetNewSmartInfo_Common(disk));
    if (drive && health) {
      answer["HEALTH"] = health->GetHealthStatus();
      answer["TEMPERATURE"] = health->GetTemperatureCelsius();
      // Opened for this one answer, read-only and apart from the monitor's own History, so it also
      // works while the monitor is off.
      if (type == kShowTemperatures)
        answer["HISTORY"] = History(History::kRead).Of(drive->GetSerialNo());
    }
    Push(GetRespGUID(), answer, true);
  }

  void ListDrives(const std::string& asker) {
    const IDIM& drives = *host_->GetDIM();
    Json::Value list(Json::arrayValue);
    for (unsigned i = 0; i < drives.GetDiskCount(); ++i) {
      const Owned<IDIComm> drive(drives.GetNewDiskInfo_Common(i));
      if (!drive) continue;
      Json::Value entry;
      // The drive's own number, not the place in the list: if drive 1 of 0 to 2 has no record, the
      // entries carry 0 and 2.
      entry["index"] = i;
      entry["mn"] = drive->GetModelName();
      entry["sn"] = drive->GetSerialNo();
      entry["fr"] = drive->GetFWRevision();
      list.append(entry);
    }
    Json::Value members;
    members["replyTo"] = asker;
    // The list goes in as text, so the receiver must parse "result" once more.
    members["result"] = JsonText(list);
    TellService("sendBasicDiskInfoToUI", members);
  }

  void TellService(const char* name, Json::Value message = Json::objectValue) {
    message["to"] = product::kServiceFeature;
    message["cmd"] = name;
    Push(product::kServiceFeature, message, false);
  }

  void Push(const char* receiver, const Json::Value& message, bool visible) {
    PushMessageToFEATMODULES(receiver, JsonText(message).c_str(), visible);
  }

  // Its destructor joins the thread, so deleting the plug-in waits for a measurement that is under
  // way.
  Monitor monitor_;
};

}  // namespace

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<DASHFEAT>(out, kModule);
}
