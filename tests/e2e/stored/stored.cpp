// What the product has stored may be damaged, all at once. That costs what was in it, and no more.

#include <fstream>

#include "Dev/App/BR/BRC/br_common.h"
#include "Dev/CPL/disk.h"
#include "Dev/CPL/manager.h"
#include "Dev/Foun/user_data.h"
#include "Dev/Foun/whole_file.h"
#include "tests/support/product.h"

namespace {

constexpr char kDamage[] = "damaged";

// Names are relative to UserDataFolder(). AwaitFiles waits for each entry, so a file added here
// must also be one that UseAll causes to be stored.
const struct {
  fs::path name;
  bool isTheUsers;  // nobody but him could replace what is in it, so it is kept
} kFiles[] = {
    {"TLAP", true},         {"DIS/DIS_History.txt", true},
    {"BR/TalBRPref", true}, {"BR/BKPInfo", true},
    {"Hist.dat", false},    {"WidgetList.json", false},
    {"FITBCC", false},      {"FITFeatureUsage", false},
    {"FITPSSD", false},     {"FITConfig", false},
    {"FT", false},          {"orvenda.crl", false},
    {"Config/TLCG", false}, {"Config/TSACG", false},
};

class StoredFiles : public testing::Test {
 protected:
  // The answer of a feature.
  Json::Value Ask(const char* feature, const std::string& command, int answer) {
    // The interface registers for the feature before it sends the command, so that the answer has
    // somewhere to go. Command and answer are numbered separately: command 8 of "DIS" is answered
    // by 5.
    Json::Value params;
    params["uiMsgServerName"] = "TalCLI-1";
    params["featMsgCallbacks"].append(product::FeatureId(feature));
    product_.Ask("registerFeatCB", params);
    params["GUID"] = product::FeatureId(feature);
    params["msg"] = command;
    product_.Send("featCMD", params);
    return product_.Says(answer);
  }

  std::string ChosenBackup() const {
    // Declared before the disk made from it, and so destroyed after it.
    const Owned<ICPLManager> platform{CreateNew_CPL_Manager()};
    const Owned<ICPLDisk> disk = Make<ICPLDisk>(*platform);
    const auto volume = [&](const std::string& name) {
      PATH_INFO path{DeviceOfVolume(name), "", ""};
      disk->GetVolumeGUIDFromDriveLetter(path.path, path.volGuid);
      return path;
    };
    BRCommon::BACKUP_PREF pref;
    pref.method = BACKUP_METHOD_AUTO;
    pref.frequency = BACKUP_FREQUENCY_WEEKLY;
    const std::string folder = disk->GetMountPointFromVolString(volume("Extra").path) + "/texts";
    fs::create_directories(folder);
    // The temporary stream is closed at the end of the statement, so the letter is complete before
    // the backup is ordered.
    std::ofstream(folder + "/letter") << "dear";
    pref.backupInfo = {{{MIME_ALL}, {{folder, "", ""}}}, volume("Store")};
    Json::Value command = pref.MakeJson();
    command["BR_CMD_TYPE"] = 5;
    command["BR_DISK_INDEX"] = 1;  // with the volume "Store"
    return JsonText(command);
  }

  // Each feature stores something, and says that it has.
  void UseAll() {
    EXPECT_EQ(Ask("GF", R"({"CMD_TYPE":1,"TARGET_ACTIVITY":2})", 1)["ERR_TYPE"], 0);
    EXPECT_EQ(Ask("DIS", R"({"CMD_TYPE":8,"DISK_INDEX":1})", 5)["ERR_TYPE"], 0);
    // One command, two answers: 3 is awaited here and 6 in the next line.
    EXPECT_EQ(Ask("BR", ChosenBackup(), 3)["ERR_TYPE"], 0);
    EXPECT_EQ(product_.Says(6)["ERR_TYPE"], 0);
    // Nothing is awaited for these five, which is why AwaitFiles has to poll.
    for (const std::string request :
         {R"("setDiskWidgetList","param":"{}")", R"("incBanner")", R"("send_fit_immediately")",
          R"("incrementFeatureUsage","featID":1100)", R"("setDashHistOn_Req","param":"on")"}) {
      ::Tell(R"({"to":"SVC","from":"TalCLI-1","cmd":)" + request + "}");
    }
  }

  // Some features store theirs a little later.
  template <class Holds>
  static void AwaitFiles(Holds holds) {
    for (const auto& file : kFiles) {
      const fs::path path = UserDataFolder() / file.name;
      EXPECT_TRUE(::Await([&] { return holds(path); })) << path;
    }
  }

  Product product_{Product::kBesideTheApplication, {"system", "sata", "usb-nvme"}, "GF"};
};

TEST_F(StoredFiles, MayAllBeDamagedAtOnce) {
  // A missing file isn't damaged either, so the second wait asks for its existence as well.
  const auto isDamaged = [](const fs::path& file) { return ReadWholeFile(file) == kDamage; };
  UseAll();
  AwaitFiles([](const fs::path& file) { return fs::exists(file); });
  product_.Crash([] {
    // Every file exists by now, and so does its folder. Without the folder the stream would fail
    // silently and damage nothing.
    for (const auto& file : kFiles) std::ofstream(UserDataFolder() / file.name) << kDamage;
  });

  UseAll();
  AwaitFiles([&](const fs::path& file) { return fs::exists(file) && !isDamaged(file); });
  for (const auto& file : kFiles) {
    const fs::path kept = (UserDataFolder() / file.name).string() + ".damaged";
    // Only the user's files need a copy: "TLAP.damaged" must hold the damaged text, while for
    // "Hist.dat" it makes no difference whether there is one.
    EXPECT_TRUE(!file.isTheUsers || isDamaged(kept)) << kept;
  }
}

}  // namespace
