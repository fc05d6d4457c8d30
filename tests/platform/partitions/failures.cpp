// What is left, and what is said of it, when the user refuses, a tool fails or a volume stays away.

#include <gmock/gmock.h>

#include <fstream>
#include <functional>
#include <future>

#include "mac/machine/machine.h"
#include "mac/settings.h"
#include "tests/platform/partitions/quick_machine.h"
#include "tests/support/file_faults.h"
#include "tests/support/patience.h"
#include "tests/support/users.h"

using testing::HasSubstr;
using testing::MatchesRegex;
using testing::Not;
using namespace std::chrono_literals;

namespace {

// Result of an operation, and whether the allocation unit sizes were set.
using Outcome = std::pair<bool, bool>;

// Keeps the two results apart: the format may succeed while the unit size stays unset, which is
// Outcome(true, false).
Outcome FormatAsExFat(const std::wstring& unitSize, const std::string& partition = "disk2s1") {
  bool sizeSet = false;
  const bool done = DiskObject()->FormatPartition(kDisk, L"ExFAT", 0, partition, L"Films", L"ExFAT",
                                                  unitSize, sizeSet);
  return {done, sizeSet};
}

bool SetStandardUnits() { return DiskObject()->SetAllocationSizeForDisk(kDisk, kWhole); }

// Reads the first sector of the MBR disk disk2.
std::wstring TypeOfLastPartition() {
  std::vector<CPLPartitionInfo> partitions;
  EXPECT_TRUE(DiskObject()->GetDiskPartitionList(partitions, kDisk, true));
  // An empty list gives an empty type, since back() needs at least one element.
  return partitions.empty() ? L"" : partitions.back().partitionType;
}

// Counts runs of diskutil whatever their arguments. Tests compare the number before and after, to
// see that a change has reached the tool or never got that far.
size_t DiskutilStarts() {
  const auto starts = mac::control::Records("start");
  return std::count_if(starts.begin(), starts.end(), [](const mac::Value& start) {
    return start["path"].asString() == "/usr/sbin/diskutil";
  });
}

// Needs at least one prompt, because the index is the size less one.
std::string LastPrompt() {
  const mac::Value prompts = Macctl("show prompts");
  return prompts[prompts.size() - 1]["text"].asString();
}

}  // namespace

TEST(Administrator, IsAskedInTheUsersLanguage) {
  QuickMachine machine;
  // Refusing keeps the volume's unit size unset, so the same three operations can be repeated for
  // each language.
  Macctl("set prompt refuse");
  const std::pair<const char*, const char*> kLanguages[] = {{"Eng", " is trying to "},
                                                            {"Jap", "しようとしています。"},
                                                            {"Rus", " пытается "},
                                                            {"Spa", " intenta "},
                                                            {"Kor", "합니다."},
                                                            {"Ita", " sta "},
                                                            {"Por", " está a tentar "},
                                                            {"Chi", "正在尝试"},
                                                            {"Fra", " essaie "},
                                                            {"Ger", " versucht"},
                                                            {"", " try"}};
  std::set<std::string> prompts;
  for (const auto& [language, words] : kLanguages) {
    mac::NSUserDefaults::standardUserDefaults().setString("Locale", language);
    // The three operations are reading the first sector, setting the standard units and formatting
    // with a chosen size. Only the question about standard units names 128.
    TypeOfLastPartition();
    EXPECT_THAT(LastPrompt(), AllOf(HasSubstr(words), Not(HasSubstr("128")))) << language;
    prompts.insert(LastPrompt());
    EXPECT_FALSE(SetStandardUnits());
    EXPECT_THAT(LastPrompt(), AllOf(HasSubstr(words), HasSubstr("128"))) << language;
    prompts.insert(LastPrompt());
    EXPECT_EQ(FormatAsExFat(L"64"), Outcome(true, false));
    EXPECT_THAT(LastPrompt(), AllOf(HasSubstr(words), Not(HasSubstr("128")))) << language;
    prompts.insert(LastPrompt());
  }
  // The set holds distinct texts, so 11 languages times 3 operations must give 33 different ones.
  // The count below shows that no operation asked twice.
  EXPECT_EQ(prompts.size(), 3 * std::size(kLanguages));
  EXPECT_EQ(PromptCount(), 3 * std::size(kLanguages)) << "one question for each operation";
  for (const std::string& prompt : prompts) EXPECT_EQ(prompt.back(), '\n');
}

