// A user looks at the partitions of his disks and changes them, while another one rescans and plugs
// flash drives in and out.

#include <gmock/gmock.h>

#include "mac/machine/machine.h"
#include "outside/talpack/packages.h"
#include "tests/support/disk_layouts.h"
#include "tests/support/product.h"
#include "tests/support/programs.h"

namespace {

// Sends the partition feature of a running product JSON commands and compares its answers, and
// what the simulated machine then holds, with layouts written as short texts. Command 1 asks for a
// layout, 2 divides a disk anew, 3 formats, 4 deletes one partition and lets another grow, and 5
// shrinks one to make room. The fixture starts the product with its drives, Tell sends an order
// and takes the next thing said as its answer, and LayoutIn turns that into text. Orders that
// leave an answer due therefore need care with what is read next.
constexpr uint64_t kMiB = 1 << 20;
// The RESP_TYPE of an answer that turns a command down as such. One that was taken up and failed
// comes back with the command's own number, both as RESP_TYPE and as ERR_TYPE.
constexpr int kRefused = 6;

// Of a partition: "exfat Films 1024"; "apfs{Work, Notes} 4096"; "*" stands before the running
// system's, and "-" for what can't be read.
std::string Shown(const Json::Value& part) {
  const std::map<int, std::string> kFileSystems = {
      {0, "ntfs"}, {1, "exfat"}, {3, "apfs"}, {4, "hfs"}, {7, "-"}, {8, "msdos"}, {20, ""}};
  const std::map<int, std::string> kKinds = {{28, "extended"}, {29, "free"}, {30, "beyond"}};
  const int kind = part["PARTITION_TYPE"].asInt();
  std::string text = part["IS_OS_PARTITION"].asBool() ? "*" : "", inside;
  text +=
      kKinds.count(kind) ? kKinds.at(kind) : kFileSystems.at(part["PARTITION_FILE_SYSTEM"].asInt());
  for (const Json::Value& one : part["EXT_PART_OR_APFS_CONT_VOL_LIST"]) {
    inside += (inside.empty() ? "" : ", ") + one["EXT_PART_OR_APFS_CONT_VOL_LABEL"].asString();
    EXPECT_FALSE(one["EXT_PART_OR_APFS_CONT_VOL_IS_OS_VOLUME"].asBool());
  }
  const std::string label = part["PARTITION_LABEL"].asString();
  // Volumes inside win over the partition's own label, and with neither just the size follows. A
  // label Films with 1073741824 bytes gives "exfat Films 1024", an unnamed unreadable partition of
  // 200 MiB gives "- 200". Parts of a MiB are cut off.
  text += !inside.empty() ? "{" + inside + "}" : label.empty() ? "" : " " + label;
  return text + " " + std::to_string(part["PARTITION_TOTAL_SIZE"].asUInt64() / kMiB);
}

// Empty for a blank disk and also for an answer without DISK_INFO, since a null value has nothing
// to loop over. Where the difference matters, ERR_TYPE has to be checked as well.
std::string LayoutIn(const Json::Value& answer) {
  std::string text;
  for (const Json::Value& part : answer["DISK_INFO"]["PARTITION_LIST"])
    text += (text.empty() ? "" : ", ") + Shown(part);
  return text;
}

// What the user picks by the name of a volume: its partition, or its container.
std::string Picked(const std::string& volume, const Json::Value& answer) {
  // Volume names must be unique in a layout: the loop doesn't stop at the first match, so the
  // names of two partitions would run together into one string.
  std::string name;
  for (const Json::Value& part : answer["DISK_INFO"]["PARTITION_LIST"]) {
    const Json::Value& inside = part["EXT_PART_OR_APFS_CONT_VOL_LIST"];
    // Of a container the first volume alone counts. The one in "apfs{Work, Notes}" is found as
    // Work, and asking for Notes fails the test.
    const bool holds = inside.isNull() ? part["PARTITION_LABEL"] == volume
                                       : inside[0]["EXT_PART_OR_APFS_CONT_VOL_LABEL"] == volume;
    if (!holds) continue;
    for (const Json::Value& byte : part["PARTITION_MOUNT_POINT"])
      name += static_cast<char>(byte.asInt());
  }
  EXPECT_NE(name, "") << volume;
  return name;
}

class Partitions : public testing::Test {
 protected:
  explicit Partitions(const std::vector<std::string>& drives = {"usb-sata", "flash"})
      : product(Product::kBesideTheApplication, drives, "DP") {}

