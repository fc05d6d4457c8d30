/*
 * Looks flaws up among the machine's faults. Has adds the flaw to the words and accepts only a
 * fault without values; ValueOf wants a value under the flaw's name, as in `status=404`.
 */
#include "outside/talserver/faults.h"

#include "mac/machine/machine.h"

using mac::machine::Options;

bool Flaws::Has(const std::string& flaw) const {
  std::vector<std::string> words = names_;
  words.push_back(flaw);
  // One with a value says what it is by that.
  return mac::machine::Fault(point_, words, [](const Options& values) { return values.empty(); })
      .has_value();
}

std::string Flaws::ValueOf(const std::string& flaw) const {
  const auto fault = mac::machine::Fault(
      point_, names_, [&](const Options& values) { return values.count(flaw) != 0; });
  return fault ? fault->at(flaw) : "";
}
