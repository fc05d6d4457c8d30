// Values: the one JSON-like type for property lists, registry properties and whatever else the
// layer answers. Copies are deep. Numbers and booleans read as one another; any other mismatch
// reads as 0, false or "". There is no conversion to bool: exists() tells absent from false.

#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

namespace mac {

class Value {  // copies are deep
 public:
  enum Kind { Missing, Bool, Integer, Real, String, Data, Array, Dictionary };
  Value();  // Missing
  Value(bool);
  Value(double);
  Value(const char*);
  Value(std::string);
  template <class Integer, std::enable_if_t<std::is_integral_v<Integer>, int> = 0>
  Value(Integer number);
  static Value data(std::string bytes);
  static Value array(std::vector<Value> items = {});
  static Value dictionary(std::map<std::string, Value> members = {});
  Kind kind() const;
  bool exists() const;
  bool asBool() const;
  std::int64_t asInt() const;
  std::uint64_t asUInt() const;
  double asReal() const;
  std::string asString() const;  // a text; of data all bytes
  std::size_t size() const;
  const Value& operator[](const std::string& key) const&;  // Missing when absent
  const Value& operator[](std::size_t index) const&;       // Missing beyond the end
  const std::vector<Value>& items() const&;
  const std::map<std::string, Value>& members() const&;
  // Of a temporary the parts come as values, so that a loop over them outlives it.
  Value operator[](const std::string& key) &&;
  Value operator[](std::size_t index) &&;
  std::vector<Value> items() &&;
  std::map<std::string, Value> members() &&;
  void set(const std::string& key, Value);
  void add(Value);
  bool operator==(const Value&) const;
  bool operator!=(const Value& other) const { return !(*this == other); }

 private:
  struct Integral {
    std::uint64_t bits;
    bool negative;
  };  // all of int64 and of uint64
  struct Bytes {
    std::string bytes;
  };
  static Value integer(std::uint64_t bits, bool negative);
  std::variant<std::monostate, bool, Integral, double, std::string, Bytes, std::vector<Value>,
               std::map<std::string, Value>>
      content_;
};

template <class Number, std::enable_if_t<std::is_integral_v<Number>, int>>
Value::Value(Number number)
    : Value(integer(static_cast<std::uint64_t>(number),
                    std::is_signed_v<Number> && number < Number{})) {}

Value CFPropertyListCreateWithData(const std::string& xml, int* error = nullptr);
std::string CFPropertyListCreateData(const Value&);

}  // namespace mac