  void Order(int command, Json::Value members) {
    // The members come by value, so one prepared request can serve for several commands: the
    // number is set in the copy. This doesn't wait, and the answer has to be fetched with Says.
    members["DP_CMD_TYPE"] = command;
    product.Order(members);
  }
  // Right only while no other answer is due, as the next thing said is taken for this one's.
  Json::Value Tell(int command, const Json::Value& members) {
    Order(command, members);
    return product.Says();
  }
  Json::Value Tell(int command, const std::string& members) {
    return Tell(command, *ParseJson(members));
  }

  // Returns when an administrator is asked, who doesn't answer yet.
  void OrderUntilADialog(int command, const Json::Value& members) {
    Macctl("set prompt hold");
    const size_t known = Macctl("show prompts").size();
    Order(command, members);
    // A failed assertion leaves this helper alone, and the test itself goes on. The prompt stays
    // open until the test sets another way of answering.
    ASSERT_TRUE(mac::machine::Await([&] { return Macctl("show prompts").size() > known; },
                                    std::chrono::hours(1)));
  }
  // Its volume is made anew, with units for which an administrator is asked.
  Json::Value Format(const std::string& drive, const std::string& partition) {
    Json::Value request;
    request["DP_DISK_INDEX"] = IndexOf(drive);
    request["PARTITION_FILE_SYSTEM"] = 1;
    request["PARTITION_LABEL"] = "New";
    request["PARTITION_MOUNT_POINT"] = DiskOf(drive) + partition;
    request["PARTITION_ALLOCATION_UNIT_SIZE"] = "64";
    request["FORMAT_PARTITION_DETAILS_EXISTING_FILE_SYSTEM"] = 1;
    return request;
  }

  // By which the service knows the drive.
  int IndexOf(const std::string& drive) {
    // Asks for one index after the other until the disk number in the answer fits. These are looks
    // at the disks, and a look renews what later orders are held against. So don't call this
    // between a change from outside and an order that is to be refused because of it, nor while
    // another answer is due.
    for (int i = 0; i < 20; ++i) {
      Json::Value question;
      question["DP_DISK_INDEX"] = i;
      const Json::Value disk = Tell(1, question)["DISK_INFO"]["PHYSICAL_DRIVE_NUMBER"];
      if ("disk" + disk.asString() == DiskOf(drive)) return i;
    }
    ADD_FAILURE() << drive << " isn't listed";
    return 255;
  }

  Product product;
};

class AllDisks : public Partitions {
 protected:
  AllDisks() : Partitions({}) {}
};

}  // namespace

