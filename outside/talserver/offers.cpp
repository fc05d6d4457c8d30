/*
 * Answers a request by looking up its "MSG" in a table of handlers, each of which gets the request
 * and a catalogue read afresh for it. The fullest answer, to "T2", first settles one version per
 * feature, then shares the features out between a common list and the entries of the drives asked
 * about. Members from the catalogue are laid over what was computed, so they win. "U1" looks up
 * one update together with its key, and the remaining handlers mostly pass catalogue members on.
 */
#include "outside/talserver/offers.h"

#include <algorithm>
#include <map>

#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/ProductData/models.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/installation.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/whole_file.h"
#include "mac/bundle.h"
#include "outside/talserver/newsroom.h"

namespace fs = ghc::filesystem;

namespace {

// Bits, so that a row of the table can name several kinds at once. kOthers has no bit and
// therefore matches no row.
enum Kinds : unsigned { kOthers = 0, kInternal = 1, kPortable = 2, kUsbNvme = 4 };

// Features for some of the maker's drives: those that one of its rows means. All others are for
// every drive.
struct Target {
  const char* code;
  unsigned kinds;
  unsigned ability;  // 0: none is needed
};
// A code may stand in several rows, and one matching row is enough. "SE" has two: an internal
// drive needs the ability for it, while a USB NVMe drive gets it without.
constexpr Target kTargets[] = {
    {"OVG", kInternal, 0},
    {"PO", kInternal | kPortable, 0},
    {"PR", kInternal | kPortable, 0},
    {"SE", kInternal, product::kSecureErase},
    {"SE", kUsbNvme, 0},
    {"VARDEN", kInternal, product::kAcceleration},
    {"RIRA", kPortable, 0},
};

// A code without a row counts as one for every drive, and IsFor is false for it. So a feature goes
// either to the common list or to the drives' own lists, and a new one lands in the common list
// until it gets a row.
bool IsForEveryDrive(const std::string& code) {
  return std::none_of(std::begin(kTargets), std::end(kTargets),
                      [&](const Target& target) { return code == target.code; });
}

// Depends on the order of the enumerators: up to Nvme they are internal, from Card on they are
// others, and those between are portable. Reordering them would change the kinds without any
// error. UsbNvme gets two bits, 2 | 4 = 6, so that it matches rows for portable drives as well as
// its own.
unsigned KindsOf(product::Attachment attachment) {
  if (attachment <= product::Attachment::Nvme) return kInternal;
  if (attachment >= product::Attachment::Card) return kOthers;
  return attachment == product::Attachment::UsbNvme ? kPortable | kUsbNvme : kPortable;
}

// Code, kind and ability must all fit in the same row. An ability of 0 fits any line, as x & 0 ==
// 0. An internal line without kSecureErase misses both rows of "SE": the first by its ability, the
// second by its kind, since 4 & 1 is 0.
bool IsFor(const product::ModelLine& line, const std::string& code) {
  return std::any_of(std::begin(kTargets), std::end(kTargets), [&](const Target& target) {
    return code == target.code && (target.kinds & KindsOf(line.attachment)) != 0 &&
           (line.abilities & target.ability) == target.ability;
  });
}

// Of the plug-in beside this program; "": there is none.
std::string BuiltVersion(const std::string& plugIn) {
  using Host = OSAL::SystemUtilsImplMac;
  const fs::path libraries = Host::MakeNativePath(Host::GetCurrentExeDir());
  // The plug-in's name gives the file's: "VARDENLOGIC" is looked for as libVARDENLOGIC.dylib.
  return mac::CodeVersion(libraries / ("lib" + plugIn + ".dylib"));
}

class Catalogue {
 public:
  // A file that can't be read counts as "{}", and text that doesn't parse becomes an empty object
  // as well, so lookups find nothing instead of failing.
  explicit Catalogue(const fs::path& folder)
      : folder_(folder),
        content_(ParseJson(ReadWholeFile(folder / "catalogue.json").value_or("{}"))
                     .value_or(Json::objectValue)) {}

  // As it stands, or empty.
  Json::Value Member(const char* name, Json::ValueType kind) const {
    // The kind decides what an absent member looks like, so the answer still holds an array,
    // object or string where one is expected.
    return content_.isMember(name) ? content_[name] : Json::Value(kind);
  }

