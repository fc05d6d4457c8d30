// The USB bridge chip of a portable drive. Drives of both families take the same command blocks;
// what they make of a refusal and how long they are given differs.

#pragma once

#include <functional>
#include <vector>

#include "Dev/ZOR/ZORCommon/portable_ssd.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

// Its operations are those of `ISIL_PortableSSD` and log under their names. They answer 1 or 2, and
// leave out-parameters alone on failure.
class BridgeChip {
 public:
  // What the result of a transfer means for the command that it has just carried: 1, or a failure.
  using Judge = std::function<int(int result)>;

  // Borrows the transfer. `timeout` in seconds.
  BridgeChip(IScsiXfer& transfer, unsigned timeout, Judge judge)
      : transfer_(transfer), timeout_(timeout), judge_(std::move(judge)) {}

  int GetBridgeASICType(unsigned short& type);
  int ReadBridgeConfig(ISIL_PortableSSD::BridgeConfig_ASMedia& config);
  int WriteBridgeConfig(const ISIL_PortableSSD::BridgeConfig_ASMedia& config);

  // `familyCode` tells the bridge for which kind of drive the image is. One that is too long for
  // the bridge's length field, 65,535 bytes, is not sent.
  int WriteBridgeFirmware(const std::vector<unsigned char>& image, unsigned char familyCode);

  // Alone answers what the transfer's result was judged to be.
  int Relink();

 private:
  // 1 or 2; a failure is logged under `name`.
  int DataIn(const char* name, unsigned char operation, unsigned char length,
             std::vector<unsigned char>& data);
  int DataOut(const char* name, unsigned char operation, const std::vector<unsigned char>& data);

  IScsiXfer& transfer_;
  unsigned timeout_;
  Judge judge_;
};
