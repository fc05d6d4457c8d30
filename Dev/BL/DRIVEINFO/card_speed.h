// Whether one of the maker's cards runs at full speed in one of its readers.

#pragma once

#include <string>

enum class eCardReaderPerformanceType { kHigh = 0, kLow = 1, kUnknown = 2 };

// Two generations of readers, each with three revisions of firmware.
enum eCardReaderType { kFirstGeneration = 0, kSecondGeneration = 3, kOtherReader = 6 };

// The reader's ids and revision are hexadecimal texts.
int _GetCardReadertype(const std::string& vendor, const std::string& product,
                       const std::string& revision);
eCardReaderPerformanceType _FindCardReader_PerformanceType(unsigned char card,
                                                           unsigned char controller,
                                                           const std::string& vendor,
                                                           const std::string& product,
                                                           const std::string& revision);
