// How plug-ins make the identity and SMART objects of ATA drives: these stand on an object of the
// transfer layer, which knows whether commands or the system's own service reach the drive.

#pragma once

#include <optional>

#include "Dev/ZOR/DeviceObjects/ata_smart_info.h"
#include "Dev/ZOR/DeviceObjects/identity.h"
#include "Dev/ZOR/ZORCommon/plugin.h"
#include "Dev/ZOR/ZORCommon/transfer_factories.h"

// How commands pass to the drive, an `AtaDevIndexDetail::ePT`. None when the index can't be read;
// a standard exception when it says something else than a number.
std::optional<int> PassThrough(const ISILCDevIndex& index);

// The layer's object for the drive. Takes `transfer` over when it succeeds.
template <class Device>
Owned<Device> DeviceOn(IAtaLibCtrl& layer,
                       int (IAtaLibCtrl::*create)(Device**, IAtaXfer*, const ISILCDevIndex*),
                       Owned<IAtaXfer> transfer, const ISILCDevIndex& index) {
  auto device =
      HandedOut<Device>([&](Device** out) { return (layer.*create)(out, transfer.get(), &index); });
  if (device) static_cast<void>(transfer.release());
  return device;
}

// Both answer as `_CreateImp` does: true without an object when the layer has a transfer for the
// drive, but no object. Callers look at the object, too.
template <class Object>
bool MakeAtaIdentity(const wchar_t* module, IAtaLibCtrl& layer, Owned<IScsiXfer> scsi,
                     const ISILCDevIndex& index, void** object) {
  auto ata = TransferFrom(layer, &IAtaLibCtrl::CreateXfer, index);
  if (!ata) return false;
  Owned<IAtaXfer> forReadBuffer(ata->Clone());
  auto identify = DeviceOn(layer, &IAtaLibCtrl::CreateIdentifyDevice, std::move(ata), index);
  return MakeOn<Object>(module, std::move(identify), object, true, std::move(forReadBuffer),
                        std::move(scsi));
}

bool MakeAtaSmartInfo(const wchar_t* module, IAtaLibCtrl& layer, const ISILCDevIndex& index,
                      void** object);
