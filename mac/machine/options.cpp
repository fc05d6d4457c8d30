// What people type: options and the numbers in them, and how they are kept.
#include <cstdlib>

#include "mac/machine/machine.h"
#include "mac/machine/texts.h"

namespace mac::machine {

std::int64_t Number(const std::string& text) {
  if (text[0] == '-') return std::strtoll(text.c_str(), nullptr, 10);
  const bool hexadecimal = text.compare(0, 2, "0x") == 0;
  // All 64 bits may be used: the highest ones come back as a negative number.
  return static_cast<std::int64_t>(std::strtoull(text.c_str(), nullptr, hexadecimal ? 16 : 10));
}

Milliseconds Seconds(const std::string& text) {
  if (text == "never") return Milliseconds::max();
  return Milliseconds(static_cast<std::int64_t>(RealNumber(text).value_or(0) * 1000));
}

std::int64_t Number(const Options& options, const std::string& key, std::int64_t otherwise) {
  auto found = options.find(key);
  return found == options.end() ? otherwise : Number(found->second);
}

Milliseconds Seconds(const Options& options, const std::string& key) {
  auto found = options.find(key);
  return found == options.end() ? Milliseconds(0) : Seconds(found->second);
}

Value ToValue(const std::vector<std::string>& texts) {
  return Value::array({texts.begin(), texts.end()});
}

Value ToValue(const Options& options) {
  return Value::dictionary({options.begin(), options.end()});
}

std::vector<std::string> ToTexts(const Value& list) {
  std::vector<std::string> texts;
  for (const Value& text : list.items()) texts.push_back(text.asString());
  return texts;
}

Options ToOptions(const Value& members) {
  Options options;
  for (const auto& [key, text] : members.members()) options[key] = text.asString();
  return options;
}

}  // namespace mac::machine
