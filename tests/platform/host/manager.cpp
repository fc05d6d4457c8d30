// The manager, and the order of the operations that other libraries call by their place.

#include <gtest/gtest.h>

#include <cstring>

#include "tests/platform/host/objects.h"

namespace {

// Copies the member pointer's two words and divides the first by the pointer size, which drops the
// added one: with 8-byte pointers, slot 3 is stored as 25, and 25 / 8 = 3.
template <class Operation>
size_t SlotOf(Operation operation) {
  static_assert(sizeof operation == 2 * sizeof(size_t));
  size_t words[2];  // a virtual function is named by its offset in the table, plus one
  std::memcpy(words, &operation, sizeof words);
  return words[0] / sizeof(void*);
}

}  // namespace

TEST(PlatformManager, MakesNothingForAnIdThatIsNotExact) {
  const Owned<ICPLManager> manager(CreateNew_CPL_Manager());
  for (const char* id :
       {"{617A4388-489A-476B-B95E-51558025849A}", "617a4388-489a-476b-b95e-51558025849a",
        "{617a4388-489a-476b-b95e-51558025849a} ", "", (const char*)nullptr}) {
    // The address of a local can be neither null nor a new object, so a write of either kind to
    // the caller's pointer would show.
    int untouched = 0;
    void* object = &untouched;
    EXPECT_EQ(manager->CreateOSALObj(&object, id), 2);
    EXPECT_EQ(object, &untouched);
  }
}

TEST(PlatformManager, ACopyErrorOutlivesTheObjectsCreation) {
  const Owned<ICPLManager> manager(CreateNew_CPL_Manager());
  errno = ENOSPC;
  void* object = nullptr;
  ASSERT_EQ(manager->CreateOSALObj(&object, kCPLDisk), 1);
  EXPECT_EQ(errno, ENOSPC);
  // No Owned holds this raw pointer, so it has to be released by hand.
  static_cast<ICPLDisk*>(object)->Release();
}

// A virtual function put in or moved shifts the slots behind it, and callers that go by place
// would then reach the wrong one.
TEST(PlatformInterfaces, OperationsKeepTheirPlaces) {
  EXPECT_EQ(SlotOf(&ICPLManager::CreateOSALObj), 3u);
  EXPECT_EQ(SlotOf(&ICPLSystem::SetRIRABetterPerformanceState), 17u);
  EXPECT_EQ(SlotOf(&ICPLPSSDAppMgmt::StartRIRATaskScheduler), 6u);
  EXPECT_EQ(SlotOf(&ICPLDisk::RefreshDisk), 15u);
  EXPECT_EQ(SlotOf(&ICPLDisk::CreateFilesAndFlushInVolume), 22u);
  EXPECT_EQ(SlotOf(&ICPLDisk::HasFullPhotosAccess), 61u);
}
