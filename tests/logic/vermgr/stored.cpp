// What outlives a restart: drives that have proved themselves, and results that wait for the
// server.

#include <gmock/gmock.h>
#include <sys/resource.h>

#include <csignal>
#include <fstream>

#include "Dev/Foun/whole_file.h"
#include "tests/logic/vermgr/installed.h"
#include "tests/support/file_faults.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Stored : public testing::Test {
 protected:
  // "300 S1 T", for each report that the server has got, and nothing else. Forgets them.
  std::vector<std::string> Reports() {
    std::vector<std::string> reports;
    // Reading and forgetting happen under one lock, so a request that comes in between can't be
    // lost.
    std::lock_guard lock(server_.mutex);
    for (const std::string& request : server_.requests) {
      const Json::Value report = Parsed(request);
      reports.push_back(report["RESULT"].asString() + " " + report["SN"].asString() + " " +
                        report["TARGETVER"].asString());
    }
    server_.requests.clear();
    return reports;
  }
  void LetReportsArrive(bool arrive) {
    // Without an answer a request fails but is still noted, so `Reports` shows tries as well as
    // successes.
    server_.answer = nullptr;
    if (arrive) server_.answer = [](const std::string&) { return "{}"; };
  }

  const Installed installed_;
  PlayedServer server_;
  // Declared after the server and the installation, so that it's destroyed before them.
  Owned<IVM> versions_ = VersionsWith(server_);
  const fs::path firmware_ = installed_.product / "FW/Config";
  const fs::path acceleration_ = installed_.product / "VARDEN/Config";
};

TEST_F(Stored, GenuineDrivesAreKnownByNumberAndFirmware) {
  EXPECT_FALSE(versions_->CheckAuthenticationFromConfigFile("S1", "F1"));
  versions_->SetAuthenticationInfo("S1", "F1");  // before there is a folder for it
  versions_->SetAuthenticationInfo("NO SERIAL", "F2");
  // Both texts must match in full. "1" is a part of "S1" and "F" of "F1", and neither is enough.
  const struct {
    const char *serialNumber, *revision;
    bool known;
  } kCases[] = {{"S1", "F1", true},
                {"NO SERIAL", "F2", true},
                {"S1", "F2", false},
                {"1", "F1", false},
                {"S1", "F", false}};
  for (const auto& c : kCases)
    EXPECT_EQ(versions_->CheckAuthenticationFromConfigFile(c.serialNumber, c.revision), c.known)
        << c.serialNumber << " " << c.revision;
}

// What can't be stored is known until the process ends. Else the maker's own drives count as
// foreign.
TEST_F(Stored, GenuineDrivesAreKnownWhateverBecomesOfTheirFile) {
  const auto prove = [&](const char* drive) { versions_->SetAuthenticationInfo(drive, "F1"); };
  const auto isKnown = [&](const char* drive) {
    return versions_->CheckAuthenticationFromConfigFile(drive, "F1");
  };
  const auto isStored = [&](const char* drive) {  // as the next process finds it
    return StatusOf(Child([&] { _exit(isKnown(drive) ? 0 : 1); })) == 0;
  };
  // Proved by another process, so this one can know the drive only from the file.
  StatusOf(Child([&] { prove("S1"); }));
  EXPECT_TRUE(isKnown("S1"));

  const fs::path kept = installed_.settings.string() + ".kept";
  fs::rename(installed_.settings, kept);  // no key
  prove("S2");
  EXPECT_TRUE(isKnown("S2"));
  // The stored drives can't be read now, while the one just proved is still known here.
  EXPECT_FALSE(isStored("S1"));
  fs::rename(kept, installed_.settings);
  // The attempt to store S2 without the key must not have replaced the file.
  EXPECT_TRUE(isStored("S1"));

  // A full disk.
  std::signal(SIGXFSZ, SIG_IGN);
  rlimit limit{};
  getrlimit(RLIMIT_FSIZE, &limit);
  // With a limit of zero a write to a file fails, and the ignored signal leaves it at an error.
  // Only the soft limit is lowered, so it can be raised again afterwards.
  const rlimit none{0, limit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &none);
  prove("S3");
  setrlimit(RLIMIT_FSIZE, &limit);
  EXPECT_TRUE(isKnown("S3"));
  // The failed write must leave the older file whole.
  EXPECT_TRUE(isStored("S1"));
  // The first store that succeeds must also bring in S2 and S3, which only this process knew until
  // now.
  prove("S4");
  for (const char* drive : {"S1", "S2", "S3", "S4"}) EXPECT_TRUE(isStored(drive)) << drive;

  // Another user's, as after one start with sudo.
  const std::string file = installed_.genuineDrives.string();
  EXPECT_EQ(StatusWith("open", 1, std::to_string(EACCES), file, [&] { prove("S5"); }), 0);
  EXPECT_TRUE(isStored("S5"));

  std::ofstream(installed_.genuineDrives) << "damaged";
  EXPECT_FALSE(isStored("S1"));
  // The read that found the damage has also removed the file.
  EXPECT_FALSE(fs::exists(installed_.genuineDrives));
}

