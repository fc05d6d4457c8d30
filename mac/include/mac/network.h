// Network interfaces, and the way to a server. All TLS clients and downloads connect through
// ResolveHost.

#pragma once

#include <netinet/in.h>

#include <chrono>
#include <cstdint>
#include <functional>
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
// The same, but none as soon as `wanted`, asked ten times a second, is false: without a network the
// answer takes long.
std::optional<sockaddr_in> ResolveHost(const std::string& host, uint16_t port,
                                       const std::function<bool()>& wanted);

// Asks with HEAD. None: no answer. -1: no length announced.
std::optional<int64_t> expectedContentLength(const std::string& url,
                                             std::chrono::seconds limit = std::chrono::seconds(60));

}  // namespace mac
