/*
 * Carries requests and answers over one socket, plain until Secure succeeds and through TLS from
 * then on: session_ decides for ReadMore, Write and the destructor. HasEnded serves both as the
 * pause between pieces and as the wait for the client's end. The socket is shut down here but not
 * closed.
 */
#include "outside/talserver/connection.h"

#include <poll.h>
#include <strings.h>
#include <sys/socket.h>

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "mac/clock.h"

using namespace std::chrono_literals;

Connection::~Connection() {
  if (session_) SSL_shutdown(session_.get());
  shutdown(socket_, SHUT_RDWR);
}

bool Connection::Secure(const std::string& certificateFile, const std::string& keyFile) {
  const std::unique_ptr<SSL_CTX, decltype(&SSL_CTX_free)> context(SSL_CTX_new(TLS_server_method()),
                                                                  SSL_CTX_free);
  if (SSL_CTX_use_certificate_file(context.get(), certificateFile.c_str(), SSL_FILETYPE_PEM) != 1 ||
      SSL_CTX_use_PrivateKey_file(context.get(), keyFile.c_str(), SSL_FILETYPE_PEM) != 1)
    return false;
  session_.reset(SSL_new(context.get()));
  SSL_set_fd(session_.get(), socket_);
  if (SSL_accept(session_.get()) == 1) return true;
  // Without a session the destructor sends no closing message, which OpenSSL forbids after a
  // failed handshake.
  session_.reset();
  return false;
}

bool Connection::ReadMore(std::string& text) {
  char buffer[16384];
  const ssize_t count = session_ ? SSL_read(session_.get(), buffer, sizeof buffer)
                                 : recv(socket_, buffer, sizeof buffer, 0);
  if (count > 0) text.append(buffer, static_cast<size_t>(count));
  return count > 0;
}

std::optional<Request> Connection::Read() {
  constexpr char kEnd[] = "\r\n\r\n", kLength[] = "\r\nContent-Length:";
  std::string text;
  size_t end;
  while ((end = text.find(kEnd)) == text.npos) {
    if (!ReadMore(text)) return {};
  }
  end += std::strlen(kEnd);
  // The last read may have brought the beginning of the body already.
  Request request{text.substr(0, end), text.substr(end), "", ""};

  // The leading line break in kLength makes it match only at the start of a line.
  const char* const length = strcasestr(request.head.c_str(), kLength);
  const size_t size = length ? std::strtoul(length + std::strlen(kLength), nullptr, 10) : 0;
  while (request.body.size() < size) {
    if (!ReadMore(request.body)) return {};
  }
  const size_t blank = request.head.find(' ');
  request.method = request.head.substr(0, blank);
  // In `GET /a.zip?x HTTP/1.1` the blank is at 3 and the `?` at 10, so 6 characters are taken:
  // `/a.zip`.
  request.path =
      request.head.substr(blank + 1, request.head.find_first_of(" ?\r", blank + 1) - blank - 1);
  return request;
}

bool Connection::Write(const std::string& text) {
  for (size_t done = 0; done < text.size();) {
    // The first piece leaves at once: three bytes at Drip's pace take 18 s.
    if (done > 0 && pace_.pause > 0s && HasEnded(pace_.pause)) return false;
    const size_t size = std::min(text.size() - done, pace_.piece);
    const ssize_t count = session_ ? SSL_write(session_.get(), &text[done], static_cast<int>(size))
                                   : send(socket_, &text[done], size, MSG_NOSIGNAL);
    if (count <= 0) return false;
    done += static_cast<size_t>(count);
  }
  return true;
}

void Connection::Reset() {
  const sockaddr nobody{AF_UNSPEC, {}};
  connect(socket_, &nobody, sizeof nobody);  // the socket's way to break off
  // Dropped without SSL_shutdown, so the destructor finds no session to close.
  session_.reset();
}

void Connection::AwaitEnd() {
  while (!HasEnded(1h)) {
  }
}

bool Connection::HasEnded(std::chrono::milliseconds after) const {
  const mac::Deadline deadline(after);
  while (deadline.Left().count() > 0) {
    // Without POLLIN, unread data does not count as an end.
    pollfd client{socket_, POLLRDHUP, 0};
    if (poll(&client, 1, 20) > 0) return true;
  }
  return false;
}
