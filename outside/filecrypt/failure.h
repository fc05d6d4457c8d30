// Why an operation failed, with the code that its caller gets.

#pragma once

#include <stdexcept>

enum Result : int {
  kDone = 0,
  kReadFailed = 1,  // and whatever has no code of its own
  kCannotOpen = 9,
  kWriteFailed = 10,
  kNotOurs = 12,  // not such a file, or not this key
};

struct Failure : std::runtime_error {
  Failure(Result result, const char* text) : std::runtime_error(text), code(result) {}
  Result code;
};
