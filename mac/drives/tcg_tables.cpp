/*
 * Keeps the drive's tables as a flat dictionary of cells, decides who may get or set each column,
 * and translates between whole tables and a short Setup. Calls from a session go through kRights
 * and Tables::Allows before they touch a cell; Set itself checks nothing, and Revert, Activate and
 * LosePower use it directly. A drive's life starts with Revert, which empties everything, and
 * Activate builds on the cells that Revert has left.
 */
#include "mac/drives/tcg_tables.h"

#include <algorithm>
#include <cstdio>
#include <iterator>

#include "mac/drives/tcg_tokens.h"

namespace mac::drives::tcg {

namespace {

constexpr Access kNobody{Who::Nobody}, kAll{Who::All}, kBySid{Who::Sid}, kAdmins{Who::Admins};
// Access that is decided by the expression in the given row, and so can be changed by whoever may
// set that row.
constexpr Access By(Id row) { return {Who::Row, row}; }

// The last two entries say who may get a column and who may set it. What is not listed here is out
// of reach for any call. FindRight takes the first match, so a column must not appear twice, and
// Get answers in this order.
constexpr Right kRights[] = {
    {kAdminSp, kMsidPassword, kPassword, Content::Text, kAll, kNobody},
    {kAdminSp, kSidPassword, kPassword, Content::Text, kNobody, kBySid},
    {kAdminSp, kLockingSp, kLifeCycle, Content::Number, kAll, kNobody},

    {kLockingSp, kAdmin1Password, kPassword, Content::Text, kNobody, kAdmins},
    {kLockingSp, kAdmin2Password, kPassword, Content::Text, kNobody, kAdmins},
    {kLockingSp, kAdmin1, kEnabled, Content::Flag, By(kSeeUsers), kAdmins},
    {kLockingSp, kAdmin2, kEnabled, Content::Flag, By(kSeeUsers), kAdmins},

    // The maker's programs mark enrolled fingers in sessions without a password.
    {kLockingSp, kUser1, kName, Content::Text, By(kSeeUsers), By(kNameUser1)},
    {kLockingSp, kUser1, kEnabled, Content::Flag, By(kSeeUsers), kAll},
    {kLockingSp, kUser1 + 1, kName, Content::Text, By(kSeeUsers), By(kNameUser1 + 1)},
    {kLockingSp, kUser1 + 1, kEnabled, Content::Flag, By(kSeeUsers), kAll},
    {kLockingSp, kUser1 + 2, kName, Content::Text, By(kSeeUsers), By(kNameUser1 + 2)},
    {kLockingSp, kUser1 + 2, kEnabled, Content::Flag, By(kSeeUsers), kAll},
    {kLockingSp, kUser1 + 3, kName, Content::Text, By(kSeeUsers), By(kNameUser1 + 3)},
    {kLockingSp, kUser1 + 3, kEnabled, Content::Flag, By(kSeeUsers), kAll},

    {kLockingSp, kRange, kReadLockEnabled, Content::Flag, kAll, kAdmins},
    {kLockingSp, kRange, kWriteLockEnabled, Content::Flag, kAll, kAdmins},
    {kLockingSp, kRange, kReadLocked, Content::Flag, kAll, By(kUnlockRead)},
    {kLockingSp, kRange, kWriteLocked, Content::Flag, kAll, By(kUnlockWrite)},
    {kLockingSp, kMbr, kMbrEnabled, Content::Flag, kAll, kAdmins},
    {kLockingSp, kMbr, kMbrDone, Content::Flag, kAll, By(kSetMbrDone)},
    {kLockingSp, kDataStore, kBytes, Content::Bytes, By(kReadDataStore), kAdmins},

    {kLockingSp, kSeeUsers, kExpression, Content::Authorities, kNobody, kAdmins},
    {kLockingSp, kNameUser1, kExpression, Content::Authorities, kNobody, kAdmins},
    {kLockingSp, kNameUser1 + 1, kExpression, Content::Authorities, kNobody, kAdmins},
    {kLockingSp, kNameUser1 + 2, kExpression, Content::Authorities, kNobody, kAdmins},
    {kLockingSp, kNameUser1 + 3, kExpression, Content::Authorities, kNobody, kAdmins},
    {kLockingSp, kUnlockRead, kExpression, Content::Authorities, kNobody, kAdmins},
    {kLockingSp, kUnlockWrite, kExpression, Content::Authorities, kNobody, kAdmins},
    {kLockingSp, kSetMbrDone, kExpression, Content::Authorities, kNobody, kAdmins},
    {kLockingSp, kReadDataStore, kExpression, Content::Authorities, kNobody, kAdmins},
};

// Those who can log in with a password. The users are not among them, and the 0 marks an authority
// that has no password cell.
constexpr Authority kAuthorities[] = {
    {kAdminSp, kSid, kSidPassword},
    {kAdminSp, kPsid, 0},
    {kLockingSp, kAdmin1, kAdmin1Password},
    {kLockingSp, kAdmin2, kAdmin2Password},
};

constexpr std::size_t kNameAt = 16, kNameSize = 128;  // of the drive's name in the data store

// Sixteen hex digits, a dot and the column: object 0x1F and column 3 give "000000000000001F.3". At
// most 27 characters and the closing zero, which fit in the 32. The format is part of the stored
// state.
std::string Key(Id object, unsigned column) {
  char key[32];
  std::snprintf(key, sizeof key, "%016llX.%u", static_cast<unsigned long long>(object), column);
  return key;
}

// The lock is asked about first, since a locked drive has a password as well. Modes that the
// tables do not tell apart are read from byte 2 of the data store, where TablesInMode puts them.
int ModeOf(const Tables& tables) {
  if (!tables.Active()) return 0;
  if (tables.ReadLocked()) return 4;
  return tables.PasswordSet() ? 3 : tables.DataStore()[2];
}

// The same form that a call's expression is brought into: UIDs of eight bytes, one after another.
Value Authorities(std::initializer_list<Id> ids) {
  std::string all;
  for (Id id : ids) all += Uid(id).bytes;
  return Value::data(all);
}

}  // namespace

Rights AllRights() { return {std::begin(kRights), std::end(kRights)}; }

// Both must match, so an authority of one side cannot log in to the other.
const Authority* FindAuthority(Id sp, Id authority) {
  for (const Authority& known : kAuthorities)
    if (known.sp == sp && known.id == authority) return &known;
  return nullptr;
}

const Value& Tables::Cell(Id object, unsigned column) const { return cells_[Key(object, column)]; }

void Tables::Set(Id object, unsigned column, const Value& value) {
  cells_.set(Key(object, column), value);
}

bool Tables::Enabled(Id authority) const {
  // These three have no cell that could switch them off.
  const bool always = authority == kAnybody || authority == kSid || authority == kPsid;
  return always || Number(authority, kEnabled) != 0;
}

bool Tables::Allows(const Access& access, Id authority) const {
  // An admin who is disabled loses these rights at once, even in a session already open.
  const bool admin = (authority == kAdmin1 || authority == kAdmin2) && Enabled(authority);
  switch (access.who) {
    case Who::Nobody:
      return false;
    case Who::All:
      return true;
    case Who::Sid:
      return authority == kSid;
    case Who::Admins:
      return admin;
    case Who::Row:
      break;
  }
  const std::string named = Text(access.row, kExpression);
  // Goes through the row in steps of eight bytes: four users make 32 bytes and four comparisons.
  // One match is enough, and kAnybody lets everyone in.
  for (std::size_t at = 0; at + 8 <= named.size(); at += 8) {
    const std::string one = named.substr(at, 8);
    if (one == Uid(kAnybody).bytes || one == Uid(authority).bytes) return true;
  }
  // Admins pass even if the row does not name them, so after Activate, with the rows still empty,
  // they alone get through.
  return admin;
}

bool Tables::ReadLocked() const {
  // A lock that is set but not enabled does not hold.
  return Number(kRange, kReadLockEnabled) && Number(kRange, kReadLocked);
}

bool Tables::WriteLocked() const {
  return Number(kRange, kWriteLockEnabled) && Number(kRange, kWriteLocked);
}

bool Tables::ShowsSecureArea() const {
  return Number(kMbr, kMbrEnabled) && !Number(kMbr, kMbrDone);
}

std::string Tables::DataStore() const {
  std::string bytes = Text(kDataStore, kBytes);
  // Padded to full size, so that callers can read at any offset within the store.
  bytes.resize(kDataStoreSize);
  return bytes;
}

// Zeros at the end are not kept: most of the store is never written.
void Tables::WriteDataStore(std::size_t offset, const std::string& bytes) {
  std::string store = DataStore();
  // The caller must make sure that the bytes end within the store, or it would grow here.
  store.replace(offset, bytes.size(), bytes);
  // Writing 00 02 01 00 at offset 12 of an empty store keeps 15 bytes. A store of zeros alone
  // becomes empty, as npos + 1 is 0.
  store.resize(store.find_last_not_of('\0') + 1);
  Set(kDataStore, kBytes, Value::data(store));
}

void Tables::Revert(const std::string& msid) {
  // Drops names, expressions, locks and the data store in one go; only the three cells below are
  // set anew.
  cells_ = Value::dictionary();
  Set(kMsidPassword, kPassword, Value::data(msid));
  Set(kSidPassword, kPassword, Value::data(msid));
  Set(kLockingSp, kLifeCycle, kInactive);
}

void Tables::Activate() {
  Set(kLockingSp, kLifeCycle, kActive);
  Set(kAdmin1, kEnabled, 1);
  // Copies the owner's password as it is at this moment; a later change of it does not reach the
  // first admin.
  Set(kAdmin1Password, kPassword, Value::data(Text(kSidPassword, kPassword)));
}

void Tables::LosePower() {
  Set(kMbr, kMbrDone, 0);
  // Only enabled locks close, which turns an unlocked drive of mode 3 into one of mode 4.
  if (Number(kRange, kReadLockEnabled)) Set(kRange, kReadLocked, 1);
  if (Number(kRange, kWriteLockEnabled)) Set(kRange, kWriteLocked, 1);
}

// Reads back what TablesInMode has laid down, with the zeros behind the name removed.
Setup SetupOf(const Tables& tables) {
  const std::string name = tables.DataStore().substr(kNameAt, kNameSize);
  return {ModeOf(tables), tables.Text(kAdmin1Password, kPassword),
          name.substr(0, name.find_last_not_of('\0') + 1), tables.Text(kMsidPassword, kPassword)};
}

Tables TablesInMode(const Setup& setup) {
  Tables tables;
  tables.Revert(setup.msid);
  // Mode 0 is a drive as Revert leaves it, with the locking side inactive.
  if (setup.mode == 0) return tables;
  tables.Activate();

  // Modes 1 and 2 are active without locks and have the printed password for the admins; 3 has a
  // password and is open, 4 has one and is locked.
  const bool withPassword = setup.mode >= 3, locked = setup.mode == 4;
  const std::string password = withPassword ? setup.password : setup.msid;
  // Six characters and at most 26 of the printed password, so never more than 32.
  tables.Set(kSidPassword, kPassword, Value::data("owner-" + setup.msid.substr(0, 26)));
  tables.Set(kAdmin1Password, kPassword, Value::data(password));
  tables.Set(kAdmin2Password, kPassword, Value::data(password));
  tables.Set(kAdmin2, kEnabled, 1);
  tables.Set(kRange, kReadLockEnabled, withPassword);
  tables.Set(kRange, kWriteLockEnabled, withPassword);
  tables.Set(kRange, kReadLocked, locked);
  tables.Set(kRange, kWriteLocked, locked);
  tables.Set(kMbr, kMbrEnabled, withPassword);
  // Leaves the secure area showing in mode 4 alone.
  tables.Set(kMbr, kMbrDone, withPassword && !locked);

  const Value anybody = Authorities({kAnybody});
  for (Id row :
       {kSeeUsers, kNameUser1, kNameUser1 + 1, kNameUser1 + 2, kNameUser1 + 3, kReadDataStore})
    tables.Set(row, kExpression, anybody);
  const Value users = Authorities({kUser1, kUser1 + 1, kUser1 + 2, kUser1 + 3});
  for (Id row : {kUnlockRead, kUnlockWrite, kSetMbrDone}) tables.Set(row, kExpression, users);

  // Written as single characters because a literal would end at its first zero byte.
  tables.WriteDataStore(0, {'\x01', '\x00', static_cast<char>(setup.mode)});
  tables.WriteDataStore(12, {'\x00', '\x02', '\x01', '\x00'});
  // Cut to the 128 bytes that SetupOf reads back.
  tables.WriteDataStore(kNameAt, setup.name.substr(0, kNameSize));
  return tables;
}

}  // namespace mac::drives::tcg
