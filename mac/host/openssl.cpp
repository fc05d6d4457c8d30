// The layer's threads live as long as their process, and may need OpenSSL until its very end. So it
// is told, before its first use, to clean nothing up at exit.

#include <openssl/crypto.h>

namespace {

__attribute__((constructor(101))) void KeepUntilTheEnd() {
  OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr);
}

}  // namespace
