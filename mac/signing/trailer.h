// The signature at the end of a file.
//
// A signed file ends in: payload, the payload's length (32 bits, little-endian), an Ed25519
// signature (64 bytes) over the SHA-256 digest of all before the payload followed by the payload,
// and the mark "MACSIGN1". The payload is JSON with "team" and "identifier"; nothing here reads it.

#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace mac::signing {

std::string Digest(std::string_view content);  // SHA-256, 32 bytes

// The content without its trailer; all of it when there is none.
std::string_view Unsigned(std::string_view file);

// The payload of an intact signature by the owner of `publicKey` (PEM text).
std::optional<std::string> SignedPayload(std::string_view file, const std::string& publicKey);

// The signed file takes the old one's place by rename and keeps its mode. `privateKey` as PEM text.
bool SignFile(const std::string& path, const std::string& payload, const std::string& privateKey);

}  // namespace mac::signing
