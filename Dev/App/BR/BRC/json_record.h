// Records to JSON and back, by a table of their members:
//
//   struct PATH_INFO {
//     std::string path;
//     static constexpr auto kKeys = JsonKeys(JsonKey{"PATH", &PATH_INFO::path});
//   };
//
// A member may be a number, a truth, a text, an enumeration, a record or a list of these. A record
// with a MakeJson or SetJson of its own is asked for it. What is missing in JSON reads as false, 0
// or empty; what doesn't fit throws a Json::Exception.

#pragma once

#include <json/json.h>

#include <string>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

template <class Record, class Value>
struct JsonKey {
  const char* name;
  Value Record::*member;
};
template <class Record, class Value>
JsonKey(const char*, Value Record::*) -> JsonKey<Record, Value>;

template <class... Keys>
constexpr std::tuple<Keys...> JsonKeys(Keys... keys) {
  return {keys...};
}

namespace json_record {

template <class T, class = void>
struct Writes : std::false_type {};
template <class T>
struct Writes<T, std::void_t<decltype(std::declval<const T&>().MakeJson())>> : std::true_type {};

template <class T, class = void>
struct Reads : std::false_type {};
template <class T>
struct Reads<T, std::void_t<decltype(std::declval<T&>().SetJson(Json::Value()))>> : std::true_type {
};

}  // namespace json_record

template <class Record>
Json::Value MembersToJson(const Record& record);
template <class Record>
void MembersFromJson(const Json::Value& json, Record& record);

template <class T>
Json::Value ToJson(const T& value) {
  if constexpr (std::is_enum_v<T>) {
    return static_cast<int>(value);
  } else if constexpr (std::is_constructible_v<Json::Value, const T&>) {
    return Json::Value(value);
  } else if constexpr (json_record::Writes<T>::value) {
    return value.MakeJson();
  } else {
    return MembersToJson(value);
  }
}

template <class T>
Json::Value ToJson(const std::vector<T>& list) {
  Json::Value json(Json::arrayValue);
  for (const T& each : list) json.append(ToJson(each));
  return json;
}

template <class T>
void FromJson(const Json::Value& json, T& value) {
  if constexpr (std::is_enum_v<T>) {
    value = static_cast<T>(json.asInt());
  } else if constexpr (std::is_same_v<T, std::string>) {
    value = json.asString();
  } else if constexpr (std::is_same_v<T, bool>) {
    value = json.asBool();
  } else if constexpr (std::is_integral_v<T>) {
    value = static_cast<T>(sizeof(T) > 4 ? json.asUInt64() : json.asUInt());
  } else if constexpr (json_record::Reads<T>::value) {
    value.SetJson(json);
  } else {
    MembersFromJson(json, value);
  }
}

template <class T>
void FromJson(const Json::Value& json, std::vector<T>& list) {
  list.clear();
  for (const Json::Value& each : json) FromJson(each, list.emplace_back());
}

template <class Record>
Json::Value MembersToJson(const Record& record) {
  Json::Value json;
  std::apply([&](auto... key) { ((json[key.name] = ToJson(record.*key.member)), ...); },
             Record::kKeys);
  return json;
}

template <class Record>
void MembersFromJson(const Json::Value& json, Record& record) {
  std::apply([&](auto... key) { (FromJson(json[key.name], record.*key.member), ...); },
             Record::kKeys);
}
