// Which drives prove that they are genuine.

#pragma once

#include "outside/featmodules/claims.h"
#include "outside/featmodules/storage.h"
#include "outside/include/featmodules.h"

// Null when the library that asks them is missing.
Owned<IAuthResult> Authenticate(const FEATMODULES::__IAuthRequired& targets, const IDIM& drives,
                                const Storage& storage, Claims& claims);
