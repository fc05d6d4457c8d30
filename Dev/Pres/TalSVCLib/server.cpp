/*
 * Runs a listener thread whose run loop serves one named port and passes each request to the
 * current handler. Start and Stop learn about the listener through `loop_`, `reported_` and
 * `stopping_`, under `startMutex_`; the handler has a lock of its own. A start is proved by a
 * greeting sent through the real port: the internal handler catches it and then gives way to the
 * user's. Stop puts the internal handler back and joins the thread.
 */
#include "Dev/Pres/TalSVCLib/server.h"

#include <exception>
#include <utility>

#include "Dev/Foun/boundary.h"
#include "Dev/Pres/TalSVCLib/message.h"
#include "Dev/Pres/TalSVCLib/wire.h"
#include "mac/clock.h"
#include "mac/process.h"

namespace {

constexpr wchar_t kModule[] = L"TalSVCLib";
constexpr unsigned long kNoProcess = -1;
constexpr char kGreeting[] = "hi";
constexpr std::chrono::seconds kBetweenAttempts{3};  // at a port whose name is taken
constexpr char kWorker[] = "WorkerThread";  // where the log says that requests are carried out

// A user interface of this user, whichever stands first in the process table.
unsigned long FindUserInterface() {
  for (const pid_t process : mac::proc_listpids(mac::getuid())) {
    const std::string name = mac::proc_name(process);
    if (name == "OrvendaTalveron" || name == "TalCLI") return process;
  }
  return kNoProcess;
}

void LogUnexpected(const char* what) {
  TP_LOG_AS(kWorker, kModule, Failure,
            L"Unexpected std exception, error:" << what << L", error code:T090014107");
}

}  // namespace

void MsgXPortServer::InternalMsgHandler::ProcessMsg(const std::string& request, std::string& reply,
                                                    unsigned long processId,
                                                    unsigned long reserved) {
  if (request == kGreeting) {
    // Answer already holds `handlerMutex_` here, and a std::mutex must not be locked twice by one
    // thread. From now on requests go straight to the user's handler, even another "hi".
    server_.handler_ = server_.userHandler_;
  } else if (server_.userHandler_) {
    server_.userHandler_->ProcessMsg(request, reply, processId, reserved);
  }
}

MsgXPortServer::MsgXPortServer(std::string port, IMsgHandler* handler)
    : port_(std::move(port)), userHandler_(handler) {}

MsgXPortServer::~MsgXPortServer() { Stop(); }

bool MsgXPortServer::StartListenerThread() {
  return AtBoundary(kModule, __func__, false, [this] { return Start(); });
}

bool MsgXPortServer::Start() {
  UseInternalHandler();
  reported_ = stopping_ = false;
  // Assigning to a thread that is still joinable ends the program, so Stop must have joined the
  // former one.
  listener_ = std::thread([this] {
    AtBoundary(kModule, "ListenerThread", [this] { ListenerThread(); });
    // Clears `loop_` when the listener is done, and wakes Start if the listener ended before it
    // had reported anything.
    Report(nullptr);
  });
  {
    std::unique_lock lock(startMutex_);
    changed_.wait(lock, [this] { return reported_; });
    // The listener goes on trying for the name in the background, until it gets it or Stop is
    // called.
    if (!loop_) return false;
  }
  TP_LOG_AS("StartListenerThread", L"TalSVC", Info, L"TalSVCLib Hi from Server: " << port_);
  return SayToItself(kGreeting);
}

bool MsgXPortServer::Stop() {
  mac::CFRunLoopRef loop;
  {
    std::lock_guard lock(startMutex_);
    // Taken out under the lock, so a second Stop finds no loop and only joins what is left.
    loop = std::exchange(loop_, nullptr);
    stopping_ = true;
    changed_.notify_all();
  }
  if (loop) {
    mac::CFRunLoopStop(loop);
    // Waits for a running request, since Answer holds the handler's lock until the handler
    // returns.
    UseInternalHandler();
    if (!SayToItself("bye")) TP_LOG(L"TalSVC", Failure, L"There is no UI reponse");
  }
  // Outside `startMutex_`: the listener's last report needs that lock, and joining under it would
  // never end.
  if (listener_.joinable()) listener_.join();
  return true;
}

