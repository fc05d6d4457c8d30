// The driver of the maker's USB portable drives. It takes the place of the system's driver for SCSI
// disks, on which it is built, and adds a way for single SCSI commands from user space.
//
// Requests run side by side, each on its caller's thread with a task and a buffer of its own.

#pragma once

#include "Driver/kernel.h"
#include "Driver/request.h"

// Stops a client of `provider` and takes it off. False: it would not end.
bool StopClient(IOService* client, IOService* provider);

class com_orvenda_driver_Talveron : public IOSCSIPeripheralDeviceType00 {
 public:
  IOService* probe(IOService* provider, std::int32_t* score) override;
  bool start(IOService* provider) override;
  void stop(IOService* provider) override;
  IOReturn newUserClient(task* owner, void* token, std::uint32_t type,
                         IOUserClient** client) override;
  IOReturn setPowerState(unsigned long state, IOService* device) override;

  // Runs one request; `kernelBuffer` has the request's length and carries the data. Status and
  // sense are written into the request when the drive has answered, whatever the answer is.
  IOReturn SendScsiCommand(_SCSI_COMMAND* request, void* kernelBuffer);

 private:
  IOReturn InitRequest(OSObject** task, _SCSI_COMMAND* request);
  IOReturn SetMemoryDescriptor(OSObject** task, IOMemoryDescriptor** descriptor,
                               unsigned char* kernelBuffer, unsigned long long length,
                               _eDirection direction);
  IOReturn RunTask(OSObject* task, _SCSI_COMMAND* request, void* kernelBuffer);
  void StoreAnswer(OSObject* task, _SCSI_COMMAND* request);

  bool TryToStopPeripheralClient(IOService* provider);
  OSObject* GetParentProperty(const char* name);  // of the nearest ancestor that has it; borrowed

  std::atomic<std::uint32_t> powerState_{0};
};
