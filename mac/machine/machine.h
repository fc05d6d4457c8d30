// The machine's state: settings, changes, events and faults. One folder is one Mac, shared by any
// number of processes; the environment variable MAC_MACHINE names it. Changes nest, and nobody
// waits inside one. An exception undoes its own change and, if it goes on, those around it.
//
// What is looked up often is kept in memory, see copy.h. What happens later: agenda.h.

#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "mac/io_return.h"
#include "mac/property_list.h"

namespace mac::machine {

using Milliseconds = std::chrono::milliseconds;
using Row = std::vector<Value>;
class Database {
 public:
  std::vector<Row> Run(const std::string& sql, const Row& parameters = {});
};

// ---- The state ----

std::string Folder();
// Both carry out first what is due, then run one transaction.
void Read(const std::function<void(Database&)>&);
void Change(const std::function<void(Database&)>&);
// Looks anew at each event, key and record. The limit is one of AwaitOther (mac/clock.h).
bool Await(const std::function<bool()>& holds, Milliseconds limit);

Value Setting(const std::string& key);  // Missing: set to `none`, or neither row nor default
void Set(const std::string& key, const Value&);
void Record(const std::string& kind, const Value& members);  // what left the Mac, kept for tests

// ---- Events ----

struct News {
  std::string kind, subject;
  Value data;
};
void Announce(const News&);  // inside a change
// Calls with all that is new, in order, on the reader thread, until the result is dropped.
// Made inside a Read, it begins where that transaction stands.
std::shared_ptr<void> Listen(std::function<void(const std::vector<News>&)>);

// ---- Options, as people type them, and faults ----

using Options = std::map<std::string, std::string>;  // KEY=VALUE pairs
std::int64_t Number(const std::string& text);        // decimal, or 0x...
Milliseconds Seconds(const std::string& text);       // max(): "never"
std::int64_t Number(const Options&, const std::string& key, std::int64_t otherwise = 0);
Milliseconds Seconds(const Options&, const std::string& key = "seconds");  // 0: missing

// The fault that is on for `point`, whose words are all among `words` and whose parameters fit.
// Counts one hit.
std::optional<Options> Fault(const std::string& point, const std::vector<std::string>& words = {},
                             const std::function<bool(const Options&)>& fits = {});
// The same for a call that fails with the fault's `code`; 0: no fault.
IOReturn FaultCode(const std::string& point, const std::vector<std::string>& words);

// ---- Values in other forms ----

Value ToValue(const std::vector<std::string>&);
Value ToValue(const Options&);
std::vector<std::string> ToTexts(const Value&);
Options ToOptions(const Value&);

std::string Json(const Value&);
Value FromJson(const std::string&);  // bytes as {"hex":"0A0B"}

}  // namespace mac::machine
