// Objects of the platform layer, as the UI manager asks for them.

#pragma once

#include "Dev/CPL/manager.h"
#include "Dev/Foun/logger.h"

// Null when there is none, which is logged with `failure`.
//
//   const auto system = PlatformObject<ICPLSystem>(
//       hostOps, __func__, L"CPL Manager failed to create ICPLSystem instance");
template <class Interface>
Owned<Interface> PlatformObject(const ICPLManager* platform, const char* function,
                                const wchar_t* failure) {
  void* object = nullptr;
  const int result =
      platform == nullptr ? 0 : platform->CreateOSALObj(&object, Interface::kInterface);
  Owned<Interface> owned(static_cast<Interface*>(object));
  if (owned && result != 2) return owned;
  const bool answered = owned || result == 1 || result == 2;
  TP_LOG_AS(function, L"UIMGR", Failure, (answered ? failure : L"Null pointer"));
  return nullptr;
}
