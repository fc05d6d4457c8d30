// Who may open a driver: programs that the maker has signed, each known by its identifier.

#pragma once

#include <initializer_list>

#include "Driver/kernel.h"

// Makes a user client of the class `clientClass` for `program` and starts it on `driver`. Without
// entitlements kIOReturnNotFound; for another maker's or another program kIOReturnNotPermitted; a
// client that cannot be made or started gives kIOReturnUnsupported.
IOReturn Admit(IOService* driver, std::initializer_list<const char*> identifiers,
               const char* clientClass, task* program, void* token, std::uint32_t type,
               IOUserClient** client);
