#include "Dev/Foun/logger.h"

#include <gtest/gtest.h>

#include <cerrno>
#include <fstream>

#include "mac/control/control.h"
#include "mac/host.h"

namespace {

using Fields = std::vector<std::string>;

// The records, each without its time, pid and thread.
std::vector<Fields> Records() {
  std::ifstream file(*mac::UserDirectory(mac::Directory::kLibrary) + "/Logs/Orvenda Talveron.log");
  std::vector<Fields> records;
  for (std::string line; std::getline(file, line);) {
    const Fields fields = tp_strutils::Split(line, '\t');
    records.emplace_back(fields.begin() + 3, fields.end());
  }
  return records;
}

void LogAtTheEnd() { TP_LOG(L"LATE", Notice, L"still here"); }

}  // namespace

TEST(Logger, RecordArrivesWhole) {
  const mac::control::TestMachine machine;
  errno = ENOENT;
  const int line = __LINE__ + 1;
  TP_LOG(L"SILH", Failure,
         L"last error[" << errno << "]\t" << std::string("gr\xC3\xB6\xC3\x9F\x65"));
  EXPECT_EQ(errno, ENOENT);
  EXPECT_EQ(Records(), std::vector<Fields>({{"4", "SILH", "TestBody", std::to_string(line),
                                             "last error[2]\\tgr\xC3\xB6\xC3\x9F\x65"}}));
}

TEST(Logger, TroubleWhileWritingStaysInside) {
  const mac::control::TestMachine machine;
  const auto broken = []() -> int { throw std::runtime_error("no text"); };
  EXPECT_NO_THROW(TP_LOG(L"SILH", Failure, L"value " << broken()));
  EXPECT_TRUE(Records().empty());
}

TEST(Logger, NothingIsBuiltWithoutALogger) {
  const mac::control::TestMachine machine;
  mac::control::Run({"fault", "logger", "times=always"});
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
  ASSERT_EQ(Records().size(), 1u);
  EXPECT_EQ(Records()[0].back(), "still here");
}
