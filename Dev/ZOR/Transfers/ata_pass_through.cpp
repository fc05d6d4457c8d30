#include "Dev/ZOR/Transfers/ata_pass_through.h"

#include <array>
#include <cerrno>

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommands/bridge_sense.h"
#include "Dev/ZOR/ZORCommon/drive_address.h"
#include "Dev/ZOR/ZORCommon/driver_channel.h"
#include "Dev/ZOR/ZORCommon/errors.h"
#include "mac/internal_drive.h"

namespace {

enum Protocol { NON_DATA = 3, PIO_IN = 4, PIO_OUT = 5, DMA = 6 };

constexpr unsigned kNoLimit = 0xFFFF;  // seconds
constexpr uint8_t kCheckCondition = 0x02, kBusy = 0x08;

using Sense = std::array<uint8_t, 32>;

// What a descriptor with the drive's registers looks like, in sense data of descriptor format.
struct Fixed {
  size_t at;
  uint8_t value;
};
constexpr Fixed kAtaStatusReturn[] = {{0, 0x72}, {1, 0x01}, {3, 0x1D},  {7, 0x0E},
                                      {8, 0x09}, {9, 0x0C}, {13, 0x01}, {21, 0x41}};

bool HoldsRegisters(const Sense& sense) { return sense[0] == 0x72 && sense[8] == 0x09; }

// Bridges report the registers with the key "recovered error", or nothing at all. Any other key
// says that the command never came to the drive, or how it failed there.
int KeyWithoutRegisters(const Sense& sense) {
  return HoldsRegisters(sense) ? int{ParsedSense::RECOVERED_ERROR} : SenseKeyOf(sense.data());
}

}  // namespace

std::vector<uint8_t> CdbAPT16::ToRaw() const {
  const auto bits = [](int value, int shift) { return static_cast<uint8_t>(value << shift); };
  const uint8_t transfer =
      bits(OFF_LINE, 6) | bits(CK_COND, 5) | bits(T_DIR, 3) | bits(BYT_BLOK, 2) | bits(T_LENGTH, 0);
  return {0x85,
          static_cast<uint8_t>(bits(MULTIPLE_COUNT, 5) | bits(PROTOCOL, 1) | bits(EXTEND, 0)),
          transfer,
          FEATURES_15_8,
          FEATURES,
          COUNT_15_8,
          COUNT,
          LBA_31_24,
          LBA_7_0,
          LBA_39_32,
          LBA_15_8,
          LBA_47_40,
          LBA_23_16,
          DEVICE,
          COMMAND,
          CONTROL};
}

int MacSPT::Open() {
  const int result = OpenDrive(path_, entryId_);
  open_ = result == SILC_OK;
  return result;
}

int MacSPT::Close() {
  entryId_ = 0;
  open_ = false;
  return SILC_OK;
}

int MacSPT::Non_Data(AtaOutput_D2H& out, const AtaInput_H2D& in, unsigned timeout) {
  return Run(__func__, out, in, {}, timeout);
}

int MacSPT::PIO_DataOut(AtaOutput_D2H& out, const AtaInput_H2D& in, const unsigned char* data,
                        unsigned long length, unsigned timeout) {
  return Run(__func__, out, in, {const_cast<unsigned char*>(data), length, true, false}, timeout);
}

int MacSPT::PIO_DataIn(AtaOutput_D2H& out, const AtaInput_H2D& in, unsigned char* data,
                       unsigned long length, unsigned timeout) {
  return Run(__func__, out, in, {data, length, false, false}, timeout);
}

int MacSPT::DMA_DataOut(AtaOutput_D2H& out, const AtaInput_H2D& in, const unsigned char* data,
                        unsigned long length, unsigned timeout) {
  return Run(__func__, out, in, {const_cast<unsigned char*>(data), length, true, true}, timeout);
}

int MacSPT::DMA_DataIn(AtaOutput_D2H& out, const AtaInput_H2D& in, unsigned char* data,
                       unsigned long length, unsigned timeout) {
  return Run(__func__, out, in, {data, length, false, true}, timeout, SILC_OPEN_FAILED);
}

int MacSPT::Run(const char* function, AtaOutput_D2H& out, const AtaInput_H2D& in, const Data& data,
                unsigned timeout, int notOpened) try {
  out = _SendCommand(in, data, timeout != 0 ? timeout : kNoLimit);
  return SILC_OK;
} catch (const SPTException& e) {
  TP_LOG_AS(function, L"SILUX", Failure, L"SPT Exception : " << e.message);
  return e.kind == SPTException::OPEN_FAILED ? notOpened : SILC_NOT_SENT;
}

AtaOutput_D2H MacSPT::_SendCommand(const AtaInput_H2D& in, const Data& data, unsigned timeout) {
  if (!open_ && Open() != SILC_OK) {
    throw SPTException(SPTException::OPEN_FAILED, "SendSCSIcmd failed");
  }
  const uint64_t service = RegistryId(path_.c_str(), "smart_if_id:").value_or(0);
  if (entryId_ == 0 && service != 0) return SendToInternalDrive(service, in, data, timeout);
  return SendThroughBridge(in, data, timeout);
}

