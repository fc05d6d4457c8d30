// Finds the function behind a word of the control command, and runs it.
#include "mac/control/words.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <stdexcept>

#include "mac/control/control.h"

namespace mac::control {
namespace {

using Table = std::map<std::string, Value (*)(const Arguments&)>;
// The table is made at its first use, because Words objects in other source files fill it while
// the program starts, in no fixed order. It is never destroyed.
Table& AllWords() {
  static auto& words = *new Table;
  return words;
}

// Where the value of KEY=VALUE begins; npos: the text is a word, such as a URL with "=".
std::size_t ValueOf(const std::string& text) {
  std::size_t sign = text.find('=');
  bool key = sign != std::string::npos && sign > 0 &&
             std::all_of(text.begin(), text.begin() + static_cast<std::ptrdiff_t>(sign),
                         [](unsigned char c) { return std::isalnum(c) || c == '.'; });
  return key ? sign + 1 : std::string::npos;
}

Arguments Split(std::vector<std::string>::const_iterator from,
                std::vector<std::string>::const_iterator end) {
  Arguments arguments;
  for (; from != end; ++from) {
    std::size_t value = ValueOf(*from);
    if (value == std::string::npos) {
      arguments.words.push_back(*from);
    } else {
      // The value starts one past the sign, so value - 1 cuts the key just before it. A key given
      // twice keeps its last value.
      arguments.options[from->substr(0, value - 1)] = from->substr(value);
    }
  }
  return arguments;
}

std::string Known() {
  std::string list = "words are:";
  for (const auto& [word, run] : AllWords()) list += "\n  " + word;
  return list;
}

}  // namespace

const std::vector<std::string>& Arguments::Expect(const char* usage, std::size_t least,
                                                  std::size_t most) const {
  if (words.size() < least || words.size() > most) {
    throw std::runtime_error(std::string("usage: ") + usage);
  }
  return words;
}

Words::Words(std::initializer_list<Word> table) {
  // If two tables bring the same name, the one registered later replaces the other.
  for (const Word& word : table) AllWords()[word.name] = word.run;
}

Value Run(const std::vector<std::string>& words) {
  // The longer name is tried first, so "show disks" wins over a plain "show", which would get
  // "disks" as an argument.
  for (std::size_t length : {2, 1}) {
    if (words.size() < length) continue;
    std::string name = length == 2 ? words[0] + " " + words[1] : words[0];
    auto found = AllWords().find(name);
    if (found != AllWords().end()) {
      return found->second(Split(words.begin() + static_cast<std::ptrdiff_t>(length), words.end()));
    }
  }
  throw std::runtime_error(Known());
}

}  // namespace mac::control
