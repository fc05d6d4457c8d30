// The one ICOM there is.

#pragma once

#include "Dev/BL/SRVCOMM/server_exchange.h"

class Communicator : public ICOM {
 public:
  Communicator();

  void Release() override { delete this; }
  bool RequestAndResponse(const char* request, char** reply, const Waiting& waiting) override;
  std::string GetServerAddressFromFile() override { return serverUrl_; }
  const std::string& GetEncodedRequestMsg() override { return encodedRequest_; }
  const std::string& GetEncodedResponseMsg() override { return encodedResponse_; }
  void SetCPL(const ICPLManager* platform) override { platform_ = platform; }
  eNETWORK_State GetNetworkErrState() override { return networkState_; }
  HttpStatus::Code GetHttpStatusCode() override { return httpStatus_; }

 private:
  std::string _GetServerAddressFromFile();
  bool Encode(const std::string& request);
  bool Exchange(const Waiting& waiting);
  bool _RequestAndResponseWithSSL(const std::string& host, const std::string& path, int port,
                                  const Waiting& waiting);
  bool Decode(char** reply);
  bool Failed(eNETWORK_State state);

  // The user's file names a server for trials, whose certificate is in no revocation list.
  bool overridden_ = false;
  std::string serverUrl_;  // its maker sets `overridden_`
  std::string encodedRequest_, encodedResponse_;
  HttpStatus::Code httpStatus_ = 200;
  const ICPLManager* platform_ = nullptr;
  eNETWORK_State networkState_ = eNET_NONE;
};
