// NVMe commands of internal drives, and the card that takes them through a reader.

#include "host.h"

using namespace host;

namespace {

const std::string kDrive = "system", kCard = "sd-express";

std::string TextAt(const Bytes& page, std::size_t at, std::size_t length) {
  std::string text(page.begin() + at, page.begin() + at + length);
  return text.substr(0, text.find_last_not_of(' ') + 1);
}

}  // namespace

TEST(Nvme, TellsWhoItIs) {
  control::TestMachine mac({kDrive});
  const Value options = control::Run({"drive", kDrive, "rbuf=12345678", "orText=OR", "hmb=1",
                                      "sectorSize=4096", "nvmeVersion=1.4"})["options"];
  Bytes page(4096);
  ASSERT_EQ(Nvme(kDrive, {0x06, 1}, page, 2), "0/00");
  EXPECT_EQ(TextAt(page, 4, 20), options["serial"].asString());
  EXPECT_EQ(TextAt(page, 24, 40), options["model"].asString());
  EXPECT_EQ(TextAt(page, 64, 8), options["firmware"].asString());
  EXPECT_EQ(Bytes(&page[80], &page[84]), "00040100"_b);
  EXPECT_EQ(Bytes(&page[272], &page[276]), "00400000"_b);
  EXPECT_EQ(Bytes(&page[3076], &page[3083]), "123456784F5200"_b);

  ASSERT_EQ(Nvme(kDrive, {0x06, 0, 0, 1}, page, 2), "0/00");
  EXPECT_EQ(drives::Little(&page[0], 8), std::stoull(options["sectors"].asString()) / 8);
  EXPECT_EQ(page[128 + 4 * page[26] + 2], 12) << "of the format in use";
}

TEST(Nvme, HealthLogFollowsItsOptions) {
  control::TestMachine mac({kDrive});
  control::AdvanceClock(std::chrono::hours(5));
  Macctl("drive " + kDrive + " temperature=51 written=1001 hours=200 smart.5=93 smart.160=7");
  Bytes log(512);
  ASSERT_EQ(Nvme(kDrive, {0x02, 0x007F0002, 0, 0xFFFFFFFF}, log, 2), "0/00");
  const struct {
    std::size_t at, width;
    std::uint64_t value;
  } kFields[] = {{0, 1, 0},    {1, 2, 324},   {3, 1, 100}, {5, 1, 93},   {48, 8, 2},
                 {112, 8, 12}, {128, 8, 200}, {160, 8, 7}, {200, 2, 324}};
  for (const auto& field : kFields)
    EXPECT_EQ(drives::Little(&log[field.at], field.width), field.value) << "byte " << field.at;
}

TEST(Nvme, RefusesWhatItDoesNotKnow) {
  control::TestMachine mac({kDrive});
  const struct {
    NvmeEntry entry;
    int direction;
    const char* status;
  } kCommands[] = {
      {{0x7F}, 0, "0/01"},
      {{0x80, 1 << 9}, 0, "0/01"},  // only portable drives erase themselves
      {{0x06, 0, 0, 2}, 2, "0/0B"},
      {{0x02, 0x04}, 2, "1/09"},
      {{0x11, 1023, 0}, 1, "0/02"},          // says 4096 bytes, sends 512
      {{0x82, 0xFE000300, 512}, 2, "0/02"},  // no challenge before
      {{0x81, 0xFD000300, 512}, 1, "0/02"},
      {{0x82, 0xFE000900, 512}, 2, "0/00"},
  };
  for (const auto& command : kCommands) {
    Bytes data(512);
    EXPECT_EQ(Nvme(kDrive, command.entry, data, command.direction), command.status)
        << std::hex << int{command.entry.opcode} << ' ' << command.entry.dword10;
  }
}

TEST(Nvme, ProvesThatItIsGenuineOncePerChallenge) {
  control::TestMachine mac({kDrive});
  Bytes challenge = Page({{32, Bytes(32, 0x11)}}), first(512), second(512), again(512);
  ASSERT_EQ(Nvme(kDrive, {0x81, 0xFE000300, 512}, challenge, 1), "0/00");
  EXPECT_EQ(Nvme(kDrive, {0x82, 0xFE000300, 512}, first, 2), "0/00");
  EXPECT_EQ(Nvme(kDrive, {0x82, 0xFE000300, 512}, again, 2), "0/02");
  challenge[40] ^= 1;
  ASSERT_EQ(Nvme(kDrive, {0x81, 0xFE000300, 512}, challenge, 1), "0/00");
  EXPECT_EQ(Nvme(kDrive, {0x82, 0xFE000300, 512}, second, 2), "0/00");
  EXPECT_NE(first, second);
  Macctl("drive " + kDrive + " genuine=refuse");
  EXPECT_EQ(Nvme(kDrive, {0x81, 0xFE000300, 512}, challenge, 1), "0/02");
}

TEST(NvmeCard, TakesCommandsInThreePhases) {
  control::TestMachine mac({kCard});
  const Bytes identify = Page(64, {{0, "06"_b}, {40, "01"_b}});
  const Bytes submit = "E54000F700000000000000000000000000"_b,
              other = "E54000F701000000000000000000000000"_b;
  const Bytes run = "E40010F800000100000000000000000000"_b,
              complete = "E41000F9000000000000000000000000"_b;
  EXPECT_EQ(In(kCard, run, 4096).outcome, "5/2C/00");
  ASSERT_EQ(Out(kCard, submit, identify).outcome, "good");
  EXPECT_EQ(In(kCard, complete, 16).outcome, "5/2C/00");
  const Answer page = In(kCard, run, 4096);
  ASSERT_EQ(page.outcome, "good");
  EXPECT_EQ(TextAt(page.data, 24, 40), Shown(kCard)["options"]["model"].asString());
  EXPECT_EQ(StatusOf(&In(kCard, complete, 16).data[12]), "0/00");

  ASSERT_EQ(Out(kCard, other, identify).outcome, "good");
  EXPECT_EQ(In(kCard, run, 4096).data, Bytes(4096));
  EXPECT_EQ(StatusOf(&In(kCard, complete, 16).data[12]), "0/01");
  EXPECT_EQ(In(kCard, "E60600010000"_b, 4096).outcome, "5/20/00");
}
