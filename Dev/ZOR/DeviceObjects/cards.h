// The maker's memory cards and flash drives: who they are, and proof that they are genuine.
//
// A card tells both only in health-report mode, in which its owner's files are out of reach. It is
// taken out of the mode again on every path.

#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "Dev/ZOR/DeviceObjects/authentication.h"
#include "Dev/ZOR/DeviceObjects/device_info.h"
#include "Dev/ZOR/ZORCommon/device_index.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

// Its current "SATA mode" says how worn the card is: 1 in use, 2 beyond its limit, 3 both.
class Card : public DriveIdentity {
 public:
  Card(const wchar_t* module, Owned<IGenericXfer> transfer, const ISILCDevIndex& index);

  int Execute();

  static std::string _ConvertDateToFWRev(uint32_t date);
  static std::string _getModelName(const std::string& usbProduct);

 private:
  int _ExecuteImp();

  const wchar_t* const module_;
  const Owned<IGenericXfer> transfer_;
  const bool isFlashDrive_;
};

using ZORDevInfoSDCAndUFD = DeviceInfo<Card>;

// The challenge stands in bytes 32 to 63, the answer comes into bytes 0 to 31. A payload that is
// shorter is refused unsent.
int AskForProof(const wchar_t* module, IGenericXfer& transfer, std::vector<unsigned char>& payload);

using ZORDevAuthSDCAndUFD = Authentication<IGenericXfer>;
