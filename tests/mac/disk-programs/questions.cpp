// What diskutil, bless and df tell, by the keys and lines that callers read.
#include <gmock/gmock.h>

#include <filesystem>
#include <fstream>

#include "mac/disks.h"
#include "mac/disks/layout.h"
#include "tests/support/programs.h"

using namespace testing;
using mac::control::TestMachine;

namespace {

using Arguments = std::vector<std::string>;

// Without a key the items themselves are the texts; with one, the member of that name is taken
// from each item.
std::vector<std::string> Texts(const mac::Value& list, const char* key = nullptr) {
  std::vector<std::string> texts;
  for (const mac::Value& item : list.items()) texts.push_back((key ? item[key] : item).asString());
  return texts;
}

// The id may be that of the container, of one of its stores or of one of its volumes; each leads
// to the same entry. The verb is also accepted in its short form "ap".
mac::Value Container(const std::string& id) {
  return Diskutil({"ap", "list", "-plist", id}).List()["Containers"][0];
}

}  // namespace

TEST(Diskutil, ListsDisksAndTheirParts) {
  TestMachine machine({"usb-nvme", "sd-card"});
  Macctl("attach image");
  // The numbers left out belong to disks that exist but are not physical: disk1 and disk3 are
  // containers.
  EXPECT_THAT(Texts(Diskutil({"list", "-plist", "physical"}).List()["WholeDisks"]),
              ElementsAre("disk0", "disk2", "disk4"))
      << "neither container disks nor images";

  const mac::Value list = Diskutil({"list", "-plist", "/dev/disk4"}).List();
  // The numbers jump from s2 to s5, so a part's name cannot be worked out from its place in the
  // list.
  const Arguments names = {"disk4", "disk4s1", "disk4s2", "disk4s5", "disk4s6"};
  EXPECT_EQ(Texts(list["AllDisks"]), names);
  const mac::Value disk = list["AllDisksAndPartitions"][0];
  EXPECT_EQ(disk["Content"].asString(), "FDisk_partition_scheme");
  // Sectors times 512 make 64021856256 bytes, too much for 32 bits, hence the ll.
  EXPECT_EQ(disk["Size"].asInt(), 125042688ll * 512);
  EXPECT_THAT(Texts(disk["Partitions"], "DeviceIdentifier"), SizeIs(4));
  EXPECT_THAT(
      Texts(Diskutil({"list", "-plist", "disk2"}).List()["AllDisksAndPartitions"][0]["Partitions"],
            "Content"),
      ElementsAre("EFI", "Apple_APFS"));
  // A container's disk can be asked for by name, although the physical list leaves it out.
  EXPECT_THAT(Texts(Diskutil({"list", "-plist", "disk3"}).List()["AllDisks"]),
              ElementsAre("disk3", "disk3s1", "disk3s2", "disk3s3"));
}

TEST(Diskutil, TellsOfOneDisk) {
  TestMachine machine({"usb-sata", "usb-nvme"});
  // Copied while mounted, so that the mount point is still at hand after the unmount below.
  const mac::disks::Volume volume = *mac::disks::Find("disk2s1")->volume;
  const mac::Value told = Diskutil({"info", "-plist", "disk2s1"}).List();
  EXPECT_EQ(told["DeviceIdentifier"].asString(), "disk2s1");
  EXPECT_EQ(told["MountPoint"].asString(), volume.mountPoint);
  EXPECT_EQ(told["VolumeUUID"].asString(), volume.uuid);
  // Device path, mount point and UUID must lead to the very same answer as the short name.
  for (const std::string& id : {std::string("/dev/disk2s1"), volume.mountPoint, volume.uuid})
    EXPECT_EQ(Diskutil({"info", "-plist", id}).List(), told) << id;

  mac::Value info = told;
  mac::StatFs mounted;
  ASSERT_TRUE(mac::statfs(volume.mountPoint, mounted));
  EXPECT_EQ(info["TotalSize"].asUInt(), mounted.size);
  EXPECT_EQ(info["FreeSpace"].asUInt(), mounted.free);
  // Callers tell "not encrypted" from "not known": a volume has the member with the value false,
  // while the whole disk below lacks it.
  EXPECT_TRUE(info["Encryption"].exists());
  EXPECT_FALSE(info["Encryption"].asBool());
  ASSERT_EQ(Diskutil({"unmount", "disk2s1"}).status, 0);
  info = Diskutil({"INFO", "-plist", "disk2s1"}).List();
  // An unmounted volume still answers, with an empty mount point and no free space.
  EXPECT_EQ(info["MountPoint"].asString(), "");
  EXPECT_EQ(info["FreeSpace"].asInt(), 0);

  info = Diskutil({"info", "-plist", "disk2"}).List();
  // The whole disk is 16777216 sectors of 512 bytes, 8589934592 in all.
  EXPECT_EQ(info["Size"].asInt(), 16777216ll * 512);
  EXPECT_EQ(info["TotalSize"], info["Size"]);
  EXPECT_FALSE(info["Encryption"].exists());
}

