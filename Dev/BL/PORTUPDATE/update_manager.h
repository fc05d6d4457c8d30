// The manager of portable drives' updates. PORTUPDATE.cpp has its operations, package.cpp the steps
// on the package. Each step either does its work or ends the operation with an UpdateFailure.

#pragma once

#include <functional>
#include <string>

#include "Dev/BL/BFWPM/package_files.h"
#include "Dev/BL/PORTLOGIC/manager.h"
#include "Dev/BL/PORTUPDATE/manager.h"
#include "Dev/Foun/loaded_library.h"
#include "outside/include/filecrypt.h"

inline constexpr wchar_t kModule[] = L"PORTUPDATE";  // in log records

class RIRAUpdateManager : public IPORTUPDATE {
 public:
  void Release() override { delete this; }
  void SetZOR(const ISILManager* manager, const ISILDevIndexList* list) override {
    manager_ = manager;
    list_ = list;
  }
  void SetCPL(const ICPLManager* platform) override { platform_ = platform; }
  int Init() override;

  int DownloadBridgeFirmware(unsigned char disk, const std::wstring& folder,
                             const std::wstring& package, const std::string& key) override;
  int DownloadFirmware(unsigned char disk, const std::wstring& folder, const std::wstring& package,
                       const std::string& key) override;
  int DownloadSArea(unsigned char disk, const std::wstring& folder, const std::wstring& package,
                    const std::string& key) override;
  int Relink(unsigned char disk) override;
  int UnzipAndDecryptImage(std::wstring& image, const std::wstring& folder,
                           const std::wstring& package, const std::string& key) override;

 private:
  struct Package {
    std::wstring output;  // the folder into which it is unpacked
    std::string list;
    const std::string& key;  // as Base64 text

    bool Lists(const char* text) const { return list.find(text) != list.npos; }
  };
  using Update = std::function<void(const Package&, IPSSD&)>;

  int Download(const char* operation, const std::wstring& folder, const std::wstring& package,
               const std::string& key, const Update& update);
  Loaded<IPSSD> LoadRIRAManager() const;  // a new one for each operation

  // package.cpp
  Package Open(const std::wstring& folder, const std::wstring& archive,
               const std::string& key) const;
  int UnzipAndDecrypt(const std::wstring& archive, Package& package) const;  // sets its list
  void Unzip(const std::wstring& archive, const std::wstring& output) const;
  int DoUnzip(const std::wstring& archive, const std::wstring& output) const;
  PlainFile Decrypt(const std::wstring& file, const std::string& key, const wchar_t* missing) const;
  // Beside the encrypted one; gives its path.
  std::wstring DecryptToFile(const Package& package, const std::string& name,
                             const char* extension) const;
  // What is in it for the drive: the image for all, that for the variant with this number, or the
  // file of a secure area.
  PlainFile OnlyImage(const Package& package) const;
  PlainFile VariantImage(const Package& package, unsigned variant) const;
  std::wstring SecureArea(const Package& package) const;

  const ISILManager* manager_ = nullptr;
  const ISILDevIndexList* list_ = nullptr;
  const ICPLManager* platform_ = nullptr;
  Loaded<ITalUPPLC> encryption_;
  Owned<ITalUPPLCEncryptor> encryptor_;
};
