// The settings store: values of this program and user, known by their name alone.

#include "mac/settings.h"

#include "Dev/Foun/host.h"

namespace OSAL {
namespace {

// Keeps values in the standard user defaults under their UTF-8 name; the first parameter of each
// accessor and the last flag of the setters have no effect. Both integer types go through one pair
// of helpers. A read that finds nothing returns false and leaves the caller's variable as it was.
mac::NSUserDefaults& Store() { return mac::NSUserDefaults::standardUserDefaults(); }

template <class Number>
bool ReadNumber(const std::wstring& name, Number& value) {
  const std::string key = tp_strutils::WideToUTF8(name);
  // integerForKey answers 0 for a missing key, too, so only this question tells a stored 0 from
  // none.
  if (!Store().hasObject(key)) return false;
  value = static_cast<Number>(Store().integerForKey(key));
  return true;
}

bool WriteNumber(const std::wstring& name, uint64_t value) {
  // The store knows signed integers only. A value above the signed range is kept as a negative
  // number, and the cast in ReadNumber brings it back: 2^64 - 1 is stored as -1.
  return Store().setInteger(tp_strutils::WideToUTF8(name), static_cast<int64_t>(value));
}

}  // namespace

template <>
bool SystemUtilsImplMac::GetRegistryAppDataValue(const std::wstring&, const std::wstring& name,
                                                 std::wstring& value) {
  const auto text = Store().stringForKey(tp_strutils::WideToUTF8(name));
  if (text) value = tp_strutils::UTF8ToWide(*text);
  return text.has_value();
}

// On a 64-bit Mac this type is as wide as unsigned long long, but still a type of its own, so each
// needs its specialization.
template <>
bool SystemUtilsImplMac::GetRegistryAppDataValue(const std::wstring&, const std::wstring& name,
                                                 unsigned long& value) {
  return ReadNumber(name, value);
}

template <>
bool SystemUtilsImplMac::GetRegistryAppDataValue(const std::wstring&, const std::wstring& name,
                                                 unsigned long long& value) {
  return ReadNumber(name, value);
}

template <>
bool SystemUtilsImplMac::SetRegistryAppDataValue(const std::wstring&, const std::wstring& name,
                                                 const std::wstring& value, bool) {
  return Store().setString(tp_strutils::WideToUTF8(name), tp_strutils::WideToUTF8(value));
}

template <>
bool SystemUtilsImplMac::SetRegistryAppDataValue(const std::wstring&, const std::wstring& name,
                                                 const unsigned long& value, bool) {
  return WriteNumber(name, value);
}

template <>
bool SystemUtilsImplMac::SetRegistryAppDataValue(const std::wstring&, const std::wstring& name,
                                                 const unsigned long long& value, bool) {
  return WriteNumber(name, value);
}

bool SystemUtilsImplMac::DelRegistryAppDataValue(const std::wstring&, const std::wstring&) {
  return false;
}

}  // namespace OSAL
