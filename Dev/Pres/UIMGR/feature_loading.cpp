// Loads the plug-ins that the feature list names.

#include <algorithm>

#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/filesystem.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"
#include "Dev/Pres/UIMGR/feat_list.h"
#include "outside/include/featmodules.h"

namespace {

constexpr unsigned kFirstListed =
    3;  // those below come with the system, whatever the server offers

enum LoadResult : unsigned { kLoaded = 1, kNoSuchFeature = 4, kLoadFailed = 6 };
constexpr int kAlreadyLoaded = 6;  // as the feature module manager answers

// A server may offer any number of features, and each attempt to load one takes its time.
bool IsInstalled(const std::string& plugIn) {
  // With an error code to fill, exists answers false instead of throwing, so a path that can't be
  // examined counts as not installed.
  std::error_code ignored;
  const std::string folder = tp_strutils::WideToUTF8(OSAL::SystemUtilsImplMac::GetCurrentExeDir());
  // "DIAGFEAT.dylib" is looked for as "lib/DIAGFEAT.dylib" would not be: the prefix joins the
  // name, giving "libDIAGFEAT.dylib".
  return ghc::filesystem::exists(folder + "/lib" + plugIn, ignored);
}

// The set sorts the codes, so the log lists them in the same order for each drive. Features with
// number 0 are left out.
std::set<std::string> NumberedFeatures() {
  std::set<std::string> codes;
  for (const product::Feature& feature : product::kFeatures)
    if (feature.number != 0) codes.insert(feature.code);
  return codes;
}

}  // namespace

// LoadFeature locks listsMutex itself, so the candidates are copied first and the lock is released
// before the first load. A feature that fails doesn't keep the next from being tried.
void FeatList::LoadAllInstalledComponents() {
  std::vector<std::pair<unsigned, std::string>> features;  // with their plug-ins
  {
    std::lock_guard lock(state_.listsMutex);
    for (const auto& [number, feature] : state_.features)
      if (number >= kFirstListed && !feature.info.isBLOnly)
        features.emplace_back(number, feature.featFileName);
  }
  for (const auto& [feature, plugIn] : features)
    if (IsInstalled(plugIn)) LoadFeature(feature);
}

// Copies the file name under the lock and loads after it, so the lists stay free meanwhile. No
// value in `plugin` means an unknown number, which differs from an empty name.
unsigned FeatList::LoadFeature(const unsigned& feature) {
  std::optional<std::string> plugin;
  {
    std::lock_guard lock(state_.listsMutex);
    const FeatureMap& features = state_.features;
    const auto found = features.find(feature);
    if (found != features.end()) plugin = found->second.featFileName;
  }
  if (!plugin) {
    TP_LOG(L"UIMGR", Failure, L"Invalid feature id[" << feature << L"] requested");
    return kNoSuchFeature;
  }
  const int result = state_.featModules.get()->LoadModule(feature, plugin->c_str());
  // The manager's 6 is a success, but the 6 returned below is a failure: an answer of 6 becomes 1,
  // and an answer of 0 becomes 6.
  if (result == 1 || result == kAlreadyLoaded) return kLoaded;
  TP_LOG(L"UIMGR", Failure, L"Failed to load feature");
  return kLoadFailed;
}

// Logs from a copy of the drives, without the lock. A drive with "DIS" in its funcList gets
// "DIS(O)", one without it "DIS(X)".
void FeatList::_PrintLogFeatInfoForAll() {
  std::vector<AdditionalFeatureForOneDrive> drives;
  {
    std::lock_guard lock(state_.listsMutex);
    drives = state_.drives;
  }
  for (const AdditionalFeatureForOneDrive& drive : drives) {
    const auto has = [&](const std::string& code) {
      return std::any_of(drive.funcList.begin(), drive.funcList.end(),
                         [&](const UIM_FuncInfo& feature) { return feature.info.name == code; });
    };
    std::string features;
    for (const std::string& code : NumberedFeatures())
      features += code + (has(code) ? "(O)" : "(X)");
    TP_LOG(L"UIMGR", Info, L"DISK[" << drive.index << L"] " << drive.mn << L":" << features);
  }
}
