// Links that a server sends, and that a user opens with a click.

#pragma once

#include <string>

// The link itself when it leads into the web or to a page of the desktop application. Any other
// scheme could start a program: the link is then an empty text.
std::string OpenableLink(const std::string& link);
