// What the diagnosis manager has found, as messages tell it.

#pragma once

#include <vector>

#include "Dev/App/DIS/DISC/dis_feat_msg.h"
#include "Dev/BL/DIAGLOGIC/diagnosis.h"

// `notCured` stands for a block whose recovery has failed.
DISFeatMsg::DIS_RESULT ToMessage(const DIS_ExecResult& block,
                                 DISFeatMsg::eDIS_ExecResult notCured = DISFeatMsg::kDamaged);
std::vector<DISFeatMsg::DIS_RESULT> ToMessage(
    const std::vector<DIS_ExecResult>& blocks,
    DISFeatMsg::eDIS_ExecResult notCured = DISFeatMsg::kDamaged);
std::vector<DISFeatMsg::DIS_SELF_TEST_LOG> ToMessage(const std::vector<DIS_SelfTestLog>& log);
