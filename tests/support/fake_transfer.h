// A drive that answers from a script, for tests of code that sends commands.
//
//   FakeDrive drive;
//   drive.Answer({.data = page});
//   EXPECT_EQ(Temperature(drive.Scsi()), 35);
//   EXPECT_EQ(drive.commands[0].block[0], 0x4D);
//
// All transfers to one drive, clones included, share its script and its record. A command for which
// the script has no answer fails the test. So does a transfer that outlives the drive.

#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <deque>
#include <functional>
#include <string>
#include <vector>

#include "Dev/ZOR/ZORCommon/transfer.h"
#include "tests/support/pages.h"

// What the drive does with one command. The defaults are a success without data.
struct FakeAnswer {
  // What the transfer's method returns. Anything but SILC_OK keeps `data`, `registers` and
  // `completion` from the sender; `sense` arrives all the same.
  int result = SILC_OK;
  Bytes data = {};   // received by the sender, as far as it has room
  Bytes sense = {};  // SCSI
  AtaOutput_D2H registers{.status = AtaOutput_D2H::DRDY};  // ATA
  INVMeXfer::NVMeCQE completion{};                         // NVMe
  // Handed on even when `result` is a failure. Raw disk transfers and the telemetry dump leave it
  // out.
  int lastError = 0;
};

// Holds copies of the bytes, so a test can look at them after the sender's buffers are gone.
struct FakeCommand {
  std::string operation;  // "DataIn", "PIO_DataOut", ...
  Bytes block;            // task file, command block or submission entry
  Bytes data;             // sent to the drive
  // For a read this is the room that the sender offered, while `data` stays empty.
  size_t length;          // of the data phase, in either direction
  // 0 for raw disk transfers and the telemetry dump, which are given none.
  unsigned timeout;
};

// The state behind the transfers: each holds a reference to this object, so it can't be copied or
// moved, and has to outlive them.
class FakeDrive {
 public:
  // Has to be spelled out, since declaring the copy constructor, even as deleted, takes away the
  // implicit one.
  FakeDrive() = default;
  FakeDrive(const FakeDrive&) = delete;
  ~FakeDrive() { EXPECT_EQ(live, 0) << "transfers that nobody released"; }

  void Answer(FakeAnswer answer) { script.push_back(std::move(answer)); }

  // Each belongs to the receiver.
  IAtaXfer* Ata();
  IScsiXfer* Scsi();
  ISNTXfer* Snt();
  INVMeXfer* Nvme();
  IGenericXfer* RawDisk();

  // Answers whatever the script doesn't.
  std::function<FakeAnswer(const FakeCommand&)> respond;

  // Used up from the front, one answer for each command, whichever transfer sends it: if a
  // transfer and its clone send in turn, they get the first and the second answer.
  std::deque<FakeAnswer> script;
  std::vector<FakeCommand> commands;
  std::string path = "entry_id:4294968001,disk_num:4";
  // With anything but SILC_OK, opening returns it and `open` stays as it was.
  int openResult = SILC_OK;
  int live = 0;  // transfers not yet released
  int open = 0;  // transfers opened and not yet closed

  // The command is recorded first, so it is in `commands` even when nothing answers it, and
  // `respond` finds it there as the last. The script goes before `respond`: with two scripted
  // answers, the third command is the first to reach it. With neither, the test fails but the
  // sender goes on, with SILC_NOT_SENT.
  FakeAnswer Take(FakeCommand command) {
    commands.push_back(command);
    if (!script.empty()) {
      FakeAnswer answer = script.front();
      script.pop_front();
      return answer;
    }
    if (respond) return respond(command);
    ADD_FAILURE() << "no answer for command " << commands.size() << ", " << command.operation;
    return {.result = SILC_NOT_SENT};
  }
};

// What the five kinds of transfer have in common.
template <class Interface, class Self>
class FakeTransfer : public Interface {
 public:
  explicit FakeTransfer(FakeDrive& drive) : drive_(drive) { ++drive_.live; }
  // Released while still open, a transfer counts as closed too. One that was never opened changes
  // only `live`.
  ~FakeTransfer() override {
    Shut();
    --drive_.live;
  }
  void Release() override { delete this; }
  // `Self` is the derived class, which lets this base make another transfer of the same kind. The
  // clone starts closed, even if this one is open, and shares only the drive.
  Interface* Clone() override { return new Self(drive_); }
  // Gives a new object at each call, which deletes itself on `Release`. It locks nothing, so turns
  // may overlap.
  IDriveTurn* TakeTurn() { return new Turn; }  // nobody else uses it

