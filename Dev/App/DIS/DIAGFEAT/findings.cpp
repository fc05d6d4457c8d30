/*
 * Turns the manager's blocks and self-test entries into their message forms, keeping their order
 * and leaving none out.
 */
#include "Dev/App/DIS/DIAGFEAT/findings.h"

#include <algorithm>

DISFeatMsg::DIS_RESULT ToMessage(const DIS_ExecResult& block,
                                 DISFeatMsg::eDIS_ExecResult notCured) {
  const auto result = [&] {
    switch (block.state) {
      case DIS_ExecResult::SOUND:
      // A cured block is told like one that was sound from the start.
      case DIS_ExecResult::CURED:
        return DISFeatMsg::kSound;
      case DIS_ExecResult::DAMAGED:
        return DISFeatMsg::kDamaged;
      case DIS_ExecResult::NOT_CURED:
        return notCured;
      case DIS_ExecResult::WRITTEN:
        return DISFeatMsg::kWritten;
      default:
        // Any state without a case of its own ends here, so a new one needs a case to be seen.
        return DISFeatMsg::kNoResult;
    }
  };
  return {static_cast<int32_t>(block.block), result()};
}

std::vector<DISFeatMsg::DIS_RESULT> ToMessage(const std::vector<DIS_ExecResult>& blocks,
                                              DISFeatMsg::eDIS_ExecResult notCured) {
  std::vector<DISFeatMsg::DIS_RESULT> results;
  for (const DIS_ExecResult& block : blocks) results.push_back(ToMessage(block, notCured));
  return results;
}

std::vector<DISFeatMsg::DIS_SELF_TEST_LOG> ToMessage(const std::vector<DIS_SelfTestLog>& log) {
  std::vector<DISFeatMsg::DIS_SELF_TEST_LOG> entries;
  for (const DIS_SelfTestLog& entry : log) {
    // Options above 1 are told as 2: 0 and 1 stay, 5 becomes 2.
    entries.push_back(
        {std::min(entry.option, 2u), entry.status, entry.powerOnHours, entry.failingLBA});
  }
  return entries;
}
