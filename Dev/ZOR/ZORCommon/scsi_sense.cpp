#include "Dev/ZOR/ZORCommon/scsi_sense.h"

#include "Dev/Foun/byte_view.h"

ParsedSense SCSICommandBase::_ParseSense(const uint8_t* data, size_t length) {
  const ByteView sense(data, length);
  ParsedSense parsed;
  switch (sense[0] & 0x7F) {
    case ParsedSense::FIXED:
      parsed.responseCode = ParsedSense::FIXED;
      parsed.senseKey = sense[2] & 0x0F;
      parsed.asc = sense[12];
      parsed.ascq = sense[13];
      break;
    case ParsedSense::DESCRIPTOR: {
      parsed.responseCode = ParsedSense::DESCRIPTOR;
      parsed.senseKey = sense[1] & 0x0F;
      parsed.asc = sense[2];
      parsed.ascq = sense[3];
      const ByteView descriptors = sense.Part(8, sense[7]);
      parsed.descriptors.assign(descriptors.begin(), descriptors.end());
      break;
    }
  }
  return parsed;
}
