// diskutil: what it can be asked, and what it changes.
//
// Each function gets the words behind its verb. It throws disks::Refused, and has changed nothing,
// where it cannot do as it is told.

#pragma once

#include <string>

#include "mac/disks/layout.h"
#include "mac/programs/program.h"

namespace mac::programs::diskutil {

std::string LowerCase(std::string text);

// Questions: diskutil_questions.cpp
void List(const Arguments&);
void Info(const Arguments&);
void ListContainer(const Arguments&);
void ListVolumeGroups(const Arguments&);
void ShowLimits(const Arguments&);

// Changes: diskutil_changes.cpp
void PartitionDisk(const Arguments&);
void EraseVolume(const Arguments&);
void Rename(const Arguments&);
void Mount(const Arguments&);
void Unmount(const Arguments&);
void DeleteContainer(const Arguments&);
void ConvertToContainer(const Arguments&);
void ResizeContainer(const Arguments&);

}  // namespace mac::programs::diskutil
