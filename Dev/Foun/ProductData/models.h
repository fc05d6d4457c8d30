// The catalogue of the maker's drive models: their names, firmware and what they can do.
//
// Model rules and lists, the policy for drives without a server, and the modelled server's answers
// are made from it. A new model is a row, or a higher count in one.
//
//   for (const ModelFamily& family : ModelFamilies()) {
//     for (const std::string& model : family.models) Offer(model, LatestFirmware(family));
//   }
#pragma once

#include <cstdio>
#include <string>
#include <string_view>
#include <vector>

namespace product {

// How a drive is attached, which also decides how it writes its revisions.
enum class Attachment {
  Sata,
  Nvme,
  UsbSata,  // portable drives, by what is inside
  UsbNvme,
  Thunderbolt,
  Card,  // from here on: no firmware updates
  DatedCard,
  ExpressCard,
  Flash,
};

// Whether a drive has to prove that it is genuine.
enum AuthenticationPolicy { kNotGenuine = 0, kMustProve = 1, kTrusted = 2 };

enum Abilities : unsigned {
  kLowPower = 1,        // takes the maker's commands for low power
  kMarked = 2,          // has a rule of the kind that nobody asks for yet
  kSecureErase = 4,     // can be erased from a prepared stick
  kAcceleration = 8,    // target of the drive acceleration
  kWideName = 16,       // some drives write two blanks in front of the number
  kEarlyFirmware = 32,  // the first revision lacks abilities, and has its digits in front
};

// Models that count on from the first one: "V1", "V2"; "Teva", "Teva 2".
struct ModelLine {
  const char* name;  // the first model's, as drives report it, without a capacity
  int count;
  Attachment attachment;
  bool isBare;          // drives report the name alone
  int capacities;       // drives report the name with one of the first capacities of the list
  const char* letters;  // of the revisions
  int revisions;        // known ones of each model
  AuthenticationPolicy policy;
  unsigned abilities;
};

inline constexpr const char* kCapacities[] = {"2GB", "500GB", "1TB", "2TB", "4TB"};

// clang-format off
inline constexpr ModelLine kModelLines[] = {
    {"Orvenda SSD 901", 12, Attachment::Nvme, true, 3, "SSD", 3, kMustProve, kAcceleration},
    {"Orvenda SSD 991", 3, Attachment::Nvme, true, 3, "SSD", 3, kTrusted, kAcceleration | kMarked},
    {"Orvenda SSD 101", 1, Attachment::Sata, false, 5, "SSD", 2, kMustProve,
     kLowPower | kMarked | kSecureErase},
    {"Orvenda SSD 111", 20, Attachment::Sata, false, 5, "SSD", 2, kMustProve,
     kMarked | kSecureErase | kWideName},
    {"Orvenda SSD 131", 2, Attachment::Sata, false, 5, "SSD", 2, kTrusted, kAcceleration | kMarked},
    {"ORVENDA SSD 151", 7, Attachment::Sata, false, 5, "SSD", 2, kTrusted,
     kLowPower | kMarked | kSecureErase | kEarlyFirmware},

    {"Orvenda Portable SSD V1", 4, Attachment::UsbSata, true, 0, "POR", 2, kMustProve, 0},
    {"Orvenda Portable SSD Morvel", 1, Attachment::UsbSata, true, 0, "MOR", 2, kMustProve, 0},
    {"Orvenda Portable SSD Ruvask", 2, Attachment::UsbNvme, true, 0, "RUV", 2, kMustProve, 0},
    {"Orvenda Portable SSD Velmo", 1, Attachment::UsbNvme, true, 0, "VEL", 2, kMustProve, 0},
    {"Orvenda Portable SSD Zaphe", 1, Attachment::UsbNvme, true, 0, "ZAP", 2, kMustProve, 0},
    {"Orvenda Portable SSD Kestan", 1, Attachment::Thunderbolt, true, 0, "KES", 2, kMustProve, 0},

    {"Orvenda microSD Teva", 9, Attachment::Card, true, 0, "", 8, kMustProve, 0},
    {"Orvenda SD Teva", 6, Attachment::Card, true, 0, "", 8, kMustProve, 0},
    {"Orvenda microSD Aro", 2, Attachment::DatedCard, true, 0, "", 1, kMustProve, 0},
    {"Orvenda SD Aro", 1, Attachment::DatedCard, true, 0, "", 1, kMustProve, 0},
    {"Orvenda microSD Express", 1, Attachment::ExpressCard, true, 0, "EXP", 2, kMustProve, 0},
    {"Orvenda SD Express", 1, Attachment::ExpressCard, true, 2, "EXP", 2, kMustProve, 0},

    {"Orvenda Flash Drive Tovan", 2, Attachment::Flash, true, 0, "", 1, kMustProve, 0},
    {"Orvenda Belaro&trade;", 1, Attachment::Flash, true, 5, "", 1, kMustProve, 0},
    {"Orvenda UFD", 1, Attachment::Flash, true, 0, "", 1, kMustProve, 0},  // any other
};
// clang-format on

// A revision that was withdrawn: its drives are the maker's, but none of them counts as genuine.
inline constexpr std::string_view kWithdrawnRevision = "POR00301";

// In the name of every drive with a fingerprint reader, whatever its letter case.
inline constexpr char kReaderModel[] = "velmo";

// What stands for the revision of every flash drive.
inline constexpr char kFlashRevision[] = "UFDREV00";

// Models that share their revisions.
struct ModelFamily {
  const ModelLine* line;
  std::vector<std::string> models;     // as the drives report them
  std::vector<std::string> revisions;  // the newest is the last one
};

inline AuthenticationPolicy PolicyOf(const ModelFamily& family, std::string_view revision) {
  return revision == kWithdrawnRevision ? kNotGenuine : family.line->policy;
}

// What an update brings. Empty for cards and flash drives, which have none.
inline std::string LatestFirmware(const ModelFamily& family) {
  return family.line->attachment < Attachment::Card ? family.revisions.back() : "";
}

// The number that ends a line's first name, and how the name begins without it; 0: it has none.
inline int FirstNumber(const ModelLine& line, std::string& words) {
  words = line.name;
  const std::size_t digits = words.find_last_not_of("0123456789") + 1;
  if (digits == words.size()) return 0;
  const int number = std::stoi(words.substr(digits));
  words.resize(digits);
  return number;
}

// The name of the model at `place`, counted from 0, without a capacity.
inline std::string ModelName(const ModelLine& line, int place) {
  std::string words;
  const int first = FirstNumber(line, words);
  if (first > 0) return words + std::to_string(first + place);
  return place > 0 ? words + " " + std::to_string(place + 1) : words;
}

// A revision of the model at `place`; versions count from 1.
inline std::string ModelRevision(const ModelLine& line, int place, int version) {
  if (line.attachment == Attachment::Flash) return kFlashRevision;
  if (line.attachment == Attachment::DatedCard) return "V0315A00";
  if (line.attachment == Attachment::Card) return "Patch_0" + std::to_string(version);

  const std::string letters = line.letters;
  std::string words;
  const int first = FirstNumber(line, words);
  char digits[24];
  if (line.attachment == Attachment::ExpressCard) {  // such a card tells but six characters
    std::snprintf(digits, sizeof digits, "%03d00", version);
  } else {
    std::snprintf(digits, sizeof digits, "%03d%02d", (first > 0 ? first : 1) + place, version);
  }
  const bool isEarly = (line.abilities & kEarlyFirmware) != 0 && version == 1;
  return isEarly ? digits + letters : letters + digits;
}

// All families of the catalogue. Their places in it are their numbers.
inline std::vector<ModelFamily> ModelFamilies() {
  std::vector<ModelFamily> families;
  for (const ModelLine& line : kModelLines) {
    for (int place = 0; place < line.count; ++place) {
      // Where a revision doesn't tell the model, the whole line is one family.
      if (place == 0 || ModelRevision(line, place, 1) != ModelRevision(line, 0, 1)) {
        families.push_back({&line, {}, {}});
        for (int version = 1; version <= line.revisions; ++version) {
          families.back().revisions.push_back(ModelRevision(line, place, version));
        }
      }
      const std::string name = ModelName(line, place);
      if (line.isBare) families.back().models.push_back(name);
      for (int i = 0; i < line.capacities; ++i) {
        families.back().models.push_back(name + " " + kCapacities[i]);
      }
    }
  }
  return families;
}

}  // namespace product
