// What user interfaces draw from the UI manager's lists: drives, features, notices, updates,
// widgets.

#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/filesystem.h"
#include "mac/host.h"
#include "mac/settings.h"
#include "tests/service/core/running_service.h"

using testing::_;
using testing::DoAll;
using testing::Return;
using testing::SetArgReferee;
using testing::StrEq;
namespace fs = ghc::filesystem;

namespace {

using Drive = AdditionalFeatureForOneDrive;

// Feeds a running service from a mocked UI manager and compares the JSON events that a user
// interface receives with the expected ones. Feature and SomeDrive make records with known values,
// Lists installs them before the service starts, and Answer sends a command and takes the next
// event, so requests and events must stay in step. A feature has an update whenever its two
// versions differ. The last tests follow the other direction as well: update requests and widget
// commands that reach the UI manager, and widget lists that the service stores.
UIM_FuncInfo Feature(uint32_t id, const std::string& name, const std::string& installed = "",
                     const std::string& offered = "") {
  UIM_FuncInfo feature;
  feature.id = id;
  feature.info.name = name;
  feature.info.loVersion = installed;
  feature.info.seVersion = offered;
  feature.info.updateAvail = installed != offered;
  return feature;
}

Drive SomeDrive(uint32_t index, const std::wstring& serialNumber) {
  Drive drive;
  drive.index = index;
  // Kept apart from index, so that a mix-up shows: index 2 goes with 6.
  drive.phyNumber = index + 4;
  // The accent checks the way from wide text to the UTF-8 of the events.
  drive.mn = L"Orvenda Portable SSD K\u00e9stan";
  drive.fr = L"KES00101";
  // One above the current firmware, so a drive has an update unless a test says otherwise.
  drive.newFwName = "KES00102";
  drive.sn = serialNumber;
  return drive;
}

struct Lists : RunningService {
  // The actions keep copies, so a test must finish its drives before it builds Lists; later
  // changes do not arrive.
  explicit Lists(std::vector<Drive> drives, const FeatureMap& features = {}) {
    ON_CALL(uiManager, GetAdditionalFeatureList).WillByDefault(SetArgReferee<0>(drives));
    ON_CALL(uiManager, GetFeatureList).WillByDefault(SetArgReferee<0>(features));
    EXPECT_TRUE(service.Start());
  }
  void OfferApplication() {
    // By position: whether there is an offer, the new version, the note, the alarm and the current
    // version, as the "app" part of giveUpdates shows.
    ON_CALL(uiManager, GetTalveronUpdateInfo)
        .WillByDefault(DoAll(SetArgReferee<0>(true), SetArgReferee<1>("8.4.0"),
                             SetArgReferee<2>(L"N\u00e9w"), SetArgReferee<3>(true),
                             SetArgReferee<4>("8.3.0")));
  }
  Json::Value Answer(const std::string& command) {
    Ask("\"cmd\":\"" + command + '"');
    return ui.NextEvent();
  }

  InterfacePort ui{"TalUI"};
};

}  // namespace

