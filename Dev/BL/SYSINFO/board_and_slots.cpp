// The readers of board, firmware and slots.

#include <regex>
#include <utility>

#include "Dev/BL/SYSINFO/platform_entry.h"
#include "Dev/BL/SYSINFO/system_reports.h"
#include "Dev/Foun/boundary.h"

namespace {

using Section = SysInfoParser::Section;

constexpr wchar_t kModule[] = L"SYSINFO";
constexpr char kNotKnown[] = "N/A";

// Both memory readers use this, so an empty slot looks the same whichever source told of it.
MEMORYSLOT_INFO EmptyMemorySlot() { return {"", "0MB", "", "", "", ""}; }

// ---- From the dumper ----

std::string First(const Section& section, const std::string& key) {
  // A missing key and a key without values both give an empty text.
  const auto values = section.find(key);
  return values == section.end() || values->second.empty() ? "" : values->second.front();
}

void DmiGetMotherboardInfo(MOTHERBOARD_INFO* board) {
  const auto sections = SysInfoParser::ExecuteCommand("baseboard", "Base Board Information");
  // Without a section the board keeps what the caller put there; of several, the first counts.
  if (sections.empty()) return;
  board->manufacturer = First(sections.front(), "Manufacturer");
  board->version = First(sections.front(), "Version");
}

void DmiGetBIOSInfo(DMI_INFO* firmware) {
  const auto sections = SysInfoParser::ExecuteCommand("bios", "BIOS Information");
  if (sections.empty()) return;
  firmware->biosVendor = First(sections.front(), "Vendor");
  firmware->biosVersion = First(sections.front(), "Version");
}

std::vector<SYSTEMSLOT_INFO> DmiGetSystemslotInfo() {
  std::vector<SYSTEMSLOT_INFO> slots;
  for (const Section& section : SysInfoParser::ExecuteCommand("slot", "System Slot Information"))
    slots.push_back({First(section, "Type"), First(section, "Current Usage"), {}});
  return slots;
}

// -1 when neither locator has one.
int SlotNumber(const Section& section) {
  // regex_match wants the whole text, hence the open ends. "DIMM Slot 3" gives 3; "DIMM A" with
  // "BANK 2" gives 2.
  static const std::regex kSlot(R"(.*Slot\s*(\d+).*)", std::regex::icase);
  static const std::regex kBank(R"(.*BANK\s*(\d+).*)", std::regex::icase);
  const std::string slot = First(section, "Locator"), bank = First(section, "Bank Locator");
  std::smatch match;
  // The bank is tried only when the slot's locator has no number, and `match` then holds the
  // bank's digits.
  if (std::regex_match(slot, match, kSlot) || std::regex_match(bank, match, kBank))
    return std::stoi(match[1]);
  return -1;
}

void DmiGetMemoryslotInfo(std::vector<MEMORYSLOT_INFO>* slots) {
  // Sorts the slots by number: sections with 3, 1 and 2 come out as 1, 2 and 3. A later section
  // with the same number replaces the earlier one.
  std::map<int, MEMORYSLOT_INFO> byNumber;
  for (const Section& section : SysInfoParser::ExecuteCommand("memory", "Memory Device")) {
    const std::string size = First(section, "Size");
    byNumber[SlotNumber(section)] = size == "No Module Installed"
                                        ? EmptyMemorySlot()
                                        : MEMORYSLOT_INFO{"In Use",
                                                          size,
                                                          First(section, "Form Factor"),
                                                          First(section, "Type"),
                                                          First(section, "Manufacturer"),
                                                          First(section, "Serial Number")};
  }
  // Filled at the end, so an exception while reading leaves the caller's list as it was.
  for (const auto& [number, slot] : byNumber) slots->push_back(slot);
}

// ---- From profiler and registry ----

std::vector<SysInfoParser::Block> Blocks(const char* type, const std::vector<std::string>& keys) {
  return SysInfoParser::ParseSysInfoValues(SysInfoParser::ExecuteCommand({type}), keys);
}

void SysGetMotherboardInfo(MOTHERBOARD_INFO* board) {
  board->manufacturer = PlatformText("manufacturer").value_or(kNotKnown);
  auto version = PlatformText("version");
  // The second key is asked only when the first has no value; N/A remains when both lack one.
  if (!version) version = PlatformText("model-number");
  board->version = version.value_or(kNotKnown);
}

void SysGetBIOSInfo(DMI_INFO* firmware) {
  // Set beforehand, as the loop may find no block; of several the last one counts.
  firmware->biosVersion = kNotKnown;
  firmware->biosVendor = PlatformText("manufacturer").value_or(kNotKnown);
  for (auto& block : Blocks("SPHardwareDataType", {"System Firmware Version"}))
    firmware->biosVersion = block["System Firmware Version"];
}

void SysGetSystemslotInfo(std::vector<SYSTEMSLOT_INFO>* slots) {
  // The usage is N/A here; the dumper's reader fills it from "Current Usage".
  for (auto& block : Blocks("SPPCIDataType", {"Type", "Subsystem Vendor ID"}))
    slots->push_back({block["Type"], kNotKnown, {}});
}

void SysGetMemoryslotInfo(std::vector<MEMORYSLOT_INFO>* slots) {
  for (auto& block :
       Blocks("SPMemoryDataType", {"Size", "Memory", "Type", "Manufacturer", "Serial Number"})) {
    // Computers without slots tell their memory in a line of its own.
    std::string size = block["Size"], memory = block["Memory"];
    if (size == "Empty" && memory.empty()) {
      slots->push_back(EmptyMemorySlot());
      continue;
    }
    // Size "8 GB" stays; without a size, memory "16 GB" takes its place, and with neither it is
    // N/A.
    if (size.empty()) size = memory.empty() ? kNotKnown : memory;
    slots->push_back(
        {"In Use", size, kNotKnown, block["Type"], block["Manufacturer"], block["Serial Number"]});
  }
}

}  // namespace

// Intel machines ask the dumper, others the profiler and registry; there is no second source when
// the chosen one finds nothing.
void SysInfoParser::GetMotherboardInfo(MOTHERBOARD_INFO* board) const {
  AtBoundary(kModule, __func__,
             [&] { IsIntel() ? DmiGetMotherboardInfo(board) : SysGetMotherboardInfo(board); });
}

void SysInfoParser::GetBIOSInfo(DMI_INFO* firmware) const {
  AtBoundary(kModule, __func__,
             [&] { IsIntel() ? DmiGetBIOSInfo(firmware) : SysGetBIOSInfo(firmware); });
}

void SysInfoParser::GetSystemslotInfo(std::vector<SYSTEMSLOT_INFO>* slots) const {
  AtBoundary(kModule, __func__, [&] {
    SysGetSystemslotInfo(slots);
    // Without slots from the profiler the dumper isn't asked. With 2 found and 5 dumped the list
    // ends with 5; with none dumped the 2 stay.
    if (!IsIntel() || slots->empty()) return;
    // The dumper knows more of them, but it may be missing.
    auto dumped = DmiGetSystemslotInfo();
    if (!dumped.empty()) *slots = std::move(dumped);
  });
}

// Both readers append and never clear, so slots that the caller already had stay in front.
void SysInfoParser::GetMemoryslotInfo(std::vector<MEMORYSLOT_INFO>* slots) const {
  AtBoundary(kModule, __func__,
             [&] { IsIntel() ? DmiGetMemoryslotInfo(slots) : SysGetMemoryslotInfo(slots); });
}
