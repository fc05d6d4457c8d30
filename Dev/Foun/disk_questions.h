// Questions to the system's disk utility.

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "mac/property_list.h"

// The trimmed answer; none when the utility twice could not be started, failed or answered no UTF-8
// text, or when it hangs. Callers log the failure in their own words.
//
// A dying drive lets it hang. Whoever then asks about that drive, or about anything on it, waits
// one minute together with all others, whatever name he has for it: a disk, its node, a mount point
// or a volume's UUID. Other drives are asked about all the same. For questions alone: an order must
// be tried although a question has just hung.
std::optional<std::string> runDiskUtil(const std::vector<std::string>& arguments);

// After an order to a disk: while the utility carries it out, questions about the drive may hang.
void AskAgainAbout(const std::string& disk);

// What it tells of one disk or volume. Missing: no answer, or none that can be read.
mac::Value DiskInfo(const std::string& disk);
