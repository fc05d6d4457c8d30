// The Thunderbolt driver in front of a modelled drive.

#include <gmock/gmock.h>

#include <future>
#include <thread>

#include "Driver/tbportdriver/BrelDevice.h"
#include "mac/kernel.h"
#include "requests.h"

namespace {

using testing::Each;

// SECURITY PROTOCOL IN and OUT with the drive's own protocol.
Bytes Security(std::uint8_t opcode, std::uint16_t specific, std::uint32_t length) {
  // The cast keeps the low 8 bits after the shift, and the fields go out with the highest byte
  // first. A length of 512 is 0x200 and becomes 0, 0, 2, 0 in bytes 6 to 9.
  auto byte = [](std::uint32_t value, int at) { return static_cast<std::uint8_t>(value >> at); };
  return {opcode,
          0xFD,
          byte(specific, 8),
          byte(specific, 0),
          0,
          0,
          byte(length, 24),
          byte(length, 16),
          byte(length, 8),
          byte(length, 0),
          0,
          0};
}
// A read of 512 bytes that the drive answers without a password, so the tests below use it
// wherever any good request will do.
const Bytes kState = Security(0xA2, 0x000A, 512);

TEST(ThunderboltDriver, CarriesSecurityCommands) {
  ServiceOn mac({"thunderbolt"});
  // Filled with a value other than zero, so that an untouched buffer can't pass for an answer.
  Bytes data(512, 0xEE);
  _SCSI_COMMAND request = Request(kState, kDataFromDevice, data);
  ASSERT_EQ(Send(kThunderboltDriver, request), mac::kIOReturnSuccess);
  EXPECT_EQ(Sense(request), "00: 0/00/00");
  EXPECT_EQ(data[0], 2) << "security mode: no password";

  Bytes blocks = kState;  // the length counts blocks of 512 bytes
  blocks[4] = 0x80;
  // Bytes 6 to 9 were 0, 0, 2, 0 for 512 bytes and are now 0, 0, 0, 1 for one block. The amount is
  // the same, so the answer must be too.
  blocks[8] = 0, blocks[9] = 1;
  Bytes again(512);
  request = Request(blocks, kDataFromDevice, again);
  ASSERT_EQ(Send(kThunderboltDriver, request), mac::kIOReturnSuccess);
  EXPECT_EQ(again, data);
}

// The calls succeed and the refusal is in the sense: 5/24/00, an invalid field in the command. The
// empty trace at the end shows that it came from the driver and not from the drive.
TEST(ThunderboltDriver, AnswersItselfWhatTheDriveCannotDo) {
  ServiceOn mac({"thunderbolt"});
  Bytes data(512);
  // 0x800001 blocks are 4 GiB and 512 bytes. Counted in 32 bits this would wrap to 512, which is
  // just the length of `data`, and the command would look right.
  Bytes beyond4GiB = Security(0xA2, 0x000A, 0x800001);  // blocks of 512 bytes
  beyond4GiB[4] = 0x80;
  // Without data, a record may name any length.
  constexpr auto kBeyondBuffer = static_cast<std::uint32_t>(kLongestThunderboltRequest + 1);
  _SCSI_COMMAND beyondBuffer = Request(Security(0xA2, 0x000A, kBeyondBuffer));
  // Record and command name the same length, so a mismatch can't be the reason for the refusal.
  // With a data direction this length is a wrong record and gets kIOReturnBadArgument.
  beyondBuffer.length = kBeyondBuffer;
  // After the one beyond 4 GiB come a command that is no security command, an IN sent as a write,
  // an OUT sent as a read, 513 bytes against a record of 512, and an IN without data.
  const _SCSI_COMMAND cases[] = {
      Request(beyond4GiB, kDataFromDevice, data),
      Request({0x12, 0, 0, 0, 96, 0}, kDataFromDevice, data),
      Request(kState, kDataToDevice, data),
      Request(Security(0xB5, 0, 512), kDataFromDevice, data),
      Request(Security(0xA2, 0x000A, 513), kDataFromDevice, data),
      Request(Security(0xA2, 0x000A, 512)),
      beyondBuffer,
  };
  // Taken by value, because Send writes status and sense into the record.
  for (_SCSI_COMMAND request : cases) {
    EXPECT_EQ(Send(kThunderboltDriver, request), mac::kIOReturnSuccess);
    EXPECT_EQ(Sense(request), "02: 5/24/00");
  }
  EXPECT_EQ(Macctl("trace thunderbolt").size(), 0u) << "the drive heard nothing";
}

TEST(ThunderboltDriver, RefusesWrongRecords) {
  ServiceOn mac({"thunderbolt"});
  Bytes data(512);
  const _SCSI_COMMAND good = Request(kState, kDataFromDevice, data);
  // The plus turns each lambda into a plain function pointer. Without it the three would have
  // different types and couldn't share a list.
  for (auto spoil :
       {+[](_SCSI_COMMAND& r) { r.length = 0; }, +[](_SCSI_COMMAND& r) { r.buffer = 0; },
        +[](_SCSI_COMMAND& r) { r.length = kLongestThunderboltRequest + 1; }}) {
    // A fresh copy each time, so that a record has one fault and not those of earlier turns as
    // well.
    _SCSI_COMMAND request = good;
    spoil(request);
    EXPECT_EQ(Send(kThunderboltDriver, request), mac::kIOReturnBadArgument);
  }
}

TEST(ThunderboltDriver, OldDataNeverReachesTheNextCaller) {
  ServiceOn mac({"thunderbolt"});
  // The command carries 512 bytes but the record names 4096. The 0x55 can thus cover as much of
  // the driver's buffer as the reads below get back.
  Bytes secret(4096, 0x55);
  _SCSI_COMMAND out = Request(Security(0xB5, 0x0006, 512), kDataToDevice, secret);
  ASSERT_EQ(Send(kThunderboltDriver, out), mac::kIOReturnSuccess);
  EXPECT_NE(out.status, 0) << "no password is set";

  // The drive sends 512 bytes into a buffer of 4096.
  Bytes data(4096, 0xEE);
  _SCSI_COMMAND in = Request(kState, kDataFromDevice, data);
  ASSERT_EQ(Send(kThunderboltDriver, in), mac::kIOReturnSuccess);
  // Zero is neither the caller's 0xEE nor the earlier 0x55, so the driver filled the rest of the
  // record's length itself.
  EXPECT_THAT(Bytes(data.begin() + 512, data.end()), Each(0));

  // The read before left zeros here, which would make the next check pass without a copy.
  std::fill(data.begin(), data.end(), 0xEE);
  in = Request(Security(0xA2, 0x00FF, 512), kDataFromDevice, data);
  ASSERT_EQ(Send(kThunderboltDriver, in), mac::kIOReturnSuccess);
  EXPECT_EQ(in.status, 2);
  // A refused read has no data, so here the first 512 bytes must be zeros as well.
  EXPECT_THAT(data, Each(0)) << "refused";
}

TEST(ThunderboltDriver, OneRequestAtATime) {
  ServiceOn mac({"thunderbolt"});
  Macctl("fault drive.slow thunderbolt seconds=1");
  Bytes first(512), second(512);
  // `other` is a copy and still points at `first`. It gets a buffer of its own, so that the two
  // threads don't share memory.
  _SCSI_COMMAND slow = Request(kState, kDataFromDevice, first), other = slow;
  other.buffer = reinterpret_cast<std::uint64_t>(second.data());
  std::thread running([&] { EXPECT_EQ(Send(kThunderboltDriver, slow), mac::kIOReturnSuccess); });
  while (Macctl("trace thunderbolt").size() == 0) std::this_thread::yield();
  // The loop above waits until the drive has heard the slow request. Otherwise this one could get
  // in first, and the thread's request would be the busy one. It is turned away and not queued.
  EXPECT_EQ(Send(kThunderboltDriver, other), mac::kIOReturnBusy);
  running.join();
  EXPECT_EQ(Send(kThunderboltDriver, other), mac::kIOReturnSuccess);
}

// Drives the client object by hand through its states, which a connection would pass too quickly
// to be seen. The answer is NoDevice before start, Aborted after the close and NoDevice again once
// termination has begun.
TEST(ThunderboltDriver, ClientTakesRequestsWhileItIsOpenAndStarted) {
  using namespace mac::kernel;
  ServiceOn mac({"thunderbolt"});
  mac::io_connect_t loaded;
  // The connection carries no request. Opening it brings in the driver, whose classes are then
  // allocated by name.
  ASSERT_EQ(Open(kThunderboltDriver, loaded), mac::kIOReturnSuccess);
  Owned<OSObject> driver(allocClassWithName(kThunderboltDriver));
  Owned<OSObject> object(allocClassWithName("com_orvenda_driverX_TalveronUserClient"));
  auto* client = OSDynamicCast<IOUserClient>(object.get());
  _SCSI_COMMAND request = Request(kState);
  IOExternalMethodArguments arguments{};
  // One record serves as input and output and both sizes are right, so the answers below depend on
  // the client's state alone.
  arguments.structureInput = arguments.structureOutput = &request;
  arguments.structureInputSize = arguments.structureOutputSize = sizeof request;
  const auto call = [&] { return client->externalMethod(kSendRequest, &arguments); };

  ASSERT_TRUE(client->initWithTask(current_task(), nullptr, 0));
  EXPECT_EQ(call(), mac::kIOReturnNoDevice);
  ASSERT_TRUE(client->start(OSDynamicCast<IOService>(driver.get())));
  client->clientClose();
  EXPECT_EQ(call(), mac::kIOReturnAborted);
  client->willTerminate(nullptr, 0);
  EXPECT_EQ(call(), mac::kIOReturnNoDevice);
}

// That one wipes the buffer when it ends.
TEST(ThunderboltDriver, StopsBehindTheRequestThatStillRuns) {
  using namespace mac::kernel;
  ServiceOn mac({"thunderbolt"});
  mac::io_connect_t loaded;
  ASSERT_EQ(Open(kThunderboltDriver, loaded), mac::kIOReturnSuccess);
  Owned<OSObject> object(allocClassWithName(kThunderboltDriver));
  auto* const driver = static_cast<com_orvenda_driverX_Talveron*>(object.get());
  // Plays a running request by taking the busy bit. OSTestAndSet answers whether the bit was set
  // before, so false means that it was free and is now held here.
  ASSERT_FALSE(OSTestAndSet(0, driver->BrelBusy()));
  auto stopped = std::async([&] { driver->stop(nullptr); });
  // An expectation and not an assertion: leaving the test here would keep the bit set, and the
  // future's destructor would wait for a stop() that can't end.
  EXPECT_EQ(stopped.wait_for(std::chrono::milliseconds(50)), std::future_status::timeout);
  // Must come before get(), which would otherwise wait for ever.
  OSTestAndClear(0, driver->BrelBusy());
  stopped.get();
}

// A controller that has not finished may still use window and buffer.
TEST(ThunderboltDriver, AfterATimeoutNothingIsSentUntilTheControllerIsIdle) {
  ServiceOn mac({"thunderbolt"});
  // The faster clock keeps the wait for the driver's time limit short.
  control::SetClockSpeed(1000);
  // Far longer than the time limit, so the command stays open through both calls until the clock
  // is advanced.
  Macctl("fault drive.slow thunderbolt seconds=1000000");
  Bytes data(512);
  _SCSI_COMMAND request = Request(kState, kDataFromDevice, data);
  EXPECT_EQ(Send(kThunderboltDriver, request), mac::kIOReturnTimeout);
  EXPECT_EQ(Send(kThunderboltDriver, request), mac::kIOReturnTimeout);
  // Two calls timed out but the drive heard one command. The second call gave up while waiting for
  // the first to finish.
  EXPECT_EQ(Macctl("trace thunderbolt").size(), 1u);
  control::AdvanceClock(std::chrono::seconds(1000000));
  EXPECT_EQ(Send(kThunderboltDriver, request), mac::kIOReturnSuccess);
}

TEST(ThunderboltDriver, DriveThatLeavesOrSleepsIsNoSuccess) {
  ServiceOn mac({"thunderbolt"});
  Bytes data(512);
  _SCSI_COMMAND request = Request(kState, kDataFromDevice, data);
  // The same request is sent asleep, awake and gone, so the three results come from the drive's
  // state and not from the record.
  Macctl("power thunderbolt 0");
  EXPECT_EQ(Send(kThunderboltDriver, request), mac::kIOReturnNoPower);
  Macctl("power thunderbolt 1");
  EXPECT_EQ(Send(kThunderboltDriver, request), mac::kIOReturnSuccess);

  Macctl("fault drive.gone thunderbolt");
  EXPECT_EQ(Send(kThunderboltDriver, request), mac::kIOReturnNoDevice);
  // No kernel object is left once the driver has gone with its drive, even after requests that
  // failed.
  EXPECT_EQ(mac::kernel::LiveObjects(), 0u);
}

TEST(ThunderboltDriver, ReEnumerationTakesTheLinkDown) {
  ServiceOn mac({"thunderbolt"});
  // A length of 0 goes without a buffer. The drive answers with status 0 before it drops the link,
  // so the caller sees a success.
  _SCSI_COMMAND request = Request(Security(0xB5, 0x0032, 0));
  ASSERT_EQ(Send(kThunderboltDriver, request), mac::kIOReturnSuccess);
  EXPECT_EQ(request.status, 0);
  auto entry = [] {
    return mac::IOServiceGetMatchingService(mac::IOServiceMatching(kThunderboltDriver));
  };
  // Taken before the clock moves, while the old entry is still there, to compare it with the new
  // one.
  const mac::io_service_t before = entry();
  control::AdvanceClock(std::chrono::milliseconds(200));
  EXPECT_FALSE(entry());
  control::AdvanceClock(std::chrono::seconds(2));
  EXPECT_TRUE(entry());
  // The drive returns as a new service, so a handle from before can't be used for it.
  EXPECT_NE(entry(), before);
}

}  // namespace
