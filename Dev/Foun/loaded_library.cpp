#include "Dev/Foun/loaded_library.h"

#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/module_loader.h"

using Loader = OSAL::LibraryUtilsImplMac;

LoadedLibrary::LoadedLibrary(const std::string& loadName) {
  const std::wstring folder = OSAL::SystemUtilsImplMac::GetCurrentExeDir();
  const std::wstring path = folder + L"/" + tp_strutils::UTF8ToWide(loadName);
  module_.reset(Loader::LoadModuleLibrary(path.c_str()));
  if (!module_) TP_LOG(L"LOADER", Failure, L"Failed to load library: " << loadName);
}

void LoadedLibrary::Free::operator()(void* module) const { Loader::FreeModuleLibrary(module); }

void* LoadedLibrary::Address(const char* name) const {
  return Loader::GetModuleFuncAddress(module_.get(), name);
}
