// The administrator's answers, and programs that run with them.
//
// A question is a row of `prompt` from the moment it is asked. A program has administrator rights
// when MAC_PRIVILEGE names a question that was granted; its children inherit them.

#include "mac/authorization.h"

#include <cstdlib>
#include <mutex>

#include "mac/control/words.h"
#include "mac/machine/machine.h"
#include "mac/process/user.h"

namespace mac {

struct AuthorizationState {
  AuthorizationEnvironment environment;
  std::mutex mutex;
  std::map<std::string, std::int64_t> granted;  // tool: the question
};

struct AuthorizationAccess {
  static AuthorizationRef Make(const AuthorizationEnvironment& environment) {
    AuthorizationRef made;
    made.state_ = std::make_shared<AuthorizationState>();
    made.state_->environment = environment;
    return made;
  }
  static AuthorizationState* State(const AuthorizationRef& rights) { return rights.state_.get(); }
};

namespace {

constexpr char kAdministrator[] = "system.privilege.admin";

std::int64_t Ask(const std::string& right, const std::string& tool,
                 const AuthorizationEnvironment& shown) {
  auto text = [&](const char* key) {
    auto found = shown.find(key);
    return found == shown.end() ? "" : found->second;
  };
  std::int64_t question = 0;
  machine::Change([&](machine::Database& database) {
    question = database
                   .Run(
                       "INSERT INTO prompt (authority, tool, text, icon, outcome) "
                       "VALUES (?, ?, ?, ?, 'hold') RETURNING id",
                       {right, tool, text("prompt"), text("icon")})[0][0]
                   .asInt();
    machine::Announce({"prompt", tool, {}});
  });
  return question;
}

// Waits for the administrator as long as it takes.
bool Answer(std::int64_t question) {
  std::string answer;
  machine::Await(
      [&] {
        answer = machine::Setting("prompt").asString();
        return answer != "hold";
      },
      machine::Milliseconds::max());
  const bool granted = answer == "grant";
  machine::Change([&](machine::Database& database) {
    database.Run("UPDATE prompt SET outcome = ? WHERE id = ?",
                 {granted ? "grant" : "refuse", question});
  });
  return granted;
}

}  // namespace

bool process::Privileged() {
  const char* question = std::getenv("MAC_PRIVILEGE");
  if (!question) return false;
  bool granted = false;
  machine::Read([&](machine::Database& database) {
    granted = !database
                   .Run("SELECT 1 FROM prompt WHERE id = ? AND outcome = 'grant'",
                        {std::strtoll(question, nullptr, 10)})
                   .empty();
  });
  return granted;
}

AuthorizationRef AuthorizationCreate(const AuthorizationEnvironment& environment) try {
  if (machine::Fault("authorization.create")) return {};
  return AuthorizationAccess::Make(environment);
} catch (const std::exception&) {
  return {};
}

bool AuthorizationCopyRights(const AuthorizationRef& rights, const std::string& right,
                             const std::string& tool) try {
  AuthorizationState* state = AuthorizationAccess::State(rights);
  if (!state || right != kAdministrator) return false;
  const std::int64_t question = Ask(right, tool, state->environment);
  if (!Answer(question)) return false;
  std::lock_guard lock(state->mutex);
  state->granted[tool] = question;
  return true;
} catch (const std::exception&) {
  return false;
}

bool AuthorizationExecuteWithPrivileges(const AuthorizationRef& rights, const std::string& tool,
                                        const std::vector<std::string>& arguments,
                                        NSTask* run) try {
  AuthorizationState* state = AuthorizationAccess::State(rights);
  if (!state) return false;
  NSTask task;
  {
    std::lock_guard lock(state->mutex);
    auto found = state->granted.find(tool);
    if (found == state->granted.end()) return false;
    task.environment["MAC_PRIVILEGE"] = std::to_string(found->second);
  }
  if (machine::Fault("authorization.start", {tool})) return false;
  task.launchPath = tool;
  task.arguments = arguments;
  if (!task.launch()) return false;
  if (run) *run = task;
  return true;
} catch (const std::exception&) {
  return false;
}

namespace {

Value ShowPrompts(const control::Arguments&) {
  Value prompts = Value::array();
  machine::Read([&](machine::Database& database) {
    for (const machine::Row& row :
         database.Run("SELECT authority, tool, text, icon, outcome FROM prompt ORDER BY id")) {
      prompts.add(Value::dictionary({{"right", row[0]},
                                     {"tool", row[1]},
                                     {"text", row[2]},
                                     {"icon", row[3]},
                                     {"outcome", row[4]}}));
    }
  });
  return prompts;
}

const control::Words kWords = {{"show prompts", ShowPrompts}};

}  // namespace
}  // namespace mac
