// Loads shared libraries by a short load name such as "SILH" or "Logger".
//
// A load name becomes a file name: "Logger" and "Logger.dll" open libLogger.dylib. A folder in
// front of the name stays as it is, and then a ".dll" stays, too. A name without a folder is
// searched for by the platform, beside the calling library first.

#pragma once

#include <string>

namespace OSAL {

// No state and no locks: the platform counts the references to each library.
class LibraryUtilsImplMac {
 public:
  // A handle that the caller gives back with FreeModuleLibrary; null when nothing could be loaded.
  // The wide form also writes the loader's reason to the system log.
  static void* LoadModuleLibrary(const char* name);
  static void* LoadModuleLibrary(const wchar_t* name);

  // The handle of a library that is already in the process, else null. The caller gets no
  // reference.
  static void* GetModuleLibraryHandle(const char* name);
  static void* GetModuleLibraryHandle(const wchar_t* name);

  // Null when the library exports no such name, and for a null handle.
  static void* GetModuleFuncAddress(void* module, const char* name);

  // Release all objects of the library first. False when the platform refuses the handle, or for a
  // null one.
  static bool FreeModuleLibrary(void* module);
};

}  // namespace OSAL
