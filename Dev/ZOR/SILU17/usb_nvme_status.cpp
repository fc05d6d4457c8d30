// What a USB-NVMe drive says of itself, and the getters that answer from it.

#include "Dev/Foun/byte_view.h"
#include "Dev/ZOR/DeviceObjects/secure_area.h"
#include "Dev/ZOR/SILU17/usb_nvme_drive.h"

// Reads the drive's record and fingerprint slots into m_info, from which most of the getters
// answer without asking the drive. CheckStatus empties m_info and runs ReadStatus, which fetches
// the record in an anonymous session, lets ReadFingerprints use that same session, and passes the
// bytes to KeepStatus. The getters thus show the state at the last CheckStatus, and the pointers
// they return into m_info hold only until the next one.
const std::vector<unsigned char> RIRADataStore::kOurStructVersion = {0x01, 0x00};
const std::vector<unsigned char> RIRADataStore::kOurTcgVersion = {0x00, 0x02, 0x01, 0x00};

int ZOR_UsbNVMeWithTCG::CheckStatus() {
  m_info = {};
  // Without a ComID no session can be opened. The result is still eResult_Done, so success alone
  // doesn't mean that a record was read; m_info is empty then.
  if (m_level0.baseComID == TCGLevel0Info::kNoComId) {
    TP_LOG(kModule, Failure, L"Mass Production Mode");
    return eResult_Done;
  }
  return Guarded(__func__, [&] { return ReadStatus(); });
}

int ZOR_UsbNVMeWithTCG::ReadStatus() {
  constexpr char kOperation[] = "CheckStatus";
  constexpr wchar_t kNoRecord[] = L"Failed to get data from data store";

  ScopedSession session(this, kOperation);
  if (!session.Step(session.Begin(eUID::LockingSP, eUID::NoAuthority, {}, false),
                    L"Failed to begin the session, ret: ") ||
      !session.Step(GetTable(eUID::DataStore, 0, RIRADataStore::kSize), kNoRecord)) {
    return session.Finish();
  }
  const Bytes record = m_parser.GetBytes(1);
  // KeepStatus cuts fields out at fixed offsets without checking bounds, so a record of any other
  // size must stop here.
  if (!session.Step(record.size() == RIRADataStore::kSize ? eResult_Done : eResult_Failed,
                    kNoRecord)) {
    return session.Finish();
  }
  if (m_isFPCapable) {
    // Needs the session still open. It also overwrites m_parser, which is why the record was
    // copied out beforehand.
    session.result = ReadFingerprints();
    if (session.result != eResult_Done) return session.Finish();
  }
  session.Finish();

  // Stored before the versions are checked, so an unfamiliar record still fills structVersion.
  // IsHalfSetUp relies on this: an empty structVersion tells it that the record could not be read
  // at all.
  KeepStatus(record);
  if (m_info.structVersion != RIRADataStore::kOurStructVersion) {
    TP_LOG_AS(kOperation, kModule, Failure,
              L"Unexpected struct version: 0x" << std::hex << unsigned{m_info.structVersion[0]});
    return eResult_Failed;
  }
  if (m_info.tcgVersion != RIRADataStore::kOurTcgVersion) {
    TP_LOG_AS(kOperation, kModule, Failure,
              L"Unexpected TCG/Opal version: 0x" << std::hex << unsigned{m_info.tcgVersion[0]});
    return eResult_Failed;
  }
  return eResult_Done;
}

