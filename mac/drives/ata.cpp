#include "mac/drives/ata.h"

#include <algorithm>
#include <iterator>
#include <numeric>

#include "mac/drives/firmware.h"
#include "mac/drives/medium.h"
#include "mac/drives/proof.h"
#include "mac/drives/self_test.h"
#include "mac/drives/trace.h"

namespace mac::drives {
namespace {

void PutWord(Bytes& data, std::size_t word, std::uint64_t value) {
  PutLittle(&data[2 * word], 2, value);
}

// ATA texts have the first character of each pair in the word's high byte.
void PutWords(Bytes& data, std::size_t first, std::size_t last, const std::string& text) {
  std::uint8_t* at = &data[2 * first];
  const std::size_t width = 2 * (last - first + 1);
  PutText(at, width, text);
  for (std::size_t i = 0; i < width; i += 2) std::swap(at[i], at[i + 1]);
}

// Makes all 512 bytes sum to 0. Last of all, since what they say may move by itself.
void PutChecksum(Bytes& data) {
  data[511] = 0;
  data[511] = static_cast<std::uint8_t>(-std::accumulate(data.begin(), data.end(), 0));
}

Bytes Identity(const Drive& drive) {
  Bytes data(512);
  const std::uint64_t sectors = drive.Sectors();
  const bool lba48 = drive.Is("lba48"), longSectors = drive.SectorSize() > 512;
  PutWords(data, 10, 19, drive.Option("serial"));
  PutWords(data, 23, 26, drive.Option("firmware"));
  PutWords(data, 27, 46, drive.Option("model"));
  PutLittle(&data[2 * 60], 4, std::min<std::uint64_t>(sectors, 0x0FFFFFFF));
  if (lba48) PutLittle(&data[2 * 100], 8, sectors);
  if (longSectors) PutLittle(&data[2 * 117], 4, drive.SectorSize() / 2);
  const std::uint64_t name = WorldWideName(drive.Name());
  for (int i = 0; i < 4; ++i) PutWord(data, 108 + i, name >> (48 - 16 * i));

  const struct {
    std::size_t word;
    std::uint64_t value;
  } words[] = {
      {47, 0x8010},
      {76, 0x000E},
      {77, 0x0006},
      {80, 0x01F0},
      {82, 0x0001},
      {83, lba48 ? 0x4400u : 0x4000u},
      {84, 0x4123},
      {106, longSectors ? 0x5000u : 0x4000u},
      {128, drive.Kin().Locked(drive) ? 0x0004u : 0u},
      {169, drive.Is("trim")},
      {217, static_cast<std::uint64_t>(drive.Number("rotation"))},
      {255, 0x00A5},
  };
  for (const auto& entry : words) PutWord(data, entry.word, entry.value);
  PutChecksum(data);
  return data;
}

struct Attribute {
  std::uint8_t id;
  std::int64_t current;
  std::uint8_t threshold;
  std::uint64_t raw;
};

std::vector<Attribute> Attributes(const Drive& drive) {
  const std::int64_t temperature = drive.Number("temperature");
  std::vector<Attribute> attributes = {
      {5, 100, 10, 0},
      {9, 99, 0, HoursOn(drive)},
      {12, 99, 0, static_cast<std::uint64_t>(drive.Number("cycles"))},
      {179, 100, 10, 0},
      {187, 100, 0, 0},
      {190, 100 - temperature, 0, static_cast<std::uint64_t>(temperature)},
      {195, 200, 0, 0},
      {241, 99, 0, Written(drive)},
  };
  for (Attribute& attribute : attributes) {
    const std::string option = "smart." + std::to_string(attribute.id);
    attribute.current = machine::Number(drive.Given(), option, attribute.current);
    attribute.raw = machine::Number(drive.Given(), option + ".raw", attribute.raw);
  }
  return attributes;
}

Bytes SmartData(const Drive& drive) {
  Bytes data(512);
  std::uint8_t* at = &data[2];
  for (const Attribute& attribute : Attributes(drive)) {
    at[0] = attribute.id;
    at[3] = at[4] = static_cast<std::uint8_t>(attribute.current);
    PutLittle(at + 5, 6, attribute.raw);
    at += 12;
  }
  data[362] = drive["collection"].asBool() ? 0x80 : 0x00;
  data[363] = SelfTestStatus(drive);
  data[372] = 2;
  data[373] = data[375] = 10;
  PutChecksum(data);
  if (Fault(drive, "drive.smart")) ++data[511];
  return data;
}

Bytes Thresholds(const Drive& drive) {
  Bytes data(512);
  std::uint8_t* at = &data[2];
  for (const Attribute& attribute : Attributes(drive)) {
    at[0] = attribute.id;
    at[1] = attribute.threshold;
    at += 12;
  }
  PutChecksum(data);
  return data;
}

void ReadLog(Drive& drive, const AtaCommand& command, const Transfer& transfer) {
  switch (LowLba(command)) {
    case 0x06: {
      Bytes log = SelfTestLog(drive);
      PutChecksum(log);
      return transfer.Give(log);
    }
    case 0xA1:
      return transfer.Give(TakeAnswer(drive));
  }
  throw Refused();
}

void StartOrAbortTest(Drive& drive, std::uint8_t what) {
  switch (what) {
    case 0x01:
    case 0x02:
      return StartSelfTest(drive, what == 0x02);
    case 0x7F:
      return AbortSelfTest(drive);
  }
  throw Refused();
}

void Smart(Drive& drive, const AtaCommand& command, const Transfer& transfer) {
  if ((command.lba >> 8 & 0xFFFF) != 0xC24F) throw Refused();
  switch (command.features & 0xFF) {
    case 0xD0:
      return transfer.Give(SmartData(drive));
    case 0xD1:
      return transfer.Give(Thresholds(drive));
    case 0xD4:
      return StartOrAbortTest(drive, LowLba(command));
    case kReadLog:
      return ReadLog(drive, command, transfer);
    case kWriteLog:
      if (LowLba(command) != 0xA1) throw Refused();
      return TakeChallenge(drive, transfer.Take(512));
    case 0xDB: {
      const std::uint8_t mode = static_cast<std::uint8_t>(command.count);
      if (mode != 0x00 && mode != 0xF8) throw Refused();
      return drive.Change([&] { drive.Set("collection", mode != 0); });
    }
  }
  throw Refused();
}

// Of reads and writes: the others have 28 bits, the last four in the device register.
bool HasLongAddress(const AtaCommand& command) {
  return command.command == 0x25 || command.command == 0x35;
}

// Reads and writes count in the drive's own sectors.
void MoveSectors(Drive& drive, const AtaCommand& command, const Transfer& transfer) {
  const bool ext = HasLongAddress(command);
  const bool write = command.command == 0x35 || command.command == 0xCA;
  if ((ext && !drive.Is("lba48")) || drive.Kin().Locked(drive)) throw Refused();

  const std::uint64_t first = ext ? command.lba & 0xFFFFFFFFFFFF
                                  : (command.lba & 0xFFFFFF) | (command.device & 0x0Fu) << 24;
  std::uint64_t count = ext ? command.count : command.count & 0xFF;
  if (count == 0) count = ext ? 65536 : 256;
  if (first + count > drive.Sectors()) throw AtaError{kAtaOutside};

  const std::uint64_t moved =
      write ? WriteSectors(drive, first, count, transfer.Take(count * drive.SectorSize()))
            : GiveSectors(drive, first, count, transfer);
  if (moved < count) throw AtaError{kAtaUnreadable, first + moved};
}

Bytes ReadBuffer(const Drive& drive) {
  Bytes data(512);
  PutBig(&data[8], 4, drive.Digits("rbuf"));
  return data;
}

// Blocks of 512 bytes. The revision is taken into use with the last one.
void DownloadFirmware(Drive& drive, const AtaCommand& command, const Transfer& transfer) {
  if ((command.features & 0xFF) != 0x03) throw Refused();
  const std::uint64_t blocks = (command.count & 0xFF) | (command.lba & 0xFF) << 8;
  const std::uint64_t offset = command.lba >> 8 & 0xFFFF;
  ReceiveFirmware(drive, offset * 512, transfer.Take(blocks * 512), blocks * 512);
  if (FirmwareComplete(drive)) UseFirmware(drive, ReceivedRevision(drive));
}

void Carry(Drive& drive, const AtaCommand& command, const Transfer& transfer, OwnCommands own) {
  if (own && own(drive, command, transfer)) return;
  switch (command.command) {
    case 0xEC:
      return transfer.Give(Identity(drive));
    case 0x25:
    case 0xC8:
    case 0x35:
    case 0xCA:
      return MoveSectors(drive, command, transfer);
    case 0xB0:
      return Smart(drive, command, transfer);
    case 0xE4:
      return transfer.Give(ReadBuffer(drive));
    case 0xE0:
      return;
    case 0x92:
      return DownloadFirmware(drive, command, transfer);
  }
  throw Refused();
}

void Fail(AtaCommand& command, const AtaError& error) {
  command.status = 0x51;
  command.error = error.error;
  if (!error.sector) return;
  command.lba = *error.sector;
  if (HasLongAddress(command)) return;
  command.device = static_cast<std::uint8_t>((command.device & 0xF0) | command.lba >> 24);
  command.lba &= 0xFFFFFF;
}

void Answer(Drive& drive, AtaCommand& command, const Transfer& transfer, OwnCommands own) {
  command.status = 0x50;
  command.error = 0;
  try {
    Carry(drive, command, transfer, own);
  } catch (const Refused&) {
    Fail(command, {kAtaAborted});
  } catch (const AtaError& error) {
    Fail(command, error);
  }
}

}  // namespace

void RunAta(Drive& drive, AtaCommand& command, const Transfer& transfer, OwnCommands own) {
  const auto fault =
      Fault(drive, "drive.ata",
            {command.command, static_cast<std::uint8_t>(command.features), LowLba(command)});
  const bool data = fault && machine::Number(*fault, "data");
  if (!fault || data || machine::Number(*fault, "done")) Answer(drive, command, transfer, own);
  if (fault)
    Fail(command, {static_cast<std::uint8_t>(machine::Number(*fault, "error", kAtaAborted))});
  if (command.error == kAtaAborted && !data) transfer.Give(Bytes(transfer.Length()));
}

}  // namespace mac::drives