 protected:
  int OpenDrive() {
    // Counts and notes the opening in one step: the raised count is above 0, which makes `open_`
    // true. Opening the same transfer again leaves the count alone, so one `Close` is enough to
    // undo both.
    if (drive_.openResult == SILC_OK && !open_) open_ = ++drive_.open > 0;
    return drive_.openResult;
  }
  // Can be called repeatedly: only a transfer that is open lowers the count.
  int Shut() {
    if (open_) --drive_.open;
    open_ = false;
    return SILC_OK;
  }

  // Every command passes through here. Null pointers become empty bytes, but `length` is kept: a
  // read of 512 bytes is recorded with length 512 and no data.
  FakeAnswer Send(const char* operation, const void* block, size_t blockLength, const void* sent,
                  size_t length, unsigned timeout) {
    const auto bytes = [](const void* data, size_t size) {
      const auto* first = static_cast<const unsigned char*>(data);
      return data ? Bytes(first, first + size) : Bytes();
    };
    return drive_.Take(
        {operation, bytes(block, blockLength), bytes(sent, length), length, timeout});
  }
  // Copies the smaller of both sizes. An answer of 4 bytes for a room of 512 leaves the other 508
  // as the sender had them, and what exceeds the room is dropped silently.
  static void Receive(const Bytes& from, void* to, size_t room) {
    if (to && !from.empty()) std::memcpy(to, from.data(), std::min(from.size(), room));
  }

  FakeDrive& drive_;

 private:
  struct Turn : IDriveTurn {
    void Release() override { delete this; }
  };

  // Of this transfer alone; the drive's `open` is the sum over its transfers.
  bool open_ = false;
};

// The public commands differ in their recorded name and in which of the two data pointers is null,
// which sets the direction. `Run` does the rest, as in the other kinds.
class FakeAtaXfer : public FakeTransfer<IAtaXfer, FakeAtaXfer> {
 public:
  using FakeTransfer::FakeTransfer;
  int Open() override { return OpenDrive(); }
  int Close() override { return Shut(); }
  std::string GetDevPath() override { return drive_.path; }

  int Non_Data(AtaOutput_D2H& out, const AtaInput_H2D& in, unsigned timeout) override {
    return Run("Non_Data", out, in, nullptr, nullptr, 0, timeout);
  }
  int PIO_DataOut(AtaOutput_D2H& out, const AtaInput_H2D& in, const unsigned char* data,
                  unsigned long length, unsigned timeout) override {
    return Run("PIO_DataOut", out, in, data, nullptr, length, timeout);
  }
  int PIO_DataIn(AtaOutput_D2H& out, const AtaInput_H2D& in, unsigned char* data,
                 unsigned long length, unsigned timeout) override {
    return Run("PIO_DataIn", out, in, nullptr, data, length, timeout);
  }
  int DMA_DataOut(AtaOutput_D2H& out, const AtaInput_H2D& in, const unsigned char* data,
                  unsigned long length, unsigned timeout) override {
    return Run("DMA_DataOut", out, in, data, nullptr, length, timeout);
  }
  int DMA_DataIn(AtaOutput_D2H& out, const AtaInput_H2D& in, unsigned char* data,
                 unsigned long length, unsigned timeout) override {
    return Run("DMA_DataIn", out, in, nullptr, data, length, timeout);
  }

 private:
  int Run(const char* operation, AtaOutput_D2H& out, const AtaInput_H2D& in, const void* sent,
          void* received, size_t length, unsigned timeout) {
    const FakeAnswer answer = Send(operation, &in, sizeof in, sent, length, timeout);
    // Before the return for failures, so that it is up to date after these as well.
    lastError = answer.lastError;
    if (answer.result != SILC_OK) return answer.result;
    // Reached only on success; after a failure `out` keeps what the caller had in it.
    out = answer.registers;
    Receive(answer.data, received, length);
    return SILC_OK;
  }
};

class FakeScsiXfer : public FakeTransfer<IScsiXfer, FakeScsiXfer> {
 public:
  using FakeTransfer::FakeTransfer;
  int Open() override { return OpenDrive(); }
  int Close() override { return Shut(); }
  std::string GetDevPath() override { return drive_.path; }
  // Points into this transfer: the next command overwrites it, and `Release` ends it.
  const void* GetSenseData() override { return sense_; }

  int NonData(unsigned char* cdb, unsigned long cdbLength, unsigned timeout) override {
    return Run("NonData", cdb, cdbLength, nullptr, nullptr, 0, timeout);
  }
  int DataIn(unsigned char* cdb, unsigned long cdbLength, Bytes& data, unsigned timeout) override {
    // The vector's size is the room, so the sender has to size it beforehand. A shorter answer
    // doesn't shrink it.
    return Run("DataIn", cdb, cdbLength, nullptr, data.data(), data.size(), timeout);
  }
  int DataOut(unsigned char* cdb, unsigned long cdbLength, const Bytes& data,
              unsigned timeout) override {
    return Run("DataOut", cdb, cdbLength, data.data(), nullptr, data.size(), timeout);
  }

