// The parts of a server's address: "https://host:8443/path", with or without the port.

#pragma once

#include <string>

class UriParser {
 public:
  // False, with all parts as they were, for anything else: there must be a path of at least one
  // character. The scheme may be any text without a colon.
  bool Parse(const std::string& address);

  std::string Scheme() const { return scheme_; }
  std::string Port() const { return port_; }  // digits; empty when the address has none
  std::string Host() const { return host_; }
  std::string Path() const { return "/" + path_; }

 private:
  std::string scheme_, port_, host_, path_;
};