TEST(Administrator, EveryAnswerHasItsResult) {
  // Refusal and failure differ for a chosen size: after a refusal the format still counts as done,
  // just without its unit size, while a failing authorization or tool makes the whole call false.
  const struct {
    const char* answer;
    bool standardUnits;
    Outcome chosenUnits;
    const char* layout;
  } kAnswers[] = {
      {"set prompt grant", true, {true, true}, "exfat Films/64K 8190"},
      {"set prompt refuse", false, {true, false}, "exfat Films 8190"},
      {"fault authorization.create times=always", false, {false, false}, "exfat Films 8190"},
      {"fault authorization.start times=always", false, {false, false}, "exfat Films 8190"},
      {"fault program newfs_exfat status=1 times=always",
       false,
       {false, false},
       "exfat Films 8190"},
  };
  QuickMachine machine;
  for (const auto& row : kAnswers) {
    // Faults are cleared and consent is restored before the row's own answer is set. In another
    // order they would undo it, or the row before would reach into this one.
    Macctl("fault off");
    Macctl("set prompt grant");
    Macctl(row.answer);
    EXPECT_EQ(SetStandardUnits(), row.standardUnits) << row.answer;
    EXPECT_EQ(FormatAsExFat(L"64"), row.chosenUnits) << row.answer;
    EXPECT_EQ(LayoutOf("usb-sata"), row.layout) << row.answer << ": mounted in any case";
  }
}

// The next drive takes the disk number of one that leaves, and its volumes take the names.
TEST(Administrator, GrantsNothingOnADriveThatCameMeanwhile) {
  QuickMachine machine;
  const std::function<bool()> kSteps[] = {[] { return FormatAsExFat(L"64").first; },
                                          SetStandardUnits};
  for (const auto& step : kSteps) {
    const size_t asked = PromptCount();
    // Held, the question stays open until the test answers it, which gives time to change drives.
    Macctl("set prompt hold");
    auto done = std::async(std::launch::async, step);
    // The swap must come after the question. Earlier, the operation would simply have started on
    // the other drive.
    ASSERT_TRUE(Await([&] { return PromptCount() > asked; }));
    Macctl("detach usb-sata");
    Macctl("attach sata");
    // Taken when the new drive has the number of the old one, so any write through that number
    // would show in the comparison.
    const auto drives = AllBut("usb-sata");
    Macctl("set prompt grant");
    EXPECT_FALSE(done.get());
    EXPECT_EQ(AllBut("usb-sata"), drives);
    // Puts the first drive back under its number for the second operation.
    Macctl("detach sata");
    Macctl("attach usb-sata");
  }
}

// He may take a day, and the volume can be used.
TEST(Administrator, GrantsNothingOnAVolumeThatIsUsedByThen) {
  QuickMachine machine;
  const std::function<bool()> kSteps[] = {[] { return FormatAsExFat(L"64").second; },
                                          SetStandardUnits};
  const auto store = [](const std::string& file) {
    std::ofstream(mac::disks::Find("disk2s1")->volume->mountPoint + "/" + file) << "mine";
  };
  // The last field tells whether the volume must survive. A stored file or a program using it
  // protects it, even when it has been ejected since. Ejecting alone doesn't, and neither do files
  // that the system puts on a volume by itself.
  const struct {
    const char* what;
    std::function<void()> use;
    bool stays;
  } kUses[] = {
      {"stored", [&] { store("letter"); }, true},
      {"stored and ejected",
       [&] {
         store("letter"), Diskutil({"unmount", "disk2s1"});
       },
       true},
      {"in use", [] { Macctl("volume disk2s1 busy=1"); }, true},
      {"only ejected",
       [] {
         Diskutil({"unmount", "disk2s1"});
       },
       false},
      {"the system's", [&] { store(".fseventsd"), store("._.Trashes"); }, false},
  };
  for (const auto& step : kSteps) {
    for (const auto& [what, use, stays] : kUses) {
      // A new, empty volume for each of the ten rounds, so that files stored in one don't protect
      // the volume in the next.
      ASSERT_EQ(Diskutil({"partitionDisk", "disk2", "MBR", "exfat", "New", "0b"}).status, 0);
      const size_t asked = PromptCount();
      Macctl("set prompt hold");
      auto set = std::async(std::launch::async, step);
      ASSERT_TRUE(mac::machine::Await([&] { return PromptCount() > asked; }, 24h));
      // Read while the question is open. Formatting gives a volume a new UUID, so the same one
      // afterwards proves that it was left alone.
      const std::string volume = mac::disks::Find("disk2s1")->volume->uuid;
      use();
      Macctl("set prompt grant");
      // Success and survival exclude each other: the units are set exactly when the volume could
      // be made anew.
      EXPECT_EQ(set.get(), !stays) << what;
      const auto now = mac::disks::Find("disk2s1")->volume;
      EXPECT_EQ(now->uuid == volume, stays) << what;
      // Whatever the outcome, the user gets a volume that is mounted and writable, also where it
      // was ejected meanwhile.
      EXPECT_FALSE(now->mountPoint.empty() || now->readOnly) << what;
      // A volume still in use would block the partitioning at the start of the next round.
      Macctl("volume disk2s1 busy=0");
    }
  }
}

