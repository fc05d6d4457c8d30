// The requests that the desktop application can make: what each method sends to the service.

#pragma once

#include <json/json.h>
#include <napi.h>

// One that the method takes from JavaScript.
struct Argument {
  const char* member;  // of the request: "param", or "params.msg" for one inside another
  // Throws what JavaScript then sees when the value is of another type.
  Json::Value (*read)(const Napi::Value& value);
};

struct Request {
  const char* method;  // in JavaScript
  const char* command;
  const char* resource;        // of the callback, which follows the arguments
  Argument arguments[2] = {};  // in their order; those without a member don't exist
  // In the log: its function, and what the line says was called. Null: the method with a capital
  // letter, and that function.
  const char* function = nullptr;
  const char* called = nullptr;
};

extern const Request kRequests[57];
