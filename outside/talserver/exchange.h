// Requests and their answers, whatever the road on which they travel.
#pragma once

#include "Dev/Foun/filesystem.h"
#include "outside/talserver/connection.h"

// Reads one request from the connection, notes it, and answers it, with the flaws that are switched
// on. `lists` is the folder of the revocation lists.
void Serve(Connection& client, const ghc::filesystem::path& catalogue,
           const ghc::filesystem::path& lists);
