// A device-family plug-in for tests. It behaves by the name of its file: two last characters "15"
// refuse `Init`, "17" have a scanner that throws, "16" one that reports a drive without a path
// first. All others report one drive and make, for any drive, a text with their own name.

#include <dlfcn.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "Dev/Foun/export.h"
#include "Dev/ZOR/ZORCommon/factory.h"

namespace {

std::string OwnName() {
  Dl_info info{};
  dladdr(reinterpret_cast<void*>(&OwnName), &info);
  return std::filesystem::path(info.dli_fname).stem().string();
}

bool Is(const char* kind) { return OwnName().substr(7) == kind; }

class TestScanner : public ScannerBase {
 public:
  void _ScanImp(ISILCScanResult* result) override {
    if (Is("17")) throw std::runtime_error("drive pulled");
    DevIndex index;
    if (Is("16")) result->AddDevIndex(&index);
    index.interfaceType = DevIndex::USB_NVME_SD_CARD;
    index.devicePath = OwnName();
    index.detail = "{}";
    if (!result->CheckIsDevExist(index.DevPath())) result->AddDevIndex(&index);
  }
  void _ScanImpWithPath(ISILCScanResult* result, const char* path) override {
    if (OwnName() == path) _ScanImp(result);
  }
};

class TestFactory : public ZORObjFactBase {
 public:
  ~TestFactory() override {
    if (const char* journal = std::getenv("PLUGIN_JOURNAL")) {
      std::ofstream(journal, std::ios::app) << OwnName() << '\n';
    }
  }
  bool Init() override { return !Is("15"); }
  bool _CanHandle(const ISILCDevIndex*, const char* guid) override {
    return std::string(guid) == "name" || std::string(guid) == OwnName();
  }
  bool _CreateImp(void** object, const ISILCDevIndex* index, const char*) override {
    *object = new std::string(OwnName() + " " + std::to_string(index->IntfType()));
    return true;
  }
  bool _CreateScannerImp(ISILCScanner** scanner) override {
    *scanner = new TestScanner;
    return true;
  }
};

}  // namespace

extern "C" EXPORTED int CreateNewObject(ISILCObjFact** factory) {
  *factory = new TestFactory;
  return 1;
}
