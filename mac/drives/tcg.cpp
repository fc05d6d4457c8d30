/*
 * Plays the security processor of a self-encrypting drive: it unwraps a host's packet, runs the
 * one call or mark inside it against the tables, and keeps a single answer packet until the host
 * fetches it. Receive checks the framing and the session numbers, Answer parses and dispatches,
 * Reply lays out the answer's payload, and Packet frames it. A refusal travels as a thrown Refusal
 * up to Answer, which turns it into a status. Invoke, Get and Set read session_ unchecked, so they
 * may run only while a session is open. An open transaction is just a copy of the tables in
 * before_, put back when it is given up.
 */
#include "mac/drives/tcg.h"

#include <algorithm>

namespace mac::drives::tcg {

namespace {

constexpr Id kSessionManager = 0x00000000000000FF, kStartSession = 0x000000000000FF02,
             kSyncSession = 0x000000000000FF03;
constexpr Id kGet = 0x0000000600000016, kSet = 0x0000000600000017, kActivate = 0x0000000600000203,
             kRevert = 0x0000000600000202;

// A packet's head: where its fields stand, and how many of its bytes each length leaves out.
constexpr std::size_t kHead = 56, kComIdAt = 4, kLengthAt = 16, kTsnAt = 20, kHsnAt = 24,
                      kInnerLengthAt = 40, kPayloadLengthAt = 52;
// Each of these two lengths counts only what stands behind its own four bytes, hence 16 + 4 = 20
// and 40 + 4 = 44. The payload's length ends the head at 52 + 4 = 56 and needs no such correction.
constexpr std::size_t kBeforeLength = 20, kBeforeInnerLength = 44;

// Thrown from any depth of a call and caught in Answer alone, so it must not be thrown on a path
// that Answer does not enclose.
struct Refusal {
  Status status;
};

// Rounds up to a multiple of four: 5 gives 8, while 0 and 8 stay as they are.
std::size_t Padded(std::size_t length) { return (length + 3) / 4 * 4; }

// An empty payload gives a bare head whose lengths are all zero. Otherwise, with 5 bytes of
// payload, the whole is 56 + 8 = 64 bytes, and the three lengths read 44, 20 and 5.
Bytes Packet(const std::string& payload, std::uint64_t tsn, std::uint64_t hsn) {
  Bytes packet(kHead);
  PutBig(&packet[kComIdAt], 2, kComId);
  if (payload.empty()) return packet;
  const std::size_t whole = kHead + Padded(payload.size());
  PutBig(&packet[kLengthAt], 4, whole - kBeforeLength);
  PutBig(&packet[kTsnAt], 4, tsn);
  PutBig(&packet[kHsnAt], 4, hsn);
  PutBig(&packet[kInnerLengthAt], 4, whole - kBeforeInnerLength);
  // The length without padding, since this is the only field that tells a reader where the payload
  // ends and the filling begins.
  PutBig(&packet[kPayloadLengthAt], 4, payload.size());
  packet.insert(packet.end(), payload.begin(), payload.end());
  packet.resize(whole);
  return packet;
}

std::string StatusList(Status status) {
  return Encode(Item::List({Item::Number(status), Item::Number(0), Item::Number(0)}));
}

// Turns a missing parameter, or one asked of something that is no list, into a refusal instead of
// a read past the end.
const Item& At(const Item& list, std::size_t index) {
  if (list.kind != Item::kList || index >= list.items.size()) throw Refusal{kWrongParameter};
  return list.items[index];
}

// Only an absent name falls back to `otherwise`; one that is present but holds no number is
// refused.
std::uint64_t NumberUnder(const Item& list, std::uint64_t name, std::uint64_t otherwise) {
  const Item* found = list.Under(name);
  if (!found) return otherwise;
  if (found->kind != Item::kNumber) throw Refusal{kWrongParameter};
  return found->number;
}

// For text of zeros alone the search gives npos, and npos + 1 wraps to 0, which leaves an empty
// string. "ab" with two zeros behind it gives 1 + 1 = 2 characters.
std::string WithoutFilling(std::string text) {
  text.resize(text.find_last_not_of('\0') + 1);
  return text;
}

// "Authority" and "or", in the four bytes by which an expression calls them.
Value ToExpression(const Item& item) {
  // The lengths are spelled out because both strings begin with a zero byte, at which a plain
  // literal would end.
  static const std::string kAuthority("\x00\x00\x0C\x05", 4), kOr("\x00\x00\x04\x0E", 4);
  if (item.kind != Item::kList) throw Refusal{kWrongParameter};
  std::string authorities;
  for (const Item& part : item.items) {
    if (part.kind != Item::kNamed) throw Refusal{kWrongParameter};
    const Item &name = part.items[0], &value = part.items[1];
    // Authorities are strung together without the "or" between them, because Tables::Allows lets
    // in whoever is named anywhere in the row. An "or" must carry the number 1 and adds nothing;
    // other operators are refused.
    if (name.bytes == kAuthority && ToUid(value))
      authorities += value.bytes;
    else if (name.bytes != kOr || value.kind != Item::kNumber || value.number != 1)
      throw Refusal{kWrongParameter};
  }
  return Value::data(authorities);
}

// Checks a value against the kind of its column before it becomes a cell. Kinds without a branch
// here, such as the plain number of the life cycle, cannot be set by a call at all.
Value ToCell(Content content, const Item& item) {
  if (content == Content::Authorities) return ToExpression(item);
  if (content == Content::Flag && item.kind == Item::kNumber && item.number <= 1)
    return item.number;
  if (content == Content::Text && item.kind == Item::kBytes && item.bytes.size() <= kLongestText)
    return Value::data(item.bytes);
  throw Refusal{kWrongParameter};
}

// Null means that no call can reach the column; the callers refuse it just like a column that is
// forbidden to the session.
const Right* FindRight(Id sp, Id object, std::uint64_t column) {
  for (const Right& right : AllRights())
    if (right.sp == sp && right.object == object && right.column == column) return &right;
  return nullptr;
}

}  // namespace

// What a command has to say, kept apart from its bytes so that a fault can spoil one part of it.
// Values are followed by an end mark and a status; a head without values goes out alone.
struct SecurityProcessor::Reply {
  std::string head;                 // what stands before the values
  std::optional<Item> values = {};  // none: the head is all, and a refusal is a bare status
  Status status = kDone;

