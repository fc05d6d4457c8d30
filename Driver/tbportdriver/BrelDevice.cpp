#include "Driver/tbportdriver/BrelDevice.h"

#include <cstring>

#include "Dev/Foun/ProductData/maker.h"
#include "Driver/admission.h"

MAC_KERNEL_CLASS(com_orvenda_driverX_Talveron)

namespace {

// The register window in the controller's configuration space.
enum Window : unsigned {
  kCommandRegister = 0xC20,  // written last, which starts the command; 0 once it has completed
  kSecurityRegister = 0xC24,
  kLengthRegister = 0xC28,
  kLowAddressRegister = 0xC2C,
  kHighAddressRegister = 0xC30,
  kCompletionRegister = 0xC34,
};
constexpr int kCompletionPolls = 10000;  // 1 ms apart

// A register in the controller's memory, and what is read when that has left.
constexpr std::size_t kVersion = 0x08;
constexpr std::uint32_t kGone = 0xFFFFFFFF;

// The PCI Express capability, and places in it.
constexpr std::uint32_t kPciExpress = 0x10;
constexpr std::uint64_t kCapabilities = 0x02, kLinkCapabilities = 0x0C, kLinkControl = 0x10,
                        kLinkStatus = 0x12, kSlotCapabilities = 0x14, kSlotControl = 0x18,
                        kSlotStatus = 0x1A;

IOPMPowerState gPowerStates[] = {{1, 0, 0, 0}, {1, kIOPMPowerOn, 0, kIOPMPowerOn}};

// The first 20 bytes of a command as the registers take them, in the order of the window.
std::uint32_t Dword(const _BrelCommand& command, unsigned place) {
  std::uint32_t value;
  std::memcpy(&value, reinterpret_cast<const std::uint8_t*>(&command) + (place - kCommandRegister),
              sizeof value);
  return value;
}

// A port that lets drives come and go: downstream in a switch, reports its link, hot-plug with
// surprise removal, and its interrupt is on.
bool IsHotPluggable(IOPCIDevice* device) {
  std::uint64_t at = 0;
  if (!device->extendedFindPCICapability(kPciExpress, &at)) return false;
  return device->configRead8(0x0E) == 1 &&
         (device->configRead16(at + kCapabilities) >> 4 & 0xF) == 6 &&
         (device->configRead32(at + kLinkCapabilities) & 1u << 20) &&
         (device->configRead32(at + kSlotCapabilities) & 0x60) == 0x60 &&
         (device->configRead16(at + kSlotControl) & 0x20);
}

}  // namespace

bool com_orvenda_driverX_Talveron::start(IOService* provider) {
  if (!IOService::start(provider) || !initialize(provider)) return false;
  PMinit();
  provider->joinPMtree(this);
  registerPowerDriver(this, gPowerStates, 2);
  registerService();
  return true;
}

bool com_orvenda_driverX_Talveron::initialize(IOService* provider) {
  powered_ = true;
  pciDevice_ = OSDynamicCast<IOPCIDevice>(provider);
  if (!pciDevice_) return false;
  pciDevice_->setMemoryEnable(true);
  hotPluggablePort_ = findHotPluggablePort();
  if (!hotPluggablePort_ || pciDevice_->getDeviceMemoryCount() == 0) return false;
  if (!PrepareDma(provider)) return false;

  registerMap_.reset(pciDevice_->mapDeviceMemoryWithIndex(0));
  if (!registerMap_) return false;
  registers_ = reinterpret_cast<volatile void*>(registerMap_->getVirtualAddress());
  removed_ = false;
  nextIdentifier_ = 1;
  command_ = {};
  return true;
}