TEST(DriveLists, PolicyNamesEachFeatureWithItsDrives) {
  Drive plain = SomeDrive(0, L"A"), updated = SomeDrive(2, L"B");
  // PB stands here twice, yet drive 2 is listed once among its supported devices. The URL of FWUP
  // becomes the drive's newFwURL; plain has no FWUP and so lacks that member.
  updated.funcList = {Feature(5, "PB"), Feature(16, "FWUP"), Feature(5, "PB")};
  updated.funcList[1].info.url = L"https://example.com/fw";
  updated.isOrvendaRIRA = true;
  updated.riraMode = 3;
  // Versions in featList come from this map: PB gets 1.0 and 1.1, although the drive's own entries
  // have none. PO is on no drive and gets null for its devices.
  Lists lists({plain, updated}, {{5, Feature(5, "PB", "1.0", "1.1")}, {8, Feature(8, "PO")}});
  lists.OfferApplication();

  const Json::Value answer = lists.Answer("givePolicy");
  EXPECT_EQ(answer["to"], "all");
  EXPECT_EQ(answer["cmd"], "thisIsPolicy");
  const Json::Value& devices = answer["param"]["deviceInfo"];
  ASSERT_EQ(devices.size(), 2u);
  EXPECT_EQ(devices[0]["mn"], "Orvenda Portable SSD K\u00e9stan");
  // plain was not marked as RIRA and reports 255, where the other drive gives its mode 3.
  EXPECT_EQ(devices[0]["riraMode"], 255);
  EXPECT_FALSE(devices[0].isMember("newFwURL"));
  EXPECT_EQ(devices[1], Parsed(R"({"index":2,"phyNumber":6,"newFwName":"KES00102","sn":"B",
      "mn":"Orvenda Portable SSD Késtan","fr":"KES00101","pbSR":0,"pbSW":0,"pbRR":0,"pbRW":0,
      "isOsDisk":false,"isOrvendaSSD":false,"isOrvendaGenuine":false,"isOrvendaSDCOrUFD":false,
      "isOrvendaSSDWithEnclosure":false,"riraMode":3,"newFwURL":"https://example.com/fw",
      "fwNotice":""})"));
  // The application's offer is appended as a feature with id 255 and without a list of devices.
  EXPECT_EQ(answer["param"]["featList"], Parsed(R"([
      {"feat":{"id":5,"isBLOnly":false,"updateAvail":true,"name":"PB","seVersion":"1.1",
               "loVersion":"1.0","notice":""},"supportedDevices":[2]},
      {"feat":{"id":8,"isBLOnly":false,"updateAvail":false,"name":"PO","seVersion":"",
               "loVersion":"","notice":""},"supportedDevices":null},
      {"feat":{"id":255,"updateAvail":true,"name":"INSTALLER","seVersion":"8.4.0",
               "loVersion":"8.3.0","notice":"Néw"}}])"));
}

TEST(DriveLists, NoticesSayWhetherTheyAreSwitchedOff) {
  Drive drive = SomeDrive(3, L"SN");
  drive.bbVersion = "1A2B";
  drive.funcList = {Feature(16, "FWUP"), Feature(0, "BB"), Feature(5, "PB")};
  // The first drive has newer firmware on offer too, but no FWUP among its features, and so gets
  // no notice.
  Lists lists({SomeDrive(1, L"other"), drive});
  // Ids, each ended by a semicolon. A firmware notice's id is the serial number and the new
  // version, so "SN_KES00102" switches off that offer only, and a later version would be announced
  // again.
  mac::NSUserDefaults::standardUserDefaults().setString("DisabledNotices", "SN_KES00102;n8;");
  lists.OfferApplication();
  // One call for each of the two requests: the drive without BB must not be asked. "1A2B_3C4D" is
  // split at the underscore into the current and the latest version; "1A2B" cannot be split and
  // yields no notice.
  EXPECT_CALL(lists.uiManager, CheckRIRAUpdatable_BB)
      .WillOnce(DoAll(SetArgReferee<1>("1A2B_3C4D"), Return(true)))
      .WillOnce(DoAll(SetArgReferee<1>("1A2B"), Return(true)));
  // The id stands in braces before the message. Texts without a proper pair are left out, while
  // "{n8}" is kept with an empty message, and is off because of the setting above.
  ON_CALL(lists.uiManager, GetNotices)
      .WillByDefault(SetArgReferee<0>(
          std::vector<std::wstring>{L"{N7}Gr\u00fc\u00dfe", L"}turned{", L"without", L"{n8}"}));
  SystemNoticeInfo common, compatible, silent;
  const std::string text = "{SC_1}caf\u00e9";
  // The feedback is raw UTF-8 bytes with the same kind of id in front.
  common.feedback = compatible.feedback = silent.feedback = {text.begin(), text.end()};
  // silent is left without an alarm and does not appear in the answer.
  common.notificationAlarm = compatible.notificationAlarm = true;
  common.model = compatible.model = "Orvenda Portable SSD K\u00e9stan";
  // Only this notice is matched to a drive by its model. Both drives have that model, and the
  // first one's index, 1, is given; common names the same model and still gets -1.
  compatible.isSSDCompatiNotice = true;
  compatible.level = 2;
  ON_CALL(lists.uiManager, GetSysCompNotices)
      .WillByDefault(SetArgReferee<0>(std::vector<SystemNoticeInfo>{common, silent, compatible}));

  EXPECT_EQ(lists.Answer("getNotices_Req"), Parsed(R"({"from":"SVC","to":"talUI",
      "cmd":"getNotices_Resp",
      "notice_FW":[{"id":"SN_KES00102","sn":"SN","currFW":"KES00101","latestFW":"KES00102",
                    "isAlarmOn":false,"disabled":true}],
      "notice_BBFW":[{"id":"SN_3C4D","sn":"SN","currBB":"1A2B","latestBBFW":"3C4D",
                      "isAlarmOn":false,"disabled":false}],
      "notice_SW":{"id":"TAL_8.4.0","current":"8.3.0","latest":"8.4.0","isAlarmOn":true,
                   "disabled":false},
      "notice":[{"id":"N7","message":"Grüße","disabled":false},
                {"id":"n8","message":"","disabled":true}],
      "sysNotice":[{"id":"SC_1","message":"café","disabled":false,"diskIndex":-1,"level":0,
                    "model":"Orvenda Portable SSD Késtan","isSSDCompatiNotice":false},
                   {"id":"SC_1","message":"café","disabled":false,"diskIndex":1,"level":2,
                    "model":"Orvenda Portable SSD Késtan","isSSDCompatiNotice":true}]})"));
  EXPECT_EQ(lists.Answer("getNotices_Req")["notice_BBFW"], Json::Value()) << "no two versions";
}

