// What the server is told, what it answers, and what holds without it.

#include <gmock/gmock.h>

#include <fstream>

#include "Dev/BL/VERMGR/cached_configuration.h"
#include "tests/logic/vermgr/installed.h"

using testing::ElementsAre;

namespace {

// The second notice has an empty text and the second link a file address. Both entries must
// survive parsing, the first with a null text and the second with an empty URL.
constexpr char kR1[] = R"({"LANGOBJ":{"FUNCNAME":"LANGUAGE"},
  "NOTICELIST":[{"CONTNT":"Hello"},{"CONTNT":""}],
  "FUNCLINKS":[{"NAME":"a \"b\" é","VER":"1","URL":"HTTPS://u"},
               {"NAME":"z","VER":"2","URL":"file:///Applications/Calculator.app"}]})";

// One entry of each kind that the T2 answer can carry. BALLOON comes both as the text "true" and
// as a boolean, and both must be understood. BMPROFILE leaves out some measures on purpose, so
// that their places can be seen to stay zero.
constexpr char kR2[] = R"({
  "COMMON":[{"FUNCNAME":"INSTALLER","VER":"8.4.0","NOTICE":"New","BALLOON":"true"},
            {"FUNCNAME":"HOME","ORINAME":"Home","VER":"8.3.0","NOTICE":"é","ONLYBL":false}],
  "COMPNOTICE":[{"ITEM":"i","CHECK":"c","FEEDBACK":"f","LEVEL":3,"BALLOON":true}],
  "SSDLIST":[{"MODEL":"M","SN":"S1","FW":"F1","LATESTFW":"F2","ORVENDA":true,"GENUINE":1,
    "SSDFUNCLIST":[{"FUNCNAME":"PO","ORINAME":"Speed","VER":"1.2","ONLYBL":true,"BALLOON":true}],
    "EXCEPTFUNCLIST":[{"FUNCNAME":"DD","ORINAME":"Details"}],
    "PB":{"SR":1,"SW":2,"RR":3,"RW":4},
    "BMPROFILE":{"SRCHUNKSIZE":5,"SRQUEUEDEPTH":6,"RWTHREADCOUNT":7,"MEASURECOUNT":8,
                 "SANDBOXSIZE":9},
    "TEMP":{"WARNTEMP":70,"CRITICALTEMP":80},
    "SSDCOMPNOTICE":[{"ITEM":"x","CHECK":"y","FEEDBACK":"z","LEVEL":1,"BALLOON":false}]}]})";

// The manager is made from the played server, so it is declared after it. Members are destroyed in
// reverse order, which lets the manager go while its server still exists.
class VersionCheck : public testing::Test {
 protected:
  // What the drive with this number has from the server.
  static IVM::AddFeatsForSSD Drive(IVM& versions, const char* serialNumber,
                                   const char* model = nullptr) {
    // A fresh value for every question: a drive that isn't found keeps an empty newFwName, which
    // the tests compare with "".
    IVM::AddFeatsForSSD drive;
    versions.GetModelSpecific(serialNumber, drive, model);
    return drive;
  }

  // Which of the four flags are set.
  static std::vector<bool> NetworkState(IVM& versions) {
    bool lookup, connection, certificate, http;
    // The order matters to the callers: network states 1 to 4 set these flags from left to right.
    versions.GetNetworkState(lookup, connection, certificate, http);
    return {lookup, connection, certificate, http};
  }

  const Installed installed_;
  PlayedServer server_;
  Owned<IVM> versions_ = VersionsWith(server_);
};

