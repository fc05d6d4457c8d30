// What the product's own flasher makes of the storage layer's answers.

#include <gmock/gmock.h>

#include "Dev/Foun/loaded_library.h"
#include "Dev/ZOR/ZORCommon/device_objects.h"
#include "outside/include/fwflash.h"
#include "tests/support/played_storage.h"
#include "tests/support/service.h"

namespace {

// Serves every drive with an update that ends like this.
struct Answering : PlayedStorageManager, ISILDevFWUpdate {
  void Release() override {}
  eZOR_Err CreateObj(void** object, const ISILDevIndex*, const char*) const override {
    *object = static_cast<ISILDevFWUpdate*>(const_cast<Answering*>(this));
    return ZOR_OK;
  }
  int Execute() override { return answer; }
  void SetFWFileBuffer(const unsigned char*) override {}
  void SetFWFileSize(unsigned) override {}

  int answer = 0;
};

TEST(MultiBinaryFlasher, HasResultsOfItsOwn) {
  const Service service({"sata"});
  const auto flasher = LoadObject<CreateFlasherFunction>("FWFLASH", "CreateNew_FWUPDATE");
  EXPECT_TRUE(flasher->IsMultiBinarySupportSSD());
  EXPECT_EQ(flasher->UpdateFirmware(0, nullptr, 0, nullptr), 2) << "knows no drives";
  Answering manager;
  flasher->SetZOR(&manager, &service.List());
  std::vector<int> results;
  for (manager.answer = 0; manager.answer < 22; ++manager.answer)
    results.push_back(flasher->UpdateFirmware(0, nullptr, 0, nullptr));
  EXPECT_THAT(results, testing::ElementsAre(2, 1, 2, 2, 2, 9, 10, 2, 2, 2, 2, 11, 12, 13, 14, 15,
                                            16, 17, 18, 19, 20, 2));
  EXPECT_EQ(flasher->UpdateFirmware(99, nullptr, 0, nullptr), 2);
}

}  // namespace
