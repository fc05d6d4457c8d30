/*
 * Puts one HTTP/1.0 request to a server, plain or over TLS. The constructor parses the URL,
 * resolves the host and connects; Ask sends the request and collects the answer's head, along with
 * any content that arrives with it. Status and Length then read from that head, and Read hands out
 * the content already received before it turns to the connection, so Ask comes before these three.
 * Before connecting, writing and reading, the time left until the deadline becomes the socket's
 * timeout.
 */
#include "mac/host/web_request.h"

#include <dlfcn.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <signal.h>
#include <strings.h>
#include <sys/socket.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <filesystem>

#include "mac/machine/files.h"
#include "mac/network.h"

namespace mac::host {
namespace {

using Moment = WebRequest::Moment;

struct Url {
  bool secure;
  std::string host;
  uint16_t port;
  std::string path;
};

std::optional<Url> Parse(const std::string& text) {
  for (unsigned char letter : text) {
    // The letter is unsigned so that bytes above 127 don't count as negative and get refused here.
    if (letter <= ' ' || letter == 127) return {};  // would become part of the request
  }
  size_t scheme = text.find("://");
  if (scheme == std::string::npos) return {};
  std::string name = text.substr(0, scheme);
  bool secure = strcasecmp(name.c_str(), "https") == 0;
  if (!secure && strcasecmp(name.c_str(), "http") != 0) return {};

  std::string rest = text.substr(scheme + 3);
  rest = rest.substr(0, rest.find('#'));
  size_t end = std::min(rest.find_first_of("/?"), rest.size());
  Url url{secure, rest.substr(0, end), uint16_t(secure ? 443 : 80), rest.substr(end)};
  if (url.path.empty() || url.path[0] != '/') url.path = "/" + url.path;
  if (size_t colon = url.host.find(':'); colon != std::string::npos) {
    url.port = uint16_t(std::atoi(url.host.c_str() + colon + 1));
    url.host.resize(colon);
  }
  return url.host.empty() ? std::nullopt : std::optional(url);
}

// Each wait on the socket ends with the whole request's time.
bool LimitWaits(int socket, Moment until) {
  auto left = std::chrono::duration_cast<std::chrono::microseconds>(
      until - std::chrono::steady_clock::now());
  // A timeout of zero would tell the socket to wait without end, so a deadline that has passed
  // must fail here.
  if (left.count() <= 0) return false;
  timeval time{left.count() / 1000000, left.count() % 1000000};
  return setsockopt(socket, SOL_SOCKET, SO_RCVTIMEO, &time, sizeof time) == 0 &&
         setsockopt(socket, SOL_SOCKET, SO_SNDTIMEO, &time, sizeof time) == 0;
}

// OpenSSL writes to a server that has gone as to any pipe: the signal would end this process.
class BrokenPipesHeld {
 public:
  // The mask belongs to the calling thread, so the object must be destroyed on the thread that
  // made it.
  BrokenPipesHeld() {
    sigemptyset(&pipe_);
    sigaddset(&pipe_, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &pipe_, &before_);
  }
  ~BrokenPipesHeld() {
    const timespec now{};
    // Must come before the old mask returns, or a pending signal would be delivered at that
    // moment. The zero time keeps it from waiting when none has come.
    sigtimedwait(&pipe_, nullptr, &now);  // takes what has come
    pthread_sigmask(SIG_SETMASK, &before_, nullptr);
  }
  BrokenPipesHeld(const BrokenPipesHeld&) = delete;
  BrokenPipesHeld& operator=(const BrokenPipesHeld&) = delete;

 private:
  sigset_t pipe_, before_;
};

using Context = std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)>;
using Session = std::unique_ptr<SSL, decltype(&SSL_free)>;

Context TrustingTheProduct() {
  Context context(SSL_CTX_new(TLS_client_method()), SSL_CTX_free);
  if (!context) return context;
  SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER, nullptr);
  Dl_info library{};
  // A function of this library serves as a landmark: its address leads to the library's file, and
  // so to the folder of the certificates. The system's own certificates aren't loaded, so with no
  // usable .crt file the handshake fails.
  dladdr(reinterpret_cast<void*>(&SCNetworkInterfaceCopyAll), &library);
  std::error_code ignored;
  std::filesystem::path folder = std::filesystem::path(library.dli_fname).parent_path();
  for (const auto& file : std::filesystem::directory_iterator(folder, ignored)) {
    if (file.path().extension() == ".crt") {
      SSL_CTX_load_verify_locations(context.get(), file.path().c_str(), nullptr);
    }
  }
  return context;
}

}  // namespace

