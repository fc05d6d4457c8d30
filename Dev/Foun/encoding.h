// Bytes as text, and the system's byte scrambler.

#pragma once

#include <cstddef>
#include <string>
#include <vector>

namespace tp_encoder {

// Standard Base64 with padding and without line breaks.
void Base64Encode(std::string& out, const std::vector<unsigned char>& bytes);

// Ends at the first character that is not of the alphabet, a line break included.
void Base64Decode(std::vector<unsigned char>& out, const std::string& text);

// Two small hexadecimal digits for each byte.
std::string Hex(const std::string& bytes);

// The text that a stored configuration value stands for: every second byte, turned right by one
// bit.
std::string ConvertBackToBase64String(const std::vector<unsigned char>& bytes);

}  // namespace tp_encoder

// Hides texts from a passing look and protects nothing: whoever has the program can undo it. The
// user interface and the service exchange texts in this form, so it must stay as it is.
namespace tp_cipher {

// One round, in place. Each undoes the other.
void Encrypt(std::vector<unsigned char>& bytes);
void Decrypt(std::vector<unsigned char>& bytes);
void Decrypt(char* bytes, size_t length);

// Three rounds.
std::vector<unsigned char> Encryption(std::vector<unsigned char> bytes);
std::vector<unsigned char> Decryption(std::vector<unsigned char> bytes);

}  // namespace tp_cipher
