// The way to the update server.

#pragma once

#include <mutex>
#include <optional>
#include <string>

#include "Dev/BL/SRVCOMM/server_exchange.h"
#include "Dev/Foun/loaded_library.h"

// One exchange at a time; others wait for its end, as long as they may. Without the library of
// exchanges each one fails at once.
class Exchange {
 public:
  explicit Exchange(Loaded<ICOM> server);

  void SetCPL(const ICPLManager* platform);

  struct Outcome {
    bool done = false;
    std::optional<std::string> answer;
    eNETWORK_State networkState = eNET_ERR_CONNECTION;  // why it failed
    int httpStatus = 200;                               // of the last answer that came
    std::string encodedRequest, encodedResponse;
  };
  Outcome Ask(const std::string& request, const Waiting& waiting);

  const std::string& address() const { return address_; }

 private:
  std::mutex mutex_;
  Loaded<ICOM> server_;
  std::string address_;
};
