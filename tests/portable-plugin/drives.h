// Portable drives on USB as the service uses them: found by a scan, and a new object for each
// request.

#pragma once

#include "Dev/ZOR/ZORCommon/portable_ssd.h"
#include "tests/support/service.h"

using Portable = Owned<ISIL_PortableSSD>;

// With its state known.
inline Portable Opened(const Service& service, const ISILDevIndex& index) {
  auto portable = service.Make<ISIL_PortableSSD>(index, kInterfacePortableSsd);
  EXPECT_TRUE(portable) << index.DevPath();
  EXPECT_EQ(portable->Init(false), 1) << index.DevPath();
  EXPECT_EQ(portable->CheckStatus(), 1) << index.DevPath();
  return portable;
}
