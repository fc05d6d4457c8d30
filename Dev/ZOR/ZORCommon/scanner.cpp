#include "Dev/ZOR/ZORCommon/scanner.h"

#include <thread>

#include "Dev/Foun/boundary.h"

// Whatever a family's scan throws costs only this family's drives.
void ScannerBase::Scan(ISILCScanResult* result) {
  const auto own = [this, result] { AtBoundary(L"SILH", "Scan", [&] { _ScanImp(result); }); };
  std::thread thread;
  if (!AtBoundary(L"SILH", __func__, [&] { thread = std::thread(own); })) own();
  if (sibling_) AtBoundary(L"SILH", "Scan", [&] { sibling_->Scan(result); });
  if (thread.joinable()) thread.join();
}

void ScannerBase::ScanWithPath(ISILCScanResult* result, const char* path) {
  AtBoundary(L"SILH", "ScanWithPath", [&] { _ScanImpWithPath(result, path); });
  if (sibling_) sibling_->ScanWithPath(result, path);
}

void ScannerBase::ScanCardReaders(ISILCScanResult* result) {
  AtBoundary(L"SILH", "ScanCardReaders", [&] { _ScanCardReaders(result); });
  if (sibling_) sibling_->ScanCardReaders(result);
}

void ScannerBase::AddSilbing(ISILCScanner* next) { sibling_.reset(next); }
