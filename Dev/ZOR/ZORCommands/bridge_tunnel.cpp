#include "Dev/ZOR/ZORCommands/bridge_tunnel.h"

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommands/bridge_sense.h"
#include "Dev/ZOR/ZORCommon/byte_view.h"

std::optional<NVMeCQE> BridgeTunnel::Run(const NVMeAdminCommandSet& command, Direction direction,
                                         std::vector<uint8_t>& data) const {
  enum Step : uint8_t { SUBMIT = 0x80, EXECUTE = 0x81, COMPLETE = 0x82 };

  // `way` is the step's own direction; every step also names that of the command.
  const auto passes = [&](Step step, Direction way, std::vector<uint8_t>& bytes) {
    const auto size = [&](int shift) { return static_cast<uint8_t>(bytes.size() >> shift); };
    const uint8_t opcode = way == TO_DRIVE ? 0xEA : 0xEB;
    uint8_t block[16] = {opcode, 0x5A, step, 0,        direction, 0,       0,
                         0,      0,    0,    size(24), size(16),  size(8), size(0)};
    const int result = BridgeResult(
        transfer, way == TO_DRIVE     ? transfer.DataOut(block, sizeof block, bytes, timeout)
                  : way == FROM_DRIVE ? transfer.DataIn(block, sizeof block, bytes, timeout)
                                      : transfer.NonData(block, sizeof block, timeout));
    if (result == SILC_OK) return true;
    constexpr const wchar_t* kCalls[] = {L"NonData", L"DataIn", L"DataOut"};
    TP_LOG_AS(operation, module, Failure, L"Failed " << kCalls[way] << L", ret: " << result);
    return false;
  };

  std::vector<uint8_t> entry = command.ToRawSQE(), completion(16);
  if (!passes(SUBMIT, TO_DRIVE, entry) || !passes(EXECUTE, direction, data) ||
      !passes(COMPLETE, FROM_DRIVE, completion)) {
    return std::nullopt;
  }
  return NVMeCQE().MakeCQE(ByteView(completion));
}
