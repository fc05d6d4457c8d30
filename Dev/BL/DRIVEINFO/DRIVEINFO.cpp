// The export of the disk information library; what the manager hands out and takes in.

#include "Dev/BL/DRIVEINFO/disk_info_manager.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/logger.h"

// Gives 1 and a new manager in `manager`, or 2 when a standard exception came up; the try block
// around the whole function covers both the allocation and the construction. On 2 the caller's
// pointer is left as it was, because the assignment comes last. The caller gives the object up
// through Release(), which deletes it.
extern "C" EXPORTED int GetNewDIM(IDIM** manager) try {
  *manager = new DiskInfoManager;
  return 1;
} catch (const std::exception& e) {
  TP_LOG(kModule, Caught, L"std::exception[" << e.what() << L"]");
  return 2;
}

// ---- The device index list ----

unsigned DiskInfoManager::_CountDrives() const {
  // A missing list counts as 0 drives, so callers need no null check of their own.
  return drives_ != nullptr ? drives_->GetCount() : 0;
}

// A missing list and an empty one both give 0; only the log tells them apart.
unsigned DiskInfoManager::GetDiskCount() const {
  const unsigned count = _CountDrives();
  if (drives_ == nullptr) {
    TP_LOG(kModule, Info, L"No Dev List");
  } else if (count == 0) {
    TP_LOG(kModule, Info, L"Zero disks detected");
  }
  return count;
}

// The silent lookup, for callers to whom a missing drive is an answer and not an error. The list
// is asked only if there is one, and a pointer it may have set is dropped unless it also reports
// ZOR_OK.
const ISILDevIndex* DiskInfoManager::_Listed(unsigned drive) const {
  const ISILDevIndex* device = nullptr;
  const bool found = drives_ != nullptr && drives_->GetDevIndex(&device, drive) == ZOR_OK;
  return found ? device : nullptr;
}

// The caller passes its own name, since __func__ in here would put this helper into the log.
const ISILDevIndex* DiskInfoManager::_FindDevice(unsigned drive, const char* function) const {
  const ISILDevIndex* device = _Listed(drive);
  if (device == nullptr) {
    TP_LOG_AS(function, kModule, Failure, L"Failed to get devIndex, idx: " << drive);
  }
  return device;
}

namespace {

// A text of a drive's device index, which belongs to the list.
const char* TextOf(const ISILDevIndexList* drives, unsigned drive, const char* function,
                   const char* (ISILDevIndex::*text)() const) {
  const ISILDevIndex* device = nullptr;
  // Without a list the error is ZOR_FAILED, so that the log line below has a code to show in this
  // case too.
  const int error = drives ? drives->GetDevIndex(&device, drive) : ZOR_FAILED;
  if (error != ZOR_OK || device == nullptr) {
    TP_LOG_AS(function, kModule, Failure,
              function << L" Failed for disk[" << drive << L"] with error code [" << error << L"]");
    return "";
  }
  // The member pointer selects the text, which lets GetDevPath and GetDetail share the lookup and
  // the logging.
  const char* found = (device->*text)();
  // A null text becomes an empty one, so the result can be used as a C string without a check.
  return found != nullptr ? found : "";
}

}  // namespace

// Unlike the GetNew... records, the text isn't the caller's to free.
const char* DiskInfoManager::GetDevPath(unsigned drive) const {
  return TextOf(drives_, drive, __func__, &ISILDevIndex::DevPath);
}
const char* DiskInfoManager::GetDetail(unsigned drive) const {
  return TextOf(drives_, drive, __func__, &ISILDevIndex::Detail);
}

// ---- Copies ----

namespace {

// NewCopy appends the number and the closing bracket: drive 3 gives "No Disk Info detected for
// disk[3]".
constexpr wchar_t kNoRecord[] = L"No Disk Info detected for disk[";

// Belongs to the caller. Null when there is none; that is logged for `function`, but for a drive
// that is away: it has no `device`.
template <class Record>
Record* NewCopy(std::optional<Record> found, uint64_t drive, const ISILDevIndex* device,
                const char* function, const wchar_t* missing = kNoRecord) {
  // The optional holds a value of its own, so it can be moved from, and later changes in the store
  // don't reach the caller's record.
  if (found) return new Record(std::move(*found));
  if (device != nullptr) TP_LOG_AS(function, kModule, Failure, missing << drive << L"]");
  return nullptr;
}

}  // namespace

