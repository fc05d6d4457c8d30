// Starting programs, and who runs.

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <filesystem>
#include <fstream>
#include <thread>

#include "mac/bundle.h"
#include "mac/control/control.h"
#include "mac/machine/machine.h"
#include "mac/process.h"
#include "mac/process/table.h"
#include "tests/support/child_process.h"
#include "tests/support/macctl.h"
#include "tests/support/patience.h"

using namespace std::chrono_literals;

namespace {

// Exercises how programs are started, waited for, listed and watched, and how shell texts and
// AppleScript sources are run. Each test first sets up a TestMachine, changes the modelled Mac
// through Macctl or mac::control, and reads back what happened through Records or the return
// values. The Task tests build a task for /bin/sh, launch it, wait, and then question its output
// and end. The process table tests enter processes by AddProcess and look them up again by path,
// user or exit.
mac::NSTask Shell(const std::string& text) {
  mac::NSTask task;
  task.launchPath = "/bin/sh";
  task.arguments = {"-c", text};
  return task;
}

// Asks for the path and not for a signal: a process that has ended but was not yet reaped would
// still accept signal 0, while its path is already empty.
bool Alive(pid_t pid) { return !mac::proc_pidpath(pid).empty(); }

}  // namespace

TEST(Task, OutputOfAnyLengthIsReadWhileTheProgramRuns) {
  mac::control::TestMachine machine;
  // cat ends only when its input is closed, so the task must close the pipe after writing. The
  // 300000 bytes are more than a pipe usually holds, so head would block for good if the output
  // were read only after the exit.
  mac::NSTask task = Shell("cat; head -c 300000 /dev/zero; echo wrong >&2; exit 3");
  task.standardInput = "first\n";
  task.captureError = true;
  ASSERT_TRUE(task.launch()) << task.launchError();
  EXPECT_TRUE(task.waitUntilExit());
  EXPECT_EQ(task.output().substr(0, 6), "first\n");
  // Six bytes of "first\n" and 300000 zeros; the word sent to the error output is not among them,
  // since captureError keeps it apart.
  EXPECT_EQ(task.output().size(), 300006u);
  EXPECT_EQ(task.errorOutput(), "wrong\n");
  EXPECT_EQ(task.terminationStatus(), 3);
  // Reason 1 is an exit of the program's own, and the status is then its exit code; the test of
  // the limit shows the other case.
  EXPECT_EQ(task.terminationReason(), 1);
}

TEST(Task, EndsWithItsProgramNotWithItsPipe) {
  mac::control::TestMachine machine;
  mac::NSTask task = Shell("/usr/bin/sleep 30 & echo done");  // the sleeper holds the pipe
  ASSERT_TRUE(task.launch());
  task.waitUntilExit();
  EXPECT_EQ(task.output(), "done\n");
  // A negative number addresses the process group that the shell leads, and signal 0 only asks
  // whether anybody is left in it. The shell has ended, so it is the sleeper that answers.
  EXPECT_EQ(kill(-task.processIdentifier(), 0), 0) << "the sleeper runs on";
  task.endGroup();
}

// Without a reader, the first word into a pipe ends a program.
TEST(Task, WithoutOutputItOutlivesItsStarter) {
  mac::control::TestMachine machine;
  const std::string done = mac::machine::Folder() + "/done";
  const pid_t starter = Child([&] {
    // The pause lets the starter end before the first echo. The steps are joined by &&, so the
    // file appears only if both writes went well.
    mac::NSTask task = Shell("/usr/bin/sleep 0.2; echo word && echo word && touch '" + done + "'");
    task.captureOutput = false;
    EXPECT_TRUE(task.launch());
    EXPECT_EQ(task.output(), "");
  });
  EXPECT_EQ(StatusOf(starter), 0);
  EXPECT_TRUE(Await([&] { return std::filesystem::exists(done); }));
}

TEST(Task, LimitLeavesTheProgramToTheCaller) {
  mac::control::TestMachine machine;
  // One sleeper in the background and one in front: endGroup has to reach the whole group, not
  // just the shell.
  mac::NSTask task = Shell("/usr/bin/sleep 30 & /usr/bin/sleep 30");
  ASSERT_TRUE(task.launch());
  // With the faster clock the limit of one second runs out long before the sleepers do.
  mac::control::SetClockSpeed(1000);
  EXPECT_FALSE(task.waitUntilExit(1s));
  EXPECT_TRUE(task.isRunning());
  task.endGroup();
  EXPECT_FALSE(task.isRunning());
  // Reason 2 is an end by signal, and the status then holds the signal's number instead of an exit
  // code.
  EXPECT_EQ(task.terminationReason(), 2);
  EXPECT_EQ(task.terminationStatus(), SIGKILL);
}

