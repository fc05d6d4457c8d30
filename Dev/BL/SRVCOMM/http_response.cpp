#include "Dev/BL/SRVCOMM/http_response.h"

#include <algorithm>
#include <charconv>
#include <limits>
#include <string_view>

#include "Dev/Foun/texts.h"

namespace {

constexpr std::string_view kLineEnd = "\r\n", kBlankLine = "\r\n\r\n";

// The hexadecimal number at the beginning of a line: what follows it belongs to the chunk, too. 0
// without one; the largest number when it is beyond 64 bits.
size_t ChunkSize(std::string_view line) {
  line.remove_prefix(std::min(line.find_first_not_of(" \t\r\n"), line.size()));
  size_t size = 0;
  const auto read = std::from_chars(line.data(), line.data() + line.size(), size, 16);
  if (read.ec == std::errc::result_out_of_range) return std::numeric_limits<size_t>::max();
  return size;
}

// Each chunk is a line with its size, that many bytes, and a line end. Chunks go on to the first of
// size 0, or to the end of what has come.
std::string JoinedChunks(std::string_view rest) {
  std::string body;
  for (size_t from = 0;; from = 1) {  // an empty line between two chunks does no harm
    const size_t lineEnd = rest.find(kLineEnd, from);
    if (lineEnd == rest.npos || lineEnd == 0) return body;
    const size_t size = ChunkSize(rest.substr(0, lineEnd));
    rest.remove_prefix(lineEnd + kLineEnd.size());
    body += rest.substr(0, size);
    if (size == 0 || size > rest.size() || rest.size() - size < kLineEnd.size()) return body;
    rest.remove_prefix(size + kLineEnd.size());
  }
}

bool IsDigit(char letter) { return letter >= '0' && letter <= '9'; }

}  // namespace

std::optional<std::string> ExtractBodyFromResponse(const std::string& response) {
  const size_t headersEnd = response.find(kBlankLine);
  if (headersEnd == response.npos) return {};
  const std::string_view rest = std::string_view(response).substr(headersEnd + kBlankLine.size());
  const std::string headers = tp_strutils::LowerCase(response.substr(0, headersEnd));
  return headers.find("chunked") == headers.npos ? std::string(rest) : JoinedChunks(rest);
}

HttpStatus::Code ExtractHttpStatusCodeFromResponse(const std::string& response) {
  constexpr std::string_view kProtocol = "HTTP/", kForm = "HTTP/1.1 200";
  const std::string_view text = response;
  for (size_t at = text.find(kProtocol); at != text.npos; at = text.find(kProtocol, at + 1)) {
    const std::string_view line = text.substr(at, kForm.size());
    if (line.size() == kForm.size() && IsDigit(line[5]) && IsDigit(line[7]) && line[8] == ' ' &&
        line[9] != '0' && std::all_of(line.begin() + 9, line.end(), IsDigit))
      return (line[9] - '0') * 100 + (line[10] - '0') * 10 + (line[11] - '0');
  }
  return 408;
}