// The list is asked even when there is a record, because all arguments are evaluated before
// NewCopy runs.
IDIComm* DiskInfoManager::GetNewDiskInfo_Common(uint64_t drive) const {
  return NewCopy(common_.Find(drive), drive, _Listed(drive), __func__,
                 L"No Common Disk Info detected for disk[");
}
IDINVMe* DiskInfoManager::GetNewDiskInfo_ExtNVMe(unsigned drive) const {
  return NewCopy(nvme_.Find(drive), drive, _Listed(drive), __func__,
                 L"No NVMe Disk Info detected for disk[");
}
IDISata* DiskInfoManager::GetNewDiskInfo_ExtSata(unsigned drive) const {
  return NewCopy(sata_.Find(drive), drive, _Listed(drive), __func__,
                 L"No SATA Disk Info detected for disk[");
}
IDIUsb* DiskInfoManager::GetNewDiskInfo_ExtUSB(unsigned drive) const {
  return NewCopy(usb_.Find(drive), drive, _Listed(drive), __func__);
}
IDIMM_UFD_SDC* DiskInfoManager::GetNewDiskInfo_ExtSDC_UFD(unsigned drive) const {
  return NewCopy(cards_.Find(drive), drive, _Listed(drive), __func__);
}
ISICommon* DiskInfoManager::GetNewSmartInfo_Common(unsigned drive) const {
  // The store's key has 8 bits, so the index is cut to fit: 258 looks under 2. The list is still
  // asked for the full number.
  return NewCopy(smart_.Find(static_cast<uint8_t>(drive)), drive, _Listed(drive), __func__);
}

eDIM_IntfType DiskInfoManager::GetIntfTypeOfDev(unsigned drive) const {
  const std::optional<eDIM_IntfType> type = interfaceTypes_.Find(drive);
  if (type) return *type;
  // Only a listed drive without a type is worth a log line; for one that is away DIM_UNKNOWN is
  // returned silently.
  if (_Listed(drive) != nullptr) {
    TP_LOG(kModule, Failure,
           L"Unknown Interface Type - cannot return interface type for disk[" << drive << L"]");
  }
  return DIM_UNKNOWN;
}

// ---- What others found out ----

void DiskInfoManager::SetIsOrvendaSSD(unsigned drive, bool is) {
  // Changes the stored record in place. If the drive has no common record, nothing happens and the
  // value isn't kept for a later one. Copies handed out before stay as they are.
  _ChangeCommon(drive, [&](DiskInfoCommon& record) { record.isOrvendaSsd = is; });
}
void DiskInfoManager::SetIsOrvendaUFD(unsigned drive, bool is) {
  _ChangeCommon(drive, [&](DiskInfoCommon& record) { record.isOrvendaFlash = is; });
}
void DiskInfoManager::SetIsOrvendaSDC(unsigned drive, bool is) {
  _ChangeCommon(drive, [&](DiskInfoCommon& record) { record.isOrvendaCard = is; });
}
void DiskInfoManager::SetIsOrvendaSDXCNVMe(unsigned drive, bool is) {
  _ChangeCommon(drive, [&](DiskInfoCommon& record) { record.isOrvendaExpressCard = is; });
}
void DiskInfoManager::SetIsOrvendaSSDWithEnclosure(unsigned drive, bool is) {
  _ChangeCommon(drive, [&](DiskInfoCommon& record) { record.isOrvendaEnclosed = is; });
}
void DiskInfoManager::SetAuthMode(unsigned drive, eDIM_AuthMode mode) {
  _ChangeCommon(drive, [&](DiskInfoCommon& record) { record.authMode = mode; });
}
void DiskInfoManager::SetTempCriteria(unsigned drive, unsigned warning, unsigned critical) {
  _ChangeCommon(drive, [&](DiskInfoCommon& record) { record.tempCriteria = {warning, critical}; });
}
void DiskInfoManager::SetVardenSupported(unsigned drive, bool supported, const wchar_t* notice) {
  // A null `notice` changes the flag alone and leaves the stored text.
  _ChangeCommon(drive,
                [&](DiskInfoCommon& record) { record.SetVardenSupported(supported, notice); });
}
void DiskInfoManager::SetBenchProfile(unsigned drive, int seqReadChunk, int seqReadQueue,
                                      int seqReadThreads, int seqWriteChunk, int seqWriteQueue,
                                      int seqWriteThreads, int randomReadChunk, int randomReadQueue,
                                      int randomReadThreads, int randomWriteChunk,
                                      int randomWriteQueue, int randomWriteThreads, int runs,
                                      int sandboxSize) {
  _ChangeCommon(drive, [&](DiskInfoCommon& record) {
    // The values are matched by position, and all of them are int, so a swapped pair would compile
    // unnoticed. Keep this order equal to that of the members of benchProfile.
    record.benchProfile = {seqReadChunk,
                           seqReadQueue,
                           seqReadThreads,
                           seqWriteChunk,
                           seqWriteQueue,
                           seqWriteThreads,
                           randomReadChunk,
                           randomReadQueue,
                           randomReadThreads,
                           randomWriteChunk,
                           randomWriteQueue,
                           randomWriteThreads,
                           runs,
                           sandboxSize};
  });
}

// Appends, so the order of the calls is the order of the list. A drive given twice is in it twice,
// and the number isn't checked against the device list. Call ResetArrangedDiskIndexVec before
// building a new order.
void DiskInfoManager::SetArrangedDiskIndex(unsigned drive) {
  const std::lock_guard lock(arrangedMutex_);
  arranged_.push_back(drive);
}
void DiskInfoManager::ResetArrangedDiskIndexVec() {
  const std::lock_guard lock(arrangedMutex_);
  arranged_.clear();
}
std::vector<unsigned> DiskInfoManager::GetArrangedDiskIndex() const {
  const std::lock_guard lock(arrangedMutex_);
  // The copy is made before the lock is released, so a caller gets a whole list even if another
  // thread is changing it.
  return arranged_;
}
