#include "Dev/ZOR/SILU17/com_packet.h"

#include "Dev/Foun/wipe.h"
#include "Dev/ZOR/SILU17/module.h"

namespace {

// Where a packet's head has its lengths; all numbers are big-endian.
enum Head : size_t {
  kComId = 4,
  kComPacketLength = 16,  // of all that follows this field
  kTsn = 20,
  kHsn = 24,
  kPacketLength = 40,  // same
  kSubPacketLength = 52,
  kHeadLength = 56,
};

constexpr size_t kStatusList = 5;

}  // namespace

PayloadMaker::PayloadMaker(uint16_t comId, uint32_t tsn, uint32_t hsn)
    : tsn_(tsn), hsn_(hsn), comId_(comId) {}

PayloadMaker::~PayloadMaker() { Wipe(payload_); }

// Growing leaves no old copy of the bytes behind.
void PayloadMaker::Append(const unsigned char* bytes, size_t count) {
  if (payload_.capacity() - payload_.size() < count) {
    std::vector<unsigned char> larger;
    larger.reserve(2 * payload_.size() + count + 256);
    larger.insert(larger.end(), payload_.begin(), payload_.end());
    Wipe(payload_);
    payload_.swap(larger);
  }
  payload_.insert(payload_.end(), bytes, bytes + count);
}

void PayloadMaker::AddToken(eToken token) {
  const auto byte = static_cast<unsigned char>(token);
  Append(&byte, 1);
}

void PayloadMaker::AddColumn(eColumn column) { AddToken(Name(static_cast<unsigned>(column))); }

void PayloadMaker::AddUint(unsigned long long value) {
  if (value <= 0x3F) return AddToken(static_cast<eToken>(value));
  if (value <= 0xFF) return AddNumber(value, 1);
  if (value <= 0xFFFF) return AddNumber(value, 2);
  AddNumber(value, value <= 0xFFFFFFFF ? 4 : 8);
}

void PayloadMaker::AddUint8(unsigned char value) { AddNumber(value, 1); }
void PayloadMaker::AddUint16(unsigned short value) { AddNumber(value, 2); }
void PayloadMaker::AddUint32(unsigned int value) { AddNumber(value, 4); }
void PayloadMaker::AddUint64(unsigned long long value) { AddNumber(value, 8); }

// The low bits of the head are the number of bytes that follow.
void PayloadMaker::AddNumber(unsigned long long value, unsigned width) {
  std::vector<unsigned char> atom(1 + width);
  atom[0] = static_cast<unsigned char>(0x80 | width);
  PutBig(atom, 1, value, width);
  Append(atom.data(), atom.size());
}

void PayloadMaker::AddBytes(const std::vector<unsigned char>& bytes) {
  const size_t n = bytes.size();
  std::vector<unsigned char> head;
  if (n < 16) {
    head = {static_cast<unsigned char>(0xA0 | n)};
  } else if (n < 0x800) {
    head.resize(2);
    PutBig(head, 0, 0xD000 | n, 2);
  } else if (n < 0x1000000) {
    head.resize(4);
    PutBig(head, 0, 0xE2000000 | n, 4);
  } else {
    TP_LOG(kModule, Failure, L"Not support the Long atom for bytes string");
    return;
  }
  Append(head.data(), head.size());
  Append(bytes.data(), n);
}

void PayloadMaker::AddUID(eUID uid) { AddIdentifier(__func__, uid, 8); }
void PayloadMaker::AddHalfUID(eUID uid) { AddIdentifier(__func__, uid, 4); }

void PayloadMaker::AddIdentifier(const char* operation, eUID uid, size_t width) {
  const auto entry = UID.find(uid);
  if (entry == UID.end() || entry->second.size() != width) {
    TP_LOG_AS(operation, kModule, Failure, L"Invalid UID: " << static_cast<int>(uid));
    return;
  }
  AddBytes(entry->second);
}

void PayloadMaker::AddStatusList() {
  const unsigned char list[kStatusList] = {0xF0, 0x00, 0x00, 0x00, 0xF1};
  Append(list, sizeof list);
}

std::vector<unsigned char> PayloadMaker::Make() const {
  const size_t n = payload_.size();
  std::vector<unsigned char> packet((kHeadLength + n + 3) / 4 * 4);
  PutBig(packet, kComId, comId_, 2);
  PutBig(packet, kComPacketLength, packet.size() - 20, 4);
  PutBig(packet, kTsn, tsn_, 4);
  PutBig(packet, kHsn, hsn_, 4);
  PutBig(packet, kPacketLength, packet.size() - 44, 4);
  PutBig(packet, kSubPacketLength, n, 4);
  std::copy(payload_.begin(), payload_.end(), packet.begin() + kHeadLength);
  return packet;
}