  // Null: there is none.
  const Json::Value& Update(const std::string& function, const std::string& model = "") const {
    // The first match wins, so an update without "MODEL", which fits every model, hides a more
    // specific one that stands after it. Called without a model, this passes over updates that
    // name one. The result refers into content_ and must not outlive the catalogue.
    for (const Json::Value& update : content_["UPDATES"]) {
      if (update["FUNCNAME"] == function && (!update.isMember("MODEL") || update["MODEL"] == model))
        return update;
    }
    return Json::Value::nullSingleton();
  }

  // "" when it isn't encrypted.
  std::string KeyOf(const Json::Value& update) const {
    // The key's file is named like the last part of the URL: ".../files/a.bin" leads to
    // keys/a.bin. Without a slash, rfind gives npos, npos + 1 is 0, and the whole text is the
    // name.
    const std::string url = update["URL"].asString();
    return ReadWholeFile(folder_ / "keys" / url.substr(url.rfind('/') + 1)).value_or("");
  }

 private:
  const fs::path folder_;
  // Being const matters: operator[] then gives null for an absent member, where on a changeable
  // value it would add one.
  const Json::Value content_;
};

Json::Value Function(const std::string& code, const std::string& version) {
  Json::Value function;
  function["FUNCNAME"] = function["ORINAME"] = code;
  function["VER"] = version;
  function["NOTICE"] = "";
  // Without a plug-in. The product installs all others of this kind unasked.
  function["ONLYBL"] = code == "VARDEN" || code == "FWUP";
  function["BALLOON"] = false;
  return function;
}

// Each feature that can be had, in its newest version.
using Versions = std::map<std::string, std::string>;
// Starts from the versions of the plug-ins, lets the catalogue's replace them, and drops what
// still has none. Everything that later lists features relies on no version here being empty.
Versions Features(const Catalogue& catalogue) {
  Versions versions = {{"VARDEN", BuiltVersion("VARDENLOGIC")}};
  for (const product::Feature& feature : product::kFeatures)
    versions[feature.code] = BuiltVersion(product::PlugInOf(feature.code));
  versions["FIT"] = "";  // telemetry comes with the system, and is no feature of a drive
  for (auto feature = versions.begin(); feature != versions.end();) {
    // Asked without a model, so an update meant for one model doesn't change the version of a
    // feature.
    const Json::Value& update = catalogue.Update(feature->first);
    if (!update.isNull()) feature->second = update["LATESTVER"].asString();
    // erase gives the iterator that follows; stepping on from an erased one would be undefined.
    feature = feature->second.empty() ? versions.erase(feature) : std::next(feature);
  }
  return versions;
}

// The map is filled in order of rising priority: features, then the installer, then "COMMON" from
// the catalogue. A later function replaces an earlier one of the same name as a whole, without
// merging members. The list comes out sorted by name.
Json::Value CommonFunctions(const Catalogue& catalogue, const Versions& features) {
  std::map<std::string, Json::Value> functions;
  for (const auto& [code, version] : features) {
    if (IsForEveryDrive(code)) functions[code] = Function(code, version);
  }
  const Json::Value& installer = catalogue.Update("INSTALLER");
  if (!installer.isNull())
    functions["INSTALLER"] = Function("INSTALLER", installer["LATESTVER"].asString());
  for (const Json::Value& function : catalogue.Member("COMMON", Json::arrayValue))
    functions[function["FUNCNAME"].asString()] = function;

  Json::Value list(Json::arrayValue);
  for (const auto& [code, function] : functions) list.append(function);
  return list;
}

// Of a model of the maker's.
class Model {
 public:
  // Keeps references to all four arguments, so a Model must not outlive them. DriveEntry uses it
  // only as a temporary within one statement.
  Model(const std::string& name, const product::ModelFamily& family, const Catalogue& catalogue,
        const Versions& features)
      : name_(name), family_(family), catalogue_(catalogue), features_(features) {}

