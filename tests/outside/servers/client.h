// A client that shares no code with the servers or with the product: OpenSSL's own program.

#pragma once

#include <openssl/evp.h>

#include <memory>

#include "Dev/Foun/encoding.h"
#include "Dev/Foun/installation.h"
#include "mac/machine/machine.h"
#include "tests/support/programs.h"
#include "tests/support/server.h"
#include "tests/support/user_interfaces.h"

inline const std::string kPolicy = "policy.orvenda.example", kReport = "report.orvenda.example",
                         kFiles = "files.orvenda.example";

inline Ended OpenSsl(const std::vector<std::string>& arguments, const std::string& input = "") {
  return Started("openssl", arguments, input);
}

inline std::string AddressOf(const std::string& host, const std::string& port) {
  return "127.0.0.1:" +
         std::to_string(mac::machine::Setting("net.hosts")[host + ":" + port].asInt());
}

// All that the server sends, with the name and the certificate checked.
inline std::string Said(const std::string& host, const std::string& request) {
  return OpenSsl({"s_client", "-quiet", "-connect", AddressOf(host, "443"), "-verify_hostname",
                  host, "-verify_return_error", "-CAfile", ProductFile("orvenda-ca-3.crt")},
                 request)
      .output;
}

inline std::string Post(const std::string& path, const std::string& body) {
  return "POST " + path + " HTTP/1.1\r\nContent-Length: " + std::to_string(body.size()) +
         "\r\n\r\n" + body;
}

inline Bytes Cipher(const Bytes& text, bool encrypts) {
  const Bytes key = InstallationKey("ServerKey", 32).value();
  const std::unique_ptr<EVP_CIPHER_CTX, decltype(&EVP_CIPHER_CTX_free)> cipher(EVP_CIPHER_CTX_new(),
                                                                               EVP_CIPHER_CTX_free);
  EVP_CipherInit_ex(cipher.get(), EVP_aes_256_ecb(), nullptr, key.data(), nullptr, encrypts);
  Bytes out;
  for (size_t at = 0; at < text.size(); at += 16) {  // each block stands alone
    unsigned char block[16];
    EVP_Cipher(cipher.get(), block, &text[at], sizeof block);
    out.insert(out.end(), std::begin(block), std::end(block));
  }
  return out;
}

// What the policy server says to a JSON text.
inline std::string Told(std::string message) {
  message.resize((message.size() + 15) / 16 * 16, ' ');
  std::string body;
  tp_encoder::Base64Encode(body, Cipher(Bytes(message.begin(), message.end()), true));
  return Said(kPolicy, Post("/channel/policy", body));
}

inline Json::Value Decoded(const std::string& answer) {
  const size_t end = answer.find("\r\n\r\n");
  Bytes bytes;
  tp_encoder::Base64Decode(bytes, end == answer.npos ? "" : answer.substr(end + 4));
  bytes.resize(bytes.size() / 16 * 16);
  bytes = Cipher(bytes, false);
  return ParseJson(std::string(bytes.begin(), bytes.end())).value_or("no JSON");
}

inline Json::Value Asked(const std::string& message) { return Decoded(Told(message)); }
