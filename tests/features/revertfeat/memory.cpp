// The PSID leaves no trace in memory but in the messages that carry it.

#include "Dev/Foun/loaded_library.h"
#include "Dev/Foun/texts.h"
#include "tests/support/feature_host.h"
#include "tests/support/freed_memory.h"
#include "tests/support/service.h"

#ifdef WATCHES_FREED_MEMORY

namespace {

struct Host : PlayedHost {
  ISILManager* GetZORManager() override { return &service.Manager(); }
  ISILDevIndexList* GetDevIndexList() override { return &service.List(); }
  Service service{{"sata", "usb-nvme"}};
};

// The command has small letters, so capitals are the plug-in's own.
TEST(Memory, KeepsNoPsid) {
  Host host;
  const unsigned internal = host.service.PlaceOf("sata"),
                 portable = host.service.PlaceOf("usb-nvme");
  host.drives.drives.resize(3);
  host.drives.drives[portable].portable = true;
  auto feature = LoadObject<int (*)(IFeatCommonObj**)>("REVERTFEAT", "CreateNewObject");
  host.Wire(*feature);
  const std::string psid = Macctl("drive usb-nvme")["options"]["psid"].asString();
  const auto revert = [&, small = tp_strutils::LowerCase(psid)](unsigned disk) {
    const std::string command = R"({"PR_CMD_TYPE":2,"PR_DISK_INDEX":)" + std::to_string(disk) +
                                R"(,"PR_PSID":")" + small + "\"}";
    EXPECT_EQ(feature->ProcessCmd(command.c_str()), 1);
  };
  {
    const FreedMemory freed(psid);
    revert(internal);
    EXPECT_EQ(freed.Traces(), 0);
  }
  revert(portable);
  EXPECT_THAT(host.Heard().back().json, testing::HasSubstr(psid)) << "the image is asked for";
  const FreedMemory freed(psid);
  feature = {};
  EXPECT_EQ(freed.Traces(), 0);
}

}  // namespace

#endif
