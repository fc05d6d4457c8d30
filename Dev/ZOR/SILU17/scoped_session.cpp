#include "Dev/ZOR/SILU17/scoped_session.h"

#include <string_view>

#include "Dev/Foun/wipe.h"
#include "Dev/ZOR/SILU17/usb_nvme_drive.h"

ScopedSession::ScopedSession(ZOR_UsbNVMeWithTCG* device, const char* operation)
    : device(device), operation_(operation) {}

ScopedSession::~ScopedSession() {
  try {
    if (transactionOpen) EndTransaction(eToken::Abort);
    CloseSession();
  } catch (...) {  // the drive undoes a transaction that nobody ends
  }
}

int ScopedSession::Begin(eUID sp, eUID authority, std::vector<unsigned char> credential,
                         bool withTransaction) {
  WipeAtEnd wipe(credential);
  turn_.reset(device->m_pScsiXfer->TakeTurn());
  if (!turn_) return result = SILC_FAILED;
  result = device->StartSession(sp, authority, credential);
  // An earlier user of the drive may have left a session open. A wrong credential counts each time.
  if (result != SILC_OK && device->m_status != ResponseParser::kNotAuthorized &&
      device->StackReset() == SILC_OK && device->Init(device->m_isFPCapable) == SILC_OK) {
    result = device->StartSession(sp, authority, credential);
  }
  if (result != SILC_OK) {
    TP_LOG(kModule, Failure, L"Failed to start session, ret: " << result);
    return result;
  }
  sessionOpen = true;

  if (!withTransaction) return result;
  result = device->StartTransaction();
  transactionOpen = result == SILC_OK;
  if (!transactionOpen) {
    TP_LOG(kModule, Failure, L"Failed to begin transaction, ret: " << result);
  }
  return result;
}

bool ScopedSession::Step(int stepResult, const wchar_t* failure) {
  constexpr std::wstring_view kWithResult = L"ret: ";
  result = stepResult;
  if (result == SILC_OK) return true;
  const std::wstring_view text = failure;
  if (text.size() >= kWithResult.size() &&
      text.substr(text.size() - kWithResult.size()) == kWithResult) {
    TP_LOG_AS(operation_, kModule, Failure, failure << result);
  } else {
    TP_LOG_AS(operation_, kModule, Failure, failure);
  }
  return false;
}

int ScopedSession::Finish() {
  if (transactionOpen) {
    const bool succeeded = result == SILC_OK;
    const int ended = EndTransaction(succeeded ? eToken::Commit : eToken::Abort);
    if (succeeded) result = ended;
  }
  CloseSession();
  turn_.reset();
  return result;
}

int ScopedSession::EndTransaction(eToken status) {
  transactionOpen = false;
  const int ended = device->EndTransaction(status);
  if (ended != SILC_OK) {
    TP_LOG_AS(operation_, kModule, Failure, L"Failed to finish transaction, ret: " << ended);
  }
  return ended;
}

// Tried once: a later try could hit the session after this one.
void ScopedSession::CloseSession() {
  if (!sessionOpen) return;
  sessionOpen = false;
  const int ended = device->EndSession();
  if (ended == SILC_OK) return;
  TP_LOG_AS(operation_, kModule, Failure, L"Failed to close session, ret: " << ended);
}
