// The update workers in their UI manager, with a server and feature modules that the test plays.

#pragma once

#include <gmock/gmock.h>

#include "Dev/CPL/manager.h"
#include "tests/service/uimgr/neighbours.h"
#include "tests/service/updates/heard.h"
#include "tests/support/machine.h"

// Answers every question in the same way, and calls the test wherever something could go wrong.
class UpdateServer : public PlayedVersions {
 public:
  V1_UpdateResData answer;
  std::function<bool()> ask = [] { return true; };
  std::function<bool()> fetch = [] { return true; };    // anything
  std::function<bool()> install = [] { return true; };  // a module, or the application
  std::function<bool()> check = [] { return true; };    // a package that is there already
  bool setsDetail = true;        // false: another download has set it after the last two
  std::wstring folder, package;  // what is fetched for a portable drive

  std::vector<U1_UpdateReqData> requests;
  std::vector<_T3DataSet> reports;
  std::vector<std::string> successes;  // "serial revision power-cycles"

  bool SendU1AndGetV1(const U1_UpdateReqData& request, V1_UpdateResData& out,
                      const Waiting&) override {
    requests.push_back(request);
    out = answer;
    return ask();
  }
  int GetV1FromServer() override { return ask() ? 1 : 2; }
  std::wstring GetTalUpdateURL() override { return L"http://files/T\u00E4lveron.zip"; }

  int DownloadTalveronFromServer() override { return Fetch(); }
  int TalveronValidateHash() override { return 1; }
  int TalveronUnZip() override { return 1; }
  int ExecuteTalveronInstaller() override { return install() ? 1 : 2; }
  int DownloadFeatureFromServer(const wchar_t*, const char*, const Waiting&) override {
    return Fetch();
  }
  int ChangeFeatureFile(bool, bool) override {
    const bool done = install();
    if (setsDetail) detail_ = done ? 0 : 23;
    return done ? 1 : 2;
  }
  std::wstring DownloadFirmwareFromServer(const wchar_t*, const std::string&) override {
    return Fetch() == 1 ? L"package" : L"";
  }
  int DownloadPortableImageFromServer(const wchar_t*, const std::string&, std::wstring& to,
                                      std::wstring& file) override {
    const int result = Fetch();
    to = folder;
    file = package;
    return result;
  }
  int ValidateZipFile(const wchar_t*, const std::string& hash) override {
    return check() && hash == "digest" ? 1 : 2;
  }

  void SetDetailErrorCode(char code) override { detail_ = code; }
  int GetDetailErrorCode() override { return detail_; }
  void SetResultInfo(_T3DataSet& result) override { reports.push_back(result); }
  void CreateFWUpdateT3File(std::string serial, std::string revision, unsigned cycles) override {
    successes.push_back(serial + " " + revision + " " + std::to_string(cycles));
  }

 private:
  int Fetch() {
    const bool fetched = fetch();
    if (setsDetail) detail_ = fetched ? 0 : 4;
    return fetched ? 1 : 2;
  }

  signed char detail_ = 0;
};

struct TestMac {
  control::TestMachine machine;
};

struct Workshop : TestMac, Neighbourhood {
  Workshop() {
    manager->state.verMgr.Set(std::shared_ptr<IVM>(&server, [](IVM*) {}));
    manager->state.hostOps = platform.get();
  }

  // A drive for which these updates are offered; its number is its place.
  void Add(const std::map<std::string, std::string>& offers) {
    auto& drives = manager->state.drives;
    AdditionalFeatureForOneDrive drive;
    drive.index = static_cast<uint32_t>(drives.size());
    drive.sn = L"S" + std::to_wstring(drive.index);
    drive.fr = L"KES00101";
    drive.newFwName = "KES00102";
    drive.bbVersion = "ab12";
    drive.sAreaVersion = 0x102;
    for (const auto& [name, version] : offers) {
      UIM_FuncInfo offer;
      offer.id = 6;
      offer.info.name = name;
      offer.info.seVersion = version;
      offer.info.loVersion = "1.0";
      offer.info.updateAvail = true;
      offer.featFileName = name + "F";
      drive.funcList.push_back(offer);
      manager->state.features[offer.id] = offer;
    }
    drives.push_back(drive);
    modules.drives.drives.push_back({});
    modules.drives.drives.back().powerCycles = 7;
  }

  // As the server gets them: class * 100 + detail.
  std::vector<int> Reports() {
    std::vector<int> results;
    for (const _T3DataSet& report : std::exchange(server.reports, {}))
      results.push_back(report.resultType * 100 + report.resultDetail);
    return results;
  }

  const Owned<ICPLManager> platform{CreateNew_CPL_Manager()};
  UpdateServer server;
  Heard heard{*manager};
};

// For one of the server's functions.
inline bool Fail() { return false; }
inline bool Throw() { throw std::runtime_error("as the test wants it"); }
