#include "Dev/ZOR/ZORCommands/nvme_smart_log.h"

#include "Dev/Foun/byte_view.h"

namespace {

struct Attribute {
  uint32_t first;
  uint32_t last;
  const char* name;
};

constexpr Attribute kSmartHealth[] = {
    {0, 0, "Critical Warning"},
    {1, 2, "Temperature (K)"},
    {3, 3, "Available Spare"},
    {4, 4, "Available Spare Threshold"},
    {5, 5, "Percentage Used"},
    {32, 47, "Data Units Read"},
    {48, 63, "Data Units Written"},
    {64, 79, "Host Read Commands"},
    {80, 95, "Host Write Commands"},
    {96, 111, "Controller Busy Time"},
    {112, 127, "Power Cycles"},
    {128, 143, "Power On Hours"},
    {144, 159, "Unsafe Shutdowns"},
    {160, 175, "Media Errors"},
    {176, 191, "Number of Error Information Log Entries"},
};

constexpr Attribute kSinceNVMe12[] = {
    {192, 195, "Warning Composite Temperature Time"},
    {196, 199, "Critical Composite Temperature Time"},
    {200, 201, "Temperature Sensor 1"},
    {202, 203, "Temperature Sensor 2"},
    {204, 205, "Temperature Sensor 3"},
    {206, 207, "Temperature Sensor 4"},
    {208, 209, "Temperature Sensor 5"},
    {210, 211, "Temperature Sensor 6"},
    {212, 213, "Temperature Sensor 7"},
    {214, 215, "Temperature Sensor 8"},
};

constexpr Attribute kMakersExtension[] = {
    {4, 7, "Average EC"},
    {8, 11, "Max Temp (C)"},
    {12, 15, "Cur Temp (C)"},
};

}  // namespace

using List = NVMeSmartHealthInfo::List;

List NVMeSmartHealthInfo::ParseAndCreateSmart(const std::vector<uint8_t>& log, bool extended) {
  List list = _CreateNewSmartInit(extended);
  _FillSmart(list, log);
  return list;
}

List NVMeSmartHealthInfo::ParseAndCreateExtSmart(const std::vector<uint8_t>& data) {
  List list = _CreateNewExtSmartInit();
  _FillSmart(list, data);
  return list;
}

List NVMeSmartHealthInfo::_CreateNewSmartInit(bool extended) {
  List list;
  for (const auto& [first, last, name] : kSmartHealth) _AddSmartInfo(list, last, first, name);
  if (extended) {
    for (const auto& [first, last, name] : kSinceNVMe12) _AddSmartInfo(list, last, first, name);
  }
  return list;
}

List NVMeSmartHealthInfo::_CreateNewExtSmartInit() {
  List list;
  for (const auto& [first, last, name] : kMakersExtension) _AddSmartInfo(list, last, first, name);
  return list;
}

void NVMeSmartHealthInfo::_AddSmartInfo(List& list, uint32_t last, uint32_t first,
                                        const char* name) {
  list.emplace_back(last, first, name);
}

void NVMeSmartHealthInfo::_FillSmart(List& list, const std::vector<uint8_t>& data) {
  for (NVMeSmartHealthInfo& info : list) {
    const ByteView bytes = ByteView(data).Part(info.first, info.last - info.first + 1);
    info.raw.assign(bytes.begin(), bytes.end());
  }
}
