// Drives that come and go while the service runs, as the portable-drive feature hears of them.

#include <signal.h>

#include <future>
#include <set>

#include "Dev/App/TalveronSVC/Entry/monitor.h"
#include "Dev/Foun/ProductData/features.h"
#include "mac/registry.h"
#include "tests/service/core/running_service.h"
#include "tests/support/device_text.h"

using namespace std::chrono_literals;
using testing::_;
using testing::ElementsAre;
using testing::Return;
using testing::StrEq;
using testing::UnorderedElementsAreArray;

IUIManager* s_uiManager = nullptr;
extern "C" IUIManager* CreateNew_UI_Manager() { return s_uiManager; }

namespace {

using Texts = std::vector<std::string>;

// The whole service on this thread, whose loop reports devices, while another one acts on the
// machine.
struct Watching : RunningService {
  Watching() {
    ON_CALL(uiManager, PrepareExit).WillByDefault(Return(true));
    ON_CALL(uiManager, SendP2FMessage(StrEq(product::FeatureId("RIRA")), _))
        .WillByDefault([this](const char*, const char* json) {
          const Json::Value message = Parsed(json);
          std::lock_guard lock(mutex);
          heard.push_back((message["CMD_TYPE"] == 11 ? "+" : "-") + message["devpath"].asString());
          changed.notify_all();
          return 1;
        });
  }

  void While(const std::function<void()>& act) {
    TalSVCMonitorMac monitor;
    ASSERT_EQ(monitor.Init(), 1);
    ASSERT_EQ(monitor.RegisterDevNotification(), 1);
    std::promise<void> running;
    const auto source = mac::CFRunLoopSourceCreate();
    mac::CFRunLoopAddSource(mac::CFRunLoopGetMain(), source);
    mac::CFRunLoopSourcePerform(source, [&] { running.set_value(); });
    const auto acting = std::async(std::launch::async, [&] {
      running.get_future().wait();
      EXPECT_NO_THROW(act());
      kill(getpid(), SIGUSR1);
    });
    EXPECT_EQ(monitor.Run(std::shared_ptr<TalSVC>(std::shared_ptr<void>(), &service)), 1);
  }

  // What has been said since the last time: "+text" for arrivals, "-text" for departures.
  Texts Next(size_t count) {
    std::unique_lock lock(mutex);
    EXPECT_TRUE(changed.wait_for(lock, kPatience, [&] { return heard.size() >= count; })) << count;
    return std::exchange(heard, {});
  }

  // Whether the last word about each drive says that it is there, and about no other one. A drive
  // keeps its disk number; a Thunderbolt drive is any that is called so.
  bool Knows(const Texts& expected) {
    std::map<std::string, std::string> last;
    std::lock_guard lock(mutex);
    for (const std::string& text : heard) {
      const bool thunderbolt = text.find("ven_nvme") != std::string::npos;
      last[thunderbolt ? "thunderbolt"
                       : text.substr(std::min(text.size(), text.find("disk_num")))] = text;
    }
    std::set<std::string> there;
    for (const auto& [drive, text] : last) {
      if (text[0] == '+' && text != "+") there.insert(text);
    }
    return there == std::set<std::string>(expected.begin(), expected.end());
  }

  const pid_t desktopApplication = control::AddProcess(
      mac::NSUserName(), "/Applications/OrvendaTalveron.app/Contents/MacOS/OrvendaTalveron");
  std::mutex mutex;
  std::condition_variable changed;
  Texts heard;
};

Texts All(const std::string& sign, const Texts& drives) {
  Texts texts;
  for (const std::string& drive : drives) texts.push_back(sign + TextOf(drive));
  return texts;
}

void Move(const std::string& word, Texts drives) {
  drives.insert(drives.begin(), word);
  control::Run(drives);
}

const Texts kExternal = {"usb-nvme", "usb-sata", "sd-card", "sd-express", "flash", "thunderbolt"};

}  // namespace

