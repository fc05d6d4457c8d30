// The one type of value.
#include <cmath>
#include <limits>

#include "mac/property_list.h"

namespace mac {
namespace {

const Value& kMissing = *new Value;

}  // namespace

Value::Value() = default;
Value::Value(bool truth) : content_(truth) {}
Value::Value(double number) : content_(number) {}
Value::Value(const char* text) : content_(std::string(text)) {}
Value::Value(std::string text) : content_(std::move(text)) {}

Value Value::integer(std::uint64_t bits, bool negative) {
  Value value;
  value.content_ = Integral{bits, negative};
  return value;
}

Value Value::data(std::string bytes) {
  Value value;
  value.content_ = Bytes{std::move(bytes)};
  return value;
}

Value Value::array(std::vector<Value> items) {
  Value value;
  value.content_ = std::move(items);
  return value;
}

Value Value::dictionary(std::map<std::string, Value> members) {
  Value value;
  value.content_ = std::move(members);
  return value;
}

Value::Kind Value::kind() const { return static_cast<Kind>(content_.index()); }
bool Value::exists() const { return kind() != Missing; }

bool Value::asBool() const {
  if (auto real = std::get_if<double>(&content_)) return *real != 0;
  return asUInt() != 0;
}

std::int64_t Value::asInt() const {
  if (auto real = std::get_if<double>(&content_)) {
    if (std::isnan(*real)) return 0;
    if (*real >= 0x1p63) return std::numeric_limits<std::int64_t>::max();
    if (*real < -0x1p63) return std::numeric_limits<std::int64_t>::min();
    return static_cast<std::int64_t>(*real);
  }
  return static_cast<std::int64_t>(asUInt());
}

std::uint64_t Value::asUInt() const {
  if (auto truth = std::get_if<bool>(&content_)) return *truth;
  if (auto integral = std::get_if<Integral>(&content_)) return integral->bits;
  if (auto real = std::get_if<double>(&content_)) {
    if (*real >= 0x1p64) return std::numeric_limits<std::uint64_t>::max();
    if (*real >= 0x1p63) return static_cast<std::uint64_t>(*real);
    return static_cast<std::uint64_t>(asInt());
  }
  return 0;
}

double Value::asReal() const {
  if (auto real = std::get_if<double>(&content_)) return *real;
  if (auto integral = std::get_if<Integral>(&content_); integral && integral->negative) {
    return static_cast<double>(static_cast<std::int64_t>(integral->bits));
  }
  return static_cast<double>(asUInt());
}

std::string Value::asString() const {
  if (auto text = std::get_if<std::string>(&content_)) return *text;
  if (auto data = std::get_if<Bytes>(&content_)) return data->bytes;
  return {};
}

std::size_t Value::size() const {
  switch (kind()) {
    case Array:
      return items().size();
    case Dictionary:
      return members().size();
    case String:
      return std::get<std::string>(content_).size();
    case Data:
      return std::get<Bytes>(content_).bytes.size();
    default:
      return 0;
  }
}

const Value& Value::operator[](const std::string& key) const& {
  auto found = members().find(key);
  return found == members().end() ? kMissing : found->second;
}

const Value& Value::operator[](std::size_t index) const& {
  return index < items().size() ? items()[index] : kMissing;
}

const std::vector<Value>& Value::items() const& {
  static const auto& kNone = *new std::vector<Value>;
  auto items = std::get_if<std::vector<Value>>(&content_);
  return items ? *items : kNone;
}

const std::map<std::string, Value>& Value::members() const& {
  static const auto& kNone = *new std::map<std::string, Value>;
  auto members = std::get_if<std::map<std::string, Value>>(&content_);
  return members ? *members : kNone;
}

Value Value::operator[](const std::string& key) && { return std::as_const(*this)[key]; }
Value Value::operator[](std::size_t index) && { return std::as_const(*this)[index]; }

std::vector<Value> Value::items() && {
  auto items = std::get_if<std::vector<Value>>(&content_);
  return items ? std::move(*items) : std::vector<Value>();
}

std::map<std::string, Value> Value::members() && {
  auto members = std::get_if<std::map<std::string, Value>>(&content_);
  return members ? std::move(*members) : std::map<std::string, Value>();
}

void Value::set(const std::string& key, Value value) {
  if (kind() != Dictionary) *this = dictionary();
  std::get<std::map<std::string, Value>>(content_)[key] = std::move(value);
}

void Value::add(Value value) {
  if (kind() != Array) *this = array();
  std::get<std::vector<Value>>(content_).push_back(std::move(value));
}

bool Value::operator==(const Value& other) const {
  if (kind() != other.kind()) {
    bool numbers =
        (kind() == Integer && other.kind() == Real) || (kind() == Real && other.kind() == Integer);
    return numbers && asReal() == other.asReal();
  }
  switch (kind()) {
    case Missing:
      return true;
    case Bool:
      return asBool() == other.asBool();
    case Integer:
      return asUInt() == other.asUInt() &&
             std::get<Integral>(content_).negative == std::get<Integral>(other.content_).negative;
    case Real:
      return asReal() == other.asReal();
    case String:
    case Data:
      return asString() == other.asString();
    case Array:
      return items() == other.items();
    case Dictionary:
      return members() == other.members();
  }
  return false;
}

}  // namespace mac
