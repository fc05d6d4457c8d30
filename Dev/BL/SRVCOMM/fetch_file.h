// Downloads files, with the program that the product ships for that: filefetcher. Nobody else
// starts it.
//
//   if (const char* failure = FetchFile(platform, url, path, 1 << 20, Waiting(2min, &stop)))
//     TP_LOG(L"Banner", Failure, failure);

#pragma once

#include <cstdint>
#include <string>

#include "Dev/BL/SRVCOMM/waiting.h"

class ICPLManager;

// What no file of the maker's reaches, in bytes. For files that have no narrower limit.
inline constexpr uint64_t kLargestDownload = 512 << 20;

// Null: the server's file lies at `path`, whole as far as the program can tell; its digest shows
// the rest. Otherwise the reason, for the log, and whatever has arrived stays there. Returns within
// a few seconds when the time is over, or more than `mostBytes` have come, and ends the program
// then.
const char* FetchFile(const ICPLManager* platform, const std::string& url, const std::string& path,
                      uint64_t mostBytes, const Waiting& waiting);
