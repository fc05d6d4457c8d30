// What a package shall be.

#pragma once

#include <set>
#include <stdexcept>

#include "outside/talpack/packages.h"

class Order {
 public:
  Order(std::string function, PackageOptions options)
      : function(std::move(function)), options_(std::move(options)) {}

  const std::string function;

  std::string Get(const std::string& option, const std::string& otherwise) {
    asked_.insert(option);
    const auto found = options_.find(option);
    return found == options_.end() ? otherwise : found->second;
  }
  std::string Get(const std::string& option) {
    const std::string text = Get(option, "");
    if (text.empty()) throw std::runtime_error(function + " needs " + option + "=...");
    return text;
  }

  // Whether this shall be wrong with it.
  bool IsBad(const std::string& flaw) {
    const bool is = Get("bad", "") == flaw;
    done_ = done_ || is;
    return is;
  }

  // Throws when an option had no effect.
  void Check() {
    for (const auto& [option, text] : options_) {
      if (asked_.count(option) == 0 || (option == "bad" && !done_))
        throw std::runtime_error(function + " has no " + option + "=" + text);
    }
  }

 private:
  const PackageOptions options_;
  std::set<std::string> asked_;
  bool done_ = false;
};