bool MsgXPortServer::SayToItself(const char* text) {
  MsgXPort request, reply;
  request.Set(text);
  const Sent sent = MsgXPortClient(port_).Say(request, reply);
  return sent == Sent::kTaken && !reply.Get().empty();  // its own answers never are
}

void MsgXPortServer::UseInternalHandler() {
  std::lock_guard lock(handlerMutex_);
  handler_ = &internalHandler_;
}

void MsgXPortServer::ListenerThread() {
  TP_LOG(kModule, Info, L"TalSVCLib Version 1.0 ***** TalSVC/TalCLI Start *****");
  TP_LOG(kModule, Info, L"Server Name: " << port_);
  TP_LOG(kModule, Info, L"TalSVCLib Server Name: " << port_);

  const mac::CFMessagePortRef port = AwaitPort();
  if (!port) return;
  TP_LOG(kModule, Info, L"TalSVCLib Server Port Creation Success: " << port_);

  const mac::CFRunLoopRef loop = mac::CFRunLoopGetCurrent();
  mac::CFRunLoopAddSource(loop, mac::CFMessagePortCreateRunLoopSource(port));
  // Only after the source is in the loop, because Start sends its greeting as soon as it hears of
  // the loop.
  Report(loop);
  mac::CFRunLoopRun();
  mac::CFMessagePortInvalidate(port);
}

// None: the server was stopped before its name was free.
mac::CFMessagePortRef MsgXPortServer::AwaitPort() {
  for (;;) {
    mac::CFMessagePortRef port = mac::CFMessagePortCreateLocal(
        port_, [this](int32_t, const std::string& data) { return Answer(data); });
    if (mac::CFMessagePortIsValid(port)) return port;
    // Lets a waiting Start return false after the first failed attempt instead of after the name
    // is free.
    Report(nullptr);
    std::unique_lock lock(startMutex_);
    // Stop sets `stopping_` and notifies, so it needn't sit out the three seconds.
    if (mac::WaitFor(changed_, lock, kBetweenAttempts, [this] { return stopping_; }))
      return nullptr;
  }
}

// The listener's loop, or none while it has no port.
void MsgXPortServer::Report(mac::CFRunLoopRef loop) {
  std::lock_guard lock(startMutex_);
  if (stopping_ && loop) mac::CFRunLoopStop(loop);
  // Once Stop has been called, no loop is kept, however late it is reported.
  loop_ = stopping_ ? nullptr : std::move(loop);
  reported_ = true;
  changed_.notify_all();
}

// The port's callback. Its loop runs one at a time, so the next request waits for this one.
std::optional<std::string> MsgXPortServer::Answer(const std::string& data) {
  TP_LOG_AS(kWorker, kModule, Progress, L"TalSVCLib WorkerThread called");
  const std::optional<std::string> text = WireText(data);
  if (!text) {
    TP_LOG_AS(kWorker, kModule, Failure, L"TalSVCLib WorkerThread request data empty");
  }
  if (!text || text->empty()) return std::nullopt;

  try {
    const bool registers = text->find("registerName") != std::string::npos;
    const unsigned long processId = registers ? FindUserInterface() : kNoProcess;
    std::string reply;
    std::lock_guard lock(handlerMutex_);
    // Without a user's handler the request is still answered, with a plain "Ok".
    if (handler_) handler_->ProcessMsg(*text, reply, processId, 0);
    // A handler that writes "a" answers "aOk". A reply that isn't UTF-8 gives no answer, which the
    // sender takes for a failure.
    return WireText(reply + "Ok");
  } catch (const std::exception& e) {
    LogUnexpected(e.what());
  } catch (...) {
    LogUnexpected("unknown");
  }
  return std::nullopt;
}
