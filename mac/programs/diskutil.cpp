/*
 * Picks the function for a diskutil verb and hands it the words that follow. Run works on a copy
 * of its arguments, from which TakeVerb removes the verb before kCommands is searched. What fails
 * does so by throwing, so Run itself returns only 0.
 */
#include "mac/programs/diskutil.h"

#include <algorithm>

#include "mac/programs/program.h"

namespace mac::programs {
namespace diskutil {

std::string LowerCase(std::string text) {
  std::transform(text.begin(), text.end(), text.begin(), [](unsigned char letter) {
    // Bytes from 0x80 on stay as they are, which keeps UTF-8 text whole.
    return letter < 0x80 ? std::tolower(letter) : letter;
  });
  return text;
}

namespace {

constexpr struct {
  const char* verb;
  void (*run)(const Arguments&);
} kCommands[] = {{"list", List},
                 {"info", Info},
                 {"partitiondisk", PartitionDisk},
                 {"erasevolume", EraseVolume},
                 {"rename", Rename},
                 {"mount", Mount},
                 {"unmount", Unmount},
                 {"apfs list", ListContainer},
                 {"apfs listvolumegroups", ListVolumeGroups},
                 {"apfs deletecontainer", DeleteContainer},
                 {"apfs convert", ConvertToContainer},
                 {"apfs resizecontainer", ResizeContainer}};

// Takes the verb, of one word or two, from the front of the arguments.
std::string TakeVerb(Arguments& arguments) {
  auto take = [&] {
    Expect(!arguments.empty());
    std::string word = LowerCase(arguments.front());
    arguments.erase(arguments.begin());
    return word;
  };
  const std::string verb = take();
  // "ap" is short for "apfs": from "AP List -plist" this returns "apfs list" and leaves "-plist".
  // Without a second word, take() throws.
  return verb == "apfs" || verb == "ap" ? "apfs " + take() : verb;
}

int Run(const Arguments& given) {
  Arguments arguments = given;
  const std::string verb = TakeVerb(arguments);
  // The verb is a std::string, so == compares the text and not the pointers.
  auto command = std::find_if(std::begin(kCommands), std::end(kCommands),
                              [&](const auto& known) { return known.verb == verb; });
  Expect(command != std::end(kCommands));
  command->run(arguments);
  return 0;
}

const Programs kPrograms = {{"/usr/sbin/diskutil", Run}};

}  // namespace
}  // namespace diskutil
}  // namespace mac::programs
