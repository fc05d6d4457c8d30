// The system's driver for SCSI disks: one holder per nub, and tasks for the drive below it.

#include <algorithm>
#include <cstring>

#include "mac/drives/drive.h"
#include "mac/kernel/inside.h"

namespace mac::kernel {
namespace {

struct Task : OSObject {
  drives::ScsiTask scsi;
  std::uint64_t count = 0;
  Owned<IOMemoryDescriptor> buffer;
};

Task* TaskOf(OSObject* object) { return OSDynamicCast<Task>(object); }

}  // namespace

bool IOSCSIPeripheralDeviceType00::start(IOService* provider) {
  auto* nub = OSDynamicCast<IOSCSIPeripheralDeviceNub>(provider);
  IOService* nobody = nullptr;
  return nub && Inside::Holder(nub).compare_exchange_strong(nobody, this);
}
void IOSCSIPeripheralDeviceType00::stop(IOService* provider) {
  auto* nub = OSDynamicCast<IOSCSIPeripheralDeviceNub>(provider);
  IOService* self = this;
  if (nub) Inside::Holder(nub).compare_exchange_strong(self, nullptr);
}

OSObject* IOSCSIPeripheralDeviceType00::GetSCSITask() { return new Task; }
void IOSCSIPeripheralDeviceType00::ReleaseSCSITask(OSObject* task) {
  if (task) task->release();
}

bool IOSCSIPeripheralDeviceType00::ResetForNewTask(OSObject* object) {
  Task* task = TaskOf(object);
  if (!task) return false;
  task->scsi = {};
  task->count = 0;
  task->buffer.reset();
  return true;
}

bool IOSCSIPeripheralDeviceType00::SetCommandDescriptorBlock(OSObject* object,
                                                             const std::uint8_t* cdb,
                                                             std::uint8_t length) {
  Task* task = TaskOf(object);
  if (!task || (length != 6 && length != 10 && length != 12 && length != 16)) return false;
  task->scsi.cdb.assign(cdb, cdb + length);
  return true;
}

bool IOSCSIPeripheralDeviceType00::SetTimeoutDuration(OSObject* object,
                                                      std::uint32_t milliseconds) {
  Task* task = TaskOf(object);
  if (task) task->scsi.milliseconds = milliseconds;
  return task;
}

bool IOSCSIPeripheralDeviceType00::SetDataTransferDirection(OSObject* object,
                                                            std::uint8_t direction) {
  Task* task = TaskOf(object);
  if (!task || direction > 2) return false;
  task->scsi.direction = direction;
  return true;
}

bool IOSCSIPeripheralDeviceType00::SetRequestedDataTransferCount(OSObject* object,
                                                                 std::uint64_t bytes) {
  Task* task = TaskOf(object);
  if (task) task->count = bytes;
  return task;
}

bool IOSCSIPeripheralDeviceType00::SetDataBuffer(OSObject* object, IOMemoryDescriptor* buffer) {
  Task* task = TaskOf(object);
  if (!task || !buffer) return false;
  buffer->retain();
  task->buffer.reset(buffer);
  return true;
}

SCSIServiceResponse IOSCSIPeripheralDeviceType00::SendCommand(OSObject* object,
                                                              std::uint32_t milliseconds) {
  Task* task = TaskOf(object);
  IOService* nub = getProvider();
  if (!task || !nub) return kSCSIServiceResponse_FAILED;
  task->scsi.milliseconds = milliseconds;
  if (task->buffer) {
    task->scsi.data = static_cast<std::uint8_t*>(Inside::Address(task->buffer.get()));
    task->scsi.length = std::min(task->count, task->buffer->getLength());
  }
  return drives::Scsi(Inside::Drive(nub), task->scsi) ? kSCSIServiceResponse_TASK_COMPLETE
                                                      : kSCSIServiceResponse_FAILED;
}

std::uint8_t IOSCSIPeripheralDeviceType00::GetTaskStatus(OSObject* object) {
  Task* task = TaskOf(object);
  return task ? task->scsi.status : 0;
}

bool IOSCSIPeripheralDeviceType00::GetAutoSenseData(OSObject* object, void* sense,
                                                    std::uint8_t length) {
  Task* task = TaskOf(object);
  if (!task || task->scsi.sense.empty()) return false;
  const auto& bytes = task->scsi.sense;
  std::memcpy(sense, bytes.data(), std::min<std::size_t>(length, bytes.size()));
  return true;
}

}  // namespace mac::kernel
