// The security processor of a TCG drive: discovery, packets with their answers, and the one session
// that it holds at a time. A plain value: who keeps it decides whether a command's effect stays.

#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>

#include "mac/drives/bytes.h"
#include "mac/drives/tcg_tables.h"
#include "mac/drives/tcg_tokens.h"
#include "mac/machine/machine.h"

namespace mac::drives::tcg {

inline constexpr unsigned kComId = 0x1001;

enum Status : std::uint8_t {
  kDone = 0x00,
  kNotAuthorized = 0x01,
  kBusy = 0x03,
  kWrongParameter = 0x0C,
  kLockedOut = 0x12,
  kFailed = 0x3F,
};

// What the drive knows beside its tables.
struct Surroundings {
  std::string msid, psid;   // printed on the drive, never changed
  std::uint64_t tries = 0;  // wrong passwords allowed per power-up; 0: any number
  std::function<bool(const std::string& what)> hides = [](const std::string&) { return false; };
};

class SecurityProcessor {
 public:
  explicit SecurityProcessor(Tables tables) : tables_(std::move(tables)) {}
  static SecurityProcessor FromValue(const Value&);
  Value ToValue() const;

  Bytes Discovery(const Surroundings&) const;

  // Takes a packet. A malformed one, and one for another session, leaves no answer. `fault` spoils
  // the answer and, without "done", undoes the command.
  void Receive(const Bytes& packet, const Surroundings&,
               const std::optional<machine::Options>& fault = {});
  Bytes TakeAnswer();  // a packet; an empty one when there is nothing to say

  bool ResetStack(const Bytes& request);  // false: not a reset of this ComID
  Bytes TakeResetAnswer();

  void Relink();
  void LosePower();

  const Tables& tables() const { return tables_; }
  void ChangeTables(const std::function<void(Tables&)>&);  // outlives an open transaction's end
  bool SessionOpen() const { return session_.has_value(); }
  std::uint64_t WrongPasswords() const;
  bool TakeErasure();  // true: the last packet asked for all user data to be erased

 private:
  struct Session {
    std::uint64_t tsn, hsn;
    Id sp, authority;
  };
  struct Call {
    Id object, method;
    Item parameters;
  };
  struct Reply;

  Reply Answer(const std::string& payload, bool inSession, const Surroundings&);
  Reply Transaction(Reader&, std::uint8_t mark, const std::string& payload);
  Reply StartSession(const Item& parameters, const Surroundings&);
  Id Authenticate(Id sp, const Item& parameters, const Surroundings&);
  Reply Invoke(const Call&, const Surroundings&);
  Item Get(Id object, const Item& block, const Surroundings&) const;
  void Set(Id object, const Item& parameters);
  void EndSession();

  Tables tables_;
  std::optional<Tables> before_;  // as they were when the open transaction began
  std::optional<Session> session_;
  std::uint64_t nextTsn_ = 0x1001;
  std::map<Id, std::uint64_t> wrong_;  // passwords, by authority
  Bytes answer_;
  bool resetDone_ = false, erased_ = false;
};

std::string PayloadOf(const Bytes& packet);  // empty: malformed, or for another ComID

// Whether the answer to this payload has what the fault spoils: those to the marks of sessions and
// transactions have neither values nor a status.
bool CanShow(const machine::Options& fault, const std::string& payload);

}  // namespace mac::drives::tcg
