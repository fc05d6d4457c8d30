// The newsroom feature: pages of news and notices. NEWSLOGIC gets them from the server; here they
// are brought into the form of the user interface.

#include <algorithm>

#include "Dev/App/FeatCommon/feature.h"
#include "Dev/App/FeatCommon/loading.h"
#include "Dev/App/NR/NEWSFEAT/news_messages.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/host.h"

namespace {

constexpr wchar_t kModule[] = L"NEWSFEAT";

// The newest notice that the user has seen; the service stores it.
uint64_t VisitedVersion() {
  unsigned long long version = 0;
  OSAL::SystemUtilsImplMac::GetRegistryAppDataValue(L"SOFTWARE\\Orvenda Talveron",
                                                    L"VisitiedNoticesVer", version);
  return version;
}

class NEWSFEAT : public Feature<NEWSFEAT, NRPresMsg> {
 public:
  NEWSFEAT()
      : Feature(kModule, {{NRPresMsg::kBoardMainPage, &NEWSFEAT::GetNRBoardMainTypeList},
                          {NRPresMsg::kBoardPage, &NEWSFEAT::GetNRBoardSubTypeList},
                          {NRPresMsg::kNoticePage, &NEWSFEAT::GetNRNoticeList}}) {}

  const char* GetRespGUID() override { return product::FeatureId("NR"); }

  void InjectHOSTOPSObjToBL() override {
    if (logic_) return logic_->SetHOSTOPS(host_->GetCPLManager());
    TP_LOG(kModule, Failure, "BL Object is null");
  }

 private:
  FeatureAnswer Refusal(const NRPresMsg*) override {
    return NRFeatMsg(NRFeatMsg::kRefused).ToStr();
  }

  int Process(NRPresMsg& request) override {
    return logic_ ? Feature::Process(request) : Refuse(&request);
  }

  // Items of all types, each type a group of its own.
  std::string GetNRBoardMainTypeList(const NRPresMsg& request) {
    NRFeatMsg answer(request.cmdType);
    NR_BOARD_RESP page;
    if (!logic_->GetNRBoardReq("MAIN", 0, 15, page)) return Failed(answer);
    static_cast<NR_PAGE&>(answer.board) = page;
    for (const NR_BOARD_SHOTCUT& shortcut : page.shortcuts)
      answer.board.shortcuts.push_back({shortcut});
    auto& groups = answer.board.groups;
    for (const NR_BOARD_ITEM& item : page.items) {
      auto group = std::find_if(groups.begin(), groups.end(),
                                [&](const auto& group) { return group.contentsType == item.type; });
      if (group == groups.end()) group = groups.insert(group, {item.type, {}});
      group->items.push_back({item});
    }
    return answer.ToStr();
  }

  // One group, named after its first item.
  std::string GetNRBoardSubTypeList(const NRPresMsg& request) {
    NRFeatMsg answer(request.cmdType);
    NR_BOARD_RESP page;
    if (!logic_->GetNRBoardReq(request.contentsType, request.pageNumber, request.pageSize, page))
      return Failed(answer);
    static_cast<NR_PAGE&>(answer.board) = page;
    if (!page.items.empty()) answer.board.groups.push_back({page.items.front().type, {}});
    for (const NR_BOARD_ITEM& item : page.items) answer.board.groups[0].items.push_back({item});
    return answer.ToStr();
  }

  std::string GetNRNoticeList(const NRPresMsg& request) {
    NRFeatMsg answer(request.cmdType);
    NR_NOTICE_RESP page;
    if (!logic_->GetNRNoticeReq(request.pageNumber, request.pageSize, page)) return Failed(answer);
    static_cast<NR_PAGE&>(answer.notices) = page;
    const uint64_t visited = VisitedVersion();
    for (const NR_NOTICE_ITEM& item : page.items) {
      const auto version = static_cast<uint64_t>(item.version);
      answer.notices.items.push_back({item, version, version <= visited});
      answer.notices.hasNew |= version > visited;
    }
    return answer.ToStr();
  }

  static std::string Failed(NRFeatMsg& answer) {
    answer.errType = 1;
    return answer.ToStr();
  }

  const Loaded<INEWSLOGIC> logic_ = LoadAsFeature<CreateNewsLogicFunction>(
      kModule, "NEWSFEAT", "NEWSLOGIC", "CreateNew_NEWSLOGIC");
};

}  // namespace

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<NEWSFEAT>(out, kModule);
}
