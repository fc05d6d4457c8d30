// Holders for the objects that cross the storage layer's borders.
//
// Factories, scanners, lists, transfers and command objects are made in one library and used in
// another, so each is freed by its own `Release`, never by `delete`. Whoever receives such an
// object keeps it in an `Owned`.

#pragma once

#include <memory>
#include <utility>

// Frees an object through its `Release`; a missing object is none of its business.
template <class T>
struct SILC_DeleteByRelease {
  void operator()(T* object) const {
    if (object != nullptr) object->Release();
  }
};

template <class T>
using ZOR_DeleteByRelease = SILC_DeleteByRelease<T>;

template <class T>
using Owned = std::unique_ptr<T, SILC_DeleteByRelease<T>>;

// What a creating operation hands out through its out-parameter; nothing unless it answers 1.
//
//   auto transfer = HandedOut<IAtaXfer>(
//       [&](IAtaXfer** out) { return ctrl->CreateXfer(out, index); });
template <class T, class Create>
Owned<T> HandedOut(Create&& create) {
  T* object = nullptr;
  const int result = std::forward<Create>(create)(&object);
  Owned<T> owned(object);
  if (result != 1) return nullptr;
  return owned;
}
