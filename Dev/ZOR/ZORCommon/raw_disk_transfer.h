// The transfer to memory cards and flash drives, which know nothing but reads of their sectors.
// Rules for all transfers: transfer.h.

#pragma once

#include <cstdint>
#include <string>

class IGenericXfer {
 public:
  // Offsets count from the start of the disk, whatever is passed.
  enum eSeekPosition : int32_t { FROM_START = 1 };

  virtual ~IGenericXfer() = default;
  virtual void Release() = 0;
  virtual int Open(bool) = 0;  // may ask the user for access
  virtual int Close() = 0;
  virtual int DataRead(long long offset, eSeekPosition origin, void* data, unsigned length) = 0;
  virtual int DataWrite(long long offset, eSeekPosition origin, void* data, unsigned length) = 0;
  virtual IGenericXfer* Clone() = 0;
  virtual int GetDiskSize(unsigned long long& sectors, unsigned long long& sectorSize) = 0;

  // The card's own protocol, in which series of reads are commands. `buffer` has 512 bytes and
  // receives each sector read. A card in health mode hides the user's data: always leave it.
  // In the mode the sector at `kControllerOffset` tells the card's controller.
  static constexpr long long kControllerOffset = 0xA89DC000;
  virtual int EnterHealthModeAndCheckSign(char* buffer) = 0;
  virtual int EnterHealthMode(char* buffer) = 0;
  virtual int ExitHealthMode(char* buffer) = 0;
  virtual int ExecuteFirstCmd(unsigned char* command, char* buffer) = 0;  // `command`: 32 bytes

  virtual std::string GetDevPath() = 0;
};