TEST_F(VersionCheck, RequestsAreWrittenAsTheServerReadsThem) {
  // The language is given in small letters and must leave in capitals, as "ENG" in T1.
  versions_->SetTalveronLanguage("eng");
  versions_->SetTalveronVersionLocal();
  versions_->SetOS("macOS");
  versions_->SetTALInfo();
  versions_->SendT1();

  // Sent before the system is described: the request must still hold every field, with empty
  // texts, PCTYPE 0 and an empty list of drives.
  versions_->SendT2AndParseData();
  versions_->SetSystemInfo("o", "v", "a", "c", "m", "ENG", "8.3.0", 2);
  // CAPACITY is in whole units of 10^9 bytes, rounded down: 1000204886016 becomes 1000, and
  // 999999999 in the next call becomes 0. The type -1 wraps to 4294967295 and must be written
  // unsigned.
  versions_->AddSSDInfo("M", 1000204886016, "S", "d", "1", "F", "V", "D", "R", "r",
                        static_cast<uint32_t>(-1), "B", "A");
  // A drive without any data is listed too. The joined fields then keep just their separators: "_"
  // for DID_REV and a blank for DRIVER, where the first drive has "D_r" and "d 1".
  versions_->AddSSDInfo("", 999999999, "", "", "", "", "", "", "", "", 0, "", "");
  versions_->SendT2AndParseData();
  EXPECT_EQ(versions_->GetDriverInfoFromT2("S"), "d 1");

  _T3DataSet result{L"S", L"F", L"T", L"FWUP", kFirmwareUpdated, -1};
  // The wide texts of the result become plain ones in T3, and its last two values become the
  // single number 299.
  versions_->SetResultInfo(result);
  // False because nobody answers; the request is recorded nevertheless and compared below.
  EXPECT_FALSE(versions_->SendT3());

  std::string banners;
  EXPECT_FALSE(versions_->SendBannerReq(banners));

  // The application of this installation has no version.
  const char* kExpected[] = {
      R"({"LANGUAGE":"ENG","MSG":"T1","OS":"macOS","TALOS":"mac","TALVER":"5.0.0.45"})",
      R"({"MSG":"T2","SSDLIST":[],"SYSTEM":{"CHIPSET":"","DRAM":"","LANGUAGE":"","OS":"",)"
      R"("OSARCHI":"","OSVER":"","PCTYPE":0,"TALOS":"mac","TALVER":""}})",
      R"({"MSG":"T2","SSDLIST":[{"BBFW":"B","CAPACITY":1000,"DID":"D","DID_REV":"D_r",)"
      R"("DRIVER":"d 1","FW":"F","INTFTYPE":4294967295,"MODEL":"M","RB":"R","SAREA":"A",)"
      R"("SN":"S","VID":"V"},{"BBFW":"","CAPACITY":0,"DID":"","DID_REV":"_","DRIVER":" ",)"
      R"("FW":"","INTFTYPE":0,"MODEL":"","RB":"","SAREA":"","SN":"","VID":""}],)"
      R"("SYSTEM":{"CHIPSET":"c","DRAM":"m","LANGUAGE":"ENG","OS":"o","OSARCHI":"a",)"
      R"("OSVER":"v","PCTYPE":2,"TALOS":"mac","TALVER":"8.3.0"}})",
      R"({"FWVER":"F","MODULENAME":"FWUP","MSG":"T3","OS":"macOS","RESULT":299,"SN":"S",)"
      R"("TALOS":"mac","TALVER":"5.0.0.45","TARGETVER":"T"})",
      R"({"MSG":"BannerReq","OS":"macOS","TALOS":"mac","TALVER":"5.0.0.45"})"};
  const std::vector<std::string> requests = server_.Requests();
  // Must hold before the loop indexes kExpected. Equal counts also show that these requests are
  // sent once when unanswered, while U1 is repeated.
  ASSERT_EQ(requests.size(), std::size(kExpected));
  for (size_t i = 0; i < requests.size(); ++i)
    EXPECT_EQ(requests[i], kExpected[i] + std::string("\n"));
}

TEST_F(VersionCheck, TheFirstAnswerHasNoticesAndLinks) {
  // Before any T1 was answered there is nothing to parse, which gives 2; a good answer gives 1.
  EXPECT_EQ(versions_->ParseJsonR1(), 2);
  server_.answer = [](const std::string&) { return kR1; };
  versions_->SendT1();
  ASSERT_EQ(versions_->ParseJsonR1(), 1);

  INoticeList* list = nullptr;
  versions_->GetNoticeList(&list);
  // The caller owns the list that it was given, so it is wrapped at once.
  const Owned<INoticeList> notices(list);
  // The second starts as "" so that the null found later must have come from the call.
  const char *hello = nullptr, *nothing = "", *beyond = "";
  ASSERT_EQ(notices->GetSize(), 2u);
  EXPECT_TRUE(notices->GetNotice(&hello, 0) && notices->GetNotice(&nothing, 1));
  // Two notices have the indices 0 and 1; asking for 2 is refused.
  EXPECT_FALSE(notices->GetNotice(&beyond, 2));
  EXPECT_STREQ(hello, "Hello");
  EXPECT_EQ(nothing, nullptr);

  std::unique_ptr<IFuncLinks> links;
  versions_->GetFuncLinks(links, true);
  // Quotes are escaped again and "é" stays as it is. A scheme in capitals is accepted, while the
  // file address is emptied without dropping its entry, so that the list keeps its length.
  EXPECT_EQ(
      links->GetFuncLinksJsonArray(),
      R"([{"NAME": "a \"b\" é", "VER": "1", "URL": "HTTPS://u"},{"NAME": "z", "VER": "2", "URL": ""}])");
  versions_->GetFuncLinks(links, false);
  EXPECT_EQ(links->GetFuncLinksJsonArray(), "[]");

  // An answer that can't be read takes nothing away.
  server_.answer = [](const std::string&) { return R"({"NOTICELIST":[{"CONTNT":[]}]})"; };
  // CONTNT is a list where a text belongs, so the parse gives 2, and the two links of kR1 must
  // still be there.
  versions_->SendT1();
  EXPECT_EQ(versions_->ParseJsonR1(), 2);
  versions_->GetFuncLinks(links, true);
  EXPECT_EQ(links->GetSize(), 2u);
}

