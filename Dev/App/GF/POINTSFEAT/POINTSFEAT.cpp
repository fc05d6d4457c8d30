// The activity points: counts what a user does, in a file that outlives restarts.

#include <random>

#include "Dev/App/FeatCommon/feature.h"
#include "Dev/App/GF/POINTSFEAT/points_messages.h"
#include "Dev/Foun/EncryptedFile/encrypted_file.h"
#include "Dev/Foun/error_text.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/user_data.h"
#include "Dev/Foun/whole_file.h"
#include "mac/clock.h"

namespace fs = ghc::filesystem;

namespace {

constexpr wchar_t kModule[] = L"POINTSFEAT";
constexpr ErrorText GetTalErrorCode{"T090GF_MODULE_CODE1"};

// The product's folder among the user's. Throws when it can't be made.
fs::path ProductFolder() {
  const fs::path folder = UserDataFolder();
  fs::create_directories(folder);
  return folder;
}

// The buffer takes 19 characters and the terminator; "%Y%m%d%H%M%S" needs 14. For a longer result
// strftime returns 0, and the text is empty.
std::string LocalTime(const char* format) {
  time_t now = std::chrono::system_clock::to_time_t(mac::Now());
  tm local{};
  OSAL::SystemUtilsImplMac::GetLocalTime(now, local);
  char text[20];
  return std::string(text, std::strftime(text, sizeof text, format, &local));
}

// The time, and 32 bytes of any value.
std::string MakeUserIdentifier() {
  std::mt19937 random(std::random_device("/dev/urandom")());
  std::uniform_int_distribution<int> byte(0, 255);
  std::string identifier = LocalTime("%Y%m%d%H%M%S");
  // A byte may be 0 or above 127. Appended one by one, zeros stay in the string, which ends up 14
  // + 32 = 46 bytes long.
  for (int i = 0; i < 32; ++i) identifier += static_cast<char>(byte(random));
  return identifier;
}

// Both commands read the whole file first, so even a report may create it. Counting then changes
// the copy in memory and writes all of it back. Both are short commands, which run one after
// another: that is why neither the file nor userIdentifier_ has a lock.
class POINTSFEAT : public Feature<POINTSFEAT, GFPresMsg> {
 public:
  POINTSFEAT()
      : Feature(kModule,
                {{GFPresMsg::kReport, &POINTSFEAT::ProcessGetActivityPointInfo},
                 {GFPresMsg::kCount, &POINTSFEAT::ProcessAddActivityPoint}},
                "Failed to parse the message:" + GetTalErrorCode(102)) {}

  const char* GetRespGUID() override { return product::FeatureId("GF"); }

 private:
  // The same text for an unreadable message, a command outside the table, a handler that throws
  // and a refusal by the policy. The request may be null, so the answer doesn't name its command.
  FeatureAnswer Refusal(const GFPresMsg*) override {
    return GFFeatMsg{GFFeatMsg::kRefused, GFFeatMsg::kNotDone}.ToStr();
  }

  // The frame calls this before each handler and pushes the refusal without a word in the log, so
  // the reason is logged here.
  int AskToFEATPOLICY() override {
    const int result = Feature::AskToFEATPOLICY();
    if (result != 1) TP_LOG(kModule, Failure, "Failed to ask to FEATPOLICY");
    return result;
  }

  std::string ProcessGetActivityPointInfo(const GFPresMsg& request) {
    ActivityPointInfo points;
    if (GetActivityPointInfo(points)) return Answer(request, points);
    TP_LOG(kModule, Failure, "Failed to get activity point info:" << GetTalErrorCode(103));
    return Failed(request);
  }

  std::string ProcessAddActivityPoint(const GFPresMsg& request) {
    ActivityPointInfo points;
    if (AddActivityPoint(points, request.target)) return Answer(request, points);
    TP_LOG(kModule, Failure, "Failed to add activity point:" << GetTalErrorCode(104));
    return Failed(request);
  }

