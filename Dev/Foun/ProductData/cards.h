// The maker's memory cards and flash drives.
#pragma once

namespace product {

// Stands at bytes 0 and 128 of a card's health record.
inline constexpr unsigned int kCardSignature = 0x4F56C35A;

// First byte of a card's answer about its controller.
inline constexpr unsigned char kCardController = 0xB0, kOlderCardController = 0x50,
                               kFlashController = 0xB3;

struct CardModel {
  char code;
  const char* name;  // behind the maker's name
};

inline constexpr CardModel kCardModels[15] = {
    {'A', "microSD Aro"},
    {'B', "microSD Aro Plus"},
    {'C', "microSD Teva"},
    {'D', "microSD Teva Plus"},
    {'E', "microSD Teva Ultra"},
    {'F', "microSD Enduro"},
    {'G', "microSD Enduro Pro"},
    {'H', "SD Aro"},
    {'J', "SD Teva"},
    {'K', "SD Teva Plus"},
    {'L', "SD Teva Ultra"},
    {'M', "SD Enduro"},
    {'N', "SD Enduro Pro"},
    {'P', "microSD Voyage"},
    {'R', "SD Voyage"},
};

// Cards whose firmware revision is made from a date.
inline constexpr CardModel kDatedCards[3] = {
    {'S', "microSD Sentry"}, {'T', "microSD Sentry Plus"}, {'U', "SD Sentry"}};

// NVMe SD cards whose model text is a bare code, and the name that replaces it.
inline constexpr const char* kExpressCodes[3] = {"SXM128K", "SXM256K", "SXM512K"};
inline constexpr char kExpressName[] = "Orvenda microSD Express";

// Flash drives: lower-case words in the USB product name, and the model that they tell.
inline constexpr const char* kFlashLongPattern[2] = {"drive_tovan", "drive tovan"};
inline constexpr char kFlashLongModel[] = "Flash Drive Tovan";
inline constexpr char kFlashShortPattern[] = "belaro";
inline constexpr char kFlashShortModel[] = "Belaro";

}  // namespace product