  Json::Value Entry(const std::string& revision) const {
    Json::Value entry;
    entry["ORVENDA"] = true;
    entry["GENUINE"] = product::PolicyOf(family_, revision);
    entry["SSDFUNCLIST"] = Functions(revision);
    // The member's name itself comes from the installation; value() throws if it isn't there.
    entry[InstallationText("LatestFirmwareMember").value()] = LatestFirmware();
    // There are just two sets of numbers: whatever isn't attached by SATA, portable drives
    // included, gets the higher ones.
    const bool isSata = Kind() == product::Attachment::Sata;
    entry["PB"] = Numbers({{"SR", isSata ? 550 : 3500},
                           {"SW", isSata ? 520 : 3000},
                           {"RR", isSata ? 95000 : 500000},
                           {"RW", isSata ? 90000 : 450000}});
    entry["BMPROFILE"] = Numbers({{"SRCHUNKSIZE", 1024},
                                  {"SRQUEUEDEPTH", 8},
                                  {"SRTHREADCOUNT", 1},
                                  {"SWCHUNKSIZE", 1024},
                                  {"SWQUEUEDEPTH", 8},
                                  {"SWTHREADCOUNT", 1},
                                  {"RRCHUNKSIZE", 4},
                                  {"RRQUEUEDEPTH", 32},
                                  {"RRTHREADCOUNT", 4},
                                  {"RWCHUNKSIZE", 4},
                                  {"RWQUEUEDEPTH", 32},
                                  {"RWTHREADCOUNT", 4},
                                  {"MEASURECOUNT", 1},
                                  {"SANDBOXSIZE", 1024}});
    entry["TEMP"] = Numbers({{"WARNTEMP", 70}, {"CRITICALTEMP", 80}});
    return entry;
  }

 private:
  // The map is ordered by the pointers and not by their text. This doesn't show in the result,
  // because a Json::Value keeps its members sorted by name.
  static Json::Value Numbers(const std::map<const char*, int>& values) {
    Json::Value members;
    for (const auto& [name, value] : values) members[name] = value;
    return members;
  }

  product::Attachment Kind() const { return family_.line->attachment; }

  // The catalogue's version goes before the one built into the table of models.
  std::string LatestFirmware() const {
    const Json::Value& update = catalogue_.Update("FWUP", name_);
    return update.isNull() ? product::LatestFirmware(family_) : update["LATESTVER"].asString();
  }

  Json::Value Functions(const std::string& revision) const {
    Json::Value list(Json::arrayValue);
    for (const auto& [code, version] : features_) {
      if (IsFor(*family_.line, code)) list.append(Function(code, version));
    }
    // Only what can be fetched. For firmware, an offer means that there is something newer; for a
    // bridge and a secure area, the product compares: it is told from which version to which, and
    // zeros stand for any.
    if (!catalogue_.Update("FWUP", name_).isNull() && LatestFirmware() != revision)
      list.append(Function("FWUP", LatestFirmware()));
    // Each text holds a code and the start of a version, parted by the blank. "BB 000000_" gives
    // "BB" and "000000_", so a "LATESTVER" of 123456 is offered as 000000_123456.
    for (const std::string from : {"BB 000000_", "SAREA 00000000_"}) {
      const size_t blank = from.find(' ');
      const std::string code = from.substr(0, blank);
      const Json::Value& update = catalogue_.Update(code, name_);
      if (!update.isNull())
        list.append(Function(code, from.substr(blank + 1) + update["LATESTVER"].asString()));
    }
    return list;
  }