TEST(DriveLists, LinksAndNothingAtAll) {
  Lists lists({});
  // An empty text becomes an empty array, and a list is passed on as it is. The other requests
  // answer null when there is nothing to tell.
  EXPECT_CALL(lists.uiManager, GetFuncLinks)
      .WillOnce(Return(""))
      .WillOnce(Return(R"([{"name":"a"}])"));
  ExpectAnswers(
      lists, lists.ui,
      {{R"("cmd":"giveFuncLinks")", R"("to":"all","cmd":"theseAreFuncLinks","funclinks":[])"},
       {R"("cmd":"giveFuncLinks")",
        R"("to":"all","cmd":"theseAreFuncLinks","funclinks":[{"name":"a"}])"},
       {R"("cmd":"getSysNotices")", R"("to":"talUI","cmd":"getSysNotices","notices":null)"},
       {R"("cmd":"getNotices_Req")",
        R"("to":"talUI","cmd":"getNotices_Resp","notice":null,"notice_BBFW":null,"notice_FW":null,
           "notice_SW":null,"sysNotice":null)"},
       {R"("cmd":"giveUpdates")",
        R"("to":"ui","cmd":"theseAreUpdate","app":null,"feat":null,"fw":null)"},
       {R"("cmd":"getDiskWidgetList")", R"("to":"all","cmd":"getWidgets_Resp","result":null)"}});
}