// All that the last good answer gave: also what is withheld, limits and notices.
void ExpectTheAnswer(IVM& versions) {
  IVM::AddFeatsForSSD drive, common;
  versions.GetModelSpecific("S1", drive);
  EXPECT_TRUE(drive.isOrvenda);
  // GENUINE, given as 1, arrives here.
  EXPECT_EQ(drive.authPolicy, 1);
  EXPECT_EQ(drive.newFwName, "F2");
  EXPECT_EQ(drive.modelEntryText, "M");
  EXPECT_EQ(std::vector({drive.pbSR, drive.pbSW, drive.pbRR, drive.pbRW}),
            std::vector({1, 2, 3, 4}));
  // Fourteen places in a fixed order: queue and chunk values first, then the measures, and the
  // three counts and sizes last. Keys that kR2 doesn't name are 0.
  EXPECT_THAT(drive.benchProfile, ElementsAre(5, 6, 0, 0, 0, 0, 0, 0, 0, 0, 0, 7, 8, 9));
  EXPECT_EQ(drive.warnTemp, 70);
  EXPECT_EQ(drive.critTemp, 80);
  ASSERT_EQ(drive.feats.size(), 1u);
  EXPECT_EQ(drive.feats[0].name + drive.feats[0].oriName + drive.feats[0].seVersion, "POSpeed1.2");
  EXPECT_TRUE(drive.feats[0].isBLOnly && drive.feats[0].isAlarmOn);
  ASSERT_EQ(drive.exceptFeats.size(), 1u);
  EXPECT_EQ(drive.exceptFeats[0].name + drive.exceptFeats[0].oriName, "DDDetails");

  versions.GetBasicSpecific(common);
  // COMMON has two entries, but INSTALLER isn't a feature: its version and alarm are what the
  // update calls further down return.
  ASSERT_EQ(common.feats.size(), 1u);
  EXPECT_EQ(common.feats[0].name, "HOME");
  EXPECT_EQ(common.feats[0].notice, L"é");

  std::vector<std::string> texts;
  std::vector<std::vector<std::string>> ofDrives;
  std::vector<int> levels;
  std::vector<bool> alarms;
  versions.GetSystemNoticeStateList(texts);
  versions.GetSSDSystemNoticeFeedbackList(ofDrives);
  versions.GetSystemNoticeLevel(levels);
  versions.GetSystemNoticeBalloonAlarm(alarms);
  // The system's notices give their CHECK text, those of the drives their FEEDBACK, grouped by
  // drive.
  EXPECT_THAT(texts, ElementsAre("c"));
  EXPECT_THAT(ofDrives, ElementsAre(ElementsAre("z")));
  EXPECT_THAT(levels, ElementsAre(3));
  EXPECT_THAT(alarms, ElementsAre(true));
  EXPECT_STREQ(versions.GetTalveronUpdateVersion(), "8.4.0");
  EXPECT_TRUE(versions.GetTalveronUpdateAlarm());
  // There is one drive, so index 1 is the first beyond the end.
  EXPECT_THROW(versions.GetSSDInfoSerialNo(1), std::out_of_range);
}

