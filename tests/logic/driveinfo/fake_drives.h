// Drives that answer as the test says, in a list that may change.

#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/ZOR/DeviceObjects/device_info.h"
#include "Dev/ZOR/ZORCommon/manager.h"
#include "tests/support/played_storage.h"

// What a test decides about one drive. It is copied into the index and into the objects made from
// it, and its functions with it: a function that counts its calls has to capture the counter by
// reference, or each copy counts for itself.
struct FakeDrive : DriveIdentity {
  explicit FakeDrive(DeviceInterface::eIntfType type = DeviceInterface::NVME,
                     const std::string& model = "Example") {
    this->type = type;
    modelNumber = model;
    firmwareRevision = std::string("1");
  }

  int Execute() { return execute(); }
  const char* BridgeVersion() { return bridgeVersion; }

  DeviceInterface::eIntfType type;
  unsigned disk = 255;
  const char* bridgeVersion = "";
  std::function<int()> execute = [] { return DEV_OK; };
  std::function<bool()> isHealthWhole = [] { return true; };  // the checksum, after each reading
  // The pointer is handed on as it is, so the function has to convert its object to the requested
  // interface before it becomes a void*. Entries for the device information and the health are not
  // used, as CreateObj makes these itself.
  std::map<std::string, std::function<void*()>> others;       // objects by their interface
};

// One column of what a drive says of its health.
class FakeHealth : public ISILDevSMARTInfo {
 public:
  explicit FakeHealth(const FakeDrive& drive) : drive_(drive) {}
  void Release() override { delete this; }
  int Execute() override {
    // Asked anew at each reading and kept until the next, so a test can let the first reading be
    // damaged and the second whole. Before any reading the data don't count as whole.
    isWhole_ = drive_.isHealthWhole();
    return DEV_OK;
  }
  const char* GetSmartDataBuf() override { return nullptr; }
  int GetPOC() override { return 7; }
  unsigned long long GetTBW() override { return 1; }
  int GetTBWStatus() override { return GOOD; }
  int GetHealthStatus() override { return GOOD; }
  unsigned short GetTemperatureCelsius() override { return 40; }
  int GetSmartTypeCount() override { return 2; }
  size_t GetSmartCount() override { return 3; }
  const char* GetHeader(char column) override { return column == 0 ? "Name" : nullptr; }
  void GetSmartStr(char row, char column, char* text, unsigned char size) override {
    // Row 2 of column 0 reads "2/0", which shows in a test whether the two have been exchanged. A
    // longer text is cut to the given size.
    snprintf(text, size, "%d/%d", row, column);
  }
  bool IsCheckSumValidate() override { return isWhole_; }
  bool IsSmartOfflineDataColEnabled() override { return false; }
  bool IsTempAbnormal() override { return false; }
  bool IsHealthFair() override { return false; }
  bool IsHealthCritical() override { return false; }
  bool IsReadOnlyMode() override { return false; }

 private:
  FakeDrive drive_;
  bool isWhole_ = false;
};

class FakeIndex : public ISILDevIndex {
 public:
  explicit FakeIndex(FakeDrive drive) : drive(std::move(drive)) {}
  eIntfType IntfType() const override { return drive.type; }
  // The same for all drives; they differ by disk number, type and identity.
  const char* DevPath() const override { return "entry_id:0"; }
  const char* Detail() const override { return nullptr; }
  uint32_t PhyDrvNo() const override { return drive.disk; }

  const FakeDrive drive;
};

// Storage manager and list in one. Former drives are kept to the end, as the service keeps them.
class FakeStorage : public PlayedStorageManager, public ISILDevIndexList {
 public:
  void Put(const std::vector<FakeDrive>& drives) {
    List list;
    for (const FakeDrive& drive : drives) list.push_back(std::make_shared<FakeIndex>(drive));
    const std::lock_guard lock(mutex_);
    // GetDevIndex gives out bare pointers that others may still hold. The old list is therefore
    // moved away and not destroyed.
    former_.push_back(std::exchange(drives_, std::move(list)));
  }
  std::string SerialOf(unsigned drive) const {
    const std::lock_guard lock(mutex_);
    // The text is copied into the result while the lock is still held.
    return drive < drives_.size() ? drives_[drive]->drive.serialNumber.data() : "";
  }

  unsigned GetCount() const override {
    const std::lock_guard lock(mutex_);
    return static_cast<unsigned>(drives_.size());
  }
  eZOR_Err GetDevIndex(const ISILDevIndex** index, unsigned position) const override {
    const std::lock_guard lock(mutex_);
    // Checked under the same lock as the access below, since the list can become shorter after
    // GetCount.
    if (position >= drives_.size()) return ZOR_OUT_OF_RANGE;
    *index = drives_[position].get();
    return ZOR_OK;
  }

  eZOR_Err CreateObj(void** object, const ISILDevIndex* index, const char* id) const override {
    // Needs no lock: an index doesn't change and lives as long as the storage. It has to come from
    // this storage, as the cast isn't checked.
    const FakeDrive& drive = static_cast<const FakeIndex&>(*index).drive;
    // Compares the text; two equal names may have different addresses.
    if (id == std::string(kInterfaceDevInfo)) {
      *object = static_cast<ISILDevInfo*>(new DeviceInfo<FakeDrive>(drive));
    } else if (id == std::string(kInterfaceDevSmartInfo)) {
      *object = static_cast<ISILDevSMARTInfo*>(new FakeHealth(drive));
    } else if (drive.others.count(id) != 0) {
      *object = drive.others.at(id)();
    } else {
      return ZOR_FAILED;
    }
    return ZOR_OK;
  }

  // Not created with new, so there is nothing to delete here, unlike in FakeHealth.
  void Release() override {}

 private:
  using List = std::vector<std::shared_ptr<FakeIndex>>;

  mutable std::mutex mutex_;
  List drives_;
  std::vector<List> former_;
};

// A manager over such drives, without a platform layer or a system information manager.
class FakeDrives {
 public:
  explicit FakeDrives(const std::vector<FakeDrive>& drives) {
    storage.Put(drives);
    // One object serves as list and as manager. No records are read yet; a test that wants them
    // calls an update first.
    manager_->SetZOR(&storage, &storage);
  }
  IDIM* operator->() const { return manager_.get(); }
  IDIM& operator*() const { return *manager_; }
  Owned<IDIComm> Common(unsigned drive) const {
    return Owned<IDIComm>(manager_->GetNewDiskInfo_Common(drive));
  }

  // Declared before the manager, so that it is destroyed after it.
  FakeStorage storage;

 private:
  Owned<IDIM> manager_ = HandedOut<IDIM>(GetNewDIM);
};
