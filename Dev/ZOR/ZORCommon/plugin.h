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

// A factory that makes what its table says.
template <class Factory>
class TableFactory : public ZORObjFactBase {
 public:
  bool _CanHandle(const ISILCDevIndex* index, const char* interface) override {
    const Route* route = Find(*index, interface);
    return route != nullptr && (route->serves == nullptr || route->serves(*index));
  }

  bool _CreateImp(void** object, const ISILCDevIndex* index, const char* interface) override try {
    if (!static_cast<Factory*>(this)->IsReady()) {
      TP_LOG_AS("_CreateImp", module_, Failure, L"Required objs are not initialized");
      return false;
    }
    const Route* route = Find(*index, interface);
    return route != nullptr && (static_cast<Factory*>(this)->*route->make)(object, *index);
  } catch (const std::exception& e) {
    TP_LOG_AS("_CreateImp", module_, Failure, L"std::exception[" << e.what() << L"]");
    return false;
  }

  // Whether `Init` has got what all objects need. For factories whose objects do without, it holds.
  bool IsReady() const { return true; }

 protected:
  // The object of `interface` for drives of these types comes from `make`, which answers as
  // `_CreateImp` does.
  struct Route {
    const char* interface;
    std::vector<DeviceInterface::eIntfType> types;
    bool (Factory::*make)(void** object, const ISILCDevIndex& index);
    bool (*serves)(const ISILCDevIndex& index) = nullptr;  // what else must hold of the drive
  };

  // Both live as long as the library.
  TableFactory(const wchar_t* module, const std::vector<Route>& routes)
      : module_(module), routes_(routes) {}

 private:
  const Route* Find(const ISILCDevIndex& index, const char* interface) const {
    for (const Route& route : routes_) {
      if (std::strcmp(route.interface, interface) == 0 &&
          std::count(route.types.begin(), route.types.end(), index.IntfType()) != 0) {
        return &route;
      }
    }
    return nullptr;
  }

  const wchar_t* const module_;
  const std::vector<Route>& routes_;
};
