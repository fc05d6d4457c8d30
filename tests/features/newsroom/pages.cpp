// The newsroom's pages, from the maker's server through the plug-in.

#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"
#include "tests/support/feature_modules.h"
#include "tests/support/server.h"

namespace {

// The items are made to differ where it matters: types A and a, a second item without a link, and
// a third whose link is no web address.
constexpr char kNews[] = R"({"VER":"7","SHORTCUTS":[{"NAME":"Help","URL":"https://u"}],"ITEMS":[
  {"INDEX":1,"TYPE":"A","TITLE":"first","LINK":"http://l","DATE":"d","IMGURL":"i","HASH":"h"},
  {"INDEX":2,"TYPE":"B","TITLE":"second"},
  {"INDEX":3,"TYPE":"A","TITLE":"third","LINK":"file:///Applications/Calculator.app"},
  {"INDEX":4,"TYPE":"a","TITLE":"fourth"}]})";
// The versions lie on both sides of 10, which the test of notices takes as the last one seen. The
// -1 shows how a negative number is read.
constexpr char kNotices[] = R"({"VER":"3","ITEMS":[
  {"INDEX":1,"ITEMVER":9,"TITLE":"old","CONTENT":"c","DATE":"d"},
  {"INDEX":2,"ITEMVER":10},{"INDEX":3,"ITEMVER":11},{"INDEX":4,"ITEMVER":-1}]})";

// The server gets its pages before the module is loaded, so the plug-in can't ask for one that
// isn't there yet.
class Newsroom : public Modules {
 protected:
  Newsroom() {
    servers.Offer("NEWSROOM", *ParseJson(kNews));
    servers.Offer("NEWSNOTICE", *ParseJson(kNotices));
    EXPECT_EQ(modules->LoadModule(21, "NEWSFEAT"), 1);
  }

  // Answers of earlier commands are dropped first, so the first one in the list belongs to this
  // command. It arrives on its own time, hence the wait, and is read under the lock.
  Json::Value Ask(const std::string& command) {
    const char* const id = product::FeatureId("NR");
    received.clear();
    EXPECT_EQ(modules->SendP2FMessage(id, command.c_str()), 1);
    EXPECT_TRUE(Await([&] { return !received[id].empty(); })) << command;
    const std::lock_guard lock(mutex);
    return ParseJson(received[id].front()).value_or("no JSON");
  }

  const Servers servers;
};

// "A: 1 3 ": a group with its items.
std::vector<std::string> Groups(const Json::Value& answer) {
  std::vector<std::string> groups;
  for (const Json::Value& group : answer["NEWSROOM_BOARD_INFO"]["NEWSROOM_BOARD_ITEM_INFO_LIST"]) {
    groups.push_back(group["NR_CONTENTTYPE"].asString() + ": ");
    for (const Json::Value& item : group["NEWSROOM_BOARD_ITEM_DETAILS_LIST"])
      groups.back() += item["NR_INDEX"].asString() + " ";
  }
  return groups;
}

}  // namespace

