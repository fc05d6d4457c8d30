// Reading what a server has sent, and where it is.

#include <gtest/gtest.h>

#include <random>

#include "Dev/BL/SRVCOMM/http_response.h"
#include "Dev/BL/SRVCOMM/message_cipher.h"
#include "Dev/BL/SRVCOMM/uri_parser.h"

using namespace std::chrono_literals;

namespace {

// Gives made-up text straight to the readers of responses and addresses, with no server between. A
// response is first cut down to its body, with chunks joined, and the body then goes to the
// decoder, which may refuse it by an exception. The address parser is checked by itself, and keeps
// its last good result.
TEST(Response, ChunksArePutTogether) {
  const std::string letters(26, 'a'), digits(16, '1');
  // Sizes are hexadecimal: 1a is 26 letters, 10 is 16 digits. FFFFFFFFFFFFFFEC is 20 less than 2
  // to the 64th; its 16 digits and two line ends are 20 characters, so a sum that wraps round
  // would point to the same line for ever.
  const struct {
    std::string rest, body;
  } kCases[] = {
      {"1a\r\n" + letters + "\r\n10;name=x\r\n" + digits + "\r\n0\r\nTrailer: x\r\n\r\n",
       letters + digits},
      {"10\r\n" + digits + "\r\n1a\r\nabc", digits + "abc"},  // broken off
      {"3\r\nabc\r\nFFFFFFFFFFFFFFEC\r\nrest", "abcrest"},    // would lead back to the same line
      {"FFFFFFFFFFFFFFFFFFFFFFFF\r\nrest", "rest"},
      {"-3\r\nabc", ""},
      {"abc", ""},
      {"", ""},
  };
  for (const auto& given : kCases)
    EXPECT_EQ(ExtractBodyFromResponse("HTTP/1.1 200 OK\r\nTransfer-Encoding: Chunked\r\n\r\n" +
                                      given.rest),
              given.body)
        << given.rest;
  // Without the header, text that looks like chunks is left alone. Without the blank line there is
  // no body, which is not the same as an empty one.
  EXPECT_EQ(ExtractBodyFromResponse("HTTP/1.1 200 OK\r\n\r\n3\r\nabc"), "3\r\nabc");
  EXPECT_EQ(ExtractBodyFromResponse("HTTP/1.1 200 OK\r\n"), std::nullopt);
}

// Good answers with changes, a second long. For more of them: --gtest_repeat.
TEST(Response, NoAnswerBreaksTheReaders) {
  const std::string encoded = AES256AndBase64Encode(R"({"SSDLIST":[{"SN":"S1"}]})");
  // 25 characters of JSON fill 32 bytes, so 44 characters of Base64: chunks of 16 and of
  // hexadecimal 1c, which is 28.
  const std::string good[] = {"HTTP/1.1 200 OK\r\nConnection: Close\r\n\r\n" + encoded,
                              "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n10\r\n" +
                                  encoded.substr(0, 16) + "\r\n" + "1c\r\n" + encoded.substr(16) +
                                  "\r\n0\r\n\r\n"};
  const unsigned seed = std::random_device{}();
  // Shows the seed with a failure, so that the same changes can be made again.
  SCOPED_TRACE(seed);
  std::mt19937 random(seed);
  const auto end = std::chrono::steady_clock::now() + 1s;
  int answers = 0, read = 0;
  for (; std::chrono::steady_clock::now() < end; ++answers) {
    std::string response = good[random() % 2];
    for (unsigned change = random() % 3 + 1; change > 0; --change) {
      // The changes never shorten the response, so its size can't be zero here.
      const size_t at = random() % response.size(), from = random() % response.size();
      if (random() % 2 == 0)
        response[at] = "F0\r\n; \xFF="[random() % 8];
      else
        response.insert(at, response, from, random() % 12);
    }
    // The result doesn't matter, only that the call comes back.
    ExtractHttpStatusCodeFromResponse(response);
    const auto body = ExtractBodyFromResponse(response);
    if (!body) continue;
    ASSERT_LE(body->size(), response.size());
    try {
      // A refusal by SRVCOMMLExcept is a proper end; any other exception fails the test.
      AES256AndBase64Decode(*body);
      ++read;
    } catch (const SRVCOMMLExcept&) {
    }
  }
  RecordProperty("answers", answers);
  // Otherwise the test could pass without one body being decoded.
  EXPECT_GT(read, 0);
}

TEST(UriParser, TakesAnAddressApart) {
  const struct {
    const char *address, *scheme, *host, *port, *path;
  } kGood[] = {{"https://h:8443/channel/policy", "https", "h", "8443", "/channel/policy"},
               {"http://h.example/a:b/c?d", "http", "h.example", "", "/a:b/c?d"},
               {"x://h:/p", "x", "h", "", "/p"}};
  UriParser parser;
  for (const auto& good : kGood) {
    EXPECT_TRUE(parser.Parse(good.address));
    EXPECT_EQ(parser.Scheme() + "|" + parser.Host() + "|" + parser.Port() + "|" + parser.Path(),
              std::string(good.scheme) + "|" + good.host + "|" + good.port + "|" + good.path);
  }
  // A path needs more than its slash, a port has to be a number, and a line end would let the
  // address write headers of its own.
  for (const char* bad : {"", "https://h", "https://h/", "https://h:8443/", "https://h:x/p",
                          "https:///p", "://h/p", "h/p", "https://h/p\r\nq"})
    EXPECT_FALSE(parser.Parse(bad)) << bad;
  EXPECT_EQ(parser.Scheme(), "x");
}

}  // namespace
