// From the server's answer to what the user interface is given.

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

#include "Dev/CPL/manager.h"
#include "Dev/Foun/digest.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/Pres/Banner/banner.h"
#include "mac/host.h"
#include "tests/support/file_faults.h"
#include "tests/support/server.h"

namespace fs = ghc::filesystem;

namespace {

// Plays the server for the banner library: pictures are laid in the catalogue, an answer naming
// them goes to UpdateBannerInfo, and GetBanners is compared with what the answer promised. A
// version such as "-a" is part of the links and of the pictures' contents, but not of the
// pictures' file names, so Shown can tell a whole list from a mixture of two. Downloads counts
// fetches, which shows when a list was refused before anything was loaded. Later tests break the
// server, the stored files or the system calls in the middle of an update.
template <class Bytes>
std::string Base64(const Bytes& bytes) {
  std::string text;
  tp_encoder::Base64Encode(text, {bytes.begin(), bytes.end()});
  return text;
}

class Banners : public testing::Test {
 protected:
  static inline const std::string kAbout = "https://www.orvenda.example/";
  // Picture("p2", "-a") is "p2-a" and 30 dots, so lists differ in their pictures' bytes.
  static std::string Picture(const std::string& name, const std::string& version) {
    return name + version + std::string(30, '.');
  }
  // Lays the picture on the server.
  Json::Value Offered(unsigned index, const std::string& name, const std::string& version) const {
    const std::string picture = Picture(name, version);
    // The file carries the name alone, so laying a new version overwrites the picture of the one
    // before.
    EXPECT_TRUE(ReplaceFile(servers.catalogue / "files" / name, picture));
    DigestMaker digest;
    digest.Add(picture.data(), picture.size());
    Json::Value banner;
    banner["INDEX"] = index;
    banner["IMGURL"] = "http://files.orvenda.example/" + name;
    banner["LINK"] = kAbout + name + version;
    banner["HASH"] = Base64(digest.Finish());
    return banner;
  }
  Json::Value Answer(const std::string& version) const {
    Json::Value answer;
    answer["MSG"] = "BannerResp";
    answer["BANNERVER"] = version;
    // Out of order on purpose: Shown expects p1, p2, p3, so INDEX has to decide the order.
    for (const unsigned index : {3, 1, 2})
      answer["BANNERS"].append(Offered(index, "p" + std::to_string(index), version));
    return answer;
  }

  // Its first banner this many times.
  static Json::Value Repeated(unsigned count, Json::Value answer) {
    // Copied first, because resize(0) drops the original.
    const Json::Value banner = answer["BANNERS"][0];
    answer["BANNERS"].resize(0);
    while (answer["BANNERS"].size() < count) answer["BANNERS"].append(banner);
    return answer;
  }

  void Update(const Json::Value& answer) const { banner->UpdateBannerInfo(JsonText(answer)); }

  // The version of the list that is shown, whole and in order; "built-in", or what is wrong.
  std::string Shown() const {
    Json::Value banners;
    EXPECT_TRUE(banner->GetBanners(banners));
    if (banners.size() == 5 && banners[1]["url"] == "orvendatalveron://update") return "built-in";
    // Cuts off kAbout and two characters of name: a link ending in "/p1-a" leaves "-a". A link
    // shorter than that makes substr throw.
    const std::string version = banners[0]["url"].asString().substr(kAbout.size() + 2);
    for (unsigned i = 0; i < banners.size(); ++i) {
      const std::string name = "p" + std::to_string(i + 1);
      if (banners[i]["url"] != kAbout + name + version ||
          banners[i]["img"] != Base64(Picture(name, version)))
        return JsonText(banners);
    }
    // A list of another length comes back as its whole JSON, which equals no version and shows up
    // in the failure.
    return banners.size() == 3 ? version : JsonText(banners);
  }

  // Counts from the start of the machine, so tests compare it with an earlier value.
  static size_t Downloads() { return control::Records("fetch").size(); }