// One buffer below 4 GB, in one piece, that the controller can reach.
bool com_orvenda_driverX_Talveron::PrepareDma(IOService* provider) {
  dmaBuffer_.reset(IOBufferMemoryDescriptor::inTaskWithPhysicalMask(
      kernel_task, kIODirectionInOut | kIOMemoryPhysicallyContiguous, kLongestThunderboltRequest,
      0xFFFFF000));
  if (!dmaBuffer_) return false;

  Owned<IOMapper> mapper(IOMapper::copyMapperForDeviceWithIndex(provider, 0));
  dmaCommand_.reset(IODMACommand::withSpecification(IODMACommand::OutputHost32, 32, 0,
                                                    IODMACommand::kMapped, 0, 4096, mapper.get()));
  if (!dmaCommand_) {
    IOLog("IODMACommand::withSpecification failed\n");
    dmaBuffer_.reset();
    return false;
  }
  if (IOReturn code = dmaCommand_->setMemoryDescriptor(dmaBuffer_.get())) {
    IOLog("setMemoryDescriptor failed 0x%x\n", code);
    dmaBuffer_.reset();
    return false;
  }
  std::uint64_t offset = 0;
  std::uint32_t count = 1;
  IODMACommand::Segment32 segment{};
  if (IOReturn code = dmaCommand_->gen32IOVMSegments(&offset, &segment, &count)) {
    IOLog("gen32IOVMSegments failed: 0x%x\n", code);
    dmaBuffer_.reset();
    dmaCommand_->clearMemoryDescriptor();
    return false;
  }
  dmaAddress_ = segment.fIOVMAddr;
  dmaBytes_ = dmaBuffer_->getBytesNoCopy();
  std::memset(dmaBytes_, 0, kLongestThunderboltRequest);
  return true;
}

IOPCIDevice* com_orvenda_driverX_Talveron::findHotPluggablePort() {
  IOService* ancestor = getProvider();
  while (ancestor && (ancestor = ancestor->getProvider())) {
    auto* device = OSDynamicCast<IOPCIDevice>(ancestor);
    if (device && IsHotPluggable(device)) return device;
  }
  return nullptr;
}

bool com_orvenda_driverX_Talveron::willTerminate(IOService* provider, std::uint32_t options) {
  removed_ = true;
  return IOService::willTerminate(provider, options);
}

// A request that still runs has the buffer, and ends soon: the controller has gone, or it times
// out. The flag stays taken, so no other comes after it.
void com_orvenda_driverX_Talveron::stop(IOService* provider) {
  while (OSTestAndSet(0, &busy_)) IOSleep(1);
  dmaBuffer_.reset();
  dmaBytes_ = nullptr;
  if (registerMap_) registerMap_->unmap();
  registerMap_.reset();
  if (dmaCommand_) {
    if (IOReturn code = dmaCommand_->clearMemoryDescriptor(false)) {
      IOLog("clearMemoryDescriptor failed: 0x%x\n", code);
    }
    dmaCommand_.reset();
  }
  PMstop();
  IOService::stop(provider);
}

IOReturn com_orvenda_driverX_Talveron::setPowerState(unsigned long state, IOService*) {
  if (state == 1) nextIdentifier_ = 1;
  if (state <= 1) powered_ = state == 1;
  return kIOReturnSuccess;
}

IOReturn com_orvenda_driverX_Talveron::newUserClient(task* owner, void* token, std::uint32_t type,
                                                     IOUserClient** client) {
  return Admit(this, {product::kServiceIdentifier}, "com_orvenda_driverX_TalveronUserClient", owner,
               token, type, client);
}

IOReturn com_orvenda_driverX_Talveron::doIOCTL(_SCSI_COMMAND* request, void* callerBuffer,
                                               unsigned int) {
  BrelSnti translation(request, &command_, dmaAddress_);
  if (removed_) return kIOReturnNoDevice;
  if (!translation.translateCmd()) return kIOReturnSuccess;
  IOReturn code = Run(translation, request, callerBuffer);
  if (removed_) return kIOReturnNoDevice;
  return powered_ ? code : kIOReturnNoPower;
}

