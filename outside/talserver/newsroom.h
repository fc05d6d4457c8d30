// Pages of the newsroom: of its news, and of its notices.
#pragma once

#include <json/json.h>

// What `whole` has, with the page of its "ITEMS" that the request wants. Pages count from 0; one
// without room has no items. The contents type "MAIN", or none, means items of all types.
Json::Value NewsPage(Json::Value whole, const Json::Value& request);
