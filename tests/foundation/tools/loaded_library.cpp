#include "Dev/Foun/loaded_library.h"

#include <gtest/gtest.h>

#include "Dev/CPL/manager.h"
#include "Dev/CPL/system.h"
#include "Dev/Foun/module_loader.h"

namespace {

bool PlatformIsLoaded() {
  return OSAL::LibraryUtilsImplMac::GetModuleLibraryHandle("HOSTOPS") != nullptr;
}

}  // namespace

TEST(LoadedLibrary, ObjectGoesBeforeItsLibrary) {
  std::shared_ptr<ICPLManager> last;
  {
    auto platform = LoadObject<CreatePlatformManagerFunction>("HOSTOPS", "CreateNew_CPL_Manager");
    ASSERT_TRUE(platform);
    EXPECT_TRUE(Make<ICPLSystem>(*platform));
    last = Share(std::move(platform));
  }
  EXPECT_TRUE(PlatformIsLoaded());
  last.reset();
  EXPECT_FALSE(PlatformIsLoaded());
}

TEST(LoadedLibrary, WhatIsMissingGivesNothing) {
  EXPECT_FALSE(LoadObject<CreatePlatformManagerFunction>("NOTHERE", "CreateNew_CPL_Manager"));
  EXPECT_FALSE(LoadObject<CreatePlatformManagerFunction>("HOSTOPS", "NoSuchFactory"));
  EXPECT_FALSE(PlatformIsLoaded());
}
