#include "mac/drives/usb_nvme_security.h"

#include <algorithm>

#include "mac/drives/medium.h"
#include "mac/drives/proof.h"
#include "mac/drives/secure_area.h"
#include "mac/drives/tcg.h"
#include "mac/drives/usb_nvme_finger.h"

namespace mac::drives {

namespace {

constexpr char kState[] = "tcg";
constexpr std::size_t kPage = 512, kAreaChunk = 32768;

tcg::Surroundings Around(const Drive& drive) {
  return {drive.Option("msid"), drive.Option("psid"),
          static_cast<std::uint64_t>(drive.Number("tries")), [&drive](const std::string& what) {
            return FaultOf(drive, "drive.hide", "what", what).has_value();
          }};
}

// The data store tells which secure area is valid: a flag, then its version record.
void TellSecureArea(const Drive& drive, tcg::SecurityProcessor& processor) {
  constexpr std::size_t kAreaAt = 3;
  std::string record(9, '\0');
  if (SecureArea::Valid(drive)) {
    const Bytes version = SecureArea::VersionRecord(drive);
    record[0] = '\x01';
    std::copy(version.begin(), version.end(), &record[1]);
  }
  processor.ChangeTables([&](tcg::Tables& tables) {
    if (tables.Active()) tables.WriteDataStore(kAreaAt, record);
  });
}

// Lets the security processor work, and gives the drive what comes of it.
void WithProcessor(Drive& drive, const std::function<void(tcg::SecurityProcessor&)>& work) {
  drive.Change([&] {
    auto processor = tcg::SecurityProcessor::FromValue(drive[kState]);
    const bool wasActive = processor.tables().Active();
    work(processor);
    if (!wasActive) TellSecureArea(drive, processor);
    if (processor.TakeErasure()) EraseUserData(drive);
    drive.Set(kState, processor.ToValue());
  });
}

void Discover(Drive& drive, const Transfer& data) {
  data.Give(tcg::SecurityProcessor::FromValue(drive[kState]).Discovery(Around(drive)));
}

void TakePacket(Drive& drive, const Transfer& data) {
  const Bytes packet(data.Take(0), data.Take(0) + data.Length());
  const std::string payload = tcg::PayloadOf(packet);
  const auto fault = Fault(drive, "drive.tcg", Bytes(payload.begin(), payload.end()),
                           [&](const Options& one) { return tcg::CanShow(one, payload); });
  WithProcessor(drive, [&](auto& processor) { processor.Receive(packet, Around(drive), fault); });
}

void GivePacket(Drive& drive, const Transfer& data) {
  WithProcessor(drive, [&](auto& processor) { data.Give(processor.TakeAnswer()); });
}

void ResetStack(Drive& drive, const Transfer& data) {
  const Bytes request(data.Take(8), data.Take(8) + 8);
  WithProcessor(drive, [&](auto& processor) {
    if (!processor.ResetStack(request)) throw Refused();
  });
}

void ConfirmReset(Drive& drive, const Transfer& data) {
  WithProcessor(drive, [&](auto& processor) { data.Give(processor.TakeResetAnswer()); });
}

void ControlArea(Drive& drive, const Transfer& data) {
  const std::uint8_t* page = data.Take(kPage);
  drive.Change([&] {
    SecureArea(drive).Control(page, TablesOf(drive).PasswordSet());
    WithProcessor(drive, [&](auto& processor) { TellSecureArea(drive, processor); });
  });
}

void WriteArea(Drive& drive, const Transfer& data) {
  SecureArea(drive).Write(data.Take(kAreaChunk), kAreaChunk);
}

void DemandReader(const Drive& drive) {
  if (!drive.Is("fingerprint")) throw Refused();
}

void ChangeFinger(Drive& drive, const Transfer& data, FingerCommand command) {
  constexpr std::uint64_t kSlots = 4;
  DemandReader(drive);
  const std::uint64_t slot = Little(data.Take(4), 4);
  if (slot >= kSlots) throw Refused();
  RunFinger(drive, command, slot);
}

void EnrolFinger(Drive& drive, const Transfer& data) {
  ChangeFinger(drive, data, FingerCommand::Enrol);
}
void RemoveFinger(Drive& drive, const Transfer& data) {
  ChangeFinger(drive, data, FingerCommand::Remove);
}

void CancelFinger(Drive& drive, const Transfer& data) {
  DemandReader(drive);
  data.Take(kPage);
  RunFinger(drive, FingerCommand::Cancel);
}

void TellFinger(Drive& drive, const Transfer& data) {
  DemandReader(drive);
  Bytes status(4);
  PutLittle(status.data(), 4, NextFingerStatus(drive));
  data.Give(status);
}

void TakeProof(Drive& drive, const Transfer& data) { TakeChallenge(drive, data.Take(kPage)); }
void GiveProof(Drive& drive, const Transfer& data) { data.Give(TakeAnswer(drive)); }

constexpr struct {
  std::uint8_t protocol;
  std::uint16_t specific;
  void (*toDrive)(Drive&, const Transfer&);
  void (*fromDrive)(Drive&, const Transfer&);
} kProtocols[] = {
    {0x01, 0x0001, nullptr, Discover},
    {0x01, tcg::kComId, TakePacket, GivePacket},
    {0x02, tcg::kComId, ResetStack, ConfirmReset},
    {0xF0, 0x0001, EnrolFinger, nullptr},
    {0xF0, 0x0002, RemoveFinger, nullptr},
    {0xF0, 0x0003, nullptr, TellFinger},
    {0xF0, 0x0005, CancelFinger, nullptr},
    {0xFD, 0x0003, ControlArea, nullptr},
    {0xFD, 0x0004, WriteArea, nullptr},
    {0xFE, 0x0003, TakeProof, GiveProof},
};

}  // namespace

void RunSecurity(Drive& drive, std::uint8_t protocol, std::uint16_t specific, const Transfer& data,
                 bool toDrive) {
  for (const auto& known : kProtocols) {
    if (known.protocol != protocol || known.specific != specific) continue;
    const auto run = toDrive ? known.toDrive : known.fromDrive;
    if (run) return run(drive, data);
  }
  throw Refused();
}

tcg::Tables TablesOf(const Drive& drive) { return tcg::Tables(drive[kState]["tables"]); }

void DescribeSecurity(const Drive& drive, Value& report) {
  const auto processor = tcg::SecurityProcessor::FromValue(drive[kState]);
  report.set("mode", tcg::SetupOf(processor.tables()).mode);
  report.set("session", processor.SessionOpen());
  report.set("wrongPasswords", processor.WrongPasswords());
  if (drive.Is("fingerprint")) report.set("fingers", FingersOf(drive));
}

// Whoever sets the drive up from outside also ends what was going on.
void ConfigureSecurity(Drive& drive, const Options& given, bool fresh) {
  SecureArea(drive).Configure(given, fresh);
  const auto set = [&](const char* key) { return fresh || given.count(key); };
  if (set("mode") || set("password") || set("name") || set("msid")) {
    tcg::Setup setup;
    if (!fresh) setup = tcg::SetupOf(TablesOf(drive));
    if (set("mode")) setup.mode = static_cast<int>(drive.Number("mode"));
    if (set("password")) setup.password = drive.Option("password");
    if (set("name")) setup.name = drive.Option("name");
    setup.msid = drive.Option("msid");
    drive.Set(kState, tcg::SecurityProcessor(tcg::TablesInMode(setup)).ToValue());
  }
  WithProcessor(drive, [&](auto& processor) { TellSecureArea(drive, processor); });
}

void SecurityLeft(Drive& drive, bool powerLost) {
  WithProcessor(drive,
                [&](auto& processor) { powerLost ? processor.LosePower() : processor.Relink(); });
}

}  // namespace mac::drives
