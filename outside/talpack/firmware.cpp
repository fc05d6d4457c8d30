#include "outside/talpack/firmware.h"

#include <algorithm>
#include <fstream>

#include "Dev/Foun/ProductData/models.h"
#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/Foun/texts.h"
#include "Dev/Foun/whole_file.h"
#include "mac/control/control.h"
#include "outside/include/filecrypt.h"
#include "outside/include/fwflash.h"
#include "outside/talpack/code.h"

namespace fs = ghc::filesystem;

namespace {

constexpr size_t kMiB = 1 << 20;

product::ModelFamily FamilyOf(const std::string& model) {
  for (const product::ModelFamily& family : product::ModelFamilies()) {
    if (std::count(family.models.begin(), family.models.end(), model) != 0) return family;
  }
  throw std::runtime_error("there is no model " + model);
}

bool IsInternal(Order& order) {
  return order.function == "FWUP" &&
         FamilyOf(order.Get("model")).line->attachment <= product::Attachment::Nvme;
}

// Encrypts files into an archive.
class Encrypting {
 public:
  Encrypting(const Archive& archive, const PackageKey& key, Order& order)
      : archive_(archive), key_(key), order_(order) {
    if (order.IsBad("key")) std::reverse(key_.begin(), key_.end());
  }

  void Add(const std::string& path, const std::string& content) {
    const fs::path file = archive_ / path;
    if (encryptor_->EncryptBufferToFile(file.wstring().c_str(),
                                        reinterpret_cast<const unsigned char*>(content.data()),
                                        content.size(), key_.data(), key_.size()) != 0)
      throw std::runtime_error("cannot encrypt " + path);
  }

  void AddList(const std::vector<std::string>& lines) {
    if (order_.IsBad("list")) return;
    std::string list;
    for (const std::string& line : lines) list += line + "\r\n";
    Add("FW/DSRD.enc", list + "@\r\n");
  }

 private:
  const Archive& archive_;
  PackageKey key_;
  Order& order_;
  const Owned<ITalUPPLC> library_{CreateNew_Tal_UPPLC()};
  const Owned<ITalUPPLCEncryptor> encryptor_ = NewEncryptor(*library_);
};

// As drives take it.
std::string FirmwareImage(const std::string& revision, Order& order, size_t more = 0) {
  const char* const usual = order.function == "BB" ? "32768" : "65536";  // bridges take less
  const size_t size = std::stoul(order.Get("size", usual)) + more;
  const Archive folder;
  const fs::path file = folder / "image";
  mac::control::Run({"firmware", file, revision, std::to_string(size)});
  std::string image = ReadWholeFile(file).value();
  if (order.IsBad("damaged")) image.back() ^= 1;
  return image;
}

// Whole MiB for the drive, and what it is to remember of them.
std::string SecureArea(const std::string& version, Order& order) {
  std::string area(std::stoul(order.Get("size", std::to_string(3 * kMiB))), '\0');
  if (area.size() % kMiB != 0) throw std::runtime_error("a secure area has whole MiB");
  for (size_t at = 0; at < area.size(); at += 512) PutLittle(area, at, at / 512, 4);
  std::string record = "V......V";
  PutBig(record, 1, std::stoul(version, nullptr, 16), 4);
  return area + record + std::string(258, 'T');
}

// Whether the flasher, which goes into the archive, chooses among variants of the drive.
bool AddFlasher(const Archive& archive, Order& order) {
  const std::string name = order.Get("flasher", "FWFLASH");
  AddLibrary(archive, name, "", order);
  const auto flasher = LoadObject<CreateFlasherFunction>(name, "CreateNew_FWUPDATE");
  if (!flasher) throw std::runtime_error("no flasher: " + name);
  return flasher->IsMultiBinarySupportSSD();
}

using Lines = std::vector<std::string>;
std::string Line(const std::string& tag, const std::string& value) {
  return "<" + tag + ">" + value + "</" + tag + ">";
}

// An archive with an encrypted image for each variant. Adds their names.
std::string VariantImages(const std::string& version, const PackageKey& key, const Lines& variants,
                          Lines& names, Order& order) {
  const Archive inner;
  Encrypting images(inner, key, order);
  for (const std::string& variant : variants) {
    names.push_back(version + "_" + variant + "000000");
    images.Add(names.back() + ".enc", FirmwareImage(version, order, (names.size() - 1) * 4096));
  }
  const Archive folder;
  inner.Write(folder / "images.zip");
  return ReadWholeFile(folder / "images.zip").value();
}

// For every kind of drive, bridges and secure areas included.
void FillPackage(const Archive& archive, const PackageKey& key, const std::string& version,
                 const Lines& variants, Order& order) {
  Encrypting package(archive, key, order);
  const bool isInternal = IsInternal(order), isArea = order.function == "SAREA";
  Lines list;
  if (isInternal) list = {"<SSD>", Line("MOD", order.Get("model")), Line("CURFW", "ALL")};
  if (isInternal || !variants.empty()) list.push_back(Line("NEWFW", version));
  std::string image;
  if (variants.empty()) {
    list.push_back(Line("IFW", version + (isArea ? ".img" : ".bin")));
    image = isArea ? SecureArea(version, order) : FirmwareImage(version, order);
  } else {
    Lines names;
    image = VariantImages(version, key, variants, names, order);
    for (const std::string& name : names)
      list.push_back(Line(isInternal ? "IFW" : "MFW", name + ".bin"));
  }
  if (!order.IsBad("image")) package.Add("FW/" + version + ".enc", image);
  if (isInternal) list.push_back("</SSD>");
  package.AddList(list);
}

Lines Variants(const std::string& otherwise, Order& order) {
  return tp_strutils::Split(order.Get("variants", otherwise), ',');
}

}  // namespace

std::string FirmwareVersion(Order& order) {
  const product::ModelFamily family = FamilyOf(order.Get("model"));
  if (order.function != "FWUP") return order.Get("version");
  return order.Get("version", product::LatestFirmware(family));
}

void FillFirmware(const Archive& archive, const PackageKey& key, const std::string& version,
                  Order& order) {
  if (IsInternal(order)) {
    const bool hasVariants = AddFlasher(archive, order);
    const Archive package;
    FillPackage(package, key, version, hasVariants ? Variants("00", order) : Lines(), order);
    package.Write(archive / (version + ".zip"));
  } else {
    FillPackage(archive, key, version, order.function == "FWUP" ? Variants("", order) : Lines(),
                order);
  }
}