TEST_F(AllDisks, ShowWhatTheyHold) {
  const std::pair<const char*, const char*> kLayouts[] = {
      {"system", "- 200, *apfs{Mac HD, Extra} 243996"},
      // The last one is of a type that nobody knows.
      {"sata", "exfat Store 1024, - 16, hfs Photos 512, - Unmountable 128, - 64, free 303"},
      {"usb-sata", "exfat Portable 8190"},
      {"usb-nvme", "- 200, apfs{Work, Vault, Notes} 7990"},
      {"thunderbolt", "- 200, exfat Bolt 7990"},
      {"sd-card", "msdos CARD 16384, exfat FILM 16384, extended{LOG, MORE} 28286"},
      {"flash", "msdos STICK 30531"},
      {"sd-express", "exfat EXPRESS 122102"},
  };
  std::map<std::string, std::string> layouts;
  for (int i = 0; i < 8; ++i) {
    const Json::Value answer = Tell(1, R"({"DP_DISK_INDEX":)" + std::to_string(i) + "}");
    EXPECT_EQ(answer["DISK_INFO"]["DISK_INDEX"], i);
    // Kept by disk number, as the test doesn't assume which index a drive has got. A drive that is
    // missing from the answers shows as an empty layout below.
    layouts["disk" + answer["DISK_INFO"]["PHYSICAL_DRIVE_NUMBER"].asString()] = LayoutIn(answer);
  }
  for (const auto& [drive, layout] : kLayouts) EXPECT_EQ(layouts[DiskOf(drive)], layout) << drive;

  EXPECT_EQ(LayoutIn(Tell(3, Format("sd-card", "s2"))),
            "msdos CARD 16384, exfat New 16384, extended{LOG, MORE} 28286");

  // How far a container can shrink is told of the one that is asked for, in either way.
  const std::string disk = DiskOf("usb-nvme");
  const std::string kAsked[] = {R"("SHRINK_PARTITION_NUMBER":2)",
                                R"("SHRINK_PHYSICAL_STORE":")" + disk + "s2\""};
  for (const std::string& asked : kAsked) {
    const Json::Value parts =
        Tell(1, R"({"DP_DISK_INDEX":255,"DP_OPR_TYPE":1,"PHYSICAL_DRIVE_NUMBER":)" +
                    disk.substr(4) + "," + asked + "}")["DISK_INFO"]["PARTITION_LIST"];
    EXPECT_GT(parts[1]["PARTITION_MIN_SHRINK_SIZE"].asUInt64(), 0) << asked;
    EXPECT_EQ(parts[1]["PARTITION_MAX_SHRINK_SIZE"], parts[1]["PARTITION_TOTAL_SIZE"]) << asked;
    EXPECT_EQ(parts[0]["PARTITION_MAX_SHRINK_SIZE"], 0) << asked;
  }
}

// Its partition table can't name what lies behind 2 TiB.
TEST_F(Partitions, OfALargeDiskEndBeforeIts) {
  const std::string order = R"({"DP_DISK_INDEX":255,"PHYSICAL_DRIVE_NUMBER":)" +
                            DiskOf("usb-sata").substr(4) +
                            R"(,"PARTITION_STYLE":0,"CREATE_PARTITIONS_LIST":
         [{"PARTITION_FILE_SYSTEM":1,"PARTITION_LABEL":"A","PARTITION_SIZE":1099511627776}]})";
  Macctl("detach usb-sata");
  EXPECT_EQ(Tell(2, order)["ERR_TYPE"], 2) << "too early";
  // 6442450944 sectors of 512 bytes make 3 TiB, or 3145728 MiB. A takes 1 TiB, the free part ends
  // where 32-bit sector numbers do, at 2 TiB, and the last TiB is beyond. The three add up to one
  // MiB less than the disk.
  Macctl("attach usb-sata sectors=6442450944");
  Macctl("set prompt hold");  // all partitions are primary: nobody is asked which
  const Json::Value answer = Tell(2, order);
  EXPECT_EQ(answer["ERR_TYPE"], 0);
  EXPECT_EQ(LayoutIn(answer), "exfat A 1048576, free 1048575, beyond 1048576");
  EXPECT_EQ(answer["DISK_INFO"]["PARTITION_LIST"][2]["PARTITION_STARTING_OFFSET"].asUInt64(),
            uint64_t{2} << 40);
}

class EachVersion : public Partitions, public testing::WithParamInterface<const char*> {
 protected:
  // Other drives than the one that is changed. A flash drive comes and goes.
  static std::map<std::string, std::string> Others() {
    auto drives = AllBut("usb-sata");
    drives.erase("flash");
    return drives;
  }
};

// They go all ways of the platform layer.
INSTANTIATE_TEST_SUITE_P(MacOS, EachVersion, testing::Values("10.14.6", "14.5.0"),
                         [](const auto& version) {
                           std::string name = version.param;
                           std::replace(name.begin(), name.end(), '.', '_');
                           return name;
                         });