TEST_F(Newsroom, GroupsItsMainPageByType) {
  const Json::Value main = Ask(R"({"NR_CMD_TYPE":1})");
  // Items keep their order within a group, and A and a are different types.
  EXPECT_THAT(Groups(main), testing::ElementsAre("A: 1 3 ", "B: 2 ", "a: 4 "));
  const Json::Value& board = main["NEWSROOM_BOARD_INFO"];
  EXPECT_EQ(board["NEWSROOM_BOARD_SHORTCUT_INFO_LIST"],
            *ParseJson(R"([{"NR_NAME":"Help","NR_URL":"https://u"}])"));
  EXPECT_EQ(board["NEWSROOM_BOARD_ITEM_INFO_LIST"][0]["NEWSROOM_BOARD_ITEM_DETAILS_LIST"][0],
            *ParseJson(R"({"NR_INDEX":1,"NR_TITLE":"first","NR_LINK":"http://l","NR_DATE":"d",
                           "NR_IMGURL":"i","NR_HASH":"h"})"));
  // The item itself stays in its group; just its link is emptied.
  EXPECT_EQ(
      board["NEWSROOM_BOARD_ITEM_INFO_LIST"][0]["NEWSROOM_BOARD_ITEM_DETAILS_LIST"][1]["NR_LINK"],
      "")
      << "it would start a program";
  EXPECT_EQ(board["NR_TOTALITEMS"], 4);

  // Pages are counted from 0. Type A has the items 1 and 3, so with one item to a page there are
  // two pages, and page 1 holds item 3. Shortcuts belong to the main page alone.
  const Json::Value page =
      Ask(R"({"NR_CMD_TYPE":2,"NR_CONTENTSTYPE":"A","NR_PAGENUMBER":1,"NR_PAGESIZE":1})");
  EXPECT_THAT(Groups(page), testing::ElementsAre("A: 3 "));
  EXPECT_FALSE(page["NEWSROOM_BOARD_INFO"].isMember("NEWSROOM_BOARD_SHORTCUT_INFO_LIST"));
  EXPECT_EQ(page["NEWSROOM_BOARD_INFO"]["NR_TOTALPAGES"], 2);
  // Without a page size there is no item to show, and the answer has no groups.
  EXPECT_THAT(Groups(Ask(R"({"NR_CMD_TYPE":2,"NR_CONTENTSTYPE":"A"})")), testing::IsEmpty());
}

TEST_F(Newsroom, TellsNewNoticesFromThoseThatTheUserHasSeen) {
  OSAL::SystemUtilsImplMac::SetRegistryAppDataValue<unsigned long long>(L"", L"VisitiedNoticesVer",
                                                                        10);
  const Json::Value info = Ask(R"({"NR_CMD_TYPE":3,"NR_PAGESIZE":9})")["NEWSROOM_NOTICE_INFO"];
  std::string visited;
  for (const Json::Value& notice : info["NEWSROOM_NOTICE_ITEM_DETAILS_LIST"])
    visited += notice["NR_ITEMVER"].asString() + notice["NR_IS_VISITED"].asString() + " ";
  // A notice counts as seen up to and including the stored version: 9 and 10 are, 11 isn't. The -1
  // is read as an unsigned number of 64 bits, becomes the largest there is and so counts as new.
  EXPECT_EQ(visited, "9true 10true 11false 18446744073709551615false ");
  EXPECT_TRUE(info["NR_IS_NEW_NOTCIES_AVAILABLE"].asBool());
}

// Whatever the server does, there is one answer: that it didn't work.
TEST_F(Newsroom, SaysWhenThereIsNoPage) {
  // The faults range from no connection through a bad status and text that isn't JSON to single
  // members of the wrong type. The answer names the command in RESP_TYPE and says nothing of the
  // cause.
  const struct {
    int command;
    const char* fault;
  } cases[] = {{1, "policy down"},
               {1, "NewsRoomReq status=500"},
               {2, "NewsRoomReq nojson"},
               {1, "NewsRoomReq type=INDEX"},
               {1, "NewsRoomReq type=ITEMS"},
               {1, "NewsRoomReq type=NEWSROOM"},
               {3, "NewsNoticeReq type=ITEMVER"}};
  for (const auto& each : cases) {
    Macctl(std::string("fault server ") + each.fault);
    Json::Value failed;
    failed["ERR_TYPE"] = 1;
    failed["RESP_TYPE"] = each.command;
    const std::string number = std::to_string(each.command);
    EXPECT_EQ(Ask("{\"NR_CMD_TYPE\":" + number + ",\"NR_PAGESIZE\":5}"), failed) << each.fault;
    // A fault is gone from the list once it has happened. One that is left means that the failure
    // above had another cause, and the case proves nothing.
    EXPECT_EQ(Macctl("show faults").size(), 0) << each.fault << " didn't happen";
  }
}

TEST_F(Newsroom, RefusesWhatItCannotDo) {
  const Json::Value refused = *ParseJson(R"({"ERR_TYPE":0,"RESP_TYPE":5})");
  EXPECT_EQ(Ask(R"({"NR_CMD_TYPE":4})"), refused);
  // The module is unloaded before its library is removed, so that the next load has to look for
  // the file. Loading still succeeds without it; the lack shows when a command comes, which is
  // refused like an unknown one.
  EXPECT_EQ(modules->UnloadModule(21), 1);
  fs::remove(folder / "libNEWSLOGIC.dylib");
  EXPECT_EQ(modules->LoadModule(21, "NEWSFEAT"), 1);
  EXPECT_EQ(Ask(R"({"NR_CMD_TYPE":1})"), refused);
}