// One connection, plain or with TLS.
class WebRequest::Connection {
 public:
  Connection(const Url& url, Moment until)
      : until_(until), context_(nullptr, SSL_CTX_free), session_(nullptr, SSL_free) {
    std::optional<sockaddr_in> address = ResolveHost(url.host, url.port);
    socket_ = machine::Descriptor(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    // The order matters: each step runs only if those before it succeeded, so the address isn't
    // touched when resolving failed. On Linux the send timeout also bounds connect.
    open_ = address && socket_ && LimitWaits(socket_.Number(), until) &&
            connect(socket_.Number(), reinterpret_cast<const sockaddr*>(&*address),
                    sizeof *address) == 0 &&
            (!url.secure || Shake(url.host));
  }
  explicit operator bool() const { return open_; }

  bool Write(const std::string& text) {
    if (!LimitWaits(socket_.Number(), until_)) return false;
    if (session_) return SSL_write(session_.get(), text.data(), int(text.size())) > 0;
    // A partly sent text counts as a failure. The flag keeps SIGPIPE away here; SSL_write has no
    // such flag and relies on held_.
    return send(socket_.Number(), text.data(), text.size(), MSG_NOSIGNAL) == ssize_t(text.size());
  }
  // Empty: the server has closed. False: it has gone without a word, or it is too late.
  bool Read(std::string& piece) {
    char buffer[16384];
    piece.clear();
    if (!LimitWaits(socket_.Number(), until_)) return false;
    ssize_t count = session_ ? SSL_read(session_.get(), buffer, sizeof buffer)
                             : recv(socket_.Number(), buffer, sizeof buffer, 0);
    if (count > 0) piece.assign(buffer, size_t(count));
    return count > 0 ||
           (session_ ? SSL_get_error(session_.get(), int(count)) == SSL_ERROR_ZERO_RETURN
                     : count == 0);
  }

 private:
  bool Shake(const std::string& host) {
    context_ = TrustingTheProduct();
    session_.reset(context_ ? SSL_new(context_.get()) : nullptr);
    // The first call names the host to the server, which may choose its certificate by it; the
    // second has the certificate checked against that name. Both must precede SSL_connect.
    return session_ && SSL_set_tlsext_host_name(session_.get(), host.c_str()) == 1 &&
           SSL_set1_host(session_.get(), host.c_str()) == 1 &&
           SSL_set_fd(session_.get(), socket_.Number()) == 1 && SSL_connect(session_.get()) == 1;
  }

  // Members are destroyed in reverse order: the session goes before its context and socket, and
  // SIGPIPE stays blocked until they are gone.
  BrokenPipesHeld held_;
  Moment until_;
  machine::Descriptor socket_;
  Context context_;
  Session session_;
  bool open_ = false;
};

WebRequest::WebRequest(const std::string& url, Moment until) {
  const std::optional<Url> parts = Parse(url);
  // Leaves connection_ null, which makes the request false and Ask fail.
  if (!parts) return;
  host_ = parts->host, path_ = parts->path;
  connection_ = std::make_unique<Connection>(*parts, until);
}

// Defined here because the unique_ptr can destroy a Connection only where that class is complete.
WebRequest::~WebRequest() = default;

WebRequest::operator bool() const { return connection_ && *connection_; }

bool WebRequest::Ask(const std::string& method) {
  // The older version has no answers in chunks.
  if (!*this || !connection_->Write(method + " " + path_ + " HTTP/1.0\r\nHost: " + host_ +
                                    "\r\nAccept: */*\r\nConnection: close\r\n\r\n")) {
    return false;
  }
  constexpr char kEnd[] = "\r\n\r\n";
  size_t end;
  while ((end = head_.find(kEnd)) == head_.npos) {
    std::string more;
    // Bounds the memory that a head without an end can take. A server that closes before the blank
    // line has given no answer.
    if (head_.size() > 65536 || !connection_->Read(more) || more.empty()) return false;
    head_ += more;
  }
  rest_ = head_.substr(end + std::strlen(kEnd));
  // Keeps the last line's own line break but drops the content, so Length can't find a header in
  // it. The content must be saved in rest_ first.
  head_.resize(end + 2);
  left_ = Length();
  return head_.compare(0, 5, "HTTP/") == 0;
}

int WebRequest::Status() const {
  // Without a space, as before Ask, this points at the closing zero, and the status is 0.
  return std::atoi(head_.c_str() + std::min(head_.find(' '), head_.size()));
}

std::optional<int64_t> WebRequest::Length() const {
  // The leading line break ties the match to the start of a line, so "X-Content-Length:" isn't
  // taken for it. Letter case is ignored, as in header names generally.
  constexpr char kLength[] = "\r\nContent-Length:";
  const char* line = strcasestr(head_.c_str(), kLength);
  if (!line) return {};
  return std::strtoll(line + std::strlen(kLength), nullptr, 10);
}

// With 5 bytes announced and "he" in rest_, the first call gives "he" and leaves 3. If "llo!!"
// comes next, it is cut to "llo", and the call after that gives the empty piece that marks the
// end.
bool WebRequest::Read(std::string& piece) {
  piece.clear();
  if (left_ == 0) return true;
  piece.swap(rest_);
  if (piece.empty() && !connection_->Read(piece)) return false;
  // With no announced length, the server's closing is the end; with one, an empty piece at this
  // point means that content is lacking.
  if (!left_) return true;
  if (piece.empty()) return false;
  piece.resize(std::min<uint64_t>(piece.size(), uint64_t(*left_)));
  *left_ -= int64_t(piece.size());
  return true;
}

}  // namespace mac::host
