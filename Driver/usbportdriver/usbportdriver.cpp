#include "Driver/usbportdriver/usbportdriver.h"

#include <cstring>

#include "Dev/Foun/ProductData/maker.h"
#include "Driver/admission.h"

MAC_KERNEL_CLASS(com_orvenda_driver_Talveron)

namespace {

constexpr std::int32_t kOurDrive = 80000;  // probe score; wins over the system's driver
constexpr std::uint8_t kCheckCondition = 0x02;
constexpr std::uint8_t kSenseLength = 18;
constexpr std::uint8_t kAtaStatusReturn = 0x09;  // a sense descriptor with the ATA registers

IOPMPowerState kPowerStates[] = {
    {1, 0, 0, 0},
    {1, kIOPMPowerOn, kIOPMPowerOn, kIOPMPowerOn},
    {1, kIOPMPowerOn, kIOPMPowerOn, kIOPMPowerOn},
};

OSNumber* Number(OSObject* object) { return OSDynamicCast<OSNumber>(object); }

// The product number stands under one of three names; the first that is there counts.
OSNumber* ProductOf(const OSDictionary* entry) {
  for (const char* name : {"ProductID", "ProductID_500GB", "ProductID_1TB"}) {
    if (OSObject* product = entry->getObject(name)) return Number(product);
  }
  return nullptr;
}

bool Names(OSDictionary* entry, const OSNumber* vendor, const OSNumber* product) {
  OSNumber* entryVendor = entry ? Number(entry->getObject("VendorID")) : nullptr;
  OSNumber* entryProduct = entry ? ProductOf(entry) : nullptr;
  return entryVendor && entryProduct &&
         entryVendor->unsigned32BitValue() == vendor->unsigned32BitValue() &&
         entryProduct->unsigned32BitValue() == product->unsigned32BitValue();
}

}  // namespace

bool StopClient(IOService* client, IOService* provider) {
  if (!client->attach(provider) || !client->terminate() || !client->willTerminate(provider, 0)) {
    return false;
  }
  client->stop(provider);
  client->detach(provider);
  return true;
}

IOService* com_orvenda_driver_Talveron::probe(IOService* provider, std::int32_t* score) {
  IOService* driver = IOSCSIPeripheralDeviceType00::probe(provider, score);
  if (!driver) return nullptr;
  OSNumber* vendor = Number(GetParentProperty("idVendor"));
  OSNumber* product = Number(GetParentProperty("idProduct"));
  auto* identifiers = OSDynamicCast<OSDictionary>(getProperty("Identifiers"));
  if (!vendor || !product || !identifiers) return driver;

  for (const std::string& key : identifiers->keys()) {
    auto* entry = OSDynamicCast<OSDictionary>(identifiers->getObject(key.c_str()));
    if (!Names(entry, vendor, product)) continue;
    *score = kOurDrive;
    break;
  }
  return driver;
}

OSObject* com_orvenda_driver_Talveron::GetParentProperty(const char* name) {
  for (IOService* ancestor = getProvider(); ancestor; ancestor = ancestor->getProvider()) {
    if (OSObject* property = ancestor->getProperty(name)) return property;
  }
  return nullptr;
}

bool com_orvenda_driver_Talveron::start(IOService* provider) {
  if (!IOSCSIPeripheralDeviceType00::start(provider)) {
    if (!TryToStopPeripheralClient(provider)) return false;
    if (!IOSCSIPeripheralDeviceType00::start(provider)) return false;
  }
  powerState_ = 2;
  PMinit();
  provider->joinPMtree(this);
  registerPowerDriver(this, kPowerStates, 3);
  registerService();
  return true;
}

// The system's own driver may have been first.
bool com_orvenda_driver_Talveron::TryToStopPeripheralClient(IOService* provider) {
  for (IOService* client : provider->getClients()) {
    bool systems = OSDynamicCast<IOSCSIPeripheralDeviceType00>(client) &&
                   !OSDynamicCast<com_orvenda_driver_Talveron>(client);
    if (systems && StopClient(client, provider)) return true;
  }
  return false;
}

void com_orvenda_driver_Talveron::stop(IOService* provider) {
  PMstop();
  IOSCSIPeripheralDeviceType00::stop(provider);
}