AtaOutput_D2H MacSPT::SendThroughBridge(const AtaInput_H2D& in, const Data& data,
                                        unsigned timeout) {
  const std::vector<uint8_t> cdb = AtaTf2SatCdb(in, data);
  Sense sense{};
  uint8_t status = 0;
  const int result = MacDriverUtility::SendSCSIcmd(
      entryId_, cdb.data(), static_cast<uint8_t>(cdb.size()), data.buffer, data.length,
      data.out ? MacDriverUtility::TO_DRIVE : MacDriverUtility::FROM_DRIVE, timeout, sense.data(),
      sense.size(), &status);
  lastError = MacDriverUtility::ErrorOf(result);
  if (result != MacDriverUtility::COMPLETED) {
    throw SPTException(SPTException::REQUEST_FAILED, "SendSCSIcmd failed");
  }
  const int key = status == kCheckCondition ? KeyWithoutRegisters(sense) : 0;
  if (key == ParsedSense::MEDIUM_ERROR) {
    AtaOutput_D2H unreadable;
    unreadable.error = AtaOutput_D2H::UNC;
    unreadable.status = AtaOutput_D2H::DRDY | AtaOutput_D2H::ERR;
    return unreadable;
  }
  if ((status & ~kCheckCondition) != 0 || key > ParsedSense::RECOVERED_ERROR) {
    lastError = status == kBusy || MayBeAskedAgain(key) ? EAGAIN : EIO;
    throw SPTException(SPTException::STATUS_NOT_OK, "DeviceIoControl status is not ok");
  }

  lastError = status == kCheckCondition && !HoldsRegisters(sense) ? ENODATA : 0;

  // Drivers cut the descriptor off before its end, and some bridges send none on success.
  for (const Fixed& byte : kAtaStatusReturn) sense[byte.at] = byte.value;
  return _SatDescriptorSense2AtaTf(ByteView(sense.data(), sense.size()).Part(8, 14));
}

std::vector<uint8_t> MacSPT::AtaTf2SatCdb(const AtaInput_H2D& in, const Data& data) {
  CdbAPT16 cdb;
  cdb.PROTOCOL = NON_DATA;
  if (data.buffer != nullptr) {
    cdb.PROTOCOL = data.dma ? DMA : data.out ? PIO_OUT : PIO_IN;
    cdb.T_LENGTH = 2;  // the count register holds it
    cdb.BYT_BLOK = 1;  // in blocks
    cdb.T_DIR = data.out ? 0 : 1;
  }
  cdb.CK_COND = 1;
  cdb.FEATURES = in.features;
  cdb.COUNT = in.count;
  cdb.LBA_7_0 = in.lbaLow;
  cdb.LBA_15_8 = in.lbaMid;
  cdb.LBA_23_16 = in.lbaHigh;
  cdb.DEVICE = in.device;
  cdb.COMMAND = in.command;
  if (in.size == AtaInput_H2D::EXTENDED_COMMAND) {
    cdb.EXTEND = 1;
    cdb.FEATURES_15_8 = in.featuresExt;
    cdb.COUNT_15_8 = in.countExt;
    cdb.LBA_31_24 = in.lbaLowExt;
    cdb.LBA_39_32 = in.lbaMidExt;
    cdb.LBA_47_40 = in.lbaHighExt;
  }
  return cdb.ToRaw();
}

AtaOutput_D2H MacSPT::_SatDescriptorSense2AtaTf(const ByteView& descriptor) {
  AtaOutput_D2H out;
  out.error = descriptor[3];
  out.count = descriptor[5];
  out.lbaLow = descriptor[7];
  out.lbaMid = descriptor[9];
  out.lbaHigh = descriptor[11];
  out.device = descriptor[12];
  out.status = descriptor[13];
  if (descriptor.Bit(2, 0)) {
    out.countExt = descriptor[4];
    out.lbaLowExt = descriptor[6];
    out.lbaMidExt = descriptor[8];
    out.lbaHighExt = descriptor[10];
  }
  if (out.error == 0) out.status &= static_cast<uint8_t>(~AtaOutput_D2H::ERR);
  return out;
}

AtaOutput_D2H MacSPT::SendToInternalDrive(uint64_t service, const AtaInput_H2D& in,
                                          const Data& data, unsigned timeout) {
  mac::AtaCommand command;
  command.features = in.features;
  command.count = in.count;
  command.lba = in.lbaLow | in.lbaMid << 8 | in.lbaHigh << 16;
  command.device = in.device;
  command.command = in.command;
  if (in.size == AtaInput_H2D::EXTENDED_COMMAND) {
    command.ext = true;
    command.features |= static_cast<uint16_t>(in.featuresExt << 8);
    command.count |= static_cast<uint16_t>(in.countExt << 8);
    command.lba |=
        uint64_t{in.lbaLowExt} << 24 | uint64_t{in.lbaMidExt} << 32 | uint64_t{in.lbaHighExt} << 40;
  }
  const int direction = data.buffer == nullptr ? 0 : data.out ? 1 : 2;
  const mac::IOReturn result =
      mac::SendAtaCommand(service, command, data.buffer, data.length, direction, timeout);
  lastError = result == mac::kIOReturnSuccess ? 0 : result == mac::kIOReturnNoDevice ? ENODEV : EIO;
  if (lastError != 0) {
    throw SPTException(SPTException::REQUEST_FAILED, "SendAtaCommand failed");
  }

  const auto byte = [](uint64_t value, int shift) { return static_cast<uint8_t>(value >> shift); };
  AtaOutput_D2H out;
  out.count = byte(command.count, 0);
  out.lbaLow = byte(command.lba, 0);
  out.lbaMid = byte(command.lba, 8);
  out.lbaHigh = byte(command.lba, 16);
  if (command.ext) {
    out.countExt = byte(command.count, 8);
    out.lbaLowExt = byte(command.lba, 24);
    out.lbaMidExt = byte(command.lba, 32);
    out.lbaHighExt = byte(command.lba, 40);
  }
  out.error = command.error;
  out.device = command.device;
  out.status = command.status;
  return out;
}
