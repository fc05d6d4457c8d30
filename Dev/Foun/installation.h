// Settings of this installation: the keys that the product needs, and the names and addresses that
// it shares with the maker's servers. They stand in one file, installation.json, beside the
// product's libraries, readable by its owner only. The build writes it (Tools/installation).
//
// `PolicyOverrides` and `ReportOverrides` are lists: SHA-256 digests in lower-case hexadecimal digits,
// with a blank between them, of the addresses that may replace `PolicyUrl` and `ReportUrl`.

#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <vector>

// None when the file or the setting is missing or is no text.
std::optional<std::string> InstallationText(const std::string& name);

// The bytes of a key. None also when it hasn't exactly `length` bytes. Wipe them after use.
std::optional<std::vector<unsigned char>> InstallationKey(const std::string& name, size_t length);
