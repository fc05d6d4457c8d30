// TCG method calls of the USB-NVMe drives, and the sessions in which they travel.

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/wipe.h"
#include "Dev/ZOR/SILU17/usb_nvme_drive.h"

// Builds TCG method calls, sends them and checks the replies. Call frames the arguments, Execute
// and ExecuteCommand send the packet through SendTCGCommand, and GetTCGResponse parses the answer
// into m_parser and m_status. Both are overwritten by the next reply, so a caller must take its
// values out before it issues another call. StartSession stores the session numbers m_hsn and
// m_tsn, which later packets carry, so one object can follow only one session at a time.
int ZOR_UsbNVMeWithTCG::SendTCGCommand(const Bytes& comPacket) {
  return SecurityOut(__func__, kTcg, m_level0.baseComID, comPacket);
}

// The drive has its answer ready at once, and hands it out once.
int ZOR_UsbNVMeWithTCG::GetTCGResponse() {
  Bytes reply(2048);
  WipeAtEnd wipe(reply);
  // Asks with the protocol and spsp held in m_cdb, so this must directly follow the command whose
  // answer is wanted.
  const int read = SecurityIn(__func__, m_cdb.protocol, m_cdb.spsp, reply);
  if (read != eResult_Done) return read;
  m_status = m_parser.Parse(reply);
  if (m_status == 0) return eResult_Done;
  TP_LOG(kModule, Failure, L"TCG status has error: " << m_status);
  return eResult_Failed;
}

int ZOR_UsbNVMeWithTCG::ExecuteCommand(const PayloadMaker& payload) {
  Bytes packet = payload.Make();
  WipeAtEnd wipe(packet);
  // Set before sending, so that a failed transfer cannot leave the status of an earlier command
  // behind. Prove and MarkTransaction read m_status afterwards to tell a refusal from a missing
  // answer.
  m_status = ResponseParser::kFail;
  const int sent = SendTCGCommand(packet);
  if (sent != eResult_Done) {
    TP_LOG(kModule, Failure, L"Failed SendCommand, ret: " << sent);
    return sent;
  }
  const int answered = GetTCGResponse();
  if (answered != eResult_Done) {
    TP_LOG(kModule, Failure, L"Failed GetResponse, ret: " << answered);
  }
  return answered;
}

int ZOR_UsbNVMeWithTCG::Execute(const char* operation, const PayloadMaker& payload) {
  const int result = ExecuteCommand(payload);
  if (result != eResult_Done) {
    TP_LOG_AS(operation, kModule, Failure, L"Failed ExecuteCommand, ret: " << result);
  }
  return result;
}

// The callback adds just the arguments, between StartList and EndList; the rest of the frame is
// the same for every method. RevertTPer passes an empty callback for a method without arguments.
int ZOR_UsbNVMeWithTCG::Call(const char* operation, eUID object, eUID method,
                             const std::function<void(PayloadMaker&)>& add) {
  PayloadMaker call(m_level0.baseComID, m_tsn, m_hsn);
  call.AddToken(eToken::Call);
  call.AddUID(object);
  call.AddUID(method);
  call.AddToken(eToken::StartList);
  add(call);
  call.AddToken(eToken::EndList);
  call.AddToken(eToken::EndOfData);
  call.AddStatusList();
  return Execute(operation, call);
}

int ZOR_UsbNVMeWithTCG::StartSession(eUID sp, eUID authority, const Bytes& credential) {
  constexpr unsigned kHostNumber = 1, kChallenge = 0, kSigningAuthority = 3;
  constexpr size_t kHsnToken = 4, kTsnToken = 5;

  // The session manager is called outside any session, so both numbers must be zero while the
  // request is built.
  m_hsn = m_tsn = 0;
  const int result =
      Call(__func__, eUID::SessionManager, eUID::StartSession, [&](PayloadMaker& call) {
        call.AddUint(kHostNumber);
        call.AddUID(sp);
        call.AddToken(eToken::True);  // may write
        // Without a credential, neither challenge nor authority is sent and the session is
        // anonymous, whatever authority was passed in. ReadMSID and ReadStatus open theirs this
        // way.
        if (credential.empty()) return;
        call.AddToken(eToken::StartName);
        call.AddToken(Name(kChallenge));
        call.AddBytes(credential);
        call.AddToken(eToken::EndName);
        call.AddToken(eToken::StartName);
        call.AddToken(Name(kSigningAuthority));
        call.AddUID(authority);
        call.AddToken(eToken::EndName);
      });
  if (result != eResult_Done) return result;
  // The highest index read below is 5, so the reply needs at least six tokens; with five or fewer,
  // the numbers stay zero.
  if (m_parser.GetCount() <= kTsnToken) {
    TP_LOG(kModule, Failure, L"Failed ExecuteCommand, ret: " << int{eResult_Failed});
    return eResult_Failed;
  }
  m_hsn = m_parser.GetUint32(kHsnToken);
  m_tsn = m_parser.GetUint32(kTsnToken);
  return eResult_Done;
}

