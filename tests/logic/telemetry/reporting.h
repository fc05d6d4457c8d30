// The telemetry engine of the installed product, with the maker's servers.

#pragma once

#include <gmock/gmock.h>

#include <atomic>
#include <string>
#include <vector>

#include "Dev/BL/TELEMETRY/engine.h"
#include "Dev/CPL/manager.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/Foun/whole_file.h"
#include "tests/support/installed_product.h"
#include "tests/support/server.h"

namespace fs = ghc::filesystem;
using namespace std::chrono_literals;

// Lends plain pointers and owns nothing. Both start as null, and whoever sets them must keep the
// objects alive as long as an engine may ask for them.
struct Lent : IDIMHolder {
  const IDIM* GetDIM() const override { return drives; }
  const ISIM* GetSIM() const override { return host; }

  const IDIM* drives = nullptr;
  const ISIM* host = nullptr;
};

struct Installed : InstalledProduct {
  Installed()
      : InstalledProduct({"libTELEMETRY.dylib", "libMODELLIST.dylib", "filefetcher", "dmidecode",
                          "orvenda-ca-1.crt", "orvenda-ca-2.crt", "orvenda-ca-3.crt"}) {}

  // Gives "-" for a file that can't be read, which keeps a missing file apart from an empty one,
  // read as "".
  std::string Read(const char* name) const { return ReadWholeFile(product / name).value_or("-"); }
  void Write(const char* name, const std::string& text) const { ReplaceFile(product / name, text); }
};

// Derive from it behind a Mac.
class Reporting {
 protected:
  // The engine gets pointers to `platform_` and `lent_` and a callback that uses this object, so
  // it has to be released before them. An engine kept in a derived class is, since derived members
  // go first.
  Loaded<FIT> NewEngine() {
    auto engine = LoadObject<int (*)(FIT**)>("TELEMETRY", "GetNewFIT");
    engine->SetHOSTOPS(platform_.get());
    engine->GetCollector()->SetDIMHolder(&lent_);
    // Counts each question, then answers with whatever `permission_` holds at that moment, so a
    // test can change the answer while the engine is still asking.
    engine->GetCollector()->SetFeatureCallbacks([this] { return ++asked_, permission_.load(); },
                                                [](bool) { return 1; });
    return engine;
  }

  // What the server was sent with this query.
  static std::vector<Json::Value> Reports(const std::string& query = "?type=smart_new") {
    std::vector<Json::Value> reports;
    for (const mac::Value& record : control::Records("report")) {
      // The added space stands for the end of the query in the request line. "?type=crash" thus
      // doesn't find a request for "?type=crash_new". A body that isn't JSON still counts, as a
      // null value.
      if (record["head"].asString().find(query + " ") != std::string::npos)
        reports.push_back(ParseJson(record["body"].asString()).value_or(Json::Value()));
    }
    return reports;
  }

  Servers servers_;
  const Installed installed_;
  const Owned<ICPLManager> platform_{CreateNew_CPL_Manager()};
  Lent lent_;
  // Atomic because the scheduler's thread may ask while the test reads or changes them.
  std::atomic<int> permission_{1}, asked_{0};
};
