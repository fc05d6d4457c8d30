// A disk as user interfaces show it: its partitions and the free space between them, with what lies
// on each.

#pragma once

#include <string>
#include <vector>

#include "Dev/App/DP/PARTFEAT/dp_feat_msg.h"

using LayoutEntry = DPFeatMsg::DP_PARTITION_INFO;

// The partition whose limits are wanted, by its number or its BSD name. They take a question to the
// disk utility.
struct ShrinkQuestion {
  unsigned number = 0;
  std::string store;
};

// `disk` comes from `logic`.
std::vector<LayoutEntry> LayoutOf(const DISK_INFO& disk, IPARTLOGIC& logic,
                                  const ShrinkQuestion& question);

// What partitions and file systems are called in the lists of the platform layer.
DPFeatMsg::PartitionKind GetPartitionType(const std::wstring& name);
ePARTLOGIC_FileSystemType GetFileSystemType(const std::wstring& name);
