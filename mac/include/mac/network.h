// Network interfaces, and the way to a server. All TLS clients and downloads connect through
// ResolveHost.

#pragma once

#include <netinet/in.h>

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace mac {

struct InterfaceAddress {
  std::string name;
  bool up, loopback;
  std::string address, netmask, mac;
};  // IPv4
struct SCNetworkInterface {
  std::string type, bsdName;
};

std::optional<std::vector<InterfaceAddress>> getifaddrs();
std::vector<SCNetworkInterface> SCNetworkInterfaceCopyAll();

// IPv4 address and port to connect to for a server's name or dotted address; none: not known.
std::optional<sockaddr_in> ResolveHost(const std::string& host, uint16_t port);

// Asks with HEAD. None: no answer. -1: no length announced.
std::optional<int64_t> expectedContentLength(const std::string& url);

}  // namespace mac
