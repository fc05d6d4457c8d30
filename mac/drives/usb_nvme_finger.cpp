#include "mac/drives/usb_nvme_finger.h"

#include <algorithm>
#include <sstream>

namespace mac::drives {

namespace {

constexpr char kState[] = "link.finger";  // status values to come
constexpr char kFingers[] = "fingers";    // by slot
constexpr int kEnrolled = 4, kIdle = 0x40;

Value StatusList(FingerCommand command) {
  switch (command) {
    case FingerCommand::Enrol:
      return Value::array({6, 7, 8, 9, kEnrolled});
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

// A command that never gets to its last status changes nothing.
void KeepFinger(Drive& drive, FingerCommand command, std::uint64_t slot, const Value& list) {
  const auto ends = [&](int status) {
    return std::any_of(list.items().begin(), list.items().end(),
                       [&](const Value& one) { return one.asInt() == status; });
  };
  const std::string key = kFingers + ("." + std::to_string(slot));
  if (command == FingerCommand::Enrol && ends(kEnrolled)) drive.Set(key, true);
  if (command == FingerCommand::Remove && ends(kIdle)) drive.Set(key, Value());
}

}  // namespace

void RunFinger(Drive& drive, FingerCommand command, std::uint64_t slot) {
  const auto fault = Fault(drive, "drive.finger");
  const Value list =
      fault && fault->count("values") ? Listed(fault->at("values")) : StatusList(command);
  drive.Change([&] {
    drive.Set(kState, list);
    KeepFinger(drive, command, slot, list);
  });
}

Value FingersOf(const Drive& drive) {
  Value slots = Value::array();
  for (int slot = 0; slot < 4; ++slot) {
    if (drive[kFingers + ("." + std::to_string(slot))].exists()) slots.add(slot);
  }
  return slots;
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
