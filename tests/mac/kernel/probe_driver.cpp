#include "probe_driver.h"

#include <dlfcn.h>

#include <filesystem>
#include <fstream>
#include <mutex>

#include "mac/kernel.h"
#include "mac/machine/machine.h"

using namespace mac::kernel;

namespace {

std::mutex mutex;
std::vector<std::string> calls;

bool Note(const std::string& call) {
  std::lock_guard<std::mutex> lock(mutex);
  calls.push_back(call);
  return true;
}

// Notes the calls of a service's life under its own name.
template <class Base>
class Noting : public Base {
 public:
  explicit Noting(std::string name) : name_(std::move(name)) {}
  bool attach(IOService* provider) override {
    return Note(name_ + " attach") && Base::attach(provider);
  }
  void detach(IOService* provider) override {
    Note(name_ + " detach");
    Base::detach(provider);
  }
  void stop(IOService* provider) override {
    Note(name_ + " stop");
    Base::stop(provider);
  }
  bool willTerminate(IOService* provider, std::uint32_t options) override {
    return Note(name_ + " willTerminate") && Base::willTerminate(provider, options);
  }
  bool finalize(std::uint32_t options) override {
    return Note(name_ + " finalize") && Base::finalize(options);
  }
  void free() override {
    Note(name_ + " free");
    Base::free();
  }

 private:
  std::string name_;
};

class Client : public Noting<IOUserClient> {
 public:
  Client() : Noting("client") {}
  bool start(IOService*) override { return Note("client start"); }
  mac::IOReturn clientClose() override {
    Note("client clientClose");
    return IOUserClient::clientClose();
  }
  mac::IOReturn externalMethod(std::uint32_t selector, IOExternalMethodArguments* arguments,
                               IOExternalMethodDispatch*, OSObject*, void*) override {
    static IOExternalMethodDispatch method = {Run, 0, 8, 0, 8};
    return IOUserClient::externalMethod(selector, arguments, selector ? nullptr : &method, this);
  }

 private:
  static mac::IOReturn Run(OSObject*, void*, IOExternalMethodArguments* arguments) {
    return probe::method(const_cast<void*>(arguments->structureInput), arguments->structureOutput);
  }
};

}  // namespace

class com_orvenda_driver_Talveron : public Noting<IOSCSIPeripheralDeviceType00> {
 public:
  com_orvenda_driver_Talveron() : Noting("driver") {}
  bool init(OSDictionary* personality) override {
    Note("driver init");
    return IOService::init(personality);
  }
  IOService* probe(IOService*, std::int32_t*) override {
    Note("driver probe");
    return probe::probes ? this : nullptr;
  }
  bool start(IOService* provider) override {
    Note("driver start");
    IOPMPowerState states[3] = {};
    registerPowerDriver(this, states, 3);
    return probe::starts && IOSCSIPeripheralDeviceType00::start(provider);
  }
  mac::IOReturn setPowerState(unsigned long state, IOService*) override {
    Note("driver setPowerState " + std::to_string(state));
    return mac::kIOReturnSuccess;
  }
  mac::IOReturn newUserClient(task* owner, void* token, std::uint32_t type,
                              IOUserClient** client) override {
    auto* made = new Client;
    made->initWithTask(owner, token, type);
    made->attach(this);
    made->start(this);
    *client = made;
    return mac::kIOReturnSuccess;
  }
};
MAC_KERNEL_CLASS(com_orvenda_driver_Talveron)

namespace probe {

// The class is in this program already, so any library does as the extension's driver.
void Install() {
  namespace fs = std::filesystem;
  fs::path folder = fs::path(mac::machine::Folder()) / "extensions";
  fs::path contents = folder / "probe.kext/Contents";
  fs::create_directories(contents / "MacOS");
  Dl_info layer;
  dladdr(reinterpret_cast<void*>(&mac::kernel::LiveObjects), &layer);
  fs::create_symlink(fs::absolute(layer.dli_fname), contents / "MacOS/probe");
  std::ofstream(contents / "Info.plist")
      << "<plist version=\"1.0\"><dict><key>IOKitPersonalities</key><dict><key>probe</key><dict>"
         "<key>IOClass</key><string>com_orvenda_driver_Talveron</string>"
         "</dict></dict></dict></plist>";
  mac::machine::Set("extensions", folder.string());
}

std::vector<std::string> TakeCalls() {
  std::lock_guard<std::mutex> lock(mutex);
  return std::exchange(calls, {});
}

mac::io_service_t Entry() {
  return mac::IOServiceGetMatchingService(mac::IOServiceMatching("com_orvenda_driver_Talveron"));
}
mac::IOReturn Open(mac::io_connect_t& connection) {
  return mac::IOServiceOpen(Entry(), 0, connection);
}

}  // namespace probe
