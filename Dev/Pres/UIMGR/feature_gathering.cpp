// From the server's answer to the two lists that everybody works with: the features of the system,
// and for each drive what it is and what it can do.

#include <algorithm>
#include <cctype>
#include <limits>

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/ProductData/models.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/versions.h"
#include "Dev/Pres/UIMGR/device_presence.h"
#include "Dev/Pres/UIMGR/feat_list.h"
#include "Dev/ZOR/ZORCommon/device_index.h"
#include "outside/include/featmodules.h"

namespace {

constexpr int kExternal = 2;  // `driveKind` of removable drives and those attached from outside

using Drive = AdditionalFeatureForOneDrive;
using Offers = std::vector<IVM::AddFeatInfo>;

// Besides the order of the lists, this settles the order in which GetFeatureIdFromMap gives out
// free numbers within a list. Offers with the same code keep the order they came in.
void SortByCode(Offers& offers) {
  std::stable_sort(offers.begin(), offers.end(),
                   [](const auto& left, const auto& right) { return left.name < right.name; });
}

bool Names(const Offers& offers, const std::string& code) {
  return std::any_of(offers.begin(), offers.end(),
                     [&](const IVM::AddFeatInfo& offer) { return offer.name == code; });
}

// A portable drive's own updates. Its update worker looks them up by their codes; they are no
// features that could be loaded.
bool IsPortableUpdate(const std::string& code) {
  return code == "FWUP" || code == "BB" || code == "SAREA";
}

// The new one that a drive has already.
void RemoveFirmware(IVM::AddFeatsForSSD& server) {
  const auto isFirmware = [](const IVM::AddFeatInfo& offer) { return offer.name == "FWUP"; };
  auto& offers = server.feats;
  offers.erase(std::remove_if(offers.begin(), offers.end(), isFirmware), offers.end());
  server.newFwName.clear();
}

// A server may send any text as a code, but files are named after plain words alone.
bool NamesFiles(const std::string& code) {
  // "DIS" and "A_1" pass, while "A.B", "A/B" and an empty code don't. The letter is taken as
  // unsigned char because std::isalnum is undefined for negative values.
  return !code.empty() && std::all_of(code.begin(), code.end(), [](unsigned char letter) {
    return std::isalnum(letter) != 0 || letter == '_';
  });
}

// One drive while its record is made: what its neighbours say of it, and who is told of the result.
struct Subject {
  // Holds references to the record and the module manager, so it must not outlive the turn of the
  // loop in GatherFeatureListFromVM that made it.
  unsigned disk;
  const IDIComm& record;
  eDIM_IntfType type;
  IVM::AddFeatsForSSD server;
  FEATMODULES& modules;

