// The download program with files of the servers.

#include <fstream>
#include <thread>

#include "mac/network.h"
#include "tests/outside/servers/client.h"
#include "tests/support/child_process.h"
#include "tests/support/patience.h"

using namespace std::chrono_literals;
namespace fs = ghc::filesystem;

namespace {

class Downloads : public testing::Test {
 protected:
  Downloads() { EXPECT_TRUE(ReplaceFile(servers_.catalogue / "files/a.zip", kContent)); }

  std::vector<std::string> Arguments(const std::string& url, pid_t caller = getpid()) const {
    return {url, file_, std::to_string(caller)};
  }
  int Fetch(const std::string& url) const {
    fs::remove(file_);
    return Started(ProductFile("filefetcher"), Arguments(url)).status;
  }
  std::string Content() const { return ReadWholeFile(file_).value_or("no file"); }

  const std::string kContent = std::string(100'000, 'a') + "\r\n\r\nb",
                    kUrl = "http://" + kFiles + "/a.zip";
  const control::TestMachine mac_;
  const Servers servers_;
  const fs::path file_ = servers_.catalogue / "here";
};

}  // namespace

TEST_F(Downloads, EndWithTheWholeFileOrWithStatusOne) {
  const std::string kNothing = "no file", kOther(kContent.size(), 'x');
  const struct {
    std::string fault, url;
    int status;
    std::string content;
  } cases[] = {
      {"", kUrl, 0, kContent},
      {"", "https://" + kFiles + "/a.zip?x=1", 0, kContent},
      {"tls files foreign", "https://" + kFiles + "/a.zip", 1, kNothing},
      {"tls files longer", "https://" + kFiles + "/a.zip", 1, kNothing},
      {"", "http://" + kFiles + "/b.zip", 1, kNothing},
      {"", "http://" + kFiles + "/../catalogue.json", 1, kNothing},
      {"", "ftp://" + kFiles + "/a.zip", 1, kNothing},
      {"server a.zip status=503", kUrl, 1, kNothing},
      {"server a.zip short", kUrl, 1, kContent.substr(0, 20)},
      {"server a.zip huge", kUrl, 1, kContent},
      {"server a.zip nolength", kUrl, 0, kContent},
      {"server a.zip wrong", kUrl, 0, kOther},
      {"server a.zip reset", kUrl, 1, kNothing},
      {"server files reset", kUrl, 1, kNothing},
      {"server files down", kUrl, 1, kNothing},
      {"fetch " + kUrl + " lie", kUrl, 0, kNothing},
  };
  for (const auto& [fault, url, status, content] : cases) {
    SCOPED_TRACE(fault + " " + url);
    if (!fault.empty()) Macctl("fault " + fault);
    EXPECT_EQ(Fetch(url), status);
    EXPECT_TRUE(Content() == content) << Content().substr(0, 100);
    const mac::Value record = control::Records("fetch").back();
    EXPECT_EQ(record["url"].asString(), url);
    EXPECT_EQ(record["status"].asInt(), status);
    Macctl("fault off");
  }
}

TEST_F(Downloads, GiveUpWithoutProgress) {
  control::SetClockSpeed(100);  // the limits are 10 s and 30 s
  for (const char* fault : {"server a.zip silent", "server a.zip drip", "server files silent"}) {
    Macctl("fault " + std::string(fault));
    const auto begin = std::chrono::steady_clock::now();
    EXPECT_EQ(Fetch(kUrl), 1) << fault;
    EXPECT_LT(std::chrono::steady_clock::now() - begin, kPatience);
  }
}

// A server that sends just enough is waited for, whatever the size of its file.
TEST_F(Downloads, GoOnWithALittleProgress) {
  control::SetClockSpeed(100);
  const std::string content(5000, 'a');
  ASSERT_TRUE(ReplaceFile(servers_.catalogue / "files/b.zip", content));
  Macctl("fault server files trickle");
  EXPECT_EQ(Fetch("http://" + kFiles + "/b.zip"), 0);
  EXPECT_EQ(Content(), content);
}

TEST_F(Downloads, EndWithTheirCaller) {
  Macctl("fault fetch hang times=always");
  mac::NSTask orphan, wanted;
  const pid_t caller = Child([] { pause(); });
  orphan.launchPath = wanted.launchPath = ProductFile("filefetcher");
  orphan.arguments = Arguments(kUrl, caller);
  wanted.arguments = Arguments(kUrl);
  ASSERT_TRUE(orphan.launch() && wanted.launch());
  kill(caller, SIGKILL);
  EXPECT_TRUE(orphan.waitUntilExit());
  EXPECT_TRUE(wanted.isRunning());
  wanted.terminate();
  StatusOf(caller);
}

TEST_F(Downloads, AnnounceTheirLength) {
  EXPECT_EQ(mac::expectedContentLength(kUrl), kContent.size());
  Macctl("fault server a.zip huge");
  EXPECT_EQ(mac::expectedContentLength(kUrl), 1'000'000'000'000);
  Macctl("fault server a.zip nolength");
  EXPECT_EQ(mac::expectedContentLength(kUrl), -1);
}

TEST(ServersEnd, WithTheirMachineAndRefuseAfterwards) {
  const control::TestMachine mac;
  Servers servers;
  const std::string url = "http://" + kFiles + "/crl/orvenda.crl";
  EXPECT_GT(mac::expectedContentLength(url).value_or(0), 0);
  servers.Stop();
  EXPECT_EQ(mac::expectedContentLength(url), std::nullopt);
  servers.Start();
  EXPECT_GT(mac::expectedContentLength(url).value_or(0), 0);
  const std::string folder = getenv("MAC_MACHINE");
  fs::rename(folder, folder + ".gone");
  servers.AwaitEnd();
  fs::rename(folder + ".gone", folder);
}
