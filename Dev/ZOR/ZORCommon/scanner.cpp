#include "Dev/ZOR/ZORCommon/scanner.h"

#include <thread>

#include "Dev/Foun/logger.h"

namespace {

// Runs one family's scan. Whatever it throws costs only this family's drives.
template <class FamilyScan>
void Contained(const char* function, FamilyScan scan) {
  try {
    scan();
  } catch (...) {
    TP_LOG_EXCEPTION(function, L"SILH");
  }
}

}  // namespace

void ScannerBase::Scan(ISILCScanResult* result) {
  const auto own = [this, result] { Contained("Scan", [&] { _ScanImp(result); }); };
  std::thread thread;
  try {
    thread = std::thread(own);
  } catch (...) {
    TP_LOG_EXCEPTION(__func__, L"SILH");
    own();
  }
  if (sibling_) Contained("Scan", [&] { sibling_->Scan(result); });
  if (thread.joinable()) thread.join();
}

void ScannerBase::ScanWithPath(ISILCScanResult* result, const char* path) {
  Contained("ScanWithPath", [&] { _ScanImpWithPath(result, path); });
  if (sibling_) sibling_->ScanWithPath(result, path);
}

void ScannerBase::ScanCardReaders(ISILCScanResult* result) {
  Contained("ScanCardReaders", [&] { _ScanCardReaders(result); });
  if (sibling_) sibling_->ScanCardReaders(result);
}

void ScannerBase::AddSilbing(ISILCScanner* next) { sibling_.reset(next); }
