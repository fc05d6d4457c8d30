// Method calls and their answers, byte for byte.

#include <gmock/gmock.h>

#include <functional>

#include "Dev/ZOR/SILU17/com_packet.h"
#include "tests/support/pages.h"

namespace {

// Checks both directions of the talk with a drive: the bytes that PayloadMaker makes of tokens and
// atoms, and what ResponseParser reads out of an answer. Both use a layout whose token stream
// starts at byte 56, with its length in bytes 54 and 55, high byte first: 1 and 4 there mean 260
// bytes. Stream cuts this part out of a finished packet, so that atoms can be compared without the
// head. Packet goes the other way and puts a stream behind a minimal head for the parser.
Bytes Stream(const std::function<void(PayloadMaker&)>& add) {
  PayloadMaker maker(0x1001, 0x1002, 1);
  add(maker);
  const Bytes packet = maker.Make();
  return {packet.begin() + 56, packet.begin() + 56 + packet[54] * 256 + packet[55]};
}

TEST(PayloadMaker, AtomsAreAsShortAsTheyCanBe) {
  // Up to 63 a number is its own single byte. Above that 0x80 plus a byte count leads, and the
  // count goes 1, 2, 4, 8: 65536 would fit into three bytes but takes four.
  const std::pair<unsigned long long, Bytes> numbers[] = {
      {63, {0x3F}},
      {64, {0x81, 0x40}},
      {255, {0x81, 0xFF}},
      {256, {0x82, 0x01, 0x00}},
      {65536, {0x84, 0x00, 0x01, 0x00, 0x00}},
      {1ull << 32, {0x88, 0, 0, 0, 1, 0, 0, 0, 0}},
  };
  for (const auto& [number, atom] : numbers) {
    EXPECT_EQ(Stream([&, n = number](PayloadMaker& call) { call.AddUint(n); }), atom) << number;
  }
  // 2047 is the last length that fits into the two-byte head: 0x7FF is split into 0xD7 and 0xFF.
  // From 2048 on, three length bytes follow 0xE2.
  const std::pair<size_t, Bytes> heads[] = {
      {0, {0xA0}}, {15, {0xAF}}, {16, {0xD0, 0x10}}, {2047, {0xD7, 0xFF}}, {2048, {0xE2, 0, 8, 0}}};
  for (const auto& [length, head] : heads) {
    Bytes atom = Stream([&, n = length](PayloadMaker& call) { call.AddBytes(Bytes(n, 7)); });
    ASSERT_EQ(atom.size(), head.size() + length);
    atom.resize(head.size());
    EXPECT_EQ(atom, head);
  }
}

TEST(PayloadMaker, HeadNamesSessionAndLengths) {
  PayloadMaker maker(0x1001, 0x01020304, 0x05060708);
  for (int i = 0; i < 5; ++i) maker.AddToken(eToken::Call);
  // The lengths nest: 5 token bytes, then 12 + 5 = 17 padded to 20 at byte 43, then 24 + 20 = 44
  // at byte 19, which makes 20 + 44 = 64 bytes in all.
  EXPECT_EQ(maker.Make(), Page(64, {{4, {0x10, 0x01}},
                                    {19, {44, 1, 2, 3, 4, 5, 6, 7, 8}},
                                    {43, {20}},
                                    {55, {5, 0xF8, 0xF8, 0xF8, 0xF8, 0xF8}}}));
}

Bytes Packet(const Bytes& stream) {
  Bytes packet(2048);
  // Not the real lengths of the outer layers: the parser accepts a 1 here for longer streams, too.
  packet[19] = packet[43] = 1;
  packet[54] = static_cast<unsigned char>(stream.size() >> 8);
  packet[55] = static_cast<unsigned char>(stream.size());
  std::copy(stream.begin(), stream.end(), packet.begin() + 56);
  return packet;
}

TEST(ResponseParser, StatusOfAnAnswer) {
  // 0x3F stands for an answer without a complete status list: it is missing, too short or lacks
  // the closing 0xF1. In the last row 0xAF promises 15 bytes and six follow, yet the list at the
  // end still counts.
  const std::pair<Bytes, int> answers[] = {
      {{0xF0, 0, 0, 0, 0xF1}, 0},
      {{0xF8, 0xF0, 0x0C, 0, 0, 0xF1}, 0x0C},
      {{0xFA}, 0},
      {{0xFB, 0}, 0},
      {{0xFC, 1}, 0},
      {{0x02}, 0x3F},
      {{0xF0, 0, 0}, 0x3F},
      {{0xF0, 0, 0, 0, 0}, 0x3F},
      {{}, 0x3F},
      {{0xAF, 1, 0xF0, 0, 0, 0, 0xF1}, 0},  // an atom that is cut off
  };
  for (const auto& [stream, status] : answers) {
    EXPECT_EQ(ResponseParser().Parse(Packet(stream)), status) << testing::PrintToString(stream);
  }
  Bytes tooLong = Packet({0xF0, 0, 0, 0, 0xF1});
  // Byte 52 is the top byte of the stream length, which becomes 0x01000005 and reaches far beyond
  // the 2048 bytes of the packet.
  tooLong[52] = 1;
  EXPECT_EQ(ResponseParser().Parse(tooLong), 0x3F);
  EXPECT_EQ(ResponseParser().Parse({}), 0x3F);
}

TEST(ResponseParser, TokensByPosition) {
  ResponseParser parser;
  ASSERT_EQ(
      parser.Parse(Packet({0xF8, 0x05, 0x84, 0, 0, 0x10, 0x01, 0xD0, 0x02, 'a', 'b', 0xA9, 1,
                           2,    3,    4,    5, 6, 7,    8,    9,    0xF0, 0,   0,   0,    0xF1})),
      0);
  EXPECT_EQ(parser.GetUint8(1), 5);
  EXPECT_EQ(parser.GetUint32(2), 0x1001u);
  EXPECT_EQ(parser.GetString(3), "ab");
  EXPECT_EQ(parser.GetUint16(3), 0xFFFF) << "no number";
  EXPECT_EQ(parser.GetUint64(4), ~0ull) << "nine bytes";
  // Position 0 is the token 0xF8 and position 5 comes after the last atom. Neither has a value, so
  // a number reads as all ones and bytes as empty.
  for (const unsigned long missing : {0, 5}) {
    EXPECT_EQ(parser.GetUint8(missing), 0xFF);
    EXPECT_TRUE(parser.GetBytes(missing).empty());
  }
}

}  // namespace
