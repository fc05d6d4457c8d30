/*
 * Hands two firmware images to the flasher of the recordflash library and reads back the disk,
 * length and digest it has recorded.
 */
#include <gtest/gtest.h>
#include <openssl/sha.h>

#include "Dev/Foun/loaded_library.h"
#include "outside/include/fwflash.h"
#include "tests/support/machine.h"

TEST(RecordingFlasher, KeepsWhatADriveWouldHaveTaken) {
  const control::TestMachine mac;
  const auto flasher = LoadObject<CreateFlasherFunction>("recordflash", "CreateNew_FWUPDATE");
  EXPECT_FALSE(flasher->IsMultiBinarySupportSSD());
  const Bytes image(1000, 7);
  EXPECT_EQ(flasher->UpdateFirmware(3, image.data(), image.size(), ""), 1);
  Macctl("set flash.result 9");
  // An empty image is recorded too, and the result set beforehand is returned.
  EXPECT_EQ(flasher->UpdateFirmware(4, image.data(), 0, ""), 9);

  // Holds the 32 raw bytes, not hexadecimal text, as the record does.
  std::string digest(32, 0);
  SHA256(image.data(), image.size(), reinterpret_cast<unsigned char*>(digest.data()));
  const auto records = control::Records("flash");
  ASSERT_EQ(records.size(), 2u);
  EXPECT_EQ(records[0]["disk"].asInt(), 3);
  EXPECT_EQ(records[0]["length"].asInt(), 1000);
  EXPECT_EQ(records[0]["digest"].asString(), digest);
}
