// Administrator rights: asked for one tool, answered by the machine's key `prompt`.
#include "mac/authorization.h"

#include <gmock/gmock.h>

#include <future>

#include "mac/machine/machine.h"
#include "mac/process/user.h"
#include "tests/support/macctl.h"

using namespace testing;
using mac::control::TestMachine;

namespace {

constexpr char kRight[] = "system.privilege.admin", kShell[] = "/bin/sh";
// Prints the variable that a privileged start sets, or nobody where it is unset or empty; -n keeps
// a line break out of the compared output.
const std::vector<std::string> kAskWhoRuns = {"-c", "echo -n ${MAC_PRIVILEGE:-nobody}"};

// Empty as long as nobody has been asked, so it can also be polled while a question is on its way.
std::string OutcomeOfLastPrompt() {
  const mac::Value prompts = Macctl("show prompts");
  return prompts.size() ? prompts[prompts.size() - 1]["outcome"].asString() : "";
}

}  // namespace

TEST(Authorization, OneGrantServesOneTool) {
  TestMachine machine;
  auto rights = mac::AuthorizationCreate({{"icon", "/no/icon"}, {"prompt", "May I?\n"}});
  mac::NSTask task;
  EXPECT_FALSE(mac::AuthorizationExecuteWithPrivileges(rights, kShell, kAskWhoRuns, &task))
      << "nobody was asked";
  ASSERT_TRUE(mac::AuthorizationCopyRights(rights, kRight, kShell));
  // One grant covers repeated starts. Both print 1, the number of the first question, so the
  // second start did not ask again.
  for (int start = 0; start < 2; ++start) {
    ASSERT_TRUE(mac::AuthorizationExecuteWithPrivileges(rights, kShell, kAskWhoRuns, &task));
    task.waitUntilExit();
    EXPECT_EQ(task.output(), "1") << "the question's number";
  }
  // The grant holds for the shell alone. Another tool is turned down without a new question, which
  // is why the list below still has a single entry.
  EXPECT_FALSE(mac::AuthorizationExecuteWithPrivileges(rights, "/bin/dd", {}));
  EXPECT_EQ(Macctl("show prompts"),
            mac::Value::array({mac::Value::dictionary({{"right", kRight},
                                                       {"tool", kShell},
                                                       {"text", "May I?\n"},
                                                       {"icon", "/no/icon"},
                                                       {"outcome", "grant"}})}));
}

TEST(Authorization, ARefusalStartsNothing) {
  TestMachine machine;
  Macctl("set prompt refuse");
  auto rights = mac::AuthorizationCreate({});
  EXPECT_FALSE(mac::AuthorizationCopyRights(rights, kRight, kShell));
  EXPECT_FALSE(mac::AuthorizationExecuteWithPrivileges(rights, kShell, {"-c", "true"}));
  EXPECT_EQ(OutcomeOfLastPrompt(), "refuse");
  // The variable alone must not make a process privileged, even with the value that a granted
  // start would see.
  setenv("MAC_PRIVILEGE", "1", 1);
  EXPECT_FALSE(mac::process::Privileged());
  // The script's own way to administrator rights meets the same refusal and gives no result.
  EXPECT_EQ(mac::NSAppleScript("do shell script \"true\" with administrator privileges")
                .executeAndReturnError(),
            std::nullopt);
}

TEST(Authorization, AHeldQuestionWaitsForItsAnswer) {
  TestMachine machine;
  Macctl("set prompt hold");
  auto rights = mac::AuthorizationCreate({});
  // The call blocks until the question is answered, so it needs a thread of its own while this one
  // gives the answer.
  auto answer = std::async(std::launch::async,
                           [&] { return mac::AuthorizationCopyRights(rights, kRight, kShell); });
  // Waits until the question is recorded. Otherwise the timeout below might only show that the
  // other thread had not asked yet.
  ASSERT_TRUE(mac::machine::Await([] { return OutcomeOfLastPrompt() == "hold"; },
                                  std::chrono::seconds(10)));
  EXPECT_EQ(answer.wait_for(std::chrono::milliseconds(100)), std::future_status::timeout);
  // Changing the key answers the question already held, not just later ones.
  Macctl("set prompt grant");
  EXPECT_TRUE(answer.get());
}

TEST(Authorization, FaultsKeepObjectsAndToolsAway) {
  TestMachine machine;
  // The fault is used up by one call: the first creation fails and the next succeeds.
  Macctl("fault authorization.create");
  EXPECT_FALSE(mac::AuthorizationCreate({}));
  auto rights = mac::AuthorizationCreate({});
  ASSERT_TRUE(mac::AuthorizationCopyRights(rights, kRight, kShell));
  // The right has been granted by now, so the refusal below comes from the fault at the start of
  // the tool and not from the question.
  Macctl("fault authorization.start /bin/sh");
  EXPECT_FALSE(mac::AuthorizationExecuteWithPrivileges(rights, kShell, {"-c", "true"}));
}
