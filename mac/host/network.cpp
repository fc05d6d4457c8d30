/*
 * Describes network interfaces from the machine's settings and turns host names into IPv4
 * addresses. A name with its port is looked up in the machine's host table first, which leads to a
 * port on the loopback address; a miss goes to the system's resolver. One form of ResolveHost
 * waits for the resolver itself, the other puts it on a thread of its own and lets the caller give
 * up.
 */
#include "mac/network.h"

#include <arpa/inet.h>
#include <netdb.h>

#include <chrono>
#include <future>
#include <thread>

#include "mac/machine/machine.h"

namespace mac {
namespace {

constexpr uint16_t kNobody = 1;  // no program listens there

// The fault of a modelled server that a client meets before it has a connection.
bool IsDown(const std::string& host) {
  // A fault may go by the full host name or its first label, "cdn" for "cdn.example.com". The test
  // at the end accepts it just when the options it is handed are empty.
  return machine::Fault("server", {host, host.substr(0, host.find('.')), "down"},
                        [](const machine::Options& others) { return others.empty(); })
      .has_value();
}

// Leads a server of the machine's host table to its port on this host.
std::optional<sockaddr_in> InHostTable(const std::string& host, uint16_t port) {
  // The key holds host and port, as in "example.com:443", and the value is the port on this host.
  // The same name with another port is a different entry.
  Value known = machine::Setting("net.hosts")[host + ":" + std::to_string(port)];
  if (!known.exists()) return {};
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  // A server that is down still resolves, so the client fails at connecting and not at the name.
  address.sin_port = htons(IsDown(host) ? kNobody : uint16_t(known.asUInt()));
  return address;
}

std::optional<sockaddr_in> AskTheResolver(const std::string& host, uint16_t port) {
  addrinfo wanted{}, *found = nullptr;
  wanted.ai_family = AF_INET;
  wanted.ai_socktype = SOCK_STREAM;
  if (getaddrinfo(host.c_str(), nullptr, &wanted, &found) != 0 || !found) return {};
  // The cast holds because the request was limited to AF_INET. The address is copied before its
  // list is freed, and carries no port yet, as no service was named.
  sockaddr_in address = *reinterpret_cast<const sockaddr_in*>(found->ai_addr);
  address.sin_port = htons(port);
  freeaddrinfo(found);
  return address;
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
  const std::optional<sockaddr_in> known = InHostTable(host, port);
  return known ? known : AskTheResolver(host, port);
}

std::optional<sockaddr_in> ResolveHost(const std::string& host, uint16_t port,
                                       const std::function<bool()>& wanted) {
  if (const auto known = InHostTable(host, port)) return known;
  // The resolver can't be stopped. Its thread ends by itself, in a library that stays.
  std::promise<std::optional<sockaddr_in>> promise;
  auto answer = promise.get_future();
  // The thread owns the promise and its own copies of host and port, as it may run on after this
  // call has given up and returned.
  std::thread([promise = std::move(promise), host, port]() mutable {
    promise.set_value(AskTheResolver(host, port));
  }).detach();
  // Asked before each wait, so giving up takes about 100 ms at most, and an answer is not waited
  // for if `wanted` says no at once.
  while (wanted()) {
    if (answer.wait_for(std::chrono::milliseconds(100)) == std::future_status::ready)
      return answer.get();
  }
  return {};
}

}  // namespace mac
