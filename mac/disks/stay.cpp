#include "mac/disks/stay.h"

#include "mac/disks/picture.h"
#include "mac/machine/agenda.h"

namespace mac::disks {

void LaterFor(const std::string& drive, machine::Milliseconds after, const std::string& work,
              Value data) {
  const PicturePtr now = Now();
  data.set("drive", drive);
  data.set("arrivals", now->state.Drive(drive)->arrivals);
  machine::Later(after, work, data);
}

WorkFor::WorkFor(const std::string& name,
                 std::function<void(const std::string&, const Value&)> carryOut) {
  machine::Work(name, [carryOut = std::move(carryOut)](const Value& data) {
    const std::string drive = data["drive"].asString();
    const PicturePtr now = Now();
    const DriveRow* row = now->state.Drive(drive);
    if (row && row->arrivals == data["arrivals"].asInt()) carryOut(drive, data);
  });
}

}  // namespace mac::disks