TEST_F(VersionCheck, TheLastGoodAnswerHoldsWithoutTheServer) {
  server_.answer = [](const std::string&) { return kR2; };
  versions_->SendT2AndParseData();
  ExpectTheAnswer(*versions_);
  EXPECT_THAT(NetworkState(*versions_), ElementsAre(false, false, false, false));
  // Kept across the next answers to see that the pointer stays valid after the data were replaced.
  const char* offered = versions_->GetTalveronUpdateVersion();

  // Each is refused for another reason: silence, no JSON, a list missing or of the wrong kind, a
  // negative temperature, a text for the boolean ONLYBL, or brackets nested 5000 deep.
  const std::optional<std::string> bad[] = {std::nullopt,
                                            "",
                                            "{}",
                                            "no JSON",
                                            R"({"MSG":"ERROR"})",
                                            R"({"COMMON":null})",
                                            R"({"COMMON":[],"SSDLIST":{"a":{}}})",
                                            R"({"SSDLIST":[{"TEMP":{"WARNTEMP":-5}}]})",
                                            R"({"COMMON":[{"ONLYBL":"true"}]})",
                                            std::string(5000, '[')};
  for (const auto& answer : bad) {
    server_.answer = [&](const std::string&) { return answer; };
    // A new manager has nothing in memory, so whatever it knows must come from the answer that
    // versions_ stored. This also shows that a bad answer doesn't overwrite the stored one.
    const Owned<IVM> next = VersionsWith(server_);
    next->SendT2AndParseData();
    ExpectTheAnswer(*next);
    // 4 means that the stored answer is in use; 1 would be a fresh one, and 5 none at all.
    EXPECT_EQ(next->ParseJsonR2(), 4);
    // Or nobody would ask the policies that hold without a server.
    EXPECT_THAT(NetworkState(*next), ElementsAre(false, false, false, true));
  }

  // An empty COMMON is a good answer, unlike "{}" above. It clears the notices but leaves the
  // update version alone.
  server_.answer = [](const std::string&) { return R"({"COMMON":[]})"; };
  versions_->SendT2AndParseData();
  EXPECT_STREQ(offered, "8.4.0");  // texts that were handed out stay
  EXPECT_EQ(versions_->GetSSDSystemNoticeDiskSize(), 0u);
  EXPECT_STREQ(versions_->GetTalveronUpdateVersion(), "8.4.0");  // no word on it is no change
}

TEST_F(VersionCheck, AnEmptyListMayBeNull) {
  // Null is accepted for one list if the other is there; COMMON as null and nothing else was
  // refused above.
  server_.answer = [](const std::string&) {
    return R"({"COMMON":null,"SSDLIST":[{"SN":"S","LATESTFW":"F"}]})";
  };
  versions_->SendT2AndParseData();
  EXPECT_EQ(Drive(*versions_, "S").newFwName, "F");

  server_.answer = [](const std::string&) {
    return R"({"COMMON":[{"FUNCNAME":"HOME"}],"SSDLIST":null})";
  };
  versions_->SendT2AndParseData();
  IVM::AddFeatsForSSD common;
  versions_->GetBasicSpecific(common);
  EXPECT_EQ(common.feats.size(), 1u);
}

// Everybody would wait for its lists. One that is stored is no better.
TEST_F(VersionCheck, WhatIsTooLargeIsNoAnswer) {
  // Builds a JSON list of equal entries: a count of 2 gives [{},{}].
  const auto list = [](int count, const std::string& entry = "{}") {
    std::string text = "[";
    for (int i = 0; i < count; ++i) text += (i ? "," : "") + entry;
    return text + "]";
  };
  // Two drives share the load: 500 entries each make 1000 and pass, 501 each make 1002 and don't.
  const auto drives = [&](const std::string& member, int count) {
    return R"({"SSDLIST":)" + list(2, "{\"" + member + "\":" + list(count) + "}") + "}";
  };
  const struct {
    std::string answer;
    // First is for ParseJsonR1 and second for ParseJsonR2. An oversized list troubles just the
    // parser that reads it, so too many drives give 1 and 4. The last case is too long as a text,
    // over 2^20 characters, and fails both with 2 and 4.
    int first, second;  // what the parsers say
  } cases[] = {
      {R"({"NOTICELIST":)" + list(1000) + "}", 1, 4},
      {R"({"NOTICELIST":)" + list(1001) + "}", 2, 4},
      {R"({"FUNCLINKS":)" + list(1001) + "}", 2, 4},
      {drives("SSDFUNCLIST", 500), 1, 1},
      {drives("SSDFUNCLIST", 501), 1, 4},
      {drives("EXCEPTFUNCLIST", 501), 1, 4},
      {drives("SSDCOMPNOTICE", 501), 1, 4},
      {R"({"COMMON":)" + list(1001) + "}", 1, 4},
      {R"({"COMPNOTICE":)" + list(1001) + R"(,"COMMON":[]})", 1, 4},
      {R"({"SSDLIST":)" + list(1001) + "}", 1, 4},
      {R"({"COMMON":[],"NOTE":")" + std::string(1 << 20, 'x') + "\"}", 2, 4},
  };
  // Stores a good answer first; without it the refused cases would give 5 instead of 4.
  server_.answer = [](const std::string&) { return kR2; };
  versions_->SendT2AndParseData();
  for (const auto& [answer, first, second] : cases) {
    const std::string beginning = answer.substr(0, 60);
    // The callback gets its own copy, since a structured binding can't be captured plainly before
    // C++20.
    server_.answer = [&, text = answer](const std::string&) { return text; };
    versions_->SendT1();
    EXPECT_EQ(versions_->ParseJsonR1(), first) << beginning;
    versions_->SendT2AndParseData();
    EXPECT_EQ(versions_->ParseJsonR2(), second) << beginning;
    // An accepted answer has replaced the stored one, and there is no refusal to repeat from the
    // file.
    if (second == 1) continue;
    // The same limits hold for the stored file: with no good answer from either side the result is
    // 5.
    WriteConfigFile(answer);
    EXPECT_EQ(versions_->ParseJsonR2(), 5) << beginning;
    // Puts a usable file back, as the next case expects to fall back on it.
    WriteConfigFile(kR2);
  }
}

