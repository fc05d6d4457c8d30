/*
 * Turns the text of a package's list into the path of one image for one drive. SSDListParser cuts
 * the text into records, and DSRDInfo turns a record's entries into names of encrypted files. A
 * manager made from these picks a record in SSDScanDiskManager and one of its files in FindBinary.
 * The scan has to come first: until then selected_ is empty, and FindBinary finds nothing.
 */
#include "Dev/BL/BFWPM/package_list.h"

#include <algorithm>

#include "Dev/BL/BFWPM/package_files.h"
#include "Dev/Foun/texts.h"

namespace {

using Record = FWPackageManager::DiskInfo;

// What a line may hold, in the order in which its text is looked for.
struct Field {
  const char* closing;
  size_t start = 0;                                                 // of the value
  std::string Record::*text = nullptr;                              // where it goes
  FWPackageManager::eEntryKind entry = FWPackageManager::kNoEntry;  // or as what
};
// The start is the length of the opening tag, 5 for <MOD>, so a tag has to stand at the very
// beginning of its line. The first row takes a line and stores nothing.
constexpr Field kFields[] = {
    {"<SSD>"},
    {"</SN>", 4, &Record::SN},
    {"</MOD>", 5, &Record::MOD},
    {"</CURFW>", 7, &Record::CURFW},
    {"</NEWFW>", 7, &Record::NEWFW},
    {"</IFW>", 5, nullptr, FWPackageManager::kImage},
    {"</MFW>", 5, nullptr, FWPackageManager::kVariantImage},
    {"</AFW>", 5, nullptr, FWPackageManager::kAdditional},
};

bool Has(const std::string& line, const char* text) { return line.find(text) != line.npos; }

// Empty when the line ends before the value begins.
std::string ValueAt(const std::string& line, size_t start) {
  // For <MOD>Orvenda SSD 901</MOD> and start 5, the next "<" is at 20, which gives 15 characters.
  // Without a "<", the rest of the line is taken.
  return start < line.size() ? line.substr(start, line.find('<', start) - start) : "";
}

void Take(const std::string& line, Record& record) {
  for (const Field& field : kFields) {
    if (!Has(line, field.closing)) continue;
    const std::string value = ValueAt(line, field.start);
    if (field.text) record.*field.text = value;
    if (field.entry) record.entries.push_back({field.entry, value});
    return;
  }
}

}  // namespace

std::vector<FWPackageManager::DiskInfo> FWPackageManager::SSDListParser(const std::string& text) {
  constexpr size_t kMost = 159;
  // A zero byte ends the list; without one, the whole text counts.
  const size_t end = std::min(text.find('\0'), text.size());
  std::vector<DiskInfo> list;
  DiskInfo record;
  std::string line;
  // The step skips CR LF, and the test then sees the line just handled, so one with an "@" is
  // still read.
  for (size_t at = 0; at < end && !Has(line, "@"); at += line.size() + 2) {
    const size_t length = text.find("\r\n", at) - at;
    // Without a CR LF the length is huge and fails the first test, before the sum in the second
    // could overflow. A record still open here is dropped.
    if (length > kMost || at + length + 2 > end) break;
    line = text.substr(at, length);
    if (Has(line, "</SSD>")) {
      list.push_back(record);
      // Only the entries go; the texts stay for the next record to inherit.
      record.entries.clear();
    } else {
      Take(line, record);
    }
  }
  return list;
}

FWPackageManager::DSRDInfo::DSRDInfo(const DiskInfo& record)
    : NEWFW(record.NEWFW), CURFW(record.CURFW), MOD(record.MOD) {
  for (const DownloadSequence& entry : record.entries) {
    // SSD90103_00000000.bin becomes SSD90103_00000000.enc. A name without .bin is kept whole.
    const std::string name = entry.name.substr(0, entry.name.find(".bin"));
    if (entry.kind != kAdditional && !name.empty()) files.push_back({entry.kind, name + ".enc"});
  }
}

FWPackageManager::FWPackageManager(std::vector<DSRDInfo> list, std::string model,
                                   std::string firmware, std::string readBuffer)
    : list_(std::move(list)),
      model_(std::move(model)),
      firmware_(std::move(firmware)),
      readBuffer_(std::move(readBuffer)) {}

bool FWPackageManager::Fits(const DSRDInfo& record) const {
  const auto names = [](const std::string& text, const std::string& drive) {
    return text == "ALL" || tp_strutils::StrCmpICase(text.c_str(), drive.c_str()) == 0 ||
           drive.find(text) != drive.npos;
  };
  // A whole name may differ in case, but a part has to match letter for letter.
  return names(record.MOD, model_) && names(tp_strutils::UpperCase(record.CURFW), firmware_);
}

void FWPackageManager::SSDScanDiskManager() {
  // Each fitting record replaces the files of the one before; they are never merged.
  for (const DSRDInfo& record : list_)
    if (Fits(record)) selected_ = record.files;
}

void FWPackageManager::FindBinary(const std::wstring& folder, std::wstring& path) const {
  constexpr size_t kVariant = 9, kDigits = 2;
  if (readBuffer_.size() < kDigits) return;
  for (const FWFileTypes& file : selected_) {
    // In SSD90103_00000000.enc the digits at 9 and 10 are 00, which fits a read-buffer text that
    // begins with 00. The length is tested first, as compare throws when its start lies behind the
    // end.
    if (file.name.size() < kVariant + kDigits ||
        file.name.compare(kVariant, kDigits, readBuffer_, 0, kDigits) != 0)
      continue;
    // The first match decides: if its name can't be a file name, the path stays unchanged and no
    // later file is tried.
    if (IsFileName(file.name)) path = folder + L"/" + tp_strutils::UTF8ToWide(file.name);
    return;
  }
}
