// Serves one named port: each request goes through a handler, one at a time, in the order of their
// arrival, and is answered "Ok" when the handler has returned.

#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <string>
#include <thread>

#include "mac/message_port.h"
#include "mac/run_loop.h"

class MsgXPortServer {
 public:
  class IMsgHandler {
   public:
    // `reply` starts empty; "Ok" is added to what the handler writes. `processId` is a running user
    // interface of this user when the text speaks of "registerName", else all its bits are set.
    // `reserved` is 0. What a handler throws is logged, and its sender gets no answer: a failure.
    // It must neither start nor stop its own server, nor run the run loop of its thread.
    virtual void ProcessMsg(const std::string& request, std::string& reply, unsigned long processId,
                            unsigned long reserved) = 0;

   protected:
    ~IMsgHandler() = default;  // never deleted through this
  };

  // `handler` may be null and must outlive the server. Nothing runs yet.
  MsgXPortServer(std::string port, IMsgHandler* handler);
  ~MsgXPortServer();  // stops it
  MsgXPortServer(const MsgXPortServer&) = delete;
  MsgXPortServer& operator=(const MsgXPortServer&) = delete;

  // True when the port has answered a message of its own. Requests that arrive meanwhile reach the
  // handler, too. When another program has the port's name, that is false, and the port opens as
  // soon as the name is free. After false, and before another start, call Stop.
  bool StartListenerThread();

  // Returns when the running request has been carried out and the port is gone. Always true, also
  // when nothing runs.
  bool Stop();

 private:
  // Takes the server's own greeting, by which a start is proved, and passes on everything else.
  class InternalMsgHandler : public IMsgHandler {
   public:
    explicit InternalMsgHandler(MsgXPortServer& server) : server_(server) {}
    void ProcessMsg(const std::string& request, std::string& reply, unsigned long processId,
                    unsigned long reserved) override;

   private:
    MsgXPortServer& server_;
  };

  bool Start();
  void ListenerThread();
  mac::CFMessagePortRef AwaitPort();
  void Report(mac::CFRunLoopRef loop);
  std::optional<std::string> Answer(const std::string& data);
  void UseInternalHandler();
  bool SayToItself(const char* text);

  const std::string port_;
  IMsgHandler* const userHandler_;
  InternalMsgHandler internalHandler_{*this};

  std::mutex handlerMutex_;  // held while a request is carried out
  IMsgHandler* handler_ = &internalHandler_;

  std::mutex startMutex_;  // guards what the listener reports, and is told
  std::condition_variable changed_;
  bool reported_ = false;
  bool stopping_ = false;
  mac::CFRunLoopRef loop_;  // none: it serves no port
  std::thread listener_;
};