TEST_F(Stored, FirmwareIsReportedAfterThePowerCycle) {
  versions_->CreateFWUpdateT3File("S1", "F2", 10);
  versions_->CreateFWUpdateT3File("S2", "F2", 10);
  EXPECT_EQ(*ReadWholeFile(firmware_),
            R"([{"POC":10,"SN":"S1","TARGETVER":"F2"},{"POC":10,"SN":"S2","TARGETVER":"F2"}])"
            "\n");
  LetReportsArrive(true);
  // No report is due yet: S1 still runs the old firmware at the same power count, and nothing was
  // noted for S3.
  versions_->CheckFWUpdateT3File("S1", "F1", 10);
  versions_->CheckFWUpdateT3File("S3", "F1", 11);
  EXPECT_THAT(Reports(), IsEmpty());

  // Without the server one try is enough for this scan, and nothing is lost.
  LetReportsArrive(false);
  versions_->CheckFWUpdateT3File("S1", "F2", 11);
  // S2 is due as well, but the failed try for S1 has ended the attempts of this scan, so only S1
  // shows up below.
  versions_->CheckFWUpdateT3File("S2", "f2", 11);
  // Ends the scan, so that the next check tries again. Whatever its name says, the entries that
  // wait are kept.
  versions_->DeleteT3FWFileAndFolder();
  EXPECT_THAT(Reports(), ElementsAre("300 S1 F2"));

  LetReportsArrive(true);
  versions_->CheckFWUpdateT3File("S1", "F2", 11);
  // The first call has reported S1 and removed its entry, so the second finds nothing to do.
  versions_->CheckFWUpdateT3File("S1", "F2", 11);
  EXPECT_EQ(Parsed(*ReadWholeFile(firmware_)).size(), 1u);
  // The case counts here: f2 isn't the F2 that was noted, so the result is 327 and not 300. The
  // report names the version that was wanted.
  versions_->CheckFWUpdateT3File("S2", "f2", 11);
  EXPECT_THAT(Reports(), ElementsAre("300 S1 F2", "327 S2 F2"));
  // With the last entry the folder goes, too.
  EXPECT_FALSE(fs::exists(firmware_.parent_path()));
}

TEST_F(Stored, FirmwareOfADriveWithoutHealthRecordIsReportedOnceItRuns) {
  // A power count of 0 at both times can't show a power cycle. The running firmware decides
  // instead: F1 means not yet, F2 means done.
  versions_->CreateFWUpdateT3File("S1", "F2", 0);
  LetReportsArrive(true);
  versions_->CheckFWUpdateT3File("S1", "F1", 0);
  EXPECT_THAT(Reports(), IsEmpty());
  versions_->CheckFWUpdateT3File("S1", "F2", 0);
  EXPECT_THAT(Reports(), ElementsAre("300 S1 F2"));
}

