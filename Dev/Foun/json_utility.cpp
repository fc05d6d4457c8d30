#include "Dev/Foun/json_utility.h"

#include "Dev/Foun/logger.h"

namespace JsonUtility {

std::vector<uint8_t> BytesOf(const std::wstring& text) {
  const std::string bytes = tp_strutils::WideToUTF8(text);
  return {bytes.begin(), bytes.end()};
}

Json::Value MakeJsonFromByteVector(const std::vector<uint8_t>& bytes) {
  Json::Value numbers;
  for (const uint8_t byte : bytes) numbers.append(static_cast<Json::UInt>(byte));
  return numbers;
}

void MakeByteVectorFromJson(std::vector<uint8_t>& bytes, const Json::Value& numbers) {
  constexpr wchar_t kModule[] = L"JsonUtility";
  try {
    for (const Json::Value& number : numbers)
      bytes.push_back(static_cast<uint8_t>(number.asUInt()));
  } catch (const Json::Exception&) {
    TP_LOG(kModule, Failure, L"Unexpected JSON exception");
  } catch (...) {
    TP_LOG_EXCEPTION(__func__, kModule);
  }
}

}  // namespace JsonUtility
