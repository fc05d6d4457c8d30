// TCG sessions of the USB-NVMe drive: bytes, rights, transactions, set-up and revert.

#include "host.h"

using namespace host;
using namespace drives::tcg;

namespace {

const std::string kDrive = "usb-nvme";
constexpr Id kActivate = 0x0000000600000203, kRevert = 0x0000000600000202;

std::string Printed(const char* key) { return Shown(kDrive)["options"][key].asString(); }

}  // namespace

TEST(Tokens, TakeAnyLengthAndRefuseWhatBreaksOff) {
  const struct {
    Bytes text;
    std::uint64_t number;
    std::string bytes;
  } kAccepted[] = {
      {"3F"_b, 63, ""},
      {"8140"_b, 64, ""},
      {"8400001001"_b, 0x1001, ""},
      {"C00105"_b, 5, ""},
      {"A3414243"_b, 0, "ABC"},
      {"D003414243"_b, 0, "ABC"},
      {"E2000003414243"_b, 0, "ABC"},
  };
  for (const auto& one : kAccepted) {
    const Item item = Reader(std::string(one.text.begin(), one.text.end())).Next();
    EXPECT_EQ(item.number, one.number);
    EXPECT_EQ(item.bytes, one.bytes);
  }
  for (const Bytes& text :
       {"A34142"_b, "F001"_b, "F20102"_b, "E2FFFFFF"_b, "F9"_b, Bytes(100, 0xF0)})
    EXPECT_THROW(Reader(std::string(text.begin(), text.end())).Next(), BadTokens);
  EXPECT_EQ(Encode(Item::Bytes(std::string(300, 'x'))).substr(0, 2), "\xD1\x2C");
}

TEST(Tcg, AnswersASessionStartByteForByte) {
  control::TestMachine mac({kDrive});
  const Bytes nothing = Page({{4, "1001"_b}});
  Bytes start = Page({{4, "1001"_b},
                      {16, "0000004C"_b},
                      {40, "00000034"_b},
                      {52, "0000002F"_b},  // no length that fits the others
                      {56, "F8A800000000000000FFA8000000000000FF02"_b},
                      {75, "F08169A8000002050000000101F1F9F0000000F1"_b}});
  ASSERT_EQ(SecurityOut(kDrive, 1, 0x1001, start), "good");
  EXPECT_EQ(SecurityIn(kDrive, 1, 0x1001, 512).data, nothing);

  start[55] = 0x27;
  ASSERT_EQ(SecurityOut(kDrive, 1, 0x1001, start), "good");
  EXPECT_EQ(SecurityIn(kDrive, 1, 0x1001, 512).data,
            Page({{4, "1001"_b},
                  {16, "00000048"_b},
                  {40, "00000030"_b},
                  {52, "00000022"_b},
                  {56, "F8A800000000000000FFA8000000000000FF03"_b},
                  {75, "F081698400001001F1F9F0000000F1"_b}}));
  EXPECT_EQ(SecurityIn(kDrive, 1, 0x1001, 512).data, nothing);  // handed out once
}

TEST(Tcg, DiscoveryTellsTheState) {
  control::TestMachine mac({kDrive});
  const struct {
    const char* mode;
    int flags;
  } kModes[] = {{"0", 0x09}, {"2", 0x0B}, {"3", 0x3B}, {"4", 0x1F}};
  for (const auto& [mode, flags] : kModes) {
    control::Run({"drive", kDrive, std::string("mode=") + mode, "password=secret"});
    const Bytes page = SecurityIn(kDrive, 1, 1, 512).data;
    EXPECT_EQ(page[52], flags) << "mode " << mode;
    EXPECT_EQ(Bytes(page.begin() + 64, page.begin() + 72), "0203101010010001"_b);
  }
}

