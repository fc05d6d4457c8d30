// What the server offers, beside what is installed.

#pragma once

#include <string>

#include "Dev/BL/VERMGR/answers.h"
#include "Dev/BL/VERMGR/function_manager.h"
#include "Dev/BL/VERMGR/version_manager.h"

// Appends the functions that every drive may have to `out.feats`.
void AddBasicOffers(const R2& answer, const FunctionManager& installed, IVM::AddFeatsForSSD& out);

// The server's entry of a drive; null when it has none. It is known by its serial number. Where
// several share the number, or have none, the model decides; without a `model` the first is taken.
const R2::SSDInfo* FindDrive(const R2& answer, const std::string& serialNumber, const char* model);

// Fills `out` from the entry.
void AddDriveOffers(const R2::SSDInfo& drive, const FunctionManager& installed,
                    IVM::AddFeatsForSSD& out);
