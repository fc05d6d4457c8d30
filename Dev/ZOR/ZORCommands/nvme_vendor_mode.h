// The maker's own commands of an NVMe drive. They work only while its vendor mode is open.
//
// All operations throw `NVMeCmdException`.

#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "Dev/Foun/wipe.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

// What opens and closes the vendor mode. Wiped at its end.
struct NVMeVendorKey {
  static constexpr size_t kSize = 16;

  ~NVMeVendorKey() {
    Wipe(key);
    for (uint32_t* code : {&subCommand, &open, &close}) OPENSSL_cleanse(code, sizeof *code);
  }

  uint32_t subCommand;
  uint32_t open, close;
  std::vector<uint8_t> key;  // `kSize` bytes, travels with both commands
};

class NVMeVuEnable {
 public:
  explicit NVMeVuEnable(INVMeXfer* transfer) : transfer_(transfer) {}  // takes it over

  void EnableCommand(const NVMeVendorKey& key) { Send(__func__, key, key.open); }
  void DisableCommand(const NVMeVendorKey& key) { Send(__func__, key, key.close); }

 private:
  void Send(const char* operation, const NVMeVendorKey& key, uint32_t order);

  const Owned<INVMeXfer> transfer_;
};

class NVMeVuReadBuffer {
 public:
  struct ReadBufferData {
    std::string text;
  };

  explicit NVMeVuReadBuffer(INVMeXfer* transfer) : transfer_(transfer) {}  // takes it over

  void GetReadBufferData(ReadBufferData& data);  // untouched on failure

 private:
  void _DoReadBuffer(std::vector<uint8_t>& buffer);
  static void _Parse(ReadBufferData& data, const std::vector<uint8_t>& buffer);

  const Owned<INVMeXfer> transfer_;
};
