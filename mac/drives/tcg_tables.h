// What a TCG drive keeps in its tables, and who may read and set which column.

#pragma once

#include <cstdint>
#include <string>

#include "mac/property_list.h"

namespace mac::drives::tcg {

using Id = std::uint64_t;

inline constexpr Id kAdminSp = 0x0000020500000001, kLockingSp = 0x0000020500000002;
inline constexpr Id kAnybody = 0x0000000900000001, kSid = 0x0000000900000006,
                    kPsid = 0x000000090001FF01, kAdmin1 = 0x0000000900010001,
                    kAdmin2 = 0x0000000900010002, kUser1 = 0x0000000900030001;
inline constexpr Id kMsidPassword = 0x0000000B00008402, kSidPassword = 0x0000000B00000001,
                    kAdmin1Password = 0x0000000B00010001, kAdmin2Password = 0x0000000B00010002;
inline constexpr Id kRange = 0x0000080200000001, kMbr = 0x0000080300000001,
                    kDataStore = 0x0000100100000000;
inline constexpr Id kSeeUsers = 0x0000000800039000, kNameUser1 = 0x0000000800044001,
                    kUnlockRead = 0x000000080003E000, kUnlockWrite = 0x000000080003E800,
                    kSetMbrDone = 0x000000080003F801, kReadDataStore = 0x000000080003FC00;

inline constexpr int kUsers = 4;
inline constexpr std::size_t kDataStoreSize = 4096, kLongestText = 32;

enum Column : unsigned {
  kBytes = 0,  // of the data store, which has no columns
  kName = 2,
  kPassword = 3,
  kExpression = 3,
  kEnabled = 5,
  kLifeCycle = 6,
  kReadLockEnabled = 5,
  kWriteLockEnabled = 6,
  kReadLocked = 7,
  kWriteLocked = 8,
  kMbrEnabled = 1,
  kMbrDone = 2,
};
inline constexpr int kInactive = 8, kActive = 9;

enum class Content { Flag, Number, Text, Authorities, Bytes };

// Who may do something: an access control row stands for the admins and those that it names.
enum class Who { Nobody, All, Sid, Admins, Row };
struct Access {
  Who who;
  Id row = 0;
};
struct Right {
  Id sp, object;
  unsigned column;
  Content content;
  Access get, set;
};
struct Rights {
  const Right* first;
  const Right* last;
  const Right* begin() const { return first; }
  const Right* end() const { return last; }
};
Rights AllRights();  // a column that is missing here belongs to nobody

struct Authority {
  Id sp, id;
  Id password;  // the row that holds it; 0: it is printed on the drive
};
const Authority* FindAuthority(Id sp, Id authority);  // null: it cannot open a session there

// All columns that ever got a value. Texts and lists of authorities are bytes, all others numbers.
class Tables {
 public:
  explicit Tables(Value cells = Value::dictionary()) : cells_(std::move(cells)) {}
  const Value& cells() const { return cells_; }

  std::string Text(Id object, unsigned column) const { return Cell(object, column).asString(); }
  std::uint64_t Number(Id object, unsigned column) const { return Cell(object, column).asUInt(); }
  void Set(Id object, unsigned column, const Value& value);

  bool Allows(const Access&, Id authority) const;
  bool Enabled(Id authority) const;  // takes part in the rights that it has
  bool Active() const { return Number(kLockingSp, kLifeCycle) == kActive; }
  bool PasswordSet() const { return Number(kRange, kReadLockEnabled) != 0; }
  bool ReadLocked() const;
  bool WriteLocked() const;
  bool ShowsSecureArea() const;  // to the next arrival

  std::string DataStore() const;  // always its full size
  void WriteDataStore(std::size_t offset, const std::string& bytes);

  // The two states between which everything else is set.
  void Revert(const std::string& msid);
  void Activate();

  void LosePower();

 private:
  const Value& Cell(Id object, unsigned column) const;
  Value cells_;
};

// How the maker's programs leave a drive: mode 0 not set up, 1 without a name, 2 without a
// password, 3 with one, unlocked, 4 locked.
struct Setup {
  int mode = 0;
  std::string password, name, msid;
};
Setup SetupOf(const Tables&);
Tables TablesInMode(const Setup&);

}  // namespace mac::drives::tcg
