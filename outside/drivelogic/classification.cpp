/*
 * Adds up sizes and numbers of files by type, volume by volume. Scan finds the place, walks its
 * folders with a Count, and adds each volume's totals to the result. Totals of whole volumes are
 * also kept under the volume's id, from which Known answers without reading the disk.
 */
#include "outside/drivelogic/classification.h"

#include "Dev/Foun/texts.h"
#include "outside/drivelogic/folder_walk.h"
#include "outside/drivelogic/volumes.h"

namespace {

using Details = std::vector<CLASSIFY_DETAILS_INFO>;

// One entry for each type, in their order.
Details NoDetails() {
  Details details;
  for (uint32_t type = 0; type < MIME_ETC; ++type) details.push_back({type, 0, 0});
  return details;
}

// Both lists come from NoDetails, so the same position means the same type.
void Add(Details& sum, const Details& more) {
  for (size_t i = 0; i < sum.size(); ++i) {
    sum[i].size += more[i].size;
    sum[i].files += more[i].files;
  }
}

class Count : public FolderWalk {
 public:
  Count(const MimeTypes& types, const std::atomic<bool>& isStopped)
      : types_(types), isStopped_(isStopped) {}

  uint64_t files = 0, folders = 0;
  Details details = NoDetails();

 private:
  void AtFile(const Folder&, const std::string& name, const struct stat& file) override {
    // Links, sockets and the like aren't counted.
    if (!S_ISREG(file.st_mode)) return;
    // Types count from 0, kinds of media from 1.
    CLASSIFY_DETAILS_INFO& kind =
        details[types_.GetMimeType(tp_strutils::UTF8ToWide(name)) - MIME_IMAGE];
    kind.size += static_cast<uint64_t>(file.st_size);
    ++kind.files;
    ++files;
  }
  // Called for folders inside the walk, so the one it starts from isn't counted.
  void AfterFolder(const Folder&, const std::string&) override { ++folders; }
  bool IsStopped() const override { return isStopped_; }

  const MimeTypes& types_;
  const std::atomic<bool>& isStopped_;
};

// Where the files of a volume lie. The home folder comes first: it may be a part of the other one.
std::vector<std::string> FoldersOf(const Volume& volume) {
  if (volume.home.empty()) return {volume.mountPoint};
  return {volume.home, volume.mountPoint};
}

}  // namespace

eDRIVELOGIC_Err Classification::Scan(CLASSIFY_SCAN_RESULT& result) {
  result.details = NoDetails();
  const bool isPath = result.path.rfind('/', 0) == 0;
  const Place place = isPath ? PlaceOfPath(result.path) : FindPlace(result.path);
  if (!place) return DRIVELOGIC_UNKNOWN_VOLUME;
  // A path that is the mount point itself counts as the whole volume: "/Volumes/Data" is kept for
  // Known, "/Volumes/Data/Films" isn't.
  const bool isFolder = isPath && result.path != place.volumes[0].mountPoint;

  std::map<uint64_t, Details> found;
  for (const Volume& volume : place.volumes) {
    // One Count for all folders of a volume: it remembers where its walks began, so the home
    // folder is passed over when the walk from the mount point meets it.
    Count count(types_, isStopped_);
    for (const std::string& path : isFolder ? std::vector{result.path} : FoldersOf(volume)) {
      const Folder folder(path);
      if (!folder || !count.Through(folder)) return DRIVELOGIC_CANNOT_READ;
    }
    // A stopped walk still returns true from Through, so the flag must be asked before partial
    // totals are used.
    if (isStopped_) return DRIVELOGIC_STOPPED;
    result.files += count.files;
    result.folders += count.folders;
    Add(result.details, count.details);
    found[volume.id] = std::move(count.details);
  }
  // Without the drive, what was read is a part at best.
  if (!place.IsThere()) return DRIVELOGIC_CANNOT_READ;

  if (!isFolder) {
    // Reached only after every volume has been read, so a scan that fails or is stopped leaves the
    // earlier totals as they were.
    const std::lock_guard lock(mutex_);
    for (auto& [volume, details] : found) known_[volume] = std::move(details);
  }
  return DRIVELOGIC_DONE;
}

std::optional<Details> Classification::Known(const std::string& device) const {
  const Place place = FindPlace(device);
  if (!place) return {};
  Details sum = NoDetails();
  const std::lock_guard lock(mutex_);
  for (const Volume& volume : place.volumes) {
    const auto known = known_.find(volume.id);
    // A sum without this volume would look complete, so there is none.
    if (known == known_.end()) return {};
    Add(sum, known->second);
  }
  return sum;
}

void Classification::Forget() {
  const std::lock_guard lock(mutex_);
  known_.clear();
}
