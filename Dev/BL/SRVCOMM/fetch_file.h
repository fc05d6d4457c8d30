// Downloads files, with the program that the product ships for that: filefetcher. Nobody else
// starts it.
//
//   if (const char* failure = FetchFile(platform, url, path, Waiting(2min, &stop)))
//     TP_LOG(L"Banner", Failure, failure);

#pragma once

#include <string>

#include "Dev/BL/SRVCOMM/waiting.h"

class ICPLManager;

// Null: the server's file lies at `path`, whole as far as the program can tell; its digest shows
// the rest. Otherwise the reason, for the log, and whatever has arrived stays there. Returns within
// a few seconds when the time is over, and ends the program then.
const char* FetchFile(const ICPLManager* platform, const std::string& url, const std::string& path,
                      const Waiting& waiting);