// The system keeps it mounted for a while after the look. Somebody mounts it to store something.
TEST(Administrator, GrantsNothingOnAVolumeThatIsUsedAfterALook) {
  QuickMachine machine;
  mac::control::SetClockSpeed(1);
  // The first unmount is passed over and the second hangs for an hour and then fails. Clock speed
  // 1 keeps it hanging while the test acts as the other user.
  Macctl("fault program diskutil unmount skip=1 seconds=3600 status=1");
  auto set = std::async(std::launch::async, SetStandardUnits);
  // A fault leaves the list when it strikes, so an empty list means that the unmount is hanging
  // now.
  ASSERT_TRUE(mac::machine::Await([] { return Macctl("show faults").size() == 0; }, 1h));
  const auto volume = [] { return *mac::disks::Find("disk2s1")->volume; };
  const std::string uuid = volume().uuid;
  // Ejecting and mounting leaves the UUID and the content alike, so the operation has to notice
  // the new mount itself. Somebody may be about to store something there.
  ASSERT_EQ(Diskutil({"unmount", "disk2s1"}).status, 0);
  ASSERT_EQ(Diskutil({"mount", "disk2s1"}).status, 0);
  // The hour of the hanging unmount now passes in 3.6 seconds.
  mac::control::SetClockSpeed(1000);
  EXPECT_FALSE(set.get());
  EXPECT_EQ(volume().uuid, uuid);
}

// The look is read-only.
TEST(Administrator, GetsNoSuccessWithAVolumeThatStaysReadOnly) {
  QuickMachine machine;
  const auto volume = [] { return *mac::disks::Find("disk2s1")->volume; };
  const auto hang = [](const char* times) {
    Macctl(std::string("fault program diskutil unmount status=1 ") + times);
  };
  const auto isHanging = [] { return Macctl("show faults").size() == 0; };
  // In the first round the program that uses the volume closes it in time, and in the second it
  // never does.
  for (const bool isClosedInTime : {true, false}) {
    mac::control::SetClockSpeed(1);
    hang("skip=1 seconds=600");
    auto formatted = std::async(std::launch::async, [] { return FormatAsExFat(L"64"); });
    ASSERT_TRUE(mac::machine::Await(isHanging, 1h));
    // Makes sure that the hanging unmount is the one that should end the look, while the volume is
    // still mounted read-only.
    ASSERT_TRUE(volume().readOnly);
    // In use, the volume can't be unmounted and so can't be mounted again for writing.
    Macctl("volume disk2s1 busy=1");
    hang("skip=5 seconds=3600");  // the first after the look
    mac::control::SetClockSpeed(1000);
    ASSERT_TRUE(mac::machine::Await(isHanging, 24h));
    // Released during the second hang, the volume can still be given back writable by a later
    // attempt.
    if (isClosedInTime) Macctl("volume disk2s1 busy=0");
    // The unit size is unset both times. The format counts as done only if the volume became
    // writable again; one left read-only must not be called a success.
    EXPECT_EQ(formatted.get(), Outcome(isClosedInTime, false));
    EXPECT_NE(volume().readOnly, isClosedInTime);
  }
}

TEST(Administrator, GrantsNothingOnAVolumeThatCantBeListed) {
  QuickMachine machine;
  const mac::disks::Volume volume = *mac::disks::Find("disk2s1")->volume;
  std::ofstream(volume.mountPoint + "/letter") << "mine";
  // Listing the mount point fails with an input/output error. Content that can't be seen has to
  // count as the user's, so the volume keeps its UUID.
  EXPECT_EQ(StatusWith("list", 1, std::to_string(EIO), volume.mountPoint, SetStandardUnits), 0);
  EXPECT_EQ(mac::disks::Find("disk2s1")->volume->uuid, volume.uuid);
}

