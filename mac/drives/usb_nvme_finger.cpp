#include "mac/drives/usb_nvme_finger.h"

#include <algorithm>
#include <sstream>

namespace mac::drives {

namespace {

constexpr char kState[] = "power.finger";         // status values to come
constexpr char kEnrolling[] = "power.enrolling";  // the slot that waits for a finger
constexpr int kEnrolled = 4, kIdle = 0x40, kCancelled = 0x42;

std::string FingerIn(std::uint64_t slot) { return "fingers." + std::to_string(slot); }

Value StatusList(FingerCommand command) {
  switch (command) {
    case FingerCommand::Enrol:
      return Value::array({6, 7, 8, 9, kEnrolled});
    case FingerCommand::Remove:
      return Value::array({0x41, 0x41, kIdle});
    case FingerCommand::Cancel:
      break;
  }
  return Value::array({0x41, kCancelled});
}

Value Listed(const std::string& numbers) {
  Value list = Value::array();
  std::istringstream text(numbers);
  for (std::string number; std::getline(text, number, ',');) list.add(machine::Number(number));
  return list;
}

// A command that never gets to its last status changes nothing.
void KeepFingers(Drive& drive, FingerCommand command, std::uint64_t slot, const Value& list) {
  const auto ends = [&](int status) {
    return std::any_of(list.items().begin(), list.items().end(),
                       [&](const Value& one) { return one.asInt() == status; });
  };
  if (command == FingerCommand::Enrol) {
    drive.Set(kEnrolling, ends(kEnrolled) ? Value(slot) : Value());
  }
  if (command == FingerCommand::Remove && ends(kIdle)) drive.Set(FingerIn(slot), Value());
  if (drive[kEnrolling].exists()) drive.Set(FingerIn(drive[kEnrolling].asUInt()), true);
  if (command == FingerCommand::Cancel && ends(kCancelled)) drive.Set(kEnrolling, Value());
}

}  // namespace

void RunFinger(Drive& drive, FingerCommand command, std::uint64_t slot) {
  const auto fault = Fault(drive, "drive.finger");
  const Value list =
      fault && fault->count("values") ? Listed(fault->at("values")) : StatusList(command);
  drive.Change([&] {
    drive.Set(kState, list);
    KeepFingers(drive, command, slot, list);
  });
}

Value FingersOf(const Drive& drive) {
  Value slots = Value::array();
  for (unsigned slot = 0; slot < 4; ++slot) {
    if (drive[FingerIn(slot)].exists()) slots.add(slot);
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
    if (status == kEnrolled) drive.Set(kEnrolling, Value());
    if (list.size() > 1) drive.Set(kState, Value::array({list.begin() + 1, list.end()}));
  });
  return status;
}

}  // namespace mac::drives
