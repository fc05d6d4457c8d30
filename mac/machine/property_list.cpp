// Values as XML property lists.
#include "mac/property_list.h"

#include <cstdlib>
#include <optional>

#include "mac/machine/texts.h"

namespace mac {

namespace {

// Reported through `error` for every text that Reader gives up on.
constexpr int kNoPropertyList = 3840;

// Reads the XML that property lists consist of: elements without attributes of interest, texts.
// Every function throws NoPropertyList when the text is something else.
struct NoPropertyList {};

// Descends through the elements recursively. `at_` is the one position all methods share: each
// begins there and leaves it behind what it has used up, so their order of calls is the grammar.
class Reader {
 public:
  explicit Reader(const std::string& xml) : xml_(xml) {}

  // The plist element may be missing; then the first tag is already that of the value.
  Value Document() {
    std::string tag = Tag();
    if (tag != "plist") return Element(tag);
    Value value = Element(Tag());
    Expect("/plist");
    return value;
  }

 private:
  // The next tag's name, with the slash of an end tag or of an empty one ("dict/"). What stands
  // before it but blanks, comments and declarations is no property list.
  std::string Tag() {
    for (;;) {
      at_ = xml_.find_first_not_of(" \t\r\n", at_);
      if (at_ == std::string::npos || xml_[at_] != '<') throw NoPropertyList();
      // The comment must be tried before the general declaration: a comment may contain ">", at
      // which the last test would end it too early.
      if (Skip("<!--", "-->") || Skip("<?", "?>") || Skip("<!", ">")) continue;
      std::size_t end = Find(">");
      std::string inside = xml_.substr(at_ + 1, end - at_ - 1);
      at_ = end + 1;
      std::string name = inside.substr(0, inside.find_first_of(" \t\r\n"));
      // The slash is part of the name in "<dict/>" but is cut off with the blank in "<dict />";
      // both must come out as "dict/".
      if (name.size() < inside.size() && inside.back() == '/') name += '/';
      return name;
    }
  }

  // Each level of nesting takes several stack frames, so the limit turns endless nesting into an
  // exception before the stack runs out.
  static constexpr int kDeepest = 500;

  // Takes a tag that Tag has already read, with `at_` right behind it, and uses up everything to
  // the matching end tag.
  Value Element(const std::string& tag) {
    if (tag == "dict" || tag == "array") return Nested(tag);
    if (tag == "true/" || tag == "false/") return tag == "true/";
    if (tag == "dict/") return Value::dictionary();
    if (tag == "array/") return Value::array();
    if (tag == "string/") return "";
    if (tag == "data/") return Value::data({});
    // Text is called only to get past the end tag; the value follows from the name.
    if (tag == "true" || tag == "false") return Text(tag), Value(tag == "true");
    // A date is kept as its text, not converted.
    if (tag == "string" || tag == "date") return Text(tag);
    if (tag == "data") return Decoded(Text(tag));
    if (tag == "integer") return Whole(Text(tag));
    if (tag == "real") return Decimal(Text(tag));
    throw NoPropertyList();
  }

  Value Nested(const std::string& tag) {
    // Level 500 still passes, 501 throws. After a throw the count is not restored, as the Reader
    // is given up.
    if (++depth_ > kDeepest) throw NoPropertyList();
    Value value = tag == "dict" ? Members() : Items();
    --depth_;
    return value;
  }

  Value Members() {
    Value dictionary = Value::dictionary();
    for (std::string tag = Tag(); tag != "/dict"; tag = Tag()) {
      if (tag != "key" && tag != "key/") throw NoPropertyList();
      std::string key = tag == "key" ? Text(tag) : "";
      // A key without a value fails here, because "/dict" is no element.
      dictionary.set(key, Element(Tag()));
    }
    return dictionary;
  }

  Value Items() {
    Value array = Value::array();
    // A wrong end tag, such as "/dict", reaches Element and throws there.
    for (std::string tag = Tag(); tag != "/array"; tag = Tag()) array.add(Element(tag));
    return array;
  }

  // Joins plain stretches, entities and CDATA, and leaves out comments, until another "<" comes,
  // which must begin the end tag of `tag`. For example, "a&lt;b</string>" gives "a<b".
  std::string Text(const std::string& tag) {
    std::string text;
    for (;;) {
      std::size_t stop = xml_.find_first_of("<&", at_);
      if (stop == std::string::npos) throw NoPropertyList();
      text.append(xml_, at_, stop - at_);
      at_ = stop;
      if (xml_[at_] == '&') {
        text += Entity();
      } else if (xml_.compare(at_, 9, "<![CDATA[") == 0) {
        std::size_t end = Find("]]>");
        // Copied as it stands, entities included. The opening mark has 9 characters, the closing
        // one 3.
        text.append(xml_, at_ + 9, end - at_ - 9);
        at_ = end + 3;
      } else if (!Skip("<!--", "-->")) {
        break;
      }
    }
    Expect("/" + tag);
    return text;
  }

