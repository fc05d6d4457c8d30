#include "Dev/BL/DRIVEINFO/model_rules.h"

#include <algorithm>
#include <iterator>
#include <regex>

#include "Dev/BL/DRIVEINFO/drive_reader.h"
#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/ProductData/model_names.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/texts.h"

namespace {

bool BeginsWith(const std::string& text, const std::string& beginning) {
  return text.compare(0, beginning.size(), beginning) == 0;
}

// Whether the whole name is the maker's followed by `rest`, letter case apart.
bool IsMakers(const std::string& model, const char* rest, const char* function) {
  return AtBoundary(kModule, function, false, [&] {
    const std::regex name(std::string(product::kMaker) + " " + rest, std::regex::icase);
    return std::regex_match(model, name);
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
  return std::any_of(std::begin(product::kPortableModels), std::end(product::kPortableModels),
                     [&](const char* name) {
                       return BeginsWith(model, product::kPortableLine + (" " + std::string(name)));
                     });
}

bool _CheckIsModelNameOrvendaCandidate(const std::string& model) {
  return IsMakers(model, "(ssd [0-9]{3}|9[0-9]{2}).*", __func__);
}

bool _CheckIsModelNameOrvendaSDXCWithNVMe(const std::string& model, const std::string& manufacturer,
                                          DeviceInterface::eIntfType type) {
  if (type != DeviceInterface::NVME && type != DeviceInterface::USB_NVME_SD_CARD) return false;
  const auto has = [](const std::string& text, const char* word) {
    return tp_strutils::LowerCase(text).find(word) != std::string::npos;
  };
  return has(manufacturer, product::kMakerLower) && has(model, product::kMakerLower) &&
         has(model, "express");
}

bool _CheckIsModelNameOrvendaNVMeCandidateWithSC(const std::string& model,
                                                 DeviceInterface::eIntfType type) {
  return MayBeNvme(type) && IsMakers(model, "(ssd )?9[0-9]{2}", __func__);
}

bool _CheckIsModelNameOrvendaNVMeDriverSupported(const std::string& model,
                                                 DeviceInterface::eIntfType type) {
  return MayBeNvme(type) && IsMakers(model, "ssd 9[0-7][0-9]", __func__);
}
