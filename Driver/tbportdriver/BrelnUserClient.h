// A program's connection to the Thunderbolt driver. One request at a time runs on the driver; who
// comes meanwhile is told that it is busy.

#pragma once

#include "Driver/tbportdriver/BrelDevice.h"

class com_orvenda_driverX_TalveronUserClient : public IOUserClient {
 public:
  bool willTerminate(IOService* provider, std::uint32_t options) override;
  bool start(IOService* provider) override;
  IOReturn externalMethod(std::uint32_t selector, IOExternalMethodArguments* arguments,
                          IOExternalMethodDispatch* dispatch, OSObject* target,
                          void* reference) override;
  bool initWithTask(task* owner, void* token, std::uint32_t type) override;
  IOReturn clientClose() override;
  IOReturn clientDied() override;

 private:
  static IOReturn filterIOCTL(OSObject* target, void* reference,
                              IOExternalMethodArguments* arguments);
  static IOExternalMethodDispatch Methods[];

  IOReturn doIOCTL(void* reference, IOExternalMethodArguments* arguments);
  IOReturn RunWithData(_SCSI_COMMAND* request);  // the caller's memory is mapped meanwhile
  IOReturn Run(_SCSI_COMMAND* request, void* data);

  com_orvenda_driverX_Talveron* driver_ = nullptr;
  task* owner_ = nullptr;
  std::atomic<bool> open_{false};
  std::atomic<bool> started_{false};
};
