// Message ports on local sockets.
//
// A request is a connection of its own: the sender writes a Request and its data; the port answers
// with kTaken as soon as it has all of it, or drops it when the sender no longer listens, and,
// where an answer is wanted, with an Answer and its data once the callback has returned. A remote
// port also holds a silent connection, by which it sees that the owner has gone, whoever takes the
// name next.
//
// The sockets lie in the abstract name space: no file to clean up, and the name is free as soon as
// its owner has ended.

#include "mac/message_port.h"

#include <errno.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <sys/un.h>

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <cstring>
#include <list>
#include <thread>

#include "mac/machine/files.h"
#include "mac/machine/machine.h"
#include "mac/machine/texts.h"
#include "mac/process/spawn.h"
#include "mac/process/table.h"
#include "mac/process/user.h"
#include "mac/signing/trailer.h"

namespace mac {

class CFMessagePort {
 public:
  virtual ~CFMessagePort() = default;
  virtual bool IsValid() const = 0;
  virtual void Invalidate() = 0;
};

namespace {

using machine::Descriptor;
using Moment = std::chrono::steady_clock::time_point;  // what sockets take is real time

constexpr size_t kLongest = 64u << 20;
constexpr char kTaken = 'T';

struct Request {
  int32_t id;
  uint32_t answerWanted;
  uint64_t length;
};
struct Answer {
  uint64_t given;
  uint64_t length;
};

enum Code {
  kDone = 0,
  kSendTimeout = -1,
  kReceiveTimeout = -2,
  kGone = -3,
  kTransport = -4,
  kBecameInvalid = -5
};

// The address of a port: the same name is another port on another machine and for another user.
struct Address {
  sockaddr_un name{};
  socklen_t length;

  explicit Address(const std::string& port) {
    std::string place = machine::Folder() + '\0' + process::CurrentUser() + '\0' + port;
    std::string text = "mac-port-" + machine::Hex(signing::Digest(place));
    name.sun_family = AF_UNIX;
    std::memcpy(name.sun_path + 1, text.data(), text.size());
    length = socklen_t(offsetof(sockaddr_un, sun_path) + 1 + text.size());
  }
  const sockaddr* Pointer() const { return reinterpret_cast<const sockaddr*>(&name); }
};

Descriptor Socket() {
  return Descriptor(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0));
}

// Whether a program of the same user on this machine is at the other end.
bool PeerIsOurs(int socket) {
  ucred peer{};
  socklen_t length = sizeof peer;
  if (getsockopt(socket, SOL_SOCKET, SO_PEERCRED, &peer, &length) != 0) return false;
  std::optional<process::Entry> entry = process::Find(peer.pid);
  return entry && entry->user == process::CurrentUser();
}

Moment Until(std::chrono::milliseconds limit) {
  Moment now = std::chrono::steady_clock::now();
  return limit > std::chrono::hours(24 * 365) ? Moment::max() : now + limit;
}

// False: the moment passed first.
bool Ready(int socket, short events, Moment until) {
  while (true) {
    int wait = -1;
    if (until != Moment::max()) {
      auto left =
          std::chrono::ceil<std::chrono::milliseconds>(until - std::chrono::steady_clock::now());
      wait = int(std::clamp<int64_t>(left.count(), 0, 1 << 30));
    }
    pollfd watched{socket, events, 0};
    int count = poll(&watched, 1, wait);
    if (count > 0) return true;
    if (count == 0 && wait < 1 << 30) return false;
  }
}

// Both give 0, or ETIMEDOUT, ECONNRESET (the other end has gone) or what else went wrong.
int WriteAll(int socket, const void* data, size_t length, Moment until) {
  const char* bytes = static_cast<const char*>(data);
  while (length > 0) {
    ssize_t count = send(socket, bytes, length, MSG_NOSIGNAL);
    if (count >= 0) {
      bytes += count;
      length -= size_t(count);
    } else if (errno == EAGAIN) {
      if (!Ready(socket, POLLOUT, until)) return ETIMEDOUT;
    } else if (errno != EINTR) {
      return errno == EPIPE ? ECONNRESET : errno;
    }
  }
  return 0;
}

int ReadAll(int socket, void* data, size_t length, Moment until) {
  char* bytes = static_cast<char*>(data);
  while (length > 0) {
    ssize_t count = recv(socket, bytes, length, 0);
    if (count > 0) {
      bytes += count;
      length -= size_t(count);
    } else if (count == 0) {
      return ECONNRESET;
    } else if (errno == EAGAIN) {
      if (!Ready(socket, POLLIN, until)) return ETIMEDOUT;
    } else if (errno != EINTR) {
      return errno;
    }
  }
  return 0;
}

int32_t CodeOf(int error, Code timeout) {
  return error == 0            ? kDone
         : error == ETIMEDOUT  ? timeout
         : error == ECONNRESET ? kBecameInvalid
                               : kTransport;
}

// Takes messages in on a thread of its own; the callbacks run where the source is added.
class LocalPort : public CFMessagePort {
 public:
  LocalPort(Descriptor listener, CFMessagePortCallBack callback)
      : listener_(std::move(listener)),
        stop_(eventfd(0, EFD_CLOEXEC)),
        callback_(std::make_shared<CFMessagePortCallBack>(std::move(callback))) {
    process::SignalsHeld held;
    thread_ = std::thread([this] { Serve(); });
  }
  ~LocalPort() override { Invalidate(); }

