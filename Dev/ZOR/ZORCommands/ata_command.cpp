#include "Dev/ZOR/ZORCommands/ata_command.h"

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/logger.h"

namespace {

bool _ErrorBitSet(const AtaOutput_D2H& out) { return out.status & AtaOutput_D2H::ERR; }
bool _DeviceReadyBitSet(const AtaOutput_D2H& out) { return out.status & AtaOutput_D2H::DRDY; }
bool _BusyBitSet(const AtaOutput_D2H& out) { return out.status & AtaOutput_D2H::BSY; }
bool _AbortBitSet(const AtaOutput_D2H& out) { return out.error & AtaOutput_D2H::ABRT; }
bool _UncorrectableBitSet(const AtaOutput_D2H& out) { return out.error & AtaOutput_D2H::UNC; }

struct Refusal {
  eSILC_Err kind;
  const wchar_t* text;
};

// Of a command that has ended in error, or of a drive that isn't ready for one.
Refusal RefusalOf(const AtaOutput_D2H& out) {
  if (!_ErrorBitSet(out)) {
    if (_BusyBitSet(out)) return {SILC_BUSY, L"Device busy. "};
    return {SILC_NOT_READY, L"Device not ready. "};
  }
  if (_AbortBitSet(out)) return {SILC_ABORTED, L"Device aborted. "};
  if (_UncorrectableBitSet(out)) {
    return {SILC_UNCORRECTABLE, L"Data contains uncorrectable error. "};
  }
  return {SILC_DEVICE_ERROR, L""};
}

// Logs and throws what a transfer answered.
[[noreturn]] void Fail(const char* command, const wchar_t* text, int result, int lastError) {
  TP_LOG_AS(command, L"ZORCommands", Failure, text << L", ZOR error[" << result << L"]");
  throw ZORCommandsLExcept(static_cast<eSILC_Err>(result), static_cast<uint32_t>(lastError),
                           nullptr);
}

}  // namespace

void ATACommandBase::_CheckFisAndThrow(const AtaOutput_D2H& out) {
  if (!_ErrorBitSet(out) && !_BusyBitSet(out) && _DeviceReadyBitSet(out)) return;
  const Refusal refusal = RefusalOf(out);
  TP_LOG(L"ZORCommands", Failure,
         refusal.text << std::hex << L"STATUS[0x" << +out.status << L"], ERROR[0x" << +out.error
                      << L"]");
  throw ZORCommandsLExcept(refusal.kind, 0, nullptr);
}

void ATACommandBase::CheckConfirmed(const AtaOutput_D2H& registers) const {
  _CheckFisAndThrow(registers);
  if (transfer_->lastError != ENODATA) return;
  TP_LOG(L"ZORCommands", Failure, L"Bridge gives no status");
  throw ZORCommandsLExcept(SILC_DEVICE_ERROR, ENODATA, nullptr);
}

void ATACommandBase::CheckDelivered(const AtaOutput_D2H& registers,
                                    const std::vector<uint8_t>& data) const {
  ByteView(data).HoldsData() ? _CheckFisAndThrow(registers) : CheckConfirmed(registers);
}

void ATACommandBase::_CheckAbortBitAndZeroBufferAndRethrow(const ZORCommandsLExcept& error,
                                                           const std::vector<uint8_t>& buffer) {
  if (error.kind != SILC_ABORTED) throw error;
  if (ByteView(buffer).HoldsData()) return;
  TP_LOG(L"ZORCommands", Failure, L"Buffer all zero");
  throw error;
}

AtaInput_H2D ATACommandBase::TaskFile(uint8_t command, uint8_t features, uint8_t count) {
  AtaInput_H2D in;
  in.size = AtaInput_H2D::SHORT_COMMAND;
  in.features = features;
  in.count = count;
  in.command = command;
  return in;
}

AtaInput_H2D ATACommandBase::SmartTaskFile(uint8_t features, uint8_t count, uint8_t lbaLow) {
  AtaInput_H2D in = TaskFile(0xB0, features, count);
  in.lbaLow = lbaLow;
  in.lbaMid = 0x4F;  // without these two no drive takes a SMART command
  in.lbaHigh = 0xC2;
  return in;
}

template <class Exchange>
AtaOutput_D2H ATACommandBase::Send(const char* command, const wchar_t* failed, Exchange exchange) {
  if (const int result = transfer_->Open(); result != SILC_OK) {
    Fail(command, L"Failed to open device", result, transfer_->lastError);
  }
  const CloseAtEnd<IAtaXfer> close{*transfer_};
  AtaOutput_D2H out;
  const int result = exchange(out);
  if (result != SILC_OK) Fail(command, failed, result, transfer_->lastError);
  return out;
}

AtaOutput_D2H ATACommandBase::SendNonData(const char* command, const AtaInput_H2D& in) {
  return Send(command, L"Xfer Non_Data Failed",
              [&](AtaOutput_D2H& out) { return transfer_->Non_Data(out, in, kCommandTimeout); });
}

AtaOutput_D2H ATACommandBase::SendDataIn(const char* command, const AtaInput_H2D& in,
                                         std::vector<uint8_t>& data) {
  return Send(command, L"PIO DataIn Failed", [&](AtaOutput_D2H& out) {
    return transfer_->PIO_DataIn(out, in, data.data(), data.size(), kCommandTimeout);
  });
}

AtaOutput_D2H ATACommandBase::SendDataOut(const char* command, const AtaInput_H2D& in,
                                          const std::vector<uint8_t>& data, unsigned timeout) {
  return Send(command, L"PIO DataOut Failed", [&](AtaOutput_D2H& out) {
    return transfer_->PIO_DataOut(out, in, data.data(), data.size(), timeout);
  });
}

AtaOutput_D2H ATACommandBase::SendDmaIn(const char* command, const AtaInput_H2D& in,
                                        std::vector<uint8_t>& data) {
  return Send(command, L"PIO DataIn Failed", [&](AtaOutput_D2H& out) {
    return transfer_->DMA_DataIn(out, in, data.data(), data.size(), kCommandTimeout);
  });
}

AtaOutput_D2H ATACommandBase::SendDmaOut(const char* command, const AtaInput_H2D& in,
                                         const std::vector<uint8_t>& data) {
  return Send(command, L"PIO DataOut Failed", [&](AtaOutput_D2H& out) {
    return transfer_->DMA_DataOut(out, in, data.data(), data.size(), kCommandTimeout);
  });
}
