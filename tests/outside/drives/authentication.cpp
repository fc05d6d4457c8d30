// Drives of the maker prove themselves on every road, and nothing else does.

#include <openssl/evp.h>
#include <openssl/hmac.h>

#include <future>

#include "Dev/Foun/installation.h"
#include "outside/include/dauth.h"
#include "tests/support/freed_memory.h"
#include "tests/support/played_storage.h"
#include "tests/support/service.h"

namespace {

// One drive, which does with a challenge what the test says.
class PlayedManager : public PlayedStorageManager {
 public:
  // May change the payload in place, which is then read as the drive's answer. Its return value
  // becomes that of Execute.
  std::function<int(Bytes& payload)> execute;
  std::vector<Bytes> challenges;

  // The method is const but the drive has to note its challenges, hence the cast, which is allowed
  // because the tests' managers aren't const objects. The pointer is converted to the interface
  // before it becomes void*, as the receiver will read it back as that. The drive deletes itself
  // on release.
  eZOR_Err CreateObj(void** object, const ISILDevIndex*, const char*) const override {
    *object = static_cast<ISILDevSSDAuth*>(new Drive(const_cast<PlayedManager&>(*this)));
    return ZOR_OK;
  }

 private:
  struct Drive : ISILDevSSDAuth {
    explicit Drive(PlayedManager& manager) : manager(manager) {}
    void Release() override { delete this; }
    const Bytes& GetPayload() override { return payload; }
    void SetPayload(const Bytes& challenge) override { payload = challenge; }
    int Execute() override {
      // Noted before the call, which may overwrite the payload.
      manager.challenges.push_back(payload);
      return manager.execute(payload);
    }
    PlayedManager& manager;
    Bytes payload;
  };
};

// The answer is the HMAC-SHA256 of bytes 32 to 63 of the challenge. It fills the first 32 of 512
// bytes, and the rest stay zero. The challenge must have at least 64 bytes.
Bytes GenuineAnswer(const Bytes& challenge) {
  const Bytes key = InstallationKey("DriveAuthKey", 32).value();
  Bytes answer(512);
  HMAC(EVP_sha256(), key.data(), 32, &challenge[32], 32, answer.data(), nullptr);
  return answer;
}

}  // namespace

TEST(Authentication, OnEveryRoad) {
  const Service service({"sata", "system", "thunderbolt", "usb-sata", "usb-nvme", "sd-express",
                         "sd-card", "flash", "sata2", "system2"});
  const auto ask = [&](const std::string& drive) {
    return AuthenticateDrive(&service.Manager(), &service.Index(drive));
  };
  for (const std::string drive : {"sata", "system", "thunderbolt", "usb-sata", "usb-nvme",
                                  "sd-express", "sd-card", "flash"}) {
    // 1 means genuine and 2 means not. Each drive is tried both ways, so a road that always gave
    // the same result would be noticed.
    EXPECT_EQ(ask(drive), 1) << drive;
    Macctl("drive " + drive + " genuine=0");
    EXPECT_EQ(ask(drive), 2) << drive << " with another key";
    Macctl("drive " + drive + " genuine=1");
  }
  EXPECT_EQ(ask("sata2"), 2);
  EXPECT_EQ(ask("system2"), 2);

  // Without random numbers there is no fresh challenge, so even drives that have just passed are
  // refused.
  Macctl("fault random times=always");
  for (const char* drive : {"sata", "usb-nvme", "flash"}) EXPECT_EQ(ask(drive), 2) << drive;
}

// A drive gives its answer to whoever asks first.
TEST(Authentication, TwoAskAtOnce) {
  const Service service({"sata", "thunderbolt", "usb-sata", "usb-nvme"});
  for (const std::string drive : {"sata", "thunderbolt", "usb-sata", "usb-nvme"}) {
    // Counts successes only, so a single answer that went to the wrong asker makes it less than
    // 20.
    const auto proofs = [&] {
      int count = 0;
      for (int i = 0; i < 20; ++i)
        count += AuthenticateDrive(&service.Manager(), &service.Index(drive)) == 1;
      return count;
    };
    // Forces a thread of its own. By default the work might be put off until its result is
    // fetched, and the two would never overlap.
    auto others = std::async(std::launch::async, proofs);
    EXPECT_EQ(proofs(), 20) << drive;
    EXPECT_EQ(others.get(), 20) << drive;
  }
}

TEST(Authentication, NothingButTheAnswerToThisChallenge) {
  const control::TestMachine mac;
  const Request drive(ISILDevIndex::NVME, "");
  PlayedManager manager;
  Bytes last;
  manager.execute = [&](Bytes& payload) {
    // Keeps the valid answer, which is played back below.
    payload = last = GenuineAnswer(payload);
    return 1;
  };
  ASSERT_EQ(AuthenticateDrive(&manager, &drive), 1);
  EXPECT_EQ(manager.challenges[0].size(), 512u);

  // The first case was right for an earlier challenge, so it is refused only if each challenge is
  // new. "Half an answer" has the first 16 of 32 bytes right, and "a failure" has a perfect answer
  // with the wrong return value. The exception must not get out to the caller.
  const std::pair<const char*, std::function<int(Bytes&)>> others[] = {
      {"an answer of before", [&](Bytes& payload) { return payload = last, 1; }},
      {"zeros", [](Bytes& payload) { return payload.assign(512, 0), 1; }},
      {"the challenge", [](Bytes&) { return 1; }},
      {"nothing", [](Bytes& payload) { return payload.clear(), 1; }},
      {"half an answer",
       [](Bytes& payload) {
         payload = GenuineAnswer(payload);
         return payload.resize(16), 1;
       }},
      {"a failure", [](Bytes& payload) { return payload = GenuineAnswer(payload), 2; }},
      {"an exception", [](Bytes&) -> int { throw std::runtime_error("gone"); }},
  };
  for (const auto& [name, execute] : others) {
    manager.execute = execute;
    EXPECT_EQ(AuthenticateDrive(&manager, &drive), 2) << name;
  }
}

#ifdef WATCHES_FREED_MEMORY
TEST(Authentication, LeavesNoTraceOfItsKey) {
  const control::TestMachine mac;
  const Request drive(ISILDevIndex::NVME, "");
  // The test's own copy of the key outlives the watching, so it isn't freed memory when the traces
  // are counted.
  const Bytes key = InstallationKey("DriveAuthKey", 32).value();
  PlayedManager manager;
  manager.execute = [](Bytes&) { return 1; };
  const FreedMemory freed({key.begin(), key.end()});
  EXPECT_EQ(AuthenticateDrive(&manager, &drive), 2);
  // Shows that the drive was really asked, and that the refusal didn't come before that.
  EXPECT_EQ(manager.challenges.size(), 1u);
  EXPECT_EQ(freed.Traces(), 0);
}
#endif
