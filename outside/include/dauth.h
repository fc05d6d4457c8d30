// Whether a drive is the maker's own: libDAUTH. Only the feature module manager calls it.

#pragma once

class ISILDevIndex;
class ISILManager;

// 1: the drive has proved it; 2: it hasn't, or could not be asked.
extern "C" int AuthenticateDrive(const ISILManager* manager, const ISILDevIndex* drive);
using AuthenticateDriveFunction = int (*)(const ISILManager*, const ISILDevIndex*);