TEST(Devices, EachComesAndGoesOnce) {
  Watching service;
  service.While([&] {
    // Nobody knows the texts of those that were there before.
    const Texts before = {
        "-parent_id:" + Id("usb-sata", "IOUSBHostDevice") + ",product_name:ven_orvenda&prod_rira",
        "-parent_id:" + Id("usb-nvme", "IOUSBHostDevice") + ",product_name:ven_orvenda&prod_rira",
        "-product_name:ven_nvme&prod_orvenda_portable",
        "-" + TextOf("sd-card"),
        "-" + TextOf("flash"),
        "-parent_id:" + Id("sd-express", "IOUSBHostDevice") +
            ",product_name:ven_realtek&prod_sdcard"};
    Move("detach", kExternal);
    EXPECT_THAT(service.Next(6), UnorderedElementsAreArray(before));

    const Texts drives = {"usb-sata", "usb-nvme",   "thunderbolt", "sd-card",
                          "flash",    "sd-express", "morvel",      "zaphe"};
    Move("attach", drives);
    EXPECT_THAT(service.Next(8), UnorderedElementsAreArray(All("+", drives)));
    const Texts gone = All("-", drives);
    Move("detach", drives);
    EXPECT_THAT(service.Next(8), UnorderedElementsAreArray(gone));
  });
  EXPECT_THAT(service.heard, ElementsAre());
}

// Boards without a drive, and drives without a disk, come without a text.
TEST(Devices, ComeWithoutATextWhenTheyHaveNone) {
  Watching service;
  service.While([&] {
    Move("attach", {"rom-board"});
    EXPECT_THAT(service.Next(1), ElementsAre("+"));
    Move("detach", {"rom-board"});
    EXPECT_THAT(service.Next(1), ElementsAre("-product_name:ven_nvme&prod_orvenda_portable"));

    // Its disk comes late; the next one leaves before it has any.
    Fault({"arrival.disk", "morvel", "seconds=3"});
    Fault({"arrival.disk", "zaphe", "seconds=never"});
    Move("attach", {"morvel"});
    const Texts late = service.Next(1);
    EXPECT_THAT(late, ElementsAre("+" + TextOf("morvel")));
    Move("attach", {"zaphe"});
    std::this_thread::sleep_for(200ms);
    Move("detach", {"zaphe"});
    EXPECT_THAT(service.Next(1), ElementsAre("+"));
  });
}

TEST(Devices, LeaveUnnoticedWithoutTheDesktopApplication) {
  Watching service;
  service.While([&] {
    kill(service.desktopApplication, SIGKILL);
    while (mac::FindProgram("OrvendaTalveron")) std::this_thread::yield();
    Move("detach", {"usb-sata"});
    Move("attach", {"usb-sata"});
    EXPECT_THAT(service.Next(1), ElementsAre("+" + TextOf("usb-sata")));
  });
}

TEST(Devices, AKindThatCannotBeWatchedCostsNoOther) {
  Watching service;
  Fault({"registry.port"});
  EXPECT_EQ(TalSVCMonitorMac().Init(), 2) << "nothing can be watched";
  Fault({"registry.notify", "IOUSBHostDevice", "times=2"});  // the first kind
  service.While([&] {
    Move("detach", {"usb-sata", "sd-express"});
    EXPECT_EQ(service.Next(1)[0].substr(0, 11), "-parent_id:");
    Move("attach", {"usb-sata", "sd-express"});
    EXPECT_THAT(service.Next(1), ElementsAre("+" + TextOf("sd-express")));
  });
}

// A card gets the number of a drive that was there at the start.
TEST(Devices, CardsAreKnownByMoreThanTheirNumber) {
  Watching service;
  service.While([&] {
    Move("detach", {"usb-sata", "sd-card"});
    service.Next(2);
    Move("attach", {"sd-card", "unit=3"});
    EXPECT_THAT(service.Next(1), ElementsAre("+disk_num:3,product_name:usbstor#disk&ruz_idi"));
  });
}

// While the service waits for one drive's disk, others come and go faster than it can look.
TEST(Devices, TheLastWordAboutEachIsRight) {
  Watching service;
  service.While([&] {
    Move("detach", kExternal);
    service.Next(6);
    Move("attach", {"usb-sata", "sd-card", "sd-express"});
    service.Next(3);
    Fault({"arrival.disk", "zaphe", "seconds=2"});
    Move("attach", {"zaphe"});
    for (size_t i = 0; i < 16 * kExternal.size() - 2; ++i) {
      const std::string& drive = kExternal[i % kExternal.size()];
      Move(DiskOf(drive).empty() ? "attach" : "detach", {drive});
    }
    while (DiskOf("zaphe").empty()) std::this_thread::sleep_for(10ms);
    const Texts there =
        All("+", {"zaphe", "usb-sata", "sd-card", "sd-express", "flash", "thunderbolt"});
    Await([&] { return service.Knows(there); });
    std::this_thread::sleep_for(300ms);
    EXPECT_TRUE(service.Knows(there))
        << testing::PrintToString(there) << testing::PrintToString(service.heard);
  });
}
