#include "Driver/admission.h"

#include <optional>
#include <string>

#include "Dev/Foun/ProductData/maker.h"

namespace {

// None: missing, or no text.
std::optional<std::string> Entitlement(task* program, const char* key) {
  Owned<OSObject> value(IOUserClient::copyClientEntitlement(program, key));
  auto* text = OSDynamicCast<OSString>(value.get());
  if (!text) return {};
  return std::string(text->getCStringNoCopy(), text->getLength());
}

IOReturn Judge(task* program, std::initializer_list<const char*> identifiers) {
  const auto application = Entitlement(program, "com.apple.application-identifier");
  const auto team = Entitlement(program, "com.apple.developer.team-identifier");
  if (!application || !team) return kIOReturnNotFound;
  if (team != product::kSigningTeam) return kIOReturnNotPermitted;
  for (const char* identifier : identifiers) {
    if (application == *team + "." + identifier) return kIOReturnSuccess;
  }
  return kIOReturnNotPermitted;
}

}  // namespace

IOReturn Admit(IOService* driver, std::initializer_list<const char*> identifiers,
               const char* clientClass, task* program, void* token, std::uint32_t type,
               IOUserClient** client) {
  if (IOReturn code = Judge(program, identifiers)) return code;

  Owned<OSObject> object(allocClassWithName(clientClass));
  auto* made = OSDynamicCast<IOUserClient>(object.get());
  if (!made || !made->initWithTask(program, token, type) || !made->attach(driver)) {
    return kIOReturnUnsupported;
  }
  if (!made->start(driver)) {
    made->detach(driver);
    return kIOReturnUnsupported;
  }
  object.release();
  *client = made;
  return kIOReturnSuccess;
}
