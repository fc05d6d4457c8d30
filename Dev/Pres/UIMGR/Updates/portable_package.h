// Packages for portable drives: where they are downloaded, the key that comes with them, and the
// library that opens them.

#pragma once

#include "Dev/BL/PORTUPDATE/manager.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/Pres/UIMGR/Updates/update_run.h"

// Where the version manager downloads them. An update and a PSID revert both empty it: only one at
// a time may be there, and whoever comes second touches nothing.
ghc::filesystem::path WorkingFolder();

// Bridges and secure areas have "digest_key" in `hash`: afterwards it is the digest alone, and the
// key is in `packageKey`. False: there is none.
bool TakeKeyFromHash(UpdateAnswer& update);

// What is asked of the server for a secure area. `offer` is "from_to".
UpdateRun::Wanted SecureArea(const AdditionalFeatureForOneDrive& drive, const std::string& offer);

// Ready to work; empty on failure. What its operations throw is gone with it, so catch it earlier.
Loaded<IPORTUPDATE> LoadRiraUpdateManager(UIMgrState& state);
