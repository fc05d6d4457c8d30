// What callers do most: the registry, ports, programs.
#include <thread>

#include "bench.h"
#include "mac/message_port.h"
#include "mac/process.h"
#include "mac/registry.h"
#include "tests/mac/drivers/requests.h"

namespace bench {
namespace {

// Times the calls into the modelled system: registry lookups, a SCSI command, a port message and a
// program start. What can be done once, such as finding the disk, opening the connection or
// creating the port, belongs to the preparation, and the closure keeps the resulting handle.
// Failures of the command, the message and the launch abort, so that no figure comes from a call
// that did nothing.
std::function<void()> Match() {
  return [] {
    mac::io_iterator_t found;
    mac::IOServiceGetMatchingServices(mac::IOServiceMatching("IOBlockStorageDevice"), found);
    // Walks to the end, so the handing out of each match is in the figure.
    while (mac::IOIteratorNext(found)) {
    }
  };
}

std::function<void()> Search() {
  auto disk = mac::IOServiceGetMatchingService(mac::IOBSDNameMatching("disk3"));
  return [disk] {
    mac::IORegistryEntrySearchCFProperty(
        disk, "idVendor", mac::kIORegistryIterateRecursively | mac::kIORegistryIterateParents);
  };
}

std::function<void()> DriveCommand() {
  BecomeTheService();
  mac::io_connect_t connection;
  if (Open(kUsbDriver, connection)) std::abort();
  return [connection, data = Bytes(96)]() mutable {
    // The 96 in the command is the length the drive may return and must agree with the size of the
    // buffer, which is reused from call to call.
    _SCSI_COMMAND inquiry = Request({0x12, 0, 0, 0, 96, 0}, kDataFromDevice, data);
    if (Call(connection, inquiry) || inquiry.status) std::abort();
  };
}

std::function<void()> PortRoundTrip() {
  auto port = mac::CFMessagePortCreateLocal(
      "bench", [](int32_t, const std::string& data) { return std::optional<std::string>(data); });
  // The port is served on another thread because the sender blocks until its reply comes.
  std::thread([port] {
    mac::CFRunLoopAddSource(mac::CFRunLoopGetCurrent(),
                            mac::CFMessagePortCreateRunLoopSource(port));
    mac::CFRunLoopRun();
  }).detach();
  auto remote = mac::CFMessagePortCreateRemote("bench");
  return [remote] {
    std::optional<std::string> reply;
    mac::CFMessagePortSendRequest(remote, 1, "x", std::chrono::seconds(5), std::chrono::seconds(5),
                                  &reply);
    // An empty optional differs from "x" as well, so a missing reply also aborts.
    if (reply != "x") std::abort();
  };
}

std::function<void()> Task() {
  return [] {
    mac::NSTask task;
    task.launchPath = "/usr/bin/true";
    if (!task.launch()) std::abort();
    // The wait belongs to the figure, as the yardstick waits for its child too.
    task.waitUntilExit();
  };
}

const Measurements kMac = {
    {"registry match", "SQLite read", Match},
    {"property search", "SQLite read", Search},
    {"drive command over the user client", "4 KiB pread", DriveCommand},
    {"message to a port and back", "socket round trip", PortRoundTrip},
    {"start of a program", "fork and exec", Task},
};

}  // namespace
}  // namespace bench
