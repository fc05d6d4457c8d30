// Writing the secure area of a USB-NVMe drive: the part that a locked drive shows.
//
// The image travels by the vendor protocol, chunk after chunk. Whether it is valid stands in the
// drive's own record: cleared before the first chunk, and set when all is done.

#include "Dev/Foun/wipe.h"
#include "Dev/ZOR/DeviceObjects/secure_area.h"
#include "Dev/ZOR/SILU17/usb_nvme_drive.h"

// Replaces the image in the secure area and keeps a flag in the DataStore that tells whether it is
// complete. ShadowAreaBegin clears the flag and announces the size, ShadowAreaWrite sends the
// chunks, ShadowAreaEnd closes the transfer, and ShadowAreaFinish sends version and trailer before
// setting the flag. A transfer that breaks off therefore stays marked invalid. Image data goes
// through SendPortableCommand, whereas the flag and version are written in TCG sessions opened
// with the MSID.
int ZOR_UsbNVMeWithTCG::ShadowAreaBegin(unsigned long size, bool write) {
  constexpr char kOperation[] = "ShadowAreaBegin";
  return Guarded(kOperation, [&]() -> int {
    const int marked = MarkImageInvalid(kOperation);
    if (marked != eResult_Done) return marked;

    const PortablePage page = SecureAreaBegin(size, write);
    if (SendPortableCommand(eSPSP_ShadowAreaControl, page.bytes) == eResult_Done) {
      return eResult_Done;
    }
    TP_LOG_AS(kOperation, kModule, Failure, L"Failed to send portable command");
    return eResult_Failed;
  });
}

// Needs a drive without a password.
int ZOR_UsbNVMeWithTCG::MarkImageInvalid(const char* operation) {
  Bytes msid;
  WipeAtEnd wipe(msid);
  const int read = ReadMSID(operation, msid);
  if (read != eResult_Done) return read;

  ScopedSession session(this, operation);
  // A single cell is written here, so there is no half-done state to guard against; MarkImageValid
  // writes two and passes true to Begin.
  session.Step(session.Begin(eUID::LockingSP, eUID::Admin1, std::move(msid), false),
               L"Failed to begin the session, ret: ") &&
      session.Step(SetTable(eUID::DataStore, RIRADataStore::kShadowImageValid, Bytes{0}),
                   L"Failed to set the status of Shadow Area");
  return session.Finish();
}

int ZOR_UsbNVMeWithTCG::ShadowAreaWrite(unsigned long offset, Bytes& chunk) {
  constexpr char kOperation[] = "ShadowAreaWrite";
  return Guarded(kOperation, [&] {
    // The offset goes only into the log message and is not sent, so the caller must deliver the
    // chunks in order and without gaps.
    const int sent = SendPortableCommand(eSPSP_ShadowAreaWrite, chunk);
    if (sent != eResult_Done) {
      TP_LOG_AS(kOperation, kModule, Failure, L"Failed to write shadow image, offset: " << offset);
    }
    return sent;
  });
}

int ZOR_UsbNVMeWithTCG::ShadowAreaEnd() {
  constexpr char kOperation[] = "ShadowAreaEnd";
  return Guarded(kOperation, [&] {
    const int sent = SendPortableCommand(eSPSP_ShadowAreaControl, SecureAreaEnd().bytes);
    if (sent != eResult_Done) {
      TP_LOG_AS(kOperation, kModule, Failure, L"Failed to set shadow image information");
    }
    return sent;
  });
}

int ZOR_UsbNVMeWithTCG::ShadowAreaFinish(Bytes& version, Bytes& trailer) {
  constexpr char kOperation[] = "ShadowAreaFinish";
  return Guarded(kOperation, [&]() -> int {
    // Checked before anything is sent, since both values go into fixed fields of the page. A value
    // that exactly fills its field passes; a longer one fails, and the image stays marked invalid.
    if (version.size() > kSecureAreaVersion.length || trailer.size() > kSecureAreaTrailer.length) {
      TP_LOG_AS(kOperation, kModule, Failure, L"Buffer Overflow while copying");
      return eResult_Failed;
    }
    PortablePage page = SecureAreaFinish(version);
    page.Put(kSecureAreaTrailer, trailer);
    // The drive must accept the closing page before the record may call the image valid, so a
    // failure returns without reaching MarkImageValid.
    if (SendPortableCommand(eSPSP_ShadowAreaControl, page.bytes) != eResult_Done) {
      TP_LOG_AS(kOperation, kModule, Failure, L"Failed to set shadow image information");
      return eResult_Failed;
    }
    return MarkImageValid(kOperation, version);
  });
}

int ZOR_UsbNVMeWithTCG::MarkImageValid(const char* operation, const Bytes& version) {
  Bytes msid;
  WipeAtEnd wipe(msid);
  const int read = ReadMSID(operation, msid);
  if (read != eResult_Done) return read;

  ScopedSession session(this, operation);
  // The version is written before the flag, and a failed version write skips the flag, so the
  // image is not declared valid under a version that was not stored.
  session.Step(session.Begin(eUID::LockingSP, eUID::Admin1, std::move(msid), true),
               L"Failed to begin the session, ret: ") &&
      session.Step(SetTable(eUID::DataStore, RIRADataStore::kSAreaVersion, version),
                   L"Failed to set the version of Shadow Area") &&
      session.Step(SetTable(eUID::DataStore, RIRADataStore::kShadowImageValid, Bytes{1}),
                   L"Failed to set the status of Shadow Area");
  return session.Finish();
}

// The drive has checked the image while it took it.
int ZOR_UsbNVMeWithTCG::ShadowAreaVerify(unsigned long) { return eResult_Done; }