// Somebody else stores his files there.
TEST(Administrator, GrantsNothingOnPartitionsThatWereMadeMeanwhile) {
  QuickMachine machine;
  Macctl("set prompt hold");
  auto done = std::async(std::launch::async, SetStandardUnits);
  ASSERT_TRUE(Await([] { return PromptCount() > 0; }));
  // Same disk, same number, but new partitions made after the question was asked. Consent for the
  // old volume must not extend to this one.
  ASSERT_EQ(Diskutil({"partitionDisk", "disk2", "MBR", "exfat", "Theirs", "0b"}).status, 0);
  ASSERT_EQ(Diskutil({"unmount", "disk2s1"}).status, 0);
  Macctl("set prompt grant");
  EXPECT_FALSE(done.get());
  // The volume isn't even mounted, since that too would change what its owner has left.
  EXPECT_EQ(LayoutOf("usb-sata"), "exfat Theirs (not mounted) 8190") << "as they left it";
}

// A drive comes while one new volume has been found and another is still awaited.
TEST(NewVolumes, AreNotFinishedOnADriveThatCameMeanwhile) {
  QuickMachine machine;
  mac::control::SetClockSpeed(10);
  // The second volume never mounts, so the operation goes on waiting after it has found the first.
  // The drive is swapped in that time.
  Macctl("fault volume.mount disk2s2 times=always");
  auto done = std::async(std::launch::async, [] {
    bool sizesSet = false;
    return DiskObject()->CreatePartitions(
        kDisk, L"MBR",
        {{L"Here", L"ExFAT", 1024 * kMiB, L"64"}, {L"Away", L"ExFAT", 1024 * kMiB, L"64"}},
        sizesSet);
  });
  // A question about disk2s1 shows that the first new volume has been found. The identifier is the
  // third argument.
  const auto looksAtTheFirst = [](const mac::Value& start) {
    return start["arguments"][0].asString() == "info" &&
           start["arguments"][2].asString() == "disk2s1";
  };
  ASSERT_TRUE(mac::control::AwaitRecord("start", looksAtTheFirst, std::chrono::hours(1)));
  mac::Sleep(std::chrono::seconds(1));  // it will look again in two
  Macctl("detach usb-sata");
  Macctl("attach sata");
  // Taken after the swap. Naming or formatting the volume that was found earlier would now hit
  // this drive.
  const auto drives = AllBut("usb-sata");
  EXPECT_FALSE(done.get());
  EXPECT_EQ(AllBut("usb-sata"), drives);
}

// The disk utility looks for its disk some time after it was started.
TEST(Changes, EndWhenTheirDriveLeavesAndAnotherOneGetsItsNumber) {
  QuickMachine machine;
  mac::control::SetClockSpeed(10);
  bool sizesSet = false;
  const std::function<bool()> kChanges[] = {
      [] { return DiskObject()->InitializeAndFormatDisk(kDisk, kWhole); },
      [&] { return DiskObject()->CreatePartitions(kDisk, L"MBR", {}, sizesSet); },
      [] { return DiskObject()->DeletePartition(kDisk, 0, "disk2s1", L"ExFAT"); }};
  for (const auto& change : kChanges) {
    // Each run is held for five seconds before it touches the disk, which leaves time to exchange
    // the drives under the running tool.
    Macctl("fault program diskutil seconds=5");
    const size_t before = DiskutilStarts();
    auto done = std::async(std::launch::async, change);
    // The drive may leave only when the tool has been started, otherwise the change would be
    // refused for another reason.
    ASSERT_TRUE(mac::machine::Await([&] { return DiskutilStarts() > before; }, 1h));
    Macctl("detach usb-sata");
    Macctl("attach sata");
    const auto drives = AllBut("usb-sata");
    // The new drive has the number that the tool was given, so the change must end before the tool
    // looks for its disk.
    EXPECT_FALSE(done.get());
    EXPECT_EQ(AllBut("usb-sata"), drives);
    // The next change needs the first drive under its old number again.
    Macctl("detach sata");
    Macctl("attach usb-sata");
  }
}

