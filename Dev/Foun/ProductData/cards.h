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
    {'A', "microSD Teva"},   {'B', "microSD Teva 2"}, {'C', "microSD Teva 3"},
    {'D', "microSD Teva 4"}, {'E', "microSD Teva 5"}, {'F', "microSD Teva 6"},
    {'G', "microSD Teva 7"}, {'H', "microSD Teva 8"}, {'I', "microSD Teva 9"},
    {'J', "SD Teva"},        {'K', "SD Teva 2"},      {'L', "SD Teva 3"},
    {'M', "SD Teva 4"},      {'N', "SD Teva 5"},      {'O', "SD Teva 6"},
};

// Cards whose firmware revision is made from a date.
inline constexpr CardModel kDatedCards[3] = {
    {'P', "microSD Aro"}, {'Q', "microSD Aro 2"}, {'R', "SD Aro"}};

// NVMe SD cards whose model text is a bare code, and the name that replaces it.
inline constexpr const char* kExpressCodes[3] = {"SDX0001", "SDX0002", "SDX0003"};
inline constexpr char kExpressName[] = "Orvenda microSD Express";

// Flash drives: lower-case words in the USB product name, and the model that they tell.
inline constexpr const char* kFlashLongPattern[2] = {"drive_tovan", "drive tovan"};
inline constexpr char kFlashLongModel[] = "Flash Drive Tovan";
inline constexpr char kFlashShortPattern[] = "belaro";
inline constexpr char kFlashShortModel[] = "Belaro";

}  // namespace product
