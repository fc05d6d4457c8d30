// Reason phrases and classes of HTTP status codes. A code without a phrase belongs to no class.

#pragma once

#include <cstdint>
#include <string>

class HttpStatus {
 public:
  using Code = int32_t;

  static std::string GetReasonPhrase(Code code);  // "" for a code without one
  static std::wstring GetReasonPhraseW(Code code);

  static bool IsOfficialValid(Code code);
  static bool IsInformational(Code code);
  static bool IsSuccess(Code code);
  static bool IsRedirection(Code code);
  static bool IsClientErrors(Code code);
  static bool IsServerErrors(Code code);
};
