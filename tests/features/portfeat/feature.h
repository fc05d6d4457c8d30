// The feature on the real feature module manager, with drives of the modelled Mac. The test speaks
// to it as the service does.

#pragma once

#include <gmock/gmock.h>

#include <condition_variable>
#include <deque>
#include <mutex>
#include <string>
#include <vector>

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/CPL/manager.h"
#include "Dev/Feat/FEATPOLICY/feature_policy.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/Pres/UIMGR/recursive_mutex.h"
#include "Dev/ZOR/ZORCommon/manager.h"
#include "outside/include/featmodules.h"
#include "tests/support/device_text.h"
#include "tests/support/log_records.h"
#include "tests/support/patience.h"
#include "tests/support/service.h"

// Runs the feature module inside the test and stands in for the service that talks to it. Commands
// go in as JSON through Send; whatever the module says comes back through a receiver, which queues
// it with its addressee. Next takes the messages out in order, and Ask and Result build on it, so
// a message nobody took makes the following question fail. Scans run under scanLock, which the
// manager is given as well.
inline constexpr char kPassword[] = "a password in the clear";

// Encrypted first, then written as Base64, the form in which the members `d` and `e` carry
// passwords.
inline std::string Encoded(const std::string& password) {
  std::string text;
  tp_encoder::Base64Encode(text, tp_cipher::Encryption({password.begin(), password.end()}));
  return text;
}

// A command with the members of `more`.
inline Json::Value Command(int type, Json::Value more = {}) {
  more["CMD_TYPE"] = type;
  return more;
}
// An empty password leaves `d` out altogether instead of sending an encoded empty text.
inline Json::Value OnDisk(unsigned disk, const std::string& password = "") {
  Json::Value members;
  members["useIndex"] = true;
  members["diskIndex"] = disk;
  if (!password.empty()) members["d"] = Encoded(password);
  return members;
}

// ERROR and DETAIL of an answer.
using Result = std::pair<int, int>;
inline const Result Done{1, 255}, Invalid{3, 255};
inline Result Failed(int detail) { return {4, detail}; }

class Feature {
 public:
  // What it says, and to whom.
  struct Message {
    enum To { kAsker, kInterfaces, kService, kNobody } to = kNobody;
    Json::Value text;
  };

  explicit Feature(const std::vector<std::string>& drives) : mac_(drives) {
    control::SetClockSpeed(100);  // relinks and repeated attempts have pauses
    // The manager gets the same lock that Rescan takes, so both sides exclude each other.
    modules->Init(platform_.get(), &scanLock);
    modules->SetMessageReceiver([this](const char* id, const char* text, bool visible) {
      // Compares the text, not the pointers. A visible message counts as one for the asker
      // whatever its id.
      const bool service = id == std::string(product::kServiceFeature);
      const std::lock_guard lock(mutex_);
      heard_.push_back({visible   ? Message::kAsker
                        : service ? Message::kService
                                  : Message::kInterfaces,
                        ParseJson(text).value_or(text)});
      changed_.notify_all();
    });
    EXPECT_EQ(modules->LoadZOR(), 1);
    EXPECT_EQ(modules->LoadModule(kNumber, "PORTFEAT"), 1);
  }
  // The receiver writes to the queue under its mutex, so the modules have to go while these
  // members still exist.
  ~Feature() { modules.reset(); }

  void Rescan() {
    const std::lock_guard lock(scanLock);
    modules->ScanDevices(false);
  }
  // In the service's list.
  unsigned NumberOf(const std::string& drive) const {
    return PlaceOf(*modules->GetDevIndexList(), drive);
  }

  void Send(const Json::Value& command) {
    // The 1 only means that the command was accepted; the answer arrives later through the
    // receiver.
    EXPECT_EQ(modules->SendP2FMessage(product::FeatureId("RIRA"), JsonText(command).c_str()), 1);
  }
  Message Next() {
    std::unique_lock lock(mutex_);
    // When patience runs out, the empty message is for kNobody, so a test fails on the addressee
    // instead of hanging.
    if (!changed_.wait_for(lock, kPatience, [&] { return !heard_.empty(); })) return {};
    const Message next = heard_.front();
    heard_.pop_front();
    return next;
  }
  // The next message, which must be for this one.
  Json::Value Next(Message::To to) {
    const Message next = Next();
    EXPECT_EQ(next.to, to) << next.text;
    return next.text;
  }

  Json::Value Ask(const Json::Value& command) {
    Send(command);
    return Next(Message::kAsker);
  }
  ::Result Result(const Json::Value& command) {
    const Json::Value answer = Ask(command);
    // An answer names the command it belongs to, so a stray answer to another command is noticed.
    EXPECT_EQ(answer["RESP_TYPE"], command["CMD_TYPE"]);
    return {answer["ERROR"].asInt(), answer["DETAIL"].asInt()};
  }

  void Arrives(const std::string& drive, const std::string& options = "") {
    Macctl("attach " + drive + " " + options);
    Tell(11, TextOf(drive));
  }
  void Leaves(const std::string& drive) {
    // Read while the drive is still attached, because event 12 has to name it after it has gone.
    const std::string text = TextOf(drive);
    Macctl("detach " + drive);
    Tell(12, text);
  }
  void Tell(int event, const std::string& text) {
    Json::Value device;
    // Events spell this member in lower case, unlike the `devPath` by which commands name a drive.
    device["devpath"] = text;
    Send(Command(event, device));
  }

  static constexpr unsigned kNumber = 14;

 private:
  // Members are built in this order and destroyed in reverse: the modelled Mac comes first and
  // goes last, and `modules` stands at the end so that it goes before the lock it uses.
  const ServiceOn mac_;
  Owned<ICPLManager> platform_{CreateNew_CPL_Manager()};
  std::mutex mutex_;
  std::condition_variable changed_;
  std::deque<Message> heard_;

 public:
  RecursiveMutex scanLock;
  Owned<FEATMODULES> modules = HandedOut<FEATMODULES>(GetNewFEATMODULES);
};
