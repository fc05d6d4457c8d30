// Connections to drivers, and the life of the driver objects behind them.
//
// A call travels from here through the driver's user client to the driver, which sends what it
// makes of it to the drive: by scsi.cpp, or by pci.cpp.
//
// A driver's registry entry is there from the drive's arrival; the object behind it is made when
// this process first opens it, and ends with the drive. No lock is held while driver code runs,
// but that others who open the same entry wait until it has started.

#include <algorithm>
#include <cstring>
#include <mutex>
#include <vector>

#include "mac/disks/arrivals.h"
#include "mac/drives/drive.h"
#include "mac/kernel/extension.h"
#include "mac/kernel/inside.h"
#include "mac/user_client.h"

namespace mac::kernel {
namespace {

class Driver;

// Takes a service out of the tree, as far as it is still in it.
void End(IOService* service) {
  IOService* provider = service->getProvider();
  if (!provider) return;
  provider->retain();
  Owned<IOService> held(provider);
  service->stop(provider);
  service->detach(provider);
  service->finalize(0);
}

// A user client. Its driver may have gone before it.
class Connection {
 public:
  Connection(const std::shared_ptr<Driver>& driver, IOUserClient* client)
      : driver(driver), client(client) {}
  ~Connection() {
    if (!client->getProvider()) return;  // it closed itself, or the drive has left
    client->clientClose();
    client->willTerminate(client->getProvider(), 0);
    End(client.get());
  }

  const std::weak_ptr<Driver> driver;
  const Owned<IOUserClient> client;
};

// A started driver. The table holds it, and so does every call that runs in it: it stops when the
// drive has left and the last of them has returned.
class Driver {
 public:
  static std::shared_ptr<Driver> Start(const io_service_t& service, const std::string& drive) {
    std::string name = IOObjectGetClass(service);
    auto extension = FindExtension(name);
    if (!extension || !Load(*extension)) return nullptr;
    Owned<OSObject> object(allocClassWithName(name.c_str()));
    auto* made = OSDynamicCast<IOService>(object.get());
    auto provider =
        EntryObject(IORegistryEntryGetRegistryEntryID(IORegistryEntryGetParentEntry(service)));
    if (!made || !provider) return nullptr;
    if (!Starts(made, provider.get(), PropertyDictionary(extension->personality).get())) {
      made->detach(provider.get());
      return nullptr;
    }
    object.release();
    return std::make_shared<Driver>(Owned<IOService>(made), name, drive);
  }

  Driver(Owned<IOService> object, std::string className, std::string drive)
      : object(std::move(object)),
        words{std::move(className), std::move(drive)},
        power_(Highest()) {}

  ~Driver() {
    for (const auto& connection : Connections()) End(connection->client.get());
    End(object.get());
  }

  std::shared_ptr<Connection> Connect(const std::shared_ptr<Driver>& self, IOUserClient* client) {
    auto connection = std::make_shared<Connection>(self, client);
    std::lock_guard<std::mutex> lock(mutex_);
    connections_.erase(std::remove_if(connections_.begin(), connections_.end(),
                                      [](const auto& weak) { return weak.expired(); }),
                       connections_.end());
    connections_.push_back(connection);
    return connection;
  }

  bool HasLeft() const { return left_; }
  void Announce() {  // that the drive has left
    left_ = true;
    IOService* provider = object->getProvider();
    object->willTerminate(provider, 0);
    for (const auto& connection : Connections()) connection->client->willTerminate(object.get(), 0);
  }

  void BringPowerUpToDate() {
    int state = drives::PowerState(words[1]).value_or(Highest());
    if (power_.exchange(state) != state) object->setPowerState(state, object.get());
  }

  const Owned<IOService> object;
  const std::vector<std::string> words;  // class and drive, for faults

 private:
  static bool Starts(IOService* object, IOService* provider, OSDictionary* personality) {
    std::int32_t score = 0;
    if (!object->init(personality) || !object->attach(provider)) return false;
    bool fits = object->probe(provider, &score);
    object->detach(provider);
    return fits && object->attach(provider) && object->start(provider);
  }

  int Highest() const { return static_cast<int>(Inside::PowerStates(object.get())) - 1; }

  std::vector<std::shared_ptr<Connection>> Connections() {
    std::vector<std::shared_ptr<Connection>> open;
    std::lock_guard<std::mutex> lock(mutex_);
    for (const auto& weak : connections_) {
      if (auto connection = weak.lock()) open.push_back(std::move(connection));
    }
    return open;
  }

