// What the command-line client asks of the service, whatever a person wants to see.

#pragma once

#include <optional>
#include <string>

#include "outside/interfaces/conversation.h"

mac::Value Request(const std::string& command, const mac::Value& params = {});

// Asks for the answer of this name.
mac::Value Ask(Conversation&, const mac::Value& request, const std::string& answer);

// Returns when the service has found its drives.
void AwaitScan(Conversation&);

// The service knows its user interfaces: only these get the messages of features.
class Registration {
 public:
  explicit Registration(Conversation&);  // throws when the service refuses
  ~Registration();
  Registration(const Registration&) = delete;
  Registration& operator=(const Registration&) = delete;

  // `code` is one of ProductData/features.h, as for Order. Throws when there is none.
  void Subscribe(const std::string& code);

 private:
  Conversation& service_;
};

// Sends the feature a command, in JSON.
void Order(Conversation&, const std::string& code, const std::string& command);

// What a feature says by this message; none: it isn't a feature's.
std::optional<std::string> SaidByFeature(const mac::Value& message);
