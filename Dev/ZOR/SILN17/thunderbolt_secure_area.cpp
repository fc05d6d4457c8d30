// The secure area of the Thunderbolt portable drive: the part that it shows while it is locked.
//
// Each step from begin to finish is one control page. In between the drive takes the chunks in the
// order in which they come, each with a proof of its own.

#include <algorithm>

#include "Dev/Foun/logger.h"
#include "Dev/ZOR/SILN17/thunderbolt_drive.h"

namespace {

enum eStep : uint8_t { kBegin = 1, kEnd = 2, kFinish = 3 };

}  // namespace

int ZOR_PortableWithTBMac::ShadowAreaBegin(unsigned long size, bool write) {
  constexpr char kOperation[] = "ShadowAreaBegin";
  return Operation(kOperation).Run([&] {
    const auto mebibytes = static_cast<uint32_t>(size >> 20);
    Bytes page(kPage);
    page[0] = kBegin;
    for (int i = 0; i < 4; ++i) page[16 + i] = static_cast<unsigned char>(mebibytes >> 8 * i);
    page[32] = write;
    return Send(kOperation, eSPSP_ShadowAreaControl, page);
  });
}

int ZOR_PortableWithTBMac::ShadowAreaWrite(unsigned long, Bytes& chunk) {
  constexpr char kOperation[] = "ShadowAreaWrite";
  return Operation(kOperation).Run([&]() -> int {
    if (!m_sareaKey) m_sareaKey = SecureAreaKey::OfInstallation();
    if (!m_sareaKey) {
      TP_LOG_AS(kOperation, kModule, Failure, L"The installation has no key for secure areas");
      return eResult_Failed;
    }
    Bytes challenge(kPage);
    if (Receive(kOperation, eSPSP_ShadowAreaChallenge, challenge) != eResult_Done) {
      return eResult_Failed;
    }
    m_sareaKey->AppendProof(challenge.data(), chunk);
    return Send(kOperation, eSPSP_ShadowAreaWrite, chunk);
  });
}

int ZOR_PortableWithTBMac::ShadowAreaEnd() {
  constexpr char kOperation[] = "ShadowAreaEnd";
  return Operation(kOperation).Run([&] {
    Bytes page(kPage);
    page[0] = kEnd;
    return Send(kOperation, eSPSP_ShadowAreaControl, page);
  });
}

// The trailer is for other drives.
int ZOR_PortableWithTBMac::ShadowAreaFinish(Bytes& version, Bytes&) {
  constexpr char kOperation[] = "ShadowAreaFinish";
  return Operation(kOperation).Run([&]() -> int {
    constexpr size_t kVersionLength = 8;
    if (version.size() > kVersionLength) {
      TP_LOG_AS(kOperation, kModule, Failure, L"Buffer Overflow while copying");
      return eResult_Failed;
    }
    Bytes page(kPage);
    page[0] = kFinish;
    std::copy(version.begin(), version.end(), page.begin() + 48);
    return Send(kOperation, eSPSP_ShadowAreaControl, page);
  });
}

// The drive checks the image itself while it is read.
int ZOR_PortableWithTBMac::ShadowAreaVerify(unsigned long size) {
  constexpr char kOperation[] = "ShadowAreaVerify";
  return Operation(kOperation).Run([&] {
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
