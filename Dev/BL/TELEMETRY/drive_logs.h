// The logs that drives keep for their maker, as records for the server: JSON texts of one line.

#pragma once

#include <optional>
#include <string>
#include <vector>

#include "Dev/BL/DRIVEINFO/manager.h"
#include "Dev/BL/TELEMETRY/drive_objects.h"

class FITTelemetryInfo {
 public:
  // Of one drive's log, or of a piece of it. A text that isn't known stays empty.
  struct FITTelemetryData {
    std::string MakeJson() const;

    std::string serialNumber, firmwareRevision, readBuffer, modelName;
    std::string logVersion;
    std::string applicationVersion;
    std::string data;  // Base64
    std::string currentIndex, totalIndex, dumpId;
  };

  // All are lent.
  FITTelemetryInfo(const IDIM& drives, const Storage& storage, std::string applicationVersion)
      : drives_(drives), storage_(storage), applicationVersion_(std::move(applicationVersion)) {}

  // Of all drives whose model keeps such logs.
  std::vector<std::string> GetAllTelemetryData() const;

  // The log that this drive writes for the host. Always empty so far: what the drive gives would
  // have to be compressed, and nobody has laid down how.
  std::vector<std::string> GetOneDeviceDumpData(unsigned drive) const;

  // The records of a log in pieces that the server takes. None for an empty log.
  static std::vector<std::string> Base64EncodeAndSplitData(FITTelemetryData record,
                                                           const std::vector<uint8_t>& log);

 private:
  // A record without a log; none for a drive that isn't there.
  std::optional<FITTelemetryData> Identity(unsigned drive) const;

  const IDIM& drives_;
  const Storage storage_;
  const std::string applicationVersion_;
};