 private:
  int Run(const char* operation, const void* cdb, size_t cdbLength, const void* sent,
          void* received, size_t length, unsigned timeout) {
    const FakeAnswer answer = Send(operation, cdb, cdbLength, sent, length, timeout);
    lastError = answer.lastError;
    // Cleared for each command, or the sense data of an earlier one would seem to belong to this
    // one.
    std::memset(sense_, 0, sizeof sense_);
    Receive(answer.sense, sense_, sizeof sense_);
    if (answer.result == SILC_OK) Receive(answer.data, received, length);
    return answer.result;
  }

  unsigned char sense_[kSenseLength] = {};
};

class FakeSntXfer : public FakeTransfer<ISNTXfer, FakeSntXfer> {
 public:
  using FakeTransfer::FakeTransfer;
  std::string GetCtrlPath() override { return drive_.path; }

  int NoData(SNTOutput_D2H& out, const SNTInput_H2D& in, unsigned timeout) override {
    return Run("NoData", out, in, nullptr, nullptr, 0, timeout);
  }
  int DataOut(SNTOutput_D2H& out, const SNTInput_H2D& in, unsigned char* data, unsigned long length,
              unsigned timeout) override {
    return Run("DataOut", out, in, data, nullptr, length, timeout);
  }
  int DataIn(SNTOutput_D2H& out, const SNTInput_H2D& in, unsigned char* data, unsigned long length,
             unsigned timeout) override {
    return Run("DataIn", out, in, nullptr, data, length, timeout);
  }

  // The operations of the system's driver record their numbers as the block: offset, slot or type.
  int InboxGetFWInfo(FWSlotData* slots, unsigned length, unsigned timeout) override {
    return Inbox("InboxGetFWInfo", 0, nullptr, slots, length, timeout);
  }
  // The unnamed first number isn't recorded; a test sees the offset, the image and its length.
  int InboxDownloadFW(unsigned long, unsigned long offset, const unsigned char* image,
                      unsigned long length, unsigned timeout) override {
    return Inbox("InboxDownloadFW", offset, image, nullptr, length, timeout);
  }
  int InboxActivateFW(unsigned slot, unsigned timeout) override {
    return Inbox("InboxActivateFW", slot, nullptr, nullptr, 0, timeout);
  }
  int ExtractTelemHostInitDump(Bytes& dump) override {
    const FakeAnswer answer = Send("ExtractTelemHostInitDump", nullptr, 0, nullptr, 0, 0);
    // Replaces the whole vector, so here the answer sets the size, unlike in the reads into a
    // given room.
    if (answer.result == SILC_OK) dump = answer.data;
    return answer.result;
  }
  int ExecuteStorageQueryProperty(eQueryType type, unsigned char* data, unsigned long length,
                                  unsigned extra) override {
    // `extra` is recorded in the place of the timeout.
    return Inbox("ExecuteStorageQueryProperty", type, nullptr, data, length, extra);
  }

 private:
  int Run(const char* operation, SNTOutput_D2H& out, const SNTInput_H2D& in, const void* sent,
          void* received, size_t length, unsigned timeout) {
    // Records the command block alone, not the whole input structure around it.
    const FakeAnswer answer = Send(operation, in.cdb, in.cdbLength, sent, length, timeout);
    lastError = answer.lastError;
    // Without sense data in the answer the caller's buffer stays as it was; it isn't cleared as in
    // the SCSI transfer.
    Receive(answer.sense, out.sense, out.senseLength);
    if (answer.result == SILC_OK) Receive(answer.data, received, length);
    return answer.result;
  }
  // The number is recorded as eight bytes in the machine's order: on a little-endian one, slot 2
  // gives a block that starts with 2, followed by seven zeros.
  int Inbox(const char* operation, uint64_t number, const void* sent, void* received, size_t length,
            unsigned timeout) {
    const FakeAnswer answer = Send(operation, &number, sizeof number, sent, length, timeout);
    lastError = answer.lastError;
    if (answer.result == SILC_OK) Receive(answer.data, received, length);
    return answer.result;
  }
};

class FakeNvmeXfer : public FakeTransfer<INVMeXfer, FakeNvmeXfer> {
 public:
  using FakeTransfer::FakeTransfer;
  bool IsThirdPartyVUCSupport() override { return false; }

