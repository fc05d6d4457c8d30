// A question to a web server, over http or https. Trusted are the .crt files beside the product's
// libraries. Redirects are not followed.
#pragma once

#include <chrono>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>

namespace mac::host {

//   WebRequest request(url, until);
//   if (request.Ask("GET") && request.Status() == 200) while (request.Read(piece) &&
//   !piece.empty()) ...
class WebRequest {
 public:
  using Moment = std::chrono::steady_clock::time_point;

  // Connects. Every wait ends with the whole request's time.
  WebRequest(const std::string& url, Moment until);
  ~WebRequest();

  explicit operator bool() const;         // there is a connection
  bool Ask(const std::string& method);    // true: there is an answer
  int Status() const;                     // of HTTP
  std::optional<int64_t> Length() const;  // of the content; none: not announced

  // The next piece of the content. Empty at its end. False when the connection broke off before.
  bool Read(std::string& piece);

 private:
  class Connection;
  std::unique_ptr<Connection> connection_;
  std::string host_, path_, head_, rest_;
  std::optional<int64_t> left_;  // of the announced content
};

}  // namespace mac::host
