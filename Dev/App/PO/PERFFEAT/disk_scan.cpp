// What a user is told of a drive before he optimises it.

#include "Dev/App/PO/PERFFEAT/perf_feat.h"
#include "Dev/Foun/texts.h"

namespace {

bool IsSupported(const IDIComm::VOLUME_INFO& volume) {
  const std::string kind = tp_strutils::UpperCase(tp_strutils::WideToUTF8(volume.fileSystem));
  return kind == "NTFS" || kind == "APFS" || kind == "EXT4";
}

}  // namespace

POFeatMsg PERFFEAT::_ScanDiskInfo(uint8_t diskIndex) {
  POFeatMsg answer(POFeatMsg::kScan, diskIndex);
  answer.errType = POFeatMsg::kNone;
  if (const auto drive = Record(diskIndex)) {
    const auto& volumes = drive->GetVolumeInfoList();
    for (const auto& volume : volumes) {
      if (!IsSupported(volume)) answer.nonNtfsVolList.push_back(volume.volumeLetter);
    }
    if (drive->IsDynamicDisk()) {
      answer.errType = POFeatMsg::kDynamicDisk;
    } else if (drive->GetLogicalVolumeCnt() == 0) {
      answer.errType = POFeatMsg::kNoVolume;
    } else if (answer.nonNtfsVolList.size() == volumes.size()) {
      answer.errType = POFeatMsg::kNoSupportedVolume;
    }
    answer.lastPerfTime = lastPerformedDates_.Of(drive->GetSerialNo());
    if (drive->IsOrvendaRIRA()) {
      answer.betterPerformanceOn = _ReadRIRABetterPerformanceStatus(diskIndex);
    }
  }
  ReadLowPowerMode(diskIndex, answer);
  return answer;
}
