// Internal drives, played: no plug-in makes the objects for their revert yet.

#include <gtest/gtest.h>

#include "Dev/BL/REVERTLOGIC/manager.h"
#include "Dev/ZOR/ZORCommon/open_objects.h"
#include "tests/support/freed_memory.h"

namespace {

// Plays three internal drives, so that the revert logic can run without hardware. The fixture is
// both the manager and the drive list that the logic is given: the logic takes an index from the
// list and hands it back to CreateObj, which knows the drive by the address of that index. The
// objects made there delete themselves on Release, so the PSID that a revert receives goes into
// the fixture's `given`, where the tests read it.
struct PlayedIndex : ISILDevIndex {
  eIntfType IntfType() const override { return NVME; }
  const char* DevPath() const override { return ""; }
  const char* Detail() const override { return ""; }
  uint32_t PhyDrvNo() const override { return 4; }
};

// Must be made with new, since Release deletes it. Either kind of support counts as security, so a
// drive with neither flag has none.
struct PlayedStatus : ISILDevSecurityStatus {
  PlayedStatus(bool tcg, bool class0) : tcg(tcg), class0(class0) {}
  void Release() override { delete this; }
  int Query() override { return 1; }
  bool IsSecuritySupported() override { return tcg || class0; }
  uint8_t IsClass0Supported() override { return class0; }
  bool IsTCGSupported() override { return tcg; }
  const bool tcg, class0;
};

// Writes through a reference because the object may be gone before the test looks. assign replaces
// what an earlier revert left.
struct PlayedRevert : ISILDevClass0Revert {
  explicit PlayedRevert(std::string& given) : given(given) {}
  void Release() override { delete this; }
  int Execute() override { return 1; }
  void SetPSID(const std::vector<uint8_t>& psid) override {
    given.assign(psid.begin(), psid.end());
  }
  std::string& given;
};

// Of its three drives the first is of Class 0, the second has TCG security, the third none.
class Revert : public testing::Test, public ISILManager, public ISILDevIndexList {
 protected:
  Revert() {
    IREVERTLOGIC* made = nullptr;
    EXPECT_EQ(GetNewREVERTLOGIC(&made), 1);
    logic.reset(made);
    logic->SetZOR(this, this);
  }

  // Does nothing: the test framework owns the fixture, not the logic that uses it.
  void Release() override {}
  unsigned GetCount() const override { return 3; }
  // The position isn't checked here; GetCount allows 0 to 2.
  eZOR_Err GetDevIndex(const ISILDevIndex** index, unsigned position) const override {
    *index = &drives_[position];
    return ZOR_OK;
  }
  eZOR_Err Init() override { return ZOR_OK; }
  eZOR_Err UnloadAll() override { return ZOR_OK; }
  eZOR_Err Scan(ISILDevIndexList**) override { return ZOR_FAILED; }
  eZOR_Err ScanWithPath(ISILDevIndexList**, const char*) override { return ZOR_FAILED; }
  eZOR_Err ScanCardReaders(ISILDevIndexList**) override { return ZOR_FAILED; }
  // The object is cast to its interface before it becomes a void pointer, because the receiver can
  // only read it back as that interface.
  eZOR_Err CreateObj(void** object, const ISILDevIndex* index, const char* id) const override {
    // Compares the text, as two pointers to equal names may differ.
    if (id == std::string(ISILDevSecurityStatus::kInterface)) {
      *object = static_cast<ISILDevSecurityStatus*>(
          new PlayedStatus(index == &drives_[1], index == &drives_[0]));
    } else if (id == std::string(ISILDevClass0Revert::kInterface)) {
      *object = static_cast<ISILDevClass0Revert*>(new PlayedRevert(given));
    } else {
      return ZOR_FAILED;
    }
    return ZOR_OK;
  }

  // No length goes along, so the text ends at its NUL.
  int SetPsid(const std::string& psid) {
    return logic->SetPSID(reinterpret_cast<const unsigned char*>(psid.c_str()));
  }

  Owned<IREVERTLOGIC> logic;
  // Mutable because CreateObj is const but hands out a reference for writing.
  mutable std::string given;  // to a drive that was reverted

 private:
  // All three say the same of themselves; only their addresses tell them apart.
  const PlayedIndex drives_[3];
};

}  // namespace

// The PSID is set once, before any drive is chosen, and has to outlast the changes of drive and
// the two reverts that don't take place.
TEST_F(Revert, GoesByWhatItsOwnDriveCanDo) {
  EXPECT_EQ(SetPsid("ABC"), IREVERTLOGIC::kAccepted);
  logic->SetDiskIndex(0);
  EXPECT_EQ(logic->CheckPSIDRevertSupported(), 1);
  for (const auto& [disk, result] :
       {std::pair(1, IREVERTLOGIC::kFailed), {2, IREVERTLOGIC::kNothingDone}}) {
    logic->SetDiskIndex(static_cast<unsigned char>(disk));
    EXPECT_EQ(logic->DoPSIDRevert(), result);
    EXPECT_EQ(given, "");
  }
  logic->SetDiskIndex(0);
  logic->DoPSIDRevert();
  EXPECT_EQ(given, "ABC");
}

// Small letters become capitals. A wrong character ends the reading, but what came before it
// stays: "AB-D" leaves "AB". After 32 characters nothing more is looked at, so the "-" in 33rd
// place does no harm.
TEST_F(Revert, TakesThePsidAsItIsPrinted) {
  const struct {
    std::string psid;
    int result;
    std::string given;
  } cases[] = {
      {"aZ09", IREVERTLOGIC::kAccepted, "AZ09"},
      {"AB-D", IREVERTLOGIC::kInvalidCharacter, "AB"},
      {std::string(32, 'x') + "-", IREVERTLOGIC::kAccepted, std::string(32, 'X')},
  };
  logic->SetDiskIndex(0);
  for (const auto& [psid, result, expected] : cases) {
    EXPECT_EQ(SetPsid(psid), result);
    logic->DoPSIDRevert();
    EXPECT_EQ(given, expected);
  }
}

#ifdef WATCHES_FREED_MEMORY
TEST_F(Revert, KeepsNoPsidInMemory) {
  const FreedMemory freed("HIJKLMNOPQRSTUVWXYZ");
  // The second PSID is as long as the first, then a single character, which would leave the rest
  // of the first behind if it were merely written over. The search is for capitals, as the logic
  // turns the letters into them.
  for (const char* last : {"abcdefghijklmnopqrstuvwxyz", "1"}) {
    IREVERTLOGIC* made = nullptr;
    EXPECT_EQ(GetNewREVERTLOGIC(&made), 1);
    logic.reset(made);
    SetPsid("abcdefghijklmnopqrstuvwxyz");
    SetPsid(last);
    // The object has to be freed before the count, so that its own memory is searched too.
    logic.reset();
    EXPECT_EQ(freed.Traces(), 0) << last;
  }
}
#endif
