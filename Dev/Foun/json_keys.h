// Records as JSON, by tables that say under which name each member travels.
//
//   struct Shortcut {
//     std::string name, url;
//     static constexpr auto kKeys =
//         JsonKeys(JsonKey{"NAME", &Shortcut::name}, JsonKey{"URL", &Shortcut::url});
//   };
//
//   Shortcut shortcut;
//   ReadJson(message["SHORTCUT"], shortcut);
//   message["SHORTCUT"] = ToJson(shortcut);
//
// Members may be truth values, numbers, enumerators, texts (wide ones travel as UTF-8), records
// with a table of their own, and vectors of all these. An empty vector travels as null, unless its
// key says []: JsonKey{"LIST", &Record::list, Json::arrayValue}. A record that has a MakeJson or
// SetJson is written or read by that.

#pragma once

#include <json/json.h>

#include <cstdint>
#include <string>
#include <tuple>
#include <type_traits>
#include <vector>

#include "Dev/Foun/texts.h"

// The name under which a record's member stands in the message.
template <class Record, class Value>
struct JsonKey {
  const char* name;
  Value Record::*member;
  Json::ValueType whenEmpty = Json::nullValue;
};
template <class Record, class Value>
JsonKey(const char*, Value Record::*, Json::ValueType = Json::nullValue) -> JsonKey<Record, Value>;

// A record that extends another one puts both tables together with std::tuple_cat.
template <class... Keys>
constexpr std::tuple<Keys...> JsonKeys(Keys... keys) {
  return {keys...};
}

template <class Value>
inline constexpr bool kIsVector = false;
template <class Element>
inline constexpr bool kIsVector<std::vector<Element>> = true;

template <class Value, class = void>
inline constexpr bool kHasMakeJson = false;
template <class Value>
inline constexpr bool kHasMakeJson<Value, std::void_t<decltype(&Value::MakeJson)>> = true;
template <class Value, class = void>
inline constexpr bool kHasSetJson = false;
template <class Value>
inline constexpr bool kHasSetJson<Value, std::void_t<decltype(&Value::SetJson)>> = true;

template <class Record>
Json::Value MembersToJson(const Record& record);
template <class Record, class Keys = decltype(Record::kKeys)>
void ReadMembers(const Json::Value& json, Record& record, const Keys& keys = Record::kKeys);

// An empty vector is null.
template <class Value>
Json::Value ToJson(const Value& value) {
  if constexpr (std::is_enum_v<Value>) {
    return ToJson(static_cast<std::underlying_type_t<Value>>(value));
  } else if constexpr (std::is_integral_v<Value> && !std::is_same_v<Value, bool>) {
    using Widest =
        std::conditional_t<std::is_unsigned_v<Value>, Json::LargestUInt, Json::LargestInt>;
    return static_cast<Widest>(value);
  } else if constexpr (std::is_same_v<Value, std::wstring>) {
    return tp_strutils::WideToUTF8(value);
  } else if constexpr (kIsVector<Value>) {
    Json::Value list;
    for (const auto& element : value) list.append(ToJson(element));
    return list;
  } else if constexpr (kHasMakeJson<Value>) {
    return value.MakeJson();
  } else if constexpr (std::is_class_v<Value> && !std::is_same_v<Value, std::string>) {
    return MembersToJson(value);
  } else {
    return value;
  }
}

template <class Value>
Json::Value ToJson(const Value& value, Json::ValueType whenEmpty) {
  Json::Value json = ToJson(value);
  return json.isNull() ? whenEmpty : json;
}

// Adds a record's members to those that `json` has: by its own table, or by one with some of them.
template <class Record, class Keys = decltype(Record::kKeys)>
void AddMembers(Json::Value& json, const Record& record, const Keys& keys = Record::kKeys) {
  std::apply(
      [&](auto... key) { ((json[key.name] = ToJson(record.*key.member, key.whenEmpty)), ...); },
      keys);
}
template <class Record>
Json::Value MembersToJson(const Record& record) {
  Json::Value members;
  AddMembers(members, record);
  return members;
}

// What is missing becomes false, 0 or empty; a number is cut to the member's size. Throws
// Json::Exception at the first value of another kind; what comes after it stays as it was.
template <class Value>
void ReadJson(const Json::Value& json, Value& value) {
  if constexpr (std::is_enum_v<Value>) {
    std::underlying_type_t<Value> number;
    ReadJson(json, number);
    value = static_cast<Value>(number);
  } else if constexpr (std::is_same_v<Value, bool>) {
    value = json.asBool();
  } else if constexpr (std::is_floating_point_v<Value>) {
    value = static_cast<Value>(json.asDouble());
  } else if constexpr (std::is_unsigned_v<Value>) {
    value = static_cast<Value>(sizeof(Value) > 4 ? json.asUInt64() : json.asUInt());
  } else if constexpr (std::is_signed_v<Value>) {
    value = static_cast<Value>(sizeof(Value) > 4 ? json.asInt64() : json.asInt());
  } else if constexpr (std::is_same_v<Value, std::string>) {
    value = json.asString();
  } else if constexpr (std::is_same_v<Value, std::wstring>) {
    value = tp_strutils::UTF8ToWide(json.asString());
  } else if constexpr (kIsVector<Value>) {
    if (!json.isArray() && !json.empty()) Json::throwLogicError("Value is no list.");
    value.clear();
    for (const Json::Value& element : json) ReadJson(element, value.emplace_back());
  } else if constexpr (kHasSetJson<Value>) {
    value.SetJson(json);
  } else {
    ReadMembers(json, value);
  }
}

template <class Record, class Keys>
void ReadMembers(const Json::Value& json, Record& record, const Keys& keys) {
  std::apply([&](auto... key) { (ReadJson(json[key.name], record.*key.member), ...); }, keys);
}
