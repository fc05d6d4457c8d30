// The Thunderbolt portable drive as the service uses it: found by a scan, and asked through the
// manager, with a new object for each request.

#pragma once

#include "tests/support/portable_drive.h"
#include "tests/support/service.h"

inline const std::string kDrive = "thunderbolt";

class ThunderboltService {
 public:
  // Of the one drive that offers it; null: none does.
  Portable Object() {
    ISILDevIndexList* found = nullptr;
    manager_->Scan(&found);
    const Owned<ISILDevIndexList> drives(found);
    const ISILDevIndex* index = nullptr;
    Portable object;
    for (unsigned i = 0; drives->GetDevIndex(&index, i) == ZOR_OK && !object; ++i) {
      object = Make<ISIL_PortableSSD>(*manager_, *index);
    }
    return object;
  }

  Portable Opened() { return Ready(Object()); }  // with its state known
  int Mode() { return Opened()->GetMode(); }

 private:
  const ServiceOn mac_{{kDrive}};
  const Owned<ISILManager> manager_ = ReadyManager();
};

inline void Set(std::vector<std::string> options) {
  options.insert(options.begin(), {"drive", kDrive});
  control::Run(options);
}
