// What the policy server answers. It follows from the catalogue of models, from the plug-ins that
// lie beside this program, and from a folder with what differs:
//
//   files/NAME       packages and other files, for everybody
//   keys/NAME        the key of an encrypted package
//   catalogue.json   an object:
//
// | Member     | Holds                                                                            |
// |------------|----------------------------------------------------------------------------------|
// | UPDATES    | what can be fetched (outside/talpack/packages.h). Whatever is newer gets offered |
// | DRIVES     | by a model's name, members for the entries of its drives                         |
// | COMMON     | functions for all drives, in place of those of the same name                     |
// | NEWSROOM   | all news, as one page: "VER", "SHORTCUTS" and "ITEMS"                            |
// | NEWSNOTICE | all notices: "VER" and "ITEMS"                                                   |
//
// and "COMPNOTICE", "LANGOBJ", "NOTICELIST", "FUNCLINKS", "BANNERVER" and "BANNERS" as they stand
// in the answers.
#pragma once

#include <json/json.h>

#include "Dev/Foun/filesystem.h"

// The answer to a request, which is known by its "MSG". Null for one that it doesn't know.
Json::Value AnswerTo(const Json::Value& request, const ghc::filesystem::path& catalogue);
