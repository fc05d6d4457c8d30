// Single questions to the server: where an update lies, which banners there are, and whatever
// another library wants to ask.

#include <memory>

#include "Dev/BL/VERMGR/manager.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/wipe.h"
#include "mac/clock.h"

using namespace std::chrono_literals;

namespace {

constexpr wchar_t kModule[] = L"VERMGR";
constexpr int kTries = 5;
constexpr auto kPause = 500ms;
constexpr auto kExchange = 2min;

}  // namespace

bool VersionManager::SendU1AndGetV1(const U1_UpdateReqData& request, V1_UpdateResData& answer,
                                    const Waiting& waiting) {
  return AtBoundary(kModule, __func__, false, [&] {
    // `waiting` may not know the stop flag. The manager's own AtMost adds it.
    const auto limit = waiting.AtMost(kTries * kExchange).Left();
    std::string text = AskForUpdate(request, AtMost(limit));
    const WipeAtEnd wipe(text);  // it holds the package's key
    V1 updates;
    if (!updates.Parse(text) || updates.updates.size() != 1) return false;
    answer = std::move(updates.updates.front());
    return true;
  });
}

std::string VersionManager::AskForUpdate(const U1_UpdateReqData& request, const Waiting& waiting) {
  U1 message{{request}, Copy(os_)};
  const std::string text = Write(message);
  for (int i = 0; i < kTries && waiting.Left() > 0ms; ++i) {
    Exchange::Outcome outcome = Ask(text, waiting);
    if (outcome.done && outcome.answer) return *std::move(outcome.answer);
    mac::Sleep(kPause);
  }
  return {};
}

bool VersionManager::SendBannerReq(std::string& answer) {
  answer.clear();
  return AtBoundary(kModule, __func__, false, [&] {
    constexpr char kFunction[] = "SendBannerReq";
    const std::string request =
        BannerReq::MakeJsonString({functions_.GetApplication().version, Copy(os_), "mac"});
    TP_LOG_AS(kFunction, L"VERMGR", Info, L"Begin send BannerReq to server");
    Exchange::Outcome outcome = Ask(request, AtMost(kExchange));
    if (!outcome.done) TP_LOG_AS(kFunction, L"VERMGR", Failure, L"Send BannerReq to server fail.");
    TP_LOG_AS(kFunction, L"VERMGR", Info, L"End send BannerReq to server");
    if (!outcome.answer) {
      TP_LOG_AS(kFunction, L"VERMGR", Failure, L"bannerRespStr is null.");
      return false;
    }
    answer = *std::move(outcome.answer);
    return true;
  });
}

bool VersionManager::RequestAndResponse(std::string& request, char** answer) {
  return AtBoundary(kModule, __func__, false, [&] {
    const Exchange::Outcome outcome = Ask(request, AtMost(kExchange));
    if (!outcome.done || !outcome.answer) return false;
    auto copy = std::make_unique<char[]>(outcome.answer->size() + 1);
    outcome.answer->copy(copy.get(), outcome.answer->size());
    *answer = copy.release();
    return true;
  });
}