// Reads the four slots, and puts right a name that doesn't fit whether the slot is in use.
int ZOR_UsbNVMeWithTCG::ReadFingerprints() {
  constexpr char kOperation[] = "CheckStatus";
  for (unsigned slot = 0; slot < kFingerprintSlots; ++slot) {
    const eUID user = kFingerprintUsers[slot];
    int result = GetTable(user, eColumn::Enabled);
    if (result != eResult_Done) {
      TP_LOG_AS(kOperation, kModule, Failure, L"This Device is not initialized.");
      return result;
    }
    const unsigned char enabled = m_parser.GetUint8(4);
    m_info.fingerprintEnabled.push_back(enabled);
    if (enabled) ++m_info.fingerprintCount;

    result = GetTable(user, eColumn::CommonName);
    if (result != eResult_Done) {
      TP_LOG_AS(kOperation, kModule, Failure, L"This Device is not initialized. it has no name");
      return result;
    }
    std::string name = m_parser.GetString(4);
    // True when name and use disagree. Slot 2 enabled without a name becomes "Fingerprint 3"; a
    // disabled slot with a name gets an empty one. An enabled slot called "Thumb" is left alone.
    // If writing the correction fails, it is only logged, and m_info still gets the corrected
    // name.
    if (name.empty() == (enabled != 0)) {
      name = enabled ? "Fingerprint " + std::to_string(slot + 1) : "";
      if (SetTable(user, eColumn::CommonName, AsBytes(name)) != eResult_Done) {
        TP_LOG_AS(
            kOperation, kModule, Failure,
            L"Failed to " << (enabled ? L"set" : L"clear") << L" default name, index: " << slot);
      }
    }
    m_info.fingerprintNames.push_back(name);
  }
  return eResult_Done;
}

void ZOR_UsbNVMeWithTCG::KeepStatus(const Bytes& record) {
  const auto field = [&](unsigned long long offset, size_t length) {
    const auto first = record.begin() + static_cast<ptrdiff_t>(offset);
    return Bytes(first, first + static_cast<ptrdiff_t>(length));
  };
  m_info.structVersion = field(RIRADataStore::kStructVersion, 2);
  m_info.tcgVersion = field(RIRADataStore::kTcgVersion, 4);
  m_info.sAreaVersion = field(RIRADataStore::kSAreaVersion, 8);
  m_info.isShadowImageValid = record[RIRADataStore::kShadowImageValid];
  m_info.masterUserName = field(RIRADataStore::kMasterUserName, RIRADataStore::kNameLength);
  // Terminates the name even when it fills the whole field, because GetMasterUserName hands the
  // bytes out as a C string.
  m_info.masterUserName.push_back(0);

  // The drive's own flags know better than the record whether there is a password.
  const uint8_t recorded = record[RIRADataStore::kMode];
  if (m_level0.mbrEnabled) {
    m_info.mode = m_level0.mbrDone ? eMode_Unlocked : eMode_Locked;
  } else {
    // With the MBR disabled there is no password, so a higher recorded value is capped: the
    // eMode_Unlocked left by WriteMasterUserName is reported as eMode_SecurityOff.
    m_info.mode = std::min<uint8_t>(recorded, eMode_SecurityOff);
  }
}

unsigned char ZOR_UsbNVMeWithTCG::GetMode() const { return m_info.mode; }

const char* ZOR_UsbNVMeWithTCG::GetMasterUserName() const {
  return reinterpret_cast<const char*>(m_info.masterUserName.data());
}

unsigned int ZOR_UsbNVMeWithTCG::GetSAreaVersion() const {
  return SecureAreaVersion(ByteView(m_info.sAreaVersion));
}

unsigned char ZOR_UsbNVMeWithTCG::GetFingerprintCount() const { return m_info.fingerprintCount; }

// A slot beyond those read gives an empty string. That also covers a drive without fingerprints
// and a reading that stopped part way.
const char* ZOR_UsbNVMeWithTCG::GetFingerprintName(unsigned int slot) const {
  return slot < m_info.fingerprintNames.size() ? m_info.fingerprintNames[slot].c_str() : "";
}

// The flag is 1 after MarkImageValid and 0 after MarkImageInvalid.
bool ZOR_UsbNVMeWithTCG::IsShadowImageValid() const { return m_info.isShadowImageValid == 1; }

std::string ZOR_UsbNVMeWithTCG::GetModelNumber() const { return ""; }
std::string ZOR_UsbNVMeWithTCG::GetFirmware() const { return ""; }
std::string ZOR_UsbNVMeWithTCG::GetSerialNumber() const { return ""; }

// In bytes. An image of 100000 bytes needs four chunks, as three hold 98304.
unsigned long long ZOR_UsbNVMeWithTCG::GetChunkSize() const { return 32768; }
