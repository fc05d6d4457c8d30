#include "Driver/usbportdriver/usbportclient.h"

#include <cstring>

MAC_KERNEL_CLASS(com_orvenda_driver_TalveronClient)

namespace {

constexpr IOReturn kCommonError = 0xE0000001;

}  // namespace

IOExternalMethodDispatch com_orvenda_driver_TalveronClient::Methods[] = {
    {sSendScsiCommand, 0, sizeof(_SCSI_COMMAND), 0, sizeof(_SCSI_COMMAND)},
    {sCloseDriver, 0, 0, 0, 0},
};

bool com_orvenda_driver_TalveronClient::initWithTask(task* owner, void* token, std::uint32_t type) {
  if (!IOUserClient::initWithTask(owner, token, type)) return false;
  owner_ = owner;
  return true;
}

bool com_orvenda_driver_TalveronClient::start(IOService* provider) {
  return OSDynamicCast<com_orvenda_driver_Talveron>(provider) && IOUserClient::start(provider);
}

IOReturn com_orvenda_driver_TalveronClient::clientClose() {
  return terminate() ? kIOReturnSuccess : kIOReturnError;
}

IOReturn com_orvenda_driver_TalveronClient::externalMethod(std::uint32_t selector,
                                                           IOExternalMethodArguments* arguments,
                                                           IOExternalMethodDispatch* dispatch,
                                                           OSObject* target, void* reference) {
  if (selector <= kCloseClient) {
    dispatch = &Methods[selector];
    target = this;
  }
  return IOUserClient::externalMethod(selector, arguments, dispatch, target, reference);
}

IOReturn com_orvenda_driver_TalveronClient::sSendScsiCommand(OSObject* target, void* reference,
                                                             IOExternalMethodArguments* arguments) {
  return static_cast<com_orvenda_driver_TalveronClient*>(target)->SendScsiCommand(reference,
                                                                                  arguments);
}

IOReturn com_orvenda_driver_TalveronClient::sCloseDriver(OSObject* target, void*,
                                                         IOExternalMethodArguments*) {
  auto* client = static_cast<com_orvenda_driver_TalveronClient*>(target);
  if (!client) return kCommonError;
  IOService* provider = client->getProvider();
  return provider && StopClient(client, provider) ? kIOReturnSuccess : kIOReturnInternalError;
}

IOReturn com_orvenda_driver_TalveronClient::SendScsiCommand(void*,
                                                            IOExternalMethodArguments* arguments) {
  auto* driver = OSDynamicCast<com_orvenda_driver_Talveron>(getProvider());
  if (!driver || !owner_) return kIOReturnInternalError;
  if (!arguments->structureInput) return kCommonError;
  _SCSI_COMMAND request;
  std::memcpy(&request, arguments->structureInput, sizeof request);

  KernelMemory data(nullptr, {request.length});
  if (request.direction != kNoData) {
    if (request.length == 0) return kCommonError;
    if (request.length > kLongestUsbRequest) return kIOReturnBadArgument;
    data.reset(IOMallocZero(request.length));
    if (!data) return kIOReturnNoMemory;
  }
  if (request.direction == kDataToDevice) {
    if (IOReturn code = CopyBuffer(&request, data.get(), kIODirectionOut)) return code;
  }
  if (IOReturn code = driver->SendScsiCommand(&request, data.get())) return code;
  if (request.direction == kDataFromDevice) {
    if (IOReturn code = CopyBuffer(&request, data.get(), kIODirectionIn)) return code;
  }
  std::memcpy(arguments->structureOutput, &request, sizeof request);
  arguments->structureOutputSize = sizeof request;
  return kIOReturnSuccess;
}

IOReturn com_orvenda_driver_TalveronClient::CopyBuffer(_SCSI_COMMAND* request, void* kernelBuffer,
                                                       unsigned int direction) {
  Owned<IOMemoryDescriptor> caller(
      IOMemoryDescriptor::withAddressRange(request->buffer, request->length, direction, owner_));
  if (!caller) return kIOReturnNoMemory;
  if (IOReturn code = caller->prepare(direction)) return code;

  IOReturn code = kIOReturnSuccess;
  Owned<IOMemoryMap> map(caller->createMappingInTask(kernel_task, 0, kIOMapAnywhere));
  void* mapped = map ? reinterpret_cast<void*>(map->getVirtualAddress()) : nullptr;
  if (!map) {
    code = kIOReturnNoMemory;
  } else if (!mapped) {
    code = kCommonError;
  } else if (direction == kIODirectionIn) {
    std::memcpy(mapped, kernelBuffer, request->length);
  } else {
    std::memcpy(kernelBuffer, mapped, request->length);
  }
  caller->complete(direction);
  return code;
}
