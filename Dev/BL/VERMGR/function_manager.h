// The function manager: which modules are installed, which the update server has newer, and how
// they are fetched, checked and put in place.
//
// It locks itself, and holds no lock while it downloads or moves files.

#pragma once

#include <atomic>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "Dev/BL/VERMGR/answers.h"
#include "Dev/BL/VERMGR/update_messages.h"

class ICPLManager;

// What became of a download or an installation. Callers show the number, and the server gets it as
// a result's detail.
enum eFM_Err : int {
  kDone = 0,
  NO_STAGING_FOLDER = 1,
  NO_ARCHIVE_FOLDER = 2,
  OLD_ARCHIVE_STAYS = 3,
  FAIL_DOWNLOAD = 4,  // seven times
  WRONG_DIGEST = 5,
  NO_UNZIP_PROGRAM = 6,
  FAIL_UNZIP = 7,
  ARCHIVE_STAYS = 8,
  WRONG_SIGNATURE = 9,
  NO_STAGED_FILES = 11,
  NO_INSTALLER = 25,
  OTHER_FAILURE = 50,
};

// An installed module.
struct FunctionManagerObjectInfo {
  std::string func;  // its file's name without the last part: "libdashfeat"
  std::string version;
  std::string filePath;
  bool update = false;        // the server has a newer one, ...
  std::string updateVersion;  // ... which is this
};

// The running application.
struct FunctionManagerTALObjectInfo {
  std::string version;
  std::string language;
};

// Whether the module does what the server calls `function`. A feature's code means its plug-in; any
// other name is looked for inside the module's.
bool IsModuleOf(const std::string& function, const std::string& module);

class FunctionManager {
 public:
  void SetCPL(const ICPLManager* platform);
  void SetTalLanguage(const std::string& language);
  // False: a running download gives up after its current try. Its end sets the flag again.
  void SetDownloadRetryLogicFlag(bool retry);

  // What is installed. `CollectAllDLLVersion` looks, and forgets what was marked.

  void CollectAllDLLVersion();
  FunctionManagerTALObjectInfo GetApplication() const;
  // The module that does `function`; none when it isn't installed. `passedOver` is never it.
  std::optional<FunctionManagerObjectInfo> FindModule(const std::string& function,
                                                      const std::string& passedOver = {}) const;
  // The module has been updated.
  void SetStatusChange(const std::wstring& function);

  // What follows from the server's answers.

  // Fetches and installs newer versions of installed modules.
  void UpdateCoreFunction(const IRMessage& answer);
  bool IsLanguageUpdated() const;  // by the last UpdateCoreFunction
  // Marks the modules of which there are newer versions.
  void SetUpdateFunction(const IRMessage& answer);
  // Appends what must be asked for one by one.
  void GetAIMFunctionList(const IRMessage& answer,
                          std::vector<std::pair<_T3DataSet, U1_UpdateReqData>>& out);

  // Downloads. Digests are SHA-256 in Base64.

  // On success a module waits in its staging folder; both texts lead FunctionAllocateExecute there.
  eFM_Err FunctionDownloadAndUnzipExecute(const std::wstring& url, const std::string& digest,
                                          std::wstring& folder, std::wstring& module);
  // Installs what waits. With `releaseOnly` it is thrown away.
  eFM_Err FunctionAllocateExecute(const std::wstring& folder, const std::wstring& module,
                                  bool backup, bool releaseOnly);
  // True: nothing is left of an installation that was cut short.
  bool CheckRollbackModuleBeforeFirstScan();
  bool CheckRollbackFWModuleBeforeFirstScan();

  eFM_Err FirmwareDownloadAndUnzipExecute(const std::wstring& url, const std::string& digest,
                                          std::wstring& package);
  eFM_Err DownloadAndValidateZipFile(const std::wstring& url, const std::string& digest,
                                     std::wstring& folder, std::wstring& file);
  eFM_Err ValidateZipFile(const std::wstring& file, const std::string& digest);

  // The application's installer.

  eFM_Err TalveronDownload(const std::wstring& url, std::wstring& folder, std::wstring& file);
  eFM_Err TalveronValidateHash(const std::wstring& file, const std::vector<unsigned char>& digest);
  eFM_Err TalveronUnZip(const std::wstring& archive, const std::wstring& folder);
  eFM_Err ExecuteTalveronInstaller(const std::wstring& folder);

 private:
  const ICPLManager* platform_ = nullptr;
  std::atomic<bool> retry_{true};
  std::atomic<bool> languageUpdated_{false};

  mutable std::mutex mutex_;  // for all below
  std::string language_;
  FunctionManagerTALObjectInfo application_;
  std::vector<FunctionManagerObjectInfo> modules_;
};
