// The product, installed in a test's own Mac, and a version manager whose server is played.

#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "Dev/BL/VERMGR/manager.h"
#include "Dev/Foun/json.h"
#include "mac/control/control.h"
#include "tests/support/installed_product.h"

namespace fs = ghc::filesystem;

// The machine is the first base, so the product is installed on it and removed before it goes.
struct Installed : private mac::control::TestMachine, InstalledProduct {
  Installed() : InstalledProduct({"libFILECRYPT.dylib"}) {}

  const fs::path configuration = product / "Config/TLCG", genuineDrives = product / "Config/TSACG";
};

// The server as a test wants it. Without an `answer` there is no network.
struct PlayedServer {
  // Called on the thread that sends the request, and by several at once if several send. An empty
  // optional has the same effect as no function: the request fails.
  std::function<std::optional<std::string>(const std::string& request)> answer;
  eNETWORK_State networkState = eNET_NONE;
  int httpStatus = 200;

  // Guards `requests` only. The other members are to be set while no request is under way.
  std::mutex mutex;
  std::vector<std::string> requests;

  std::vector<std::string> Requests() {
    std::lock_guard lock(mutex);
    return requests;
  }
};

class PlayedExchange : public ICOM {
 public:
  // Keeps a reference, so the server must outlive the version manager that owns this exchange.
  explicit PlayedExchange(PlayedServer& server) : server_(server) {}
  void Release() override { delete this; }
  bool RequestAndResponse(const char* request, char** reply, const Waiting&) override {
    {
      std::lock_guard lock(server_.mutex);
      // Noted before anything is answered, so a test also sees the requests that failed.
      server_.requests.push_back(request);
    }
    // The lock is free again by now, so an answer may call the version manager and even cause
    // another request.
    const auto answer = server_.answer ? server_.answer(request) : std::nullopt;
    if (!answer) return false;
    *reply = new char[answer->size() + 1];
    // The one more is the closing null. The array belongs to the caller from here on.
    std::copy_n(answer->c_str(), answer->size() + 1, *reply);
    return true;
  }
  std::string GetServerAddressFromFile() override { return "https://played"; }
  const std::string& GetEncodedRequestMsg() override { return text_; }
  const std::string& GetEncodedResponseMsg() override { return text_; }
  void SetCPL(const ICPLManager*) override {}
  eNETWORK_State GetNetworkErrState() override { return server_.networkState; }
  HttpStatus::Code GetHttpStatusCode() override { return server_.httpStatus; }

 private:
  PlayedServer& server_;
  const std::string text_ = "encoded";
};

// The library is an empty one, since the exchange is part of the test and wasn't loaded from
// anywhere.
inline Owned<IVM> VersionsWith(PlayedServer& server) {
  return Owned<IVM>(
      new VersionManager(Loaded<ICOM>(LoadedLibrary(), Owned<ICOM>(new PlayedExchange(server)))));
}

// Only for text that is known to be JSON, as the result is taken without a look at whether there
// is one.
inline Json::Value Parsed(const std::string& text) { return *ParseJson(text); }
