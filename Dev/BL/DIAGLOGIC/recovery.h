// What both recoveries have in common.

#pragma once

#include <vector>

#include "Dev/BL/DIAGLOGIC/diagnosis.h"

// `cure` gets each error that isn't cured yet, and answers DIS_COMPLETED or DIS_NOT_CURED. Any
// other answer ends the recovery; this error and those behind it stay as they were.
template <class Cure>
eDIS_Result CureAll(std::vector<DIS_ExecResult>& errors, Cure cure) {
  bool isAllCured = true;
  for (DIS_ExecResult& error : errors) {
    if (error.state != DIS_ExecResult::DAMAGED && error.state != DIS_ExecResult::NOT_CURED) {
      continue;
    }
    const eDIS_Result result = cure(error);
    if (result != DIS_COMPLETED && result != DIS_NOT_CURED) return result;
    error.state = result == DIS_COMPLETED ? DIS_ExecResult::CURED : DIS_ExecResult::NOT_CURED;
    isAllCured &= result == DIS_COMPLETED;
  }
  return isAllCured ? DIS_COMPLETED : DIS_NOT_CURED;
}