TEST_F(VersionCheck, AFailureHasOneReason) {
  // States 1 to 4 must set one flag each and clear the one before; the status runs along from 501
  // to 504.
  for (int state = 1; state <= 4; ++state) {
    server_.networkState = static_cast<eNETWORK_State>(state);
    server_.httpStatus = 500 + state;
    versions_->SendT2AndParseData();
    EXPECT_THAT(NetworkState(*versions_),
                ElementsAre(state == 1, state == 2, state == 3, state == 4));
    EXPECT_EQ(versions_->GetHttpStatusCode(), 500 + state);
  }
  EXPECT_EQ(versions_->ParseJsonR2(), 5);  // nothing was ever answered

  // Without the library of exchanges, too.
  const Owned<IVM> alone(new VersionManager({}));
  alone->SendT2AndParseData();
  // A manager that can't exchange anything reports a failed connection.
  EXPECT_THAT(NetworkState(*alone), ElementsAre(false, true, false, false));
}

TEST_F(VersionCheck, ACachedAnswerGoesOnlyWhenItIsOfNoUse) {
  server_.answer = [](const std::string&) { return kR2; };
  versions_->SendT2AndParseData();
  server_.answer = nullptr;
  const Owned<IVM> next = VersionsWith(server_);

  // Without the settings the stored answer can't be read for the moment. That gives 5 but must not
  // delete it: once they are back, the same file gives 4.
  const fs::path kept = installed_.settings.string() + ".kept";
  fs::rename(installed_.settings, kept);  // no key
  EXPECT_EQ(next->ParseJsonR2(), 5);
  fs::rename(kept, installed_.settings);
  EXPECT_EQ(next->ParseJsonR2(), 4);

  // Here the content itself is broken, so the parse removes the file.
  std::ofstream(installed_.configuration) << "damaged";
  EXPECT_EQ(next->ParseJsonR2(), 5);
  EXPECT_FALSE(fs::exists(installed_.configuration));
}

TEST_F(VersionCheck, ADriveIsFoundByItsNumberThenByItsModel) {
  server_.answer = [](const std::string&) {
    return R"({"SSDLIST":[{"SN":"1","MODEL":"A","LATESTFW":"a"},
      {"SN":"","MODEL":"B","LATESTFW":"b"},{"SN":"","MODEL":"C","LATESTFW":"c"},
      {"SN":"2","MODEL":"D","LATESTFW":"d"},{"SN":"2","MODEL":"E","LATESTFW":"e"}]})";
  };
  versions_->SendT2AndParseData();
  // The model decides only among entries with the same number. "1" occurs once, so any model finds
  // it. "2" occurs twice: E gives "e", no model takes the first, "d", and an unknown model finds
  // nothing. "3" isn't listed, and the matching model A doesn't help.
  const struct {
    const char *serialNumber, *model, *found;
  } kCases[] = {{"1", "A", "a"},     {"1", "other", "a"}, {"1", nullptr, "a"},
                {"", "C", "c"},      {"", "other", ""},   {"2", "E", "e"},
                {"2", nullptr, "d"}, {"2", "other", ""},  {"3", "A", ""}};
  for (const auto& c : kCases) {
    EXPECT_EQ(Drive(*versions_, c.serialNumber, c.model).newFwName, c.found)
        << c.serialNumber << " " << (c.model ? c.model : "-");
  }
}

}  // namespace
