#include "Dev/ZOR/SILU17/usb_nvme_drive.h"

#include "Dev/ZOR/ZORCommands/bridge_sense.h"
#include "Dev/ZOR/ZORCommon/security_protocol.h"

ZOR_UsbNVMeWithTCG::ZOR_UsbNVMeWithTCG(IScsiXfer* transfer, bool isZaphe)
    : m_pScsiXfer(transfer), m_isZaphe(isZaphe) {}

int ZOR_UsbNVMeWithTCG::Init(bool fingerprintCapable) {
  constexpr uint16_t kDiscovery = 0x0001;
  using Discovery = SCSISecurityProtocol::SECURITY_PROTOCOL_SPECIFIC_01h_TCG_OPAL;

  m_isFPCapable = fingerprintCapable;
  const int result = Guarded(__func__, [&] {
    Bytes reply(4096);
    if (SecurityIn("Init", kTcg, kDiscovery, reply) != eResult_Done) return eResult_Failed;
    const Discovery found = Discovery::ParseLevel_0_Discovery(reply.data(), reply.size());
    m_level0 = {found.LockingSupported, found.LockingEnabled, found.Locked,
                found.MBREnabled,       found.MBRDone,        found.BaseComID};
    if (m_level0.baseComID == TCGLevel0Info::kNoComId) {
      TP_LOG_AS("Init", kModule, Failure, L"Unexpected Base ComID");
      return eResult_Failed;
    }
    return eResult_Done;
  });
  return result == eResult_Done ? eResult_Done : eResult_Failed;
}

int ZOR_UsbNVMeWithTCG::Judge(int transferResult) {
  return BridgeResult(*m_pScsiXfer, transferResult);
}

int ZOR_UsbNVMeWithTCG::SecurityOut(const char* operation, uint8_t protocol, uint16_t spsp,
                                    const Bytes& data, const wchar_t* failure) {
  m_cdb = {SecurityBlock::OUT, protocol, spsp, static_cast<uint32_t>(data.size())};
  Bytes cdb = GetCDB();
  const int sent = Judge(m_pScsiXfer->DataOut(cdb.data(), cdb.size(), data, m_timeout));
  if (sent == SILC_OK) return eResult_Done;
  TP_LOG_AS(operation, kModule, Failure, failure << sent);
  return eResult_Failed;
}

int ZOR_UsbNVMeWithTCG::SecurityIn(const char* operation, uint8_t protocol, uint16_t spsp,
                                   Bytes& data, const wchar_t* failure) {
  m_cdb = {SecurityBlock::IN, protocol, spsp, static_cast<uint32_t>(data.size())};
  Bytes cdb = GetCDB();
  const int read = Judge(m_pScsiXfer->DataIn(cdb.data(), cdb.size(), data, m_timeout));
  if (read == SILC_OK) return eResult_Done;
  TP_LOG_AS(operation, kModule, Failure, failure << read);
  return eResult_Failed;
}

int ZOR_UsbNVMeWithTCG::SendPortableCommand(eSPSP spsp, const Bytes& data) {
  return SecurityOut(__func__, kVendor, spsp, data);
}

int ZOR_UsbNVMeWithTCG::RecvPortableCommand(eSPSP spsp, Bytes& data) {
  constexpr char kOperation[] = "RecvPortableCommand";
  return Guarded(kOperation, [&] { return SecurityIn(kOperation, kVendor, spsp, data); });
}
