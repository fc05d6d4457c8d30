// Services in their tree of providers and clients, and the base of all user clients.

#include <algorithm>
#include <mutex>

#include "mac/bundle.h"
#include "mac/kernel/inside.h"

namespace mac::kernel {
namespace {

// Guards who is attached to whom. A client keeps its provider alive, not the other way round.
std::mutex& Tree() {
  static std::mutex& mutex = *new std::mutex;
  return mutex;
}

}  // namespace

IOService::~IOService() {
  if (provider_) IOService::detach(provider_.get());
  ForgetEntryObject(this);
}

bool IOService::init(OSDictionary* properties) {
  if (properties) properties->retain();
  properties_.reset(properties);
  return true;
}

bool IOService::attach(IOService* provider) {
  if (!provider || provider->inactive_) return false;
  std::lock_guard<std::mutex> lock(Tree());
  if (provider_) return provider_.get() == provider;
  provider->retain();
  provider_.reset(provider);
  provider->clients_.push_back(this);
  return true;
}

void IOService::detach(IOService* provider) {
  Owned<IOService> former;  // may go with its last client: after the lock
  std::lock_guard<std::mutex> lock(Tree());
  if (!provider || provider_.get() != provider) return;
  auto& clients = provider->clients_;
  clients.erase(std::remove(clients.begin(), clients.end(), this), clients.end());
  former.swap(provider_);
}

IOService* IOService::getProvider() const {
  std::lock_guard<std::mutex> lock(Tree());
  return provider_.get();
}

std::vector<IOService*> IOService::getClients() const {
  std::lock_guard<std::mutex> lock(Tree());
  return clients_;
}

OSObject* IOService::getProperty(const char* key) const {
  return properties_ ? properties_->getObject(key) : nullptr;
}

IOService* IOService::probe(IOService*, std::int32_t*) { return this; }
bool IOService::start(IOService*) { return true; }
void IOService::stop(IOService*) {}
bool IOService::terminate(std::uint32_t) {
  inactive_ = true;
  return true;
}
bool IOService::willTerminate(IOService*, std::uint32_t) { return true; }
bool IOService::finalize(std::uint32_t) { return true; }
IOReturn IOService::newUserClient(task*, void*, std::uint32_t, IOUserClient**) {
  return kIOReturnUnsupported;
}
void IOService::registerService(std::uint32_t) {}

void IOService::PMinit() {}
void IOService::joinPMtree(IOService*) {}
void IOService::PMstop() {}
IOReturn IOService::setPowerState(unsigned long, IOService*) { return kIOReturnSuccess; }
IOReturn IOService::registerPowerDriver(IOService* driver, IOPMPowerState*, unsigned long count) {
  if (!driver || count == 0) return kIOReturnBadArgument;
  driver->powerStates_ = count;
  return kIOReturnSuccess;
}

bool IOUserClient::initWithTask(task* owner, void*, std::uint32_t) { return owner && init(); }

IOReturn IOUserClient::externalMethod(std::uint32_t, IOExternalMethodArguments* arguments,
                                      IOExternalMethodDispatch* dispatch, OSObject* target,
                                      void* reference) {
  if (!dispatch) return kIOReturnUnsupported;
  if (arguments->scalarInputCount != dispatch->checkScalarInputCount ||
      arguments->structureInputSize != dispatch->checkStructureInputSize ||
      arguments->scalarOutputCount != dispatch->checkScalarOutputCount ||
      arguments->structureOutputSize != dispatch->checkStructureOutputSize) {
    return kIOReturnBadArgument;
  }
  return dispatch->function(target, reference, arguments);
}

IOReturn IOUserClient::clientClose() {
  terminate();
  return kIOReturnSuccess;
}
IOReturn IOUserClient::clientDied() { return clientClose(); }

OSObject* IOUserClient::copyClientEntitlement(task* program, const char* key) {
  if (program != current_task()) return nullptr;
  auto text = TaskEntitlement(key);
  return text ? new OSString(*text) : nullptr;
}

}  // namespace mac::kernel
