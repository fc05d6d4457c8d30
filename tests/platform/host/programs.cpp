// The system object: programs run as their callers mean it, and are watched to their end.

#include <gmock/gmock.h>
#include <signal.h>

#include <filesystem>
#include <fstream>
#include <future>

#include "Dev/Foun/host.h"
#include "mac/process.h"
#include "tests/platform/host/objects.h"
#include "tests/support/log_records.h"
#include "tests/support/macctl.h"

namespace fs = std::filesystem;
using mac::control::TestMachine;
using testing::Contains;
using testing::EndsWith;

namespace {

// bash takes the first word after the script as $0, here "test". The caller's arguments therefore
// begin at $1, and "$@" gives exactly them.
CPLProcessInfo Shell(const std::wstring& script, std::vector<std::wstring> arguments = {}) {
  CPLProcessInfo process;
  process.program = L"/bin/bash";
  process.argumentList = {L"-c", script, L"test"};
  process.argumentList.insert(process.argumentList.end(), arguments.begin(), arguments.end());
  return process;
}

// A folder of the test's own, and this program as if it lay three levels below it.
class ProgramBelowFolder : public testing::Test {
 protected:
  // Both members are made before this body runs, so the folder exists, and the variable is set
  // after the machine's own set-up. Code that looks for files beside or above its executable then
  // looks inside the folder.
  explicit ProgramBelowFolder(const fs::path& program = "Tests/platform/bin/test") {
    fs::create_directories((folder / program).parent_path());
    setenv("MAC_EXECUTABLE", (folder / program).c_str(), 1);
  }
  // Runs before the members are destroyed, so the path can still be used and the machine is still
  // there.
  ~ProgramBelowFolder() override { fs::remove_all(folder); }

  // A file that doesn't exist reads as an empty string.
  std::string Read(const char* file) const {
    std::ifstream in(folder / file);
    return {std::istreambuf_iterator<char>(in), {}};
  }

  const fs::path folder = [] {
    // mkdtemp writes the final name over the X's, so it needs an array of its own and not a
    // literal.
    char name[] = "/tmp/platform-XXXXXX";
    return fs::path(mkdtemp(name));
  }();

 private:
  TestMachine machine_;
};

// Places the program as in an application bundle, where Info.plist lies in Contents, one level
// above the program's folder.
struct VersionOfProgram : ProgramBelowFolder {
  VersionOfProgram() : ProgramBelowFolder("Some.app/Contents/MacOS/test") {}
};
using TrimTool = ProgramBelowFolder;

}  // namespace

TEST(ExecuteProcess, GivesArgumentsAsTheyAreAndTheWholeOutput) {
  TestMachine machine;
  // The script puts a bar behind each argument, so splitting or expanding would show: "a  b" cut
  // at its spaces would print "a|b|".
  CPLProcessInfo process = Shell(L"printf '%s|' \"$@\"", {L"a  b", L"$(id) `id`", L"\"';&", L"ü"});
  std::string output = "old";
  ASSERT_TRUE(SystemObject()->ExecuteProcess(process, &output));
  EXPECT_EQ(output, "a  b|$(id) `id`|\"';&|ü|");

  // This is more than a pipe holds. Unless the output is read while the program runs, the program
  // would wait for room and its caller for the end.
  process = Shell(L"printf '%300000s'");
  ASSERT_TRUE(SystemObject()->ExecuteProcess(process, &output));
  EXPECT_EQ(output.size(), 300000u);
}

TEST(ExecuteProcess, AnArgumentTextMayHoldAPipe) {
  TestMachine machine;
  CPLProcessInfo process;
  process.program = L"/usr/bin/awk";
  // Unlike the entries of argumentList, which arrive unchanged, this one text is read as a shell
  // would read it: the quotes group and the bar starts a second program.
  process.arguments = L"'BEGIN { print \"macos\" }' | tr a-z A-Z";
  std::string output;
  ASSERT_TRUE(SystemObject()->ExecuteProcess(process, &output));
  EXPECT_EQ(output, "MACOS\n");
}

TEST(ExecuteProcess, TellsAFailureFromAProgramThatDidNotRun) {
  TestMachine machine;
  std::string output = "old";
  CPLProcessInfo process = Shell(L"echo new; exit 3");
  EXPECT_FALSE(SystemObject()->ExecuteProcess(process, &output));
  EXPECT_EQ(process.exitStatus, 3);

  // A program that can't be started also gives false, but with status 0, where the shell above
  // left its own 3. In neither case is the output replaced, not even by the "new" that was
  // printed.
  process = {};
  process.program = L"/usr/bin/no-such-program";
  EXPECT_FALSE(SystemObject()->ExecuteProcess(process, &output));
  EXPECT_EQ(process.exitStatus, 0);
  EXPECT_EQ(output, "old");
}

