// filedigest FILE OUTPUT: writes the SHA-256 digest of FILE to OUTPUT, in Base64 and without a line
// feed. The exit status is 0, or 255 after a message.

#include <cstdio>
#include <fstream>
#include <string>

#include "Dev/Foun/digest.h"
#include "Dev/Foun/encoding.h"

namespace {

int Failed(const std::string& message) {
  std::printf("%s\n", message.c_str());
  return -1;
}

}  // namespace

int main(int count, char** arguments) {
  if (count < 3) return Failed("Usage: filedigest.exe pathToExe pathToOutpufFile");
  const std::string path = arguments[1], output = arguments[2];
  const auto digest = DigestOf(path);
  if (!digest) return Failed("filedigest: failed to open file " + path);
  std::string text;
  tp_encoder::Base64Encode(text, {digest->begin(), digest->end()});
  std::ofstream file(output);
  file << text;
  file.close();
  return file ? 0 : Failed("filedigest: failed to create file " + output);
}
