// The token language in which TCG drives are spoken to: numbers, byte strings, lists and named
// values. One type serves both directions.

#pragma once

#include <cstdint>
#include <stdexcept>
#include <string>
#include <vector>

namespace mac::drives::tcg {

// Control bytes. Lists and named values are read as items; the others stand between them.
enum Mark : std::uint8_t {
  kListBegins = 0xF0,
  kListEnds = 0xF1,
  kNameBegins = 0xF2,
  kNameEnds = 0xF3,
  kCall = 0xF8,
  kEndOfData = 0xF9,
  kEndOfSession = 0xFA,
  kTransactionBegins = 0xFB,
  kTransactionEnds = 0xFC,
};

struct Item {
  enum Kind { kNumber, kBytes, kList, kNamed } kind = kList;
  std::uint64_t number = 0;
  int width = 0;            // least bytes that the number takes when written
  std::string bytes;        // in the order in which they travel
  std::vector<Item> items;  // of a list; of a named value its name and its value

  static Item Number(std::uint64_t number, int width = 0) {
    return {kNumber, number, width, {}, {}};
  }
  static Item Bytes(std::string bytes) { return {kBytes, 0, 0, std::move(bytes), {}}; }
  static Item List(std::vector<Item> items = {}) { return {kList, 0, 0, {}, std::move(items)}; }
  static Item Named(std::uint64_t name, Item value);

  // The value that a list holds under this name; null: none.
  const Item* Under(std::uint64_t name) const;
};

std::string Encode(const Item&);

// An 8-byte id as a byte string, and back; 0: the item is no such id.
Item Uid(std::uint64_t id);
std::uint64_t ToUid(const Item&);

struct BadTokens : std::runtime_error {
  BadTokens() : std::runtime_error("not in the token language") {}
};

// Reads one token after the other. Throws BadTokens where they break off or make no sense.
class Reader {
 public:
  explicit Reader(std::string text) : text_(std::move(text)) {}
  bool AtEnd() const { return at_ == text_.size(); }
  Item Next(int depth = 0);
  void Expect(Mark);

 private:
  std::uint8_t Byte();
  std::string Take(std::size_t length);
  Item Atom(std::uint8_t head);

  std::string text_;
  std::size_t at_ = 0;
};

}  // namespace mac::drives::tcg
