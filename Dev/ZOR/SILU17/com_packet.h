// TCG method calls and their answers, as bytes.
//
// A call is a stream of tokens behind a head of 56 bytes that names the session. Its answer has the
// same form; the last five bytes of its stream are the status. Atoms carry numbers and byte
// strings: the shorter, the smaller their own head.

#pragma once

#include <cstdint>
#include <string>
#include <tuple>
#include <vector>

#include "Dev/Foun/byte_view.h"
#include "Dev/ZOR/SILU17/tcg_identifiers.h"

// Builds one call. May carry a credential, so its bytes are wiped at the end.
class PayloadMaker {
 public:
  PayloadMaker(uint16_t comId, uint32_t tsn, uint32_t hsn);  // 0 and 0 outside a session
  ~PayloadMaker();
  PayloadMaker(const PayloadMaker&) = delete;
  PayloadMaker& operator=(const PayloadMaker&) = delete;

  void AddToken(eToken token);
  void AddColumn(eColumn column);
  void AddUint(unsigned long long value);  // the shortest form
  void AddUint8(unsigned char value);
  void AddUint16(unsigned short value);
  void AddUint32(unsigned int value);
  void AddUint64(unsigned long long value);
  void AddBytes(const std::vector<unsigned char>& bytes);  // nothing from 16 MiB on
  void AddUID(eUID uid);
  void AddHalfUID(eUID uid);
  void AddStatusList();  // closes every method call

  std::vector<unsigned char> Make() const;  // head and stream; the caller wipes it

 private:
  void Append(const unsigned char* bytes, size_t count);
  void AddNumber(unsigned long long value, unsigned width);
  void AddIdentifier(const char* operation, eUID uid, size_t width);

  std::vector<unsigned char> payload_;
  uint32_t tsn_;
  uint32_t hsn_;
  uint16_t comId_;
};

// Reads one answer and keeps its tokens, without the status, until the next one. Positions count
// every token from 0. Old tokens are wiped: one may have been a credential.
class ResponseParser {
 public:
  enum eTokenType : int32_t { TinyAtom, ShortAtom, MediumAtom, LongAtom, ControlToken };
  static constexpr unsigned char kNotAuthorized = 0x01, kFail = 0x3F;

  ResponseParser() = default;
  ~ResponseParser();
  ResponseParser(const ResponseParser&) = delete;
  ResponseParser& operator=(const ResponseParser&) = delete;

  // The drive's status, 0 for success; `kFail` also when the answer can't be read.
  unsigned char Parse(const std::vector<unsigned char>& response);

  // All ones when there is no number at `index`.
  unsigned char GetUint8(unsigned long index) const;
  unsigned short GetUint16(unsigned long index) const;
  unsigned int GetUint32(unsigned long index) const;
  unsigned long long GetUint64(unsigned long index) const;

  // Empty when there is no atom at `index`.
  std::string GetString(unsigned long index) const;
  std::vector<unsigned char> GetBytes(unsigned long index) const;

  size_t GetCount() const { return tokens_.size(); }

 private:
  using Token = std::tuple<eTokenType, std::vector<unsigned char>>;

  void Clear();
  void Tokenise(const ByteView& stream);
  const std::vector<unsigned char>* Atom(const char* operation, unsigned long index) const;

  std::vector<Token> tokens_;
};
