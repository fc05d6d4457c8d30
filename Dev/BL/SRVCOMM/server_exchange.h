// Exchanges with the maker's policy server: a JSON text goes out, encrypted, and its answer comes
// back.
//
//   const auto server = LoadObject<CreateExchangeFunction>("netcomm", "CreateNew_COM");
//   server->SetCPL(platform);
//   char* reply = nullptr;
//   if (server->RequestAndResponse(request, &reply)) ...   // then delete[] reply

#pragma once

#include <string>

#include "Dev/BL/SRVCOMM/waiting.h"
#include "Dev/Foun/http_status.h"

class ICPLManager;

// Why the last failed exchange failed. A later success doesn't clear it.
enum eNETWORK_State : int {
  eNET_NONE = 0,
  eNET_ERR_HOST_LOOKUP = 1,  // no such name
  eNET_ERR_CONNECTION = 2,   // no connection, or no word on whether the certificate is revoked
  eNET_ERR_CERTIFICATE = 3,  // the server's certificate is refused or revoked
  eNET_ERR_HTTP = 4,         // it answered with a status other than 200, or with what can't be read
};

// Ends with Release, never with delete. One thread at a time. Nothing is thrown.
class ICOM {
 public:
  virtual ~ICOM() = default;
  virtual void Release() = 0;

  // One exchange, which ends within two minutes, or sooner when `waiting` says so. True: `reply` is
  // a new text with a NUL at its end, freed with delete[]; blanks may follow its JSON. False:
  // `reply` stays as it was.
  virtual bool RequestAndResponse(const char* request, char** reply,
                                  const Waiting& waiting = Waiting(std::chrono::minutes(2))) = 0;

  virtual std::string GetServerAddressFromFile() = 0;  // the address in use

  // What travelled in the last exchange; empty where nothing did. Valid until the next one.
  virtual const std::string& GetEncodedRequestMsg() = 0;
  virtual const std::string& GetEncodedResponseMsg() = 0;

  virtual void SetCPL(const ICPLManager* platform) = 0;  // before the first exchange

  virtual eNETWORK_State GetNetworkErrState() = 0;
  virtual HttpStatus::Code GetHttpStatusCode() = 0;  // of the last answer; 200 before any
};

// The export of libnetcomm. Never null.
extern "C" ICOM* CreateNew_COM();
using CreateExchangeFunction = ICOM* (*)();
