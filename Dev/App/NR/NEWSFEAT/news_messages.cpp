#include "Dev/App/NR/NEWSFEAT/news_messages.h"

#include "Dev/App/FeatCommon/json_record.h"

namespace {

constexpr wchar_t kModule[] = L"NRC";

}  // namespace

bool NRPresMsg::Parse(const std::string& text) {
  return ParseMessage(kModule, text, [this](const Json::Value& json) {
    ReadJson(json["NR_CMD_TYPE"], cmdType);
    if (cmdType == kBoardPage) ReadJson(json["NR_CONTENTSTYPE"], contentsType);
    if (cmdType != kBoardPage && cmdType != kNoticePage) return;
    ReadJson(json["NR_PAGENUMBER"], pageNumber);
    ReadJson(json["NR_PAGESIZE"], pageSize);
  });
}

std::string NRFeatMsg::ToStr() const {
  return MessageText(kModule, [this](Json::Value& json) {
    json["RESP_TYPE"] = respType;
    json["ERR_TYPE"] = errType;
    if (errType != 0 || respType == kRefused) return;
    if (respType == NRPresMsg::kNoticePage) {
      json["NEWSROOM_NOTICE_INFO"] = ToJson(notices);
      return;
    }
    Json::Value& info = json["NEWSROOM_BOARD_INFO"] = ToJson(board);
    if (!board.shortcuts.empty())
      info["NEWSROOM_BOARD_SHORTCUT_INFO_LIST"] = ToJson(board.shortcuts);
  });
}