TEST(ExecuteProcess, TimeRunsOutForAProgramAndAllThatItStarted) {
  TestMachine machine;
  const std::string note = *mac::UserDirectory(mac::Directory::kLibrary) + "/pid";
  // The shell and its background child both ignore SIGTERM, so a polite request ends neither of
  // them. The shell stores the child's number in the note and waits, which keeps both alive until
  // the time is up.
  CPLProcessInfo process = Shell(
      L"trap '' TERM; (trap '' TERM; while :; do sleep 1; done) & "
      L"echo $! > \"$1\"; wait",
      {tp_strutils::UTF8ToWide(note)});
  process.waitSeconds = 1;
  EXPECT_FALSE(SystemObject()->ExecuteProcess(process, nullptr));
  EXPECT_NE(process.exitStatus, 0);
  // The limit of 1 second comes back as 0, which marks a program that was ended for its time.
  EXPECT_EQ(process.waitSeconds, 0u);
  pid_t child = 0;
  std::ifstream(note) >> child;
  ASSERT_GT(child, 0);
  // An empty path means that no such process is left, so the child has ended together with the
  // shell.
  EXPECT_EQ(mac::proc_pidpath(child), "");
}

TEST(ExecuteProcess, NobodyWritesMoreThanHeMay) {
  TestMachine machine;
  const std::string folder = *mac::UserDirectory(mac::Directory::kLibrary) + "/written";
  // The limit is 100000 bytes. 90000 pass and 110000 don't, although that script itself would
  // succeed. The third would sleep for ten minutes more and has to be stopped. The last writes 30
  // empty files: they hold no data and still exceed the limit, so files count by themselves.
  const struct {
    const wchar_t* script;
    bool done;
  } cases[] = {{L"head -c 90000 /dev/zero >a/b", true},
               {L"head -c 110000 /dev/zero >a/b", false},
               {L"head -c 110000 /dev/zero >a/b; sleep 600", false},
               {L"for i in $(seq 30); do : >$i; done", false}};
  for (const auto& [script, done] : cases) {
    // A new folder for each case keeps the files of one from counting against the next.
    fs::remove_all(folder);
    fs::create_directories(folder + "/a");
    CPLProcessInfo process =
        Shell(std::wstring(L"cd \"$1\"; ") + script, {tp_strutils::UTF8ToWide(folder)});
    process.written = tp_strutils::UTF8ToWide(folder);
    process.mostWritten = 100000;
    EXPECT_EQ(SystemObject()->ExecuteProcess(process, nullptr), done) << fs::path(script);
    EXPECT_EQ(process.exitStatus == 0, done) << fs::path(script);
  }
}

TEST(CheckIsProcessRunning, FindsApplicationsByTheirExactName) {
  TestMachine machine;
  const auto system = SystemObject();
  EXPECT_FALSE(system->CheckIsProcessRunning(L"OrvendaTalveron"));
  mac::control::AddProcess("first",
                           "/Applications/OrvendaTalveron.app/Contents/MacOS/OrvendaTalveron");
  EXPECT_TRUE(system->CheckIsProcessRunning(L"OrvendaTalveron"));
  // Another case, a part of the name, an empty name and null all match nothing.
  for (const wchar_t* other : {L"orvendatalveron", L"Talveron", L"", (const wchar_t*)nullptr})
    EXPECT_FALSE(system->CheckIsProcessRunning(other));
}

TEST(CheckIsProcessRunning, ReturnsWhenTheWatchedProcessHasEnded) {
  TestMachine machine;
  const pid_t pid = mac::control::AddProcess("first", "/x/program");
  // Asked by number, the call blocks as long as the process lives. It runs on a thread of its own
  // so that the test can see it still waiting after 300 ms and then end the process.
  auto watch = std::async(std::launch::async, [pid] {
    return SystemObject()->CheckIsProcessRunning((unsigned long)pid);
  });
  EXPECT_EQ(watch.wait_for(std::chrono::milliseconds(300)), std::future_status::timeout);
  kill(pid, SIGTERM);
  EXPECT_FALSE(watch.get());

  // The last two numbers don't fit a 32-bit pid_t and would become -1 if cut down to it. They must
  // count as processes that are gone.
  for (const unsigned long gone : {(unsigned long)pid, ~0ul, 0xFFFFFFFFul})
    EXPECT_FALSE(SystemObject()->CheckIsProcessRunning(gone));
  // When the watch can't be set up, a living process is reported as running at once. The test asks
  // about itself, so real waiting would never end.
  Macctl("fault process.watch");
  EXPECT_TRUE(SystemObject()->CheckIsProcessRunning((unsigned long)getpid()));
}

