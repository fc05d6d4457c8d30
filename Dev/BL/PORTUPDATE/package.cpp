// The steps of an update on its package, whose folder "FW" holds a list and the images. What the
// package is for shows in the list:
//
//   <IFW>name.bin</IFW>                firmware, of a drive or of its bridge
//   <IFW>name.img</IFW>                a secure area
//   <NEWFW>RUV00102</NEWFW>            firmware with an image for each variant of the drive, in one
//   <MFW>RUV00102_01000000.bin</MFW>   archive: this is for variant 01

#include <algorithm>
#include <cerrno>
#include <regex>

#include "Dev/BL/PORTUPDATE/update_manager.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/wipe.h"

namespace fs = ghc::filesystem;
using OSAL::SystemUtilsImplMac;
using tp_strutils::MBToWide;

namespace {

constexpr uint64_t kUnzipSeconds = 60;
constexpr size_t kLongestLine = 160;  // with its carriage return

constexpr char kFirmware[] = R"(<IFW>([a-zA-Z0-9_]+).bin<\/IFW>\r)";
constexpr char kArea[] = R"(<IFW>([a-zA-Z0-9_]+).img<\/IFW>\r)";
constexpr char kRevision[] = R"(<NEWFW>([A-Z0-9]{8})<\/NEWFW>\r)";
constexpr char kVariant[] = R"(<MFW>([A-Z0-9]{8}_[0-9]{8})[\.a-zA-Z]+<\/MFW>\r)";

constexpr wchar_t kInvalid[] = L"Invalid package";

UpdateFailure Refused(const std::wstring& text = kInvalid) {
  return {IPORTUPDATE::eResult_InvalidPackage, text};
}

std::wstring InPackage(const std::wstring& output, const std::string& name) {
  return output + L"/FW/" + MBToWide(name);
}

// Calls with the key's bytes, which it wipes.
template <class Call>
int WithKey(const std::string& text, const Call& call) {
  std::vector<unsigned char> key;
  tp_encoder::Base64Decode(key, text);
  const WipeAtEnd wipe(key);
  return call(key.data(), key.size());
}

// From the lines that are as the pattern says. Longer ones are passed over: the matcher calls
// itself for each character.
std::vector<std::string> Names(const std::string& list, const char* pattern) {
  const std::regex wanted(pattern);
  std::vector<std::string> names;
  std::smatch groups;
  for (const std::string& line : tp_strutils::Split(list, '\n')) {
    if (line.size() <= kLongestLine && std::regex_match(line, groups, wanted))
      names.push_back(groups[1]);
  }
  return names;
}

}  // namespace

RIRAUpdateManager::Package RIRAUpdateManager::Open(const std::wstring& folder,
                                                   const std::wstring& archive,
                                                   const std::string& key) const {
  Package package{folder + L"output", "", key};
  const int result = UnzipAndDecrypt(archive, package);
  if (result != eResult_Done) throw UpdateFailure{result, L""};
  return package;
}

int RIRAUpdateManager::DoUnzip(const std::wstring& archive, const std::wstring& output) const {
  return RunUpdate(kModule, __func__, [&]() -> int {
    CPLProcessInfo unzip = UnzipProcess(archive, output, kUnzipSeconds);
    if (unzip.program.empty()) throw UpdateFailure{eResult_NoUnzip, L"Unzip is not exists"};
    const auto system = platform_ ? Make<ICPLSystem>(*platform_) : nullptr;
    if (!system) throw UpdateFailure{eResult_NoSystemObject, L"Failed to create CPL object"};
    if (!system->ExecuteProcessAsUser(unzip)) {
      if (unzip.exitStatus != 0)
        throw UpdateFailure{eResult_UnzipFailed,
                            L"Failed to unzip, ret: " + std::to_wstring(unzip.exitStatus)};
      throw UpdateFailure{eResult_UnzipNotStarted,
                          L"Failed to create the process, err: " + std::to_wstring(errno)};
    }
    if (HoldsLink(SystemUtilsImplMac::MakeNativePath(output))) throw Refused();
    return eResult_Done;
  });
}