// Whoever takes a drive off the bus, or empties it, takes it offline first.
TEST(Changes, KeepTheirDiskOnline) {
  QuickMachine machine;
  mac::control::SetClockSpeed(1);
  // The first unmount fails, so the attempt to go offline is still under way when the change
  // begins.
  Macctl("fault volume.unmount");
  auto earlier = std::async(std::launch::async, [] { return DiskObject()->SetDiskOffline(kDisk); });
  // An empty list of faults shows that the earlier attempt has met its failing unmount.
  ASSERT_TRUE(Await([] { return Macctl("show faults").size() == 0; }));
  // Partitioning takes ten minutes, so the calls below fall into the middle of the change.
  Macctl("fault program diskutil partitionDisk seconds=600");
  const size_t before = DiskutilStarts();
  auto done = std::async(std::launch::async,
                         [] { return DiskObject()->InitializeAndFormatDisk(kDisk, kWhole); });
  ASSERT_TRUE(mac::machine::Await([&] { return DiskutilStarts() > before; }, 1h));
  // Nothing of the disk is mounted any more, which would otherwise look like success to the
  // earlier attempt. It must fail all the same, because the change needs the disk.
  ASSERT_EQ(Diskutil({"unmount", "disk2s1"}).status, 0);
  EXPECT_FALSE(earlier.get()) << "the change has begun meanwhile";
  EXPECT_FALSE(DiskObject()->SetDiskOffline(kDisk));
  // The change holds its own disk and no other.
  EXPECT_TRUE(DiskObject()->SetDiskOffline(99)) << "another one";
  mac::control::SetClockSpeed(1000);
  EXPECT_TRUE(done.get());
  // When the change has ended, its hold on the disk has ended too.
  EXPECT_TRUE(DiskObject()->SetDiskOffline(kDisk));
}

// Between the disk utility's runs, too: a new volume would keep its temporary name. But an
// administrator may take a day for his answer.
TEST(Changes, LetTheirDiskGoOnlyUnderADialog) {
  QuickMachine machine;
  Macctl("set prompt hold");
  mac::control::SetClockSpeed(1);
  auto done = std::async(std::launch::async, [] { return FormatAsExFat(L"64"); });
  // A new volume carries a temporary name with ORV in it until it gets the one that was asked for.
  const auto isUnfinished = [] { return LayoutOf("usb-sata").find("ORV") != std::string::npos; };
  ASSERT_TRUE(Await(isUnfinished));
  // Tries again and again to take the disk offline while the temporary name is there. The result
  // of a try is judged only if the name is still temporary afterwards, so a success that comes
  // just as the name is given doesn't count against the rule.
  for (bool isOffline = false; isUnfinished(); isOffline = DiskObject()->SetDiskOffline(kDisk))
    ASSERT_FALSE(isOffline);
  mac::control::SetClockSpeed(1000);
  ASSERT_TRUE(Await([] { return PromptCount() > 0; }));
  // While the question is open the volume is finished and the disk may go.
  EXPECT_TRUE(DiskObject()->SetDiskOffline(kDisk));
  Macctl("set prompt refuse");
  EXPECT_EQ(done.get(), Outcome(true, false));
}

TEST(Changes, AreNotMadeWhereNobodyHearsThatTheDriveLeaves) {
  QuickMachine machine;
  const auto before = AllBut("");
  // Each of these faults breaks one link of the chain by which a change learns that its drive has
  // left. Without that knowledge the change must not be made.
  for (const char* fault :
       {"registry.port", "registry.source", "registry.notify", "process.watch"}) {
    // Held for an hour, a partitioning that was started nonetheless can still be ended before it
    // changes anything.
    Macctl("fault program diskutil partitionDisk seconds=3600");
    Macctl(std::string("fault ") + fault);
    EXPECT_FALSE(DiskObject()->InitializeAndFormatDisk(kDisk, kWhole)) << fault;
    EXPECT_EQ(AllBut(""), before) << fault;
    // A fault that didn't strike must not reach into the next round.
    Macctl("fault off");
  }
}

TEST(Administrator, ReadsTheFirstSectorOnlyWhenGranted) {
  QuickMachine machine("14.5.0", {"sd-card"});
  // Only the first sector tells that the last partition is a logical one. Without consent, without
  // a usable sector or without an answer in time (90000 seconds are 25 hours) the list is still
  // delivered, with the more general type.
  for (auto [answer, type] : {std::pair("set prompt grant", L"Logical Partition"),
                              {"set prompt refuse", L"Extended Partition"},
                              {"fault authorization.create", L"Extended Partition"},
                              {"fault authorization.start", L"Extended Partition"},
                              {"fault program dd bytes=00", L"Extended Partition"},
                              {"fault program dd seconds=90000", L"Extended Partition"}}) {
    // Restores consent, so that each row differs from the granted case by its own answer alone.
    Macctl("set prompt grant");
    Macctl(answer);
    EXPECT_EQ(TypeOfLastPartition(), type) << answer;
  }
}

