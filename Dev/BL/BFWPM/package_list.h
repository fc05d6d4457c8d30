// The list in a firmware package: which image is for which drive.
//
//   <SSD>
//   <MOD>Orvenda SSD 901</MOD>
//   <CURFW>ALL</CURFW>
//   <NEWFW>SSD90103</NEWFW>
//   <IFW>SSD90103_00000000.bin</IFW>
//   </SSD>
//   @
//
// Lines end in CR LF and have at most 159 characters before it. The first one with an "@" is the
// last. A record may name any number of images, and inherits from the one before what it doesn't
// say: serial number (SN), model (MOD), the revision that it replaces (CURFW), the one that it
// brings (NEWFW).

#pragma once

#include <string>
#include <vector>

class FWPackageManager {
 public:
  enum eEntryKind {
    kNoEntry = 0,
    kImage = 1,         // <IFW>
    kVariantImage = 2,  // <MFW>
    kAdditional = 3,    // <AFW>, which nobody reads
  };
  struct DownloadSequence {
    eEntryKind kind;
    std::string name;  // of the image, as the list has it
  };
  // A record of the list as it stands there.
  struct DiskInfo {
    std::string SN, MOD, CURFW, NEWFW;
    std::vector<DownloadSequence> entries;
  };

  struct FWFileTypes {
    eEntryKind kind;
    std::string name;  // of the encrypted image
  };
  // A record with the files that it leads to.
  struct DSRDInfo {
    explicit DSRDInfo(const DiskInfo& record);

    std::string NEWFW, CURFW, MOD;
    std::vector<FWFileTypes> files;
  };

  // The records of a list, up to the first that isn't whole.
  static std::vector<DiskInfo> SSDListParser(const std::string& text);

  // For one drive, with the texts of its record.
  FWPackageManager(std::vector<DSRDInfo> list, std::string model, std::string firmware,
                   std::string readBuffer);

  // Chooses the last record that fits the drive. MOD fits as "ALL", as the model, or as a part of
  // it; CURFW in the same way, but "all" will do, too.
  void SSDScanDiskManager();

  // Of the chosen record, the first image for the drive's variant: two digits of its name, from the
  // tenth on, are the first two of the read-buffer text. `path` stays as it was when there is none.
  void FindBinary(const std::wstring& folder, std::wstring& path) const;

 private:
  bool Fits(const DSRDInfo& record) const;

  const std::vector<DSRDInfo> list_;
  const std::string model_, firmware_, readBuffer_;
  std::vector<FWFileTypes> selected_;  // files of the chosen record
};
