/*
 * Learns the length of a file from its server's answer to HEAD, unless a "url" fault of the
 * machine decides the result first.
 */
#include "mac/host/web_request.h"
#include "mac/machine/machine.h"
#include "mac/network.h"

namespace mac {

std::optional<int64_t> expectedContentLength(const std::string& url, std::chrono::seconds limit) {
  if (auto fault = machine::Fault("url", {url})) {
    if (fault->count("none")) return {};
    return machine::Number(*fault, "length", -1);
  }
  host::WebRequest request(url, std::chrono::steady_clock::now() + limit);
  if (!request.Ask("HEAD")) return {};
  return request.Length().value_or(-1);
}

}  // namespace mac
