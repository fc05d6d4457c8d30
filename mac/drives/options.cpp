#include "mac/drives/options.h"

#include "Dev/Foun/ProductData/drives.h"

namespace mac::drives {
namespace {

// `serial`, `msid` and `psid` are made from the drive's name; `smart.N` has no default.
const Options kDefaults = {
    {"model", ""},         {"serial", ""},         {"firmware", ""},
    {"vendor", ""},        {"product", ""},        {"sectors", "16777216"},
    {"sectorSize", "512"}, {"lba48", "1"},         {"trim", "1"},
    {"rotation", "1"},     {"temperature", "38"},  {"cycles", "12"},
    {"hours", "100"},      {"written", "1000000"}, {"rbuf", "00000000"},
    {"orText", ""},        {"nvmeVersion", "1.3"}, {"mdts", "5"},
    {"hmb", "0"},          {"bridge", "010000"},   {"bridgeType", "1"},
    {"mode", "2"},         {"password", ""},       {"name", ""},
    {"area", "0"},         {"msid", ""},           {"psid", ""},
    {"tries", "0"},        {"genuine", "1"},       {"testStep", "1"},
    {"bad", ""},           {"badKept", ""},        {"badWrite", ""},
    {"code", "J"},         {"controller", "0xB0"}, {"series", "AB"},
    {"patch", "3"},        {"date", "20220315"},   {"protocol", "log"},
    {"morvel", "0"},       {"fingerprint", "0"},   {"zaphe", "0"},
};

}  // namespace

const std::string* CommonDefault(const std::string& key) {
  const auto found = kDefaults.find(key);
  return found == kDefaults.end() ? nullptr : &found->second;
}

std::vector<std::string> CommonOptions() {
  std::vector<std::string> keys;
  for (const auto& [key, text] : kDefaults) keys.push_back(key);
  return keys;
}

bool IsStateOption(const std::string& key) {
  return key == "mode" || key == "password" || key == "name" || key == "area";
}

Options IdentityOf(const std::string& drive) {
  const product::DriveIdentity identity = product::IdentityOf(drive);
  return {{"model", identity.model},
          {"firmware", identity.firmware},
          {"vendor", identity.vendor},
          {"product", identity.product}};
}

}  // namespace mac::drives
