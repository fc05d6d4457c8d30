// When each drive was last diagnosed, in the file DIS/DIS_History.txt of the product's data folder.
// The home dashboard shows it:
//
//   {"DIS_HISTORY":[{"MN":"Orvenda SSD 101","SN":"S1","Timestamp":1798761600}]}

#pragma once

#include "Dev/BL/DRIVEINFO/records.h"

// Enters the present time for this drive, in place of a damaged file in a new one. False, and
// logged: the file stays as it was.
bool UpdateLastRunHistory(const IDIComm& drive);
