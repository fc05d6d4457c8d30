#include "mac/drives/tcg_tokens.h"

namespace mac::drives::tcg {

namespace {

constexpr int kDeepest = 16;  // lists in lists; no call comes near it

std::string BigEndian(std::uint64_t number, int bytes) {
  std::string text;
  for (int i = bytes - 1; i >= 0; --i) text += static_cast<char>(number >> (8 * i));
  return text;
}

std::uint64_t ToNumber(const std::string& bytes) {
  if (bytes.size() > 8) throw BadTokens();
  std::uint64_t number = 0;
  for (unsigned char byte : bytes) number = number << 8 | byte;
  return number;
}

std::string EncodeNumber(std::uint64_t number, int width) {
  if (number < 64 && width == 0) return std::string(1, static_cast<char>(number));
  int bytes = 1;
  while (bytes < width || (bytes < 8 && number >> (8 * bytes))) bytes *= 2;
  return static_cast<char>(0x80 + bytes) + BigEndian(number, bytes);
}

std::string EncodeBytes(const std::string& bytes) {
  if (bytes.size() < 16) return static_cast<char>(0xA0 + bytes.size()) + bytes;
  if (bytes.size() < 2048) return BigEndian(0xD000 + bytes.size(), 2) + bytes;
  return BigEndian(0xE2000000 + bytes.size(), 4) + bytes;
}

}  // namespace

Item Item::Named(std::uint64_t name, Item value) {
  return {kNamed, 0, 0, {}, {Number(name), std::move(value)}};
}

const Item* Item::Under(std::uint64_t name) const {
  for (const Item& item : items)
    if (item.kind == kNamed && item.items[0].kind == kNumber && item.items[0].number == name)
      return &item.items[1];
  return nullptr;
}

std::string Encode(const Item& item) {
  if (item.kind == Item::kNumber) return EncodeNumber(item.number, item.width);
  if (item.kind == Item::kBytes) return EncodeBytes(item.bytes);
  const bool list = item.kind == Item::kList;
  std::string text(1, static_cast<char>(list ? kListBegins : kNameBegins));
  for (const Item& inner : item.items) text += Encode(inner);
  return text + static_cast<char>(list ? kListEnds : kNameEnds);
}

Item Uid(std::uint64_t id) { return Item::Bytes(BigEndian(id, 8)); }

std::uint64_t ToUid(const Item& item) {
  return item.kind == Item::kBytes && item.bytes.size() == 8 ? ToNumber(item.bytes) : 0;
}

std::uint8_t Reader::Byte() { return static_cast<std::uint8_t>(Take(1)[0]); }

std::string Reader::Take(std::size_t length) {
  if (length > text_.size() - at_) throw BadTokens();
  at_ += length;
  return text_.substr(at_ - length, length);
}

void Reader::Expect(Mark mark) {
  if (Byte() != mark) throw BadTokens();
}

Item Reader::Next(int depth) {
  if (depth > kDeepest) throw BadTokens();
  const std::uint8_t head = Byte();
  if (head == kNameBegins) {
    Item name = Next(depth + 1), value = Next(depth + 1);
    Expect(kNameEnds);
    return {Item::kNamed, 0, 0, {}, {std::move(name), std::move(value)}};
  }
  if (head != kListBegins) return Atom(head);
  Item list = Item::List();
  while (at_ < text_.size() && static_cast<std::uint8_t>(text_[at_]) != kListEnds)
    list.items.push_back(Next(depth + 1));
  Expect(kListEnds);
  return list;
}

// Tiny, short, medium and long atoms differ only in where their length stands.
Item Reader::Atom(std::uint8_t head) {
  if (head < 0x40) return Item::Number(head);
  if (head < 0x80 || head > 0xE3) throw BadTokens();
  std::size_t length = head & 0x0F;
  bool bytes = head & 0x20;
  if (head >= 0xE0) {
    length = ToNumber(Take(3));
    bytes = head & 0x02;
  } else if (head >= 0xC0) {
    length = (head & 0x07) << 8 | Byte();
    bytes = head & 0x10;
  }
  std::string content = Take(length);
  return bytes ? Item::Bytes(std::move(content)) : Item::Number(ToNumber(content));
}

}  // namespace mac::drives::tcg
