/*
 * Brings a drive's stored state in line with its arrivals and departures. Arriving applies the
 * given options and settles which area the host sees; leaving folds running values back into
 * options and clears what must not outlive the link or the power. Each does its state changes
 * within one change of the drive.
 */
#include "mac/drives/configure.h"

#include "mac/disks/state.h"
#include "mac/drives/options.h"
#include "mac/drives/secure_area.h"
#include "mac/drives/trace.h"
#include "mac/machine/pulse.h"

namespace mac::drives {
namespace {

std::string AreaToShow(const Drive& drive) {
  // Only a drive that arrives secure can show something other than the user area; an empty name
  // means that it shows no area.
  if (!drive.Kin().ArrivesSecure(drive)) return disks::kUserArea;
  return SecureArea::Shown(drive) ? disks::kSecureArea : "";
}

bool BeginsWith(const std::string& text, const std::string& beginning) {
  return text.compare(0, beginning.size(), beginning) == 0;
}

}  // namespace

void Configure(Drive& drive, const Options& given, bool fresh) {
  for (const auto& [key, text] : given) drive.SetOption(key, text);
  if (given.count("hours")) drive.Set("power.on", machine::Ticks());
  if (given.count("written")) RestartUse(drive.Name());
  drive.Kin().Configure(drive, given, fresh);
  // Forgotten last, because the kind's own Configure may still need to read them as options.
  for (const auto& [key, text] : given) {
    if (IsStateOption(key)) drive.ForgetOption(key);
  }
}

disks::DriveFace Arrived(const std::string& name, const std::string& kind, const Options& options) {
  Drive drive(name);
  disks::DriveFace face;
  drive.Change([&] {
    // Must be read before "kind" is set, which would make every drive look known.
    const bool fresh = !drive["kind"].exists();
    drive.Set("kind", kind);
    Configure(drive, options, fresh);
    // A relink without power loss keeps "power.on", so the count of hours runs on from the earlier
    // start.
    if (!drive["power.on"].exists()) drive.Set("power.on", machine::Ticks());
    face.area = AreaToShow(drive);
    drive.Set("link.area", face.area);
  });
  face.sectors =
      face.area == disks::kUserArea ? drive.Number("sectors") : SecureArea::ShownSectors(drive);
  face.vendor = drive.Option("vendor");
  face.product = drive.Option("product");
  face.serial = drive.Option("serial");
  return face;
}

void Left(const std::string& name, bool powerLost) {
  Drive drive(name);
  drive.Change([&] {
    if (!drive.Here()) return;
    drive.Kin().Left(drive, powerLost);
    // Has to come before the loop, which clears the "power." entries, "power.on" among them.
    if (powerLost) {
      drive.SetOption("hours", std::to_string(HoursOn(drive)));
      drive.SetOption("cycles", std::to_string(drive.Number("cycles") + 1));
    }
    // Taken before the loop, which changes entries of the same state.
    const Value state = drive.State();
    for (const auto& [key, value] : state.members()) {
      // "next.bridge" becomes the option "bridge": what was prepared while connected takes effect
      // from the next arrival.
      const bool next = BeginsWith(key, "next.");
      if (next) drive.SetOption(key.substr(5), value.asString());
      // "link." entries end with each departure, "power." entries only when power is lost too; the
      // rest stays.
      if (next || BeginsWith(key, "link.") || (powerLost && BeginsWith(key, "power."))) {
        drive.Set(key, Value());
      }
    }
  });
}

}  // namespace mac::drives