TEST(DriveLists, UpdatesOnOffer) {
  Drive portable = SomeDrive(0, L"P"), internal = SomeDrive(1, L"I");
  portable.bbVersion = "ab12cd";
  // Shown as eight hexadecimal digits, "00000101".
  portable.sAreaVersion = 0x101;
  // The same as the installed version: the drive stays in the list, with an empty "next".
  internal.newFwName = "KES00101";
  for (Drive* drive : {&portable, &internal}) {
    drive->funcList = {Feature(16, "FWUP"), Feature(8, "PO", "1.0", "1.1"),
                       Feature(20, "VARDEN", "2.0", "2.1"), Feature(5, "PB", "1.0", "1.1")};
    // VARDEN and PB. PB is then missing from the answer in spite of its update, while VARDEN
    // depends on the status set below.
    drive->funcList[2].info.isBLOnly = drive->funcList[3].info.isBLOnly = true;
  }
  // None of these has an update, so the versions in "feat" must come from the drives. PO is on
  // both drives and is still listed once.
  Lists lists({portable, internal}, {{5, Feature(5, "PB")},
                                     {8, Feature(8, "PO")},
                                     {16, Feature(16, "FWUP")},
                                     {20, Feature(20, "VARDEN")}});
  lists.OfferApplication();
  ON_CALL(lists.uiManager, CheckRIRAUpdatable_BB)
      .WillByDefault([](const Drive& drive, std::string& offer) {
        // The first half differs from the drive's own version on purpose: "from" is AB12CD, the
        // drive's bbVersion in capitals, and only "to" is taken from the offer.
        offer = "000000_AB12CE";
        // For the second drive the offer is filled in but refused, so its "from" and "to" must
        // stay empty.
        return drive.index == 0;
      });
  ON_CALL(lists.uiManager, CheckRIRAUpdatable_SArea)
      .WillByDefault([](const Drive& drive, std::string& offer) {
        offer = "00000101_00000102";
        return drive.index == 0;
      });
  // The first status names drive I, and VARDEN is listed beside PO. The second names no drive,
  // which leaves PO alone and the size at 1.
  EXPECT_CALL(lists.uiManager.listener, GetVardenStatus)
      .WillOnce(Return(VardenStatusInfo{4, "I", 0}))
      .WillOnce(Return(VardenStatusInfo{1, "", 0}));

  const Json::Value answer = lists.Answer("giveUpdates");
  EXPECT_EQ(answer["fw"], Parsed(R"([
      {"diskIndex":0,"mn":"Orvenda Portable SSD Késtan","sn":"P","cur":"KES00101",
       "next":"KES00102","bbVer":"ab12cd","sarea":"00000101","note":"","alarm":false,
       "BridgeBoard":{"from":"AB12CD","to":"AB12CE"},"SArea":{"from":"00000101","to":"00000102"}},
      {"diskIndex":1,"mn":"Orvenda Portable SSD Késtan","sn":"I","cur":"KES00101","next":"",
       "bbVer":"","sarea":"","note":"","alarm":false,"BridgeBoard":{"from":"","to":""},
       "SArea":{"from":"","to":""}}])"));
  EXPECT_EQ(answer["feat"], Parsed(R"([
      {"featName":"PO","cur":"1.0","next":"1.1","note":"","alarm":false},
      {"featName":"VARDEN","cur":"2.0","next":"2.1","note":"","alarm":false}])"));
  EXPECT_EQ(answer["app"], Parsed(R"({"cur":"8.3.0","next":"8.4.0","note":"Néw","alarm":true})"));
  EXPECT_EQ(lists.Answer("giveUpdates")["feat"].size(), 1u) << "the acceleration is off";
}

TEST(DriveLists, AnUpdateIsStartedAndConfirmed) {
  Lists lists({});
  EXPECT_CALL(lists.uiManager, UpdateTalveron);
  EXPECT_CALL(lists.uiManager, UpdateFirmware(std::list<unsigned>{0, 3}));
  // No parameter means an empty list, which differs from an index that cannot be read.
  EXPECT_CALL(lists.uiManager, UpdateFirmware(std::list<unsigned>{}));
  // For -1, "x" and null: what is no index is passed on as 255 instead of being dropped.
  EXPECT_CALL(lists.uiManager, UpdateFirmware(std::list<unsigned>{255})).Times(3);
  EXPECT_CALL(lists.uiManager, UpdateFeature("PO"));
  // Once for the text "2" and once for the number; "x" and the array [2] give 255.
  EXPECT_CALL(lists.uiManager, UpdateRIRA(2)).Times(2);
  EXPECT_CALL(lists.uiManager, UpdateRIRA(255)).Times(2);
  const std::pair<const char*, const char*> cases[] = {
      {R"("cmd":"doUpdate_App")", "doUpdate_App_Resp"},
      {R"("cmd":"doUpdate_FW","param":[0,3])", "doUpdate_FW_Resp"},
      {R"("cmd":"doUpdate_FW")", "doUpdate_FW_Resp"},
      {R"("cmd":"doUpdate_FW","param":[-1])", "doUpdate_FW_Resp"},
      {R"("cmd":"doUpdate_FW","param":["x"])", "doUpdate_FW_Resp"},
      {R"("cmd":"doUpdate_FW","param":[null])", "doUpdate_FW_Resp"},
      {R"("cmd":"doUpdate_Feat","param":"PO")", "doUpdate_Feat_Resp"},
      {R"("cmd":"doUpdate_RIRA","param":"2")", "doUpdate_FW_Resp"},
      {R"("cmd":"doUpdate_RIRA","param":2)", "doUpdate_FW_Resp"},
      {R"("cmd":"doUpdate_RIRA","param":"x")", "doUpdate_FW_Resp"},
      {R"("cmd":"doUpdate_RIRA","param":[2])", "doUpdate_FW_Resp"},
  };
  // The answer only confirms the request. It has no result, even for an unreadable index, and
  // doUpdate_RIRA is confirmed under the name used for firmware.
  for (const auto& [request, answer] : cases) {
    lists.Ask(request);
    EXPECT_EQ(lists.ui.NextEvent(),
              Parsed(R"({"from":"SVC","to":"talUI","cmd":")" + std::string(answer) + "\"}"))
        << request;
  }
}

