// The files that the version manager keeps.

#pragma once

#include <mutex>

#include "Dev/Foun/EncryptedFile/encrypted_file.h"
#include "Dev/Foun/filesystem.h"

// Held while a file is read, changed and replaced, and while modules are put in place: by one
// thread of the process, since a new version manager may stand beside the one that it replaces.
// Never held during an exchange or a download.
std::unique_lock<std::mutex> FileOperations();

// With all folders above it. A failure is logged as `function`'s.
void MakeFolder(const ghc::filesystem::path& folder, const char* function);

// In "Config" of the installed product's folder. Whoever uses such a file holds FileOperations.
ghc::filesystem::path ConfigPath(const char* name);
