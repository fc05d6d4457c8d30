/*
 * Asks the system for random bytes; an empty request succeeds without asking.
 */
#include "Dev/Crypto/random.h"

#include "mac/host.h"

int32_t tlRand(void* buffer, uint32_t length) {
  return length == 0 ? 0 : mac::SecRandomCopyBytes(buffer, length);
}
