// Numbers as octet strings and as texts. Returned buffers belong to the caller, who frees them;
// without memory they are null.

#pragma once

#include "Dev/Crypto/numbers.h"

extern "C" {

// Big-endian octets. A non-empty string of zeros gives one digit 0, which counts as used.
int32_t CC_OS2BN(const uint8_t* bytes, uint32_t length, CC_BN* r);

// Exactly `length` big-endian octets, zeros on the left. CC_I2OSP writes the low octets of a value
// that does not fit, CC_BN2OS refuses it and writes nothing. A negative number begins with '-' in
// CC_BN2OS. Both strip zeros on top of a.
int32_t CC_I2OSP(CC_BN* a, uint32_t length, uint8_t* out);
int32_t CC_BN2OS(CC_BN* a, uint32_t length, uint8_t* out);

// The digits as they lie in memory. CC_BN2BIN puts a zero byte behind them.
int32_t CC_BIN2BN(CC_BN* r, const uint8_t* bytes, uint32_t length);
uint8_t* CC_BN2BIN(uint32_t* length, const CC_BN* a);

// Hexadecimal texts, in either case; '-' stands anywhere and makes a number negative in front.
int32_t CC_HEX2BN(const char* text, CC_BN* r);
uint8_t* CC_HEXSTR2OS(uint32_t* length, const char* text);

// The magnitude in base 2 and 4. Zero is "" in base 2 and "0" in base 4.
char* CC_BN2STRBIN(uint32_t* length, const CC_BN* a);
char* CC_BN2STRFOUR(uint32_t* length, const CC_BN* a);

// The digits of a positive value, least significant first, and their count; else an empty text.
int32_t itochar(int32_t value, char* out, int32_t radix);

// Prints the number as one line on standard output.
void CC_PrintBN(const char* title, const CC_BN* a);
}
