/*
 * Derives a feature's number and the names of its two library files from its code, with a rule for
 * codes that have no plug-in name of their own.
 */
#include "Dev/Pres/UIMGR/feature_codes.h"

// BR, NR, GF and FIT have plug-ins below but no number here, so FeatureNumber returns empty for
// them.
const std::map<std::string, unsigned> FEAT_ID_MAP = {
    {"HOME", 3},  {"DD", 4},    {"PB", 5},  {"DIS", 6}, {"OVG", 7},
    {"PO", 8},    {"SE", 9},    {"PR", 10}, {"DS", 11}, {"SC", 12},
    {"HELP", 13}, {"RIRA", 14}, {"LS", 15}, {"DM", 17}, {"DP", 18},
};

namespace {

// The plug-ins that have a name of their own.
const std::map<std::string, std::string> kPlugins = {
    {"BR", "BACKUPFEAT"}, {"HOME", "DASHFEAT"}, {"RIRA", "PORTFEAT"}, {"PO", "PERFFEAT"},
    {"SE", "ERASEFEAT"},  {"OVG", "PROVFEAT"},  {"DIS", "DIAGFEAT"},  {"PR", "REVERTFEAT"},
    {"DP", "PARTFEAT"},   {"NR", "NEWSFEAT"},   {"GF", "POINTSFEAT"}, {"DD", "DRIVEFEAT"},
    {"FIT", "TELEMFEAT"},
};

}  // namespace

std::optional<unsigned> FeatureNumber(const std::string& code) {
  const auto found = FEAT_ID_MAP.find(code);
  if (found == FEAT_ID_MAP.end()) return {};
  return found->second;
}

std::string PluginFile(const std::string& code) {
  const auto named = kPlugins.find(code);
  // SE gives ERASEFEAT.dylib, while LS has no name of its own and gives LSF.dylib.
  return (named == kPlugins.end() ? code + "F" : named->second) + ".dylib";
}

std::string PresentationFile(const std::string& code) {
  return (code == "FIT" ? "TELEMETRYUI" : code + "P") + ".dylib";
}
