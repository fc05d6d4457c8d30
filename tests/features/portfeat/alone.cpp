// The plug-in on a host that a test plays: its marks in the feature policy, and its life without
// the libraries that it needs.

#include "Dev/Foun/filesystem.h"
#include "feature.h"
#include "tests/support/feature_host.h"

namespace {

class Host : public PlayedHost {
 public:
  ISILManager* GetZORManager() override {
    // Throws in the middle of a command, to show that the plug-in turns it into an answer.
    if (fails) throw std::runtime_error("played");
    return nullptr;
  }
  void SetFeatureStatus(const char* id, bool running) override {
    EXPECT_STREQ(id, product::FeatureId("RIRA"));
    PlayedHost::SetFeatureStatus(id, running);
  }

  bool fails = false;
};

class PlugIn : public testing::Test {
 protected:
  // Not done by the constructor, since a test may have to change the surroundings before the
  // plug-in is made.
  void Make() {
    feature = HandedOut<IFeatCommonObj>(library.Find<CreateFeatureFunction>("CreateNewObject"));
    host.Wire(*feature);
  }
  // What it says, when it says one thing.
  std::string Answer(const Json::Value& command) {
    // Drops what was said before, so that just the messages of this command are counted.
    // ProcessCmd() has to return 1 even for commands that fail or make no sense.
    host.Heard();
    EXPECT_EQ(feature->ProcessCmd(JsonText(command).c_str()), 1);
    const auto said = host.Heard();
    return said.size() == 1 ? said[0].json : std::to_string(said.size()) + " answers";
  }

  const control::TestMachine machine{{"sata"}};
  const LoadedLibrary library{"PORTFEAT"};
  Host host;
  Owned<IFeatCommonObj> feature;
};

TEST_F(PlugIn, LeavesNoMarkInTheFeaturePolicy) {
  Make();
  EXPECT_STREQ(feature->GetRespMsg(), "");
  // The marks are checked after each command, so one that is set and not taken back is blamed on
  // the right command. The last one isn't even an object.
  for (const Json::Value& command : {Command(1), Command(2), Command(11), Command(12), Command(18),
                                     Command(22), Json::Value("no command")}) {
    Answer(command);
    EXPECT_EQ(host.marks, 0) << command;
  }
  host.allows = false;
  EXPECT_EQ(Answer(Command(2)), "0 answers");
  EXPECT_EQ(host.marks, 0);
}

TEST_F(PlugIn, AnswersAlsoWhenItCannotWork) {
  const std::string failed = "{\"DETAIL\":255,\"ERROR\":4,\"RESP_TYPE\":5}\n";
  Make();
  host.fails = true;
  EXPECT_EQ(Answer(Command(5)), failed);
  // The first plug-in ends before the folder changes, so the second one has to look for its
  // libraries anew.
  feature.reset();

  // Nothing of what it loads lies here.
  const std::string folder = std::getenv("MAC_MACHINE") + std::string("/empty/Tests/none/bin");
  ghc::filesystem::create_directories(folder);
  // An executable in an empty folder leaves nothing to load beside it. The same answer as for the
  // exception is expected.
  setenv("MAC_EXECUTABLE", (folder + "/test").c_str(), 1);
  Make();
  EXPECT_EQ(Answer(Command(5)), failed);
  Json::Value device;
  device["devpath"] = "ven_orvenda&prod_rira";
  // Arrivals and a departure aren't questions, so without libraries they pass in silence, the
  // repeated arrival included.
  for (const int event : {11, 11, 12}) EXPECT_EQ(Answer(Command(event, device)), "0 answers");
  EXPECT_EQ(host.marks, 0);
}

}  // namespace
