// The NVMe engine: the admin commands that every modelled NVMe drive answers, whichever road they
// come by.

#pragma once

#include "mac/drives/model.h"

namespace mac::drives {

// Where the fields of a submission entry stand.
enum SubmissionField {
  kOpcodeAt = 0,
  kCommandIdAt = 2,
  kNamespaceAt = 4,
  kDword10At = 40,
  kDword11At = 44
};

// A refusal: type and code of the completion.
struct NvmeStatus {
  std::uint8_t type, code;
};
inline constexpr NvmeStatus kNvmeGood{0, 0x00}, kInvalidOpcode{0, 0x01}, kInvalidField{0, 0x02},
    kDataUnreachable{0, 0x04}, kInvalidNamespace{0, 0x0B}, kInvalidImage{1, 0x07},
    kInvalidLog{1, 0x09}, kNotAllowed{1, 0x82}, kAccessDenied{2, 0x86};

// The status as it stands in the last dword of a completion.
std::uint32_t StatusDword(NvmeStatus);

// Carries the command out. The completion says whether the drive agreed. `formats`: the drive also
// erases itself on command.
void RunNvme(Drive&, NvmeCommand&, const Transfer&, bool formats = false);

// The frame of every command: plays the fault that is on, runs it, and writes the completion.
// `run` throws an NvmeStatus, or Refused for an invalid field.
void CompleteNvme(Drive&, NvmeCommand&, const std::function<void()>& run);

}  // namespace mac::drives