TEST_P(EachVersion, ChangesTheDiskThatWasPicked) {
  Macctl(std::string("set os.version ") + GetParam());
  const int index = IndexOf("usb-sata");
  const auto others = Others();
  // Each step starts from the layout that the one before has left, so they can't be reordered.
  // Work shrinks from 4096 to 2048; of that New takes 1024 and the free part the other 1024,
  // growing from 2871 to 3895. Once New is deleted, Work grows from 2048 to 6966 over its place
  // and the free space.
  const struct {
    int command;
    const char* members;  // "#Work" is what the volume Work lies on
    const char* layout;
  } kSteps[] = {
      {2,
       R"({"PARTITION_STYLE":1,"CREATE_PARTITIONS_LIST":[
           {"PARTITION_FILE_SYSTEM":1,"PARTITION_LABEL":"Old","PARTITION_SIZE":1073741824,
            "PARTITION_ALLOCATION_UNIT_SIZE":"64"},
           {"PARTITION_FILE_SYSTEM":3,"PARTITION_LABEL":"Work","PARTITION_SIZE":4294967296}]})",
       "- 200, exfat Old 1024, apfs{Work} 4096, free 2871"},
      {3,
       R"({"PARTITION_NUMBER":2,"PARTITION_FILE_SYSTEM":1,"PARTITION_LABEL":"Фильмы",
           "PARTITION_MOUNT_POINT":"#Old","PARTITION_ALLOCATION_UNIT_SIZE":"32",
           "FORMAT_PARTITION_DETAILS_EXISTING_FILE_SYSTEM":1})",
       "- 200, exfat Фильмы 1024, apfs{Work} 4096, free 2871"},
      {5,
       R"({"RESIZE_AND_CREATE_PARTITION_DETAILS_RESIZE_PART_NUM":3,
           "RESIZE_AND_CREATE_PARTITION_DETAILS_RESIZE_PART_MOUNT_POINT":"#Work",
           "RESIZE_AND_CREATE_PARTITION_DETAILS_RESIZE_PART_SIZE":2147483648,
           "CREATE_PARTITIONS_LIST":[
             {"PARTITION_FILE_SYSTEM":1,"PARTITION_LABEL":"New","PARTITION_SIZE":1073741824,
              "PARTITION_ALLOCATION_UNIT_SIZE":"64"}]})",
       "- 200, exfat Фильмы 1024, apfs{Work} 2048, exfat New 1024, free 3895"},
      {4,
       R"({"DELETE_AND_RESIZE_PARTITION_DETAILS_RESIZE_PART_MOUNT_POINT":"#Work",
           "DELETE_AND_RESIZE_PARTITION_DETAILS_DELETE_PART_MOUNT_POINT":"#New",
           "DELETE_AND_RESIZE_PARTITION_DETAILS_DELETE_PART_FILE_SYSTEM":1})",
       "- 200, exfat Фильмы 1024, apfs{Work} 6966"},
      {2, R"({"PARTITION_STYLE":0,"CREATE_PARTITIONS_LIST":[]})", ""},
  };
  Json::Value answer;
  for (const auto& step : kSteps) {
    std::string members = step.members;
    // For "#Work" the length is 5 and the name is the 4 letters behind the mark. It is looked up
    // in the answer to the step before; the first step has no marks, as there is no answer yet.
    for (size_t from; (from = members.find('#')) != std::string::npos;) {
      const size_t length = members.find('"', from) - from;
      members.replace(from, length, Picked(members.substr(from + 1, length - 1), answer));
    }
    Json::Value request = *ParseJson(members);
    request["DP_DISK_INDEX"] = index;
    request["DP_CMD_TYPE"] = step.command;
    if ((&step - kSteps) % 2 == 1) Ask("refresh");  // as another user does now and then
    // Ordered without waiting, so that the flash drive goes and comes before the answer is read.
    // That answer must still be the next thing said.
    product.Order(request);
    for (const char* word : {"detach flash", "attach flash"}) Macctl(word);
    answer = product.Says();
    EXPECT_EQ(answer["RESP_TYPE"], step.command);
    EXPECT_EQ(answer["ERR_TYPE"], 0) << step.layout;
    EXPECT_EQ(answer["DISK_INFO"]["DISK_INDEX"], index);
    EXPECT_EQ(LayoutIn(answer), step.layout);
    EXPECT_EQ(answer["DISK_INFO"].get("IS_ALLOCATION_UNIT_SIZE_PROPER", true), true);
    EXPECT_EQ(Others(), others) << step.layout;
  }
}

