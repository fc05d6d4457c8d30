// Words of the control command that act on modelled drives.

#include "mac/control/words.h"

#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "mac/drives/configure.h"
#include "mac/drives/firmware.h"
#include "mac/drives/medium.h"
#include "mac/drives/options.h"
#include "mac/drives/trace.h"

namespace mac::drives {
namespace {

using control::Arguments;

Drive Named(const std::string& name) {
  Drive drive(name);
  if (!drive["kind"].exists()) throw std::runtime_error("no such drive: " + drive.Name());
  return drive;
}

// Length of the last firmware image.
std::uint64_t ReceivedBytes(const Drive& drive) {
  std::error_code none;
  const auto length = std::filesystem::file_size(DriveFile(drive, "firmware"), none);
  return none ? 0 : length;
}

Value Show(const Drive& drive) {
  Value options = Value::dictionary();
  for (const std::string& key : CommonOptions()) {
    if (!IsStateOption(key)) options.set(key, drive.Option(key));
  }
  for (const auto& [key, text] : drive.Given()) options.set(key, text);
  Value report = Value::dictionary({{"drive", drive.Name()},
                                    {"kind", drive["kind"]},
                                    {"attached", drive.Here()},
                                    {"options", options},
                                    {"received", ReceivedBytes(drive)}});
  drive.Kin().Describe(drive, report);
  return report;
}

Value SetAndShow(const Arguments& arguments) {
  Drive drive = Named(arguments.Expect("drive DRIVE [KEY=VALUE...]", 1)[0]);
  for (const auto& [key, text] : arguments.options) {
    if (!CommonDefault(key) && key.compare(0, 6, "smart.") != 0) {
      throw std::runtime_error("drives have no option " + key);
    }
  }
  if (!arguments.options.empty()) drive.Change([&] { Configure(drive, arguments.options); });
  return Show(drive);
}

Value Power(const Arguments& arguments) {
  const auto& words = arguments.Expect("power DRIVE STATE", 2);
  Drive drive = Named(words[0]);
  const std::int64_t state = machine::Number(words[1]);
  drive.Change([&] { drive.Set("link.power", state); });
  return state;
}

// Six hexadecimal digits are the version of a bridge, any other text is a drive's revision.
Bytes Revision(const std::string& text) {
  Bytes revision(8, ' ');
  if (text.size() == 6 && text.find_first_not_of("0123456789ABCDEFabcdef") == text.npos) {
    PutBig(revision.data(), 3, std::stoul(text, nullptr, 16));
  } else {
    PutText(revision.data(), revision.size(), text);
  }
  return revision;
}

Value WriteFirmware(const Arguments& arguments) {
  const auto& words = arguments.Expect("firmware FILE REVISION BYTES", 3);
  const std::string& path = words[0];
  const Bytes image = MakeFirmware(Revision(words[1]), machine::Number(words[2]));
  std::ofstream file(path, std::ios::binary);
  file.write(reinterpret_cast<const char*>(image.data()), image.size());
  if (!file.flush()) throw std::runtime_error("cannot write " + path);
  return path;
}

Value ShowTrace(const Arguments& arguments) {
  return Trace(Named(arguments.Expect("trace DRIVE", 1)[0]).Name());
}

const control::Words kWords = {
    {"drive", SetAndShow}, {"power", Power}, {"firmware", WriteFirmware}, {"trace", ShowTrace}};

}  // namespace
}  // namespace mac::drives