TEST(NewVolumes, KeepTheirNameWhenTheirUnitSizeIsNone) {
  QuickMachine machine;
  // None of these is a usable size: no number at all, zero, a unit behind the number, 48 and
  // 2097153 as no powers of two, and a number too large for 64 bits.
  for (const wchar_t* size :
       {L"", L"many", L"0", L"64 KB", L"48", L"2097153", L"99999999999999999999"}) {
    // Renames the volume, so that "Films" below can only come from the format of this round.
    ASSERT_EQ(Diskutil({"eraseVolume", "exfat", "Old", "disk2s1"}).status, 0);
    EXPECT_EQ(FormatAsExFat(size), Outcome(true, false));
    EXPECT_EQ(LayoutOf("usb-sata"), "exfat Films 8190");
  }
  // Without a usable size there is nothing that an administrator would have to allow.
  EXPECT_EQ(PromptCount(), 0u);
}

TEST(NewVolumes, ThatStayAwayAreNoFullSuccess) {
  QuickMachine machine;
  Macctl("fault volume.mount disk2s2 times=always");
  // Starts as true, so the false below must have been written by the call.
  bool sizesSet = true;
  EXPECT_TRUE(DiskObject()->CreatePartitions(
      kDisk, L"GPT",
      {{L"Away", L"ExFAT", 1024 * kMiB, L"64"}, {L"Here", L"ExFAT", 1024 * kMiB, L"64"}},
      sizesSet));
  EXPECT_FALSE(sizesSet);
  // The volume that stays away can't be finished and keeps its temporary name, while the other
  // gets its name and unit size. The dots in the pattern stand for the brackets.
  EXPECT_THAT(LayoutOf("usb-sata"),
              MatchesRegex("msdos EFI 200, exfat ORV[0-9]+ .not mounted. 1024, "
                           "exfat Here/64K 1024"));

  // On this version an APFS volume begins as HFS+ and is converted later. One that stays away is
  // still HFS+, so the call fails, whereas a missing unit size above only cleared the flag.
  Macctl("set os.version 10.14.6");
  EXPECT_FALSE(DiskObject()->CreatePartitions(
      kDisk, L"GPT", {{L"Away", L"APFS", 1024 * kMiB, L""}, {L"Here", L"APFS", 1024 * kMiB, L""}},
      sizesSet));
  EXPECT_THAT(LayoutOf("usb-sata"), MatchesRegex("msdos EFI 200, hfs ORV[0-9]+ .not mounted. 1024, "
                                                 "apfs.Here. 1024"));
}

// These wait for a minute, which takes its time even on a fast clock.
TEST(NewVolumes, FormattedAsApfsMustAppear) {
  QuickMachine machine;
  // disk3 is the container that the format will make, and disk3s1 the volume in it.
  Macctl("fault volume.mount disk3s1 times=always");
  bool sizesSet = false;
  // The format itself works, as the layout below shows, but a volume that nobody can use yet is no
  // success.
  EXPECT_FALSE(DiskObject()->FormatPartition(kDisk, L"ExFAT", 0, "disk2s1", L"Away", L"APFS", L"",
                                             sizesSet));
  EXPECT_EQ(LayoutOf("usb-sata"), "apfs{Away (not mounted)} 8190");
}

TEST(NewVolumes, CreatedAsApfsMustAppear) {
  QuickMachine machine;
  Macctl("fault volume.mount disk3s1 times=always");
  bool sizesSet = false;
  EXPECT_FALSE(DiskObject()->CreatePartitions(
      kDisk, L"MBR",
      {{L"Away", L"APFS", 1024 * kMiB, L""}, {L"Here", L"ExFAT", 1024 * kMiB, L"64"}}, sizesSet));
  // The waiting for the first volume must not keep the second from getting its name and unit size.
  EXPECT_EQ(LayoutOf("usb-sata"), "apfs{Away (not mounted)} 1024, exfat Here/64K 1024");
}

TEST(NewVolumes, AreWaitedForBesideThoseThatWereThere) {
  QuickMachine machine;
  ASSERT_EQ(Diskutil({"partitionDisk", "disk2", "GPT", "apfs", "Work", "0b"}).status, 0);
  mac::control::SetClockSpeed(10);
  // Each volume on this drive that arrives is mounted five seconds late. "Work" is there already,
  // so finding some volume on the disk must not end the wait.
  Macctl("fault arrival.mount usb-sata seconds=5 times=always");
  bool sizesSet = false;
  std::string container = Picked("Work");
  EXPECT_TRUE(DiskObject()->ResizeAndCreatePartitions(
      kDisk, 0, container, 0, 1024 * kMiB, {{L"Late", L"ExFAT", 1024 * kMiB, L"64"}}, sizesSet));
  EXPECT_TRUE(sizesSet);
  EXPECT_EQ(LayoutOf("usb-sata"), "msdos EFI 200, apfs{Work} 1024, exfat Late/64K 1024");
}

