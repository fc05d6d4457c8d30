// Sends reports to the maker's report server, each over a connection of its own.

#pragma once

#include <string>

class ICPLManager;

// One thread at a time. Freed with delete.
class REPO {
 public:
  enum FIT_REPORT_TYPE : int {
    kFeedback = 0,
    kBug = 1,  // this one, 3 and 6 are never sent
    kCrash = 2,
    kHardware = 3,
    kSmart = 4,
    kUninstall = 5,
    kPath = 6,
    kTelemetry = 7,
  };

  virtual ~REPO() = default;

  // True when the server has answered, whatever its status; to a crash report it must have
  // answered yes. Takes two minutes at most. Nothing is thrown.
  virtual bool SendReport(const std::string& body, FIT_REPORT_TYPE type) = 0;

  // Lent by the caller. It fetches revocation lists: without it only kept ones can be used.
  virtual void SetHOSTOPS(const ICPLManager* platform) = 0;
};

// Never null.
extern "C" REPO* CreateNew_REPO();
