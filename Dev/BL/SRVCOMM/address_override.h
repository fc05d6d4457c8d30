// The maker's servers for trials, which a file of the user's may put in the place of the usual
// ones.

#pragma once

#include <string>

// Whether exactly this text may replace a server's address: the installation setting `allowed`
// ("PolicyOverrides", "ReportOverrides") lists its digest.
bool MayReplaceAddress(const std::string& text, const std::string& allowed);
