// What follows from the server's answers: which modules are fetched at once, which are marked as
// outdated, and which must be asked for one by one.

#include <algorithm>

#include "Dev/BL/VERMGR/function_manager.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"
#include "Dev/Foun/versions.h"

using tp_strutils::UpperCase;
using tp_strutils::UTF8ToWide;

namespace {

// The drives' firmware, which is no module.
constexpr char kFirmware[] = "FWUP";
// The drive acceleration has no plug-in, and yet the user decides about its updates.
constexpr char kAcceleration[] = "VARDEN";

// An answer that couldn't be parsed has an empty message and ends here, too.
bool IsFrom(const std::string& expected, const std::string& message, const char* function) {
  if (message == expected) return true;
  TP_LOG_AS(function, L"VERMGR", Failure, L"Unknown message from server");
  return false;
}

}  // namespace

FunctionManager::ServerFunctions FunctionManager::ParseJsonFMfromServer(const IRMessage& answer) {
  ServerFunctions read;
  if (const auto object = ParseJson(answer.MakeJsonFunctionObjectForFM())) {
    const Json::Value& message = *object;
    read.message = message["MSG"].asString();
    // An empty list of drives gives a null value, whose members read as empty texts.
    const Json::Value& firstDrive = message["SSDLISTINFO"].get(0u, Json::Value());
    read.serialNumber = UTF8ToWide(firstDrive["SN"].asString());
    read.firmwareRevision = UTF8ToWide(firstDrive["FW"].asString());
    for (const Json::Value& entry : message["VERINFOLIST"]) {
      BaseFunctionInfo function;
      function.func = entry["FUNCNAME"].asString();
      function.version = entry["VER"].asString();
      function.url = entry["URL"].asString();
      function.hash = entry["HASH"].asString();
      function.onlyBL = entry["ONLYBL"].asBool();
      read.functions.push_back(std::move(function));
    }
  } else {
    TP_LOG(L"VERMGR", Failure, L"Fail to parsing data from server");
  }
  std::lock_guard lock(mutex_);
  // Replaced on each call. After an answer that can't be parsed, the list is empty rather than
  // that of the answer before.
  serverFunctions_ = read.functions;
  return read;
}

void FunctionManager::UpdateCoreFunction(const IRMessage& answer, const Waiting& waiting) {
  // Reset before the answer is looked at, so it speaks of this call alone, even when the message
  // is the wrong one.
  languageUpdated_ = false;
  const ServerFunctions server = ParseJsonFMfromServer(answer);
  if (!IsFrom("R1", server.message, __func__)) return;
  // A copy, into which `outdated` points. It stays valid while FunctionAllocateExecute works on
  // the modules, and no lock is held during the downloads.
  const std::vector<FunctionManagerObjectInfo> modules = Modules();
  for (const BaseFunctionInfo& function : server.functions) {
    // Both names are raised to capitals here, while the two methods below compare them as they
    // come.
    const auto outdated = std::find_if(modules.begin(), modules.end(), [&](const auto& module) {
      return IsModuleOf(UpperCase(function.func), UpperCase(module.func)) &&
             IsOlder(module.version, function.version);
    });
    // Either no such module is installed or none is older. This way updates modules but never adds
    // one.
    if (outdated == modules.end()) continue;
    std::wstring folder, name;
    // A module that fails is logged, and the next one gets its turn.
    if (FunctionDownloadAndUnzipExecute(UTF8ToWide(function.url), function.hash, folder, name,
                                        waiting) != kDone) {
      TP_LOG(L"VERMGR", Failure, L"Fail to download core");
    } else if (FunctionAllocateExecute(folder, name, false) != kDone) {
      TP_LOG(L"VERMGR", Failure, L"Fail to core update");
    } else if (UpperCase(outdated->func) == "LANGUAGE") {
      languageUpdated_ = true;
    }
  }
}

void FunctionManager::SetUpdateFunction(const IRMessage& answer) {
  // Comes before the lock, because ParseJsonFMfromServer takes `mutex_` itself and would wait for
  // its own caller.
  const ServerFunctions server = ParseJsonFMfromServer(answer);
  if (!IsFrom("R2", server.message, __func__)) return;
  std::lock_guard lock(mutex_);
  for (const BaseFunctionInfo& function : server.functions) {
    if (function.func == kFirmware) continue;
    // Those marked `onlyBL` are left to GetAIMFunctionList, which skips the acceleration in turn.
    // So no function is handled by both.
    if (function.onlyBL && function.func != kAcceleration) continue;
    // Goes through all modules without stopping at the first match, as several may belong to one
    // function. Marks are set here and never taken back.
    for (FunctionManagerObjectInfo& module : modules_) {
      if (!IsModuleOf(function.func, module.func) || !IsOlder(module.version, function.version))
        continue;
      module.update = true;
      module.updateVersion = function.version;
    }
  }
}

void FunctionManager::GetAIMFunctionList(
    const IRMessage& answer, std::vector<std::pair<_T3DataSet, U1_UpdateReqData>>& out) {
  const ServerFunctions server = ParseJsonFMfromServer(answer);
  const std::vector<FunctionManagerObjectInfo> modules = Modules();
  for (const BaseFunctionInfo& function : server.functions) {
    if (!function.onlyBL || function.func == kFirmware || function.func == kAcceleration) continue;
    // Each drive names its functions, and several may name the same one.
    if (std::any_of(out.begin(), out.end(),
                    [&](const auto& asked) { return asked.second.functionName == function.func; }))
      continue;

    // Three cases follow. No module belongs to the function: it is installed. One is older: it is
    // updated. All are up to date: nothing is asked. With modules at 1.2 and 1.0 and 1.1 on offer,
    // the second is the outdated one and 1.0 becomes `currentVersion`.
    bool installed = false;
    const FunctionManagerObjectInfo* outdated = nullptr;
    for (const FunctionManagerObjectInfo& module : modules) {
      if (!IsModuleOf(function.func, module.func)) continue;
      installed = true;
      // The first outdated module is kept, and later ones don't replace it.
      if (outdated == nullptr && IsOlder(module.version, function.version)) outdated = &module;
    }
    if (installed && outdated == nullptr) continue;

    _T3DataSet result;
    result.serialNumber = server.serialNumber;
    result.firmwareRevision = server.firmwareRevision;
    result.moduleName = UTF8ToWide(function.func);
    result.resultType = installed ? kModuleUpdated : kModuleInstalled;
    U1_UpdateReqData request;
    request.functionName = request.originName = function.func;
    request.latestVersion = function.version;
    // A new installation leaves `targetVersion` and `currentVersion` empty. When `installed` is
    // true, `outdated` can't be null, since that case was passed over above.
    if (installed) {
      result.targetVersion = UTF8ToWide(function.version);
      request.currentVersion = outdated->version;
    }
    out.emplace_back(std::move(result), std::move(request));
  }
}
