// What the user interfaces ask the newsroom, and what it answers.
//
//   {"NR_CMD_TYPE":3,"NR_PAGENUMBER":0,"NR_PAGESIZE":10}
//   {"ERR_TYPE":0,"NEWSROOM_NOTICE_INFO":{...},"RESP_TYPE":3}
//
// The answer's records are those of the server, with member names of their own.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/BL/NEWSLOGIC/news_logic.h"

struct NRPresMsg {
  enum Command : uint32_t {
    kBoardMainPage = 1,
    kBoardPage = 2,  // of one contents type
    kNoticePage = 3,
  };

  bool Parse(const std::string& text);

  // Only what the command has is read.
  int32_t pageNumber = 0, pageSize = 0;
  std::string contentsType;
  uint32_t cmdType = 0;
};

struct NRFeatMsg {
  enum Type : uint32_t { kRefused = 5 };  // else the command that is answered

  struct Page : NR_PAGE {
    static constexpr auto kKeys = JsonKeys(
        JsonKey{"NR_VER", &NR_PAGE::version}, JsonKey{"NR_TOTALPAGES", &NR_PAGE::totalPages},
        JsonKey{"NR_TOTALITEMS", &NR_PAGE::totalItems},
        JsonKey{"NR_PAGENUMBER", &NR_PAGE::pageNumber}, JsonKey{"NR_PAGESIZE", &NR_PAGE::pageSize});
  };

  struct NEWSROOM_BOARD_SHORTCUT_INFO : NR_BOARD_SHOTCUT {
    static constexpr auto kKeys = JsonKeys(JsonKey{"NR_NAME", &NR_BOARD_SHOTCUT::name},
                                           JsonKey{"NR_URL", &NR_BOARD_SHOTCUT::url});
  };
  struct NEWSROOM_BOARD_ITEM_DETAILS : NR_BOARD_ITEM {
    static constexpr auto kKeys = JsonKeys(
        JsonKey{"NR_INDEX", &NR_BOARD_ITEM::index}, JsonKey{"NR_LINK", &NR_BOARD_ITEM::link},
        JsonKey{"NR_TITLE", &NR_BOARD_ITEM::title}, JsonKey{"NR_DATE", &NR_BOARD_ITEM::date},
        JsonKey{"NR_IMGURL", &NR_BOARD_ITEM::imageUrl}, JsonKey{"NR_HASH", &NR_BOARD_ITEM::hash});
  };
  struct NEWSROOM_BOARD_ITEM_INFO {
    std::string contentsType;
    std::vector<NEWSROOM_BOARD_ITEM_DETAILS> items;
    static constexpr auto kKeys =
        JsonKeys(JsonKey{"NR_CONTENTTYPE", &NEWSROOM_BOARD_ITEM_INFO::contentsType},
                 JsonKey{"NEWSROOM_BOARD_ITEM_DETAILS_LIST", &NEWSROOM_BOARD_ITEM_INFO::items});
  };
  struct NEWSROOM_BOARD_INFO : Page {
    std::vector<NEWSROOM_BOARD_SHORTCUT_INFO> shortcuts;  // left out when there are none
    std::vector<NEWSROOM_BOARD_ITEM_INFO> groups;
    static constexpr auto kKeys = std::tuple_cat(
        Page::kKeys,
        JsonKeys(JsonKey{"NEWSROOM_BOARD_ITEM_INFO_LIST", &NEWSROOM_BOARD_INFO::groups}));
  };

  struct NEWSROOM_NOTICE_ITEM_DETAILS : NR_NOTICE_ITEM {
    uint64_t itemVersion = 0;  // the server's, which has a sign
    bool isVisited = false;
    static constexpr auto kKeys = JsonKeys(
        JsonKey{"NR_INDEX", &NR_NOTICE_ITEM::index},
        JsonKey{"NR_ITEMVER", &NEWSROOM_NOTICE_ITEM_DETAILS::itemVersion},
        JsonKey{"NR_TITLE", &NR_NOTICE_ITEM::title},
        JsonKey{"NR_CONTENT", &NR_NOTICE_ITEM::content}, JsonKey{"NR_DATE", &NR_NOTICE_ITEM::date},
        JsonKey{"NR_IS_VISITED", &NEWSROOM_NOTICE_ITEM_DETAILS::isVisited});
  };
  struct NEWSROOM_NOTICE_INFO : Page {
    bool hasNew = false;
    std::vector<NEWSROOM_NOTICE_ITEM_DETAILS> items;
    static constexpr auto kKeys = std::tuple_cat(
        Page::kKeys,
        JsonKeys(JsonKey{"NR_IS_NEW_NOTCIES_AVAILABLE", &NEWSROOM_NOTICE_INFO::hasNew},
                 JsonKey{"NEWSROOM_NOTICE_ITEM_DETAILS_LIST", &NEWSROOM_NOTICE_INFO::items}));
  };

  explicit NRFeatMsg(uint32_t respType) : respType(respType) {}
  std::string ToStr() const;

  // One of them, as the type wants it; neither after an error.
  NEWSROOM_BOARD_INFO board;
  NEWSROOM_NOTICE_INFO notices;
  uint32_t respType;
  uint32_t errType = 0;  // 1: the server didn't answer
};
