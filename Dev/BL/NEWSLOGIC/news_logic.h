// The newsroom: news and notices, a page at a time, from the maker's server.
//
//   auto news = LoadObject<CreateNewsLogicFunction>("NEWSLOGIC", "CreateNew_NEWSLOGIC");
//   news->SetHOSTOPS(platform);
//   NR_NOTICE_RESP page;
//   if (news->GetNRNoticeReq(0, 10, page)) Show(page.items);

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/Foun/json_keys.h"

class ICPLManager;

// What all pages have. Pages count from 0, and the server makes them.
struct NR_PAGE {
  uint8_t result = 0;   // 2: the server didn't answer; nobody reads it
  std::string version;  // of the whole newsroom
  int32_t totalPages = 0, totalItems = 0, pageNumber = 0, pageSize = 0;
  static constexpr auto kKeys = JsonKeys(
      JsonKey{"VER", &NR_PAGE::version}, JsonKey{"TOTALPAGES", &NR_PAGE::totalPages},
      JsonKey{"TOTALITEMS", &NR_PAGE::totalItems}, JsonKey{"PAGENUMBER", &NR_PAGE::pageNumber},
      JsonKey{"PAGESIZE", &NR_PAGE::pageSize});
};

struct NR_BOARD_SHOTCUT {
  std::string name, url;
  static constexpr auto kKeys =
      JsonKeys(JsonKey{"NAME", &NR_BOARD_SHOTCUT::name}, JsonKey{"URL", &NR_BOARD_SHOTCUT::url});
};

struct NR_BOARD_ITEM {
  int32_t index = 0;
  std::string type, link, title, date, imageUrl, hash;
  static constexpr auto kKeys =
      JsonKeys(JsonKey{"INDEX", &NR_BOARD_ITEM::index}, JsonKey{"TYPE", &NR_BOARD_ITEM::type},
               JsonKey{"LINK", &NR_BOARD_ITEM::link}, JsonKey{"TITLE", &NR_BOARD_ITEM::title},
               JsonKey{"DATE", &NR_BOARD_ITEM::date}, JsonKey{"IMGURL", &NR_BOARD_ITEM::imageUrl},
               JsonKey{"HASH", &NR_BOARD_ITEM::hash});
};

struct NR_BOARD_RESP : NR_PAGE {
  std::string contentsType;
  std::vector<NR_BOARD_SHOTCUT> shortcuts;
  std::vector<NR_BOARD_ITEM> items;
  static constexpr auto kKeys =
      std::tuple_cat(NR_PAGE::kKeys, JsonKeys(JsonKey{"CONTENTSTYPE", &NR_BOARD_RESP::contentsType},
                                              JsonKey{"SHORTCUTS", &NR_BOARD_RESP::shortcuts},
                                              JsonKey{"ITEMS", &NR_BOARD_RESP::items}));
};

struct NR_NOTICE_ITEM {
  int32_t index = 0;
  int64_t version = 0;
  std::string title, content, date;
  static constexpr auto kKeys = JsonKeys(
      JsonKey{"INDEX", &NR_NOTICE_ITEM::index}, JsonKey{"ITEMVER", &NR_NOTICE_ITEM::version},
      JsonKey{"TITLE", &NR_NOTICE_ITEM::title}, JsonKey{"CONTENT", &NR_NOTICE_ITEM::content},
      JsonKey{"DATE", &NR_NOTICE_ITEM::date});
};

struct NR_NOTICE_RESP : NR_PAGE {
  std::vector<NR_NOTICE_ITEM> items;
  static constexpr auto kKeys =
      std::tuple_cat(NR_PAGE::kKeys, JsonKeys(JsonKey{"ITEMS", &NR_NOTICE_RESP::items}));
};

// One thread at a time. Nothing is thrown.
class INEWSLOGIC {
 public:
  virtual ~INEWSLOGIC() = default;
  virtual void Release() = 0;

  virtual void SetHOSTOPS(const ICPLManager* platform) = 0;  // first of all; it isn't taken over

  // True: the server has answered, and `page` is whole. Its links are such as OpenableLink gives.
  // Each blocks for the exchange, at most for two minutes. The contents type "MAIN" means items of
  // all types.
  virtual bool GetNRBoardReq(const std::string& contentsType, int32_t pageNumber, int32_t pageSize,
                             NR_BOARD_RESP& page) = 0;
  virtual bool GetNRNoticeReq(int32_t pageNumber, int32_t pageSize, NR_NOTICE_RESP& page) = 0;
};

// The export of the library NEWSLOGIC; null on failure.
extern "C" INEWSLOGIC* CreateNew_NEWSLOGIC();
using CreateNewsLogicFunction = INEWSLOGIC* (*)();
