// What follows from a feature's code.

#pragma once

#include <map>
#include <optional>
#include <string>

// The features that have a fixed number, by code.
extern const std::map<std::string, unsigned> FEAT_ID_MAP;

std::optional<unsigned> FeatureNumber(const std::string& code);

// File names as the feature module manager takes them: "DIAGFEAT.dylib", "DISP.dylib".
std::string PluginFile(const std::string& code);
std::string PresentationFile(const std::string& code);