  // Members are built in this order and destroyed in reverse: banner needs the platform manager
  // and the library, and so must stay below both.
  const control::TestMachine machine;
  const Servers servers;
  const Loaded<ICPLManager> platform =
      LoadObject<CreatePlatformManagerFunction>("HOSTOPS", "CreateNew_CPL_Manager");
  const LoadedLibrary library{"Banner"};
  const Owned<IBanner> banner{
      library.Find<CreateBannerFunction>("CreateBannerObject")(platform.get())};
  const fs::path folder = fs::path(*mac::UserDirectory(mac::Directory::kApplicationSupport)) /
                          "Orvenda/Orvenda Talveron";
};

}  // namespace

TEST_F(Banners, ANewListIsFetchedOnce) {
  EXPECT_EQ(Shown(), "built-in");
  Update(Answer("-a"));
  EXPECT_EQ(Shown(), "-a");
  EXPECT_EQ(Downloads(), 3u);
  Update(Answer("-a"));
  EXPECT_EQ(Downloads(), 3u);
  // The picture addresses are those of "-a"; only the version, links and hashes differ.
  Update(Answer("-b"));
  EXPECT_EQ(Shown(), "-b");
  EXPECT_EQ(Downloads(), 6u);
}

TEST_F(Banners, WhatIsNoGoodListChangesNothing) {
  Update(Answer("-a"));
  const size_t before = Downloads();
  // Starts from a good answer of a new version and spoils one value, so a refusal can only be due
  // to that value. "bannerresp", for one, differs from the good name in case alone.
  const auto with = [&](const char* path, const Json::Value& value) {
    Json::Value answer = Answer("-b");
    Json::Path(path).make(answer) = value;
    return JsonText(answer);
  };
  const std::string kAnswers[] = {
      "",
      "7",
      "[]",
      "{}",
      with(".MSG", "bannerresp"),
      with(".BANNERVER", ""),
      with(".BANNERS", Json::arrayValue),
      with(".BANNERS", "none"),
      with(".BANNERS[1].HASH", Json::nullValue),
      with(".BANNERS[1].INDEX", -1),
      with(".BANNERS[1].HASH", "c2hvcnQ="),
      with(".BANNERS[1].IMGURL", ""),
      with(".BANNERS[1].LINK", "file:///Applications/Calculator.app"),
      with(".BANNERVER", std::string(1 << 20, '1')),
      JsonText(Repeated(1001, Answer("-b"))),
  };
  for (const std::string& answer : kAnswers) {
    banner->UpdateBannerInfo(answer);
    EXPECT_EQ(Downloads(), before) << answer;
  }
  // The answers above left the pictures of "-b" on the server; this lays those of "-a" there
  // again.
  Answer("-a");
  EXPECT_EQ(Shown(), "-a");
}

// Signed addresses are long.
TEST_F(Banners, AnAddressMayBeLongerThanAFilesName) {
  Json::Value answer = Answer("-a");
  // File systems commonly allow 255 characters in a name, and the signature alone has 300, so the
  // last part of the address cannot serve as the name of the stored picture.
  for (Json::Value& banner : answer["BANNERS"])
    banner["IMGURL"] = banner["IMGURL"].asString() + "?signature=" + std::string(300, 'x');
  Update(answer);
  EXPECT_EQ(Shown(), "-a");
}

// User interfaces get all pictures in one message.
TEST_F(Banners, AListWithLargePicturesIsNone) {
  const auto with = [&](size_t bytes, unsigned times) {
    Json::Value answer = Answer("-b");
    answer["BANNERS"][0] = Offered(1, "large", std::string(bytes, 'x'));
    // Offered put the picture's whole text into the link; the short one leaves the picture as the
    // only large thing.
    answer["BANNERS"][0]["LINK"] = kAbout;
    return Repeated(times, answer);
  };
  Update(Answer("-a"));
  Update(with(3 << 20, 1));
  EXPECT_EQ(Shown(), "-a");
  // Each picture has 3072 + 35 = 3107 bytes, small by itself, but 1000 of them make about 3.1
  // million. The 600 below make about 1.9 million and are accepted.
  Update(with(3 << 10, 1000));
  EXPECT_EQ(Shown(), "-a");

  Update(with(3 << 10, 600));
  const fs::path list = folder / "Banner/BannerInfo";
  // Read from the file and not through Shown, which cannot cut a version out of a link that is
  // only kAbout.
  const Json::Value stored = ParseJson(ReadWholeFile(list).value()).value();
  EXPECT_EQ(stored["BANNERS"].size(), 600u);
  // The stored list grows from 600 to 1000 entries behind the library's back, so the bound has to
  // hold for reading too.
  ASSERT_TRUE(ReplaceFile(list, JsonText(Repeated(1000, stored))));
  EXPECT_EQ(Shown(), "built-in");
}

