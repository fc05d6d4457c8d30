// What is done with every file that comes from the server.

#pragma once

#include <string>
#include <vector>

#include "Dev/Foun/filesystem.h"

// Marks in the names of folders that come and go with an installation. What bears the first is
// removed when the service starts. The second one's holds old files that then come back.
inline constexpr char kStagingMark[] = "_074765C2D2084E449CC555D7C7F2E7F4";
inline constexpr char kBackupMark[] = "_AC0C5EC9278B4ECDB6A62EFD8F32147F";

// Whether the name has one of them, in letters of any case. Nothing from outside may.
bool BearsMark(const std::string& name);

// Where modules arrive, among the libraries.
inline constexpr char kArchives[] = "Feature";

ghc::filesystem::path LibrariesFolder();  // of the installed product

// What stands behind the last slash. Empty when no file of that name may lie in a folder.
std::string ArchiveName(const std::wstring& url);

// The digest is SHA-256; as a text it is Base64.
bool HasDigest(const ghc::filesystem::path& file, const std::vector<unsigned char>& digest);
bool HasDigest(const ghc::filesystem::path& file, const std::string& digest);
