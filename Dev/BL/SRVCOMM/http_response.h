// What a web server has sent until it closed the connection.

#pragma once

#include <optional>
#include <string>

#include "Dev/Foun/http_status.h"

// What follows the headers, its chunks put together. None when no blank line ends the headers.
std::optional<std::string> ExtractBodyFromResponse(const std::string& response);

// 408 for a response without a status line.
HttpStatus::Code ExtractHttpStatusCodeFromResponse(const std::string& response);
