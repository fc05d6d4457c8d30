// A port of this host, for servers of one request.

#pragma once

#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>

#include <chrono>
#include <string>

#include "mac/machine/files.h"

// Listens for TCP connections on the loopback address, at a port that the system picks. The
// constructor reads that number back into `port`; a test gives it to a client, waits with Await
// and then takes the connection with Accept.
class Listener {
 public:
  Listener() : socket_(socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in address{};
    // sin_port stays 0 from the braces, which lets bind choose a free port.
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t length = sizeof address;
    bind(socket_.Number(), reinterpret_cast<sockaddr*>(&address), length);
    listen(socket_.Number(), 16);
    getsockname(socket_.Number(), reinterpret_cast<sockaddr*>(&address), &length);
    port = std::to_string(ntohs(address.sin_port));
  }

  // False: nobody has come.
  bool Await(std::chrono::milliseconds limit) const {
    pollfd one{socket_.Number(), POLLIN, 0};
    return poll(&one, 1, static_cast<int>(limit.count())) == 1;
  }
  mac::machine::Descriptor Accept() const {
    return mac::machine::Descriptor(accept(socket_.Number(), nullptr, nullptr));
  }

  std::string port;

 private:
  mac::machine::Descriptor socket_;
};