TEST(Diskutil, FiguresOfAContainerAgree) {
  TestMachine machine({"usb-nvme", "sata"});
  Macctl("attach fusion");
  // Totals that are no multiple of 4096 show whether the sums below still agree to the byte.
  Macctl("volume disk3s1 total=9000000000");
  Macctl("volume disk7s1 total=4000000001");
  // Names containers by their disk, a store and volumes, so that each way of asking is tried.
  for (const char* id : {"disk3", "disk2s2", "disk3s2", "disk1s5s1", "disk7s1"}) {
    const mac::Value container = Container(id);
    // The stores must add up to the ceiling, and the stores less the use of all volumes to the
    // free space. With stores of 100 and volumes using 30 and 20, the container must tell 100 and
    // 50.
    std::uint64_t stores = 0, used = 0;
    for (const mac::Value& store : container["PhysicalStores"].items())
      stores += store["Size"].asUInt();
    for (const std::string& name : Texts(container["Volumes"], "DeviceIdentifier")) {
      const mac::Value volume = Diskutil({"info", "-plist", name}).List();
      used += volume["CapacityInUse"].asUInt();
      // Volumes share their container's room, so each one tells the container's whole size and
      // free space as its own.
      EXPECT_EQ(volume["TotalSize"], container["CapacityCeiling"]) << name;
      EXPECT_EQ(volume["APFSContainerFree"], container["CapacityFree"]) << name;
    }
    EXPECT_GT(used, 0u) << id;
    EXPECT_EQ(stores, container["CapacityCeiling"].asUInt()) << id;
    EXPECT_EQ(stores - used, container["CapacityFree"].asUInt()) << id;
    // Two stores are what makes a container a fusion one.
    EXPECT_EQ(container["Fusion"].asBool(), container["PhysicalStores"].size() == 2) << id;
  }
  EXPECT_EQ(Container("disk2s2")["ContainerReference"].asString(), "disk3");
  EXPECT_TRUE(Container("disk7s1")["Fusion"].asBool());

  Macctl("volume disk3s2 locked=1");
  EXPECT_TRUE(Diskutil({"info", "-plist", "disk3s2"}).List()["Locked"].asBool());
  // The member is missing on a volume that is not locked, rather than false.
  EXPECT_FALSE(Diskutil({"info", "-plist", "disk3s1"}).List()["Locked"].exists());
}

TEST(Diskutil, TellsVolumeGroupsAndLimits) {
  TestMachine machine({"usb-nvme"});
  auto groups = [](const char* id) {
    return Diskutil({"apfs", "listVolumeGroups", "-plist", id})
        .List()["Containers"][0]["VolumeGroups"];
  };
  EXPECT_THAT(Texts(groups("disk1")[0]["Volumes"], "Role"), ElementsAre("Data", "System"));
  EXPECT_THAT(Texts(groups("disk1")[0]["Volumes"], "DeviceIdentifier"),
              ElementsAre("disk1s1", "disk1s5"));
  // A container without groups still has the member, as an empty array that callers can walk.
  EXPECT_EQ(groups("disk3"), mac::Value::array());

  // Shrinks the container first, so that free space lies behind it and the greatest size differs
  // from the present one.
  ASSERT_EQ(Diskutil({"APFS", "resizeContainer", "disk2s2", "4000002048b"}).status, 0);
  const mac::Value limits =
      Diskutil({"APFS", "resizeContainer", "disk2s2", "limits", "-plist"}).List();
  const mac::Value container = Container("disk2s2");
  // Sizes are cut to whole blocks of 4096. The size asked for is exactly 976563 blocks, so nothing
  // is lost here.
  EXPECT_EQ(container["CapacityCeiling"].asUInt(), 4000002048u / 4096 * 4096);
  // Ceiling less free space is what is in use, and the container cannot get smaller than that.
  EXPECT_EQ(limits["MinimumSizeNoGuard"].asUInt(),
            container["CapacityCeiling"].asUInt() - container["CapacityFree"].asUInt());
  EXPECT_EQ(limits["MaximumSize"].asUInt(), 8378122240u) << "with the free space behind";
}

