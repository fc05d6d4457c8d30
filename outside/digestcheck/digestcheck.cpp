/*
 * Tells whether a file's content has the digest that the caller expects.
 */
#include "outside/include/digestcheck.h"

#include <cstring>

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/digest.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/host.h"

extern "C" EXPORTED bool ValidateHash(const wchar_t* path, const unsigned char* digest,
                                      unsigned long length) {
  return AtBoundary(L"DIGESTCHECK", __func__, false, [&] {
    // The length must match exactly, so the comparison below stays inside both buffers. A file
    // without a digest gives false.
    if (path == nullptr || digest == nullptr || length != Digest().size()) return false;
    const auto found = DigestOf(OSAL::SystemUtilsImplMac::MakeNativePath(path));
    return found && std::memcmp(found->data(), digest, length) == 0;
  });
}
