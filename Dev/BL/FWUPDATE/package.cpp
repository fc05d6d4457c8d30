// The steps of an update on its package.

#include <cstring>

#include "Dev/BL/FWUPDATE/update_manager.h"
#include "Dev/Foun/host.h"

namespace fs = ghc::filesystem;
using OSAL::SystemUtilsImplMac;
using tp_strutils::UTF8ToWide;

namespace {

constexpr uint64_t kUnzipSeconds = 6;

// What the system refuses to look at counts as missing.
bool Exists(const std::wstring& path, const wchar_t* refusal) {
  std::error_code error;
  const bool exists = fs::exists(SystemUtilsImplMac::MakeNativePath(path), error);
  if (error) TP_LOG_AS("DownloadFirmware", L"FWUM", Failure, refusal << error.value());
  return exists;
}

// Ends the update also when the file has vanished.
void Delete(const std::wstring& path, const wchar_t* failure) {
  std::error_code error;
  if (fs::remove(SystemUtilsImplMac::MakeNativePath(path), error)) return;
  if (error)
    TP_LOG_AS("DownloadFirmware", L"FWUM", Failure,
              L"Failed to remove file with error code::" << error.value());
  throw UpdateFailure{FWU_FILE_FAILED, failure + path};
}

}  // namespace

bool FWUpdateManager::_ProcessUnzip(const std::wstring& archive, const std::wstring& folder) const {
  CPLProcessInfo unzip = UnzipProcess(archive, folder, kUnzipSeconds);
  if (unzip.program.empty()) {
    TP_LOG(L"FWUM", Failure, L"Unzip image not exists");
    return false;
  }
  const Owned<ICPLSystem> system = Make<ICPLSystem>(*platform_);
  if (!system) TP_LOG(L"FWUpdateManager", Failure, L"Failed to create CPL object");
  return system && system->ExecuteProcess(unzip, nullptr);
}

std::wstring FWUpdateManager::_UnzipFWFile(const std::wstring& package) const {
  const auto failure = [](const std::wstring& text) {
    TP_LOG_AS("_UnzipFWFile", L"FWUM", Failure, text);
    return UpdateFailure{FWU_BAD_PACKAGE, L"Failed to unzip the image"};
  };
  const size_t dot = package.rfind(L'.');
  const std::wstring unpacked = package.substr(0, dot), folder = unpacked + L"/FW";
  if (dot == package.npos || !_ProcessUnzip(package, unpacked))
    throw failure(L"Failed to execute unzip operation");
  std::error_code error;
  if (!fs::remove(SystemUtilsImplMac::MakeNativePath(package), error))
    throw failure(L"Failed to delete file, path: " + package + L"with error" +
                  std::to_wstring(error.value()));
  if (HoldsLink(SystemUtilsImplMac::MakeNativePath(unpacked)) ||
      !fs::exists(SystemUtilsImplMac::MakeNativePath(folder), error))
    throw failure(L"FW image not exists, path: " + folder + L"with error " +
                  std::to_wstring(error.value()));
  return folder;
}

void FWUpdateManager::_DecodeDSRD(ITalUPPLCEncryptor& encryptor, const std::wstring& file) {
  if (!Exists(file, L"Failed to check enc file exist with error code::"))
    throw UpdateFailure{FWU_BAD_PACKAGE, L"DSRD path is invalid, path: " + file};
  PlainFile text;
  if (encryptor.DecryptFileToBuffer(&text.data, text.length, key_.data(), key_.size(),
                                    file.c_str()) != 0)
    throw UpdateFailure{FWU_BAD_PACKAGE, L"Failed to decode the DSRD, path: " + file};
  const std::string list(text.data, text.data + text.length);
  for (const auto& record : FWPackageManager::SSDListParser(list))
    packageList_.emplace_back(record);
  Delete(file, L"Failed to delete DSRD, path: ");
}

PlainFile FWUpdateManager::_DecryptImage(ITalUPPLCEncryptor& encryptor, const std::wstring& folder,
                                         const std::string& name, bool hasVariants,
                                         const FWPackageManager& matcher) const {
  const std::wstring base = folder + L"/" + UTF8ToWide(name);
  std::wstring file = base + L".enc";
  const UpdateFailure missing{FWU_BAD_PACKAGE, L"No FW binary File exists (" + file + L")",
                              L"FWUpdateManager"};
  const wchar_t* refusal = hasVariants ? L"Failed to binary file exist with error code::"
                                       : L"Failed to check file exist with error code::";
  if (!IsFileName(name) || !Exists(file, refusal)) throw missing;
  if (hasVariants) file = _UnzipVariants(encryptor, base, matcher);

  PlainFile image;
  if (encryptor.DecryptFileToBuffer(&image.data, image.length, key_.data(), key_.size(),
                                    file.c_str()) != 0)
    throw UpdateFailure{FWU_BAD_PACKAGE, hasVariants ? L"Failed to decrypt the file" : L""};
  if (image.length == 0) throw missing;  // drives take nothing for a success
  // A flasher without variants would write their archive to the drive.
  if (!hasVariants && image.length >= 4 && std::memcmp(image.data, "PK\3\4", 4) == 0) throw missing;
  return image;
}

std::wstring FWUpdateManager::_UnzipVariants(ITalUPPLCEncryptor& encryptor,
                                             const std::wstring& base,
                                             const FWPackageManager& matcher) const {
  const std::wstring encrypted = base + L".enc", archive = base + L".zip";
  const int decrypted =
      encryptor.DecryptFileToFile(archive.c_str(), encrypted.c_str(), key_.data(), key_.size());
  Delete(encrypted, L"Failed to delete the file, path: ");
  if (decrypted != 0) throw UpdateFailure{FWU_BAD_PACKAGE, L"Failed to decrypt the file"};
  if (!_ProcessUnzip(archive, base))
    throw UpdateFailure{FWU_FILE_FAILED, L"Failed to execute unzip operation"};
  Delete(archive, L"Failed to delete the file, path: ");
  std::wstring image;
  matcher.FindBinary(base, image);
  return image;
}
