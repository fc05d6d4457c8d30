// ATA commands for SATA drives.
//
// A portable drive gets them wrapped into SCSI commands (SAT's ATA PASS-THROUGH) through its kernel
// driver. An internal drive has no such driver: its path says "entry_id:0" and names the system's
// own service behind "smart_if_id:", and the commands go there as they are.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/Foun/byte_view.h"
#include "Dev/ZOR/Transfers/drive_turns.h"
#include "Dev/ZOR/ZORCommon/ata_transfer.h"
#include "Dev/ZOR/ZORCommon/results.h"

// The fields of ATA PASS-THROUGH (16), by their names in the standard. Only 48-bit commands have
// the upper halves of the registers.
struct CdbAPT16 {
  int EXTEND = 0;
  int PROTOCOL = 0;
  uint8_t MULTIPLE_COUNT = 0;
  int T_LENGTH = 0;
  int BYT_BLOK = 0;
  int T_DIR = 0;
  int CK_COND = 0;
  uint8_t OFF_LINE = 0;
  uint8_t FEATURES = 0, COUNT = 0, LBA_7_0 = 0, LBA_15_8 = 0, LBA_23_16 = 0;
  uint8_t FEATURES_15_8 = 0, COUNT_15_8 = 0, LBA_31_24 = 0, LBA_39_32 = 0, LBA_47_40 = 0;
  uint8_t DEVICE = 0;
  uint8_t COMMAND = 0;
  uint8_t CONTROL = 0;

  std::vector<uint8_t> ToRaw() const;
};

// Opens itself when needed. A time-out of 0 means 65,535 seconds.
//
// Through a bridge, COUNT and STATUS of the returned task file are made up: the count is 1, the
// status 41h when the drive's error register is set and 40h otherwise.
class MacSPT : public IAtaXfer {
 public:
  explicit MacSPT(const char* devicePath) : path_(devicePath ? devicePath : "") {}

  void Release() override { delete this; }
  int Open() override;
  int Close() override;
  IAtaXfer* Clone() override { return new MacSPT(path_.c_str()); }
  std::string GetDevPath() override { return path_; }
  IDriveTurn* TakeTurn() override { return TakeTurnAt(path_); }

  // 1 or 3; `DMA_DataIn` answers 7 when the drive cannot be opened.
  int Non_Data(AtaOutput_D2H& out, const AtaInput_H2D& in, unsigned timeout) override;
  int PIO_DataOut(AtaOutput_D2H& out, const AtaInput_H2D& in, const unsigned char* data,
                  unsigned long length, unsigned timeout) override;
  int PIO_DataIn(AtaOutput_D2H& out, const AtaInput_H2D& in, unsigned char* data,
                 unsigned long length, unsigned timeout) override;
  int DMA_DataOut(AtaOutput_D2H& out, const AtaInput_H2D& in, const unsigned char* data,
                  unsigned long length, unsigned timeout) override;
  int DMA_DataIn(AtaOutput_D2H& out, const AtaInput_H2D& in, unsigned char* data,
                 unsigned long length, unsigned timeout) override;

 private:
  struct Data {
    unsigned char* buffer = nullptr;
    unsigned long length = 0;
    bool out = false;
    bool dma = false;
  };

  int Run(const char* function, AtaOutput_D2H& out, const AtaInput_H2D& in, const Data& data,
          unsigned timeout, int notOpened = SILC_NOT_SENT);
  AtaOutput_D2H _SendCommand(const AtaInput_H2D& in, const Data& data, unsigned timeout);
  AtaOutput_D2H SendThroughBridge(const AtaInput_H2D& in, const Data& data, unsigned timeout);
  AtaOutput_D2H SendToInternalDrive(uint64_t service, const AtaInput_H2D& in, const Data& data,
                                    unsigned timeout);
  static std::vector<uint8_t> AtaTf2SatCdb(const AtaInput_H2D& in, const Data& data);
  static AtaOutput_D2H _SatDescriptorSense2AtaTf(const ByteView& descriptor);

  std::string path_;
  bool open_ = false;
  uint64_t entryId_ = 0;  // 0: not open, or an internal drive
};
