// What the server's answers lead to.

#include "mac/bundle.h"
#include "tests/logic/funcman/product.h"

namespace {

class Decisions : public Product {
 protected:
  // The two versions are ordered differently as text and as numbers: "5.9.0" comes after "5.10.0"
  // by its characters, but is the older one. The scan reads what is there at the moment, so the
  // files are written first, and a test that adds one has to scan again.
  Decisions() {
    for (const char* name : {"libold.dylib", "libnew.dylib"})
      WriteCode(libraries_ / name, name == std::string("libold.dylib") ? "5.9.0" : "5.10.0");
    functions_.SetCPL(platform_.get());
    functions_.CollectAllDLLVersion();
  }

  template <class Answer>
  static Answer Read(const std::string& text) {
    // EXPECT is used because ASSERT can't stand in a function that returns a value.
    Answer answer;
    EXPECT_TRUE(answer.ParseJsonString(text));
    return answer;
  }

  FunctionManager functions_;
};

// A function without a plug-in is asked for by itself: when it is missing, or older by number.
TEST_F(Decisions, FunctionsToAskFor) {
  // The installed "old" has 5.9.0 and is outdated, "new" has 5.10.0 and isn't. "none" isn't
  // installed, "plugin" lacks ONLYBL, and VARDEN is left out although it has it. That leaves "old"
  // and "none".
  const R2 answer = Read<R2>(R"({"COMMON":[{"FUNCNAME":"old","VER":"5.10.0","ONLYBL":true},
    {"FUNCNAME":"new","VER":"5.9.0","ONLYBL":true},{"FUNCNAME":"none","VER":"1","ONLYBL":true},
    {"FUNCNAME":"plugin","VER":"1"},{"FUNCNAME":"VARDEN","VER":"1","ONLYBL":true}],
    "SSDLIST":[{"SN":"S1","FW":"F1","SSDFUNCLIST":[{"FUNCNAME":"none","VER":"1","ONLYBL":true}]}]})");
  std::vector<std::pair<_T3DataSet, U1_UpdateReqData>> wanted;
  functions_.GetAIMFunctionList(answer, wanted);
  // "none" is offered both for all drives and for the drive S1, yet asked for once.
  ASSERT_EQ(wanted.size(), 2u);
  const auto& [update, updateRequest] = wanted[0];
  EXPECT_EQ(updateRequest.functionName, "old");
  EXPECT_EQ(updateRequest.currentVersion, "5.9.0");
  EXPECT_EQ(updateRequest.latestVersion, "5.10.0");
  EXPECT_EQ(update.targetVersion, L"5.10.0");
  EXPECT_EQ(update.serialNumber, L"S1");
  EXPECT_EQ(update.resultType, kModuleUpdated);
  const auto& [installation, installationRequest] = wanted[1];
  EXPECT_EQ(installationRequest.functionName, "none");
  // A first installation is reported without a target version, unlike the update above, which
  // names 5.10.0.
  EXPECT_EQ(installation.targetVersion, L"");
  EXPECT_EQ(installation.resultType, kModuleInstalled);
}

TEST_F(Decisions, OutdatedModulesAreMarked) {
  functions_.SetUpdateFunction(Read<R2>(R"({"COMMON":[{"FUNCNAME":"old","VER":"5.10.0"},
    {"FUNCNAME":"new","VER":"5.9.0"}]})"));
  EXPECT_TRUE(functions_.FindModule("old")->update);
  EXPECT_FALSE(functions_.FindModule("new")->update);
  functions_.SetStatusChange(L"old");
  EXPECT_FALSE(functions_.FindModule("old")->update);
  // The installed file has 5.9.0. The change of status has given the module the offered version,
  // without another scan.
  EXPECT_EQ(functions_.FindModule("old")->version, "5.10.0");
}

TEST_F(Decisions, NewLanguageModuleIsInstalledAtOnce) {
  WriteCode(libraries_ / "Language.dylib", "5.9.0");
  // The language module was written after the scan of the constructor, which therefore doesn't
  // know it.
  functions_.CollectAllDLLVersion();
  const Archive archive;
  WriteCode(archive / "Language.dylib", "5.10.0");
  const Offer offer = Package("LANGUAGE.zip", archive);
  Json::Value answer;
  answer["LANGOBJ"]["FUNCNAME"] = "LANGUAGE";
  answer["LANGOBJ"]["VER"] = "5.10.0";
  answer["LANGOBJ"]["URL"] = tp_strutils::WideToUTF8(offer.url);
  answer["LANGOBJ"]["HASH"] = offer.digest;
  functions_.UpdateCoreFunction(Read<R1>(JsonText(answer)), Waiting(1min));
  EXPECT_TRUE(functions_.IsLanguageUpdated());
  EXPECT_EQ(mac::CodeVersion(libraries_ / "Language.dylib"), "5.10.0");

  // The scan now finds 5.10.0, so the same answer offers nothing newer. The flag goes back to
  // false, and the count of one try shows that nothing was downloaded again.
  functions_.CollectAllDLLVersion();
  functions_.UpdateCoreFunction(Read<R1>(JsonText(answer)), Waiting(1min));
  EXPECT_FALSE(functions_.IsLanguageUpdated());
  EXPECT_EQ(Tries(), 1u);
}

// Each installation is reported, with the code of its failure.
TEST_F(Decisions, ModulesThatWereAskedForAreInstalled) {
  const Archive archive;
  WriteCode(archive / "libold.dylib", "5.10.1");  // released since the scan
  const Offer offer = Package("old.zip", archive);
  std::vector<std::string> models;
  // Plays three parts: reports (T3) get an empty answer, a question for one function (U1) gets its
  // address and digest, and any other request gets the list of functions.
  server_.answer = [&](const std::string& text) -> std::string {
    const Json::Value request = Parsed(text);
    if (request["MSG"] == "T3") return "{}";
    if (request["MSG"] != "U1")
      return R"({"COMMON":[{"FUNCNAME":"heldback","VER":"1","ONLYBL":true},
        {"FUNCNAME":"none","VER":"1","ONLYBL":true},
        {"FUNCNAME":"old","VER":"5.10.0","ONLYBL":true}],
        "SSDLIST":[{"MODEL":"other"},{"MODEL":"ours","ORVENDA":true}]})";
    // The list names the model "other" first, but each question has to carry "ours", the one
    // marked with ORVENDA.
    models.push_back(request["UPDATEREQ"][0]["MODEL"].asString());
    Json::Value answer;
    answer["MSG"] = "V1";
    Json::Value& update = answer["UPDATERES"][0];
    const Json::Value& function = request["UPDATEREQ"][0]["FUNCNAME"];
    // "heldback" differs from the others in this value. It is asked about, which makes three
    // questions, but not installed, which leaves two reports.
    update["AVAIL"] = function == "heldback" ? 1 : 0;
    update["URL"] = tp_strutils::WideToUTF8(offer.url);
    // Only "old" gets the digest of the package. "none" comes before it in the list and fails, so
    // the reports are 105, then 200.
    update["HASH"] = function == "old" ? offer.digest : "";
    return JsonText(answer);
  };
  Versions()->SendT2AndParseData();
  EXPECT_EQ(models, std::vector<std::string>({"ours", "ours", "ours"}));
  EXPECT_EQ(Reports(), std::vector({105, 200}));
  EXPECT_EQ(mac::CodeVersion(libraries_ / "libold.dylib"), "5.10.1");
}

}  // namespace