  bool IsCardOrFlashDrive() const { return record.isOrvendaSDC() || record.isOrvendaUFD(); }
  bool IsInUsbSataEnclosure() const {
    return record.GetInterface() == DeviceInterface::USB_SATA && !record.IsOrvendaRIRA();
  }
};

Drive Identity(const Subject& subject) {
  const IDIComm& record = subject.record;
  Drive drive;
  drive.index = subject.disk;
  drive.phyNumber = record.GetPhysicalDriveNumber();
  drive.mn = tp_strutils::UTF8ToWide(record.GetModelName());
  drive.sn = tp_strutils::UTF8ToWide(record.GetSerialNo());
  drive.fr = tp_strutils::UTF8ToWide(record.GetFWRevision());
  drive.isOsDisk = record.IsOsDisk();
  drive.isOrvendaRIRA = record.IsOrvendaRIRA();
  if (drive.isOrvendaRIRA) {
    drive.bbVersion = record.GetBBVersion();
    drive.sAreaVersion = record.GetSAreaVersion();
    drive.riraMode = record.GetRiraMode();
  } else if (subject.IsCardOrFlashDrive()) {
    drive.isOrvendaSDCOrUFD = true;
    const Owned<IDIMM_UFD_SDC> card(
        subject.modules.GetDIM()->GetNewDiskInfo_ExtSDC_UFD(subject.disk));
    // Without card details `cid` stays empty, and the drive is listed all the same.
    if (card) drive.cid = tp_strutils::UTF8ToWide(card->GetCID());
  } else {
    drive.isOrvendaSDXCNVMe = record.isOrvendaSDXCNVMe();
  }

  const IVM::AddFeatsForSSD& server = subject.server;
  // This is the server's or the tables' word alone. Whether the drive has also proved it is
  // settled in Judge, which sets isOrvendaGenuine.
  drive.isOrvendaSSD = server.isOrvenda;
  drive.authPolicy = server.authPolicy;
  drive.modelEntryText = server.modelEntryText;
  drive.newFwName = server.newFwName;
  drive.pbSR = server.pbSR;
  drive.pbSW = server.pbSW;
  drive.pbRR = server.pbRR;
  drive.pbRW = server.pbRW;
  return drive;
}

// Whether the drive gets a feature that is there for all.
bool GetsBasicFeature(const Subject& subject, const std::string& code) {
  const IDIComm& record = subject.record;
  const bool makersPortable =
      record.IsOrvendaRIRA() || subject.IsCardOrFlashDrive() || record.isOrvendaSDXCNVMe();
  // For these drives the server's list of exceptions decides alone, so the benchmark rule below
  // never reaches them.
  if (makersPortable) return !Names(subject.server.exceptFeats, code);
  if (code != "PB" || record.IsSSD()) return true;
  // A hard disk fixed on SATA gets PB, but the same disk attached by USB-SATA doesn't.
  return !record.IsRemovable() && subject.type != DIM_USB_SATA;  // no benchmark of slow disks
}

// The maker's drive with a trusted policy passes without proof. With a required one it needs an
// entry for its serial number and firmware revision, which is why authentication has to run before
// the lists are made. Any other policy fails.
bool IsGenuine(const Subject& subject, IVM& versions) {
  const IVM::AddFeatsForSSD& server = subject.server;
  if (!server.isOrvenda) return false;
  if (server.authPolicy == DIM_AUTH_TRUSTED) return true;
  return server.authPolicy == DIM_AUTH_REQUIRED &&
         versions.CheckAuthenticationFromConfigFile(subject.record.GetSerialNo(),
                                                    subject.record.GetFWRevision());
}

void RaiseDriverNotice(const Subject& subject, FeatList& notices) {
  if (!subject.record.IsOrvendaNVMeCandidateWithSC()) return;
  if (subject.record.IsOrvendaNVMeDriverSupported())
    notices.AddNVMeDriverSysNotice(subject.disk);
  else
    notices.AddNVMeDriverSysNoticeInboxOnly(subject.disk);
}

// Settles whether the drive is a genuine one, and of which kind. The disk information manager
// learns it, too: there a card or flash drive counts as the maker's until it is told otherwise.
void Judge(const Subject& subject, bool genuine, FeatList& notices, Drive& drive) {
  const unsigned disk = subject.disk;
  const IDIComm& record = subject.record;
  FEATMODULES& modules = subject.modules;

  // Must be asked before the plain IsSSD branch, which would otherwise take SSDs in enclosures as
  // well. Portable drives don't count as enclosed, so one that reports itself as an SSD goes to
  // the next branch.
  if (record.IsSSD() && subject.IsInUsbSataEnclosure()) {
    drive.isOrvendaSSDWithEnclosure = genuine;
    drive.driveKind = kExternal;
    modules.SetIsOrvendaSSDWithEnclosure(disk, genuine);
  } else if (record.IsSSD()) {
    drive.driveKind = 1;
    if (!genuine) RaiseDriverNotice(subject, notices);
    modules.SetIsOrvendaSSD(disk, genuine);
  } else if (subject.IsCardOrFlashDrive()) {
    drive.driveKind = kExternal;
    if (!genuine && record.isOrvendaUFD()) modules.SetIsOrvendaUFD(disk, false);
    if (!genuine && !record.isOrvendaUFD()) modules.SetIsOrvendaSDC(disk, false);
  } else if (record.isOrvendaSDXCNVMe()) {
    drive.driveKind = kExternal;
    if (!genuine) modules.SetIsOrvendaSDXCNVMe(disk, false);
  } else {
    // Narrows the result for everything not matched above: only a drive on the USB_NVME_SD_CARD
    // interface can stay genuine. A hard disk that passed IsGenuine therefore ends as not genuine,
    // and gets no model features.
    genuine = genuine && record.GetInterface() == DeviceInterface::USB_NVME_SD_CARD;
    drive.isOrvendaSSDWithEnclosure = genuine;
    if (genuine) modules.SetIsOrvendaSSDWithEnclosure(disk, true);
    const bool external = genuine || record.IsRemovable() || subject.type == DIM_USB_SATA ||
                          subject.type == DIM_USB_NVME;
    drive.driveKind = external ? kExternal : 0;
  }
  drive.isOrvendaGenuine = genuine;
  if (genuine && record.IsHMBSupprotedUnderRS1WithSC()) notices.AddOSUnsupportHMBSysNotice(disk);
}

// The server gives sizes in KiB and MiB.
int InBytes(int size, int unit) {
  // Multiplied in 64 bits, then limited to what an int holds: 2048 MiB would be 2147483648 bytes,
  // one too many, and becomes 2147483647. Negative sizes become 0.
  const int64_t bytes = static_cast<int64_t>(size) * unit;
  return static_cast<int>(std::clamp<int64_t>(bytes, 0, std::numeric_limits<int>::max()));
}

// What the features later read from the drive's record.
void StoreSettings(const Subject& subject) {
  const IVM::AddFeatsForSSD& server = subject.server;
  auto p = server.benchProfile;
  // These four entries come in KiB and entry 13 in MiB, so a 128 here becomes 131072. The others
  // are passed on unchanged.
  for (size_t chunk : {0, 3, 6, 9}) p[chunk] = InBytes(p[chunk], 1024);
  p[13] = InBytes(p[13], 1024 * 1024);
  subject.modules.SetBenchProfile(subject.disk, p[0], p[1], p[2], p[3], p[4], p[5], p[6], p[7],
                                  p[8], p[9], p[10], p[11], p[12], p[13]);
  subject.modules.SetTempCriteria(subject.disk, server.warnTemp, server.critTemp);
  // Only the low byte of the policy is handed on: 0x102 would arrive as 2.
  subject.modules.SetAuthMode(subject.disk, static_cast<eDIM_AuthMode>(server.authPolicy & 0xFF));
  for (const IVM::AddFeatInfo& offer : server.feats)
    if (offer.name == "VARDEN")
      subject.modules.SetVardenSupported(subject.disk, true, offer.notice.c_str());
}

}  // namespace

