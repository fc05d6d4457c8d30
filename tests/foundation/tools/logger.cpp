#include "Dev/Foun/logger.h"

#include <gmock/gmock.h>

#include <cerrno>

#include "mac/control/control.h"
#include "tests/support/log_records.h"
#include "tests/support/macctl.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

void LogAtTheEnd() { TP_LOG(L"LATE", Notice, L"still here"); }

}  // namespace

TEST(Logger, RecordArrivesWhole) {
  const mac::control::TestMachine machine;
  errno = ENOENT;
  const int line = __LINE__ + 1;
  TP_LOG(L"SILH", Failure,
         L"last error[" << errno << "]\t" << std::string("gr\xC3\xB6\xC3\x9F\x65"));
  EXPECT_EQ(errno, ENOENT);
  ASSERT_THAT(LogRecords(), ElementsAre("4 SILH TestBody: last error[2]\\tgr\xC3\xB6\xC3\x9F\x65"));
  EXPECT_EQ(LogFields()[0][6], std::to_string(line));
}

// The name of a file on a foreign disk may be in any encoding.
TEST(Logger, ForeignTextCostsOnlyItsForeignCharacters) {
  const mac::control::TestMachine machine;
  TP_LOG(L"SILH", Failure, L"cannot open " << "Fotos für\xFC\xE2\x82.bin");
  EXPECT_THAT(LogRecords(), ElementsAre("4 SILH TestBody: cannot open Fotos für???.bin"));
}

// A server's text, logged at each try, could fill the disk.
TEST(Logger, LongRecordsAreCut) {
  const mac::control::TestMachine machine;
  TP_LOG(L"SILH", Failure, std::string(1 << 20, 'x'));
  EXPECT_LT(LogRecords().at(0).size(), 5000u);
}

TEST(Logger, TroubleWhileWritingStaysInside) {
  const mac::control::TestMachine machine;
  const auto broken = []() -> int { throw std::runtime_error("no text"); };
  EXPECT_NO_THROW(TP_LOG(L"SILH", Failure, L"value " << broken()));
  EXPECT_THAT(LogRecords(), IsEmpty());
}

TEST(Logger, NothingIsBuiltWithoutALogger) {
  const mac::control::TestMachine machine;
  Macctl("fault logger times=always");
  bool built = false;
  TP_LOG(L"SILH", Failure, (built = true));
  EXPECT_FALSE(built);
}

// Threads may log until the very end, after the statics of the library are gone.
TEST(Logger, OutlivesStaticDestructors) {
  const mac::control::TestMachine machine;
  EXPECT_EXIT(
      {
        atexit(LogAtTheEnd);
        Logger::GetInstance();
        exit(0);
      },
      testing::ExitedWithCode(0), "");
  EXPECT_THAT(LogRecords(), ElementsAre("1 LATE LogAtTheEnd: still here"));
}
