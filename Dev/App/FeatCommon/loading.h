// Libraries that a feature loads for itself.
//
//   Loaded<INEWSLOGIC> logic_ = LoadAsFeature<CreateNewsLogicFunction>(
//       L"NEWSFEAT", "NEWSFEAT", "NEWSLOGIC", "CreateNew_NEWSLOGIC");

#pragma once

#include <cerrno>
#include <string>

#include "Dev/Foun/loaded_library.h"
#include "Dev/Foun/logger.h"

// As LoadObject; the log tells which step has failed, as the plug-in's `module` and `function`.
template <class Factory>
auto LoadAsFeature(const wchar_t* module, const char* function, const std::string& loadName,
                   const char* factory) {
  return LoadObject<Factory>(loadName, factory, [&](Missing what) {
    if (what == Missing::kObject) {
      TP_LOG_AS(function, module, Failure, "Failed to create object");
    } else {
      const bool isLibrary = what == Missing::kLibrary;
      TP_LOG_AS(
          function, module, Failure,
          "Failed to " << (isLibrary ? "load library" : "get entry point") << ", err: " << errno);
    }
  });
}
