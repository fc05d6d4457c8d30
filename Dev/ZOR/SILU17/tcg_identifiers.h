// The numbers and identifiers of TCG Storage that this plug-in speaks in.

#pragma once

#include <cstdint>
#include <map>
#include <vector>

// Objects, authorities, access-control elements and methods. `UID` has their bytes.
enum class eUID : int32_t {
  SessionManager,
  Locking_GlobalRange,
  AdminSP,
  LockingSP,
  SID,
  PSID,
  Admin1,
  Admin2,
  User1,
  User2,
  User3,
  User4,
  Anybody,
  MBRControl,
  MBR,
  DataStore,
  C_PIN,
  C_PIN_MSID,
  C_PIN_SID,
  C_PIN_Admin1,
  C_PIN_Admin2,
  Authority_object_ref,
  Boolean_ACE,
  ACE_Locking_GlobalRange_Set_RdLocked,
  ACE_Locking_GlobalRange_Set_WrLocked,
  ACE_MBRControl_Set_DoneToDOR,
  ACE_DataStore_Get_All,
  ACE_User1_Set_CommonName,
  ACE_User2_Set_CommonName,
  ACE_User3_Set_CommonName,
  ACE_User4_Set_CommonName,
  ACE_Authority_Get_All,
  StartSession,
  Get,
  Set,
  Activate,
  Revert,
  NoAuthority,  // has no bytes: for sessions without a credential
};

// Eight bytes each; four for the half identifiers `Authority_object_ref` and `Boolean_ACE`.
extern const std::map<eUID, std::vector<unsigned char>> UID;

// Column numbers; which table they belong to stands behind them.
enum class eColumn : uint8_t {
  Enable = 1,            // MBRControl
  Done = 2,              // MBRControl
  CommonName = 2,        // authorities
  PIN = 3,               // C_PIN
  BooleanExpr = 3,       // access-control elements
  Enabled = 5,           // authorities
  ReadLockEnabled = 5,   // Locking
  WriteLockEnabled = 6,  // Locking
  LifeCycle = 6,         // security providers
  ReadLocked = 7,        // Locking
  WriteLocked = 8,       // Locking
};

enum class eToken : uint8_t {
  False = 0x00,
  True = 0x01,
  Commit = 0x00,  // how a transaction ends
  Abort = 0x01,
  StartList = 0xF0,
  EndList = 0xF1,
  StartName = 0xF2,
  EndName = 0xF3,
  Call = 0xF8,
  EndOfData = 0xF9,
  EndOfSession = 0xFA,
  StartTransaction = 0xFB,
  EndTransaction = 0xFC,
};

// A parameter's or column's name, 0 to 4, as a token.
constexpr eToken Name(unsigned number) { return static_cast<eToken>(number); }