  std::mutex mutex_;
  std::vector<std::weak_ptr<Connection>> connections_;
  std::atomic<bool> left_{false};
  std::atomic<int> power_;  // the state that it was last told
};

// The driver of one entry, once it has been opened here.
struct Slot {
  std::mutex starting;
  std::shared_ptr<Driver> driver;
};
struct Table {
  std::mutex mutex;
  std::map<std::uint64_t, std::shared_ptr<Slot>> slots;
};
Table& Drivers() {
  static Table& table = *new Table;
  return table;
}

std::shared_ptr<Driver> DriverOf(const io_service_t& service, const std::string& drive) {
  std::shared_ptr<Slot> slot;
  {
    std::lock_guard<std::mutex> lock(Drivers().mutex);
    auto& place = Drivers().slots[IORegistryEntryGetRegistryEntryID(service)];
    if (!place) place = std::make_shared<Slot>();
    slot = place;
  }
  std::lock_guard<std::mutex> lock(slot->starting);
  if (!slot->driver) slot->driver = Driver::Start(service, drive);
  return slot->driver;
}

}  // namespace

void NoticeRemovals() {
  std::vector<std::uint64_t> entries;
  {
    std::lock_guard<std::mutex> lock(Drivers().mutex);
    for (const auto& [entry, slot] : Drivers().slots) entries.push_back(entry);
  }
  for (std::uint64_t entry : entries) {
    if (!disks::DriveOf(entry).empty()) continue;
    std::shared_ptr<Slot> slot;
    {
      std::lock_guard<std::mutex> lock(Drivers().mutex);
      auto found = Drivers().slots.find(entry);
      if (found == Drivers().slots.end()) continue;
      slot = std::move(found->second);
      Drivers().slots.erase(found);
    }
    std::lock_guard<std::mutex> lock(slot->starting);
    if (slot->driver) slot->driver->Announce();
  }
}

}  // namespace mac::kernel

namespace mac {

using kernel::Connection;

struct ConnectAccess {
  static std::shared_ptr<Connection> Get(const io_connect_t& connection) {
    return std::static_pointer_cast<Connection>(connection.state_);
  }
  static void Set(io_connect_t& connection, std::shared_ptr<Connection> state) {
    connection.state_ = std::move(state);
  }
};

IOReturn IOServiceOpen(const io_service_t& service, std::uint32_t type, io_connect_t& connection) {
  kernel::NoticeRemovals();
  if (!IORegistryEntryInPlane(service)) return kIOReturnNoDevice;
  const std::string drive = disks::DriveOf(IORegistryEntryGetRegistryEntryID(service));
  if (IOReturn code = machine::FaultCode("client.open", {IOObjectGetClass(service), drive})) {
    return code;
  }
  auto driver = drive.empty() ? nullptr : kernel::DriverOf(service, drive);
  if (!driver) return IORegistryEntryInPlane(service) ? kIOReturnUnsupported : kIOReturnNoDevice;
  kernel::IOUserClient* client = nullptr;
  IOReturn code = driver->object->newUserClient(kernel::current_task(), nullptr, type, &client);
  if (code == kIOReturnSuccess) ConnectAccess::Set(connection, driver->Connect(driver, client));
  return code;
}

IOReturn IOConnectCallMethod(const io_connect_t& given, std::uint32_t selector, const void* input,
                             std::size_t inputSize, void* output, std::size_t* outputSize) {
  const std::shared_ptr<Connection> connection = ConnectAccess::Get(given);
  if (!connection) return kIOReturnBadArgument;
  kernel::NoticeRemovals();
  auto driver = connection->driver.lock();
  if (!driver || driver->HasLeft()) return kIOReturnNoDevice;
  if (IOReturn code = machine::FaultCode("client.call", driver->words)) return code;
  driver->BringPowerUpToDate();

  // Callers pass one record as input and output, and drivers change their input on the way.
  std::vector<std::uint8_t> in(inputSize), out(outputSize ? *outputSize : 0);
  if (inputSize) std::memcpy(in.data(), input, inputSize);
  if (!out.empty()) std::memcpy(out.data(), output, out.size());
  kernel::IOExternalMethodArguments arguments{};
  arguments.structureInput = input ? in.data() : nullptr;
  arguments.structureInputSize = static_cast<std::uint32_t>(inputSize);
  arguments.structureOutput = output ? out.data() : nullptr;
  arguments.structureOutputSize = static_cast<std::uint32_t>(out.size());

  IOReturn code = connection->client->externalMethod(selector, &arguments);
  if (code == kIOReturnSuccess && outputSize) {
    *outputSize = std::min<std::size_t>(arguments.structureOutputSize, out.size());
    if (*outputSize) std::memcpy(output, out.data(), *outputSize);
  }
  return code;
}

}  // namespace mac