TEST_F(Stored, OddFirmwareEntriesStandInNobodysWay) {
  fs::create_directories(firmware_.parent_path());
  // Only the last entry has a text as its number and a number as its count. It alone is reported,
  // and the odd ones go with the file.
  std::ofstream(firmware_) << R"([7,{"SN":"S1","TARGETVER":"F2"},{"SN":["S1"],"POC":1},
    {"SN":"S1","TARGETVER":"F2","POC":"1"},{"SN":"S1","TARGETVER":"F2","POC":1}])";
  LetReportsArrive(true);
  versions_->CheckFWUpdateT3File("S1", "F2", 2);
  EXPECT_THAT(Reports(), ElementsAre("300 S1 F2"));
  EXPECT_FALSE(fs::exists(firmware_));

  for (const char* noList : {"", "[]", "{\"SN\":1}", "[{"}) {
    // Needed in each round, since the calls of the one before may have removed the folder.
    fs::create_directories(firmware_.parent_path());
    std::ofstream(firmware_) << noList;
    versions_->CheckFWUpdateT3File("S1", "F2", 2);
    versions_->DeleteT3FWFileAndFolder();
    versions_->CreateFWUpdateT3File("S1", "F3", 2);
    // Whatever was there before gives way to a proper list with just the new entry.
    EXPECT_EQ(Parsed(*ReadWholeFile(firmware_)).size(), 1u) << noList;
  }
}

TEST_F(Stored, TheAccelerationIsReportedOnceItHasEnded) {
  // The result is 500 and the stage, so stage 7 gives "507". A stored 0 turns to 1 at stage 1, is
  // kept at stage 2 and gives a report at stage 3.
  const struct {
    int stored, stage;  // -1: nothing is stored
    std::vector<std::string> reports;
    int left;
  } kCases[] = {{-1, 1, {}, -1},         {-1, 0, {}, 0},          {1, 0, {}, 0},
                {0, 1, {}, 1},           {0, 2, {}, 0},           {0, 3, {"503 S T"}, -1},
                {1, 1, {"501 S T"}, -1}, {1, 7, {"507 S T"}, -1}, {2, 3, {}, 2}};
  for (const auto& c : kCases) {
    for (const bool arrives : {false, true}) {
      LetReportsArrive(arrives);
      versions_->DeleteT3VARDENFileAndFolder();
      if (c.stored >= 0) versions_->CreateVARDENT3File("S", "T", c.stored);
      // The names passed here differ from the stored ones on purpose: a report must tell of the S
      // and T that were noted at the start.
      versions_->CheckVARDENT3File("other", "text", c.stage);
      EXPECT_EQ(Reports(), c.reports);
      // A report that doesn't arrive leaves the stored state alone. With 0 stored and stage 3,
      // nothing is left after a delivery, but the 0 is still there without one.
      const int expected = !arrives && !c.reports.empty() ? c.stored : c.left;
      const auto text = ReadWholeFile(acceleration_);
      EXPECT_EQ(text ? Parsed(*text)["VARDENSTATE"].asInt() : -1, expected)
          << c.stored << " " << c.stage;
    }
  }
}

TEST_F(Stored, AnUpdateThatBeginsDuringAReportIsNotLost) {
  versions_->CreateFWUpdateT3File("S1", "F2", 1);
  versions_->CreateVARDENT3File("S1", "T1", 1);
  // Runs in the middle of a report, when the manager has read its file but hasn't cleared it yet.
  // New entries written now must survive the clearing.
  server_.answer = [&](const std::string&) {
    versions_->CreateFWUpdateT3File("S2", "F2", 1);
    versions_->CreateVARDENT3File("S2", "T2", 0);
    return "{}";
  };
  versions_->CheckVARDENT3File("", "", 2);
  // The report was about S1, so finishing it must not remove the file that now speaks of S2.
  EXPECT_EQ(Parsed(*ReadWholeFile(acceleration_))["SN"], "S2");
  versions_->CheckFWUpdateT3File("S1", "F2", 2);
  // One entry for S1 at first, one for S2 from each of the two reports, less the S1 that was
  // reported: 1 + 2 - 1 = 2.
  EXPECT_EQ(Parsed(*ReadWholeFile(firmware_)).size(), 2u);
}

}  // namespace