TEST(Task, ProgramsThatCannotStartSayWhy) {
  mac::control::TestMachine machine;
  for (const char* path : {"/usr/bin/python3", "/nowhere/program", "nowhere"}) {
    mac::NSTask task;
    task.launchPath = path;
    EXPECT_FALSE(task.launch());
    // errno is read right after launch, before another call can overwrite it.
    EXPECT_EQ(errno, ENOENT) << path;
    EXPECT_NE(task.launchError().find(path), std::string::npos);
    // A task that did not start has nothing to wait for, so the wait reports success at once and
    // does not hang.
    EXPECT_TRUE(task.waitUntilExit());
  }
  // The fault gives launch the error number 11, which is EAGAIN here, although the program itself
  // exists.
  Macctl("fault process.launch sh errno=11");
  EXPECT_FALSE(Shell("true").launch());
  EXPECT_EQ(errno, EAGAIN);
}

// The child has default signals, no files of ours, the modelled user's home, and is found at once.
TEST(Task, ChildStartsClean) {
  mac::control::TestMachine machine;
  // An ignored signal stays ignored across exec, so without a reset in launch the child would show
  // SIGPIPE in its SigIgn mask.
  signal(SIGPIPE, SIG_IGN);
  setenv("MAC_EXECUTABLE", "/somewhere/else", 1);
  // F_DUPFD takes the lowest free number from 100 on and leaves close-on-exec unset. The script
  // looks for exactly number 100.
  int leaked = fcntl(1, F_DUPFD, 100);
  // The loop keeps the shell alive until the file "seen" exists, so that the lookups by process
  // number below meet a running program. $$ is the shell's own number, also while grep reads its
  // status.
  mac::NSTask task = Shell(
      "until [ -e $HOME/seen ]; do /usr/bin/sleep 0.01; done; grep SigIgn /proc/$$/status; test -e "
      "/proc/$$/fd/100 && echo leaked; "
      "echo $HOME $MAC_USER ${MAC_EXECUTABLE:-none}");
  task.environment["MAC_USER"] = "second";
  ASSERT_TRUE(task.launch());
  EXPECT_EQ(mac::proc_pidpath(task.processIdentifier()), "/bin/sh");
  EXPECT_EQ(mac::proc_uid(task.processIdentifier()), 502u);
  std::string home = getenv("MAC_MACHINE") + std::string("/root/Users/second");
  // Creating the file releases the shell; without it the wait below would not end.
  std::ofstream(home + "/seen").close();
  task.waitUntilExit();
  close(leaked);
  // A mask of zeros means that no signal is ignored, the missing word "leaked" that descriptor 100
  // was closed, and "none" that MAC_EXECUTABLE was not handed on.
  EXPECT_EQ(task.output(), "SigIgn:\t0000000000000000\n" + home + " second none\n");
  EXPECT_EQ(mac::proc_pidpath(task.processIdentifier()), "")
      << "a zombie or ended process has gone";

  auto starts = mac::control::Records("start");
  ASSERT_EQ(starts.size(), 1u);
  EXPECT_EQ(starts[0]["user"].asString(), "second");
  // The recorded arguments leave out the program, so the first one is "-c".
  EXPECT_EQ(starts[0]["arguments"][0].asString(), "-c");
}

TEST(Shell, OutputThatIsNotTextIsNone) {
  mac::control::TestMachine machine;
  EXPECT_EQ(mac::ShellOutput("printf 'Gr\\303\\274\\303\\237e'"), "Gr\u00fc\u00dfe");
  // A failing program still has an output, here an empty one; nullopt is kept for bytes that are
  // not UTF-8.
  EXPECT_EQ(mac::ShellOutput("exit 1"), "");
  // In order: a byte that cannot occur in UTF-8, a lead byte without its successor, an overlong
  // form, a surrogate (U+D800), and a number beyond U+10FFFF.
  for (const char* bytes :
       {"\\374", "\\303", "\\300\\200", "\\355\\240\\200", "\\364\\220\\200\\200"}) {
    EXPECT_EQ(mac::ShellOutput(std::string("printf '") + bytes + "'"), std::nullopt) << bytes;
  }
}

