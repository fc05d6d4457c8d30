// Message ports between programs of one user. Messages may be 64 MiB long and hold any bytes.
//
// What CFMessagePortSendRequest answers:
//    0  one way: the port has taken the message. With `reply`: the callback has returned, and
//       `*reply` holds its answer (perhaps empty) or none. 0 without an answer is a case of its own
//   -1  the port did not take the message within `sendLimit`
//   -2  no answer within `receiveLimit`; the request is carried out all the same
//   -3  the port was gone before the send
//   -4  the transport failed
//   -5  the owner ended or gave the port up while the sender waited

#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

#include "mac/run_loop.h"

namespace mac {

using CFMessagePortRef = std::shared_ptr<class CFMessagePort>;
// The answer, or none. An empty text is an answer.
using CFMessagePortCallBack =
    std::function<std::optional<std::string>(int32_t messageId, const std::string& data)>;

CFMessagePortRef CFMessagePortCreateLocal(const std::string& name, CFMessagePortCallBack);
CFRunLoopSourceRef CFMessagePortCreateRunLoopSource(const CFMessagePortRef& local);
CFMessagePortRef CFMessagePortCreateRemote(const std::string& name);
bool CFMessagePortIsValid(const CFMessagePortRef&);
void CFMessagePortInvalidate(const CFMessagePortRef&);

// `reply` null: one way, no answer is wanted.
int32_t CFMessagePortSendRequest(const CFMessagePortRef& remote, int32_t messageId,
                                 const std::string& data, std::chrono::milliseconds sendLimit,
                                 std::chrono::milliseconds receiveLimit,
                                 std::optional<std::string>* reply);

}  // namespace mac
