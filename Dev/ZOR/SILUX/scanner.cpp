#include "Dev/ZOR/SILUX/scanner.h"

#include <cstring>
#include <future>
#include <vector>

#include "Dev/Foun/device_path.h"
#include "Dev/Foun/logger.h"
#include "mac/process.h"

namespace {

constexpr wchar_t kModule[] = L"SILUX";
constexpr wchar_t kDesktopApplication[] = L"OrvendaTalveron";
constexpr char kVolumeWatcherTag[] = "ruz_idi";

// The number of the disk that a text names; -1 when it names none.
int _GetDevNumber(const char* text) {
  const auto unit = DevPathValue(text, "disk_num:");
  return unit ? std::stoi(*unit) : -1;
}

}  // namespace

void UsbDevScannerMac::_ScanImp(ISILCScanResult* result) try {
  if (_CheckIsProcessRunning(kDesktopApplication)) _ScanImpImp(result);
} catch (const std::exception& e) {
  TP_LOG(kModule, Failure, L"std::exception [" << e.what() << L"]");
}

bool UsbDevScannerMac::_CheckIsProcessRunning(const wchar_t* name) {
  return mac::FindProgram(tp_strutils::WideToUTF8(name)).has_value();
}

void UsbDevScannerMac::_ScanImpImp(ISILCScanResult* result) {
  // One disk's test can take seconds. Without a thread for it, it runs when its turn comes to be
  // waited for.
  std::vector<std::future<void>> disks;
  for (const uint32_t unit : _GetDeviceBSDNumbers()) {
    disks.push_back(std::async([this, result, unit] { _ScanBSD(result, unit); }));
  }
  for (auto& disk : disks) {
    try {
      disk.get();
    } catch (const std::exception& e) {
      TP_LOG(kModule, Failure, L"std::exception [" << e.what() << L"]");
    }
  }
  _ScanRIRA(result);
}

void UsbDevScannerMac::_ScanImpWithPath(ISILCScanResult* result, const char* path) try {
  if (path == nullptr) return;
  if (std::strstr(path, kVolumeWatcherTag) == nullptr) return _ScanImpImpOne(result, path);
  if (!_CheckIsProcessRunning(kDesktopApplication)) return;
  const int unit = _GetDevNumber(path);
  // Whoever posts such a text doesn't choose for which disks an administrator is asked.
  if (unit >= 0 && _GetDeviceBSDNumbers().count(unit) != 0) _ScanBSD(result, unit);
} catch (const std::exception& e) {
  TP_LOG(kModule, Failure, L"std::exception [" << e.what() << L"]");
}
