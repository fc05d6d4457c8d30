// The digest of downloaded files: libdigestcheck.

#pragma once

// True when the file's SHA-256 digest is `digest`. False also for null arguments, a length other
// than 32, or a file that can't be read.
extern "C" bool ValidateHash(const wchar_t* path, const unsigned char* digest,
                             unsigned long length);
using ValidateHashFunction = bool (*)(const wchar_t*, const unsigned char*, unsigned long);
