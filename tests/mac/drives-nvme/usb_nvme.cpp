// The USB-NVMe drive as a disk: locking, tunnel, firmware, erase, secure area, fingerprint reader.

#include "host.h"
#include "mac/drives/firmware.h"

using namespace host;
using namespace drives::tcg;

namespace {

const std::string kDrive = "usb-nvme", kFinger = "usb-nvme-finger";

void Leave(const std::string& how, const std::string& drive = kDrive) {
  Macctl(how + " " + drive);
  control::AdvanceClock(std::chrono::seconds(3));
}

std::string ReadBlock() { return In(kDrive, "88000000000000000000000000010000"_b, 512).outcome; }
std::int64_t ReadRaw(std::uint64_t offset = 0) {
  Bytes data(512);
  return drives::Read(kDrive, offset, data.data(), data.size());
}

Bytes TunnelBlock(std::uint8_t opcode, std::uint8_t phase, std::uint8_t way, std::size_t length) {
  Bytes block = {opcode, 0x5A, phase, 0, way, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
  drives::PutBig(&block[10], 4, length);
  return block;
}

// One tunnelled command: type and code of its completion, or the phase that failed.
std::string Tunnel(const NvmeEntry& entry, const Bytes& out = {}, std::size_t in = 0) {
  const NvmeCommand command = entry;
  const std::uint8_t way = in ? 1 : out.empty() ? 0 : 2;
  std::string outcome = Out(kDrive, TunnelBlock(0xEA, 0x80, way, 64),
                            Bytes(command.submission.begin(), command.submission.end()))
                            .outcome;
  if (outcome != "good") return "1: " + outcome;
  outcome = way == 1
                ? In(kDrive, TunnelBlock(0xEB, 0x81, way, in), in).outcome
                : Out(kDrive, TunnelBlock(way ? 0xEA : 0xEB, 0x81, way, out.size()), out).outcome;
  if (outcome != "good") return "2: " + outcome;
  const Answer completion = In(kDrive, TunnelBlock(0xEB, 0x82, way, 16), 16);
  return completion.outcome == "good" ? StatusOf(&completion.data[12]) : "3: " + completion.outcome;
}

}  // namespace

TEST(UsbNvme, LocksWithItsPowerAndNotWithItsLink) {
  control::TestMachine mac({kDrive});
  Macctl("drive " + kDrive + " mode=3 password=secret area=1");
  Leave("relink");
  EXPECT_EQ(ReadBlock(), "good");
  EXPECT_EQ(ReadRaw(), 512);

  Leave("cycle");
  EXPECT_EQ(ReadBlock(), "7/20/02");
  EXPECT_EQ(ReadRaw(), 512);  // of the secure area
  EXPECT_EQ(ReadRaw(3 << 20), 0);

  Tcg tcg(kDrive);
  ASSERT_EQ(tcg.Start(kLockingSp, kAdmin1, "secret"), 0);
  EXPECT_EQ(tcg.Set(kRange, kReadLocked, 0), 0);
  EXPECT_EQ(tcg.Set(kRange, kWriteLocked, 0), 0);
  EXPECT_EQ(tcg.Set(kMbr, kMbrDone, 1), 0);
  ASSERT_TRUE(tcg.End());
  EXPECT_EQ(ReadBlock(), "good");
  EXPECT_EQ(ReadRaw(3 << 20), 0);  // nothing new is shown before the relink
  Leave("relink");
  EXPECT_EQ(ReadRaw(3 << 20), 512);

  ASSERT_EQ(tcg.Start(kLockingSp, kAdmin1, "secret"), 0);
  EXPECT_EQ(tcg.Set(kRange, kReadLocked, 1), 0);
  EXPECT_EQ(ReadRaw(), -EACCES);
}

TEST(UsbNvme, ReadsAndWritesSectors) {
  control::TestMachine mac({kDrive});
  Macctl("drive " + kDrive + " bad=2000 badWrite=3000");
  const auto block = [](std::uint8_t opcode, std::uint64_t first, std::uint64_t count) {
    Bytes cdb(16);
    cdb[0] = opcode;
    drives::PutBig(&cdb[2], 8, first);
    drives::PutBig(&cdb[10], 4, count);
    return cdb;
  };
  const struct {
    std::uint8_t opcode;
    std::uint64_t first, count;
    const char* outcome;
  } kMoves[] = {{0x8A, 1000, 4, "good"},        {0x88, 1000, 4, "good"},
                {0x88, 1999, 4, "3/11/00"},     {0x8A, 1999, 4, "good"},  // a write cures
                {0x88, 1999, 4, "good"},        {0x8A, 3000, 1, "3/0C/00"},
                {0x88, 16777215, 2, "5/21/00"}, {0x88, ~0ull, 2, "5/21/00"},
                {0x88, 0, 256, "good"},         {0x88, 0, 257, "5/24/00"}};
  for (const auto& move : kMoves) {
    const Bytes data(move.count * 512, 0x5C);
    const Answer answer =
        Send(kDrive, block(move.opcode, move.first, move.count), data, move.opcode == 0x8A ? 1 : 2);
    EXPECT_EQ(answer.outcome, move.outcome) << move.first << '+' << move.count;
    if (move.first == 1000) {
      EXPECT_EQ(answer.data, data);
    }
  }
  const Answer cut = In(kDrive, block(0x88, 1000, 4), 700);
  EXPECT_EQ(cut.outcome, "good");
  EXPECT_EQ(cut.data, Bytes(700, 0x5C));
}

TEST(UsbNvme, TunnelTakesItsPhasesInOrder) {
  control::TestMachine mac({kDrive});
  const Bytes entry = Page(64, {{0, "06"_b}, {40, "01"_b}});
  EXPECT_EQ(Tunnel({0x06, 1}, {}, 4096), "0/00");
  EXPECT_EQ(Tunnel({0x7F}), "0/01");  // refused by the drive, not by the bridge
  EXPECT_EQ(In(kDrive, TunnelBlock(0xEB, 0x81, 1, 4096), 4096).outcome, "5/2C/00");
  EXPECT_EQ(In(kDrive, TunnelBlock(0xEB, 0x82, 1, 16), 16).outcome, "5/2C/00");
  ASSERT_EQ(Out(kDrive, TunnelBlock(0xEA, 0x80, 1, 64), entry).outcome, "good");
  EXPECT_EQ(Out(kDrive, TunnelBlock(0xEB, 0x81, 0, 0), {}).outcome, "5/2C/00");
  EXPECT_EQ(Out(kDrive, TunnelBlock(0xEA, 0x80, 1, 64), Bytes(63)).outcome, "5/24/00");
}

TEST(UsbNvme, FirmwareComesIntoUseWhenItIsAskedTo) {
  control::TestMachine mac({kDrive});
  const auto revision = [] { return Shown(kDrive)["options"]["firmware"].asString(); };
  const std::string old = revision();
  const auto load = [&](const char* name, std::uint32_t action) {
    const Bytes image = drives::MakeFirmware(Text(name), 8192);
    for (std::uint32_t at : {0, 4096})
      EXPECT_EQ(Tunnel({0x11, 1023, at / 4}, Bytes(&image[at], &image[at] + 4096)), "0/00");
    return Tunnel({0x10, action << 3});
  };
  EXPECT_EQ(Tunnel({0x10, 3 << 3}), "1/07");  // nothing to use
  EXPECT_EQ(load("STORED11", 0), "0/00");
  EXPECT_EQ(revision(), old);
  EXPECT_EQ(load("ATONCE22", 3), "0/00");
  EXPECT_EQ(revision(), "ATONCE22");
  EXPECT_EQ(load("LATER333", 1), "0/00");
  EXPECT_EQ(revision(), "ATONCE22");
  Leave("relink");
  EXPECT_EQ(revision(), "LATER333");

  Bytes spoiled = drives::MakeFirmware(Text("SPOILED4"), 4096);
  ++spoiled.back();
  EXPECT_EQ(Tunnel({0x11, 1023, 0}, spoiled), "0/00");
  EXPECT_EQ(Tunnel({0x11, 1023, 4096}, spoiled), "0/02");  // a gap
  EXPECT_EQ(Tunnel({0x10, 3 << 3}), "1/07");
  EXPECT_EQ(Tunnel({0x11, 1023, 0}, Bytes(4096, 0x42)), "0/00");  // no firmware at all
  EXPECT_EQ(Tunnel({0x10, 3 << 3}), "1/07");
  EXPECT_EQ(revision(), "LATER333");
}

TEST(UsbNvme, EraseTakesAllUserDataButNotFromALockedDrive) {
  control::TestMachine mac({kDrive});
  const Bytes data(512, 0x77), write = "8A000000000000001000000000010000"_b;
  ASSERT_EQ(Out(kDrive, write, data).outcome, "good");
  Macctl("drive " + kDrive + " mode=4 password=secret");
  EXPECT_EQ(Tunnel({0x80, 1 << 9}), "2/86");
  Macctl("drive " + kDrive + " mode=2");
  EXPECT_EQ(In(kDrive, "88000000000000001000000000010000"_b, 512).data, data);
  EXPECT_EQ(Tunnel({0x80, 0}), "0/02");
  EXPECT_EQ(Tunnel({0x80, 1 << 9}), "0/00");
  EXPECT_EQ(In(kDrive, "88000000000000001000000000010000"_b, 512).data, Bytes(512));
}

TEST(UsbNvme, TakesASecureAreaWhileThereIsNoPassword) {
  control::TestMachine mac({kDrive});
  const Bytes begin = Page({{0, "01"_b}, {16, "01"_b}, {32, "01"_b}});
  const Bytes finish = Page({{0, "03"_b}, {48, "5600000009010256"_b}});
  const auto control = [](const Bytes& page) { return SecurityOut(kDrive, 0xFD, 3, page); };
  const auto stored = [] {
    Tcg tcg(kDrive);
    EXPECT_EQ(tcg.Start(kLockingSp), 0);
    const std::string record = tcg.ReadStore(3, 11);
    tcg.End();
    return record;
  };
  EXPECT_EQ(SecurityOut(kDrive, 0xFD, 4, Bytes(32768)), "5/24/00");
  ASSERT_EQ(control(begin), "good");
  for (int chunk = 0; chunk < 32; ++chunk) {
    EXPECT_EQ(control(Page({{0, "02"_b}})), "5/24/00");
    ASSERT_EQ(SecurityOut(kDrive, 0xFD, 4, Bytes(32768, 0xAB)), "good");
  }
  EXPECT_EQ(SecurityOut(kDrive, 0xFD, 4, Bytes(32768)), "5/24/00");
  ASSERT_EQ(control(Page({{0, "02"_b}})), "good");
  EXPECT_EQ(stored(), std::string(9, '\0'));
  ASSERT_EQ(control(finish), "good");
  EXPECT_EQ(stored(), std::string("\x01V\0\0\0\x09\x01\x02V", 9));

  Macctl("drive " + kDrive + " mode=4 password=secret");
  EXPECT_EQ(control(begin), "5/24/00");
  Leave("relink");
  Bytes shown(512);
  EXPECT_EQ(drives::Read(kDrive, 4096, shown.data(), shown.size()), 512);
  EXPECT_EQ(shown, Bytes(512, 0xAB));
}

TEST(UsbNvme, FingerprintReaderReplacesItsStatusAtOnce) {
  control::TestMachine mac({kDrive, kFinger});
  const auto look = [](int times) {
    std::vector<int> seen;
    while (times--) seen.push_back(SecurityIn(kFinger, 0xF0, 3, 4).data[0]);
    return seen;
  };
  const Bytes slot = "03000000"_b;
  EXPECT_EQ(look(1), std::vector<int>{0x40});
  EXPECT_EQ(SecurityOut(kFinger, 0xF0, 1, slot), "good");
  EXPECT_EQ(look(6), (std::vector<int>{6, 7, 8, 9, 4, 4}));
  EXPECT_EQ(SecurityOut(kFinger, 0xF0, 2, slot), "good");
  EXPECT_EQ(look(1), std::vector<int>{0x41});
  EXPECT_EQ(SecurityOut(kFinger, 0xF0, 5, Bytes(512)), "good");
  EXPECT_EQ(look(3), (std::vector<int>{0x41, 0x42, 0x42}));
  EXPECT_EQ(SecurityOut(kFinger, 0xF0, 1, "04000000"_b), "5/24/00");
  EXPECT_EQ(SecurityOut(kDrive, 0xF0, 1, slot), "5/24/00");  // has no reader
}