  // The empty list matters: a refused method still answers with a list, an end mark and the
  // status, whereas a failed mark, which has no values, answers with the status only.
  static Reply Refused(Status status) { return {"", Item::List(), status}; }

  // The faults are tried in order: "none" silences everything, a code comes next, and "cut" or
  // "nostatus" can touch only a reply that has values.
  std::string Payload(const machine::Options& fault) const {
    const auto wrong = [&](const char* key, const char* value) {
      const auto found = fault.find(key);
      return found != fault.end() && found->second == value;
    };
    if (wrong("answer", "none")) return "";
    if (fault.count("code")) {
      // The code takes the place of the real outcome, so the head and the values are dropped, but
      // the shape stays: a method's reply keeps its list, now empty, and its end mark.
      const auto code = static_cast<Status>(machine::Number(fault, "code"));
      const std::string end = StatusList(code);
      return values ? Encode(Item::List()) + static_cast<char>(kEndOfData) + end : end;
    }
    if (!values) return status == kDone ? head : StatusList(status);
    const std::string list = Encode(*values);
    // Half of the list, rounded up, with neither end mark nor status behind it: 4 bytes remain of
    // 7.
    if (wrong("answer", "cut")) return head + list.substr(0, (list.size() + 1) / 2);
    return head + list + static_cast<char>(kEndOfData) +
           (wrong("answer", "nostatus") ? "" : StatusList(status));
  }
};

// The size is checked first, since the fields of the head are read right after. All three lengths
// must agree: a payload of 5 bytes needs 44 and 20 in the outer fields and at least 64 bytes in
// the packet. More bytes than that are allowed and ignored.
std::string PayloadOf(const Bytes& packet) {
  if (packet.size() < kHead || Big(&packet[kComIdAt], 2) != kComId) return "";
  const std::size_t length = Big(&packet[kPayloadLengthAt], 4), whole = kHead + Padded(length);
  if (whole > packet.size() || Big(&packet[kLengthAt], 4) != whole - kBeforeLength ||
      Big(&packet[kInnerLengthAt], 4) != whole - kBeforeInnerLength)
    return "";
  return std::string(packet.begin() + kHead, packet.begin() + kHead + length);
}

// Only "cut" and "nostatus" depend on the payload, because Reply::Payload returns before it
// reaches them when there are no values. Any other fault passes for every payload.
bool CanShow(const machine::Options& fault, const std::string& payload) {
  const auto answer = fault.find("answer");
  const bool spoilsParts =
      answer != fault.end() && (answer->second == "cut" || answer->second == "nostatus");
  return !spoilsParts || (!payload.empty() && static_cast<std::uint8_t>(payload[0]) == kCall);
}

SecurityProcessor SecurityProcessor::FromValue(const Value& state) {
  SecurityProcessor processor{Tables(state["tables"])};
  // The key exists only while a transaction is open, and "session" only while a session is, so
  // their absence is itself part of the state.
  if (state["before"].exists()) processor.before_ = Tables(state["before"]);
  const Value& session = state["session"];
  if (session.exists())
    processor.session_ = {session["tsn"].asUInt(), session["hsn"].asUInt(), session["sp"].asUInt(),
                          session["authority"].asUInt()};
  processor.nextTsn_ = state["nextTsn"].asUInt();
  for (const auto& [authority, count] : state["wrong"].members())
    processor.wrong_[std::stoull(authority)] = count.asUInt();
  processor.answer_ = ToBytes(state["answer"]);
  processor.resetDone_ = state["resetDone"].asBool();
  return processor;
}

// The counterpart of FromValue; a new field has to be added to both. erased_ is not stored, so
// TakeErasure has to be called before the processor is turned into a value.
Value SecurityProcessor::ToValue() const {
  Value state = Value::dictionary({{"tables", tables_.cells()},
                                   {"nextTsn", nextTsn_},
                                   {"answer", drives::ToValue(answer_)},
                                   {"resetDone", resetDone_}});
  if (before_) state.set("before", before_->cells());
  if (session_)
    state.set("session", Value::dictionary({{"tsn", session_->tsn},
                                            {"hsn", session_->hsn},
                                            {"sp", session_->sp},
                                            {"authority", session_->authority}}));
  Value wrong = Value::dictionary();
  for (const auto& [authority, count] : wrong_) wrong.set(std::to_string(authority), count);
  state.set("wrong", wrong);
  return state;
}

Bytes SecurityProcessor::Discovery(const Surroundings& around) const {
  enum Flag {
    kSupported = 1,
    kLockingActive = 2,
    kLocked = 4,
    kEncrypts = 8,
    kShadowOn = 16,
    kShadowDone = 32
  };
  int flags = kSupported | kEncrypts;
  if (tables_.Active()) flags |= kLockingActive;
  // A lock in either direction is enough for the flag.
  if (tables_.ReadLocked() || tables_.WriteLocked()) flags |= kLocked;
  if (tables_.Number(kMbr, kMbrEnabled)) flags |= kShadowOn;
  if (tables_.Number(kMbr, kMbrDone)) flags |= kShadowDone;

  Bytes page(48 + 16);
  PutBig(&page[4], 4, 1);
  PutBig(&page[48], 4, 0x0002100C);
  page[52] = static_cast<std::uint8_t>(flags);
  if (!around.hides("opal")) {
    Bytes processor(20);
    PutBig(&processor[0], 4, 0x02031010);
    PutBig(&processor[4], 2, kComId);
    PutBig(&processor[6], 2, 1);
    page.insert(page.end(), processor.begin(), processor.end());
  }
  // Filled in last because the size depends on whether the second block is shown: 64 - 4 = 60
  // without it, 84 - 4 = 80 with it.
  PutBig(&page[0], 4, page.size() - 4);
  return page;
}

void SecurityProcessor::Receive(const Bytes& packet, const Surroundings& around,
                                const std::optional<machine::Options>& fault) {
  // Even a packet that is then ignored discards an answer that was not fetched.
  answer_.clear();
  const std::string payload = PayloadOf(packet);
  if (payload.empty()) return;
  const std::uint64_t tsn = Big(&packet[kTsnAt], 4), hsn = Big(&packet[kHsnAt], 4);
  // Both numbers must match. Two zeros stand for a packet outside the session, and any other pair
  // is dropped without an answer.
  const bool inSession = session_ && session_->tsn == tsn && session_->hsn == hsn;
  if (!inSession && (tsn || hsn)) return;

  // Taken before the command runs, so that undoing it also takes back the session, the session
  // counter, the count of wrong passwords and a request for erasure. The answer is stored only
  // after the undoing, or it would be lost with the rest.
  const SecurityProcessor asBefore = *this;
  const Reply reply = Answer(payload, inSession, around);
  if (fault && !fault->count("done")) *this = asBefore;
  const std::string said = reply.Payload(fault.value_or(machine::Options()));
  if (said.empty()) return;
  // The numbers come from the request, not from session_: the answer to a session's start still
  // bears zeros, and the one to its end bears the numbers of a session already closed.
  answer_ = Packet(said, tsn, hsn);
  if (fault && fault->count("answer") && fault->at("answer") == "long")
    PutBig(&answer_[kPayloadLengthAt], 4, 1 << 20);  // longer than any answer
}

// Hands each answer out once; a second call gets the empty packet.
Bytes SecurityProcessor::TakeAnswer() {
  if (answer_.empty()) return Packet("", 0, 0);
  return std::exchange(answer_, {});
}

SecurityProcessor::Reply SecurityProcessor::Answer(const std::string& payload, bool inSession,
                                                   const Surroundings& around) {
  try {
    Reader reader(payload);
    const auto mark = static_cast<std::uint8_t>(payload[0]);
    // The payload is never empty here, as Receive has returned by then. Marks other than a call
    // mean something only within a session.
    if (mark != kCall)
      return inSession ? Transaction(reader, mark, payload) : Reply{"", {}, kFailed};
    reader.Expect(kCall);
    const Id object = ToUid(reader.Next()), method = ToUid(reader.Next());
    const Item parameters = reader.Next();
    // The whole call is parsed up to its end mark before any of it runs, so one that breaks off
    // earlier has no effect.
    reader.Expect(kEndOfData);
    if (inSession) return Invoke({object, method, parameters}, around);
    if (object != kSessionManager || method != kStartSession) throw Refusal{kNotAuthorized};
    return StartSession(parameters, around);
  } catch (const Refusal& refusal) {
    // Catching a refusal undoes nothing by itself: Set works on a copy for that reason, and the
    // count of a wrong password is meant to stay.
    return Reply::Refused(refusal.status);
  } catch (const BadTokens&) {
    return Reply::Refused(kWrongParameter);
  }
}

// The calls of a single byte, and what follows two of them.
SecurityProcessor::Reply SecurityProcessor::Transaction(Reader& reader, std::uint8_t mark,
                                                        const std::string& payload) {
  reader.Expect(static_cast<Mark>(mark));
  if (mark == kEndOfSession) {
    EndSession();
    return {payload.substr(0, 1)};
  }
  const Item choice = reader.Next();
  const bool begins = mark == kTransactionBegins, ends = mark == kTransactionEnds;
  // One comparison catches two errors: a beginning while a transaction is open, and an end while
  // none is. Transactions therefore never nest.
  if ((!begins && !ends) || begins == before_.has_value()) return {"", {}, kFailed};
  if (begins) before_ = tables_;
  // At the end, a number other than 0 gives the transaction up and restores the copy; 0 keeps what
  // was set since. The copy has to be used before it is dropped on the next line.
  if (ends && choice.number) tables_ = *before_;
  if (ends) before_.reset();
  return {payload.substr(0, 2)};
}

SecurityProcessor::Reply SecurityProcessor::StartSession(const Item& parameters,
                                                         const Surroundings& around) {
  // Comes before any look at the parameters, so a second start is told the drive is busy even if
  // it is malformed.
  if (session_) throw Refusal{kBusy};
  const Item& host = At(parameters, 0);
  const Id sp = ToUid(At(parameters, 1));
  if (host.kind != Item::kNumber || (sp != kAdminSp && sp != kLockingSp))
    throw Refusal{kWrongParameter};
  // The locking side cannot be entered before Activate has run from a session with the admin side.
  if (sp == kLockingSp && !tables_.Active()) throw Refusal{kWrongParameter};
  // Must precede the next line: a refusal here leaves no session behind and uses up no session
  // number.
  const Id authority = Authenticate(sp, parameters, around);
  session_ = {nextTsn_++, host.number, sp, authority};
  return {static_cast<char>(kCall) + Encode(Uid(kSessionManager)) + Encode(Uid(kSyncSession)),
          Item::List({host, Item::Number(session_->tsn, 4)})};
}

// Gives the authority under which the session will run, or throws. Without a password or a claimed
// authority the session opens as kAnybody, with the rights granted to all.
Id SecurityProcessor::Authenticate(Id sp, const Item& parameters, const Surroundings& around) {
  constexpr std::uint64_t kPasswordName = 0, kAuthorityName = 3;
  const Item *password = parameters.Under(kPasswordName),
             *claimed = parameters.Under(kAuthorityName);
  if (!password || !claimed || ToUid(*claimed) == kAnybody) return kAnybody;

  const Authority* authority = FindAuthority(sp, ToUid(*claimed));
  if (!authority || !tables_.Enabled(authority->id)) throw Refusal{kNotAuthorized};
  std::uint64_t& wrong = wrong_[authority->id];
  // Checked before the password is compared: with 5 tries, the sixth attempt is refused even if it
  // is right. A right password does not clear the count; LosePower does.
  if (around.tries && wrong >= around.tries) throw Refusal{kLockedOut};
  const std::string expected = WithoutFilling(
      authority->password ? tables_.Text(authority->password, kPassword) : around.psid);
  // Without this an unset password would be matched by an empty one. Such an attempt is not
  // counted as wrong.
  if (expected.empty()) throw Refusal{kNotAuthorized};
  if (WithoutFilling(password->bytes) == expected) return authority->id;
  ++wrong;
  throw Refusal{kNotAuthorized};
}

SecurityProcessor::Reply SecurityProcessor::Invoke(const Call& call, const Surroundings& around) {
  // Copied, not referenced, because a revert closes the session further down.
  const Id who = session_->authority;
  if (call.method == kGet) return {"", Get(call.object, At(call.parameters, 0), around)};
  if (call.method == kSet) {
    Set(call.object, call.parameters);
  } else if (call.method == kActivate && call.object == kLockingSp) {
    if (who != kSid) throw Refusal{kNotAuthorized};
    // Activating again succeeds without doing anything; otherwise it would overwrite the first
    // admin's password with the owner's.
    if (!tables_.Active()) tables_.Activate();
  } else if (call.method == kRevert && call.object == kAdminSp) {
    if (who != kSid && who != kPsid) throw Refusal{kNotAuthorized};
    // The copy goes too, since the end of the session would otherwise bring back the tables from
    // before the revert.
    before_.reset();
    session_.reset();
    tables_.Revert(around.msid);
    erased_ = true;
  } else {
    throw Refusal{kWrongParameter};
  }
  return {"", Item::List()};
}

// Columns that the session may not read are left out, without a refusal.
Item SecurityProcessor::Get(Id object, const Item& block, const Surroundings& around) const {
  constexpr std::uint64_t kFirstByte = 1, kLastByte = 2, kFirstColumn = 3, kLastColumn = 4;
  if (object == kDataStore) {
    const Right* right = FindRight(session_->sp, object, kBytes);
    if (!right || !tables_.Allows(right->get, session_->authority)) throw Refusal{kNotAuthorized};
    // Both ends are inclusive, and without them the whole store is returned. The check below keeps
    // last - first + 1 from wrapping: bytes 16 to 143 give 128.
    const std::uint64_t first = NumberUnder(block, kFirstByte, 0),
                        last = NumberUnder(block, kLastByte, kDataStoreSize - 1);
    if (first > last || last >= kDataStoreSize) throw Refusal{kWrongParameter};
    return Item::List({Item::Bytes(tables_.DataStore().substr(first, last - first + 1))});
  }
  const std::uint64_t first = NumberUnder(block, kFirstColumn, 0),
                      last = NumberUnder(block, kLastColumn, ~0ull);
  Item row = Item::List();
  for (const Right& right : AllRights()) {
    // Going through the rights, not the cells, fixes the order of the columns in the answer. An
    // object of which nothing may be read gives an empty row and success.
    if (right.sp != session_->sp || right.object != object) continue;
    if (right.column < first || right.column > last) continue;
    if (!tables_.Allows(right.get, session_->authority)) continue;
    if (object == kMsidPassword && around.hides("msid")) continue;
    if (object == kLockingSp && around.hides("lifecycle")) continue;
    row.items.push_back(
        Item::Named(right.column, right.content == Content::Text
                                      ? Item::Bytes(tables_.Text(object, right.column))
                                      : Item::Number(tables_.Number(object, right.column))));
  }
  return Item::List({row});
}

// All columns of a call are set, or none.
void SecurityProcessor::Set(Id object, const Item& parameters) {
  constexpr std::uint64_t kOffset = 0, kValues = 1;
  // Looks up a column's right and refuses if it is missing or not granted. It asks tables_, not
  // the changed copy, so one column set in a call cannot grant another in the same call.
  const auto demand = [&](std::uint64_t column) {
    const Right* right = FindRight(session_->sp, object, column);
    if (!right || !tables_.Allows(right->set, session_->authority)) throw Refusal{kNotAuthorized};
    return right;
  };
  const Item* values = parameters.Under(kValues);
  if (!values) throw Refusal{kWrongParameter};
  if (object == kDataStore) {
    demand(kBytes);
    const std::uint64_t offset = NumberUnder(parameters, kOffset, 0);
    // The offset is compared first so that the subtraction cannot wrap below zero. Writing may end
    // exactly at the store's end.
    if (values->kind != Item::kBytes || offset > kDataStoreSize ||
        values->bytes.size() > kDataStoreSize - offset)
      throw Refusal{kWrongParameter};
    return tables_.WriteDataStore(offset, values->bytes);
  }
  // A refusal at the third column throws this copy away along with the first two, and tables_
  // stays untouched.
  Tables changed = tables_;
  for (const Item& value : values->items) {
    if (value.kind != Item::kNamed) throw Refusal{kWrongParameter};
    const Right* right = demand(value.items[0].number);
    changed.Set(object, right->column, ToCell(right->content, value.items[1]));
  }
  tables_ = changed;
}

// A transaction still open is given up, as if its end had asked for that.
void SecurityProcessor::EndSession() {
  session_.reset();
  if (before_) tables_ = *before_;
  before_.reset();
}

bool SecurityProcessor::ResetStack(const Bytes& request) {
  constexpr std::uint64_t kStackReset = 2;
  if (request.size() < 8 || Big(&request[0], 2) != kComId || Big(&request[4], 4) != kStackReset)
    return false;
  Relink();
  // Has to follow Relink, which clears this flag.
  resetDone_ = true;
  return true;
}

Bytes SecurityProcessor::TakeResetAnswer() {
  Bytes page(512);
  PutBig(&page[0], 2, kComId);
  // Reading the answer uses it up; without a reset to report, only the ComID is filled in.
  if (!std::exchange(resetDone_, false)) return page;
  PutBig(&page[4], 4, 2);
  PutBig(&page[10], 2, 4);
  return page;
}

// What a lost link costs: the session, an open transaction and unfetched answers. The counts of
// wrong passwords survive it.
void SecurityProcessor::Relink() {
  EndSession();
  answer_.clear();
  resetDone_ = false;
}

void SecurityProcessor::LosePower() {
  // Must come before the tables lose power. The other way round, restoring an open transaction's
  // copy would wipe out the locks that the loss of power has just set.
  Relink();
  wrong_.clear();
  tables_.LosePower();
}

// While a transaction is open the change runs twice, on the current tables and on the copy, so it
// must not depend on being called once.
void SecurityProcessor::ChangeTables(const std::function<void(Tables&)>& change) {
  change(tables_);
  if (before_) change(*before_);
}

std::uint64_t SecurityProcessor::WrongPasswords() const {
  std::uint64_t sum = 0;
  for (const auto& [authority, count] : wrong_) sum += count;
  return sum;
}

// Clears the request as it is read, so that one revert leads to one erasure.
bool SecurityProcessor::TakeErasure() { return std::exchange(erased_, false); }

}  // namespace mac::drives::tcg
