// The secure area of the Thunderbolt portable drive: the part that it shows while it is locked.
//
// Each step from begin to finish is one control page. In between the drive takes the chunks in the
// order in which they come, each with a proof of its own.

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/SILN17/thunderbolt_drive.h"

int ZOR_PortableWithTBMac::ShadowAreaBegin(unsigned long size, bool write) {
  constexpr char kOperation[] = "ShadowAreaBegin";
  return Run(kOperation, [&] {
    return Send(kOperation, eSPSP_ShadowAreaControl, SecureAreaBegin(size, write));
  });
}

int ZOR_PortableWithTBMac::ShadowAreaWrite(unsigned long, Bytes& chunk) {
  constexpr char kOperation[] = "ShadowAreaWrite";
  return Run(kOperation, [&]() -> int {
    if (!m_sareaKey) m_sareaKey = SecureAreaKey::Load();
    if (!m_sareaKey) {
      TP_LOG_AS(kOperation, kModule, Failure, L"The installation has no key for secure areas");
      return eResult_Failed;
    }
    Bytes challenge(kPage);
    if (Receive(kOperation, eSPSP_ShadowAreaChallenge, challenge) != eResult_Done) {
      return eResult_Failed;
    }
    const Bytes proof = m_sareaKey->Proof(ByteView(challenge));
    chunk.insert(chunk.end(), proof.begin(), proof.end());
    return Send(kOperation, eSPSP_ShadowAreaWrite, chunk);
  });
}

int ZOR_PortableWithTBMac::ShadowAreaEnd() {
  constexpr char kOperation[] = "ShadowAreaEnd";
  return Run(kOperation,
             [&] { return Send(kOperation, eSPSP_ShadowAreaControl, SecureAreaEnd()); });
}

// The trailer is for other drives.
int ZOR_PortableWithTBMac::ShadowAreaFinish(Bytes& version, Bytes&) {
  constexpr char kOperation[] = "ShadowAreaFinish";
  return Run(kOperation,
             [&] { return Send(kOperation, eSPSP_ShadowAreaControl, SecureAreaFinish(version)); });
}

// The drive checks the image itself while it is read.
int ZOR_PortableWithTBMac::ShadowAreaVerify(unsigned long size) {
  constexpr char kOperation[] = "ShadowAreaVerify";
  return Run(kOperation, [&] {
    const auto noted = [&](int result) {
      if (result != eResult_Done) {
        TP_LOG_AS(kOperation, kModule, Failure, L"Failed to set information, ret: " << result);
      }
      return result;
    };
    const int begun = noted(ShadowAreaBegin(size, false));
    if (begun != eResult_Done) return begun;

    Bytes part(65536);
    for (unsigned long offset = 0; offset < size; offset += part.size()) {
      const int read =
          Receive(kOperation, eSPSP_ShadowAreaRead, part, L"Failed to read image, ret: ");
      if (read != eResult_Done) return read;
    }
    return noted(ShadowAreaEnd());
  });
}
