/*
 * Walks the chain of factories by `sibling_`. A request goes no further than the first that can
 * handle it, even when creation there fails; scanners are gathered from the whole chain.
 */
#include "Dev/ZOR/ZORCommon/factory.h"

void ZORObjFactBase::AddSibling(ISILCObjFact* next) { sibling_.reset(next); }

bool ZORObjFactBase::Create(void** object, const ISILCDevIndex* index, const char* guid) {
  if (_CanHandle(index, guid)) {
    std::lock_guard lock(creation_);
    return _CreateImp(object, index, guid);
  }
  return sibling_ && sibling_->Create(object, index, guid);
}

void ZORObjFactBase::CreateScanner(ISILCScanner** scanner) {
  ISILCScanner* others = nullptr;
  if (sibling_) sibling_->CreateScanner(&others);

  ISILCScanner* own = nullptr;
  if (_CreateScannerImp(&own) && own != nullptr) {
    // `others` is null when no factory further down has a scanner.
    own->AddSilbing(others);
    *scanner = own;
  } else {
    *scanner = others;
  }
}
