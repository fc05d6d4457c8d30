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
