/*
 * Reads one request, finds its answer and sends it. Route picks Policy for encrypted JSON
 * messages, Report for plain ones, or File for packages and revocation lists. An Answer carries
 * the name by which its faults are looked up. Flaws come in at two levels: WithFlaws alters a
 * message before it is encrypted, and Written alters status, length and content on their way out.
 */
#include "outside/talserver/exchange.h"

#include <cstring>

#include "Dev/Foun/encoding.h"
#include "Dev/Foun/http_status.h"
#include "Dev/Foun/installation.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/whole_file.h"
#include "Dev/Foun/wipe.h"
#include "mac/machine/machine.h"
#include "outside/filecrypt/cipher.h"
#include "outside/talserver/faults.h"
#include "outside/talserver/offers.h"

namespace fs = ghc::filesystem;
using Bytes = std::vector<unsigned char>;

namespace {

Bytes Ciphered(const Bytes& text, Cipher::Direction direction) {
  std::optional<Bytes> key = InstallationKey("ServerKey", 32);
  if (!key) throw std::runtime_error("no ServerKey in the installation settings");
  const WipeAtEnd wiped(*key);
  // AES works on whole blocks of 16 bytes, and what is left over is dropped: of 20 bytes, 16
  // count.
  Bytes out(text.size() / kBlock * kBlock);
  Cipher(EVP_aes_256_ecb(), direction, key->data()).Run(text.data(), out.size(), out.data());
  return out;
}

std::string Base64(const Bytes& bytes) {
  std::string text;
  tp_encoder::Base64Encode(text, bytes);
  return text;
}

std::string Encrypted(std::string text) {
  // Padded first, since Ciphered would drop an incomplete block. JSON allows blanks after its
  // value, so Decrypted can leave them there.
  text.resize(WholeBlocks(text.size()), ' ');
  return Base64(Ciphered(Bytes(text.begin(), text.end()), Cipher::kEncrypt));
}

std::string Decrypted(const std::string& text) {
  Bytes bytes;
  tp_encoder::Base64Decode(bytes, text);
  bytes = Ciphered(bytes, Cipher::kDecrypt);
  return std::string(bytes.begin(), bytes.end());
}

void Note(const std::string& kind, const Request& request, const std::string& json) {
  // Stays empty where the text is no JSON; head and body are recorded all the same.
  mac::Value decoded;
  if (ParseJson(json)) decoded = mac::machine::FromJson(json);
  mac::machine::Record(
      kind,
      mac::Value::dictionary({{"head", request.head}, {"body", request.body}, {"json", decoded}}));
}

struct Answer {
  int status;
  std::string content;
  std::string name;  // of the request, for its faults
};

// A value that is neither of its own kind nor can be read as one.
Json::Value OfWrongKind(const Json::Value& value) {
  if (value.isArray() || value.isObject()) return "odd";
  Json::Value list;
  list.append("odd");
  return list;
}

void Spoil(Json::Value& value, const std::string& member) {
  // Asks isMember first, because operator[] would add a missing member.
  if (value.isObject() && value.isMember(member)) value[member] = OfWrongKind(value[member]);
  if (!value.isObject() && !value.isArray()) return;
  for (Json::Value& inner : value) Spoil(inner, member);
}

std::string WithFlaws(Json::Value answer, const Flaws& flaws) {
  // 20 bytes do not make whole blocks of the cipher.
  if (flaws.Has("short")) return Base64(Bytes(20));
  if (flaws.Has("nojson")) return Encrypted("no JSON");
  if (flaws.Has("nomsg")) answer["MSG"] = "none";
  if (const std::string avail = flaws.ValueOf("avail"); !avail.empty())
    answer["UPDATERES"][0]["AVAIL"] = std::stoi(avail);
  // After `avail` and before `type`, so that both entries show either flaw. The explicit copy
  // keeps append from reading an element of the very array it is enlarging.
  if (flaws.Has("two")) answer["UPDATERES"].append(Json::Value(answer["UPDATERES"][0]));
  Spoil(answer, flaws.ValueOf("type"));
  return Encrypted(JsonText(answer));
}

Answer Policy(const Request& request, const fs::path& catalogue) {
  const std::string text = Decrypted(request.body);
  // Noted before it is judged, so that tests also see what gets status 400.
  Note("request", request, text);
  const Json::Value message = ParseJson(text).value_or(Json::Value());
  const Json::Value answer = message.isObject() ? AnswerTo(message, catalogue) : Json::Value();
  if (answer.isNull()) return {400, "", ""};
  const std::string name = message["MSG"].asString();
  return {200, WithFlaws(answer, Flaws("server", {name})), name};
}

Answer Report(const Request& request) {
  Note("report", request, request.body);
  return {200, "{\"Status\":true}", "report"};
}

// Names of one element: nothing else in these folders is for everybody. What follows a "?" may be a
// signature, which everybody has.
Answer File(const Request& request, const fs::path& catalogue, const fs::path& lists) {
  constexpr char kLists[] = "/crl/";
  const bool isList = request.path.rfind(kLists, 0) == 0;
  const std::string path = request.path.substr(0, request.path.find('?'));
  const std::string name = path.substr(isList ? sizeof kLists - 1 : std::strlen("/"));
  // The catalogue's keys lie beside `files`: a name with a slash, such as `../keys/NAME.zip`,
  // would lead there.
  if (name.empty() || name == ".." || name.find('/') != name.npos) return {404, "", name};
  const auto content = ReadWholeFile((isList ? lists : catalogue / "files") / name);
  return {content ? 200 : 404, content.value_or(""), name};
}

Answer Route(const Request& request, const fs::path& catalogue, const fs::path& lists) {
  if (request.method == "POST" && request.path == "/channel/policy")
    return Policy(request, catalogue);
  if (request.method == "POST" && request.path == "/user_report") return Report(request);
  if (request.method == "GET" || request.method == "HEAD") return File(request, catalogue, lists);
  return {405, "", ""};
}

std::string Chunk(const std::string& text) {
  char size[20];
  // In hexadecimal: 20 bytes begin with `14`. Empty text gives `0` and an empty line, which ends
  // the content.
  std::snprintf(size, sizeof size, "%zx\r\n", text.size());
  return size + text + "\r\n";
}

// As it travels.
std::string Written(const Request& request, Answer answer, const Flaws& flaws) {
  std::string& content = answer.content;
  if (const std::string status = flaws.ValueOf("status"); !status.empty())
    answer.status = std::stoi(status);
  if (flaws.Has("empty")) content.clear();
  if (flaws.Has("wrong")) std::fill(content.begin(), content.end(), 'x');

  std::string length = "Content-Length: " + std::to_string(content.size()) + "\r\n";
  // The length was taken before the cut, so the client sees the content break off. For a message,
  // WithFlaws has its own `short`.
  if (request.method == "GET" && flaws.Has("short"))
    content.resize(std::min<size_t>(content.size(), 20));
  if (flaws.Has("nolength")) length.clear();
  if (flaws.Has("huge")) length = "Content-Length: 1000000000000\r\n";
  const bool isBad = flaws.Has("badchunk");
  if (isBad || flaws.Has("chunked")) {
    length = "Transfer-Encoding: chunked\r\n";
    const size_t half = content.size() / 2;
    // This size is 20 below 2^64, so adding 20 or more to it overflows 64 bits.
    content = isBad ? "FFFFFFFFFFFFFFEC\r\n" + content
                    : Chunk(content.substr(0, half)) + Chunk(content.substr(half)) + Chunk("");
  }
  // Closing the connection marks the end of content whose length is not given.
  return "HTTP/1.1 " + std::to_string(answer.status) + " " +
         HttpStatus::GetReasonPhrase(answer.status) + "\r\n" + length +
         "Connection: close\r\n\r\n" + (request.method == "HEAD" ? "" : content);
}

}  // namespace

void Serve(Connection& client, const fs::path& catalogue, const fs::path& lists) {
  const std::optional<Request> request = client.Read();
  if (!request) return;
  const Answer answer = Route(*request, catalogue, lists);
  // Looked up only now, since the answer names the request. A message or report has been noted by
  // then, even if `reset` or `silent` follows.
  const Flaws flaws("server", {answer.name});
  if (flaws.Has("reset")) return client.Reset();
  if (flaws.Has("silent")) return client.AwaitEnd();
  if (flaws.Has("drip")) client.Drip();
  if (flaws.Has("trickle")) client.Trickle();
  client.Write(Written(*request, answer, flaws));
}
