// Libraries that the feature loads for itself.

#pragma once

#include <cerrno>
#include <string>
#include <utility>

#include "Dev/Foun/loaded_library.h"
#include "Dev/Foun/logger.h"

// As LoadObject; the log tells which step has failed.
template <class Factory>
auto LoadAsFeature(const char* function, const std::string& loadName, const char* factory) {
  constexpr wchar_t kModule[] = L"PORTFEAT";
  using Object = typename decltype(MakeBy(std::declval<Factory>()))::element_type;
  LoadedLibrary library(loadName);
  // Each failing step returns an empty `Loaded`, so a caller has one thing to test.
  if (!library) {
    TP_LOG_AS(function, kModule, Failure, "Failed to load library, err: " << errno);
    return Loaded<Object>();
  }
  const auto create = library.Find<Factory>(factory);
  if (create == nullptr) {
    TP_LOG_AS(function, kModule, Failure, "Failed to get entry point, err: " << errno);
    return Loaded<Object>();
  }
  auto object = MakeBy(create);
  // A factory that was found may still give null, which counts as a failure too.
  if (!object) {
    TP_LOG_AS(function, kModule, Failure, "Failed to create object");
    return Loaded<Object>();
  }
  // Library and object go out together: the object's code lives in the library, which must stay
  // loaded for as long as the object is used.
  return Loaded<Object>(std::move(library), std::move(object));
}
