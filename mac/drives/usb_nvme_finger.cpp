#include "mac/drives/usb_nvme_finger.h"

#include <sstream>

namespace mac::drives {

namespace {

constexpr char kState[] = "link.finger";  // status values to come
constexpr int kIdle = 0x40;

Value StatusList(FingerCommand command) {
  switch (command) {
    case FingerCommand::Enrol:
      return Value::array({6, 7, 8, 9, 4});
    case FingerCommand::Remove:
      return Value::array({0x41, 0x41, kIdle});
    case FingerCommand::Cancel:
      break;
  }
  return Value::array({0x41, 0x42});
}

Value Listed(const std::string& numbers) {
  Value list = Value::array();
  std::istringstream text(numbers);
  for (std::string number; std::getline(text, number, ',');) list.add(machine::Number(number));
  return list;
}

}  // namespace

void RunFinger(Drive& drive, FingerCommand command) {
  const auto fault = Fault(drive, "drive.finger");
  const Value list =
      fault && fault->count("values") ? Listed(fault->at("values")) : StatusList(command);
  drive.Change([&] { drive.Set(kState, list); });
}

// The last value stays.
std::uint32_t NextFingerStatus(Drive& drive) {
  std::uint32_t status = kIdle;
  drive.Change([&] {
    const std::vector<Value> list = drive[kState].items();
    if (list.empty()) return;
    status = static_cast<std::uint32_t>(list[0].asUInt());
    if (list.size() > 1) drive.Set(kState, Value::array({list.begin() + 1, list.end()}));
  });
  return status;
}

}  // namespace mac::drives
