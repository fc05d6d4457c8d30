// Transfers to the drives of a test's machine, made as the plug-ins make them.

#pragma once

#include <gmock/gmock.h>

#include <string>
#include <vector>

#include "Dev/ZOR/ZORCommon/index_detail.h"
#include "Dev/ZOR/ZORCommon/transfer_factories.h"
#include "mac/registry.h"
#include "tests/support/machine.h"

// What the registry says of the medium.
inline uint64_t SectorsOf(const std::string& drive) {
  const auto medium = mac::IOServiceGetMatchingService(mac::IOBSDNameMatching(DiskOf(drive)));
  return mac::IORegistryEntryCreateCFProperty(medium, "Size").asUInt() / 512;
}

// The path that scanners give a drive. `driver` is the class of its kernel driver, if it has one.
inline std::string PathOf(const std::string& drive, const std::string& driver = "") {
  const std::string disk = DiskOf(drive);
  mac::io_object_t entry = mac::IOServiceGetMatchingService(mac::IOBSDNameMatching(disk));
  while (entry && !mac::IORegistryEntryCreateCFProperty(entry, "SMART Capable").exists() &&
         !mac::IORegistryEntryCreateCFProperty(entry, "NVMe SMART Capable").exists()) {
    entry = mac::IORegistryEntryGetParentEntry(entry);
  }
  uint64_t driverId = 0;
  if (!driver.empty()) {
    driverId = mac::IORegistryEntryGetRegistryEntryID(
        mac::IOServiceGetMatchingService(mac::IOServiceMatching(driver)));
  }
  return "entry_id:" + std::to_string(driverId) + ",disk_num:" + disk.substr(4) + ",smart_if_id:" +
         std::to_string(entry ? mac::IORegistryEntryGetRegistryEntryID(entry) : 0) + ",";
}

// A transfer through one export's factory.
template <class Transfer, class Factory, class Create>
Owned<Transfer> Made(int (*make)(Factory**), Create create, const std::string& path,
                     const std::string& detail) {
  const auto factory = HandedOut<Factory>(make);
  DevIndex index;
  index.devicePath = path;
  index.detail = detail;
  auto transfer =
      HandedOut<Transfer>([&](Transfer** out) { return (factory.get()->*create)(out, &index); });
  EXPECT_TRUE(transfer) << detail;
  return transfer;
}

inline std::string AtaDetail(AtaDevIndexDetail::ePT kind) {
  AtaDevIndexDetail detail;
  detail.SetPT(kind);
  return detail.ToStr();
}
inline std::string NVMeDetail(const std::string& path) {
  DEVICE_BDF controller;
  controller.controlPath.assign(path.c_str(), path.c_str() + path.size() + 1);
  controller.namespaces = {0};
  controller.physicalDrives = {{'x', 0}};
  return NVMeDevIndexDetail(controller).ToStr();
}

inline Owned<IAtaXfer> Ata(const std::string& path) {
  return Made<IAtaXfer>(SILUX_CreateAtaCtrl, &IAtaLibCtrl::CreateXfer, path,
                        AtaDetail(AtaDevIndexDetail::PT_SAT));
}
inline Owned<IScsiXfer> Scsi(AtaDevIndexDetail::ePT kind, const std::string& path) {
  return Made<IScsiXfer>(SILUX_CreateScsiCtrl, &IScsiLibCtrl::CreateXfer, path, AtaDetail(kind));
}
inline Owned<ISNTXfer> Translated(const std::string& path) {
  return Made<ISNTXfer>(SILNX_CreateCtrl, &INVMeLibCtrl::CreateSNTXfer, path, NVMeDetail(path));
}
inline Owned<INVMeXfer> Tunnel(const std::string& path) {
  UsbDevIndexDetail detail;
  detail.SetDevType(UsbDevIndexDetail::DEV_NVME_SD_CARD);
  detail.SetPT(UsbDevIndexDetail::PT_NVME_TUNNEL);
  return Made<INVMeXfer>(SILUX_CreateCtrl, &IUsbLibCtrl::CreateNVMeXfer, path, detail.ToStr());
}
