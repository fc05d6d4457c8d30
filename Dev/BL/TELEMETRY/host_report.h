// The host in the SMART report.

#pragma once

#include <string>

class ISIM;

struct FITSysInfo {
  // A JSON text of one line. Without a manager all that it tells is empty.
  static std::string MakeSysInfo(const ISIM* host);
};
