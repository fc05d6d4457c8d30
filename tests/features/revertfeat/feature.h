// The plug-in of the PSID reset on the real storage layer, with a host that the test plays.

#pragma once

#include <functional>
#include <string>
#include <thread>

#include "Dev/CPL/manager.h"
#include "Dev/Foun/loaded_library.h"
#include "tests/support/feature_host.h"
#include "tests/support/service.h"

struct ResetFeature : PlayedHost {
  ResetFeature() {
    drives.drives.resize(3);
    drives.drives[portable].portable = true;
  }

  void Load() {
    feature = LoadObject<int (*)(IFeatCommonObj**)>("REVERTFEAT", "CreateNewObject");
    Wire(*feature);
  }
  // All that is said up to this, when the command that says it has ended.
  std::string HearsUntil(const std::string& last) {
    std::string heard;
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
    while (heard.find(last) == heard.npos || marks > 0) {
      for (const Message& message : Heard()) heard += message.json;
      if (std::chrono::steady_clock::now() > end) throw std::runtime_error("not said: " + last);
      std::this_thread::yield();
    }
    return heard;
  }

  ISILManager* GetZORManager() override { return &service.Manager(); }
  ISILDevIndexList* GetDevIndexList() override { return &service.List(); }
  const ICPLManager* GetCPLManager() override { return platform.get(); }
  // Each command asks for it before it touches its drive.
  IDIM* GetDIM() override {
    if (const auto now = std::exchange(meanwhile, nullptr)) now();
    return PlayedHost::GetDIM();
  }

  Service service{{"sata", "usb-nvme"}};
  const Owned<ICPLManager> platform{CreateNew_CPL_Manager()};
  const unsigned internal = service.PlaceOf("sata"), portable = service.PlaceOf("usb-nvme");
  const std::string psid = Macctl("drive usb-nvme")["options"]["psid"].asString();
  std::function<void()> meanwhile;
  Loaded<IFeatCommonObj> feature;
};
