// Finds what the USB plug-in serves: the maker's portable drives and readers of NVMe cards behind
// the USB driver (portable_drives.cpp), memory cards and flash drives (removable_disks.cpp).
//
// A whole scan happens only while the desktop application runs. It takes a second at least, and up
// to 15 more for a drive whose disk is not there yet. A memory card's owner may be asked for access
// to it.

#pragma once

#include <cstdint>
#include <mutex>
#include <set>
#include <string>

#include "Dev/ZOR/ZORCommon/scanner.h"

class UsbDevScannerMac : public ScannerBase {
 public:
  void _ScanImp(ISILCScanResult* result) override;
  // `path` is a device text of this scanner, or of the service: the volume watcher's texts name a
  // removable disk, all others a drive behind the USB driver.
  void _ScanImpWithPath(ISILCScanResult* result, const char* path) override;

 private:
  static bool _CheckIsProcessRunning(const wchar_t* name);
  void _ScanImpImp(ISILCScanResult* result);

  // Removable disks. Each is reported, also one that is neither card nor flash drive of the maker;
  // its interface type then is 0.
  static std::set<uint32_t> _GetDeviceBSDNumbers();
  void _ScanBSD(ISILCScanResult* result, uint32_t unit);

  // Drives behind the USB driver. A text of a device that is none of them adds nothing.
  static void _ScanRIRA(ISILCScanResult* result);
  static void _ScanImpImpOne(ISILCScanResult* result, const std::string& text);

  std::mutex adding_;  // disks are examined side by side
};