// Each is refused with an answer, and nothing on the machine has changed.
TEST_F(Partitions, StayWhenTheCommandMeansNoDisk) {
  const int index = IndexOf("usb-sata");
  const std::string disk = DiskOf("usb-sata");
  const int number = std::stoi(disk.substr(4));
  const auto before = AllBut("");
  // Holds members for the four commands at once, and fits the disk that the index names. What
  // follows spoils the choice of the disk, the list or the partition in a copy, so that a refusal
  // can be put down to it.
  Json::Value fitting;
  fitting["DP_DISK_INDEX"] = index;
  fitting["PHYSICAL_DRIVE_NUMBER"] = 255;
  fitting["PARTITION_FILE_SYSTEM"] = 1;
  fitting["PARTITION_MOUNT_POINT"] = disk + "s1";
  fitting["FORMAT_PARTITION_DETAILS_EXISTING_FILE_SYSTEM"] = 1;
  fitting["DELETE_AND_RESIZE_PARTITION_DETAILS_RESIZE_PART_MOUNT_POINT"] = disk + "s1";
  fitting["DELETE_AND_RESIZE_PARTITION_DETAILS_DELETE_PART_MOUNT_POINT"] = disk + "s1";
  fitting["RESIZE_AND_CREATE_PARTITION_DETAILS_RESIZE_PART_MOUNT_POINT"] = disk + "s1";
  fitting["CREATE_PARTITIONS_LIST"][0]["PARTITION_FILE_SYSTEM"] = 1;

  for (int command : {2, 3, 4, 5}) {
    const auto refuses = [&](const Json::Value& request, const std::string& why) {
      const Json::Value answer = Tell(command, request);
      const bool refused = answer["RESP_TYPE"] == kRefused;
      EXPECT_TRUE(refused || (answer["RESP_TYPE"] == command && answer["ERR_TYPE"] == command))
          << command << " " << why << " " << answer;
    };
    for (const auto& [key, right] :
         {std::pair("DP_DISK_INDEX", index), {"PHYSICAL_DRIVE_NUMBER", number}}) {
      // 256 + right would mean the right disk if it were cut to a byte: with 4, 260 becomes 4
      // again.
      std::vector<std::string> values = {"null", "-1",  "\"1\"",
                                         "99",   "255", std::to_string(256 + right)};
      if (command == 2) values.push_back("0");  // the running system's
      for (const std::string& value : values) {
        Json::Value request = fitting;
        // The order matters. For PHYSICAL_DRIVE_NUMBER the index stays 255 and the number decides;
        // for DP_DISK_INDEX the next line replaces it, and the number is the 255 from fitting.
        request["DP_DISK_INDEX"] = 255;
        request[key] = (*ParseJson("[" + value + "]"))[0];
        refuses(request, key + (" " + value));
      }
    }
    Json::Value request = fitting;
    if (command == 2 || command == 5) {
      request.removeMember("CREATE_PARTITIONS_LIST");
      refuses(request, "without a list");
      request["CREATE_PARTITIONS_LIST"][0]["PARTITION_FILE_SYSTEM"] = 0;
    }
    // The index still names usb-sata while these partitions lie on the flash drive. Command 4
    // would thus delete on one disk and grow a partition on another.
    for (const char* partition :
         {"PARTITION_MOUNT_POINT", "DELETE_AND_RESIZE_PARTITION_DETAILS_DELETE_PART_MOUNT_POINT",
          "RESIZE_AND_CREATE_PARTITION_DETAILS_RESIZE_PART_MOUNT_POINT"})
      request[partition] = DiskOf("flash") + "s1";
    refuses(request, "NTFS, or a partition of another disk");
  }
  EXPECT_EQ(AllBut(""), before);
  // Nor is it left to the disk utility to spare the running system.
  for (const mac::Value& start : control::Records("start"))
    EXPECT_NE(start["arguments"][0].asString(), "partitionDisk");

  // The next disk gets the number, and its partitions the names.
  Macctl("detach usb-sata");
  // It takes the same number, and its first partition is exfat too, so the old orders would fit it
  // by name.
  Macctl("attach sata");
  ASSERT_EQ(DiskOf("sata"), disk);
  const auto after = AllBut("");
  for (int command : {2, 3, 4, 5}) {
    const Json::Value answer = Tell(command, fitting);
    EXPECT_EQ(answer["ERR_TYPE"], command) << answer;
    EXPECT_EQ(answer["DISK_INFO"]["DISK_INDEX"], index);
  }
  EXPECT_EQ(LayoutIn(Tell(1, fitting)), "");
  EXPECT_EQ(AllBut(""), after);
}

