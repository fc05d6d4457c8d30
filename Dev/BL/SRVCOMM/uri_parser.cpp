/*
 * Splits an address into scheme, host, port and path by position, and stores them only once every
 * check has passed.
 */
#include "Dev/BL/SRVCOMM/uri_parser.h"

// The address matches ([^:]+)://([^/:]+):?([0-9]+)?/(.+) as a whole.
bool UriParser::Parse(const std::string& address) {
  const size_t colon = address.find(':');
  if (colon == 0 || colon == address.npos || address.compare(colon, 3, "://") != 0) return false;

  const size_t host = colon + 3, hostEnd = address.find_first_of("/:", host);
  if (hostEnd == host || hostEnd == address.npos) return false;
  const size_t port = address[hostEnd] == ':' ? hostEnd + 1 : hostEnd;
  const size_t slash = address.find_first_not_of("0123456789", port);
  if (slash == address.npos || address[slash] != '/' || slash + 1 == address.size()) return false;
  if (address.find_first_of("\r\n", slash) != address.npos) return false;

  scheme_ = address.substr(0, colon);
  host_ = address.substr(host, hostEnd - host);
  port_ = address.substr(port, slash - port);
  path_ = address.substr(slash + 1);
  return true;
}