TEST(Tcg, OpensSessionsForThoseWhoProveThemselves) {
  control::TestMachine mac({kDrive});
  Macctl("drive " + kDrive + " mode=3 password=secret");
  const struct {
    Id sp, authority;
    std::string password;
    int status;
  } kStarts[] = {
      {kLockingSp, 0, "", 0},
      {kLockingSp, kAdmin1, "", 0},  // without a password it is anybody's
      {kLockingSp, kAdmin1, "secret", 0},
      {kLockingSp, kAdmin2, "secret", 0},
      {kLockingSp, kAdmin1, "Secret", 1},
      {kLockingSp, kUser1, "secret", 1},
      {kLockingSp, kSid, "secret", 1},
      {kAdminSp, kPsid, Printed("psid"), 0},
      {kAdminSp, kSid, Printed("msid"), 1},  // replaced at set-up
      {kRange, 0, "", 0x0C},
  };
  for (const auto& start : kStarts) {
    Tcg tcg(kDrive);
    EXPECT_EQ(tcg.Start(start.sp, start.authority, start.password), start.status)
        << std::hex << start.authority << ' ' << start.password;
    if (start.status == 0) {
      EXPECT_TRUE(tcg.End());
    }
  }
  Macctl("drive " + kDrive + " mode=0");
  EXPECT_EQ(Tcg(kDrive).Start(kLockingSp), 0x0C);
  EXPECT_EQ(Tcg(kDrive).Start(kAdminSp, kSid, Printed("msid")), 0);
}

TEST(Tcg, ForgottenSessionKeepsTheDriveBusyUntilTheStackReset) {
  control::TestMachine mac({kDrive});
  Tcg killed(kDrive), next(kDrive);
  ASSERT_EQ(killed.Start(kLockingSp), 0);
  EXPECT_EQ(next.Start(kLockingSp), 3);
  EXPECT_EQ(SecurityOut(kDrive, 2, 0x1001, "1001000000000002"_b), "good");
  EXPECT_EQ(SecurityIn(kDrive, 2, 0x1001, 512).data,
            Page({{0, "1001"_b}, {4, "00000002"_b}, {10, "0004"_b}}));
  EXPECT_EQ(next.Start(kLockingSp), 0);
  EXPECT_EQ(killed.Exchange("\xFA"), "");  // its numbers are those of no session
}

TEST(Tcg, TooManyWrongPasswordsLockOutUntilPowerUp) {
  control::TestMachine mac({kDrive});
  Macctl("drive " + kDrive + " mode=3 password=secret tries=2");
  EXPECT_EQ(Tcg(kDrive).Start(kLockingSp, kAdmin1, "wrong"), 1);
  EXPECT_EQ(Tcg(kDrive).Start(kLockingSp, kAdmin1, "wrong"), 1);
  EXPECT_EQ(Tcg(kDrive).Start(kLockingSp, kAdmin1, "secret"), 0x12);
  Macctl("relink " + kDrive);
  control::AdvanceClock(std::chrono::seconds(2));
  EXPECT_EQ(Tcg(kDrive).Start(kLockingSp, kAdmin1, "secret"), 0x12);
  Macctl("cycle " + kDrive);
  control::AdvanceClock(std::chrono::seconds(2));
  EXPECT_EQ(Tcg(kDrive).Start(kLockingSp, kAdmin1, "secret"), 0);
}

TEST(Tcg, RightsOfAnybodyAndOfAdmins) {
  control::TestMachine mac({kDrive});
  Macctl("drive " + kDrive + " mode=3 password=secret");
  const struct {
    Id object;
    std::uint64_t column;
    bool readable;
    int byAnybody, byAdmin;  // status of setting it to 1
  } kCells[] = {
      {kAdmin1, kEnabled, true, 1, 0},         {kUser1, kEnabled, true, 0, 0},
      {kRange, kReadLockEnabled, true, 1, 0},  {kRange, kReadLocked, true, 1, 0},
      {kMbr, kMbrEnabled, true, 1, 0},         {kMbr, kMbrDone, true, 1, 0},
      {kMsidPassword, kPassword, false, 1, 1}, {kRange, 99, false, 1, 1},
  };
  for (const bool admin : {false, true}) {
    Tcg tcg(kDrive);
    ASSERT_EQ(tcg.Start(kLockingSp, admin ? kAdmin1 : 0, admin ? "secret" : ""), 0);
    for (const auto& cell : kCells) {
      EXPECT_EQ(tcg.Get(cell.object, cell.column).has_value(), cell.readable)
          << std::hex << cell.object;
      EXPECT_EQ(tcg.Set(cell.object, cell.column, 1), admin ? cell.byAdmin : cell.byAnybody)
          << std::hex << cell.object << '.' << cell.column;
    }
    EXPECT_FALSE(tcg.Get(kAdmin1Password, kPassword));
    EXPECT_EQ(tcg.Set(kUser1, kName, Item::Bytes(std::string(33, 'x'))), 0x0C);
    tcg.End();
  }
}

