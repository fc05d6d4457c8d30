// Where exceptions stop: a C factory, an interface operation that answers with a code, a thread's
// body, a callback, a message handler. What is thrown there is logged, and becomes the failure that
// the operation's callers know.
//
//   int DriveManager::Refresh(unsigned disk) {
//     return AtBoundary(L"DIM", __func__, 2, [&] { return refresher_.Run(disk); });
//   }

#pragma once

#include <type_traits>
#include <utility>

#include "Dev/Foun/logger.h"

// `module` is the library's word in the log. `failure` takes the body's own type of result.
template <class Failure, class Body>
std::invoke_result_t<Body> AtBoundary(const wchar_t* module, const char* function,
                                      Failure&& failure, Body&& body) {
  try {
    return std::forward<Body>(body)();
  } catch (...) {
    TP_LOG_EXCEPTION(function, module);
    return std::forward<Failure>(failure);
  }
}

// For a body without a result. True: it came to its end.
template <class Body>
bool AtBoundary(const wchar_t* module, const char* function, Body&& body) {
  static_assert(std::is_void_v<std::invoke_result_t<Body>>, "say what a failure answers");
  try {
    std::forward<Body>(body)();
    return true;
  } catch (...) {
    TP_LOG_EXCEPTION(function, module);
    return false;
  }
}
