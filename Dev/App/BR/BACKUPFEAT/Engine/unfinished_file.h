// A new file in an open folder. Until it is whole, and has reached the disk, it has a short name of
// its own there, so nobody ever takes half a file for the whole. What a killed run leaves under
// such names goes with the next.
//
//   UnfinishedFile file(folder, 0644);
//   if (file && Write(file.number()) && file.Close() && Rename(file.name(), "letter.txt")) {
//     file.Keep();
//   }

#pragma once

#include <sys/stat.h>

#include <string>

#include "Dev/Foun/descriptor.h"
#include "Dev/Foun/folder.h"

bool IsUnfinishedFile(const std::string& name);

// For one that was there before this run. False while another service works on it: users may back
// up to the same volume.
bool IsLeftBehind(const std::string& name);

class UnfinishedFile {
 public:
  // `folder` outlives the object. False: errno.
  UnfinishedFile(const Folder& folder, mode_t mode);
  explicit operator bool() const { return static_cast<bool>(file_); }
  ~UnfinishedFile();  // removes it, unless it is kept

  int number() const { return file_.number(); }
  const std::string& name() const { return name_; }
  bool Close() { return file_.Close(); }
  void Keep() { name_.clear(); }

 private:
  const int folder_;
  std::string name_;
  Descriptor file_;
};