const char* FeatList::PolicyRevision(const IDIComm& drive) {
  return drive.isOrvendaUFD() ? product::kFlashRevision : drive.GetFWRevision();
}

unsigned FeatList::GetFeatureIdFromMap(const std::string& code) {
  const product::Feature* known = product::FindFeature(code);
  // A known feature whose number is 0 counts as one without a fixed number.
  if (known != nullptr && known->number != 0) return known->number;
  const unsigned next = product::kFirstFreeNumber + static_cast<unsigned>(numbered_.size());
  // A code that is there already keeps its number, since emplace changes nothing then and `next`
  // is dropped. The first new code gets kFirstFreeNumber, the second one more.
  return numbered_.emplace(code, next).first->second;
}

UIM_FuncInfo FeatList::Entry(const IVM::AddFeatInfo& offer) {
  UIM_FuncInfo entry;
  entry.id = GetFeatureIdFromMap(offer.name);
  entry.info.isBLOnly = offer.isBLOnly;
  entry.info.updateAvail = offer.updateAvail;
  entry.info.isAlarmOn = offer.isAlarmOn;
  entry.info.name = offer.name;
  entry.info.seVersion = offer.seVersion;
  entry.info.loVersion = offer.loVersion;
  entry.info.oriName = tp_strutils::UTF8ToWide(offer.oriName);
  entry.info.url = offer.url;
  entry.info.notice = offer.notice;
  // A code that can't name files keeps its entry, but with both file names empty.
  if (NamesFiles(offer.name)) {
    entry.featFileName = product::PlugInOf(offer.name) + ".dylib";
    entry.presFileName = product::PresentationOf(offer.name) + ".dylib";
  }
  return entry;
}

