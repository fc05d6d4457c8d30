/*
 * Reads registry ids out of a device path and uses them to tell whether the drive that the path
 * was made for is still attached. `OpenDrive` only looks things up; it leaves nothing open.
 */
#include "Dev/ZOR/ZORCommon/drive_address.h"

#include <cerrno>
#include <charconv>

#include "Dev/Foun/device_path.h"
#include "Dev/Foun/logger.h"
#include "Dev/ZOR/ZORCommon/results.h"
#include "mac/registry.h"

std::optional<uint64_t> RegistryId(const char* path, const std::string& key) {
  const auto text = DevPathValue(path, key);
  if (!text) return std::nullopt;
  uint64_t id = 0;
  const char* end = text->data() + text->size();
  const auto [stop, error] = std::from_chars(text->data(), end, id);
  // Parsing stops at the first character that is no digit, so "12ab" leaves `stop` short of `end`
  // and is refused.
  if (error != std::errc() || stop != end) return std::nullopt;
  return id;
}

int OpenDrive(const std::string& path, uint64_t& entryId) try {
  const auto isThere = [](const mac::Value& matching) {
    return static_cast<bool>(mac::IOServiceGetMatchingService(matching));
  };
  const auto isLost = [&](uint64_t id) {
    // 0, which here also stands for a missing or unreadable item, is not looked up and doesn't
    // count as lost.
    return id != 0 && !isThere(mac::IORegistryEntryIDMatching(id));
  };
  const auto unit = DevPathValue(path, "disk_num:");
  if (!unit || !isThere(mac::IOBSDNameMatching("disk" + *unit)) ||
      isLost(RegistryId(path.c_str(), "entry_id:").value_or(0)) ||
      isLost(RegistryId(path.c_str(), "smart_if_id:").value_or(0))) {
    TP_LOG_AS("Open", L"SILUX", Failure, L"Failed to open the device");
    return SILC_OPEN_FAILED;
  }
  // A missing item passed the checks above as 0; here `value` throws for it, and the handler below
  // answers SILC_FAILED.
  entryId = RegistryId(path.c_str(), "entry_id:").value();
  return SILC_OK;
} catch (const std::exception& e) {
  TP_LOG_AS("Open", L"SILUX", Failure, L"Unexpected std exception, what: " << e.what());
  return SILC_FAILED;
} catch (...) {
  TP_LOG_AS("Open", L"SILUX", Failure, L"Unexpected error occurred, err: " << errno);
  return SILC_FAILED;
}