  bool IsValid() const override { return valid_; }

  void Invalidate() override {
    if (!valid_.exchange(false)) return;
    eventfd_write(stop_.Number(), 1);
    thread_.join();
    CFRunLoopSourceInvalidate(source);
  }

  const CFRunLoopSourceRef source = CFRunLoopSourceCreate();

 private:
  struct Connection {
    Descriptor socket;
    std::string received;  // a Request and as much of its data as has come
  };
  using Connections = std::list<std::shared_ptr<Connection>>;

  void Serve() {
    Connections connections;
    while (true) {
      std::vector<pollfd> watched = {{stop_.Number(), POLLIN, 0}, {listener_.Number(), POLLIN, 0}};
      for (const auto& connection : connections) {
        watched.push_back({connection->socket.Number(), POLLIN, 0});
      }
      if (poll(watched.data(), watched.size(), -1) < 0) continue;
      if (watched[0].revents != 0) break;
      size_t next = 2;
      for (auto it = connections.begin(); it != connections.end(); ++next) {
        it = watched[next].revents == 0 || TakeIn(*it) ? std::next(it) : connections.erase(it);
      }
      if (watched[1].revents != 0) Accept(connections);
    }
    listener_.Close();
    // Whoever still waits for an answer hears that there will be none.
    for (const auto& waiting : waiting_) {
      if (auto connection = waiting.lock()) shutdown(connection->socket.Number(), SHUT_RDWR);
    }
  }

  void Accept(Connections& connections) {
    Descriptor socket(accept4(listener_.Number(), nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK));
    try {
      if (!socket || !PeerIsOurs(socket.Number())) return;
    } catch (const std::exception&) {
      return;
    }
    connections.push_back(std::make_shared<Connection>(Connection{std::move(socket), {}}));
  }

  // False: nothing more is read from this connection.
  bool TakeIn(const std::shared_ptr<Connection>& connection) {
    std::string& received = connection->received;
    Request request{};
    while (true) {
      if (received.size() >= sizeof request) {
        std::memcpy(&request, received.data(), sizeof request);
        if (request.length > kLongest) return false;
        if (received.size() == sizeof request + request.length) break;
      }
      size_t wanted = sizeof request + request.length - received.size();
      char buffer[1 << 16];
      ssize_t count = recv(connection->socket.Number(), buffer, std::min(wanted, sizeof buffer), 0);
      if (count < 0 && (errno == EAGAIN || errno == EINTR)) return true;
      if (count <= 0) return false;
      received.append(buffer, size_t(count));
    }
    if (send(connection->socket.Number(), &kTaken, 1, MSG_NOSIGNAL) != 1) return false;
    if (request.answerWanted) {
      waiting_.remove_if([](const auto& past) { return past.expired(); });
      waiting_.push_back(connection);
    }
    CFRunLoopSourcePerform(source, [callback = callback_, connection, request] {
      Carry(*callback, request, *connection);
    });
    return false;
  }

  static void Carry(const CFMessagePortCallBack& callback, const Request& request,
                    const Connection& connection) {
    std::optional<std::string> text;
    auto answer = [&] {
      if (!request.answerWanted) return;
      Answer head{text.has_value(), text ? text->size() : 0};
      Moment until = Until(std::chrono::seconds(10));  // a sender that has stopped reads no more
      if (WriteAll(connection.socket.Number(), &head, sizeof head, until) == 0 && text) {
        WriteAll(connection.socket.Number(), text->data(), text->size(), until);
      }
    };
    try {
      text = callback(request.id, connection.received.substr(sizeof request));
    } catch (...) {
      answer();
      throw;  // the run loop reports it
    }
    answer();
  }

  Descriptor listener_, stop_;
  std::shared_ptr<CFMessagePortCallBack> callback_;
  std::list<std::weak_ptr<Connection>> waiting_;  // of the thread
  std::atomic<bool> valid_ = true;
  std::thread thread_;
};

class RemotePort : public CFMessagePort {
 public:
  RemotePort(std::string name, Descriptor link) : name(std::move(name)), link_(std::move(link)) {}

  bool IsValid() const override {
    pollfd watched{link_.Number(), POLLIN, 0};
    // The owner never writes here. A signal may cut the look short: then it has seen nothing.
    return valid_ && poll(&watched, 1, 0) <= 0;
  }
  void Invalidate() override { valid_ = false; }

  const std::string name;

