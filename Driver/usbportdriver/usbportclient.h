// A program's connection to the USB driver.

#pragma once

#include "Driver/usbportdriver/usbportdriver.h"

class com_orvenda_driver_TalveronClient : public IOUserClient {
 public:
  // Makes none: a driver's newUserClient does.
  static com_orvenda_driver_TalveronClient* withTask(task*) { return nullptr; }

  bool start(IOService* provider) override;
  IOReturn externalMethod(std::uint32_t selector, IOExternalMethodArguments* arguments,
                          IOExternalMethodDispatch* dispatch, OSObject* target,
                          void* reference) override;
  bool initWithTask(task* owner, void* token, std::uint32_t type) override;
  IOReturn clientClose() override;

 private:
  static IOReturn sSendScsiCommand(OSObject* target, void* reference,
                                   IOExternalMethodArguments* arguments);
  static IOReturn sCloseDriver(OSObject* target, void* reference,
                               IOExternalMethodArguments* arguments);
  static IOExternalMethodDispatch Methods[];

  IOReturn SendScsiCommand(void* reference, IOExternalMethodArguments* arguments);
  // Moves the request's data into the caller's memory (kIODirectionIn) or out of it.
  IOReturn CopyBuffer(_SCSI_COMMAND* request, void* kernelBuffer, unsigned int direction);

  task* owner_ = nullptr;
};
