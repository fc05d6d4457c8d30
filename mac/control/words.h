// The words of the control command. Each part of the layer brings a table of its own.
#pragma once

#include <initializer_list>
#include <string>
#include <vector>

#include "mac/machine/machine.h"

namespace mac::control {

// What follows the word, split: KEY is letters, digits and full stops, any other text a word.
struct Arguments {
  std::vector<std::string> words;
  machine::Options options;

  // The words, if there are as many as the usage says.
  static constexpr std::size_t kAnyNumber = -1;
  const std::vector<std::string>& Expect(const char* usage, std::size_t least,
                                         std::size_t most) const;
  const std::vector<std::string>& Expect(const char* usage, std::size_t count) const {
    return Expect(usage, count, count);
  }
};

// What it returns is printed as JSON (Missing: nothing is printed); a std::runtime_error's text
// goes to standard error, with status 1.
struct Word {
  std::string name;  // one word or two: "attach", "show disks"
  Value (*run)(const Arguments&);
};

// Once per part, in a source file: `static const Words kWords = {{"attach", Attach}, ...};`
struct Words {
  Words(std::initializer_list<Word> table);
};

}  // namespace mac::control
