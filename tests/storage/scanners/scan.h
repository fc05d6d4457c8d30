// Scans of a test's machine by the product's own plug-ins.

#pragma once

#include <gmock/gmock.h>
#include <unistd.h>

#include <regex>
#include <string>
#include <vector>

#include "mac/registry.h"
#include "tests/support/service.h"

// One text for each drive: interface type, disk number, path, detail.
inline std::vector<std::string> Texts(const Owned<ISILDevIndexList>& list) {
  std::vector<std::string> drives;
  const ISILDevIndex* index = nullptr;
  for (unsigned i = 0; list->GetDevIndex(&index, i) == ZOR_OK; ++i) {
    drives.push_back(std::to_string(index->IntfType()) + " " + std::to_string(index->PhyDrvNo()) +
                     " " + index->DevPath() + " " + index->Detail());
  }
  return drives;
}

inline std::vector<std::string> Scan(ISILManager& manager) {
  ISILDevIndexList* list = nullptr;
  EXPECT_EQ(manager.Scan(&list), ZOR_OK);
  return Texts(Owned<ISILDevIndexList>(list));
}

inline std::vector<std::string> ScanWithPath(ISILManager& manager, const std::string& path) {
  ISILDevIndexList* list = nullptr;
  EXPECT_EQ(manager.ScanWithPath(&list, path.c_str()), ZOR_OK);
  return Texts(Owned<ISILDevIndexList>(list));
}

// Path of a library of the product.
inline std::string LibraryFile(const std::string& name) {
  char program[4096] = {};
  EXPECT_GT(readlink("/proc/self/exe", program, sizeof program - 1), 0);
  const std::string path = program;
  return path.substr(0, path.rfind("/Tests/")) + "/lib" + name + ".dylib";
}

// Registry id of a drive's first entry of this class.
inline std::string IdOf(const std::string& drive, const std::string& entryClass) {
  for (const mac::Value& entry : Macctl("show registry").items()) {
    if (entry["drive"].asString() == drive && entry["class"].asString() == entryClass) {
      return std::to_string(entry["id"].asUInt());
    }
  }
  ADD_FAILURE() << "no " << entryClass << " of " << drive;
  return "";
}

// Puts registry ids into a text: "<sata IOAHCIBlockStorageDevice>".
inline std::string WithIds(std::string text) {
  static const std::regex place("<([^ >]+) ([^>]+)>");
  for (std::smatch found; std::regex_search(text, found, place);) {
    text = found.prefix().str() + IdOf(found[1], found[2]) + found.suffix().str();
  }
  return text;
}
