// The two kinds of script that callers run: a shell text, and a restart or shutdown.

#include "mac/authorization.h"
#include "mac/clock.h"
#include "mac/machine/agenda.h"
#include "mac/machine/machine.h"
#include "mac/process.h"

namespace mac {
namespace {

// Takes a script apart, word by word.
class Reader {
 public:
  // Only a reference is kept, so the source must outlive the reader and its copies.
  explicit Reader(const std::string& source) : source_(source) {}

  // Takes these words, if they come next.
  bool Take(const std::string& words) {
    // The blanks stay skipped when the words don't match. Apart from that a failed call moves
    // nothing, so callers can try one wording after another.
    Skip();
    // This compares a prefix, not whole words: "restart" also matches the start of "restarted".
    // Callers find such leftovers through AtEnd or their next Take.
    if (source_.compare(at_, words.size(), words) != 0) return false;
    at_ += words.size();
    return true;
  }
  // Reads a quoted text and resolves its escapes: \n becomes a line break, and a backslash before
  // any other character leaves that character, so a\"b gives a"b. None if either quote is missing.
  std::optional<std::string> TakeText() {
    if (!Take("\"")) return {};
    std::string text;
    for (; at_ < source_.size() && source_[at_] != '"'; ++at_) {
      // The step past the backslash keeps an escaped quote from ending the loop.
      if (source_[at_] == '\\' && ++at_ < source_.size()) {
        text += source_[at_] == 'n' ? '\n' : source_[at_];
      } else if (at_ < source_.size()) {
        text += source_[at_];
      }
    }
    return Take("\"") ? std::optional(text) : std::nullopt;
  }
  bool AtEnd() {
    Skip();
    return at_ == source_.size();
  }

 private:
  // The minimum turns npos into the end of the source. It also brings back a position one past the
  // end, which a final backslash leaves, before compare could throw on it.
  void Skip() { at_ = std::min(source_.find_first_not_of(" \t\n", at_), source_.size()); }

  const std::string& source_;
  size_t at_ = 0;
};

// None unless the shell started, ended by itself (reason 1, not a signal) and returned 0. Its
// output is then lost to the caller.
std::optional<std::string> RunText(const std::string& text, const std::string& prompt,
                                   bool asAdministrator) {
  NSTask shell;
  std::vector<std::string> arguments = {"-c", text};
  if (asAdministrator) {
    AuthorizationRef rights = AuthorizationCreate({{"prompt", prompt}});
    if (!rights || !AuthorizationCopyRights(rights, "system.privilege.admin", "/bin/sh") ||
        !AuthorizationExecuteWithPrivileges(rights, "/bin/sh", arguments, &shell)) {
      return {};
    }
  } else {
    shell.launchPath = "/bin/sh";
    shell.arguments = arguments;
    if (!shell.launch()) return {};
  }
  shell.waitUntilExit();
  if (shell.terminationReason() != 1 || shell.terminationStatus() != 0) return {};
  return shell.output();
}

// The options may come in any order and repeatedly; the last prompt counts. A prompt without a
// quoted text ends the loop and refuses the script, as an unknown option does.
std::optional<std::string> ShellScript(Reader script) {
  std::optional<std::string> text = script.TakeText(), prompt = "";
  bool asAdministrator = false;
  while (text && prompt && !script.AtEnd()) {
    if (script.Take("with prompt")) {
      prompt = script.TakeText();
    } else if (script.Take("with administrator privileges")) {
      asAdministrator = true;
    } else {
      return {};
    }
  }
  if (!text || !prompt) return {};
  return RunText(*text, *prompt, asAdministrator);
}

// The Finder restarts the Mac when it gets to it, also if whoever asked has ended meanwhile.
const machine::Work kPower("power", [](const Value& request) {
  machine::Record("power", Value::dictionary({{"request", request}}));
});

// The fault "power" refuses; with `seconds`, the Finder is frozen for so long.
std::optional<std::string> PowerRequest(Reader script) {
  const char* const request = script.Take("restart")     ? "restart"
                              : script.Take("shut down") ? "shut down"
                                                         : nullptr;
  if (!request || !script.AtEnd()) return {};
  std::optional<machine::Milliseconds> frozen;
  machine::Change([&](machine::Database&) {
    const auto fault = machine::Fault("power");
    // Returning here leaves `frozen` empty, which is how the refusal gets out of the lambda.
    if (fault && fault->count("seconds") == 0) return;
    frozen = fault ? machine::Seconds(*fault) : machine::Milliseconds(0);
    // The work is put off by the same time that the caller sleeps below; without a fault both are
    // 0.
    machine::Later(*frozen, "power", request);
  });
  if (!frozen) return {};
  Sleep(*frozen);
  return "";
}

}  // namespace

NSAppleScript::NSAppleScript(std::string source) : source_(std::move(source)) {}

std::optional<std::string> NSAppleScript::executeAndReturnError() {
  // Whatever is thrown on the way reaches the caller as none, like a script that cannot be read.
  try {
    Reader script(source_);
    if (script.Take("do shell script")) return ShellScript(script);
    if (script.Take("tell application \"Finder\" to")) return PowerRequest(script);
  } catch (const std::exception&) {
  }
  return {};
}

}  // namespace mac
