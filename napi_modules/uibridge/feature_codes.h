// The features whose results the desktop application wants, and how the bridge calls them.

#pragma once

#include <map>
#include <string>

// From identifiers, as messages carry them, to codes. In the order in which they are subscribed to.
const std::map<std::string, std::string>& FeatureCodes();