  const std::string& name_;
  const product::ModelFamily& family_;
  const Catalogue& catalogue_;
  const Versions& features_;
};

// Built in layers, where later ones win: defaults for a foreign drive, the entry of a known model,
// the differences from "DRIVES", and last what identifies the drive. As that comes from the
// request after all else, the catalogue can't change it.
Json::Value DriveEntry(const Json::Value& drive, const Catalogue& catalogue,
                       const Versions& features) {
  const std::string model = drive["MODEL"].asString();
  Json::Value entry;
  entry["ORVENDA"] = false;
  entry["GENUINE"] = 0;
  for (const product::ModelFamily& family : product::ModelFamilies()) {
    if (std::count(family.models.begin(), family.models.end(), model) != 0)
      entry = Model(model, family, catalogue, features).Entry(drive["FW"].asString());
  }
  // A copy, because Member returns a temporary and a reference into it would dangle. For a model
  // without differences it is null, which has no member names, so the loop does nothing.
  const Json::Value differing = catalogue.Member("DRIVES", Json::objectValue)[model];
  for (const std::string& member : differing.getMemberNames()) entry[member] = differing[member];
  entry[InstallationText("ModelMember").value()] = model;
  entry["SN"] = drive["SN"];
  entry["FW"] = drive["FW"];
  return entry;
}

Json::Value VersionCheck(const Json::Value&, const Catalogue& catalogue) {
  Json::Value answer;
  answer["LANGOBJ"] = catalogue.Member("LANGOBJ", Json::objectValue);
  answer["NOTICELIST"] = catalogue.Member("NOTICELIST", Json::arrayValue);
  answer["FUNCLINKS"] = catalogue.Member("FUNCLINKS", Json::arrayValue);
  return answer;
}

Json::Value Offers(const Json::Value& request, const Catalogue& catalogue) {
  // Worked out once for the whole request, since it looks at the plug-ins' files; all drives share
  // the result.
  const Versions features = Features(catalogue);
  Json::Value answer;
  answer["COMMON"] = CommonFunctions(catalogue, features);
  answer["COMPNOTICE"] = catalogue.Member("COMPNOTICE", Json::arrayValue);
  // Set beforehand, so that a request without drives gets an empty array and not null.
  answer["SSDLIST"] = Json::arrayValue;
  for (const Json::Value& drive : request["SSDLIST"])
    answer["SSDLIST"].append(DriveEntry(drive, catalogue, features));
  return answer;
}

// Answers the first entry of "UPDATEREQ" only, and repeats the members that tell which request it
// belongs to.
Json::Value UpdateAnswer(const Json::Value& request, const Catalogue& catalogue) {
  const Json::Value& asked = request["UPDATEREQ"][0];
  const std::string function = asked["FUNCNAME"].asString();
  const Json::Value& update = catalogue.Update(function, asked["MODEL"].asString());
  Json::Value entry;
  for (const char* member : {"FUNCNAME", "ORINAME", "CURRENTVER", "SN"})
    entry[member] = asked[member];
  // 0 means that there is an update, 1 that there is none.
  entry["AVAIL"] = update.isNull() ? 1 : 0;
  // Without an update each lookup gives null, which asString turns into "", so the members are
  // strings in both cases.
  for (const char* member : {"URL", "HASH", "LATESTVER"}) entry[member] = update[member].asString();

  const std::string key = catalogue.KeyOf(update);
  // For these two, the content of the file in keys/ travels behind the hash, and the key member
  // stays empty: "ab" and "cd" become the hash "ab_cd".
  const bool isWithDigest = function == "BB" || function == "SAREA";
  if (isWithDigest) entry["HASH"] = entry["HASH"].asString() + "_" + key;
  entry[InstallationText("PackageKeyMember").value()] = isWithDigest ? "" : key;

  Json::Value answer;
  answer["MSG"] = "V1";
  answer["UPDATERES"].append(entry);
  return answer;
}

Json::Value Banners(const Json::Value&, const Catalogue& catalogue) {
  Json::Value answer;
  answer["MSG"] = "BannerResp";
  answer["BANNERVER"] = catalogue.Member("BANNERVER", Json::stringValue);
  answer["BANNERS"] = catalogue.Member("BANNERS", Json::arrayValue);
  return answer;
}

Json::Value News(const Json::Value& request, const Catalogue& catalogue) {
  // Serves two messages. The chosen name is both where the items stand in the catalogue and where
  // they go in the answer.
  const char* const member = request["MSG"] == "NewsRoomReq" ? "NEWSROOM" : "NEWSNOTICE";
  Json::Value answer;
  answer[member] = NewsPage(catalogue.Member(member, Json::objectValue), request);
  return answer;
}

// An empty object, which differs from the null that an unknown message gets.
Json::Value Receipt(const Json::Value&, const Catalogue&) { return Json::objectValue; }

}  // namespace

Json::Value AnswerTo(const Json::Value& request, const fs::path& catalogue) {
  const std::map<std::string, Json::Value (*)(const Json::Value&, const Catalogue&)> kMessages = {
      {"T1", VersionCheck},   {"T2", Offers},        {"T3", Receipt},         {"U1", UpdateAnswer},
      {"BannerReq", Banners}, {"NewsRoomReq", News}, {"NewsNoticeReq", News},
  };
  const auto message = kMessages.find(request["MSG"].asString());
  // The catalogue is read only for a known message. The temporary lives until the handler has
  // returned, so handlers may hold references into it, but the answer must be a value of its own.
  return message == kMessages.end() ? Json::Value()
                                    : message->second(request, Catalogue(catalogue));
}