  // Called with `at_` on the "&". A numeric example: "&#x41;" has the name "#x41", so the digits
  // "41" are read in base 16 and give 65, the letter A.
  std::string Entity() {
    std::size_t end = Find(";");
    std::string name = xml_.substr(at_ + 1, end - at_ - 1);
    at_ = end + 1;
    static const std::map<std::string, std::string> kNames = {
        {"amp", "&"}, {"lt", "<"}, {"gt", ">"}, {"quot", "\""}, {"apos", "'"}};
    if (auto found = kNames.find(name); found != kNames.end()) return found->second;
    if (name.size() < 2 || name[0] != '#') throw NoPropertyList();
    bool hexadecimal = name[1] == 'x';
    const char* digits = name.c_str() + (hexadecimal ? 2 : 1);
    char* rest = nullptr;
    unsigned long code = std::strtoul(digits, &rest, hexadecimal ? 16 : 10);
    // Refuses missing digits, anything behind them, zero, and codes beyond the end of Unicode.
    if (rest == digits || *rest || code == 0 || code > 0x10FFFF) throw NoPropertyList();
    return machine::Utf8(static_cast<char32_t>(code));
  }

  // strtoull accepts a minus sign and wraps around: "-5" becomes 2^64 - 5, which the cast turns
  // back into -5. Without a sign the value stays unsigned, so the full 64 bits can be used.
  static Value Whole(const std::string& text) {
    bool negative = text.find('-') != std::string::npos;
    char* rest = nullptr;
    bool hexadecimal = text.find("0x") != std::string::npos;
    std::uint64_t bits = std::strtoull(text.c_str(), &rest, hexadecimal ? 16 : 10);
    if (rest == text.c_str()) throw NoPropertyList();
    return negative ? Value(static_cast<std::int64_t>(bits)) : Value(bits);
  }

  static Value Decimal(const std::string& text) {
    std::optional<double> number = machine::RealNumber(text);
    if (!number) throw NoPropertyList();
    return *number;
  }

  static Value Decoded(const std::string& base64) {
    std::optional<std::string> bytes = machine::FromBase64(base64);
    if (!bytes) throw NoPropertyList();
    return Value::data(*bytes);
  }

  void Expect(const std::string& tag) {
    if (Tag() != tag) throw NoPropertyList();
  }

  // Moves `at_` only when `begin` stands there. Once it does, a missing `end` is an error, not a
  // mismatch.
  bool Skip(const char* begin, const char* end) {
    if (xml_.compare(at_, std::char_traits<char>::length(begin), begin) != 0) return false;
    at_ = Find(end) + std::char_traits<char>::length(end);
    return true;
  }

  // Throws instead of returning npos, so callers can calculate with the result unchecked.
  std::size_t Find(const char* text) const {
    std::size_t found = xml_.find(text, at_);
    if (found == std::string::npos) throw NoPropertyList();
    return found;
  }

  // Only a reference: the text must outlive the Reader.
  const std::string& xml_;
  std::size_t at_ = 0;
  int depth_ = 0;
};

// Quotes can stay, since the result is put between tags and not into attributes.
std::string Escaped(const std::string& text) {
  std::string escaped;
  for (char c : text) {
    switch (c) {
      case '&':
        escaped += "&amp;";
        break;
      case '<':
        escaped += "&lt;";
        break;
      case '>':
        escaped += "&gt;";
        break;
      default:
        escaped += c;
    }
  }
  return escaped;
}

// Each value writes whole lines with their line ends, indented by `depth` tabs; containers call it
// again one level deeper.
void Write(std::string& xml, const Value& value, int depth) {
  const std::string indent(depth, '\t');
  auto element = [&](const std::string& tag, const std::string& text) {
    xml += indent + "<" + tag + ">" + text + "</" + tag + ">\n";
  };
  switch (value.kind()) {
    case Value::Missing:
      // Writes nothing, so a missing item simply drops out of its array.
      break;
    case Value::Bool:
      xml += indent + (value.asBool() ? "<true/>\n" : "<false/>\n");
      break;
    case Value::Integer:
      element("integer", machine::Digits(value));
      break;
    case Value::Real:
      element("real", machine::Digits(value));
      break;
    case Value::String:
      element("string", Escaped(value.asString()));
      break;
    case Value::Data:
      element("data", machine::Base64(value.asString()));
      break;
    case Value::Array:
      if (value.size() == 0) {
        xml += indent + "<array/>\n";
        break;
      }
      xml += indent + "<array>\n";
      for (const Value& item : value.items()) Write(xml, item, depth + 1);
      xml += indent + "</array>\n";
      break;
    case Value::Dictionary:
      if (value.size() == 0) {
        xml += indent + "<dict/>\n";
        break;
      }
      xml += indent + "<dict>\n";
      for (const auto& [key, member] : value.members()) {
        // The key has to go as well, or the next key would stand where its value belongs.
        if (!member.exists()) continue;
        xml += indent + "\t<key>" + Escaped(key) + "</key>\n";
        Write(xml, member, depth + 1);
      }
      xml += indent + "</dict>\n";
      break;
  }
}

}  // namespace

// `error` may be null; otherwise it is set in both cases, to 0 on success. On failure the value is
// returned as it was constructed.
Value CFPropertyListCreateWithData(const std::string& xml, int* error) {
  Value value;
  int code = 0;
  try {
    value = Reader(xml).Document();
  } catch (const NoPropertyList&) {
    code = kNoPropertyList;
  }
  if (error) *error = code;
  return value;
}

std::string CFPropertyListCreateData(const Value& value) {
  std::string xml =
      "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
      "<!DOCTYPE plist PUBLIC \"-//Apple//DTD PLIST 1.0//EN\" "
      "\"http://www.apple.com/DTDs/PropertyList-1.0.dtd\">\n"
      "<plist version=\"1.0\">\n";
  Write(xml, value, 0);
  return xml + "</plist>\n";
}

}  // namespace mac
