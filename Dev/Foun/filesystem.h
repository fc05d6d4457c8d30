// The file-system library, under the name that the interfaces use for it.

#pragma once

#include <filesystem>

namespace ghc {
namespace filesystem = std::filesystem;
}  // namespace ghc