TEST(Refused, IsWhatCouldHitTheWrongDisk) {
  // The first drive is disk2, the second is disk3 and its container is disk4. Both helpers below
  // work on disk 3.
  QuickMachine machine("10.14.6", {"usb-sata", "usb-nvme"});
  const auto before = AllBut("");
  const auto disk = DiskObject();
  bool sizesSet = false;
  // A name that begins with a dash would be read by the tool as an option and not as a disk.
  std::string container = "disk4", partition = "disk2s1", none, option = "-all";
  std::wstring exFat = L"ExFAT", apfs = L"APFS";
  auto format = [&](const wchar_t* current, const std::string& what, const wchar_t* wanted) {
    return disk->FormatPartition(3, current, 0, what, L"A", wanted, L"64", sizesSet);
  };
  auto resize = [&](std::string& what, const wchar_t* fileSystem) {
    return disk->ResizeAndCreatePartitions(3, 0, what, 0, 4096 * kMiB,
                                           {{L"A", fileSystem, 1024 * kMiB, L""}}, sizesSet);
  };
  EXPECT_FALSE(format(L"APFS", container, L"NTFS"));
  // The name of a file system has to match exactly: "exFAT" is refused where "ExFAT" is known.
  EXPECT_FALSE(format(L"ExFAT", partition, L"exFAT"));
  EXPECT_FALSE(resize(container, L"NTFS"));
  EXPECT_FALSE(disk->CreatePartitions(kDisk, L"", {}, sizesSet));
  EXPECT_FALSE(disk->DeleteAndReSizePartition(kDisk, 0, none, 0, 0, partition, exFat, false));
  // Neither name can stand for a volume, so every operation that takes one has to refuse it.
  for (std::string* name : {&none, &option}) {
    unsigned long long smallest, largest;
    EXPECT_FALSE(format(L"APFS", *name, L"APFS"));
    EXPECT_FALSE(resize(*name, L"APFS"));
    EXPECT_FALSE(disk->DeletePartition(kDisk, 0, *name, L"APFS"));
    EXPECT_FALSE(disk->ResizePartition(kDisk, 0, *name, 0, true));
    EXPECT_FALSE(disk->GetPartitionSupportShrinkSize(kDisk, 0, *name, smallest, largest));
  }
  // On disk 3 these were listed before, or never: another drive's, the disk itself, the Mac's own,
  // and one of several volumes in a container.
  for (std::string other : {"disk2s1", "disk3", "disk0s2", "disk1", "disk4s1"}) {
    EXPECT_FALSE(format(L"ExFAT", other, L"ExFAT")) << other;
    EXPECT_FALSE(format(L"APFS", other, L"APFS")) << other;
    EXPECT_FALSE(resize(other, L"APFS")) << other;
    EXPECT_FALSE(disk->DeletePartition(3, 0, other, L"ExFAT")) << other;
    EXPECT_FALSE(disk->ResizePartition(3, 0, other, 0, true)) << other;
    // The wrong name is tried in both roles, first as the partition to delete and then as the one
    // to grow.
    EXPECT_FALSE(disk->DeleteAndReSizePartition(3, 0, container, 0, 0, other, exFat, false));
    EXPECT_FALSE(disk->DeleteAndReSizePartition(3, 0, other, 0, 0, container, apfs, false));
  }
  // The commands differ between versions of macOS, so without a version nothing may be run.
  Macctl("set os.version none");
  EXPECT_FALSE(disk->FormatPartition(kDisk, L"ExFAT", 0, partition, L"A", L"ExFAT", L"", sizesSet))
      << "the form of the command is unknown";
  EXPECT_FALSE(disk->CreatePartitions(kDisk, L"MBR", {}, sizesSet));
  // Compared once for all refusals above. No drive is left out here, so a change to any of them
  // would show.
  EXPECT_EQ(AllBut(""), before);
}

