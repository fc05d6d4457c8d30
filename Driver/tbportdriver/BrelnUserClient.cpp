#include "Driver/tbportdriver/BrelnUserClient.h"

#include <cstring>

MAC_KERNEL_CLASS(com_orvenda_driverX_TalveronUserClient)

namespace {

// The driver's busy flag, once it has been taken: given back on every way out.
struct GiveBack {
  void operator()(volatile std::uint8_t* busy) const { OSTestAndClear(0, busy); }
};
using Taken = std::unique_ptr<volatile std::uint8_t, GiveBack>;

}  // namespace

IOExternalMethodDispatch com_orvenda_driverX_TalveronUserClient::Methods[] = {
    {filterIOCTL, 0, sizeof(_SCSI_COMMAND), 0, sizeof(_SCSI_COMMAND)},
};

bool com_orvenda_driverX_TalveronUserClient::initWithTask(task* owner, void* token,
                                                          std::uint32_t type) {
  if (!IOUserClient::initWithTask(owner, token, type)) return false;
  owner_ = owner;
  open_ = true;
  return true;
}

bool com_orvenda_driverX_TalveronUserClient::start(IOService* provider) {
  driver_ = OSDynamicCast<com_orvenda_driverX_Talveron>(provider);
  if (!driver_ || !owner_ || !IOUserClient::start(provider)) return false;
  started_ = true;
  return true;
}

bool com_orvenda_driverX_TalveronUserClient::willTerminate(IOService* provider,
                                                           std::uint32_t options) {
  started_ = false;
  return IOUserClient::willTerminate(provider, options);
}

IOReturn com_orvenda_driverX_TalveronUserClient::clientClose() {
  open_ = false;
  return terminate() ? kIOReturnSuccess : kIOReturnError;
}

IOReturn com_orvenda_driverX_TalveronUserClient::clientDied() {
  open_ = false;
  return IOUserClient::clientDied();
}

IOReturn com_orvenda_driverX_TalveronUserClient::externalMethod(
    std::uint32_t selector, IOExternalMethodArguments* arguments,
    IOExternalMethodDispatch* dispatch, OSObject* target, void* reference) {
  if (selector == kSendRequest) {
    dispatch = &Methods[selector];
    target = this;
  }
  return IOUserClient::externalMethod(selector, arguments, dispatch, target, reference);
}

IOReturn com_orvenda_driverX_TalveronUserClient::filterIOCTL(OSObject* target, void* reference,
                                                             IOExternalMethodArguments* arguments) {
  return static_cast<com_orvenda_driverX_TalveronUserClient*>(target)->doIOCTL(reference,
                                                                               arguments);
}

IOReturn com_orvenda_driverX_TalveronUserClient::doIOCTL(void*,
                                                         IOExternalMethodArguments* arguments) {
  if (!started_) return kIOReturnNoDevice;
  if (!open_) return kIOReturnAborted;
  if (!arguments->structureInput || arguments->structureInputSize != sizeof(_SCSI_COMMAND) ||
      arguments->structureOutputSize != sizeof(_SCSI_COMMAND)) {
    return kIOReturnBadArgument;
  }
  _SCSI_COMMAND request;
  std::memcpy(&request, arguments->structureInput, sizeof request);
  bool data = request.direction != kNoData;
  if (data &&
      (request.length == 0 || request.length > kLongestThunderboltRequest || request.buffer == 0)) {
    return kIOReturnBadArgument;
  }
  if (!data) request.buffer = 0;

  if (OSTestAndSet(0, driver_->BrelBusy())) return kIOReturnBusy;
  const Taken taken(driver_->BrelBusy());
  IOReturn code = data ? RunWithData(&request) : Run(&request, nullptr);
  if (code == kIOReturnSuccess) {
    std::memcpy(arguments->structureOutput, &request, sizeof request);
    arguments->structureOutputSize = sizeof request;
  }
  return code;
}

IOReturn com_orvenda_driverX_TalveronUserClient::RunWithData(_SCSI_COMMAND* request) {
  bool fromDevice = request->direction == kDataFromDevice;
  std::uint32_t way = fromDevice ? kIODirectionIn : kIODirectionOut;
  Owned<IOMemoryDescriptor> caller(
      IOMemoryDescriptor::withAddressRange(request->buffer, request->length, way, owner_));
  if (!caller) return kIOReturnNoMemory;
  if (caller->getLength() < request->length || caller->getDirection() != way) {
    return kIOReturnBadArgument;
  }
  if (caller->prepare(way) != kIOReturnSuccess) return kIOReturnNoMemory;

  IOReturn code = kIOReturnNoMemory;
  Owned<IOMemoryMap> map(caller->createMappingInTask(
      kernel_task, 0, kIOMapAnywhere | (fromDevice ? 0 : kIOMapReadOnly)));
  if (void* mapped = map ? reinterpret_cast<void*>(map->getVirtualAddress()) : nullptr) {
    if (fromDevice) std::memset(mapped, 0, request->length);
    code = Run(request, mapped);
  }
  caller->complete(way);
  return code;
}

IOReturn com_orvenda_driverX_TalveronUserClient::Run(_SCSI_COMMAND* request, void* data) {
  if (!started_) return kIOReturnNoMemory;
  unsigned way = request->direction == kDataFromDevice ? 1 : request->direction == kNoData ? 0 : 2;
  return driver_->doIOCTL(request, data, way);
}
