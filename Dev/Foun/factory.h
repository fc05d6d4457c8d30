// The body of a library's factory that answers with a code.
//
//   extern "C" EXPORTED int GetNewDIAGLOGIC(IDIS** out) {
//     return GiveNew<DiagnosisManager>(out, kModule, __func__);
//   }

#pragma once

#include <exception>

#include "Dev/Foun/logger.h"

// 1 and a new object, or 0 and `out` untouched: what the constructor throws is logged.
template <class Object, class Interface>
int GiveNew(Interface** out, const wchar_t* module, const char* function) {
  try {
    *out = new Object;
    return 1;
  } catch (const std::exception& e) {
    TP_LOG_AS(function, module, Caught, "std::exception[" << e.what() << "]");
    TP_LOG_AS(function, module, Caught, "Unknown error");
    return 0;
  }
}