// Passwords travel through the buffer: it is empty before each command and after it. Only a
// controller that has not finished keeps what it may still be working on.
IOReturn com_orvenda_driverX_Talveron::Run(BrelSnti& translation, _SCSI_COMMAND* request,
                                           void* callerBuffer) {
  if (translation.isReEnumeration()) {
    if (!reEnumeration()) return kIOReturnError;
    translation.translateCpl();
    return kIOReturnSuccess;
  }
  if (overdue_ && StillWorking()) return kIOReturnTimeout;

  std::memset(dmaBytes_, 0, kLongestThunderboltRequest);
  if (request->direction == kDataToDevice) std::memcpy(dmaBytes_, callerBuffer, request->length);
  if (!submitCmd() || !completeCmd()) {
    if (!overdue_) std::memset(dmaBytes_, 0, kLongestThunderboltRequest);
    return kIOReturnTimeout;
  }
  if (translation.translateCpl() && request->direction == kDataFromDevice) {
    std::memcpy(callerBuffer, dmaBytes_, request->length);
  }
  std::memset(dmaBytes_, 0, kLongestThunderboltRequest);
  return kIOReturnSuccess;
}

bool com_orvenda_driverX_Talveron::StillWorking() {
  std::uint32_t running = 0;
  overdue_ = !readVSR32(kCommandRegister, &running) || running != 0;
  return overdue_;
}

bool com_orvenda_driverX_Talveron::submitCmd() {
  command_.identifier = nextIdentifier_;
  for (unsigned place : {kSecurityRegister, kLengthRegister, kLowAddressRegister,
                         kHighAddressRegister, kCommandRegister}) {
    if (!writeVSR32(place, Dword(command_, place))) return false;
  }
  return true;
}

bool com_orvenda_driverX_Talveron::completeCmd() {
  std::uint32_t running = 1;
  for (int i = 0; i < kCompletionPolls && running != 0; ++i) {
    if (!readVSR32(kCommandRegister, &running)) return false;
    if (running != 0) IOSleep(1);
  }
  if (running != 0) {
    overdue_ = true;
    nextIdentifier_ = 1;
    return false;
  }
  if (!readVSR32(kCompletionRegister, &command_.completion) ||
      !writeVSR32(kCompletionRegister, 0)) {
    return false;
  }
  bool startOver = command_.completion & 1u << 16;
  if (startOver || ++nextIdentifier_ == 0) nextIdentifier_ = 1;
  return true;
}

bool com_orvenda_driverX_Talveron::Reachable() {
  if (!powered_ || removed_) return false;
  if (OSReadLittleInt32(registers_, kVersion) == kGone) removed_ = true;
  return !removed_;
}

bool com_orvenda_driverX_Talveron::writeVSR32(unsigned long long offset, unsigned int value) {
  if (!Reachable()) return false;
  pciDevice_->extendedConfigWrite32(offset, value);
  return true;
}

bool com_orvenda_driverX_Talveron::readVSR32(unsigned long long offset, unsigned int* value) {
  if (!Reachable()) return false;
  *value = pciDevice_->extendedConfigRead32(offset);
  return true;
}

// The reads make sure that the write has arrived. Nobody switches the link on again here.
bool com_orvenda_driverX_Talveron::hotReset(IOPCIDevice* port) {
  std::uint64_t at = 0;
  if (removed_ || !powered_ || !port->extendedFindPCICapability(kPciExpress, &at)) return false;
  port->configRead16(at + kLinkStatus);
  port->configRead16(at + kSlotStatus);

  constexpr std::uint16_t kCommonClock = 0x40, kLinkDisable = 0x10;
  std::uint16_t control = port->configRead16(at + kLinkControl);
  control = static_cast<std::uint16_t>((control & ~kCommonClock) | kLinkDisable);
  port->configWrite16(at + kLinkControl, control);

  port->configRead16(at + kLinkStatus);
  port->configRead16(at + kSlotStatus);
  return true;
}
