/*
 * Takes files out of a folder's changes that need no copying, and marks those whose old copy must
 * be kept. Apply drops the types that weren't chosen, and then LeaveOutRecorded drops seemingly
 * new files that have both an equal copy and a matching record. KeepLostCopies sets keepsCopy from
 * the records and the volumes that it is given. Both of these look at the copies first and ask for
 * records only where that leaves a question.
 */
#include "Dev/App/BR/BACKUPFEAT/Engine/file_selection.h"

#include <algorithm>

#include "Dev/Foun/texts.h"

using File = FolderChanges::File;

namespace {

// Whether an original counts as changed against its copy, or the record of that.
bool HasChanged(const FolderChanges& changes, const File& file, const FileInfo& known) {
  return Differs(Tree::kOriginals, {file.size, file.modifiedTime, "", ""}, known,
                 changes.inLocalTime);
}

FileChange RecordOf(const FolderChanges& changes, const File& file, const std::string& volumeGuid) {
  FileChange record;
  record.filePath = changes.folder / file.name;
  record.volumeGuid = volumeGuid;
  return record;
}

}  // namespace

bool FileSelection::Has(eMIME_TYPE type) const {
  return std::find(types_.begin(), types_.end(), type) != types_.end();
}

void FileSelection::Apply(FolderChanges& changes, const std::string& volumeGuid) {
  if (!TakesAll()) {
    changes.isEmpty = false;
    // The name alone decides the type; the file isn't opened.
    changes.TakeOut([&](const File& file) {
      return !Has(mimeTypes_.GetMimeType(tp_strutils::UTF8ToWide(file.name)));
    });
  }
  LeaveOutRecorded(changes, volumeGuid);
}

// A file system may store a name in another form than the one that it was given. Then the copy
// isn't listed under it, and the file seems to be new; but it is found, and has its record.
void FileSelection::LeaveOutRecorded(FolderChanges& changes, const std::string& volumeGuid) {
  if (changes.files.empty()) return;
  const Folder copies = OpenFolder(Tree::kCopies, changes.counterpart);
  if (!copies) return;

  const auto recordOf = [&](const File& file) { return RecordOf(changes, file, volumeGuid); };
  std::vector<FileChange> copied;
  for (const File& file : changes.files) {
    struct stat copy;
    const bool hasCopy = file.isNew && StateOf(Tree::kCopies, copies, file.name, copy) &&
                         S_ISREG(copy.st_mode) && !HasChanged(changes, file, FileInfo::Of(copy));
    if (hasCopy) copied.push_back(recordOf(file));
  }
  if (copied.empty()) return;

  const BRDBMgr::Records known = records_.GetMatchingRecords(copied);
  changes.TakeOut([&](const File& file) {
    const auto record = known.find(records_.KeyOf(recordOf(file)));
    // A file whose copy has no record stays in the list and is copied again.
    return record != known.end() && !HasChanged(changes, file, record->second);
  });
}

void FileSelection::KeepLostCopies(FolderChanges& changes, const std::set<std::string>& volumes) {
  const Folder copies = OpenFolder(Tree::kCopies, changes.counterpart);
  if (!copies) return;
  std::vector<FileChange> replaced;
  for (File& file : changes.files) {
    struct stat copy;
    // An equal copy holds nothing that could be lost, so only one that differs is a candidate.
    file.keepsCopy = StateOf(Tree::kCopies, copies, file.name, copy) && S_ISREG(copy.st_mode) &&
                     HasChanged(changes, file, FileInfo::Of(copy));
    if (file.keepsCopy) replaced.push_back(RecordOf(changes, file, ""));
  }
  if (replaced.empty()) return;

  std::set<std::string> lost, known;  // paths
  // A path may have records from several volumes. With records from A and B, and only B in
  // `volumes`, it lands in both sets.
  for (const auto& [key, record] : records_.GetMatchingRecords(replaced, true)) {
    (volumes.count(key.second) ? known : lost).insert(key.first);
  }
  for (File& file : changes.files) {
    const std::string path = records_.KeyOf(RecordOf(changes, file, "")).first;
    // The copy is kept when the path has records and none comes from one of `volumes`. Without a
    // record, or with one from such a volume, it is replaced as usual.
    file.keepsCopy = file.keepsCopy && lost.count(path) && !known.count(path);
  }
}
