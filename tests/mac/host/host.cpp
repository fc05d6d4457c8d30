// What the host says of itself, and the network.

#include "mac/host.h"

#include <gtest/gtest.h>

#include <thread>

#include "mac/control/control.h"
#include "mac/drives/firmware.h"
#include "mac/network.h"
#include "mac/process.h"
#include "tests/support/listener.h"
#include "tests/support/macctl.h"

TEST(Host, NumbersAreReadWithTheirOwnWidth) {
  mac::control::TestMachine machine;
  EXPECT_EQ(mac::sysctlbyname<uint64_t>("hw.cpufrequency"), 2600000000u);
  EXPECT_EQ(mac::sysctlbyname<uint32_t>("hw.cpufrequency"), std::nullopt);
  EXPECT_EQ(mac::sysctlbyname<int32_t>("machdep.cpu.core_count"), 6);
  EXPECT_EQ(mac::sysctlbyname<std::string>("machdep.cpu.vendor"), "GenuineIntel");
  EXPECT_EQ(mac::sysctlbyname<std::string>("hw.unknown"), std::nullopt);
  Macctl("set machdep.cpu.vendor none");
  EXPECT_EQ(mac::sysctlbyname<std::string>("machdep.cpu.vendor"), std::nullopt);
}

TEST(Host, ProcessorsTakeTheNextLoadAtEachLook) {
  mac::control::TestMachine machine;
  mac::control::Run({"set", "cpu.load", R"([0, 80, "still"])"});
  auto idle = mac::host_processor_info(), busy = mac::host_processor_info(),
       still = mac::host_processor_info();
  ASSERT_EQ(busy.size(), 6u);
  EXPECT_EQ(busy[5].user - idle[5].user, 80u);
  EXPECT_EQ(busy[5].idle - idle[5].idle, 20u);
  EXPECT_EQ(still[0].user + still[0].idle, busy[0].user + busy[0].idle);
  Macctl("set cpu.load none");
  EXPECT_TRUE(mac::host_processor_info().empty());
}

TEST(Host, DevicesAndMissingOnes) {
  mac::control::TestMachine machine;
  EXPECT_EQ(mac::operatingSystemVersion(), (std::array<int, 3>{14, 5, 0}));
  EXPECT_EQ(mac::AudioDevices()->at(0).transport, 0x626c746eu);  // 'bltn'
  EXPECT_EQ(mac::MTLCopyAllDevices().at(0).name, "Example Graphics");
  EXPECT_EQ(mac::mainScreen().width, 2560);
  EXPECT_EQ(mac::preferredLanguages(), std::vector<std::string>{"en-US"});
  Macctl("set audio none");
  EXPECT_EQ(mac::AudioDevices(), std::nullopt);
  Macctl("fault directory");
  EXPECT_EQ(mac::UserDirectory(mac::Directory::kApplicationSupport), std::nullopt);
  EXPECT_EQ(mac::UserDirectory(mac::Directory::kApplicationSupport),
            getenv("MAC_MACHINE") + std::string("/root/Users/first/Library/Application Support"));
}

namespace {

// Answers one request with this text.
class Server : public Listener {
 public:
  explicit Server(const std::string& answer) {
    thread_ = std::thread([this, answer] {
      const mac::machine::Descriptor client = Accept();
      char text[4096];
      request.assign(text, size_t(recv(client.Number(), text, sizeof text, 0)));
      send(client.Number(), answer.data(), answer.size(), 0);
    });
  }
  ~Server() { thread_.join(); }

  std::string request;

 private:
  std::thread thread_;
};

}  // namespace

TEST(Network, ServersAreFoundThroughTheHostTable) {
  mac::control::TestMachine machine;
  for (auto [answer, length] : {std::pair("HTTP/1.1 200 OK\r\ncontent-length: 5000000000\r\n\r\n",
                                          std::optional<int64_t>(5000000000)),
                                {"HTTP/1.1 200 OK\r\n\r\n", -1},
                                {"HTTP/1.1 200 OK\r\nContent-Length: 5", std::nullopt},
                                {"", std::nullopt}}) {
    Server server(answer);
    mac::control::Run({"set", "net.hosts", R"({"files.orvenda.example:80":)" + server.port + "}"});
    EXPECT_EQ(mac::expectedContentLength("http://files.orvenda.example/a?b#c"), length) << answer;
    EXPECT_EQ(server.request.substr(0, 44), "HEAD /a?b HTTP/1.0\r\nHost: files.orvenda.exam");
  }
  EXPECT_EQ(mac::expectedContentLength("ftp://files.orvenda.example/a"), std::nullopt);
  EXPECT_EQ(mac::expectedContentLength("http://files.orvenda.example/a\r\nX: y"), std::nullopt);
}

TEST(Reboot, TakesWaitingFirmwareOfInternalDrivesIntoUse) {
  mac::control::TestMachine machine;
  mac::control::AddProcess("first", "/x/program");
  auto firmware = [](const std::string& drive) {
    return Macctl("drive " + drive)["options"]["firmware"].asString();
  };
  for (const char* name : {"system", "usb-nvme"}) {
    mac::drives::Drive drive(name);
    mac::drives::UseFirmware(drive, "NEXT0001", true);
    EXPECT_NE(firmware(name), "NEXT0001");
  }
  mac::control::Reboot();
  EXPECT_EQ(firmware("system"), "NEXT0001");
  EXPECT_NE(firmware("usb-nvme"), "NEXT0001");
  EXPECT_EQ(mac::proc_listpids().size(), 1u) << "only this process is left";
}
