// Packages as the maker's servers offer them: modules, the application's installer, and what brings
// new firmware to drives. A catalogue is a server's folder:
//
//   files/NAME.zip   the packages, for everybody
//   keys/NAME.zip    the key of each encrypted one, as Base64 text, for its owner only
//   catalogue.json   "UPDATES" has an entry for each; of two for the same function and model the
//                    newer one stays
//
//   MakePackage("catalogue", "FWUP", {{"model", "Orvenda SSD 901"}});
//
// | Function    | Makes                                      | Options                        |
// |-------------|--------------------------------------------|--------------------------------|
// | a feature's | its signed plug-in                         | version, libraries             |
// | INSTALLER   | the signed installer of the application    | version                        |
// | FWUP        | firmware for an internal or portable drive | model, version, size, variants,|
// |             |                                            | flasher                        |
// | BB          | firmware for a portable drive's bridge     | model, version, size           |
// | SAREA       | a portable drive's secure area             | model, version, size           |
//
// version    what the package brings. Of firmware, the model's newest revision unless another is
//            given; of a bridge six hexadecimal digits, of a secure area eight.
// libraries  load names, with a comma between them, in place of the feature's plug-in
// size       of an image, in bytes
// variants   two digits for each variant of the drive that gets an image of its own, with a comma
//            between them. The images differ in size.
// flasher    load name of the library that comes with firmware for an internal drive, and decides
//            whether there are variants. Without it the product's own.
// bad        makes a package that must be refused:
//              digest    the catalogue names another digest
//              archive   it is no archive
//              path      a file in it leads out of the folder where it is unpacked
//              link      it holds a link
//              unsigned, foreign, changed   signature missing, another maker's, or broken
//              version   libraries are of an older version than the catalogue says
//              key       it is encrypted with another key
//              list      the list of images is missing
//              image     an image is missing
//              damaged   the drive refuses the image

#pragma once

#include <json/json.h>

#include <map>
#include <string>

#include "Dev/Foun/filesystem.h"
#include "outside/talpack/archive.h"

using PackageOptions = std::map<std::string, std::string>;

// The entry in "UPDATES": "FUNCNAME", "ORINAME", "LATESTVER", "URL", "HASH", and "MODEL" where
// there is one. Throws std::runtime_error when such a package can't be made. Runs zip.
Json::Value MakePackage(const ghc::filesystem::path& catalogue, const std::string& function,
                        const PackageOptions& options);

// The same with what a test has put into an archive.
Json::Value MakePackage(const ghc::filesystem::path& catalogue, const std::string& function,
                        const std::string& version, const Archive& archive);
