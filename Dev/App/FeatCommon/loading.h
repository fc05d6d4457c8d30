// Libraries that a feature loads for itself.
//
//   Loaded<INEWSLOGIC> logic_ = LoadAsFeature<CreateNewsLogicFunction>(
//       L"NEWSFEAT", "NEWSFEAT", "NEWSLOGIC", "CreateNew_NEWSLOGIC");

#pragma once

#include <cerrno>
#include <string>
#include <utility>

#include "Dev/Foun/loaded_library.h"
#include "Dev/Foun/logger.h"

// As LoadObject; the log tells which step has failed, as the plug-in's `module` and `function`.
template <class Factory>
auto LoadAsFeature(const wchar_t* module, const char* function, const std::string& loadName,
                   const char* factory) {
  using Object = typename decltype(MakeBy(std::declval<Factory>()))::element_type;
  LoadedLibrary library(loadName);
  if (!library) {
    TP_LOG_AS(function, module, Failure, "Failed to load library, err: " << errno);
    return Loaded<Object>();
  }
  const auto create = library.Find<Factory>(factory);
  if (create == nullptr) {
    TP_LOG_AS(function, module, Failure, "Failed to get entry point, err: " << errno);
    return Loaded<Object>();
  }
  auto object = MakeBy(create);
  if (!object) {
    TP_LOG_AS(function, module, Failure, "Failed to create object");
    return Loaded<Object>();
  }
  return Loaded<Object>(std::move(library), std::move(object));
}
