// Reads and writes of a USB-NVMe drive's TCG tables: one method call each.

#include "Dev/ZOR/SILU17/usb_nvme_drive.h"

namespace {

// { name value }
template <class AddValue>
void AddNamed(PayloadMaker& call, unsigned name, AddValue addValue) {
  call.AddToken(eToken::StartName);
  call.AddToken(Name(name));
  addValue();
  call.AddToken(eToken::EndName);
}

// [ what `addItems` appends ]
template <class AddItems>
void AddList(PayloadMaker& call, AddItems addItems) {
  call.AddToken(eToken::StartList);
  addItems();
  call.AddToken(eToken::EndList);
}

// The part of a table that is wanted.
enum CellBlock : unsigned { kStartRow = 1, kEndRow = 2, kStartColumn = 3, kEndColumn = 4 };

// The parameters of Set.
enum SetParameter : unsigned { kWhere = 0, kValues = 1 };

// Values that hold one named column.
template <class AddValue>
void AddColumnValue(PayloadMaker& call, eColumn column, AddValue addValue) {
  AddNamed(call, kValues, [&] {
    AddList(call, [&] { AddNamed(call, static_cast<unsigned>(column), addValue); });
  });
}

void AddAuthority(PayloadMaker& call, eUID authority) {
  call.AddToken(eToken::StartName);
  call.AddHalfUID(eUID::Authority_object_ref);
  call.AddUID(authority);
  call.AddToken(eToken::EndName);
}

void AddOr(PayloadMaker& call) {
  constexpr auto kOr = Name(1);
  call.AddToken(eToken::StartName);
  call.AddHalfUID(eUID::Boolean_ACE);
  call.AddToken(kOr);
  call.AddToken(eToken::EndName);
}

}  // namespace

int ZOR_UsbNVMeWithTCG::GetTable(eUID row, eColumn column) {
  return Call(__func__, row, eUID::Get, [&](PayloadMaker& call) {
    AddList(call, [&] {
      AddNamed(call, kStartColumn, [&] { call.AddColumn(column); });
      AddNamed(call, kEndColumn, [&] { call.AddColumn(column); });
    });
  });
}

int ZOR_UsbNVMeWithTCG::GetTable(eUID table, unsigned long long first, unsigned long long count) {
  return Call(__func__, table, eUID::Get, [&](PayloadMaker& call) {
    AddList(call, [&] {
      AddNamed(call, kStartRow, [&] { call.AddUint(first); });
      AddNamed(call, kEndRow, [&] { call.AddUint(first + count - 1); });
    });
  });
}

int ZOR_UsbNVMeWithTCG::SetTable(eUID row, eColumn column, const Bytes& value) {
  return Call(__func__, row, eUID::Set, [&](PayloadMaker& call) {
    AddColumnValue(call, column, [&] { call.AddBytes(value); });
  });
}

int ZOR_UsbNVMeWithTCG::SetTable(eUID row, eColumn column, eToken value) {
  return Call(__func__, row, eUID::Set, [&](PayloadMaker& call) {
    AddColumnValue(call, column, [&] { call.AddToken(value); });
  });
}

int ZOR_UsbNVMeWithTCG::SetTable(eUID table, unsigned long long offset, const Bytes& bytes) {
  return Call(__func__, table, eUID::Set, [&](PayloadMaker& call) {
    AddNamed(call, kWhere, [&] { call.AddUint(offset); });
    AddNamed(call, kValues, [&] { call.AddBytes(bytes); });
  });
}

int ZOR_UsbNVMeWithTCG::Activate(eUID sp) {
  return Call(__func__, sp, eUID::Activate, [](PayloadMaker&) {});
}

int ZOR_UsbNVMeWithTCG::GrantAccessPermission(eUID authority, eUID ace) {
  return Call(__func__, ace, eUID::Set, [&](PayloadMaker& call) {
    AddColumnValue(call, eColumn::BooleanExpr,
                   [&] { AddList(call, [&] { AddAuthority(call, authority); }); });
  });
}

// (first or second) or (third or fourth), operators behind their operands.
int ZOR_UsbNVMeWithTCG::GrantAccessPermissionToAllUsers(std::vector<eUID> users, eUID ace) {
  if (users.size() < kFingerprintSlots) return eResult_Failed;
  return Call(__func__, ace, eUID::Set, [&](PayloadMaker& call) {
    AddColumnValue(call, eColumn::BooleanExpr, [&] {
      AddList(call, [&] {
        AddAuthority(call, users[0]);
        AddAuthority(call, users[1]);
        AddOr(call);
        AddAuthority(call, users[2]);
        AddAuthority(call, users[3]);
        AddOr(call);
        AddOr(call);
      });
    });
  });
}
