// The command channel of the Thunderbolt portable drive.

#include "Dev/ZOR/SILN17/thunderbolt_drive.h"

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommon/scsi_sense.h"
#include "Dev/ZOR/ZORCommon/security_protocol.h"

int ZOR_PortableWithTBMac::Send(const char* operation, eSPSP function, Bytes& data,
                                const wchar_t* failure) {
  const int result = SendCommand_DataOut(function, data);
  if (result != eResult_Done) TP_LOG_AS(operation, kModule, Failure, failure << result);
  return result;
}

int ZOR_PortableWithTBMac::Receive(const char* operation, eSPSP function, Bytes& data,
                                   const wchar_t* failure) {
  const int result = SendCommand_DataIn(function, data);
  if (result != eResult_Done) TP_LOG_AS(operation, kModule, Failure, failure << result);
  return result;
}

int ZOR_PortableWithTBMac::SendCommand_DataIn(eSPSP function, Bytes& data) {
  m_cdb = {SecurityBlock::IN, SCSISecurityProtocol::PORTABLE_DRIVE, function,
           static_cast<uint32_t>(data.size())};
  return SendCommand(__func__, &ISNTXfer::DataIn, L"Failed DataIn, ret: ", data);
}

int ZOR_PortableWithTBMac::SendCommand_DataOut(eSPSP function, Bytes& data) {
  m_cdb = {SecurityBlock::OUT, SCSISecurityProtocol::PORTABLE_DRIVE, function,
           static_cast<uint32_t>(data.size())};
  return SendCommand(__func__, &ISNTXfer::DataOut, L"Failed DataOut, ret: ", data);
}

int ZOR_PortableWithTBMac::SendCommand(const char* name, Exchange exchange, const wchar_t* failure,
                                       Bytes& data) {
  constexpr unsigned kTimeout = 30;
  const Bytes cdb = GetCDB();
  std::array<unsigned char, 32> sense{};
  SNTOutput_D2H out{sense.data(), sense.size()};
  const SNTInput_H2D in{cdb.data(), static_cast<uint32_t>(cdb.size())};

  const int result = (m_pSntXfer.get()->*exchange)(out, in, data.data(), data.size(), kTimeout);
  if (result == SILC_OK) return eResult_Done;
  if (result == SILC_STATUS_NOT_GOOD) {
    const int key = SCSICommandBase::_ParseSense(sense.data(), sense.size()).senseKey;
    TP_LOG_AS(name, kModule, Failure, L"Status is not ok, sense key: " << key);
    const bool isRefused = key == ParsedSense::ILLEGAL_REQUEST || key == ParsedSense::DATA_PROTECT;
    return isRefused ? eResult_Failed : eResult_Unclear;
  }
  TP_LOG_AS(name, kModule, Failure, failure << result);
  return eResult_Unclear;
}
