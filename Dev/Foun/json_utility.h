// Texts that travel as the numbers of their bytes: "abc" as [97,98,99]. User interfaces expect
// names and labels of volumes so, which may hold any bytes.

#pragma once

#include <json/json.h>

#include <cstdint>
#include <string>
#include <vector>

namespace JsonUtility {

// In UTF-8.
std::vector<uint8_t> BytesOf(const std::wstring& text);

// Null for no bytes.
Json::Value MakeJsonFromByteVector(const std::vector<uint8_t>& bytes);

// Appends the low 8 bits of each number, up to the first element that is none.
void MakeByteVectorFromJson(std::vector<uint8_t>& bytes, const Json::Value& numbers);

}  // namespace JsonUtility