// Whatever an order says of places and sizes. The Disk Utility may divide the disk anew while he
// looks at it: the names stay, and mean others.
TEST_F(Partitions, AreChangedAsTheUserHasSeenThem) {
  const std::string disk = DiskOf("usb-sata");
  // Works behind the product's back. An EFI partition comes before the three, so Old is s2, Work
  // s3 and Films s4, and the size of Old decides where the latter two begin.
  const auto divide = [&](uint64_t first) {
    const auto bytes = [](uint64_t size) { return std::to_string(size * kMiB) + "b"; };
    ASSERT_EQ(Diskutil({"partitionDisk", disk, "GPT", "exfat", "Old", bytes(first), "apfs", "Work",
                        bytes(4096), "exfat", "Films", bytes(1024)})
                  .status,
              0);
  };
  divide(1024);
  Json::Value order = Format("usb-sata", "s4");
  const Json::Value shown = Tell(1, order);
  // No partition lies at 4096 with a single byte. Such members don't spoil an order whose layout
  // has been asked for: further down it succeeds with them.
  order["FORMAT_PARTITION_DETAILS_PART_STARTING_OFFSET"] = 4096;
  order["FORMAT_PARTITION_DETAILS_PART_TOTAL_SIZE"] = 1;
  order["RESIZE_AND_CREATE_PARTITION_DETAILS_RESIZE_PART_MOUNT_POINT"] = Picked("Work", shown);
  order["RESIZE_AND_CREATE_PARTITION_DETAILS_RESIZE_PART_START_OFFSET"] = 4096;
  order["RESIZE_AND_CREATE_PARTITION_DETAILS_RESIZE_PART_SIZE"] = 2048 * kMiB;
  order["CREATE_PARTITIONS_LIST"] = Json::arrayValue;
  order["DELETE_AND_RESIZE_PARTITION_DETAILS_RESIZE_PART_MOUNT_POINT"] = Picked("Work", shown);
  order["DELETE_AND_RESIZE_PARTITION_DETAILS_DELETE_PART_MOUNT_POINT"] = disk + "s4";
  order["DELETE_AND_RESIZE_PARTITION_DETAILS_DELETE_PART_FILE_SYSTEM"] = 1;

  divide(512);
  const auto before = AllBut("");
  // Work and Films now lie 512 MiB nearer to the front than in the layout last asked for. Command
  // 4 is sent twice, for its refusal shows the new layout and yet must not let the names through.
  for (int command : {3, 5, 4, 4}) EXPECT_EQ(Tell(command, order)["ERR_TYPE"], command);
  EXPECT_EQ(AllBut(""), before);

  // A place counts together with its size, and once an answer has shown them, be it a refusal.
  const Json::Value films = Tell(4, order)["DISK_INFO"]["PARTITION_LIST"][3];
  divide(256);
  Json::Value again = order;
  again["FORMAT_PARTITION_DETAILS_PART_STARTING_OFFSET"] =
      films["PARTITION_STARTING_OFFSET"].asUInt64() - 256 * kMiB;
  const uint64_t size = films["PARTITION_TOTAL_SIZE"].asUInt64();
  // The first try fails though place and size are right, for no answer has shown them yet; its own
  // answer does. The second has no size. The third repeats the first and is carried out.
  for (const auto& [said, error] : {std::pair(size, 3), {0, 3}, {size, 0}}) {
    again["FORMAT_PARTITION_DETAILS_PART_TOTAL_SIZE"] = said;
    EXPECT_EQ(Tell(3, again)["ERR_TYPE"], error) << said;
  }

  divide(512);
  Tell(1, order);
  // One look is enough for the three, although they change the disk. Formatting s4 has to come
  // before 4, which deletes it.
  for (int command : {3, 5, 4}) EXPECT_EQ(Tell(command, order)["ERR_TYPE"], 0) << command;
  EXPECT_EQ(LayoutOf("usb-sata"), "msdos EFI 200, exfat Old 512, apfs{Work} 7478");

  // What a change has left that failed half-way can be changed, too.
  Macctl("fault program diskutil rename status=1");
  order["CREATE_PARTITIONS_LIST"] = *ParseJson(
      R"([{"PARTITION_FILE_SYSTEM":1,"PARTITION_LABEL":"A","PARTITION_SIZE":1073741824}])");
  EXPECT_EQ(Tell(5, order)["ERR_TYPE"], 5);
  EXPECT_EQ(Tell(3, order)["ERR_TYPE"], 0);
  EXPECT_EQ(LayoutOf("usb-sata"),
            "msdos EFI 200, exfat Old 512, apfs{Work} 2048, exfat New/64K 1024");
}