ResponseParser::~ResponseParser() { Clear(); }

void ResponseParser::Clear() {
  for (auto& [type, bytes] : tokens_) Wipe(bytes);
  tokens_.clear();
}

unsigned char ResponseParser::Parse(const std::vector<unsigned char>& response) {
  Clear();
  const ByteView packet(response);
  const size_t n = packet.Big32(kSubPacketLength);
  const ByteView stream = packet.Part(kHeadLength, n);
  if (packet.Big32(kComPacketLength) == 0 || packet.Big32(kPacketLength) == 0 || n == 0 ||
      stream.size() < n) {
    TP_LOG(kModule, Failure, L"Invalid packet length");
    return kFail;
  }

  // The ends of sessions, and both ends of transactions, are answered without a status list.
  const auto first = static_cast<eToken>(stream[0]);
  if ((n == 1 && first == eToken::EndOfSession) ||
      (n == 2 && (first == eToken::StartTransaction || first == eToken::EndTransaction))) {
    Tokenise(stream);
    return 0;
  }
  if (n < kStatusList) {
    TP_LOG(kModule, Failure, L"Unexpected payload size: " << n);
    return kFail;
  }

  Tokenise(stream.Part(0, n - kStatusList));
  if (static_cast<eToken>(stream[n - 5]) != eToken::StartList ||
      static_cast<eToken>(stream[n - 1]) != eToken::EndList) {
    TP_LOG(kModule, Failure, L"Failed to find status");
    return kFail;
  }
  return stream[n - 4];
}

// An atom that is cut off ends the list.
void ResponseParser::Tokenise(const ByteView& stream) {
  for (size_t at = 0; at < stream.size();) {
    const uint8_t head = stream[at];
    eTokenType type;
    size_t skip = 0, length = 1;  // of the token's head, and of its bytes
    if (head < 0x80) {
      type = TinyAtom;
    } else if (head < 0xC0) {
      type = ShortAtom, skip = 1, length = head & 0x0F;
    } else if (head < 0xE0) {
      type = MediumAtom, skip = 2, length = stream.Big16(at) & 0x7FF;
    } else if (head < 0xF0) {
      type = LongAtom, skip = 4, length = stream.Big32(at) & 0xFFFFFF;
    } else {
      type = ControlToken;
    }
    if (skip + length > stream.size() - at) return;
    const auto bytes = stream.begin() + at + skip;
    tokens_.emplace_back(type, std::vector<unsigned char>(bytes, bytes + length));
    at += skip + length;
  }
}

unsigned char ResponseParser::GetUint8(unsigned long index) const {
  return static_cast<unsigned char>(GetUint64(index));
}
unsigned short ResponseParser::GetUint16(unsigned long index) const {
  return static_cast<unsigned short>(GetUint64(index));
}
unsigned int ResponseParser::GetUint32(unsigned long index) const {
  return static_cast<unsigned int>(GetUint64(index));
}

unsigned long long ResponseParser::GetUint64(unsigned long index) const {
  constexpr unsigned long long kNone = ~0ull;
  static const std::vector<unsigned char> kNoBytes;
  const bool held = index < tokens_.size();
  const eTokenType type = held ? std::get<0>(tokens_[index]) : ControlToken;
  const auto& bytes = held ? std::get<1>(tokens_[index]) : kNoBytes;

  if (type == TinyAtom) return bytes[0] & 0x3F;
  if (type != ShortAtom) {
    const wchar_t* kind = type == MediumAtom ? L"Medium" : type == LongAtom ? L"Long" : L"Unknown";
    TP_LOG(kModule, Failure, L"Unexpected Token Type, " << kind);
    return kNone;
  }
  if (bytes.size() > 8) {
    TP_LOG(kModule, Failure, L"Unexpected Parameter Length: " << bytes.size());
    return kNone;
  }
  unsigned long long value = 0;
  for (const unsigned char byte : bytes) value = value << 8 | byte;
  return value;
}

std::string ResponseParser::GetString(unsigned long index) const {
  const auto* bytes = Atom(__func__, index);
  return bytes ? std::string(bytes->begin(), bytes->end()) : std::string();
}

std::vector<unsigned char> ResponseParser::GetBytes(unsigned long index) const {
  const auto* bytes = Atom(__func__, index);
  return bytes ? *bytes : std::vector<unsigned char>();
}

const std::vector<unsigned char>* ResponseParser::Atom(const char* operation,
                                                       unsigned long index) const {
  if (index < tokens_.size() && std::get<0>(tokens_[index]) != ControlToken) {
    return &std::get<1>(tokens_[index]);
  }
  TP_LOG_AS(operation, kModule, Failure, L"Invalid index");
  return nullptr;
}
