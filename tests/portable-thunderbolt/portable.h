// The Thunderbolt portable drive as the service uses it: found by a scan, and asked through the
// manager, with a new object for each request.

#pragma once

#include "Dev/Foun/ProductData/maker.h"
#include "Dev/ZOR/ZORCommon/portable_ssd.h"
#include "tests/scanners/scan.h"

using Bytes = std::vector<unsigned char>;
using Portable = Owned<ISIL_PortableSSD>;

inline const std::string kDrive = "thunderbolt";

class Service {
 public:
  Service() : mac_({kDrive}) {
    control::SetIdentity(product::kSigningTeam, product::kServiceIdentifier);
    manager_ = ReadyManager();
  }

  // Of the one drive that offers it; null: none does.
  Portable Object() {
    ISILDevIndexList* found = nullptr;
    manager_->Scan(&found);
    const Owned<ISILDevIndexList> drives(found);
    const ISILDevIndex* index = nullptr;
    void* object = nullptr;
    for (unsigned i = 0; drives->GetDevIndex(&index, i) == ZOR_OK && !object; ++i) {
      manager_->CreateObj(&object, index, kInterfacePortableSsd);
    }
    return Portable(static_cast<ISIL_PortableSSD*>(object));
  }

  // With its state known.
  Portable Opened() {
    Portable portable = Object();
    EXPECT_TRUE(portable);
    EXPECT_EQ(portable->Init(false), 1);
    EXPECT_EQ(portable->CheckStatus(), 1);
    return portable;
  }

  int Mode() { return Opened()->GetMode(); }

 private:
  control::TestMachine mac_;
  Owned<ISILManager> manager_;
};

inline size_t CommandsSent() { return control::Run({"trace", kDrive}).size(); }

inline void Set(std::vector<std::string> options) {
  options.insert(options.begin(), {"drive", kDrive});
  control::Run(options);
}

// Switches a fault on: its words, then more of them.
inline void Fault(std::vector<std::string> words, const std::vector<std::string>& more = {}) {
  words.insert(words.begin(), "fault");
  words.insert(words.begin() + 2, kDrive);
  words.insert(words.end(), more.begin(), more.end());
  control::Run(words);
}