// A flash drive is often named by its number, and the next one of the pack is divided as it is.
TEST_F(Partitions, OfTheNextDiskWithTheNumberStay) {
  const std::string disk = DiskOf("usb-sata");
  Json::Value order = Format("usb-sata", "s4");
  // Brings a disk that has the number, the names and the layout of the last one. The look in
  // between finds the place empty, so what arrives afterwards counts as another disk.
  const auto next = [&] {
    Macctl("detach usb-sata");
    EXPECT_EQ(LayoutIn(Tell(1, order)), "");
    Macctl("attach usb-sata");
    ASSERT_EQ(DiskOf("usb-sata"), disk);
  };
  ASSERT_EQ(Diskutil({"partitionDisk", disk, "GPT", "exfat", "Old", "1073741824b", "apfs", "Work",
                      "4294967296b", "exfat", "Films", "1073741824b"})
                .status,
            0);
  order["DP_DISK_INDEX"] = 255;
  order["PHYSICAL_DRIVE_NUMBER"] = std::stoi(disk.substr(4));
  const Json::Value shown = Tell(1, order);
  const Json::Value& films = shown["DISK_INFO"]["PARTITION_LIST"][3];
  // Place and size are right for the next disk as well, and still it has to be looked at first.
  order["FORMAT_PARTITION_DETAILS_PART_STARTING_OFFSET"] = films["PARTITION_STARTING_OFFSET"];
  order["FORMAT_PARTITION_DETAILS_PART_TOTAL_SIZE"] = films["PARTITION_TOTAL_SIZE"];
  order["RESIZE_AND_CREATE_PARTITION_DETAILS_RESIZE_PART_MOUNT_POINT"] = Picked("Work", shown);
  order["RESIZE_AND_CREATE_PARTITION_DETAILS_RESIZE_PART_SIZE"] = 2048 * kMiB;
  order["CREATE_PARTITIONS_LIST"] = Json::arrayValue;
  order["DELETE_AND_RESIZE_PARTITION_DETAILS_RESIZE_PART_MOUNT_POINT"] = Picked("Work", shown);
  order["DELETE_AND_RESIZE_PARTITION_DETAILS_DELETE_PART_MOUNT_POINT"] = disk + "s4";
  order["DELETE_AND_RESIZE_PARTITION_DETAILS_DELETE_PART_FILE_SYSTEM"] = 1;

  next();
  const auto before = AllBut("");
  // Command 2 comes again at the end, as a refusal must not count as a look.
  for (int command : {2, 3, 4, 5, 2}) EXPECT_EQ(Tell(command, order)["ERR_TYPE"], command);
  EXPECT_EQ(AllBut(""), before);
  Tell(1, order);
  for (int command : {3, 5, 4, 2}) EXPECT_EQ(Tell(command, order)["ERR_TYPE"], 0) << command;
  EXPECT_EQ(LayoutOf("usb-sata"), "");

  next();  // a blank one
  EXPECT_EQ(Tell(2, order)["ERR_TYPE"], 2);
  EXPECT_EQ(LayoutIn(Tell(1, order)), "");
  EXPECT_EQ(Tell(2, order)["ERR_TYPE"], 0);
}