FeatureMap FeatList::BasicFeatures(IVM& versions) {
  IVM::AddFeatsForSSD common;
  versions.GetBasicSpecific(common);
  SortByCode(common.feats);
  FeatureMap features;
  for (const IVM::AddFeatInfo& offer : common.feats) {
    UIM_FuncInfo entry = Entry(offer);
    entry.info.isAlarmOn = false;
    // If two offers lead to the same number, the later one replaces the earlier.
    features[entry.id] = std::move(entry);
  }
  return features;
}

// Each offer goes to the drive's own list, and unless it is a portable drive's update, to the
// system's list, too. The drive keeps the version offered for it, while the system keeps the
// newest offered for any drive or as a basic feature.
void FeatList::AddModelFeatures(const Offers& offers, FeatureMap& system, Drive& drive) {
  for (const IVM::AddFeatInfo& offer : offers) {
    UIM_FuncInfo entry = Entry(offer);
    if (drive.isOrvendaRIRA && IsPortableUpdate(offer.name)) {
      entry.featFileName.clear();
      entry.presFileName.clear();
    } else {
      // An entry that exists is replaced only if its server version is older; with equal versions
      // the first stays. The map gets copies, because `entry` is moved into the drive's list
      // afterwards.
      const auto [known, added] = system.emplace(entry.id, entry);
      if (!added && IsOlder(known->second.info.seVersion, entry.info.seVersion))
        known->second = entry;
    }
    drive.funcList.push_back(std::move(entry));
  }
}

// Builds both lists in local variables and puts them in place at the very end, so other threads
// see the previous scan's lists until then.
void FeatList::GatherFeatureListFromVM() {
  const std::shared_ptr<IVM> versions = state_.verMgr.get();
  FEATMODULES& modules = *state_.featModules.get();
  const IDIM& disks = *modules.GetDIM();

  const FeatureMap basic = BasicFeatures(*versions);
  // Kept apart from `basic`, as it grows with the features of single drives. Were the loop below
  // to go over `system`, later drives would get what only earlier ones can do.
  FeatureMap system = basic;
  TP_LOG(L"UIMGR", Info, L"Set basic feature list done");

  std::vector<Drive> drives;
  for (unsigned disk = 0; disk < disks.GetDiskCount(); ++disk) {
    const Owned<IDIComm> record(disks.GetNewDiskInfo_Common(disk));
    // The list may thus be shorter than the disk count, and a position in it is no disk index.
    // Drive::index holds that.
    if (!record) continue;
    Subject subject{disk, *record, disks.GetIntfTypeOfDev(disk), {}, modules};
    GetModelSpecificWrapper(record->GetModelName(), PolicyRevision(*record), record->GetSerialNo(),
                            subject.server);
    SortByCode(subject.server.feats);
    const bool isUpdated = IsUpdated(state_, disk);
    // Has to come before Identity, which copies newFwName, and before AddModelFeatures, which
    // would list the firmware as an update again.
    if (isUpdated) RemoveFirmware(subject.server);

    Drive drive = Identity(subject);
    drive.isUpdated = isUpdated;
    for (const auto& [number, feature] : basic)
      if (GetsBasicFeature(subject, feature.info.name)) drive.funcList.push_back(feature);
    // Comes before the model features are added, since Judge may still turn down a drive that
    // IsGenuine has passed.
    Judge(subject, IsGenuine(subject, *versions), *this, drive);
    StoreSettings(subject);
    if (drive.isOrvendaGenuine) AddModelFeatures(subject.server.feats, system, drive);
    drives.push_back(std::move(drive));
  }
  TP_LOG(L"UIMGR", Info, L"Set model specific feature list done");

  {
    // Both lists change under one lock, so a reader that holds it, such as FindModule, never meets
    // new drives with old features. The old lists are freed after the lock is released.
    std::lock_guard lock(state_.listsMutex);
    state_.drives.swap(drives);
    state_.features.swap(system);
  }
  _PrintLogFeatInfoForAll();
}
