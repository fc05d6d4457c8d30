#include "Dev/ZOR/DeviceObjects/plain_portable.h"

#include "Dev/ZOR/DeviceObjects/portable_page.h"
#include "Dev/ZOR/ZORCommon/errors.h"

int PlainPortable::Run(const char* operation, const std::function<int()>& body, Abort abort) const
    try {
  return body();
} catch (const Refusal& refusal) {
  TP_LOG_AS(operation, module_, Failure, refusal.text);
  return refusal.result;
} catch (const FieldOverflow&) {
  TP_LOG_AS(operation, module_, Failure, overflow_);
  return eResult_Failed;
} catch (const ZORCommandsLExcept& e) {
  if (e.kind == SILC_ABORTED && abort == Abort::kRefusal) return eResult_Failed;
  TP_LOG_AS(operation, module_, Failure, L"Command exception, err: " << int{e.kind});
  return eResult_Unclear;
} catch (const std::exception& e) {
  TP_LOG_AS(operation, module_, Failure, L"Unexpected std exception, what: " << e.what());
  return eResult_StdException;
}

// When the password fails, the name stays, and the drive counts as set up without one.
void PlainPortable::SetNameAndPassword(const std::string& name, const std::string& password) {
  constexpr size_t kLongest = 32;
  if (password.empty() || password.size() > kLongest) throw Refusal{L"Failed to set d"};
  if (SetMasterUserNameWithoutPassword(name) != eResult_Done) throw Refusal{L"Failed to set name"};
  if (SetPassword(password) != eResult_Done) throw Refusal{L"Failed to set d"};
}

void PlainPortable::ExpectInformationSet(int result) {
  if (result == eResult_Done) return;
  throw Refusal{L"Failed to set information, ret: " + std::to_wstring(result), result};
}
