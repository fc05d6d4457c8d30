// SMART plug-ins of the system's drivers for internal drives. The service is the entry with the
// "... SMART Capable" key.

#pragma once

#include <cstdint>
#include <string>

#include "mac/registry.h"

namespace mac {

inline constexpr char kIOATASMARTUserClientTypeID[] = "24514B7A-2804-11D6-8A02-003065704866";
inline constexpr char kIOATASMARTInterfaceID[] = "08ABE21C-20D4-11D6-8DF6-0003935A76B2";
inline constexpr char kIONVMeSMARTUserClientTypeID[] = "AA0FA6F9-C2D6-457F-B10B-59A13253292F";
inline constexpr char kIONVMeSMARTInterfaceID[] = "CCD1DB19-FD9A-4DAF-BF95-12454B230AB6";
inline constexpr char kIOCFPlugInInterfaceID[] = "C244E858-109C-11D4-91D4-0050E4C6426F";

class IOATASMARTInterface {  // sizes in bytes
 public:
  explicit operator bool() const { return service_ != 0; }
  IOReturn GetATAIdentifyData(void* buffer, std::uint32_t size,
                              std::uint32_t* returned);  // 512 bytes
  IOReturn SMARTReadData(void* buffer512);
  IOReturn SMARTReadDataThresholds(void* buffer512);

 private:
  friend struct SmartAccess;  // the layer's own way in
  std::uint64_t service_ = 0;
};
class IONVMeSMARTInterface {
 public:
  explicit operator bool() const { return service_ != 0; }
  IOReturn GetIdentifyData(void* buffer4096, std::uint32_t kind);  // 0 controller, n namespace n
  IOReturn GetLogPage(void* buffer, std::uint32_t page,
                      std::uint32_t dwords);  // counted from 0: 127 is 512 bytes

 private:
  friend struct SmartAccess;  // the layer's own way in
  std::uint64_t service_ = 0;
};
class IOCFPlugInInterface {
 public:
  explicit operator bool() const { return service_ != 0; }
  IOReturn QueryInterface(const std::string& id, IOATASMARTInterface&) const;
  IOReturn QueryInterface(const std::string& id, IONVMeSMARTInterface&) const;

 private:
  friend struct SmartAccess;  // the layer's own way in
  std::uint64_t service_ = 0;
};
IOReturn IOCreatePlugInInterfaceForService(const io_service_t&, const std::string& type,
                                           const std::string& interfaceType,
                                           IOCFPlugInInterface& plugIn);

}  // namespace mac
