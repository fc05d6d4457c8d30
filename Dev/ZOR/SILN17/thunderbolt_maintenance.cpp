// Firmware, reset and identity of the Thunderbolt portable drive.

#include <algorithm>

#include "Dev/Foun/byte_view.h"
#include "Dev/ZOR/SILN17/thunderbolt_drive.h"

namespace {

// Fields of the drive's state.
constexpr size_t kImageValid = 4, kVersionRecord = 16, kVersionLength = 8, kSerial = 52,
                 kSerialLength = 20, kModel = 72, kModelLength = 40, kFirmware = 112,
                 kFirmwareLength = 8;

}  // namespace

// Firmware travels by the system's own NVMe driver.
int ZOR_PortableWithTBMac::FirmwareImageDownload(Bytes& chunk, unsigned long offset) {
  return Guarded(__func__, [&] {
    const int result = m_pSntXfer->InboxDownloadFW(chunk.size(), offset, chunk.data(), chunk.size(),
                                                   kCommandTimeout);
    if (result == SILC_OK) return;
    throw Refusal{L"Failed to download the image, ret: " + std::to_wstring(result)};
  });
}

int ZOR_PortableWithTBMac::FirmwareImageCommit() {
  constexpr unsigned kSlot = 1;
  return Guarded(__func__, [&] {
    const int result = m_pSntXfer->InboxActivateFW(kSlot, kSlowTimeout);
    if (result == SILC_OK) return;
    throw Refusal{L"Failed to activate the firmware, ret: " + std::to_wstring(result)};
  });
}

int ZOR_PortableWithTBMac::GetRbuf(unsigned int& value) {
  value = 0;
  for (size_t at : {120, 121, 124, 125}) value = value << 8 | m_currentInfo[at];
  return eResult_Done;
}

int ZOR_PortableWithTBMac::Relink() {
  constexpr char kOperation[] = "Relink";
  return Guarded(kOperation, [&] { return Send(kOperation, eSPSP_ReEnumeration, PortablePage()); });
}

int ZOR_PortableWithTBMac::GetRandomKey(unsigned long long& key) {
  constexpr char kOperation[] = "GetRandomKey";
  return Guarded(kOperation, [&] {
    Bytes reply(kPage);
    const int result = Receive(kOperation, eSPSP_GetRandomKey, reply);
    if (result == eResult_Done) key = ByteView(reply).Little64(0);
    return result;
  });
}

int ZOR_PortableWithTBMac::FactoryReset(unsigned long long key) {
  constexpr char kOperation[] = "FactoryReset";
  return Guarded(kOperation, [&] {
    const auto serial = m_currentInfo.begin() + kSerial;
    PortablePage page = FactoryResetPage(key, {serial, serial + kSerialLength});
    return Send(kOperation, eSPSP_FactoryReset, page.bytes, L"Failed to reset, ret: ");
  });
}

unsigned char ZOR_PortableWithTBMac::GetMode() const { return m_currentInfo[0]; }

const char* ZOR_PortableWithTBMac::GetMasterUserName() const {
  // Without a set-up there is no name: the record holds another copy of the state.
  if (GetMode() < eMode_SecurityOff) return "";
  return reinterpret_cast<const char*>(&m_masterInfo[16]);
}

unsigned int ZOR_PortableWithTBMac::GetSAreaVersion() const {
  return SecureAreaVersion(ByteView(&m_currentInfo[kVersionRecord], kVersionLength));
}

bool ZOR_PortableWithTBMac::IsShadowImageValid() const { return m_currentInfo[kImageValid] == 1; }

std::string ZOR_PortableWithTBMac::GetModelNumber() const {
  std::string model(&m_currentInfo[kModel], &m_currentInfo[kModel + kModelLength]);
  for (auto last = model.rbegin(); last != model.rend() && *last == ' '; ++last) *last = '\0';
  return model;
}

std::string ZOR_PortableWithTBMac::GetFirmware() const {
  return {&m_currentInfo[kFirmware], &m_currentInfo[kFirmware + kFirmwareLength]};
}

std::string ZOR_PortableWithTBMac::GetSerialNumber() const {
  const auto begin = m_currentInfo.begin() + kSerial;
  return {begin, std::find(begin, begin + kSerialLength, ' ')};
}
