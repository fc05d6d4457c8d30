// The performance optimisation with a host, drives and providers that the test plays. Only the
// drive acceleration and the model rules are those of the product.

#pragma once

#include <gmock/gmock.h>

#include <map>
#include <string>

#include "Dev/CPL/system.h"
#include "Dev/CPL/volumes.h"
#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/json.h"
#include "tests/logic/perflogic/played_power.h"
#include "tests/support/feature_host.h"
#include "tests/support/installed_product.h"
#include "tests/support/machine.h"

// The host's real platform layer, with a system that can keep the value of portable drives.
class PlayedPlatform : public ICPLManager {
 public:
  // Looking up a path that was never set adds it as false, so an unknown drive reads as off.
  std::map<std::wstring, bool> better;  // by instance path
  // When false, a change is refused and the stored value stays as it was.
  bool keeps = true;

  void Release() override {}
  // Replaces the system object alone and hands other ids to the real platform. The id is compared
  // as text, not by its pointer. The method is const, but the system it makes has to write into
  // `better`, hence the cast.
  int CreateOSALObj(void** object, const char* id) const override {
    if (id != std::string(kCPLSystem)) return real_->CreateOSALObj(object, id);
    *object = new System(const_cast<PlayedPlatform&>(*this));
    return 1;
  }

 private:
  // Everything but the two methods for portable drives does nothing and reports failure, so no
  // test can restart the computer or start a process. The values live in the platform and not
  // here, so they outlast each of these objects.
  struct System : ICPLSystem {
    explicit System(PlayedPlatform& host) : host(host) {}
    // Each object comes from `new` in CreateOSALObj(), so whoever asked for it ends it through
    // this.
    void Release() override { delete this; }
    bool ExecuteProcess(CPLProcessInfo&, std::string*) override { return false; }
    bool ExecuteProcessAsUser(CPLProcessInfo&) override { return false; }
    bool CheckIsProcessRunning(const wchar_t*) override { return false; }
    bool Restart() override { return false; }
    bool Shutdown() override { return false; }
    bool CheckIsProcessRunning(unsigned long) override { return false; }
    bool GetBinaryResource(const char*, unsigned, unsigned, std::vector<unsigned char>&) override {
      return false;
    }
    bool GetVersionFromFile(const std::wstring&, std::string&) override { return false; }
    bool SetFileAttributeNormal(const std::wstring&) override { return false; }
    int CheckAndSetServiceStatus(const std::string&) override { return 0; }
    bool ReadTrim() override { return false; }
    bool SetTrim(bool) override { return false; }
    void ForceKillFilefetcher() override {}
    bool ReadRIRABetterPerformanceState(const std::wstring& path) override {
      return host.better[path];
    }
    bool SetRIRABetterPerformanceState(const std::wstring& path, bool enable) override {
      if (host.keeps) host.better[path] = enable;
      return host.keeps;
    }
    PlayedPlatform& host;
  };
  const Owned<ICPLManager> real_{CreateNew_CPL_Manager()};
};

// One PlayedPower serves as both storage manager and index list, so a change such as isThere =
// false is seen through either. The feature gets plain pointers to these members, so the host has
// to outlive it.
class PerformanceHost : public PlayedHost {
 public:
  PlayedPower power;
  PlayedPlatform platform;

  ISILManager* GetZORManager() override { return &power; }
  ISILDevIndexList* GetDevIndexList() override { return &power; }
  const ICPLManager* GetCPLManager() override { return &platform; }
};

class Performance : public testing::Test {
 protected:
  // The values are positions in host_.drives.drives and are sent as PO_DISK_INDEX, so their order
  // must match the constructor's assignments.
  enum Drive { kLowPower, kAccelerated, kPortable, kSecondAccelerated };

  Performance()
      : machine_({"system"}),
        product_({"libVARDENLOGIC.dylib", "libMODELRULES.dylib", "libPERFLOGIC.dylib",
                  "libPORTLOGIC.dylib"}) {
    namespace fs = ghc::filesystem;
    // Over-provisioning is the one library that is played. It is found relative to the test's own
    // executable, so the working directory doesn't matter, and it gets the name under which the
    // feature loads it.
    fs::create_symlink(
        fs::read_symlink("/proc/self/exe").parent_path() / "../played/libplayed-op.dylib",
        product_.libraries / "libPROVLOGIC.dylib");
    // The played library runs in this process and reads these on each call without checking that
    // they exist, so all three must be set before the feature can use it. They start as: nothing
    // given, 70 bytes to be had, changes succeed.
    setenv("PLAYED_OP", "0", 1);
    setenv("PLAYED_OP_ROOM", "70", 1);
    setenv("PLAYED_OP_RESULT", "1", 1);

    const auto identity = product::IdentityOf("sata");
    host_.drives.drives.resize(4);
    // This drive needs a real model and firmware because the product's own model rules judge it;
    // the made-up names of the others are unknown to them.
    host_.drives.drives[kLowPower] = {identity.model, "S0", identity.firmware};
    host_.drives.drives[kAccelerated] = {"Fast", "S1"};
    host_.drives.drives[kPortable] = {"Portable", "S2"};
    host_.drives.drives[kSecondAccelerated] = {"Fast", "S3"};
    for (Drive drive : {kAccelerated, kSecondAccelerated})
      host_.drives.drives[drive].accelerated = true;
    host_.drives.drives[kPortable].portable = true;
    // Has to agree with the size of the drive list above.
    host_.power.drives = 4;
    Start();
  }

  // Anew, as after a start of the service.
  void Start() {
    feature_ = HandedOut<IFeatCommonObj>(CreateNewObject);
    host_.Wire(*feature_);
  }

  // All that is pushed for one command.
  std::vector<Json::Value> Send(const std::string& json) {
    // Collects what was pushed by the time ProcessCmd() returned; something pushed later would
    // turn up in the next call.
    feature_->ProcessCmd(json.c_str());
    std::vector<Json::Value> said;
    for (const auto& message : host_.Heard()) said.push_back(*ParseJson(message.json));
    return said;
  }
  // Its one answer; null when there is another number of them.
  Json::Value Ask(int command, int drive, const std::string& more = "") {
    // `more` is put in before the closing brace, so it has to begin with a comma.
    const auto said = Send("{\"PO_CMD_TYPE\":" + std::to_string(command) +
                           ",\"PO_DISK_INDEX\":" + std::to_string(drive) + more + "}");
    return said.size() == 1 ? said[0] : Json::Value();
  }
  Json::Value Set(int mode, int drive, const std::string& custom = "{}") {
    return Ask(15, drive, ",\"MODE\":" + std::to_string(mode) + ",\"CUSTOM\":" + custom);
  }
  Json::Value Mode(int drive) { return Ask(14, drive)["POMODE"]; }

  // The order matters: members are destroyed from the last to the first, so the feature ends while
  // its host, the installed libraries and the machine still exist.
  const ServiceOn machine_;
  const InstalledProduct product_;
  PerformanceHost host_;
  Owned<IFeatCommonObj> feature_;
};