TEST(Diskutil, RefusesWhatItDoesNotKnow) {
  TestMachine machine({"usb-sata"});
  for (const Arguments& arguments :
       std::vector<Arguments>{{},
                              {"frobnicate", "disk2"},
                              {"apfs"},
                              {"info", ""},
                              {"info", "disk77"},
                              {"info", "disk"},
                              {"info", "-all"},
                              {"info", "-plist", "-all"},
                              {"list", "-plist", "disk77"},
                              {"apfs", "list", "-plist", "disk2"},
                              {"ap", "listVolumeGroups", "-plist", "no"},
                              {"mount", "-r"}}) {
    const Ended ended = Diskutil(arguments);
    EXPECT_EQ(ended.status, 1) << PrintToString(arguments);
    // Callers parse the output, so a refusal must leave it empty.
    EXPECT_EQ(ended.output, "") << PrintToString(arguments);
  }
}

TEST(Bless, TellsTheBootVolume) {
  TestMachine machine;
  // Starts the program anew at each call, so that every change of the setting is seen.
  auto boot = [] {
    const Ended ended = Started("/usr/sbin/bless", {"--info", "--plist", "--getBoot"});
    EXPECT_EQ(ended.status, 0);
    return ended.List();
  };
  EXPECT_EQ(boot()["Boot Volume"].asString(), "/dev/disk1s1");
  Macctl("set boot.volume /dev/disk1s5s1");
  EXPECT_EQ(boot()["Boot Volume"].asString(), "/dev/disk1s5s1");
  // Having no boot volume is no error: the program still ends with 0.
  Macctl("set boot.volume none");
  EXPECT_EQ(boot(), mac::Value::dictionary()) << "a dictionary without the member";
}

TEST(Df, BeginsItsLastLineWithTheDevice) {
  TestMachine machine({"usb-sata"});
  const std::string mount = mac::disks::Find("disk2s1")->volume->mountPoint;
  // A directory named like an option, to show where options end.
  std::filesystem::create_directory(mount + "/-h");
  // Makes the relative path "-h" lead to that directory.
  std::filesystem::current_path(mount);
  const struct {
    Arguments arguments;
    const char* device;
  } kCases[] = {{{"--", mount}, "/dev/disk2s1"},
                {{mount + "/-h"}, "/dev/disk2s1"},
                {{"--", "-h"}, "/dev/disk2s1"},
                {{"/"}, "/dev/disk1s5s1"},
                {{"--", "/usr"}, "/dev/disk1s1"}};
  for (const auto& expected : kCases) {
    const Ended ended = Started("/bin/df", expected.arguments);
    EXPECT_EQ(ended.status, 0);
    // The pattern covers the whole output: one heading, then one line that begins with the device
    // and a space, so that disk2s1 cannot pass for disk2s10.
    EXPECT_THAT(ended.output,
                MatchesRegex("Filesystem[^\n]*\n" + std::string(expected.device) + " [^\n]*\n"));
  }
  // Without the "--" the same "-h" is read as an option and refused, though a directory of that
  // name is there. A path that does not exist is refused as well.
  for (const Arguments& arguments : {Arguments{"-h"}, Arguments{"--", mount + "/none"}}) {
    const Ended ended = Started("/bin/df", arguments);
    EXPECT_EQ(ended.status, 1);
    EXPECT_EQ(ended.output, "");
  }
  // Leaves the volume before the machine is taken down, so that later tests do not start in a
  // directory that is gone.
  std::filesystem::current_path("/");
}