// A drive also refuses when it is busy, or has been given too many wrong ones. An empty credential
// would open a session all the same: anybody's.
int ZOR_UsbNVMeWithTCG::Prove(const char* operation, eUID sp, eUID authority,
                              const std::string& credential, const wchar_t* failure) {
  if (credential.empty()) return eResult_Failed;
  return Guarded(operation, [&]() -> int {
    m_status = ResponseParser::kFail;
    ScopedSession session(this, operation);
    if (session.Step(session.Begin(sp, authority, AsBytes(credential), false), failure)) {
      return session.Finish();
    }
    // Only the drive's "not authorized" proves the credential wrong. A busy drive or a lost reply
    // gives eResult_Unclear, so that callers don't report a wrong password.
    return m_status == ResponseParser::kNotAuthorized ? eResult_Failed : eResult_Unclear;
  });
}

// Sends a bare token without the frame of a method call. The session numbers stay in place until
// StartSession zeroes them.
int ZOR_UsbNVMeWithTCG::EndSession() {
  PayloadMaker end(m_level0.baseComID, m_tsn, m_hsn);
  end.AddToken(eToken::EndOfSession);
  return Execute(__func__, end);
}

int ZOR_UsbNVMeWithTCG::StartTransaction() {
  return MarkTransaction(__func__, eToken::StartTransaction, eToken::Commit);
}

int ZOR_UsbNVMeWithTCG::EndTransaction(eToken status) {
  return MarkTransaction(__func__, eToken::EndTransaction, status);
}

// The drive repeats the mark, and the status as it has carried it out: a commit that it answers
// with an abort has changed nothing.
int ZOR_UsbNVMeWithTCG::MarkTransaction(const char* operation, eToken mark, eToken status) {
  PayloadMaker payload(m_level0.baseComID, m_tsn, m_hsn);
  payload.AddToken(mark);
  payload.AddToken(status);
  const int result = Execute(operation, payload);
  if (result != eResult_Done) {
    // A lost answer to the end of a transaction leaves m_status at kFail, and the drive may or may
    // not have committed: eResult_Unclear. If the drive answered with another status, or the
    // transaction was only being started, the plain result is returned.
    const bool isRefused = mark == eToken::StartTransaction || m_status != ResponseParser::kFail;
    return isRefused ? result : int{eResult_Unclear};
  }
  if (m_parser.GetCount() == 2 && m_parser.GetUint8(1) == static_cast<uint8_t>(status)) {
    return eResult_Done;
  }
  TP_LOG_AS(operation, kModule, Failure, L"The drive did not confirm the transaction");
  return eResult_Failed;
}

int ZOR_UsbNVMeWithTCG::StackReset() {
  constexpr uint32_t kStackReset = 2;
  const uint16_t comId = m_level0.baseComID;

  Bytes block(512);
  // The ComID goes in big-endian: 0x1234 becomes 0x12, 0x34. Byte 7 is the low byte of the
  // big-endian request code in bytes 4 to 7, which the reply must repeat.
  block[0] = static_cast<unsigned char>(comId >> 8);
  block[1] = static_cast<unsigned char>(comId);
  block[7] = kStackReset;
  const int sent =
      SecurityOut(__func__, kComIdManagement, comId, block, L"Failed to reset the stack, ret: ");
  if (sent != eResult_Done) return sent;

  // Clears the request, whose byte 7 would otherwise match the check below even if no reply had
  // been written into the block.
  std::fill(block.begin(), block.end(), 0);
  const int read =
      SecurityIn(__func__, kComIdManagement, comId, block, L"Failed to get response, ret: ");
  if (read != eResult_Done) return read;
  const ByteView reply(block);
  return reply.Big32(4) == kStackReset && reply.Big32(12) == 0 ? eResult_Done : eResult_Failed;
}
