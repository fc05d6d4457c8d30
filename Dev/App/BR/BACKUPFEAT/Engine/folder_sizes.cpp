#include "Dev/App/BR/BACKUPFEAT/Engine/folder_sizes.h"

#include "Dev/App/BR/BACKUPFEAT/Engine/file_selection.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/folder_comparison.h"
#include "Dev/App/BR/BACKUPFEAT/Engine/volume_folders.h"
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
  FolderComparison comparison(platform, Tree::kOriginals, stop);
  // All are new where there is no copy.
  comparison.CompareFolder(folder, {}, [&](const FolderChanges& changes) {
    Count(changes, types, sizes);
    return true;
  });
}

bool ScanFilesForHome(const ICPLManager& platform, const BackupTarget& target,
                      const PATH_INFO& folder, const fs::path& copy,
                      const std::vector<eMIME_TYPE>& types, BRFeatMsg::FILE_SIZE_INFO& sizes,
                      const std::atomic<bool>& stop) {
  const MimeTypes mimeTypes;
  const Owned<ICPLDisk> disk = DiskObject(platform);
  FileSelection selection(*disk, target, types);
  FolderComparison comparison(platform, Tree::kOriginals, stop);
  ExcludeBackups(comparison, target, folder.path);
  size_t count = 0;
  comparison.CompareFolder(folder.path, copy, [&](FolderChanges&& changes) {
    selection.Apply(changes, folder.volGuid);
    count += changes.files.size();
    if (count <= kMostFiles) Count(changes, mimeTypes, sizes);
    return count <= kMostFiles;
  });
  return count <= kMostFiles;
}