// Mac paths in a shell text lead to what lies behind them.
TEST(Shell, ReadsTheSystemsNameFromItsLicence) {
  mac::control::TestMachine machine;
  Macctl("set os.name Sequoia");
  // The second awk keeps what follows the last "macOS ". substr from 0 with the full length drops
  // the last character, as positions count from 1, and tr removes backslashes and the line end, so
  // the bare name is left.
  EXPECT_EQ(
      mac::ShellOutput(
          "/usr/bin/awk '/SOFTWARE LICENSE AGREEMENT FOR macOS/' '/System/Library/CoreServices/"
          "Setup Assistant.app/Contents/Resources/en.lproj/OSXSoftwareLicense.rtf' | awk -F "
          "'macOS ' '{print $NF}' | awk '{print substr($0, 0, length($0))}' | tr -d '\\\\\\n'"),
      "Sequoia");
}

TEST(HostPath, FollowsTheTableOfMacPaths) {
  mac::control::TestMachine machine;
  std::string folder = getenv("MAC_MACHINE");
  EXPECT_EQ(mac::HostPath("/usr/bin/unzip"), "/usr/bin/unzip");
  EXPECT_EQ(mac::HostPath("/Volumes/Work/file"), "/Volumes/Work/file");
  EXPECT_EQ(mac::HostPath("/Applications/X.app"), folder + "/root/Applications/X.app");
  Macctl("fault program.missing /usr/bin/unzip times=always");
  // unzip is gone through the fault, the other two without one: HostPath leads to a place where no
  // file is.
  for (const char* path : {"/usr/bin/unzip", "/usr/bin/perl", "/sbin/mount"}) {
    EXPECT_NE(access(mac::HostPath(path).c_str(), F_OK), 0) << path;
  }
}

TEST(ProcessTable, TellsNamesUsersAndApplicationsApart) {
  mac::control::TestMachine machine;
  const std::string app = "/Applications/OrvendaTalveron.app/Contents/MacOS/OrvendaTalveron";
  pid_t desktop = mac::control::AddProcess("second", app);
  pid_t service = mac::control::AddProcess("first", "/x/OrvendaTalveronSVC");
  // The whole file name must match, including case: the service, whose name merely begins alike,
  // is not taken for the application.
  EXPECT_EQ(mac::FindProgram("OrvendaTalveron"), desktop);
  EXPECT_EQ(mac::FindProgram("OrvendaTalveron", mac::getuid()), std::nullopt);
  EXPECT_EQ(mac::FindProgram("OrvendaTalveronSVC", mac::getuid()), service);
  EXPECT_EQ(mac::FindProgram("orvendatalveron"), std::nullopt);
  // The service does belong to the current user, but its path lies in no .app bundle, so it does
  // not count either.
  EXPECT_TRUE(mac::runningApplications().empty()) << "another user's";

  pid_t own = mac::control::AddProcess("first", app);
  ASSERT_EQ(mac::runningApplications().size(), 1u);
  EXPECT_EQ(mac::runningApplications()[0].processIdentifier, own);
  EXPECT_TRUE(mac::runningApplications()[0].activateWithOptions(2));
  EXPECT_EQ(mac::control::Records("activate").at(0)["options"].asInt(), 2);
  // Three processes were added.
  EXPECT_EQ(mac::proc_listpids().size(), 4u) << "and this process";
}

TEST(ProcessTable, ABackgroundProgramIsNoApplication) {
  mac::control::TestMachine machine;
  std::filesystem::path app = getenv("MAC_MACHINE") + std::string("/root/OrvendaTalveronSVC.app");
  std::filesystem::create_directories(app / "Contents");
  mac::control::AddProcess("first", app / "Contents/MacOS/OrvendaTalveronSVC");
  for (bool background : {false, true}) {
    // The temporary stream closes at the end of the statement, so the list is complete on disk
    // before it is read. The same process changes its standing between the rounds, so the key is
    // looked up afresh at each call.
    std::ofstream(app / "Contents/Info.plist") << mac::CFPropertyListCreateData(
        mac::Value::dictionary({{"LSBackgroundOnly", background}}));
    EXPECT_EQ(mac::runningApplications().empty(), background);
  }
}

// bash makes way for the last program of its text, which keeps the process's number.
TEST(ProcessTable, AShellsSuccessorStandsUnderItsOwnPath) {
  mac::control::TestMachine machine;
  // Enters this process under a path that it does not run, as if a shell had entered itself and
  // then been replaced. The lookup must prefer what really runs.
  mac::process::Enter({getpid(), "first", "/bin/bash"});
  EXPECT_EQ(mac::proc_pidpath(getpid()), mac::NSGetExecutablePath());
}

