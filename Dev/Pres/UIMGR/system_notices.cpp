// Notices about the computer and its drives: the server's, and those that a scan raises itself.

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/Foun/logger.h"
#include "Dev/Pres/UIMGR/feat_list.h"
#include "Dev/Pres/UIMGR/notice_message.h"
#include "outside/include/featmodules.h"

namespace {

using Texts = std::vector<std::string>;

SystemNoticeInfo Notice(const std::string& item, const std::string& state,
                        const std::string& feedback, unsigned level) {
  SystemNoticeInfo notice;
  notice.item = tp_strutils::UTF8ToWide(item);
  notice.state = tp_strutils::UTF8ToWide(state);
  tp_strutils::StrToUChVec(notice.feedback, feedback);
  notice.level = level;
  return notice;
}

// The server's. All travel in one message: each feedback as a list of numbers, and the names of a
// drive with each of its notices. Long ones would hold up every scan, and are left out.
class ServerNotices {
 public:
  void Add(SystemNoticeInfo notice) {
    const size_t size = notice.feedback.size() + notice.item.size() + notice.state.size() +
                        notice.serial.size() + notice.model.size();
    // Compared before subtracting, as `left_` is unsigned and would wrap. A notice that doesn't
    // fit is skipped alone: with 100 left, one of 150 is dropped, and a later one of 40 still goes
    // in and leaves 60.
    if (size > left_) return;
    left_ -= size;
    list.push_back(std::move(notice));
  }

  std::vector<SystemNoticeInfo> list;

 private:
  size_t left_ = 64 << 10;  // bytes; the maker's have a few thousand
};

// In the order of the server's drives, which is not that of the disks here.
void AddDriveNotices(IVM& versions, ServerNotices& notices) {
  // The five lists run in parallel, and `items` sets the length. If another one is shorter, `at`
  // throws std::out_of_range, which leaves the exchange and goes up to the boundary around the
  // scan's routine.
  std::vector<Texts> items, states, feedbacks;
  std::vector<std::vector<int>> levels;
  std::vector<std::vector<bool>> alarms;
  versions.GetSSDSystemNoticeItemList(items);
  versions.GetSSDSystemNoticeStateList(states);
  versions.GetSSDSystemNoticeFeedbackList(feedbacks);
  versions.GetSSDSystemNoticeLevelList(levels);
  versions.GetSSDSystemNoticeNotiBalloonAlaramList(alarms);
  // The index is cast to unsigned char below, which holds 0 to 255; drive 256 would get the names
  // of drive 0.
  constexpr size_t kMostDrives = 256;
  for (size_t drive = 0; drive < std::min(items.size(), kMostDrives); ++drive) {
    for (size_t n = 0; n < items[drive].size(); ++n) {
      SystemNoticeInfo notice = Notice(items[drive][n], states.at(drive).at(n),
                                       feedbacks.at(drive).at(n), levels.at(drive).at(n));
      notice.serial = versions.GetSSDInfoSerialNo(static_cast<unsigned char>(drive));
      notice.model = versions.GetSSDInfoModelName(static_cast<unsigned char>(drive));
      notice.notificationAlarm = alarms.at(drive).at(n);
      notice.isSSDCompatiNotice = true;
      notices.Add(std::move(notice));
    }
  }
}

void AddComputerNotices(IVM& versions, ServerNotices& notices) {
  Texts items, states, feedbacks;
  std::vector<int> levels;
  std::vector<bool> alarms;
  versions.GetSystemNoticeItemList(items);
  versions.GetSystemNoticeStateList(states);
  versions.GetSystemNoticeFeedbackList(feedbacks);
  versions.GetSystemNoticeLevel(levels);
  versions.GetSystemNoticeBalloonAlarm(alarms);
  for (size_t n = 0; n < items.size(); ++n) {
    SystemNoticeInfo notice = Notice(items[n], states.at(n), feedbacks.at(n), levels.at(n));
    // Set instead of a serial number and a model, as the notice belongs to no single drive.
    notice.common = true;
    notice.notificationAlarm = alarms.at(n);
    notices.Add(std::move(notice));
  }
}

std::string DriverOf(IVM& versions, const std::string& serialNumber) {
  return versions.GetDriverInfoFromT2(serialNumber);
}

}  // namespace

// The drives come before the computer, so their notices have first claim on the shared size limit.
// If either step throws, the list in the state stays as it was.
void FeatList::TakeServerNotices(IVM& versions) {
  ServerNotices notices;
  AddDriveNotices(versions, notices);
  AddComputerNotices(versions, notices);
  std::lock_guard lock(state_.listsMutex);
  // The swap replaces the whole list, including what AddDriveNotice put there earlier, so such
  // notices have to be raised again after each exchange. The old list is freed without the lock,
  // because `lock` is destroyed before `notices`.
  state_.sysNotices.swap(notices.list);
}

void FeatList::AddNVMeDriverSysNotice(const unsigned& disk) {
  AddDriveNotice(disk, "DRIVER", "SC_NOTICE_NVME_DRIVER", DriverOf);
}

void FeatList::AddNVMeDriverSysNoticeInboxOnly(const unsigned& disk) {
  AddDriveNotice(disk, "DRIVER", "SC_NOTICE_NVME_DRIVER_INBOX_ONLY", DriverOf);
}

void FeatList::AddOSUnsupportHMBSysNotice(const unsigned& disk) {
  AddDriveNotice(disk, "OS Version", "SC_NOTICE_OS_UNSUPPORT_HMB",
                 [](IVM& versions, const std::string&) { return versions.GetOSVersionFromT2(); });
}

// `disk` is the number on this computer, not a position in the server's list. `state` is a plain
// function pointer, so a lambda passed here can't capture anything.
void FeatList::AddDriveNotice(unsigned disk, const char* item, const char* feedback,
                              std::string (*state)(IVM&, const std::string& serialNumber)) {
  FEATMODULES* modules = state_.featModules.get();
  if (modules == nullptr) {
    TP_LOG(L"UIMGR", Failure, L"Failed to get dim object");
    return;
  }
  const Owned<IDIComm> drive(modules->GetDIM()->GetNewDiskInfo_Common(disk));
  if (!drive) {
    TP_LOG(L"UIMGR", Failure, L"Failed to get disk object [" << disk << L"]");
    return;
  }
  const std::shared_ptr<IVM> versions = state_.verMgr.get();
  // Without a version manager the notice still goes out, with an empty state.
  const std::string known = versions ? state(*versions, drive->GetSerialNo()) : "";
  SystemNoticeInfo notice = Notice(item, known, feedback, 1);
  notice.serial = drive->GetSerialNo();
  notice.model = drive->GetModelName();
  {
    // The lock has to end before DispatchSysNotice, which takes the same mutex; a std::mutex can't
    // be locked twice by one thread.
    std::lock_guard lock(state_.listsMutex);
    state_.sysNotices.push_back(std::move(notice));
  }
  // Sends the whole list again: three notices added one after another mean three messages.
  DispatchSysNotice();
}

void FeatList::DispatchSysNotice() {
  std::vector<SystemNoticeInfo> notices;
  {
    std::lock_guard lock(state_.listsMutex);
    // Copied, so that the message is built and the callback runs without the lock. A callback that
    // came back to these lists would otherwise block.
    notices = state_.sysNotices;
  }
  const std::string message = UIMNotiMsgSysNotice(std::move(notices)).ToStr();
  // An empty list is sent as well. The text belongs to `message`, which lives until this method
  // returns.
  if (const auto notify = state_.notifyViewCb) notify(kSystemNotices, message.c_str());
}
