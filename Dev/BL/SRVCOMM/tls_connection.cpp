/*
 * Runs TLS over a non-blocking socket while OpenSSL itself sees two memory buffers, in_ and out_.
 * The constructor connects the socket, ties the session to the buffers and shakes hands.
 * Handshake, Write and Read all go through Run, which repeats an OpenSSL step, sends what it left
 * in out_ and feeds in_ from the socket until the step has what it needs. Await waits in short
 * slices, so a stop is noticed soon.
 */
#include "Dev/BL/SRVCOMM/tls_connection.h"

#include <fcntl.h>
#include <openssl/err.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>

#include "Dev/BL/SRVCOMM/tls_client.h"
#include "mac/clock.h"

namespace {

constexpr int kLongestChain = 4;
constexpr char kCiphers[] = "HIGH:!aNULL:!PSK:!SRP:!MD5:!RC4";
constexpr std::chrono::milliseconds kLook{100};  // how soon a stop is seen

// Not final, so the next CA file gets its turn, as when this one can't be loaded.
NoConnection NotSetUp(const char* reason) { return {reason, eSSL_ERR_INTERNAL, false}; }

TlsContext Trusting(const std::string& caFile) {
  TlsContext context(SSL_CTX_new(TLS_method()));
  if (!context) throw NotSetUp("SSL_CTX() Error");
  SSL_CTX_set_min_proto_version(context.get(), TLS1_2_VERSION);
  // Many a server closes the connection without TLS's own closing message.
  SSL_CTX_set_options(context.get(), SSL_OP_NO_COMPRESSION | SSL_OP_IGNORE_UNEXPECTED_EOF);
  SSL_CTX_set_verify_depth(context.get(), kLongestChain);
  SSL_CTX_set_verify(context.get(), SSL_VERIFY_PEER, nullptr);
  // Validity dates are judged by mac::Now(), not by the time OpenSSL would read for itself.
  X509_VERIFY_PARAM_set_time(SSL_CTX_get0_param(context.get()),
                             std::chrono::system_clock::to_time_t(mac::Now()));
  if (SSL_CTX_load_verify_locations(context.get(), caFile.c_str(), nullptr) != 1)
    throw NotSetUp("SSL_CTX_load_verify_locations() Error");
  return context;
}

// False: it took too long, or is no longer wanted.
bool Await(int socket, short event, const Waiting& waiting) {
  pollfd watched{socket, event, 0};
  for (;;) {
    const auto left = waiting.Left();
    // With 250 ms left it polls for 100, 100 and about 50. With none left it still looks once, so
    // what is already there isn't missed.
    const int ready = poll(&watched, 1, static_cast<int>(std::min(left, kLook).count()));
    if (ready > 0) return true;
    if (left.count() == 0 || (ready < 0 && errno != EINTR)) return false;
  }
}

bool ComesLater(int error) { return error == EAGAIN || error == EWOULDBLOCK || error == EINTR; }

}  // namespace

TlsConnection::Socket::Socket() : number(socket(AF_INET, SOCK_STREAM, 0)) {
  if (number < 0) throw NotSetUp("socket() Error");
  fcntl(number, F_SETFL, O_NONBLOCK);
}
TlsConnection::Socket::~Socket() { close(number); }

TlsConnection::TlsConnection(const sockaddr_in& address, const std::string& host,
                             const std::string& caFile, const Waiting& waiting)
    : context_(Trusting(caFile)) {
  ConnectSocket(address, waiting);

  session_.reset(SSL_new(context_.get()));
  if (!session_) throw NotSetUp("SSL_new() Error");
  if (SSL_set_cipher_list(session_.get(), kCiphers) != 1)
    throw NotSetUp("SSL_set_cipher_list() Error");
  in_ = BIO_new(BIO_s_mem());
  out_ = BIO_new(BIO_s_mem());
  // The session owns both buffers from here on and frees them. Handing them over before the null
  // check leaves none behind when only one could be made.
  SSL_set_bio(session_.get(), in_, out_);
  if (in_ == nullptr || out_ == nullptr) throw NotSetUp("Failed to set socket");
  SSL_set_tlsext_host_name(session_.get(), host.c_str());

  if (Run([&] { return SSL_connect(session_.get()); }, waiting, waiting.Left()) == 1) return;
  // A certificate that failed may pass with another CA file, so that failure isn't final.
  const long verified = SSL_get_verify_result(session_.get());
  // Without a verdict the server was silent, or spoke something else.
  throw NoConnection{"SSL connect Error", TlsClient::GetNetworkErrTypeByX509(verified),
                     verified == X509_V_OK, verified};
}