TEST(ProcessTable, EndOfAProcessIsHeardOnce) {
  mac::control::TestMachine machine;
  pid_t pid = mac::control::AddProcess("first", "/x/program");
  int calls = 0;
  mac::CFRunLoopSourceRef source;
  ASSERT_EQ(mac::WatchProcessExit(
                pid,
                [&] {
                  ++calls;
                  // Without this stop CFRunLoopRun would go on after the callback and the test
                  // would hang.
                  mac::CFRunLoopStop(mac::CFRunLoopGetCurrent());
                },
                &source),
            mac::ExitWatch::kWatching);
  mac::CFRunLoopAddSource(mac::CFRunLoopGetCurrent(), source);
  kill(pid, SIGTERM);
  mac::CFRunLoopRun();
  EXPECT_EQ(calls, 1);
  EXPECT_FALSE(Alive(pid));
  // For a process already gone the caller learns it from the result, and no callback is to be
  // expected.
  EXPECT_EQ(mac::WatchProcessExit(
                pid, [] {}, &source),
            mac::ExitWatch::kNoSuchProcess);
}

TEST(ProcessTable, AWatchEndsWithItsSource) {
  mac::control::TestMachine machine;
  // The iterator holds a descriptor of its own while it counts. It is in both counts, so the
  // difference is right.
  auto files = [] {
    return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
  };
  mac::CFRunLoopSourceRef source;
  mac::WatchProcessExit(
      mac::control::AddProcess("first", "/x/program"), [] {}, &source);
  const auto open = files();
  mac::CFRunLoopSourceInvalidate(source);
  EXPECT_EQ(files(), open - 1);
}

TEST(Script, RunsShellTextsAndPowerRequestsAndNothingElse) {
  mac::control::TestMachine machine;
  auto run = [](const char* source) { return mac::NSAppleScript(source).executeAndReturnError(); };
  // The escaped quotes are undone before the shell sees them, which is why both blanks survive;
  // the line end stays in the result.
  EXPECT_EQ(run(R"(do shell script "echo \"a  b\"")"), "a  b\n");
  EXPECT_EQ(run(R"(do shell script "exit 1")"), std::nullopt);
  // An unknown clause refuses the whole script, though the command before it is fine.
  EXPECT_EQ(run(R"(do shell script "true" with magic)"), std::nullopt);
  EXPECT_EQ(run(R"(beep 3)"), std::nullopt);
  EXPECT_EQ(run(R"(tell application "Finder" to shut down)"), "");
  EXPECT_EQ(mac::control::Records("power").at(0)["request"].asString(), "shut down");
}

TEST(Script, AFrozenFinderRestartsTheMacLater) {
  mac::control::TestMachine machine;
  const char* const kRestart = R"(tell application "Finder" to restart)";
  // Without seconds the request fails at once; with seconds the caller is held up, hence the child
  // process below.
  Macctl("fault power");
  EXPECT_EQ(mac::NSAppleScript(kRestart).executeAndReturnError(), std::nullopt);
  Macctl("fault power seconds=100");
  const pid_t asks = Child([&] { mac::NSAppleScript(kRestart).executeAndReturnError(); });
  while (!Macctl("show faults").items().empty()) std::this_thread::sleep_for(1ms);
  EXPECT_EQ(mac::control::Records("power").size(), 0u);
  // The fault has left the list, so the child has reached its request and can be ended. The
  // restart must then come from the machine's clock and not from the process that asked.
  kill(asks, SIGKILL);
  StatusOf(asks);
  Macctl("clock advance 100");
  EXPECT_EQ(mac::control::Records("power").size(), 1u) << "though whoever asked has ended";
}

// The text by which the product switches TRIM: its prompt, and two confirmations on a pipe.
TEST(Script, AsksTheAdministratorForRightsOnlyWhenToldTo) {
  mac::control::TestMachine machine;
  // In the raw string \n stays two characters, so it is left to the script and printf to make line
  // ends of them.
  const std::string disable = R"(do shell script "printf \"y\ny\n\" | trimforce disable")";
  const std::string asking =
      disable + R"( with prompt "Disable TRIM Feature" with administrator privileges)";
  auto works = [](const std::string& source) {
    return mac::NSAppleScript(source).executeAndReturnError().has_value();
  };
  auto trim = [] { return mac::machine::Setting("trim").asBool(); };

  EXPECT_FALSE(works(disable));
  Macctl("set prompt refuse");
  EXPECT_FALSE(works(asking));
  EXPECT_TRUE(trim());

  Macctl("set prompt grant");
  EXPECT_TRUE(works(asking));
  EXPECT_FALSE(trim());
  const mac::Value prompts = Macctl("show prompts");
  // One prompt was refused and one granted; the first script, without the clause, failed without
  // asking.
  ASSERT_EQ(prompts.size(), 2u);
  EXPECT_EQ(prompts[1]["text"].asString(), "Disable TRIM Feature");
}