// An administrator may take a day.
TEST_F(Partitions, NobodyWaitsForADialog) {
  const Json::Value format = Format("flash", "s2");
  Json::Value other, system;
  other["DP_DISK_INDEX"] = IndexOf("usb-sata");
  system["DP_DISK_INDEX"] = IndexOf("system");
  // This layout needs an administrator, and its answer stays due until prompts are granted.
  OrderUntilADialog(1, other);

  // Under a layout's dialog a change begins at once.
  Json::Value initialize = *ParseJson(R"({"PARTITION_STYLE":1,"CREATE_PARTITIONS_LIST":[
      {"PARTITION_FILE_SYSTEM":1,"PARTITION_LABEL":"Old","PARTITION_SIZE":4294967296}]})");
  initialize["DP_DISK_INDEX"] = format["DP_DISK_INDEX"];
  EXPECT_EQ(LayoutIn(Tell(2, initialize)), "- 200, exfat Old 4096, free 26236");

  // Under a change's dialog all others are refused, and disks are shown.
  OrderUntilADialog(3, format);
  const auto before = AllBut("flash");
  other["CREATE_PARTITIONS_LIST"] = Json::arrayValue;
  // They are aimed at another disk than the one under change and are refused all the same, without
  // waiting for the dialog.
  for (int command : {2, 3, 4, 5}) EXPECT_EQ(Tell(command, other)["RESP_TYPE"], kRefused);
  EXPECT_EQ(LayoutIn(Tell(1, system)), "- 200, *apfs{Mac HD, Extra} 243996");

  Macctl("set prompt grant");
  // Either answer may come first, so the two are kept by their RESP_TYPE.
  std::map<int, std::string> answers;
  for (int i = 0; i < 2; ++i) {
    const Json::Value answer = product.Says();
    EXPECT_EQ(answer["ERR_TYPE"], 0);
    answers[answer["RESP_TYPE"].asInt()] = LayoutIn(answer);
  }
  EXPECT_EQ(answers, (std::map<int, std::string>{{1, "exfat Portable 8190"},
                                                 {3, "- 200, exfat New 4096, free 26236"}}));
  EXPECT_EQ(AllBut("flash"), before);
}

// So it may, at a dying disk.
TEST_F(Partitions, NobodyWaitsForAHangingProgram) {
  Json::Value hanging, other;
  hanging["DP_DISK_INDEX"] = IndexOf("usb-sata");
  hanging["CREATE_PARTITIONS_LIST"] = Json::arrayValue;
  other["DP_DISK_INDEX"] = IndexOf("flash");
  Macctl("fault program diskutil partitionDisk seconds=1000000");
  Order(2, hanging);
  // The fault leaves the list once the program has met it, so from here on the program hangs.
  ASSERT_TRUE(
      mac::machine::Await([] { return Macctl("show faults").size() == 0; }, std::chrono::hours(1)));
  EXPECT_EQ(LayoutIn(Tell(1, other)), "msdos STICK 30531");
  EXPECT_TRUE(product.Ends());
}

// The order and its dialog would be lost.
TEST_F(Partitions, AreNotReplacedUnderADialog) {
  MakePackage(product.MakersServers().catalogue, "DP", {{"version", "99.0.0"}});
  product.Rescan();
  // The colons reach the free function Tell, which the fixture's own would hide. In the result, 2
  // means that the feature wasn't replaced and 1 that it was.
  const auto update = [&] {
    ::Tell(R"({"to":"SVC","from":"TalCLI-1","cmd":"doUpdate_Feat","param":"DP"})");
    return product.Hears("doUpdate_Feat_Result")["result"];
  };
  const Json::Value format = Format("usb-sata", "s1");
  OrderUntilADialog(3, format);
  EXPECT_EQ(update(), 2);
  Macctl("set prompt grant");
  // The order under the dialog is carried out first, and the same update goes through after it.
  EXPECT_EQ(LayoutIn(product.Says()), "exfat New 8190");
  EXPECT_EQ(update(), 1);
  EXPECT_EQ(LayoutIn(Tell(1, format)), "exfat New 8190");
}