TlsConnection::~TlsConnection() {
  // Leaves the closing message in out_; the zero wait below sends just what the socket takes at
  // once.
  SSL_shutdown(session_.get());
  SendOut(Waiting(Waiting::Milliseconds(0)));
  ERR_clear_error();
}

void TlsConnection::ConnectSocket(const sockaddr_in& address, const Waiting& waiting) {
  const auto* to = reinterpret_cast<const sockaddr*>(&address);
  int error = connect(socket_.number, to, sizeof address) == 0 ? 0 : errno;
  // A non-blocking connect ends later: once the socket is writable, SO_ERROR holds the outcome.
  // After a timeout `error` is still EINPROGRESS and leads to the throw below.
  if (error == EINPROGRESS && Await(socket_.number, POLLOUT, waiting)) {
    socklen_t length = sizeof error;
    getsockopt(socket_.number, SOL_SOCKET, SO_ERROR, &error, &length);
  }
  // A server that has broken off already was there: the handshake tells.
  if (error != 0 && error != ECONNRESET)
    throw NoConnection{"connect() Error", eSSL_ERR_CONNECTION, true};
}

bool TlsConnection::Write(const std::string& data, const Waiting& waiting) {
  size_t written = 0;
  return data.empty() ||
         Run([&] { return SSL_write_ex(session_.get(), data.data(), data.size(), &written); },
             waiting, waiting.Left()) == 1;
}

TlsConnection::Came TlsConnection::Read(std::string& data, const Waiting& waiting,
                                        Waiting::Milliseconds silence) {
  char piece[16384];
  const int length =
      Run([&] { return SSL_read(session_.get(), piece, sizeof piece); }, waiting, silence);
  if (length > 0) {
    data.append(piece, static_cast<size_t>(length));
    return Came::Something;
  }
  // When Run gives -1 for lack of bytes, the session still wants to read, so that is Nothing and
  // not an end.
  const bool closed = SSL_get_error(session_.get(), length) == SSL_ERROR_ZERO_RETURN;
  return closed ? Came::TheEnd : Came::Nothing;
}

// Takes a step of OpenSSL's until it has what it needs, and carries its bytes. The step's result,
// or -1 when they don't arrive.
int TlsConnection::Run(const std::function<int()>& step, const Waiting& waiting,
                       Waiting::Milliseconds silence) {
  for (;;) {
    // SSL_get_error looks into the thread's error queue, so an old entry would be taken for this
    // step's failure.
    ERR_clear_error();
    const int result = step();
    const bool needsMore = SSL_get_error(session_.get(), result) == SSL_ERROR_WANT_READ;
    // Sent before any wait, since the server answers only what has reached it, and also after a
    // failed step, so that its alert gets out.
    if (!SendOut(waiting)) return -1;
    if (!needsMore) return result;
    if (!TakeIn(waiting.AtMost(silence))) return -1;
  }
}

// False: not all could be sent.
bool TlsConnection::SendOut(const Waiting& waiting) {
  char* data = nullptr;
  const long length = BIO_get_mem_data(out_, &data);
  // `data` points into out_, which is emptied only after the last byte. If 3000 of 5000 bytes go
  // at first, the next send starts at 3000 with 2000 left.
  for (long sent = 0; sent < length;) {
    const ssize_t more = send(socket_.number, data + sent, length - sent, MSG_NOSIGNAL);
    if (more >= 0) {
      sent += more;
    } else if (!ComesLater(errno) || !Await(socket_.number, POLLOUT, waiting)) {
      return false;
    }
  }
  (void)BIO_reset(out_);
  return true;
}

// False: nothing came in time, or the connection is broken.
bool TlsConnection::TakeIn(const Waiting& waiting) {
  char piece[16384];
  if (!Await(socket_.number, POLLIN, waiting)) return false;
  const ssize_t length = recv(socket_.number, piece, sizeof piece, 0);
  if (length > 0) return BIO_write(in_, piece, static_cast<int>(length)) == length;
  if (length < 0) return ComesLater(errno);
  BIO_set_mem_eof_return(in_, 0);  // the session now reads an end, no longer "not yet"
  return true;
}