// The disk utility would refuse the system's alone.
TEST(Refused, IsEmptyingWhatTheMacOrItsUserWorksFrom) {
  QuickMachine machine("14.5.0", {"usb-nvme"});
  const AnyUser user("Work");
  const auto before = AllBut("");
  const size_t starts = DiskutilStarts();
  const auto disk = DiskObject();
  bool sizesSet = false;
  // Covers the Mac's own disk, named by its container and by its partition, and then the external
  // drive that holds "Work".
  for (auto [number, container] : {std::pair(0, "disk1"), {0, "disk0s2"}, {2, "disk3"}}) {
    EXPECT_FALSE(disk->InitializeAndFormatDisk(number, kWhole));
    EXPECT_FALSE(disk->CreatePartitions(number, L"GPT", {}, sizesSet));
    EXPECT_FALSE(
        disk->FormatPartition(number, L"APFS", 0, container, L"A", L"APFS", L"", sizesSet));
    EXPECT_FALSE(disk->DeletePartition(number, 0, container, L"APFS"));
  }
  // The refusal must come before diskutil is started, since the tool would carry out some of these
  // orders.
  EXPECT_EQ(DiskutilStarts(), starts);
  // Setting the unit size is refused before the question too, so no administrator can consent to
  // it by mistake.
  for (int number : {0, 2}) EXPECT_FALSE(disk->SetAllocationSizeForDisk(number, kWhole));
  EXPECT_EQ(PromptCount(), 0u);
  EXPECT_EQ(AllBut(""), before);
}

TEST(Refused, IsDeletingForWhatCannotGrow) {
  QuickMachine machine;
  // Gives disk2s1 "Films", disk2s2 with container disk3 "Work", disk2s3 "Notes" and disk2s4
  // "Last".
  ASSERT_EQ(
      Diskutil({"partitionDisk", "disk2", "MBR", "exfat", "Films", "1000000000b", "apfs", "Work",
                "1000000000b", "exfat", "Notes", "1000000000b", "exfat", "Last", "0b"})
          .status,
      0);
  const std::string before = LayoutOf("usb-sata");
  // In the first two rows an ExFAT volume should grow, which it can't. The third names the
  // container and its own partition. In the fourth the space lies in front of the container, and
  // in the last "Notes" lies between. Deleting first and failing afterwards would lose a volume
  // for nothing.
  for (auto [grows, goes, fileSystem] : {std::tuple("disk2s1", "disk2s2", L"APFS"),
                                         {"disk2s1", "disk2s3", L"ExFAT"},
                                         {"disk2s2", "disk3", L"APFS"},
                                         {"disk3", "disk2s1", L"ExFAT"},
                                         {"disk3", "disk2s4", L"ExFAT"}}) {
    std::string grown = grows, deleted = goes;
    std::wstring system = fileSystem;
    EXPECT_FALSE(
        DiskObject()->DeleteAndReSizePartition(kDisk, 0, grown, 0, 0, deleted, system, false));
    EXPECT_EQ(LayoutOf("usb-sata"), before) << grows << " over " << goes;
  }
}

// Right behind a container may lie the first one of an extended partition.
TEST(Refused, IsDeletingBehindTheBorderOfAnExtendedPartition) {
  QuickMachine machine("14.5.0", {"sd-card"});
  const auto disk = DiskObject();
  // Formats the first partition as APFS, so that it could grow, and then asks for the second to be
  // deleted in its favour.
  const auto growsOver = [&](std::string container, std::string partition) {
    bool sizeSet = false;
    std::wstring fileSystem = L"ExFAT";
    EXPECT_TRUE(
        disk->FormatPartition(kDisk, fileSystem, 0, container, L"Work", L"APFS", L"", sizeSet));
    return disk->DeleteAndReSizePartition(kDisk, 0, container, 0, 0, partition, fileSystem, false);
  };
  // disk2s2 is a primary partition and disk2s5 the first one inside the extended partition. They
  // are neighbours, but the space can't cross that border.
  EXPECT_FALSE(growsOver("disk2s2", "disk2s5"));
  // Both lie inside the extended partition, so here the container may take the space.
  EXPECT_TRUE(growsOver("disk2s5", "disk2s6"));
  // The entry without a name is the extended partition of 28286 MiB, and the last container fills
  // it but for 1 MiB.
  EXPECT_EQ(LayoutOf("sd-card"), "msdos CARD 16384, apfs{Work} 16384,  28286, apfs{Work} 28285");
}

TEST(Shrinking, HasLimits) {
  QuickMachine machine("14.5.0", {"usb-nvme"});
  unsigned long long smallest = 0, largest = 0;
  EXPECT_TRUE(DiskObject()->GetPartitionSupportShrinkSize(kDisk, 0, "disk3", smallest, largest));
  EXPECT_EQ(largest, 8'378'122'240u);
  // The smallest size comes to 2'094'530'559 bytes, about a quarter of the largest. The rest could
  // be given up.
  EXPECT_EQ(smallest, largest - 6'283'591'681);
}
