// Drives whose power settings can be changed: what a device-family plug-in may offer one day.

#pragma once

#include <string>

#include "Dev/ZOR/ZORCommon/manager.h"
#include "Dev/ZOR/ZORCommon/open_objects.h"
#include "tests/support/played_storage.h"

class PlayedPower : public PlayedStorageManager, public ISILDevIndexList {
 public:
  bool lowPower = false;
  uint8_t level = 0;
  int answer = ZOR_OK;       // of every request
  int changed = ZOR_OK;      // of those that change something, when the one above is good
  eZOR_Err made = ZOR_OK;    // what the manager says of an object
  unsigned drives = 1;       // in the list
  bool isThere = true;       // are all of them
  int asked = 0, alive = 0;  // requests; objects that are not released
  int others = 0;            // objects of other kinds that were asked for

  void Release() override {}
  unsigned GetCount() const override { return drives; }
  bool IsThere(unsigned) const override { return isThere; }
  eZOR_Err GetDevIndex(const ISILDevIndex** index, unsigned position) const override {
    if (position >= drives) return ZOR_OUT_OF_RANGE;
    *index = &drive_;
    return ZOR_OK;
  }

  eZOR_Err CreateObj(void** object, const ISILDevIndex*, const char* id) const override {
    auto& self = const_cast<PlayedPower&>(*this);
    if (id == std::string(kInterfaceIdentifyDevice)) {
      *object = new Facts(self);
    } else if (id == std::string(kInterfaceLowPowerMode)) {
      *object = new LowPowerMode(self);
    } else if (id == std::string(kInterfaceMaxPower)) {
      *object = new MaxPower(self);
    } else {
      ++self.others;
    }
    return made;
  }

 private:
  template <class Interface>
  class Object : public Interface {
   public:
    explicit Object(PlayedPower& drive) : drive(drive) { ++drive.alive; }
    ~Object() override { --drive.alive; }
    void Release() override { delete this; }

   protected:
    template <class Done>
    int Answer(Done done, int result = ZOR_OK) {
      ++drive.asked;
      if (drive.answer != ZOR_OK) result = drive.answer;
      if (result == ZOR_OK) done();
      return result;
    }
    PlayedPower& drive;
  };

  struct Facts : Object<ISILDevIdentify> {
    using Object::Object;
    int Execute() override {
      return Answer([] {});
    }
    int ExecIdentify() override { return ZOR_FAILED; }
    bool IsTrimSupported() override { return true; }
    bool IsSecurityLocked() override { return true; }
    int Identify() override {
      return Answer([] {});
    }
  };
  struct LowPowerMode : Object<ISILDevLPM> {
    using Object::Object;
    int Enable() override {
      return Answer([&] { drive.lowPower = true; }, drive.changed);
    }
    int Disable() override {
      return Answer([&] { drive.lowPower = false; }, drive.changed);
    }
    int IsEnabled(bool& enabled) override {
      return Answer([&] { enabled = drive.lowPower; });
    }
  };
  struct MaxPower : Object<ISILDevMaxPower> {
    using Object::Object;
    int IsPowerLevelingSupported(bool& supported) override {
      return Answer([&] { supported = true; });
    }
    int GetMaxPower(uint8_t& level) override {
      return Answer([&] { level = drive.level; });
    }
    int SetMaxPower(uint8_t level) override {
      return Answer([&] { drive.level = level; }, drive.changed);
    }
  };

  struct Index : ISILDevIndex {
    eIntfType IntfType() const override { return {}; }
    const char* DevPath() const override { return ""; }
    const char* Detail() const override { return ""; }
    uint32_t PhyDrvNo() const override { return 2; }
  } drive_;
};
