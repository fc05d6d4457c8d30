// Packages that hold code: modules, the installer, flashers.

#pragma once

#include "outside/talpack/archive.h"
#include "outside/talpack/order.h"

// Puts a copy of the product's library into the archive, with its own file name, a signature, and
// this version; empty: its own one.
void AddLibrary(const Archive& archive, const std::string& loadName, const std::string& version,
                Order& order);

void FillModule(const Archive& archive, const std::string& version, Order& order);
void FillInstaller(const Archive& archive, const std::string& version, Order& order);
