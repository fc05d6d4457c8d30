// Values as JSON, the form in which the machine's tables keep them. Bytes are {"hex":"0A0B"},
// Missing is null, and a real number stays one.
#include <cmath>
#include <stdexcept>

#include "mac/machine/machine.h"
#include "mac/machine/texts.h"

namespace mac::machine {
namespace {

void WriteText(std::string& json, const std::string& text) {
  json += '"';
  for (char c : text) {
    if (c == '"' || c == '\\') {
      json += '\\';
      json += c;
    } else if (c == '\n') {
      json += "\\n";
    } else if (static_cast<unsigned char>(c) < 0x20) {
      json += "\\u00" + Hex(std::string(1, c));
    } else {
      json += c;
    }
  }
  json += '"';
}

void Write(std::string& json, const Value& value) {
  const char* separator = "";
  switch (value.kind()) {
    case Value::Missing:
      json += "null";
      break;
    case Value::Bool:
      json += value.asBool() ? "true" : "false";
      break;
    case Value::Integer:
      json += Digits(value);
      break;
    case Value::Real:
      // JSON has no sign for infinity or NaN, so these are written as null and come back as
      // Missing.
      json += std::isfinite(value.asReal()) ? Digits(value) : "null";
      break;
    case Value::String:
      WriteText(json, value.asString());
      break;
    case Value::Data:
      json += "{\"hex\":\"" + Hex(value.asString()) + "\"}";
      break;
    case Value::Array:
      json += '[';
      for (const Value& item : value.items()) {
        json += separator;
        Write(json, item);
        separator = ",";
      }
      json += ']';
      break;
    case Value::Dictionary:
      json += '{';
      for (const auto& [key, member] : value.members()) {
        json += separator;
        WriteText(json, key);
        json += ':';
        Write(json, member);
        separator = ",";
      }
      json += '}';
      break;
  }
}

// Reads by recursive descent. `at_` is the first character not yet used: Next() skips blanks and
// only looks, Take() moves on only if the character fits, and errors leave through Fail(). It
// holds a reference, so the text must outlive the reader.
class Reader {
 public:
  explicit Reader(const std::string& json) : json_(json) {}

  Value Document() {
    Value value = Any(0);
    // Next() returns '\0' both at the end and for a zero byte within the text; the position tells
    // them apart.
    if (Next() != '\0' || at_ < json_.size()) Fail();
    return value;
  }

 private:
  static constexpr int kDeepest = 500;

  Value Any(int depth) {
    // Each level of nesting uses stack, so a text nested too deeply ends in an error here instead
    // of overflowing it.
    if (depth > kDeepest) Fail();
    switch (Next()) {
      case '{':
        return Members(depth);
      case '[':
        return Items(depth);
      case '"':
        return Text();
      case 't':
        return Word("true", true);
      case 'f':
        return Word("false", false);
      case 'n':
        return Word("null", {});
      default:
        return Number();
    }
  }

  Value Members(int depth) {
    Value dictionary = Value::dictionary();
    ++at_;
    if (Take('}')) return dictionary;
    do {
      if (Next() != '"') Fail();
      std::string key = Text();
      if (!Take(':')) Fail();
      dictionary.set(key, Any(depth + 1));
    } while (Take(','));
    if (!Take('}')) Fail();
    // The counterpart of what Write() does with Data: {"hex":"0A0B"} becomes two bytes. With a
    // second member, or a text that FromHex() does not accept, it stays a dictionary.
    if (dictionary.size() == 1 && dictionary["hex"].kind() == Value::String) {
      if (auto bytes = FromHex(dictionary["hex"].asString())) return Value::data(*bytes);
    }
    return dictionary;
  }

  Value Items(int depth) {
    Value array = Value::array();
    ++at_;
    if (Take(']')) return array;
    do {
      array.add(Any(depth + 1));
    } while (Take(','));
    if (!Take(']')) Fail();
    return array;
  }

  std::string Text() {
    std::string text;
    ++at_;
    for (;;) {
      // Everything up to the next quote or backslash is copied in one piece; only an escape needs
      // a closer look.
      std::size_t stop = json_.find_first_of("\"\\", at_);
      if (stop == std::string::npos) Fail();
      text.append(json_, at_, stop - at_);
      at_ = stop + 1;
      if (json_[stop] == '"') return text;
      text += Escape();
    }
  }

  std::string Escape() {
    // At the end of the text this gives '\0', which falls to the default case and fails.
    char c = at_ < json_.size() ? json_[at_++] : '\0';
    switch (c) {
      case 'n':
        return "\n";
      case 't':
        return "\t";
      case 'r':
        return "\r";
      case 'b':
        return "\b";
      case 'f':
        return "\f";
      case 'u':
        break;
      case '"':
      case '\\':
      case '/':
        return std::string(1, c);
      default:
        Fail();
    }
    char32_t code = Unit();
    if (code >= 0xD800 && code < 0xDC00 && json_.compare(at_, 2, "\\u") == 0) {
      at_ += 2;
      code = 0x10000 + ((code - 0xD800) << 10) + (Unit() - 0xDC00);
    }
    return Utf8(code);
  }

  char32_t Unit() {
    auto bytes = at_ + 4 <= json_.size() ? FromHex(json_.substr(at_, 4)) : std::nullopt;
    if (!bytes) Fail();
    at_ += 4;
    // The four digits come as two bytes, the high one first: 00E9 gives 0x00 << 8 | 0xE9. The
    // casts keep bytes from 0x80 up from turning negative.
    return static_cast<unsigned char>((*bytes)[0]) << 8 | static_cast<unsigned char>((*bytes)[1]);
  }

  Value Number() {
    // Takes the longest run of characters that a number may contain and leaves it to RealNumber()
    // whether they form one. When the run reaches the end of the text, npos as the length takes
    // all the rest.
    std::size_t end = json_.find_first_not_of("+-.0123456789eE", at_);
    std::string digits = json_.substr(at_, end == std::string::npos ? end : end - at_);
    std::optional<double> real = RealNumber(digits);
    if (!real) Fail();
    at_ += digits.size();
    // The spelling decides the kind, not the value: 2.0 and 2e3 stay real, 2 becomes an integer.
    if (digits.find_first_of(".eE") != std::string::npos) return *real;
    if (std::abs(*real) > 1.9e19) return *real;
    // Without a minus the digits go through strtoull(), which reaches 18446744073709551615, about
    // twice as far as strtoll().
    return digits[0] == '-' ? Value(std::strtoll(digits.c_str(), nullptr, 10))
                            : Value(std::strtoull(digits.c_str(), nullptr, 10));
  }

  Value Word(const std::string& word, Value value) {
    if (json_.compare(at_, word.size(), word) != 0) Fail();
    at_ += word.size();
    return value;
  }

  char Next() {
    // At the end find_first_not_of() returns npos; min() turns that into the size, so `at_` never
    // points past the text.
    at_ = std::min(json_.find_first_not_of(" \t\r\n", at_), json_.size());
    return at_ < json_.size() ? json_[at_] : '\0';
  }

  bool Take(char c) {
    if (Next() != c) return false;
    ++at_;
    return true;
  }

  [[noreturn]] void Fail() const {
    // Only the first 200 characters are quoted, to keep the message short for large texts.
    throw std::runtime_error("no JSON at " + std::to_string(at_) + ": " + json_.substr(0, 200));
  }

  const std::string& json_;
  std::size_t at_ = 0;
};

}  // namespace

std::string Json(const Value& value) {
  std::string json;
  Write(json, value);
  return json;
}

Value FromJson(const std::string& json) { return Reader(json).Document(); }

}  // namespace mac::machine
