// The secure area of the Thunderbolt portable drive: the part that it shows while it is locked.
//
// Each step from begin to finish is one control page. In between the drive takes the chunks in the
// order in which they come, each with a proof of its own.

#include "Dev/ZOR/SILN17/thunderbolt_drive.h"

int ZOR_PortableWithTBMac::ShadowAreaBegin(unsigned long size, bool write) {
  constexpr char kOperation[] = "ShadowAreaBegin";
  return Guarded(kOperation, [&] {
    return Send(kOperation, eSPSP_ShadowAreaControl, SecureAreaBegin(size, write));
  });
}

int ZOR_PortableWithTBMac::ShadowAreaWrite(unsigned long, Bytes& chunk) {
  constexpr char kOperation[] = "ShadowAreaWrite";
  return Guarded(kOperation, [&]() -> int {
    if (!m_sareaKey) m_sareaKey = SecureAreaKey::Load();
    if (!m_sareaKey) throw Refusal{L"The installation has no key for secure areas"};
    const Owned<IDriveTurn> turn(m_pSntXfer->TakeTurn());
    if (!turn) return eResult_Failed;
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
  return Guarded(kOperation,
                 [&] { return Send(kOperation, eSPSP_ShadowAreaControl, SecureAreaEnd()); });
}

// The trailer is for other drives.
int ZOR_PortableWithTBMac::ShadowAreaFinish(Bytes& version, Bytes&) {
  constexpr char kOperation[] = "ShadowAreaFinish";
  return Guarded(kOperation, [&] {
    return Send(kOperation, eSPSP_ShadowAreaControl, SecureAreaFinish(version));
  });
}

// The drive checks the image itself while it is read.
int ZOR_PortableWithTBMac::ShadowAreaVerify(unsigned long size) {
  constexpr char kOperation[] = "ShadowAreaVerify";
  return Guarded(kOperation, [&] {
    ExpectInformationSet(ShadowAreaBegin(size, false));
    Bytes part(65536);
    for (unsigned long offset = 0; offset < size; offset += part.size()) {
      const int read =
          Receive(kOperation, eSPSP_ShadowAreaRead, part, L"Failed to read image, ret: ");
      if (read != eResult_Done) return read;
    }
    ExpectInformationSet(ShadowAreaEnd());
    return int{eResult_Done};
  });
}