  int SendAdminCmd_NonData(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned timeout) override {
    return Run("SendAdminCmd_NonData", cqe, sqe, nullptr, nullptr, 0, timeout);
  }
  int SendAdminCmd_DataOut(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned char* data, unsigned length,
                           unsigned timeout) override {
    return Run("SendAdminCmd_DataOut", cqe, sqe, data, nullptr, length, timeout);
  }
  int SendAdminCmd_DataIn(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned char* data, unsigned length,
                          unsigned timeout) override {
    return Run("SendAdminCmd_DataIn", cqe, sqe, nullptr, data, length, timeout);
  }
  // Opcodes mean different things in the two command sets: 0x02 is Get Log Page as an admin
  // command, but Read here. The recorded name tells them apart.
  int SendNVMCmd_NonData(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned timeout) override {
    return Run("SendNVMCmd_NonData", cqe, sqe, nullptr, nullptr, 0, timeout);
  }
  int SendNVMCmd_DataOut(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned char* data, unsigned length,
                         unsigned timeout) override {
    return Run("SendNVMCmd_DataOut", cqe, sqe, data, nullptr, length, timeout);
  }
  int SendNVMCmd_DataIn(NVMeCQE* cqe, const NVMeSQE* sqe, unsigned char* data, unsigned length,
                        unsigned timeout) override {
    return Run("SendNVMCmd_DataIn", cqe, sqe, nullptr, data, length, timeout);
  }

 private:
  // The completion is written only when `result` is SILC_OK, so an error status scripted in it
  // reaches the sender only with that result.
  int Run(const char* operation, NVMeCQE* cqe, const NVMeSQE* sqe, const void* sent, void* received,
          size_t length, unsigned timeout) {
    const FakeAnswer answer = Send(operation, sqe, sizeof *sqe, sent, length, timeout);
    lastError = answer.lastError;
    if (answer.result != SILC_OK) return answer.result;
    *cqe = answer.completion;
    Receive(answer.data, received, length);
    return SILC_OK;
  }
};

// Reads and writes record their byte offset as the block.
class FakeRawDiskXfer : public FakeTransfer<IGenericXfer, FakeRawDiskXfer> {
 public:
  using FakeTransfer::FakeTransfer;
  // The flag is neither recorded nor checked.
  int Open(bool) override { return OpenDrive(); }
  int Close() override { return Shut(); }
  std::string GetDevPath() override { return drive_.path; }

  // The seek position is dropped: the record has only the number, as eight bytes, whatever it
  // counts from.
  int DataRead(long long offset, eSeekPosition, void* data, unsigned length) override {
    return Run("DataRead", &offset, sizeof offset, nullptr, data, length);
  }
  int DataWrite(long long offset, eSeekPosition, void* data, unsigned length) override {
    return Run("DataWrite", &offset, sizeof offset, data, nullptr, length);
  }
  // The answer's data: two little-endian 64-bit numbers.
  int GetDiskSize(unsigned long long& sectors, unsigned long long& sectorSize) override {
    // Zeros remain where the answer fails or is short: eight bytes of data set the sectors and
    // leave a sector size of 0. For 1000 sectors of 512 bytes the data is E8 03 and six zeros,
    // then 00 02 and six zeros.
    unsigned long long numbers[2] = {};
    const int result = Run("GetDiskSize", nullptr, 0, nullptr, numbers, sizeof numbers);
    sectors = numbers[0];
    sectorSize = numbers[1];
    return result;
  }
  int EnterHealthModeAndCheckSign(char* buffer) override {
    // No length is passed in, so the caller's buffer must have room for 512 bytes.
    return Run("EnterHealthModeAndCheckSign", nullptr, 0, nullptr, buffer, 512);
  }
  int EnterHealthMode(char* buffer) override {
    return Run("EnterHealthMode", nullptr, 0, nullptr, buffer, 512);
  }
  int ExitHealthMode(char* buffer) override {
    return Run("ExitHealthMode", nullptr, 0, nullptr, buffer, 512);
  }
  int ExecuteFirstCmd(unsigned char* command, char* buffer) override {
    // Reads 32 bytes from `command`, however few of them the caller has set.
    return Run("ExecuteFirstCmd", command, 32, nullptr, buffer, 512);
  }

 private:
  int Run(const char* operation, const void* block, size_t blockLength, const void* sent,
          void* received, size_t length) {
    const FakeAnswer answer = Send(operation, block, blockLength, sent, length, 0);
    if (answer.result == SILC_OK) Receive(answer.data, received, length);
    return answer.result;
  }
};

// These follow the classes, since `new` needs them complete, while their bodies in turn need
// `FakeDrive` complete.
inline IAtaXfer* FakeDrive::Ata() { return new FakeAtaXfer(*this); }
inline IScsiXfer* FakeDrive::Scsi() { return new FakeScsiXfer(*this); }
inline ISNTXfer* FakeDrive::Snt() { return new FakeSntXfer(*this); }
inline INVMeXfer* FakeDrive::Nvme() { return new FakeNvmeXfer(*this); }
inline IGenericXfer* FakeDrive::RawDisk() { return new FakeRawDiskXfer(*this); }
