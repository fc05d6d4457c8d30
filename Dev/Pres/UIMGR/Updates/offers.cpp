// What the server offers for a portable drive. An offer for its bridge or secure area is "from_to":
// it is for drives of the version `from`, or for any older than `to`.

#include <algorithm>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/texts.h"
#include "Dev/Pres/UIMGR/Updates/rira_update.h"
#include "Dev/Pres/UIMGR/Updates/update_run.h"

using Drive = AdditionalFeatureForOneDrive;
using tp_strutils::HexStringToUint;

namespace {

struct Offer {
  std::string text, from, to;
};

std::vector<Offer> OffersOf(const Drive& drive, const char* function) {
  std::vector<Offer> offers;
  for (const UIM_FuncInfo& feature : drive.funcList) {
    if (feature.info.name != function) continue;
    const std::string& text = feature.info.seVersion;
    const std::vector<std::string> versions = tp_strutils::Split(text, '_');
    if (versions.size() == 2) offers.push_back({text, versions[0], versions[1]});
  }
  return offers;
}

// The first offer for the drive's own version; else of those for any version and `isNewer` the one
// with the greatest text.
template <class IsOwn, class IsNewer>
bool Choose(std::vector<Offer> offers, const char* any, IsOwn isOwn, IsNewer isNewer,
            std::string& chosen) {
  auto best = std::find_if(offers.begin(), offers.end(),
                           [&](const Offer& offer) { return isOwn(offer.from); });
  if (best == offers.end()) {
    const auto others = std::remove_if(offers.begin(), offers.end(), [&](const Offer& offer) {
      return offer.from != any || !isNewer(offer.to);
    });
    offers.erase(others, offers.end());
    best = std::max_element(offers.begin(), offers.end(),
                            [](const Offer& a, const Offer& b) { return a.to < b.to; });
  }
  if (best == offers.end()) return false;
  chosen = best->text;
  return true;
}

template <class IsNewer>
bool ChooseSecureArea(const Drive& drive, IsNewer isNewer, std::string& chosen) {
  const auto isOwn = [&](const std::string& from) {
    return HexStringToUint(from) == drive.sAreaVersion;
  };
  return Choose(OffersOf(drive, "SAREA"), "00000000", isOwn, isNewer, chosen);
}

}  // namespace

bool RIRAUpdate::CheckRIRAUpdatable_FW(const Drive& drive) { return IsFirmwareOffered(drive); }

bool RIRAUpdate::CheckRIRAUpdatable_BB(const Drive& drive, std::string& offer) {
  if (drive.isUpdated) return false;
  const std::string own = tp_strutils::UpperCase(drive.bbVersion);
  return Choose(
      OffersOf(drive, "BB"), "000000",
      [&](const std::string& from) { return from == drive.bbVersion; },
      [&](const std::string& to) { return to > own; }, offer);
}

bool RIRAUpdate::CheckRIRAUpdatable_SArea(const Drive& drive, std::string& offer) {
  if (drive.isUpdated) return false;
  return ChooseSecureArea(
      drive, [&](const std::string& to) { return HexStringToUint(to) > drive.sAreaVersion; },
      offer);
}

// A reverted drive gets its image back, also when it is no newer.
bool RIRAUpdate::CheckRIRAUpdatable_SArea_PSID(const Drive& drive, std::string& offer) {
  return AtBoundary(L"UIMgr", __func__, false, [&] {
    return ChooseSecureArea(
        drive, [](const std::string&) { return true; }, offer);
  });
}
