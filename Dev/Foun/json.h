// JSON texts as the system's peers expect them.

#pragma once

#include <json/json.h>

#include <optional>
#include <string>

// One line, members in the order of their names, with a line feed at its end.
std::string JsonText(const Json::Value& value);

// None when the text isn't JSON.
std::optional<Json::Value> ParseJson(const std::string& text);
