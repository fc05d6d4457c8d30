#include "mac/network.h"

#include <arpa/inet.h>
#include <netdb.h>

#include "mac/machine/machine.h"

namespace mac {
namespace {

constexpr uint16_t kNobody = 1;  // no program listens there

// The fault of a modelled server that a client meets before it has a connection.
bool IsDown(const std::string& host) {
  return machine::Fault("server", {host, host.substr(0, host.find('.')), "down"},
                        [](const machine::Options& others) { return others.empty(); })
      .has_value();
}

}  // namespace

std::optional<std::vector<InterfaceAddress>> getifaddrs() {
  Value all = machine::Setting("net.addresses");
  if (!all.exists()) return {};
  std::vector<InterfaceAddress> addresses;
  for (const Value& it : all.items()) {
    addresses.push_back({it["name"].asString(), it["up"].asBool(), it["loopback"].asBool(),
                         it["address"].asString(), it["netmask"].asString(), it["mac"].asString()});
  }
  return addresses;
}

std::vector<SCNetworkInterface> SCNetworkInterfaceCopyAll() {
  std::vector<SCNetworkInterface> interfaces;
  for (const Value& it : machine::Setting("net.interfaces").items()) {
    interfaces.push_back({it["type"].asString(), it["bsdName"].asString()});
  }
  return interfaces;
}

std::optional<sockaddr_in> ResolveHost(const std::string& host, uint16_t port) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(port);
  Value known = machine::Setting("net.hosts")[host + ":" + std::to_string(port)];
  if (known.exists()) {
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(IsDown(host) ? kNobody : uint16_t(known.asUInt()));
    return address;
  }
  addrinfo wanted{}, *found = nullptr;
  wanted.ai_family = AF_INET;
  wanted.ai_socktype = SOCK_STREAM;
  if (getaddrinfo(host.c_str(), nullptr, &wanted, &found) != 0 || !found) return {};
  address.sin_addr = reinterpret_cast<const sockaddr_in*>(found->ai_addr)->sin_addr;
  freeaddrinfo(found);
  return address;
}

}  // namespace mac