void RIRAUpdateManager::Unzip(const std::wstring& archive, const std::wstring& output) const {
  const int result = DoUnzip(archive, output);
  if (result != eResult_Done)
    throw UpdateFailure{result, L"Failed to unzip, ret: " + std::to_wstring(result)};
}

int RIRAUpdateManager::UnzipAndDecrypt(const std::wstring& archive, Package& package) const {
  return RunUpdate(kModule, __func__, [&]() -> int {
    if (!encryptor_) throw UpdateFailure{eResult_NoEncryptor, L"Failed to get object"};
    Unzip(archive, package.output);
    const PlainFile list =
        Decrypt(InPackage(package.output, "DSRD.enc"), package.key, L"Invalid Package");
    package.list.assign(list.data, list.data + list.length);
    return eResult_Done;
  });
}

PlainFile RIRAUpdateManager::Decrypt(const std::wstring& file, const std::string& key,
                                     const wchar_t* missing) const {
  std::error_code error;
  const bool exists = fs::exists(SystemUtilsImplMac::MakeNativePath(file), error);
  if (error) TP_LOG(kModule, Failure, L"Failed to check file exist with error " << error.value());
  if (!exists) throw Refused(missing);
  PlainFile image;
  const int result = WithKey(key, [&](const unsigned char* bytes, size_t length) {
    return encryptor_->DecryptFileToBuffer(&image.data, image.length, bytes, length, file.c_str());
  });
  if (result != 0) throw Refused(L"Invalid file, ret: " + std::to_wstring(result));
  if (image.length == 0) throw Refused();  // drives take nothing for a success
  return image;
}

PlainFile RIRAUpdateManager::OnlyImage(const Package& package) const {
  if (!package.Lists("<IFW>")) throw Refused(L"Invalid file");
  const std::vector<std::string> names = Names(package.list, kFirmware);
  if (names.empty()) throw Refused();
  return Decrypt(InPackage(package.output, names.front() + ".enc"), package.key, kInvalid);
}

PlainFile RIRAUpdateManager::VariantImage(const Package& package, unsigned variant) const {
  constexpr size_t kNumber = 9, kDigits = 2;
  const std::vector<std::string> revisions = Names(package.list, kRevision);
  std::vector<std::string> names = Names(package.list, kVariant);
  // Drives give their number as two decimal digits, in four bits each.
  const auto isOther = [&](const std::string& name) {
    return tp_strutils::HexStringToUint(name.substr(kNumber, kDigits)) != variant;
  };
  names.erase(std::remove_if(names.begin(), names.end(), isOther), names.end());
  if (revisions.empty() || names.empty()) throw Refused();

  const std::wstring archive = DecryptToFile(package, revisions.back(), ".zip");
  Unzip(archive, package.output);
  return Decrypt(package.output + L"/" + MBToWide(names.back() + ".enc"), package.key, kInvalid);
}

std::wstring RIRAUpdateManager::SecureArea(const Package& package) const {
  constexpr size_t kSmallest = 1 << 20;  // drives take less for an empty area
  if (!package.Lists("<IFW>")) throw Refused(L"Invalid file");
  const std::vector<std::string> names = Names(package.list, kArea);
  if (names.empty()) throw Refused();
  const std::wstring area = DecryptToFile(package, names.front(), ".img");
  if (fs::file_size(SystemUtilsImplMac::MakeNativePath(area)) < kSmallest) throw Refused();
  return area;
}

std::wstring RIRAUpdateManager::DecryptToFile(const Package& package, const std::string& name,
                                              const char* extension) const {
  const std::wstring encrypted = InPackage(package.output, name + ".enc");
  const std::wstring file = InPackage(package.output, name + extension);
  const int result = WithKey(package.key, [&](const unsigned char* key, size_t length) {
    return encryptor_->DecryptFileToFile(file.c_str(), encrypted.c_str(), key, length);
  });
  if (result != 0) throw Refused();
  return file;
}