TEST_F(Banners, WhileAPictureIsMissingTheOldListStays) {
  control::SetClockSpeed(50);
  Update(Answer("-0"));
  for (const std::string flaw : {"status=404", "wrong", "short", "silent", "drip"}) {
    const std::string version = "-" + flaw;
    const std::string old = Shown();
    Fault({"server", "p2", flaw}, {"times=always"});
    Update(Answer(version));
    EXPECT_EQ(Shown(), old) << flaw;
    Macctl("fault off");
    // Taken after the failed update, so that only the repeat is counted: p1 and p3 were kept, and
    // p2 is the one fetch.
    const size_t before = Downloads();
    Update(Answer(version));
    EXPECT_EQ(Shown(), version);
    EXPECT_EQ(Downloads(), before + 1) << "the others were there";
  }
}

// The pictures of all lists have the same names.
TEST_F(Banners, WhoeverLooksWhileAListIsReplacedSeesAWholeOne) {
  // Needed before the thread starts: "built-in" does not begin with "-" and would fail its check.
  Update(Answer("-0"));
  std::atomic<bool> isReplaced = false;
  std::thread user([&] {
    while (!isReplaced) EXPECT_EQ(Shown().substr(0, 1), "-");
  });
  for (const std::string version : {"-1", "-2", "-3", "-4"}) {
    Update(Answer(version));
    EXPECT_EQ(Shown(), version);
  }
  // Must come before join, or the thread would loop for good.
  isReplaced = true;
  user.join();
}

TEST_F(Banners, ADamagedPictureBringsTheBuiltInOnesBack) {
  Update(Answer("-a"));
  // Finds the picture by its contents, since the names of stored files are the library's own
  // affair.
  const auto damage = [&] {
    for (const auto& file : fs::directory_iterator(folder / "Banner")) {
      if (ReadWholeFile(file) == Picture("p2", "-a")) ReplaceFile(file, "p2-x");
    }
  };
  damage();
  EXPECT_EQ(Shown(), "built-in");
  Update(Answer("-a"));
  EXPECT_EQ(Shown(), "-a");
  damage();
  Update(Answer("-a"));
  EXPECT_EQ(Shown(), "-a") << "though nobody has looked meanwhile";
}

// The calls of each kind, one after the other.
class Interrupted : public Banners, public testing::WithParamInterface<const char*> {};
INSTANTIATE_TEST_SUITE_P(At, Interrupted,
                         testing::Values("rename", "remove", "mkdir", "write", "open", "read"));

TEST_P(Interrupted, AListIsShownWholeOrNotAtAll) {
  Update(Answer("-0"));
  std::string old = "-0";
  int count = 0;
  const auto isKilled = [&](int step, const std::string& what) {
    // A fresh version each time, or the update would have nothing to do.
    const std::string version = "-" + std::to_string(++count);
    const Json::Value answer = Answer(version);
    // The update runs in a process of its own, which may die at the given call while the test goes
    // on.
    const int status = StatusWith(GetParam(), step, what, folder, [&] { Update(answer); });
    const std::string shown = Shown();
    EXPECT_TRUE(shown == old || shown == version || shown == "built-in") << step << ": " << shown;
    // Whatever the broken update left behind must not hinder the next one.
    Update(answer);
    EXPECT_EQ(Shown(), version) << step;
    old = version;
    return WIFSIGNALED(status);
  };
  while (isKilled(count + 1, "kill")) continue;
  // The loop above kills at call 1, 2, 3 and so on, until an update ends before reaching that
  // call. A count of 1 would mean that this kind of call was never met.
  EXPECT_GT(count, 1);
  // Now the call fails with a full disk and the process lives on to handle it.
  for (int step = 1; step <= 3; ++step) isKilled(step, std::to_string(ENOSPC));
}
