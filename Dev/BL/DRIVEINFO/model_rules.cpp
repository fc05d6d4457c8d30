/*
 * Sorts drives into the maker's product groups by the text of the model name, in part together
 * with the interface type or manufacturer. Two kinds of matching are used: plain prefixes from the
 * product tables, where letter case counts, and patterns after the maker's name, where it doesn't
 * and "#" stands for a digit. The functions keep no state and ask no drive, so they can be called
 * in any order; a name that doesn't fit simply gives false.
 */
#include "Dev/BL/DRIVEINFO/model_rules.h"

#include <algorithm>

#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/ProductData/model_names.h"
#include "Dev/Foun/ProductData/models.h"
#include "Dev/Foun/texts.h"

namespace {

// A text shorter than the beginning gives false, since compare cuts the range at the end of the
// text.
bool BeginsWith(const std::string& text, const std::string& beginning) {
  return text.compare(0, beginning.size(), beginning) == 0;
}

// With kNothingMore the name must end where the pattern ends; with kMore anything may follow, even
// another digit.
enum Ending { kNothingMore, kMore };

// Whether a name is the maker's followed by `rest`, whatever the letter case; "#" is a digit.
bool IsMakers(const std::string& model, const std::string& rest, Ending more) {
  const std::string pattern = std::string(product::kMakerLower) + " " + rest;
  // std::equal reads as many characters of the name as the pattern has, so a shorter name must be
  // turned away first.
  if (model.size() < pattern.size()) return false;
  if (more == kNothingMore && model.size() > pattern.size()) return false;
  return std::equal(pattern.begin(), pattern.end(), tp_strutils::LowerCase(model).begin(),
                    [](char wanted, char found) {
                      return wanted == '#' ? found >= '0' && found <= '9' : wanted == found;
                    });
}

bool MayBeNvme(DeviceInterface::eIntfType type) {
  return type == DeviceInterface::UNKNOWN || type == DeviceInterface::NVME ||
         type == DeviceInterface::SCSI;
}

}  // namespace

bool _CheckIsModelNameOEM(const std::string& model) {
  return BeginsWith(model, product::kOemPrefix);
}

bool _CheckIsModelNameRIRA(const std::string& model) {
  for (const product::ModelLine& line : product::kModelLines) {
    // Relies on the order of the Attachment enumerators: one put between these two counts as
    // portable.
    const bool isPortable = line.attachment >= product::Attachment::UsbSata &&
                            line.attachment <= product::Attachment::Thunderbolt;
    for (int place = 0; isPortable && place < line.count; ++place) {
      if (BeginsWith(model, product::ModelName(line, place))) return true;
    }
  }
  return false;
}

// After the maker's name, "SSD 870 EVO" and "990 PRO" both fit.
bool _CheckIsModelNameOrvendaCandidate(const std::string& model) {
  return IsMakers(model, "ssd ###", kMore) || IsMakers(model, "9##", kMore);
}

bool _CheckIsModelNameOrvendaSDXCWithNVMe(const std::string& model, const std::string& manufacturer,
                                          DeviceInterface::eIntfType type) {
  if (type != DeviceInterface::NVME && type != DeviceInterface::USB_NVME_SD_CARD) return false;
  const auto has = [](const std::string& text, const char* word) {
    // Only the text is lowered, so the word has to be given in lower case.
    return tp_strutils::LowerCase(text).find(word) != std::string::npos;
  };
  return has(manufacturer, product::kMakerLower) && has(model, product::kMakerLower) &&
         has(model, "express");
}

bool _CheckIsModelNameOrvendaNVMeCandidateWithSC(const std::string& model,
                                                 DeviceInterface::eIntfType type) {
  return MayBeNvme(type) &&
         (IsMakers(model, "ssd 9##", kNothingMore) || IsMakers(model, "9##", kNothingMore));
}

bool _CheckIsModelNameOrvendaNVMeDriverSupported(const std::string& model,
                                                 DeviceInterface::eIntfType type) {
  // The pattern guarantees that the name ends in three digits, so the last but one is the tens
  // digit: 970 passes, 980 and 990 don't. This test must stay behind IsMakers, which also rules
  // out names too short to index.
  return MayBeNvme(type) && IsMakers(model, "ssd 9##", kNothingMore) &&
         model[model.size() - 2] < '8';
}
