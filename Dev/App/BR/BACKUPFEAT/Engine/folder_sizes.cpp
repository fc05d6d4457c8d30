#include "Dev/App/BR/BACKUPFEAT/Engine/folder_sizes.h"

#include "Dev/App/BR/BACKUPFEAT/Engine/folder_comparison.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/recorded_files.h"
#include "Dev/Foun/mime_types.h"
#include "Dev/Foun/texts.h"

namespace fs = ghc::filesystem;

namespace {

constexpr size_t kMostFiles = 300000;

void Count(const FolderChanges& changes, const MimeTypes& types, BRFeatMsg::FILE_SIZE_INFO& sizes) {
  for (const FolderChanges::File& file : changes.files) {
    sizes.Add(types.GetMimeType(tp_strutils::UTF8ToWide(file.name)), file.size);
  }
}

}  // namespace

void ScanFiles(const ICPLManager& platform, const fs::path& folder,
               BRFeatMsg::FILE_SIZE_INFO& sizes, const std::atomic<bool>& stop) {
  const MimeTypes types;
  FolderComparison comparison(platform, stop);
  // All are new where there is no copy.
  comparison.CompareFolder(folder, {}, [&](const FolderChanges& changes) {
    Count(changes, types, sizes);
    return true;
  });
}

bool ScanFilesForHome(const ICPLManager& platform, const BackupTarget& target,
                      const PATH_INFO& folder, const fs::path& copy,
                      BRFeatMsg::FILE_SIZE_INFO& sizes, const std::atomic<bool>& stop) {
  const MimeTypes types;
  const Owned<ICPLDisk> disk = DiskObject(platform);
  BRDBMgr records(*disk, target.root / kRecordDatabase);
  FolderComparison comparison(platform, stop);
  comparison.Exclude(target.topFolder);
  comparison.Exclude("/Volumes");  // each volume has a place of its own
  size_t count = 0;
  comparison.CompareFolder(folder.path, copy, [&](FolderChanges&& changes) {
    LeaveOutRecorded(changes, folder.volGuid, records);
    count += changes.files.size();
    if (count <= kMostFiles) Count(changes, types, sizes);
    return count <= kMostFiles;
  });
  return count <= kMostFiles;
}
