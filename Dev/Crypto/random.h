// Random bytes of the operating system.

#pragma once

#include <cstdint>

extern "C" {

// Fills the buffer from the system's secure generator. 0: every byte was delivered.
int32_t tlRand(void* buffer, uint32_t length);
}
