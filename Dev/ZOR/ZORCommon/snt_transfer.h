// The transfer to NVMe drives that are reached by SCSI commands, which a bridge or a driver
// translates, and by the operations of the system's own NVMe driver. Rules for all: transfer.h.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/ZOR/ZORCommon/drive_turn.h"

// A command block of the caller's. More than 16 bytes are refused.
struct SNTInput_H2D {
  const unsigned char* cdb = nullptr;
  uint32_t cdbLength = 0;
};

// Room for sense data, the caller's; written only when the device returned some.
struct SNTOutput_D2H {
  unsigned char* sense = nullptr;
  uint8_t senseLength = 0;
};

class ISNTXfer {
 public:
  // What the firmware slots of a drive hold.
#pragma pack(push, 1)
  struct FWSlotData {
    static constexpr unsigned kSlots = 9;

    uint8_t activeSlot = 0;
    uint8_t count = 0;               // entries of `revisions` that are valid
    char revisions[kSlots][8] = {};  // not terminated
  };
#pragma pack(pop)
  static_assert(sizeof(FWSlotData) == 74);

  enum eQueryType : int32_t {
    IDENTIFY_NAMESPACE = 0,
    IDENTIFY_CONTROLLER = 1,
    SMART_HEALTH_LOG = 2,
    HOST_MEMORY_BUFFER = 3,
  };

  virtual ~ISNTXfer() = default;
  virtual ISNTXfer* Clone() = 0;
  virtual void Release() = 0;
  virtual std::string GetCtrlPath() = 0;

  // 1: sent, status GOOD. 13: sent, another status, and the sense data says why. 3: not sent.
  virtual int NoData(SNTOutput_D2H& out, const SNTInput_H2D& in, unsigned timeout) = 0;
  virtual int DataOut(SNTOutput_D2H& out, const SNTInput_H2D& in, unsigned char* data,
                      unsigned long length, unsigned timeout) = 0;
  virtual int DataIn(SNTOutput_D2H& out, const SNTInput_H2D& in, unsigned char* data,
                     unsigned long length, unsigned timeout) = 0;

  // Firmware through the system's own NVMe driver. Lengths and offsets are bytes.
  virtual int InboxGetFWInfo(FWSlotData* slots, unsigned length, unsigned timeout) = 0;
  virtual int InboxDownloadFW(unsigned long length, unsigned long offset,
                              const unsigned char* image, unsigned long imageLength,
                              unsigned timeout) = 0;
  virtual int InboxActivateFW(unsigned slot, unsigned timeout) = 0;

  virtual int ExtractTelemHostInitDump(std::vector<unsigned char>& dump) = 0;

  // `extra` is the namespace for IDENTIFY_NAMESPACE, else 0.
  virtual int ExecuteStorageQueryProperty(eQueryType type, unsigned char* data,
                                          unsigned long length, unsigned extra) = 0;

  virtual IDriveTurn* TakeTurn() = 0;  // keeps others away (drive_turn.h)

  // Always 0: no transfer of this kind sets it, though commands put it into their exceptions.
  int32_t lastError = 0;
};
