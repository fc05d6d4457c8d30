// What is done with every file that comes from the server.

#pragma once

#include <string>
#include <vector>

#include "Dev/Foun/filesystem.h"

// Whatever bears this in its name is only there for a while: it is removed when the service starts.
inline constexpr char kStagingMark[] = "_074765C2D2084E449CC555D7C7F2E7F4";

// Where modules arrive, among the libraries.
inline constexpr char kArchives[] = "Feature";

ghc::filesystem::path LibrariesFolder();  // of the installed product
ghc::filesystem::path UserDataFolder();   // the product's, among the user's

// What stands behind the last slash. Empty when no file of that name can lie in a folder.
std::string ArchiveName(const std::wstring& url);

// The digest is SHA-256; as a text it is Base64.
bool HasDigest(const ghc::filesystem::path& file, const std::vector<unsigned char>& digest);
bool HasDigest(const ghc::filesystem::path& file, const std::string& digest);

// With all that is in it; of a link the link alone. False when nothing was there, or something
// stays.
bool ClearNotUseFileAndFolder(const ghc::filesystem::path& path);