// As a first set-up goes: the admin's password is the one that the owner had before the transaction
// replaced it.
TEST(Tcg, SetUpInOneTransactionAndRevert) {
  control::TestMachine mac({kDrive});
  Macctl("drive " + kDrive + " mode=0 area=7");
  const std::string msid = Printed("msid");
  Tcg tcg(kDrive);
  const auto setUp = [&](char ending) {
    ASSERT_EQ(tcg.Start(kAdminSp, kSid, msid), 0);
    ASSERT_EQ(tcg.Exchange(std::string("\xFB\x00", 2)), std::string("\xFB\x00", 2));
    ASSERT_EQ(tcg.Method(kLockingSp, kActivate), 0);
    ASSERT_EQ(tcg.Set(kSidPassword, kPassword, Item::Bytes("owner")), 0);
    ASSERT_EQ(tcg.Exchange({'\xFC', ending}), std::string({'\xFC', ending}));
    ASSERT_TRUE(tcg.End());
  };
  setUp(1);  // undone
  EXPECT_EQ(tcg.Start(kLockingSp), 0x0C);
  setUp(0);
  EXPECT_EQ(tcg.Start(kAdminSp, kSid, msid), 1);
  ASSERT_EQ(tcg.Start(kLockingSp, kAdmin1, msid), 0);
  EXPECT_EQ(tcg.ReadStore(0, 11), std::string("\0\0\0\x01V\0\0\0\x07\0\0V", 12));
  ASSERT_TRUE(tcg.End());

  ASSERT_EQ(tcg.Start(kAdminSp, kPsid, Printed("psid")), 0);
  ASSERT_EQ(tcg.Method(kAdminSp, kRevert), 0);
  EXPECT_EQ(tcg.Exchange("\xFA"), "");
  tcg.tsn = 0;
  EXPECT_EQ(Shown(kDrive)["mode"].asInt(), 0);
  setUp(0);
}

TEST(Tcg, SessionThatEndsInATransactionChangesNothing) {
  control::TestMachine mac({kDrive});
  const std::function<void(Tcg&)> kEnds[] = {
      [](Tcg& tcg) { tcg.End(); },
      [](Tcg&) { SecurityOut(kDrive, 2, 0x1001, "1001000000000002"_b); },
      [](Tcg&) {
        Macctl("relink " + kDrive);
        control::AdvanceClock(std::chrono::seconds(2));
      }};
  for (const auto& end : kEnds) {
    Tcg tcg(kDrive);
    ASSERT_EQ(tcg.Start(kLockingSp), 0);
    tcg.Exchange(std::string("\xFB\x00", 2));
    ASSERT_EQ(tcg.Set(kUser1, kEnabled, 1), 0);
    end(tcg);
    ASSERT_EQ(tcg.Start(kLockingSp), 0);
    EXPECT_EQ(tcg.Get(kUser1, kEnabled)->number, 0u);
    tcg.End();
  }
}

TEST(Tcg, DataStoreKeepsItsBounds) {
  control::TestMachine mac({kDrive});
  Macctl("drive " + kDrive + " mode=3 password=secret name=Blue");
  Tcg tcg(kDrive);
  ASSERT_EQ(tcg.Start(kLockingSp, kAdmin1, "secret"), 0);
  EXPECT_EQ(tcg.ReadStore(0, 19), std::string("\x01\0\x03\0\0\0\0\0\0\0\0\0\0\x02\x01\0Blue", 20));
  const auto write = [&](std::uint64_t offset, const std::string& bytes) {
    const Item parameters =
        Item::List({Item::Named(0, Item::Number(offset)), Item::Named(1, Item::Bytes(bytes))});
    return tcg.Call(kDataStore, 0x0000000600000017, Encode(parameters));
  };
  EXPECT_EQ(write(4094, "xy"), 0);
  EXPECT_EQ(write(4095, "xy"), 0x0C);
  EXPECT_EQ(tcg.ReadStore(0, 4095).substr(4092), std::string("\0\0xy", 4));
  EXPECT_EQ(tcg.ReadStore(4095, 4096), "refused");
}
