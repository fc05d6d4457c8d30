#include <memory>

#include "Dev/BL/NEWSLOGIC/news_logic.h"
#include "Dev/BL/VERMGR/version_manager.h"
#include "Dev/CPL/manager.h"
#include "Dev/CPL/system.h"
#include "Dev/Foun/administrator.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/link.h"
#include "Dev/Foun/loaded_library.h"

namespace {

constexpr wchar_t kModule[] = L"NEWSLOGIC";
constexpr size_t kMostItems = 1000;  // of a page; the maker's has a few

class NewsRoomMgr : public INEWSLOGIC {
 public:
  void Release() override { delete this; }

  void SetHOSTOPS(const ICPLManager* platform) override {
    platform_ = platform;
    if (versions_) versions_->SetCPL(platform);
  }

  bool GetNRBoardReq(const std::string& contentsType, int32_t pageNumber, int32_t pageSize,
                     NR_BOARD_RESP& page) override {
    Json::Value request;
    request["CONTENTSTYPE"] = contentsType;
    if (!GetPage("NewsRoomReq", request, pageNumber, pageSize, "NEWSROOM", page)) return false;
    for (NR_BOARD_SHOTCUT& shortcut : page.shortcuts) shortcut.url = OpenableLink(shortcut.url);
    for (NR_BOARD_ITEM& item : page.items) item.link = OpenableLink(item.link);
    return true;
  }

  bool GetNRNoticeReq(int32_t pageNumber, int32_t pageSize, NR_NOTICE_RESP& page) override {
    return GetPage("NewsNoticeReq", {}, pageNumber, pageSize, "NEWSNOTICE", page);
  }

 private:
  // `member` is where the answer has the page.
  template <class Page>
  bool GetPage(const char* message, Json::Value request, int32_t pageNumber, int32_t pageSize,
               const char* member, Page& page) {
    return AtBoundary(kModule, message, false, [&] {
      request["MSG"] = message;
      request["PAGENUMBER"] = pageNumber;
      request["PAGESIZE"] = pageSize;
      AddHost(request);
      TP_LOG(kModule, Info, "Begin send " << message << " to server");
      const auto text = Ask(JsonText(request));
      page.result = text ? 0 : 2;
      if (!text) {
        TP_LOG(kModule, Failure, "Send " << message << " to server fail.");
        return false;
      }
      TP_LOG(kModule, Info, "End send " << message << " to server");
      const auto answer = ParseJson(*text);
      if (!answer || answer->empty() || (*answer)[member]["ITEMS"].size() > kMostItems) {
        TP_LOG(kModule, Failure, "Fail to parsing json string");
        return false;
      }
      ReadJson((*answer)[member], page);
      return true;
    });
  }

  void AddHost(Json::Value& request) {
    if (version_.empty()) version_ = GetTalVersion();
    if (os_.empty()) os_ = OSAL::SystemUtilsImplMac::GetOSName();
    request["LANGUAGE"] = OSAL::GetTalLang();  // the user may have changed it
    request["TALVER"] = version_;
    request["OS"] = os_;
    request["TALOS"] = "mac";
  }

  std::string GetTalVersion() {
    std::string version = "5.0.0.45";
    const auto system = platform_ ? Make<ICPLSystem>(*platform_) : nullptr;
    if (!system) {
      TP_LOG(kModule, Failure, "Failed to create CPL object");
      return version;
    }
    system->GetVersionFromFile(
        OSAL::SystemUtilsImplMac::GetCurrentExeDir() + L"/OrvendaTalveronSVC.app", version);
    return version;
  }

  std::optional<std::string> Ask(std::string request) {
    char* answer = nullptr;
    if (!versions_ || !versions_->RequestAndResponse(request, &answer)) return std::nullopt;
    return std::unique_ptr<char[]>(answer).get();
  }

  const Loaded<IVM> versions_ = LoadObject<CreateVersionManagerFunction>("VERMGR", "CreateNew_VM");
  const ICPLManager* platform_ = nullptr;
  std::string version_, os_;  // of this application and its host; asked once
};

}  // namespace

extern "C" EXPORTED INEWSLOGIC* CreateNew_NEWSLOGIC() {
  return AtBoundary(kModule, __func__, nullptr, []() -> INEWSLOGIC* { return new NewsRoomMgr; });
}
