// A feature module manager without plug-ins. It writes down what it is told, and pushes messages as
// its plug-ins would.

#pragma once

#include <map>
#include <mutex>
#include <sstream>

#include "outside/include/featmodules.h"
#include "tests/support/played_drives.h"
#include "tests/support/played_host.h"

// Plays the manager to the code under test: many calls are written down as a line of text, some
// run a hook, and several results are fields that a test can set. `drives` and `host` are handed
// out as the managers, so the code finds there what the test has put in. Messages go the other way
// through Push, to the receiver given to SetMessageReceiver. One mutex guards the calls and the
// receiver; the public fields have no lock, so set them before other threads use them.
class PlayedModules : public FEATMODULES {
 public:
  PlayedDrives drives;
  PlayedHost host;
  // Called by ScanDevices and SendP2FMessage after the call is noted and with the mutex free, so a
  // hook may itself use Note, Calls or Push.
  std::function<void()> whileScanning = [] {};
  std::function<void(const std::string& json)> onCommand = [](const std::string&) {};

  // What came in, such as "SetIsOrvendaSSD 0 1" or "LoadModule 6 DIAGFEAT.dylib".
  std::vector<std::string> Calls() {
    std::lock_guard lock(mutex_);
    return calls_;
  }
  // Those that begin with `word`; without it.
  std::vector<std::string> Calls(const std::string& word) {
    std::vector<std::string> found;
    // The blank belongs to the match: "SetIsOrvendaSSD" finds "SetIsOrvendaSSD 0 1" and gives "0
    // 1", but passes over "SetIsOrvendaSSDWithEnclosure 0 1". A call noted without words, such as
    // "LoadZOR", has no blank and appears only in the full list.
    for (const std::string& call : Calls())
      if (call.rfind(word + " ", 0) == 0) found.push_back(call.substr(word.size() + 1));
    return found;
  }

  // Tests add what they see elsewhere, to learn in which order it came.
  template <class... Words>
  void Note(const char* operation, const Words&... words) {
    // The text is put together before the lock is taken. A bool comes out as 1 or 0.
    std::ostringstream call;
    call << operation;
    ((call << ' ' << words), ...);
    std::lock_guard lock(mutex_);
    calls_.push_back(call.str());
  }

  bool HasReceiver() {
    std::lock_guard lock(mutex_);
    return receiver_ != nullptr;
  }
  void Push(const std::string& featureId, const std::string& json, bool visible = true) {
    // The receiver is copied under the lock and called without it: it may lead back to Note or
    // SetMessageReceiver, which would block on the same mutex. With no receiver yet, the message
    // is dropped, so a test waits for HasReceiver first.
    std::function<void(const char*, const char*, bool)> receiver;
    {
      std::lock_guard lock(mutex_);
      receiver = receiver_;
    }
    if (receiver) receiver(featureId.c_str(), json.c_str(), visible);
  }

  // AuthenticateDrives hands this out and returns 1, or 2 while it is null. It is never deleted
  // here.
  IAuthResult* proof = nullptr;
  int loadResult = 1;
  int sendResult = 1;

  void Release() override { Note("Release"); }
  int Init(const ICPLManager*, IMutex*) override { return 1; }
  int LoadModule(unsigned feature, const char* name) override {
    Note("LoadModule", feature, name);
    return loadResult;
  }
  int UnloadModule(unsigned feature) override {
    Note("UnloadModule", feature);
    return 1;
  }
  int SendP2FMessage(const char* featureId, const char* json) override {
    Note("SendP2FMessage", featureId, json);
    onCommand(json);
    return sendResult;
  }
  void SetMessageReceiver(
      const std::function<void(const char*, const char*, bool)>& receiver) override {
    std::lock_guard lock(mutex_);
    receiver_ = receiver;
  }
  void ScanDevices(bool first) override {
    Note("ScanDevices", first);
    whileScanning();
  }
  void UpdateSysInfoNonDevice() override { Note("UpdateSysInfoNonDevice"); }
  void FirstScanCompleted() override { Note("FirstScanCompleted"); }
  int AuthenticateDrives(IAuthResult** out, const __IAuthRequired& targets) override {
    // One note for each targeted disk, in rising order: targets 0 and 2 of three drives give
    // "AuthenticateDrives 0" and "AuthenticateDrives 2".
    for (unsigned disk = 0; disk < drives.GetDiskCount(); ++disk)
      if (targets.IsTarget(disk)) Note("AuthenticateDrives", disk);
    *out = proof;
    return proof ? 1 : 2;
  }
  IDIM* GetDIM() override { return &drives; }
  ISIM* GetSIM() override { return &host; }
  ISILManager* GetStorageManager() override { return nullptr; }
  ISILDevIndexList* GetDevIndexList() override { return &devices_; }
  int LoadZOR() override { return Note("LoadZOR"), 1; }
  int UnloadZOR() override { return Note("UnloadZOR"), 1; }
  int RefreshZOR() override { return Note("RefreshZOR"), 1; }

  void SetIsOrvendaSSD(unsigned disk, bool is) override { Note("SetIsOrvendaSSD", disk, is); }
  void SetIsOrvendaUFD(unsigned disk, bool is) override { Note("SetIsOrvendaUFD", disk, is); }
  void SetIsOrvendaSDC(unsigned disk, bool is) override { Note("SetIsOrvendaSDC", disk, is); }
  void SetIsOrvendaSDXCNVMe(unsigned disk, bool is) override {
    Note("SetIsOrvendaSDXCNVMe", disk, is);
  }
  void SetIsOrvendaSSDWithEnclosure(unsigned disk, bool is) override {
    Note("SetIsOrvendaSSDWithEnclosure", disk, is);
  }
  void SetAuthMode(unsigned disk, eDIM_AuthMode mode) override {
    Note("SetAuthMode", disk, static_cast<int>(mode));
  }
  void SetArrangedDiskIndex(unsigned disk) override { Note("SetArrangedDiskIndex", disk); }
  void ResetArrangedDiskIndexVec() override { Note("ResetArrangedDiskIndexVec"); }
  void SetBenchProfile(unsigned disk, int a, int b, int c, int d, int e, int f, int g, int h, int i,
                       int j, int k, int l, int m, int n) override {
    Note("SetBenchProfile", disk, a, b, c, d, e, f, g, h, i, j, k, l, m, n);
  }
  void SetTempCriteria(unsigned disk, unsigned warning, unsigned critical) override {
    Note("SetTempCriteria", disk, warning, critical);
  }
  // The wide text is left out of the note, since a narrow stream wouldn't write it as text.
  void SetVardenSupported(unsigned disk, bool is, const wchar_t*) override {
    Note("SetVardenSupported", disk, is);
  }

 private:
  NoDevices devices_;
  std::mutex mutex_;
  std::vector<std::string> calls_;
  std::function<void(const char*, const char*, bool)> receiver_;
};
