// The small programs, as they lie in the installed product.

#include "Dev/Foun/encoding.h"
#include "Dev/Foun/whole_file.h"
#include "mac/host.h"
#include "outside/include/digestcheck.h"
#include "tests/support/running_service.h"
#include "tests/support/server.h"
#include "tests/support/users.h"

namespace {

// The user's own copy.
struct Installed {
  Installed() { control::Install(ProductFile("../.."), true); }

  mac::NSTask Start(const std::string& program) const {
    mac::NSTask task;
    task.launchPath = product / "OrvendaTalveron.app/Contents/Service" / program;
    EXPECT_TRUE(task.launch()) << task.launchError();
    return task;
  }

  const fs::path product =
      *mac::UserDirectory(mac::Directory::kApplicationSupport) + "/Orvenda/Orvenda Talveron";
};

}  // namespace

TEST(LoginLauncher, BringsTheHiddenApplicationUpAndEndsWithIt) {
  const control::TestMachine machine;
  const AnyUser user;
  const Installed installed;
  control::SetClockSpeed(10);
  const auto login = mac::Uptime();
  mac::NSTask launcher = installed.Start("loginlauncher");
  const auto started = control::AwaitRecord(
      "app", [](const mac::Value&) { return true; }, std::chrono::hours(1));
  ASSERT_TRUE(started);
  EXPECT_GE(mac::Uptime() - login, 20s);
  EXPECT_EQ((*started)["arguments"].items().size(), 1u);
  EXPECT_EQ((*started)["arguments"][0].asString(), "/AUTOHIDE");

  while (!mac::CFMessagePortCreateRemote("TalUI")) std::this_thread::yield();
  EXPECT_TRUE(launcher.isRunning());
  MsgXPort request, reply;
  request.Set(R"({"cmd":"exit"})");
  EXPECT_EQ(MsgXPortClient("TalUI").Say(request, reply), Sent::kTaken);
  EXPECT_EQ(StatusOf(launcher), 0);

  fs::remove_all(installed.product / "OrvendaTalveron.app/Contents/MacOS");
  launcher = installed.Start("loginlauncher");
  EXPECT_EQ(StatusOf(launcher), 255);
}

TEST(FileDigest, IsWholeOrAFailure) {
  const control::TestMachine machine;
  const fs::path folder = *mac::UserDirectory(mac::Directory::kLibrary);
  const std::string file = folder / "file", output = folder / "output";
  const auto digest = [&](std::vector<std::string> arguments) {
    return Started(ProductFile("filedigest"), arguments);
  };
  for (const size_t length : {0, 1, 4096, 4097, 100000}) {
    ASSERT_TRUE(ReplaceFile(file, std::string(length, 'x')));
    EXPECT_EQ(digest({file, output}).status, 0);
    const std::string text = ReadWholeFile(output).value();
    EXPECT_EQ(text.size(), 44u);
    std::vector<unsigned char> bytes;
    tp_encoder::Base64Decode(bytes, text);
    EXPECT_TRUE(ValidateHash(tp_strutils::UTF8ToWide(file).c_str(), bytes.data(), bytes.size()));
  }

  const struct {
    std::vector<std::string> arguments;
    std::string message;
  } kFailures[] = {
      {{file}, "Usage: filedigest.exe pathToExe pathToOutpufFile"},
      {{folder / "missing", output}, "failed to open file " + (folder / "missing").string()},
      {{folder, output}, "failed to open file " + folder.string()},
      {{"/proc/self/mem", output}, "failed to open file /proc/self/mem"},  // can't be read
      {{file, folder}, "failed to create file " + folder.string()},
      {{file, "/dev/full"}, "failed to create file /dev/full"},
  };
  for (const auto& [arguments, message] : kFailures) {
    const Ended ended = digest(arguments);
    EXPECT_EQ(ended.status, 255) << message;
    EXPECT_NE(ended.output.find(message + "\n"), std::string::npos) << ended.output;
  }
}

TEST(UninstallReport, IsTheOneThatTheServiceHasLeft) {
  const control::TestMachine machine({"system", "sata"});
  const Servers servers;
  const Installed installed;
  const fs::path report = installed.product / "DIDIRIROZ_EDI";
  mac::NSTask service = installed.Start(kServiceProgram);
  while (!mac::CFMessagePortCreateRemote("TalSVC")) std::this_thread::yield();
  // As the uninstaller does.
  ASSERT_TRUE(ReplaceFile(report, ""));
  TellToEnd(service, [&] { return !service.isRunning(); });
  const std::string left = ReadWholeFile(report).value_or("");
  EXPECT_NE(left.find("serialNumList"), std::string::npos) << left;

  const auto sent = [] {
    std::vector<std::string> bodies;
    for (const mac::Value& record : control::Records("report")) {
      if (record["head"].asString().find("?type=uninstall ") != std::string::npos)
        bodies.push_back(record["body"].asString());
    }
    return bodies;
  };
  // The server's certificate counts only with a revocation list, which the reporter fetches.
  fs::remove(installed.product / "orvenda.crl");
  mac::NSTask reporter = installed.Start("Tools/uninstallreport/bin/uninstallreport");
  EXPECT_EQ(StatusOf(reporter), 0);
  EXPECT_EQ(sent(), std::vector{left.substr(0, left.find('\n'))});
  EXPECT_FALSE(fs::exists(report));

  Macctl("fault server report down");
  reporter = installed.Start("Tools/uninstallreport/bin/uninstallreport");
  EXPECT_EQ(StatusOf(reporter), 255);
}