TEST(Widgets, AreFilledByTheirFeatures) {
  Lists lists({});
  const std::pair<const char*, const char*> cases[] = {
      {"HOME", R"({"DISK_INDEX":2,"HOME_CMD_TYPE":7})"},
      {"HOME", R"({"DISK_INDEX":2,"HOME_CMD_TYPE":9})"},
      {"PB", R"({"PB_CMD_TYPE":1,"PB_DEV_INFO":{"DEVINDEX":2}})"},
      {"DD", R"({"DD_CMD_TYPE":1,"DD_DISK_INDEX":2,"DD_NEED_UPDATE":true})"},
      {"DIS", R"({"CMD_TYPE":0,"DISK_INDEX":2})"},
      {"PO", R"({"PO_CMD_TYPE":14,"PO_DISK_INDEX":2})"},
      {"OVG", R"({"OVGP_BODY":"{\"DISKINDEX\":2}\n","OVGP_MSG_ID":5})"},
      {"RIRA", R"({"CMD_TYPE":2,"devPath":"","diskIndex":2,"useIndex":true})"},
      {"BR", R"({"BR_CMD_TYPE":1,"BR_DISK_INDEX":2,"BR_OPR_TYPE":0})"},
  };
  // Holds the service to the order of the cases. Each command may go out once only, so the
  // requests with an empty or unusable list must send nothing.
  testing::InSequence inOrder;
  for (const auto& [feature, command] : cases) {
    // The line break belongs to the command, as the JSON writer ends its text with one.
    EXPECT_CALL(lists.uiManager, SendP2FMessage(StrEq(product::FindFeature(feature)->id),
                                                StrEq(std::string(command) + "\n")));
  }
  Json::Value widgets;
  for (const char* widget :
       {product::kDriveHealthWidget, product::kPerformanceGraphWidget, product::kBenchmarkWidget,
        product::kVolumesWidget, product::kDiagnosticScanWidget, product::kOptimisationWidget,
        product::kOverProvisioningWidget, product::kSecurityWidget, product::kBackupWidget,
        product::kNewsroomWidget}) {
    widgets.append(widget);
  }
  // The list travels as a text that contains JSON, so it is written twice: first the array, then
  // that text as a quoted string.
  Json::Value text = JsonText(widgets);
  const std::string list = JsonText(text);
  // An empty list in a text succeeds with 1. A real array, a broken text, a missing index and a
  // missing list all give 0.
  const std::pair<std::string, int> requests[] = {{R"("index":2,"widgetList":)" + list, 1},
                                                  {R"("index":2,"widgetList":"[]")", 1},
                                                  {R"("index":2,"widgetList":[])", 0},
                                                  {R"("index":2,"widgetList":"[")", 0},
                                                  {R"("index":2)", 0},
                                                  {R"("widgetList":"[]")", 0}};
  for (const auto& [params, result] : requests) {
    lists.Ask(R"("cmd":"loadAllWidgetInfo","params":{)" + params + "}");
    const Json::Value answer = lists.ui.NextEvent();
    EXPECT_EQ(answer["cmd"], "loadAllDiskWidgetInfo_Resp");
    EXPECT_EQ(answer["result"], result) << params;
  }
}

TEST(Widgets, AreThoseOfTheKindOfDriveUntilTheUserArrangesThem) {
  // Five kinds of drive in the order in which sizes reports them.
  Drive ssd = SomeDrive(0, L"S"), portable = SomeDrive(1, L"P"), card = SomeDrive(2, L"C"),
        nameless = SomeDrive(3, L"N"), enclosed = SomeDrive(4, L"E");
  portable.isOrvendaRIRA = true;
  card.isOrvendaSDCOrUFD = nameless.isOrvendaSDCOrUFD = true;
  // nameless is a card as well, but has no identification.
  card.cid = L"41";
  enclosed.isOrvendaSSDWithEnclosure = true;
  Lists lists({ssd, portable, card, nameless, enclosed});
  const auto sizes = [&] {
    std::string sizes;
    const Json::Value answer = lists.Answer("getDiskWidgetList");
    for (const Json::Value& drive : answer["result"]["widgetInfo"]) {
      const Json::Value& widgets = drive["widgetList"];
      // Two digits for a drive, general before gamer: "55" means five widgets in each mode.
      sizes += std::to_string(widgets["general_mode_widgetList"].size()) +
               std::to_string(widgets["gamer_mode_widgetList"].size()) + " ";
    }
    return sizes;
  };
  const auto store = [&](const char* lists_) {
    // Wrapped in a Json::Value, so that the lists go out as a quoted text and not as an object.
    lists.Ask(R"("cmd":"setDiskWidgetList","param":)" + JsonText(Json::Value(lists_)));
    return lists.ui.NextEvent()["result"].asInt();
  };
  const std::string byKind = "55 44 33 33 44 ";
  EXPECT_EQ(sizes(), byKind);

  const fs::path folder =
      *mac::UserDirectory(mac::Directory::kApplicationSupport) + "/Orvenda/Orvenda Talveron";
  // Without the folder nothing can be stored, and the answer has to say so with 2.
  fs::remove_all(folder);
  EXPECT_EQ(store("{}"), 2) << "there is no folder for it";
  fs::create_directories(folder);

  // The card is known by its identification; the other one has none, and neither has the SSD.
  EXPECT_EQ(store(R"({"widgetInfo":[
      {"sn":"S","cid":"","widgetList":{"general_mode_widgetList":["a"]}},
      {"sn":"x","cid":"41","widgetList":{"gamer_mode_widgetList":["a","b"]}},
      {"sn":"away","cid":"","widgetList":{}}]})"),
            1);
  // S has one general widget, and its missing gamer list counts as 0 instead of falling back to
  // the kind's. The card takes "02" although the serial number sent was "x". nameless has an empty
  // cid, just as the entry of S does, and must not take that entry's list.
  EXPECT_EQ(sizes(), "10 44 02 33 44 ");
  // An object where a text is expected: refused with 2.
  lists.Ask(R"("cmd":"setDiskWidgetList","param":{})");
  EXPECT_EQ(lists.ui.NextEvent()["result"], 2);
  EXPECT_EQ(sizes(), "10 44 02 33 44 ") << "the old lists stay";
  // Names S only: its entry is replaced, while the stored entry of the card survives.
  EXPECT_EQ(store(R"({"widgetInfo":[
      {"sn":"S","cid":"","widgetList":{"general_mode_widgetList":["a","b"]}}]})"),
            1);
  EXPECT_EQ(sizes(), "20 44 02 33 44 ") << "the card was away";
  EXPECT_EQ(store("null"), 1);
  EXPECT_EQ(sizes(), "20 44 02 33 44 ") << "all were";

  // The order matters. "null" left the lists alone above; here it follows "abc", after which the
  // stored lists are already gone. Each text is accepted with 1, and afterwards the drives show
  // the lists of their kind.
  for (const char* odd : {"abc", "", "null", "[]", R"({"widgetInfo":[5]})"}) {
    EXPECT_EQ(store(odd), 1);
    EXPECT_EQ(sizes(), byKind) << odd;
  }
}
