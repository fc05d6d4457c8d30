// A port of this host, for servers of one request.

#pragma once

#include <arpa/inet.h>
#include <sys/socket.h>

#include <string>

#include "mac/machine/files.h"

class Listener {
 public:
  Listener() : socket_(socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t length = sizeof address;
    bind(socket_.Number(), reinterpret_cast<sockaddr*>(&address), length);
    listen(socket_.Number(), 1);
    getsockname(socket_.Number(), reinterpret_cast<sockaddr*>(&address), &length);
    port = std::to_string(ntohs(address.sin_port));
  }

  mac::machine::Descriptor Accept() const {
    return mac::machine::Descriptor(accept(socket_.Number(), nullptr, nullptr));
  }

  std::string port;

 private:
  mac::machine::Descriptor socket_;
};
