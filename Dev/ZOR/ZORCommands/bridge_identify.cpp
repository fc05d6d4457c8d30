#include "Dev/ZOR/ZORCommands/bridge_identify.h"

#include <cstdio>
#include <vector>

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommands/bridge_sense.h"
#include "Dev/ZOR/ZORCommon/drive_address.h"
#include "Dev/ZOR/ZORCommon/driver_channel.h"
#include "Dev/ZOR/ZORCommon/errors.h"

namespace {

using Bytes = std::vector<uint8_t>;

constexpr size_t kIdentifySize = 4096;

// The bridge's own commands: an NVMe opcode in byte 1 and what to identify in byte 3; its version.
Bytes Identify(uint8_t what) {
  Bytes block(16);
  block[0] = 0xE6;
  block[1] = 0x06;
  block[3] = what;
  return block;
}
constexpr uint8_t kController = 1;
constexpr uint8_t kNamespace = 0;

struct Question {
  const char* operation;
  Bytes block;
  size_t size = kIdentifySize;
  NVMeCmdException::eError notSent = NVMeCmdException::REQUEST_FAILED;
  bool onlyWhenReady = false;  // else data from a drive that isn't ready count, too
};

// `key` is what the bridge says of the command.
bool HasAnswered(int key, const Bytes& reply, bool onlyWhenReady) {
  if (key <= ParsedSense::RECOVERED_ERROR) return true;
  if (key == ParsedSense::ILLEGAL_REQUEST || onlyWhenReady) return false;
  return ByteView(reply).HoldsData();
}

Bytes Ask(IScsiXfer& transfer, Question question) {
  Bytes reply(question.size);
  const int result =
      transfer.DataIn(question.block.data(), question.block.size(), reply, kCommandTimeout);
  if (result != SILC_OK) {
    TP_LOG_AS(question.operation, L"ZORCommands", Failure, L"Failed DataIn, ret: " << result);
    throw NVMeCmdException(question.notSent, 0, nullptr);
  }
  if (const int key = SenseKeyOf(transfer); !HasAnswered(key, reply, question.onlyWhenReady)) {
    TP_LOG_AS(question.operation, L"ZORCommands", Failure, L"Status is not ok, sense key: " << key);
    throw NVMeCmdException(NVMeCmdException::STATUS_NOT_GOOD, 0, nullptr);
  }
  return reply;
}

}  // namespace

void SNTIdentify::GetCtrlData(NVMeIdentifyCtrlData& data) {
  data.ParseIdCtrlData(Ask(*transfer_, {__func__, Identify(kController)}));
}

void SNTIdentify::GetNsData(NVMeIdentifyNsData& data) {
  data.ParseIdNsData(Ask(*transfer_, {__func__, Identify(kNamespace)}));
}

void SNTIdentify::GetBBVersion(std::string& version) {
  const Bytes reply =
      Ask(*transfer_, {__func__, {0xE4, 0x07, 0, 0x07, 0xF0, 0}, 512, NVMeCmdException::OTHER});
  char digits[7];
  std::snprintf(digits, sizeof digits, "%02x%02x%02x", reply[3], reply[4], reply[5]);
  version = digits;
}

bool SNTIdentify::GetRBuf(uint32_t& rbuf) try {
  constexpr size_t kRBuf = 3076;
  const Bytes reply = Ask(*transfer_, {__func__, Identify(kController), kIdentifySize,
                                       NVMeCmdException::REQUEST_FAILED, true});
  rbuf = ByteView(reply).Big32(kRBuf);
  return true;
} catch (const NVMeCmdException&) {
  return false;
}

bool SNTIdentify::TryGetCtrlData(const char* devicePath) {
  const Bytes block = Identify(kController);
  Bytes reply(kIdentifySize);
  uint8_t sense[32] = {};
  uint8_t status = 0;
  const int result = MacDriverUtility::SendSCSIcmd(
      RegistryId(devicePath, "entry_id:").value_or(0), block.data(),
      static_cast<uint8_t>(block.size()), reply.data(), reply.size(), MacDriverUtility::FROM_DRIVE,
      kCommandTimeout, sense, sizeof sense, &status);
  if (result != MacDriverUtility::COMPLETED) return false;
  const ParsedSense why = SCSICommandBase::_ParseSense(sense, sizeof sense);
  return status == 0 ||
         (why.responseCode != ParsedSense::UNKNOWN && why.senseKey != ParsedSense::ILLEGAL_REQUEST);
}
