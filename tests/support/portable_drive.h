// Portable drives as the service uses them: with a new object for each request.

#pragma once

#include <gtest/gtest.h>

#include <algorithm>

#include "Dev/Foun/release.h"
#include "Dev/ZOR/ZORCommon/portable_ssd.h"
#include "tests/support/machine.h"

using Portable = Owned<ISIL_PortableSSD>;

// With its state known.
inline Portable Ready(Portable portable, bool hasReader = false) {
  EXPECT_TRUE(portable);
  EXPECT_EQ(portable->Init(hasReader), 1);
  EXPECT_EQ(portable->CheckStatus(), 1);
  return portable;
}

// What a test that runs with several drives is called after.
inline std::string DriveName(const testing::TestParamInfo<std::string>& drive) {
  std::string name = drive.param;
  name.erase(std::remove(name.begin(), name.end(), '-'), name.end());
  return name;
}

// An image for the secure area.
inline constexpr unsigned long kImageSize = 3 << 20;
inline constexpr unsigned kImageVersion = 0x00010203;

// Ends with the step that fails; the answer is its result.
inline int WriteImage(ISIL_PortableSSD& portable) {
  int result = portable.ShadowAreaBegin(kImageSize, true);
  const unsigned long step = portable.GetChunkSize();
  for (unsigned long offset = 0; result == 1 && offset < kImageSize; offset += step) {
    Bytes chunk(step, static_cast<unsigned char>(offset / step));
    result = portable.ShadowAreaWrite(offset, chunk);
  }
  Bytes version = {'V', 0, 1, 2, 3, 0, 0, 'V'}, trailer(258, 0xAA);
  if (result == 1) result = portable.ShadowAreaEnd();
  if (result == 1) result = portable.ShadowAreaVerify(kImageSize);
  return result == 1 ? portable.ShadowAreaFinish(version, trailer) : result;
}
