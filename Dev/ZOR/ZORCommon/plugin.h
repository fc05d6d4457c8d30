// The frame that the factories of the device-family plug-ins share. `module` is the word under
// which a plug-in logs.

#pragma once

#include <algorithm>
#include <cstring>
#include <vector>

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommon/factory.h"
#include "Dev/ZOR/ZORCommon/results.h"

// The body of `CreateNewObject`. What a failure says is logged between `before` and `after`.
template <class Factory>
int NewFactory(const wchar_t* module, ISILCObjFact** factory,
               const wchar_t* before = L"std::exception[", const wchar_t* after = L"]") try {
  *factory = new Factory;
  return SILC_OK;
} catch (const std::exception& e) {
  TP_LOG_AS("CreateNewObject", module, Caught, before << e.what() << after);
  return SILC_STD_EXCEPTION;
}

// A step of `Init`: gets a control from its transfer layer. False when the layer has none to give.
template <class Control>
bool GetControl(const wchar_t* module, const wchar_t* name, int (*create)(Control**),
                Owned<Control>& control) {
  auto made = HandedOut<Control>(create);
  if (!made) {
    TP_LOG_AS("Init", module, Failure, L"Failed to create " << name << L" Lib Control");
    return false;
  }
  control = std::move(made);
  return true;
}

// `_CreateScannerImp` by way of a control.
template <class Control>
bool GetScanner(const wchar_t* module, Control& control, ISILCScanner** scanner) {
  const int result = control.CreateScanner(scanner);
  if (result == SILC_OK) return true;
  TP_LOG_AS("_CreateScannerImp", module, Failure, L"Failed to create scanner [" << result << L"]");
  return false;
}

// A new transfer from a control; null when it can't make one.
template <class Transfer, class Control>
Owned<Transfer> TransferFrom(Control& control,
                             int (Control::*create)(Transfer**, const ISILCDevIndex*),
                             const ISILCDevIndex& index) {
  return HandedOut<Transfer>([&](Transfer** out) { return (control.*create)(out, &index); });
}

// What a factory makes, as a table: the object of `interface` for drives of these types comes from
// `make`, which answers as `_CreateImp` does.
template <class Factory>
struct Route {
  const char* interface;
  std::vector<DeviceInterface::eIntfType> types;
  bool (Factory::*make)(void** object, const ISILCDevIndex& index);
  bool needsAta = false;  // only for drives that ATA commands reach
};

// The first row that serves the request; null when none does.
template <class Factory>
const Route<Factory>* FindRoute(const std::vector<Route<Factory>>& routes,
                                const ISILCDevIndex& index, const char* interface) {
  for (const auto& route : routes) {
    const auto& types = route.types;
    if (std::strcmp(route.interface, interface) == 0 &&
        std::find(types.begin(), types.end(), index.IntfType()) != types.end()) {
      return &route;
    }
  }
  return nullptr;
}

// `_CreateImp` by way of the table.
template <class Factory>
bool MakeByRoute(const wchar_t* module, Factory& factory, const std::vector<Route<Factory>>& routes,
                 void** object, const ISILCDevIndex& index, const char* interface) try {
  const auto* route = FindRoute(routes, index, interface);
  return route != nullptr && (factory.*route->make)(object, index);
} catch (const std::exception& e) {
  TP_LOG_AS("_CreateImp", module, Failure, L"std::exception[" << e.what() << L"]");
  return false;
}

// Hands out a new `Object` that owns a transfer or the like. Without one there is no object, and
// `otherwise` is the answer. Objects derive from their interface alone, so both have the same
// address.
template <class Object, class Transfer, class... More>
bool MakeOn(const wchar_t* module, Owned<Transfer> transfer, void** object, bool otherwise,
            More&&... more) {
  if (!transfer) return otherwise;
  *object = new Object(module, std::move(transfer), std::forward<More>(more)...);
  return true;
}
