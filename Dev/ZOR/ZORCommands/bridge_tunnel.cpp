#include "Dev/ZOR/ZORCommands/bridge_tunnel.h"

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommands/bridge_sense.h"

std::optional<NVMeCQE> BridgeTunnel::Run(const NVMeAdminCommandSet& command, Direction direction,
                                         std::vector<uint8_t>& data) const {
  enum Step : uint8_t { SUBMIT = 0x80, EXECUTE = 0x81, COMPLETE = 0x82 };

  // `way` is the step's own direction; every step also names that of the command.
  const auto passes = [&](Step step, Direction way, std::vector<uint8_t>& bytes) {
    uint8_t block[16] = {way == TO_DRIVE ? uint8_t{0xEA} : uint8_t{0xEB}, 0x5A, step, 0, direction};
    PutBig(block, 10, bytes.size(), 4);
    const int result = BridgeResult(
        transfer, way == TO_DRIVE     ? transfer.DataOut(block, sizeof block, bytes, timeout)
                  : way == FROM_DRIVE ? transfer.DataIn(block, sizeof block, bytes, timeout)
                                      : transfer.NonData(block, sizeof block, timeout));
    if (result == SILC_OK) return true;
    constexpr const wchar_t* kCalls[] = {L"NonData", L"DataIn", L"DataOut"};
    TP_LOG_AS(operation, module, Failure, L"Failed " << kCalls[way] << L", ret: " << result);
    return false;
  };

  const Owned<IDriveTurn> turn(transfer.TakeTurn());
  if (!turn) return std::nullopt;
  std::vector<uint8_t> entry = command.ToRawSQE(), completion(16);
  if (!passes(SUBMIT, TO_DRIVE, entry) || !passes(EXECUTE, direction, data) ||
      !passes(COMPLETE, FROM_DRIVE, completion)) {
    return std::nullopt;
  }
  return NVMeCQE().MakeCQE(ByteView(completion));
}