  static std::string Answer(const GFPresMsg& request, const ActivityPointInfo& points) {
    return GFFeatMsg{request.cmdType, GFFeatMsg::kDone, points}.ToStr();
  }
  // Not a refusal to the frame: this is pushed like any other answer, with the command's own
  // number and all points 0.
  static std::string Failed(const GFPresMsg& request) {
    return GFFeatMsg{request.cmdType, GFFeatMsg::kFailed}.ToStr();
  }

  // Without a file, or with a damaged one, a new one that counts from 0.
  bool GetActivityPointInfo(ActivityPointInfo& points) {
    if (fs::exists(file_.path())) {
      const int result = DecryptPointFile(points);
      // Only a damaged file is replaced. After any other failure the file stays as it is and the
      // command fails, so that counts which can't be read just now aren't overwritten with zeros.
      if (result != EncryptedFile::kDamaged) return result == EncryptedFile::kDone;
      if (!PutDamagedAside(file_.path())) return false;
    }
    // The assignment also clears what a partly read text may have left in the points.
    // userIdentifier_ isn't cleared: if it already holds one, the new file gets the same.
    return EncryptPointFile(points = {});
  }

  bool AddActivityPoint(ActivityPointInfo& points, uint32_t activity) {
    if (!GetActivityPointInfo(points)) return false;
    switch (activity) {
      case kLaunch:
        // Only a launch moves the day. Its eight digits fit into 32 bits as a number.
        points.lastUpdated = static_cast<uint32_t>(std::stoul(LocalTime("%Y%m%d")));
        ++points.launches;
        break;
      case kBenchmark:
        ++points.benchmarks;
        break;
      case kUpdate:
        ++points.updates;
        break;
      case kBannerClick:
        ++points.bannerClicks;
        break;
      default:
        TP_LOG(kModule, Failure, "Invalid target activity:" << GetTalErrorCode(107));
        // Returns before the write, so an unknown activity changes no count.
        return false;
    }
    // When this write fails, the caller drops the raised count and answers with kFailed.
    return EncryptPointFile(points);
  }

  bool EncryptPointFile(const ActivityPointInfo& points) {
    if (file_.Write(MakeJsonFromInfo(points)) == EncryptedFile::kDone) return true;
    TP_LOG(kModule, Failure, "Failed to encrypt point file:" << GetTalErrorCode(105));
    return false;
  }

  int DecryptPointFile(ActivityPointInfo& points) {
    std::string text;
    const int result = file_.Read(text);
    if (result == EncryptedFile::kDone) {
      // A text that was decrypted but doesn't parse, or has a member that doesn't fit, counts as
      // damaged too, so GetActivityPointInfo starts a new file for it.
      return MakeInfoFromJson(text, points) ? EncryptedFile::kDone : EncryptedFile::kDamaged;
    }
    TP_LOG(kModule, Failure, "Failed to decrypt point file:" << GetTalErrorCode(106));
    return result;
  }

  // The identifier's bytes are no UTF-8, and this writer alone keeps them.
  std::string MakeJsonFromInfo(const ActivityPointInfo& points) {
    // Made at the first write that finds none. For a file that could be read, MakeInfoFromJson has
    // run before, so later writes keep its identifier.
    if (userIdentifier_.empty()) userIdentifier_ = MakeUserIdentifier();
    Json::Value json;
    json["USER_IDENTIFIER"] = userIdentifier_;
    AddMembers(json, points);
    Json::StreamWriterBuilder writer;
    writer["emitUTF8"] = true;
    writer["indentation"] = "";
    return Json::writeString(writer, json) + "\n";
  }

  bool MakeInfoFromJson(const std::string& text, ActivityPointInfo& points) {
    return ParseMessage(kModule, text, [&](const Json::Value& json) {
      ReadJson(json["USER_IDENTIFIER"], userIdentifier_);
      ReadJson(json, points);
    });
  }

  // ProductFolder may throw here. Then there is no object, and CreateFeature logs the reason and
  // returns 4.
  const EncryptedFile file_{ProductFolder() / "TLAP", EncryptedFile::kPlain};
  std::string userIdentifier_;  // the file's; empty until it is read or made
};

}  // namespace

extern "C" EXPORTED int CreateNewObject(IFeatCommonObj** out) {
  return CreateFeature<POINTSFEAT>(out, kModule);
}