TEST(Power, IsAskedOfTheFinder) {
  TestMachine machine;
  EXPECT_TRUE(SystemObject()->Restart());
  EXPECT_TRUE(SystemObject()->Shutdown());
  Macctl("fault power");
  EXPECT_FALSE(SystemObject()->Restart());
  const auto requests = mac::control::Records("power");
  // The restart that failed leaves no record, so three calls give two requests.
  ASSERT_EQ(requests.size(), 2u);
  EXPECT_EQ(requests[0]["request"], "restart");
  EXPECT_EQ(requests[1]["request"], "shut down");
}

TEST_F(VersionOfProgram, EndsBeforeTheLastDot) {
  const char* cases[][2] = {{"8.3.0.100", "8.3.0"}, {"2.1", "2"}, {"7", ""}, {nullptr, ""}};
  for (const auto& [whole, cut] : cases) {
    mac::Value info = mac::Value::dictionary();
    if (whole) info.set("CFBundleVersion", whole);
    std::ofstream(folder / "Some.app/Contents/Info.plist") << mac::CFPropertyListCreateData(info);
    std::string version = "old";
    // The path given here plays no part: the version comes from the Info.plist above the running
    // program.
    EXPECT_TRUE(SystemObject()->GetVersionFromFile(L"/any", version));
    EXPECT_EQ(version, cut);
  }
}

TEST_F(TrimTool, WaitsForTheUsersAnswer) {
  // The script notes its arguments only after 60 seconds, so the file can be read below only if
  // SetTrim has waited for the end.
  std::ofstream(folder / "trimtool") << "#!/bin/bash\nsleep 60; echo \"$*\" > \"$0.said\"\n";
  fs::permissions(folder / "trimtool", fs::perms::owner_all);
  mac::control::SetClockSpeed(20);
  EXPECT_TRUE(SystemObject()->SetTrim(false));
  EXPECT_EQ(Read("trimtool.said"), "disable\n");

  fs::remove(folder / "trimtool");
  EXPECT_FALSE(SystemObject()->SetTrim(true));
  EXPECT_THAT(LogRecords(), Contains(EndsWith("SetTrim: TRIM command failed or cancelled")));
}

TEST(Trim, IsSwitchedWhenAnAdministratorAgrees) {
  TestMachine machine;
  const auto system = SystemObject();
  ASSERT_TRUE(system->ReadTrim());
  Macctl("set prompt refuse");
  EXPECT_FALSE(system->SetTrim(false));
  EXPECT_TRUE(system->ReadTrim());
  Macctl("set prompt grant");
  for (const bool on : {false, true}) {
    EXPECT_TRUE(system->SetTrim(on));
    EXPECT_EQ(system->ReadTrim(), on);
  }
  // The refused question was the first and switching off the second, so index 2 is the question
  // for switching on.
  EXPECT_EQ(Macctl("show prompts")[2]["text"], "Enable TRIM Feature");
}

TEST(Trim, ToolTakesOneOfTwoWords) {
  TestMachine machine;
  CPLProcessInfo tool;
  tool.program = OSAL::SystemUtilsImplMac::GetCurrentExeDir() + L"/trimtool";
  // No word, a word in another case and one word too many: each ends with status 255 and one line
  // in the log, and TRIM stays on.
  for (const std::vector<std::wstring>& arguments :
       {std::vector<std::wstring>{}, {L"Disable"}, {L"disable", L"disable"}}) {
    tool.argumentList = arguments;
    EXPECT_FALSE(SystemObject()->ExecuteProcessAsUser(tool));
    EXPECT_EQ(tool.exitStatus, 255);
  }
  EXPECT_TRUE(SystemObject()->ReadTrim());
  EXPECT_EQ(LogRecords(), std::vector<std::string>(3, "4 TRIM main: Invalid TRIM argument"));
}

TEST(ForceKillFilefetcher, EndsEveryDownload) {
  TestMachine machine;
  // The two lie in different folders, so they have to be found by name. The third process merely
  // begins with that name and must survive.
  const pid_t pids[] = {mac::control::AddProcess("first", "/x/filefetcher"),
                        mac::control::AddProcess("first", "/y/filefetcher")};
  const pid_t other = mac::control::AddProcess("first", "/x/filefetcher2");
  SystemObject()->ForceKillFilefetcher();
  // Asked by number, this call also waits for the end of the process, so a download that is just
  // ending doesn't fail the test.
  for (const pid_t pid : pids)
    EXPECT_FALSE(SystemObject()->CheckIsProcessRunning((unsigned long)pid));
  EXPECT_NE(mac::proc_pidpath(other), "");
}