IOReturn com_orvenda_driver_Talveron::setPowerState(unsigned long state, IOService*) {
  if (state <= 2) powerState_ = static_cast<std::uint32_t>(state);
  return kIOReturnSuccess;
}

IOReturn com_orvenda_driver_Talveron::newUserClient(task* owner, void* token, std::uint32_t type,
                                                    IOUserClient** client) {
  return Admit(this, {product::kServiceIdentifier, product::kFactoryResetIdentifier},
               "com_orvenda_driver_TalveronClient", owner, token, type, client);
}

IOReturn com_orvenda_driver_Talveron::SendScsiCommand(_SCSI_COMMAND* request, void* kernelBuffer) {
  OSObject* task = nullptr;
  IOReturn code = InitRequest(&task, request);
  if (code == kIOReturnSuccess) code = RunTask(task, request, kernelBuffer);
  if (task) ReleaseSCSITask(task);
  return code != kIOReturnSuccess && powerState_ == 0 ? kIOReturnNoPower : code;
}

IOReturn com_orvenda_driver_Talveron::InitRequest(OSObject** task, _SCSI_COMMAND* request) {
  *task = GetSCSITask();
  if (!*task) return kIOReturnNoMemory;
  if (!ResetForNewTask(*task)) return kIOReturnInternalError;
  switch (request->cdbLength) {
    case 6:
    case 10:
    case 12:
    case 16:
      break;
    default:
      return kIOReturnBadArgument;
  }
  bool ready = SetCommandDescriptorBlock(*task, request->cdb, request->cdbLength) &&
               SetTimeoutDuration(*task, request->timeoutInMs) &&
               SetDataTransferDirection(*task, request->direction);
  return ready ? kIOReturnSuccess : kIOReturnInternalError;
}

IOReturn com_orvenda_driver_Talveron::RunTask(OSObject* task, _SCSI_COMMAND* request,
                                              void* kernelBuffer) {
  IOMemoryDescriptor* data = nullptr;
  if (request->direction != kNoData) {
    if (!kernelBuffer || request->length == 0) return kIOReturnBadArgument;
    IOReturn code =
        SetMemoryDescriptor(&task, &data, static_cast<unsigned char*>(kernelBuffer),
                            request->length, static_cast<_eDirection>(request->direction));
    if (code != kIOReturnSuccess) return code;
  }
  bool answered = SendCommand(task, request->timeoutInMs) == kSCSIServiceResponse_TASK_COMPLETE;
  if (answered) StoreAnswer(task, request);
  if (data) {
    data->complete(data->getDirection());
    data->release();
  }
  return answered ? kIOReturnSuccess : kIOReturnError;
}

IOReturn com_orvenda_driver_Talveron::SetMemoryDescriptor(OSObject** task,
                                                          IOMemoryDescriptor** descriptor,
                                                          unsigned char* kernelBuffer,
                                                          unsigned long long length,
                                                          _eDirection direction) {
  if (!SetRequestedDataTransferCount(*task, length)) return kIOReturnInternalError;
  std::uint32_t way = direction == kDataFromDevice ? kIODirectionIn : kIODirectionOut;
  Owned<IOMemoryDescriptor> data(IOMemoryDescriptor::withAddress(kernelBuffer, length, way));
  if (!data) return kIOReturnNoMemory;
  if (IOReturn code = data->prepare(way)) return code;
  if (!SetDataBuffer(*task, data.get())) {
    data->complete(way);
    return kIOReturnInternalError;
  }
  *descriptor = data.release();
  return kIOReturnSuccess;
}

void com_orvenda_driver_Talveron::StoreAnswer(OSObject* task, _SCSI_COMMAND* request) {
  request->status = GetTaskStatus(task);
  if (request->status != kCheckCondition) return;
  std::uint8_t sense[kSenseLength] = {};
  if (!GetAutoSenseData(task, sense, kSenseLength)) return;
  std::memcpy(request->sense, sense, kSenseLength);
  // The ATA status lies beyond what is fetched: ready, and an error to look at.
  if (sense[8] == kAtaStatusReturn) request->sense[21] |= 0x41;
}
