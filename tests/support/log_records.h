// What the recording logger has written on this test's machine. The test needs a TestMachine, and
// the code under test must lie where it finds the logger: in a library of the product.

#pragma once

#include <fstream>
#include <string>
#include <vector>

#include "Dev/Foun/texts.h"
#include "mac/host.h"

// The fields of each record: time, process, thread, level, module, function, line, text.
inline std::vector<std::vector<std::string>> LogFields() {
  std::ifstream file(*mac::UserDirectory(mac::Directory::kLibrary) + "/Logs/Orvenda Talveron.log");
  std::vector<std::vector<std::string>> records;
  for (std::string line; std::getline(file, line);)
    records.push_back(tp_strutils::Split(line, '\t'));
  return records;
}

// One text for each record: "4 SILH Init: Unexpected std exception, what: ...".
inline std::vector<std::string> LogRecords() {
  std::vector<std::string> records;
  for (const auto& fields : LogFields())
    records.push_back(fields.at(3) + " " + fields.at(4) + " " + fields.at(5) + ": " + fields.at(7));
  return records;
}