 private:
  Descriptor link_;
  std::atomic<bool> valid_ = true;
};

class InvalidPort : public CFMessagePort {
 public:
  bool IsValid() const override { return false; }
  void Invalidate() override {}
};

// A connection to the port's owner; none: errno.
Descriptor Connect(const std::string& name, Moment until) {
  process::Enter();
  Address address(name);
  while (true) {
    Descriptor socket = Socket();
    if (!socket) return {};
    if (connect(socket.Number(), address.Pointer(), address.length) == 0) {
      if (PeerIsOurs(socket.Number())) return socket;
      errno = ECONNREFUSED;
      return {};
    }
    if (errno != EAGAIN) return {};  // EAGAIN: too many wait to be accepted
    if (std::chrono::steady_clock::now() >= until) {
      errno = ETIMEDOUT;
      return {};
    }
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
}

// After a wait for kTaken that was too long: it can't be said any more, so the port drops the
// message, unless it was said in this very moment.
bool WasTakenAfterAll(int socket) {
  char taken = 0;
  shutdown(socket, SHUT_RD);
  return recv(socket, &taken, 1, 0) == 1;
}

int32_t Receive(int socket, Moment until, std::optional<std::string>& reply) {
  Answer head{};
  int error = ReadAll(socket, &head, sizeof head, until);
  if (error == 0 && head.length > kLongest) error = EMSGSIZE;
  std::string text(error == 0 ? head.length : 0, '\0');
  if (error == 0) error = ReadAll(socket, text.data(), text.size(), until);
  if (error == 0 && head.given) reply = std::move(text);
  return CodeOf(error, kReceiveTimeout);
}

int32_t Send(const RemotePort& port, int32_t id, const std::string& data,
             std::chrono::milliseconds sendLimit, std::chrono::milliseconds receiveLimit,
             std::optional<std::string>* reply) {
  if (auto fault = machine::Fault("port.send", {port.name})) {
    if (reply && fault->count("empty")) *reply = "";
    return int32_t(machine::Number(*fault, "code"));
  }
  if (!port.IsValid()) return kGone;
  if (data.size() > kLongest) return kTransport;

  Moment until = Until(sendLimit);
  Descriptor socket = Connect(port.name, until);
  if (!socket) {
    return errno == ECONNREFUSED ? kGone : errno == ETIMEDOUT ? kSendTimeout : kTransport;
  }
  Request head{id, reply != nullptr, data.size()};
  char taken = 0;
  int error = WriteAll(socket.Number(), &head, sizeof head, until);
  if (error == 0) error = WriteAll(socket.Number(), data.data(), data.size(), until);
  if (error == 0) error = ReadAll(socket.Number(), &taken, 1, until);
  if (error == ETIMEDOUT && WasTakenAfterAll(socket.Number())) {
    return reply ? kReceiveTimeout : kDone;
  }
  if (error != 0 || !reply) return CodeOf(error, kSendTimeout);

  until = Until(receiveLimit);
  if (auto fault = machine::Fault("port.delay", {port.name})) {
    Moment late = Until(machine::Seconds(*fault));
    std::this_thread::sleep_until(std::min(late, until));
    if (late >= until) return kReceiveTimeout;
  }
  return Receive(socket.Number(), until, *reply);
}

}  // namespace

CFMessagePortRef CFMessagePortCreateLocal(const std::string& name, CFMessagePortCallBack callback) {
  try {
    if (auto fault = machine::Fault("port.create", {name})) {
      return fault->count("invalid") ? std::make_shared<InvalidPort>() : nullptr;
    }
    process::Enter();
    Address address(name);
    Descriptor listener = Socket();
    if (!listener || bind(listener.Number(), address.Pointer(), address.length) != 0 ||
        listen(listener.Number(), SOMAXCONN) != 0) {
      return nullptr;
    }
    return std::make_shared<LocalPort>(std::move(listener), std::move(callback));
  } catch (const std::exception&) {
    return nullptr;
  }
}

CFRunLoopSourceRef CFMessagePortCreateRunLoopSource(const CFMessagePortRef& local) {
  auto port = std::dynamic_pointer_cast<LocalPort>(local);
  return port ? port->source : nullptr;
}

CFMessagePortRef CFMessagePortCreateRemote(const std::string& name) {
  try {
    Descriptor link = Connect(name, Until(std::chrono::seconds(10)));
    return link ? std::make_shared<RemotePort>(name, std::move(link)) : nullptr;
  } catch (const std::exception&) {
    return nullptr;
  }
}

bool CFMessagePortIsValid(const CFMessagePortRef& port) { return port && port->IsValid(); }

void CFMessagePortInvalidate(const CFMessagePortRef& port) {
  if (port) port->Invalidate();
}

int32_t CFMessagePortSendRequest(const CFMessagePortRef& remote, int32_t messageId,
                                 const std::string& data, std::chrono::milliseconds sendLimit,
                                 std::chrono::milliseconds receiveLimit,
                                 std::optional<std::string>* reply) {
  if (reply) reply->reset();
  auto port = std::dynamic_pointer_cast<RemotePort>(remote);
  if (!port) return kGone;
  try {
    return Send(*port, messageId, data, sendLimit, receiveLimit, reply);
  } catch (const std::exception&) {
    return kTransport;
  }
}

}  // namespace mac
