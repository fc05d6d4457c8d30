#include "Dev/BL/VERMGR/exchange.h"

#include <openssl/crypto.h>

#include <cstring>
#include <memory>

#include "mac/clock.h"

Exchange::Exchange(Loaded<ICOM> server) : server_(std::move(server)) {
  if (server_) address_ = server_->GetServerAddressFromFile();
}

void Exchange::SetCPL(const ICPLManager* platform) {
  std::lock_guard lock(mutex_);
  if (server_) server_->SetCPL(platform);
}

Exchange::Outcome Exchange::Ask(const std::string& request, const Waiting& waiting) {
  Outcome outcome;
  // Asked again and again, since the thread sanitizer doesn't know locks that wait for a time.
  std::unique_lock lock(mutex_, std::defer_lock);
  while (!lock.try_lock()) {
    if (waiting.Left().count() == 0) return outcome;
    mac::Sleep(std::chrono::milliseconds(10));
  }
  if (!server_) return outcome;
  char* reply = nullptr;
  outcome.done = server_->RequestAndResponse(request.c_str(), &reply, waiting);
  if (reply != nullptr) {
    const std::unique_ptr<char[]> owned(reply);
    outcome.answer = reply;
    OPENSSL_cleanse(reply, outcome.answer->size());  // it may hold the key of a package
  }
  outcome.networkState = server_->GetNetworkErrState();
  outcome.httpStatus = server_->GetHttpStatusCode();
  outcome.encodedRequest = server_->GetEncodedRequestMsg();
  outcome.encodedResponse = server_->GetEncodedResponseMsg();
  return outcome;
}
