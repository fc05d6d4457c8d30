#include "Dev/ZOR/SILH/plugins.h"

#include <cerrno>
#include <regex>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/module_loader.h"

using Loader = OSAL::LibraryUtilsImplMac;

const char* const PlugInMgr::STR_EXPORTED_FN_NAME = "CreateNewObject";

namespace {

// Family letter, then two characters: libSILA10.dylib.
const wchar_t kPrefix[] = L"lib", kPlugin[] = L"SIL[A|N|U][0-9|C][0-9|E]", kSuffix[] = L".dylib";

// The module's factory, ready for use; none when it exports, makes or readies none.
Owned<ISILCObjFact> FactoryOf(void* module) {
  const auto create = reinterpret_cast<CreateNewObjectFunction>(
      Loader::GetModuleFuncAddress(module, PlugInMgr::STR_EXPORTED_FN_NAME));
  if (create == nullptr) {
    TP_LOG_AS("_CreateIfNot", L"SILH", Caught, L"Failed to load ZOR dll");
    return nullptr;
  }
  auto factory = HandedOut<ISILCObjFact>(create);
  if (factory && !factory->Init()) factory.reset();
  return factory;
}

}  // namespace

PlugInMgr::~PlugInMgr() {
  for (const auto& [name, module] : modules_) Loader::FreeModuleLibrary(module);
}

void PlugInMgr::LoadComponents(ISILCObjFact* head) {
  _LoadPolicy();
  ISILCObjFact* tail = head;
  for (auto& [name, module] : modules_) tail = _CreateIfNot(name, &module, tail);
}

void PlugInMgr::_LoadPolicy() {
  folder_ = tp_strutils::WideToUTF8(OSAL::SystemUtilsImplMac::GetCurrentExeDir());
  const std::wregex plugin(std::wstring(kPrefix) + kPlugin + kSuffix);
  const ghc::filesystem::directory_iterator files(folder_);
  AtBoundary(L"SILH", __func__, [&] {
    for (const auto& file : files) {
      const std::string name = file.path().filename().string();
      if (std::regex_match(tp_strutils::MBToWide(name), plugin)) modules_.emplace(name, nullptr);
    }
  });
}

ISILCObjFact* PlugInMgr::_CreateIfNot(const std::string& name, void** handle, ISILCObjFact* tail) {
  // By its whole path: a bare name may lead the platform to another file.
  *handle = Loader::LoadModuleLibrary(Path(name).c_str());
  if (*handle == nullptr) {
    const int error = errno;
    TP_LOG(L"SILH", Failure, L"DLL load failed, last error[" << error << L"]");
    return tail;
  }
  return AtBoundary(L"SILH", __func__, tail, [&] {
    auto factory = FactoryOf(*handle);
    if (!factory) return tail;
    tail->AddSibling(factory.get());
    return static_cast<ISILCObjFact*>(factory.release());
  });
}

bool PlugInMgr::UnloadAllComponents() {
  bool allGone = true;
  for (auto& [name, module] : modules_) {
    Loader::FreeModuleLibrary(module);
    module = nullptr;
    if (Loader::GetModuleLibraryHandle(Path(name).c_str()) != nullptr) {
      const int error = errno;
      TP_LOG(L"SILH", Failure, L"Failed to unload gle[" << error << L"]");
      allGone = false;
    }
  }
  return allGone;
}
