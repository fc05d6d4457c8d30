// The driver of the maker's Thunderbolt portable drive. It sits beside the system's NVMe driver on
// the drive's controller and passes one security command at a time through a register window in the
// controller's PCI configuration space, with a DMA buffer of its own.

#pragma once

#include "Driver/kernel.h"
#include "Driver/tbportdriver/BrelSnti.h"

class com_orvenda_driverX_Talveron : public IOService {
 public:
  bool willTerminate(IOService* provider, std::uint32_t options) override;
  bool start(IOService* provider) override;
  void stop(IOService* provider) override;
  IOReturn newUserClient(task* owner, void* token, std::uint32_t type,
                         IOUserClient** client) override;
  IOReturn setPowerState(unsigned long state, IOService* device) override;

  // Runs one request; whoever calls has taken the busy flag. Data moves between `callerBuffer` and
  // the drive. A refusal by driver or drive is a success that stands in the request's status.
  IOReturn doIOCTL(_SCSI_COMMAND* request, void* callerBuffer, unsigned int);

  volatile std::uint8_t* BrelBusy() { return &busy_; }  // the top bit is the busy flag
  bool isBrelRemoved() const { return removed_; }

  bool hotReset(IOPCIDevice* port);  // takes the port's link down; the drive comes back by itself
  bool reEnumeration() { return hotReset(hotPluggablePort_); }

 private:
  bool initialize(IOService* provider);
  bool PrepareDma(IOService* provider);
  IOPCIDevice* findHotPluggablePort();

  IOReturn Run(BrelSnti& translation, _SCSI_COMMAND* request, void* callerBuffer);
  bool submitCmd();
  bool completeCmd();
  bool StillWorking();

  // False: without power, or the controller has gone.
  bool Reachable();
  bool writeVSR32(unsigned long long offset, unsigned int value);
  bool readVSR32(unsigned long long offset, unsigned int* value);

  std::atomic<bool> powered_{false};
  Owned<IOBufferMemoryDescriptor> dmaBuffer_;
  std::uint64_t dmaAddress_ = 0;
  IOPCIDevice* pciDevice_ = nullptr;
  IOPCIDevice* hotPluggablePort_ = nullptr;
  Owned<IOMemoryMap> registerMap_;
  volatile void* registers_ = nullptr;
  void* dmaBytes_ = nullptr;
  std::atomic<bool> removed_{false};
  volatile std::uint8_t busy_ = 0;
  std::atomic<std::uint16_t> nextIdentifier_{0};
  _BrelCommand command_{};
  Owned<IODMACommand> dmaCommand_;
  bool overdue_ = false;  // the last command never completed
};
