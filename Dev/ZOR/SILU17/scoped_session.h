// One TCG session, with or without a transaction, that ends with the scope in which it stands.
//
//   ScopedSession session(this, __func__);
//   session.Step(session.Begin(eUID::LockingSP, eUID::Admin1, AsBytes(password), true),
//                L"Failed to begin the session, ret: ") &&
//       session.Step(SetTable(...), L"Failed to ...");
//   return session.Finish();
//
// Only `Finish` commits: a transaction that the scope leaves in any other way is aborted, by an
// exception too. Let a session end before the next one begins: the drive has one at a time. Until
// then nobody else gets a turn at it.

#pragma once

#include <vector>

#include "Dev/Foun/release.h"
#include "Dev/ZOR/SILU17/tcg_identifiers.h"
#include "Dev/ZOR/ZORCommon/drive_turn.h"

class ZOR_UsbNVMeWithTCG;

class ScopedSession {
 public:
  // `operation` names the log records of steps and of the end.
  ScopedSession(ZOR_UsbNVMeWithTCG* device, const char* operation);
  ~ScopedSession();
  ScopedSession(const ScopedSession&) = delete;
  ScopedSession& operator=(const ScopedSession&) = delete;

  // 1 or 2. An empty credential makes the session anybody's. A refused start is tried once more
  // after a stack reset, unless the credential is wrong. Wipes the credential.
  int Begin(eUID sp, eUID authority, std::vector<unsigned char> credential, bool withTransaction);

  // Notes a step's result and says whether it is 1. Else logs `failure`, with the result behind it
  // when the text ends in "ret: ". Take no further step then.
  bool Step(int stepResult, const wchar_t* failure);

  // Ends everything, once. 1 when the last step succeeded and the drive has taken the transaction,
  // if there was one. Otherwise all of it is undone, and the answer is the failed step's result or
  // 2. 6: nobody knows whether the drive has taken the transaction.
  int Finish();

  int result = 0;  // of the last step

 private:
  void CloseSession();
  int EndTransaction(eToken status);

  ZOR_UsbNVMeWithTCG* device;
  const char* operation_;
  Owned<IDriveTurn> turn_;
  bool sessionOpen = false;
  bool transactionOpen = false;
};
