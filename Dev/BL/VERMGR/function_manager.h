// The function manager: which modules are installed, which the update server has newer, and how
// they are fetched, checked and put in place.
//
// function_decisions.cpp tells what follows from the server's answers, function_downloads.cpp and
// installer.cpp fetch and check, allocation.cpp puts in place.
//
// It locks itself, and holds no lock while it downloads.

#pragma once

#include <atomic>
#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "Dev/BL/SRVCOMM/waiting.h"
#include "Dev/BL/VERMGR/answers.h"
#include "Dev/BL/VERMGR/dir_op_helper.h"
#include "Dev/BL/VERMGR/update_messages.h"
#include "Dev/Foun/filesystem.h"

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
  WRONG_SIGNATURE = 9,  // SignCheck refuses it, or it is an installer of an older application
  NO_FOLDER = 10,
  NOTHING_STAGED = 11,
  UNKNOWN_FUNCTION = 12,  // the server's last answer doesn't name it
  NO_STAGED_FILES = 15,   // or no firmware among them
  NO_BACKUP_FOLDER = 16,
  FAIL_BACKUP = 17,
  NO_DESTINATION_FOLDER = 19,
  OLD_FILE_STAYS = 20,
  FAIL_MOVE = 21,
  NO_VERSION = 22,
  WRONG_VERSION = 23,  // older than the server says, or than what is installed
  NO_INSTALLER = 25,
  OTHER_FAILURE = 50,
  UNEXPECTED = 99,  // an exception; the log has it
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
  // False: such a download gives up after its current try. Its end sets the flag again.
  void SetDownloadRetryLogicFlag(bool retry, GivenUp download);

  // What is installed. `CollectAllDLLVersion` looks, and forgets what was marked.

  void CollectAllDLLVersion();
  FunctionManagerTALObjectInfo GetApplication() const;
  // The module that does `function`; none when it isn't installed.
  std::optional<FunctionManagerObjectInfo> FindModule(const std::string& function) const;
  // The module has been updated.
  void SetStatusChange(const std::wstring& function);

  // What follows from the server's answers.

  // Fetches and installs newer versions of installed modules.
  void UpdateCoreFunction(const IRMessage& answer, const Waiting& waiting);
  bool IsLanguageUpdated() const;  // by the last UpdateCoreFunction
  // Marks the modules of which there are newer versions.
  void SetUpdateFunction(const IRMessage& answer);
  // Appends what must be asked for one by one.
  void GetAIMFunctionList(const IRMessage& answer,
                          std::vector<std::pair<_T3DataSet, U1_UpdateReqData>>& out);

  // Downloads, which end in time whatever the server does. Digests are SHA-256 in Base64.

  // On success a module waits in its staging folder; both texts lead FunctionAllocateExecute there.
  eFM_Err FunctionDownloadAndUnzipExecute(const std::wstring& url, const std::string& digest,
                                          std::wstring& folder, std::wstring& module,
                                          const Waiting& waiting);
  // Installs what waits, all of it or nothing; with `releaseOnly` it is thrown away. Either way it
  // waits no longer.
  eFM_Err FunctionAllocateExecute(const std::wstring& folder, const std::wstring& module,
                                  bool releaseOnly);
  // True: nothing is left of an installation that was cut short.
  bool CheckRollbackModuleBeforeFirstScan();
  bool CheckRollbackFWModuleBeforeFirstScan();

  eFM_Err FirmwareDownloadAndUnzipExecute(const std::wstring& url, const std::string& digest,
                                          std::wstring& package, const Waiting& waiting);
  eFM_Err DownloadAndValidateZipFile(const std::wstring& url, const std::string& digest,
                                     std::wstring& folder, std::wstring& file,
                                     const Waiting& waiting);
  eFM_Err ValidateZipFile(const std::wstring& file, const std::string& digest);

  // The application's installer.

  eFM_Err TalveronDownload(const std::wstring& url, std::wstring& folder, std::wstring& file,
                           const Waiting& waiting);
  eFM_Err TalveronValidateHash(const std::wstring& file, const std::vector<unsigned char>& digest);
  eFM_Err TalveronUnZip(const std::wstring& archive, const std::wstring& folder);
  eFM_Err ExecuteTalveronInstaller(const std::wstring& folder);

 private:
  // What the server's last answer says of the functions.
  struct ServerFunctions {
    std::string message;  // "R1" or "R2"
    std::vector<BaseFunctionInfo> functions;
    std::wstring serialNumber, firmwareRevision;  // of the first drive
  };
  ServerFunctions ParseJsonFMfromServer(const IRMessage& answer);
  std::vector<FunctionManagerObjectInfo> Modules() const;

  bool DownloadForServer(const std::wstring& url, const ghc::filesystem::path& file,
                         const Waiting& waiting) const;
  // Seven tries, one right after the other, while there is time and `goOn` says so; `failed` gets
  // the number of each that failed.
  using Failed = std::function<void(int)>;
  bool Download(const std::wstring& url, const ghc::filesystem::path& file, const Waiting& waiting,
                const Failed& failed, const std::function<bool()>& goOn = nullptr) const;
  // The same, until SetDownloadRetryLogicFlag ends it. Then it is true as well: what is missing
  // shows at its digest.
  bool DownloadUntilStopped(GivenUp download, const char* function, const std::wstring& url,
                            const ghc::filesystem::path& file, const Waiting& waiting,
                            const Failed& failed);
  eFM_Err ProcessUnzip(const ghc::filesystem::path& archive, const ghc::filesystem::path& folder,
                       uint64_t seconds) const;
  // Digest first, signatures last.
  eFM_Err Unpack(const char* function, const ghc::filesystem::path& archive,
                 const std::string& digest, const ghc::filesystem::path& folder,
                 const char* unzipFailure) const;
  eFM_Err FetchModule(const std::wstring& url, const std::string& digest, const std::string& module,
                      const Waiting& waiting);
  eFM_Err FetchFirmware(const std::wstring& url, const std::string& digest,
                        const ghc::filesystem::path& folder, std::wstring& package,
                        const Waiting& waiting) const;
  eFM_Err FetchImage(const std::wstring& url, const std::string& digest,
                     const ghc::filesystem::path& image, const Waiting& waiting);

  bool IsOlderApplication(const ghc::filesystem::path& installer) const;
  std::optional<std::string> OfferedVersion(const std::string& module) const;
  eFM_Err Allocate(const ghc::filesystem::path& libraries, const std::string& module) const;

  const ICPLManager* platform_ = nullptr;
  std::atomic<bool> retry_[2] = {true, true};  // by GivenUp
  std::atomic<bool> languageUpdated_{false};
  DirOpHelper directories_;  // of modules that wait; used under FileOperations

  mutable std::mutex mutex_;  // for all below
  std::string language_;
  FunctionManagerTALObjectInfo application_;
  std::vector<FunctionManagerObjectInfo> modules_;
  std::vector<BaseFunctionInfo> serverFunctions_;
};
