// What updates write into a drive: the firmware of its controller and of its bridge, and the secure
// area, which it shows while it is locked.

#include <algorithm>
#include <fstream>
#include <random>

#include "Dev/BL/PORTLOGIC/rira_manager.h"
#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/texts.h"
#include "mac/clock.h"

namespace {

using Bytes = std::vector<unsigned char>;

// Hands `length` bytes on in chunks of `size`. Each is a new one, since the drive's object may
// lengthen it. 1, or 2 after the first failure.
int InChunks(const char* operation, const std::string& failure, unsigned long length,
             unsigned long size,
             const std::function<int(unsigned long offset, Bytes& chunk)>& write) {
  for (unsigned long offset = 0; offset < length; offset += size) {
    const auto next = [&] {
      Bytes chunk(size);
      return write(offset, chunk);
    };
    if (!Done(operation, failure + std::to_string(offset), next)) return 2;
  }
  return 1;
}

// The file of a secure area: a disk image of whole MiB, its version, and information on it.
class AreaFile {
 public:
  // False for what can't be read, is a folder, or has no version.
  bool Open(const std::string& path) {
    constexpr unsigned long kMiB = 1ul << 20;
    file_.open(path, std::ios::binary | std::ios::ate);
    const auto size = static_cast<std::streamoff>(file_.tellg());
    if (size < 0) return false;
    const unsigned long trailer = static_cast<unsigned long>(size) % kMiB;
    if (trailer < version.size()) return false;
    length = static_cast<unsigned long>(size) - trailer;
    information.resize(trailer - version.size());
    file_.seekg(static_cast<std::streamoff>(length));
    return Read(version) && Read(information) && file_.seekg(0);
  }

  bool Read(Bytes& bytes) {
    const auto size = static_cast<std::streamsize>(bytes.size());
    return static_cast<bool>(file_.read(reinterpret_cast<char*>(bytes.data()), size));
  }

  unsigned long length = 0;  // of the image
  Bytes version = Bytes(8), information;

 private:
  std::ifstream file_;
};

// Two drives with the same image in one computer are told apart by the signature in its boot
// record.
void DrawSignature(Bytes& bootRecord) {
  constexpr size_t kSignature = 440;
  std::mt19937 generator(std::random_device{}());
  const int signature = std::uniform_int_distribution<int>(0, 0x7FFFFFFF)(generator);
  PutLittle(bootRecord, kSignature, static_cast<uint64_t>(signature), 4);
}

int WriteArea(const char* operation, Drive& drive, AreaFile& file) {
  const unsigned long size = drive->GetChunkSize();
  if (size < 512) return 2;  // no room for the boot record
  return InChunks(operation, "Failed to write image, offset: ", file.length, size,
                  [&](unsigned long offset, Bytes& chunk) {
                    if (!file.Read(chunk)) return 2;
                    if (offset == 0) DrawSignature(chunk);
                    return drive->ShadowAreaWrite(offset, chunk);
                  });
}

// The number in a version record, as drives tell it.
unsigned NumberIn(const Bytes& version) {
  return version.front() == 'V' && version.back() == 'V' ? ByteView(version).Big32(1) : 0;
}

// Some drives don't say that they have refused a part. One lost answer says nothing.
bool HasArea(Drive& drive, const AreaFile& file) {
  for (int looks = 3; looks > 0; --looks) {
    if (drive->CheckStatus() == 1 && drive->IsShadowImageValid() &&
        drive->GetSAreaVersion() == NumberIn(file.version)) {
      return true;
    }
    mac::Sleep(std::chrono::milliseconds(500));
  }
  return false;
}

constexpr Modes kWithoutPassword = kNotSetUp | kSecurityOff;

}  // namespace

int RIRAMgr::Update_SArea(unsigned char disk, const std::wstring& path) {
  const char* name = __func__;
  AreaFile file;
  const auto finish = [&](Drive& drive) {
    return drive->ShadowAreaFinish(file.version, file.information) == 1 && HasArea(drive, file);
  };
  return RunAlone(
      {name, kWithoutPassword}, disk,
      {{eResult_InvalidPath, "Invalid path",
        [&](Drive&) { return file.Open(tp_strutils::WideToUTF8(path)); }},
       {eResult_ImageBeginFailed, "Failed to begin the write SArea",
        [&](Drive& drive) { return drive->ShadowAreaBegin(file.length, true); }},
       {eResult_ImageWriteFailed, "", [&](Drive& drive) { return WriteArea(name, drive, file); }},
       {eResult_ImageEndFailed, "Failed to end",
        [](Drive& drive) { return drive->ShadowAreaEnd(); }},
       {eResult_ImageVerifyFailed, "Failed to verify the image",
        [&](Drive& drive) { return drive->ShadowAreaVerify(file.length); }},
       {eResult_ImageFinishFailed, "Failed to finish the updating image", finish}});
}

int RIRAMgr::Update_FW(unsigned char disk, const unsigned char* image, unsigned long length) {
  constexpr unsigned long kChunk = 65536;  // whatever the secure area's is
  const char* name = __func__;
  const auto download = [&](Drive& drive) {
    return InChunks(name, "Failed to download image, offset: ", length, kChunk,
                    [&](unsigned long offset, Bytes& chunk) {
                      const unsigned long rest = std::min(length - offset, kChunk);
                      std::copy_n(image + offset, rest, chunk.begin());
                      return drive->FirmwareImageDownload(chunk, offset);
                    });
  };
  return RunAlone({name, kWithoutPassword}, disk,
                  {{eResult_FirmwareRefused, "", download},
                   {eResult_FirmwareCommitFailed, "Failed to commit",
                    [](Drive& drive) { return drive->FirmwareImageCommit(); }}});
}

// The bridge wants its configuration written anew before it takes a firmware.
int RIRAMgr::Update_BB(unsigned char disk, const unsigned char* image, unsigned long length) {
  ISIL_PortableSSD::BridgeConfig_ASMedia config;
  config.bytes[0] = 0xFF;
  return RunAlone(
      {__func__, kWithoutPassword}, disk,
      {{eResult_ReadBridgeConfigFailed, "Failed to read config file",
        [&](Drive& drive) { return drive->ReadBridgeConfig(config); }},
       {eResult_WriteBridgeConfigFailed, "Failed to write config file",
        [&](Drive& drive) { return drive->WriteBridgeConfig(config); }},
       {eResult_BridgeFirmwareRefused, "Failed to write bridge image", [&](Drive& drive) {
          Bytes whole(image, image + length);
          return drive->WriteBridgeFirmware(whole);
        }}});
}
