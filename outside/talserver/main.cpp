// talserver CATALOGUE: the maker's servers, on free ports of this host that the machine's host
// table leads to. It prints a line when they are ready, and runs until SIGTERM, or until the
// machine has gone. It is none of the machine's programs, and so lives through its reboots.
//
// talserver --make-pki FOLDER: draws the certificates (certificates.h), at build time, unless they
// are there: what is installed trusts only these. Who changes how they are drawn deletes the
// folder.
//
// offers.h tells what a catalogue is, faults.h what can go wrong.

#include <arpa/inet.h>
#include <poll.h>
#include <signal.h>
#include <sys/signalfd.h>
#include <sys/socket.h>

#include <atomic>
#include <cstdio>
#include <list>
#include <stdexcept>
#include <thread>

#include "mac/machine/files.h"
#include "mac/machine/machine.h"
#include "outside/talserver/certificates.h"
#include "outside/talserver/exchange.h"
#include "outside/talserver/faults.h"
#include "outside/talserver/servers.h"

namespace fs = ghc::filesystem;
namespace machine = mac::machine;
using machine::Descriptor;

namespace {

const fs::path kCertificates = CERTIFICATES;

std::string CertificateOf(const ServerName& server) {
  const Flaws flaws("tls", {server.host, ShortName(server)});
  for (const std::string flaw : kCertificateFlaws) {
    if (flaws.Has(flaw)) return kCertificates / (server.host + ("." + flaw) + ".pem");
  }
  return kCertificates / (server.host + std::string(".pem"));
}

void Serve(int socket, const ServerName& server, const fs::path& catalogue) try {
  Connection client(socket);
  const Flaws flaws("server", {ShortName(server)});
  if (flaws.Has("reset")) return client.Reset();
  if (flaws.Has("silent")) return client.AwaitEnd();
  if (flaws.Has("trickle")) client.Trickle();
  if (!server.isSecure || client.Secure(CertificateOf(server), kCertificates / "server.key"))
    Serve(client, catalogue, kCertificates / "crl");
} catch (const std::exception& error) {
  std::fprintf(stderr, "talserver: %s\n", error.what());
}

// Connections that are being served, each on a thread of its own.
class Clients {
 public:
  ~Clients() {
    for (Client& client : clients_) shutdown(client.socket.Number(), SHUT_RDWR);
    for (Client& client : clients_) client.thread.join();
  }

  void Add(Descriptor socket, const ServerName& server, const fs::path& catalogue) {
    clients_.remove_if([](Client& client) {
      if (client.hasEnded) client.thread.join();
      return client.hasEnded.load();
    });
    Client& client = clients_.emplace_back();
    client.socket = std::move(socket);
    client.thread = std::thread([&client, &server, &catalogue] {
      Serve(client.socket.Number(), server, catalogue);
      client.hasEnded = true;
    });
  }

 private:
  struct Client {
    Descriptor socket;
    std::atomic<bool> hasEnded{false};
    std::thread thread;
  };
  std::list<Client> clients_;
};

class Listener {
 public:
  Listener() : socket_(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t length = sizeof address;
    auto* const any = reinterpret_cast<sockaddr*>(&address);
    if (bind(socket_.Number(), any, length) != 0 || listen(socket_.Number(), SOMAXCONN) != 0 ||
        getsockname(socket_.Number(), any, &length) != 0)
      throw std::runtime_error("cannot listen");
    port = ntohs(address.sin_port);
  }

  pollfd Waiting() const { return {socket_.Number(), POLLIN, 0}; }
  Descriptor Accept() const { return Descriptor(accept(socket_.Number(), nullptr, nullptr)); }

  int port;

 private:
  Descriptor socket_;
};

// The machine's way to the servers.
void Enter(const std::vector<int>& ports) {
  machine::Change([&](machine::Database&) {
    mac::Value hosts = machine::Setting("net.hosts");
    for (size_t i = 0; i < ports.size(); ++i)
      hosts.set(kServers[i].host + (":" + std::to_string(kServers[i].port)), ports[i]);
    machine::Set("net.hosts", hosts);
  });
}

bool HasMachine() { return fs::exists(machine::Folder() + "/machine.db"); }

void Run(const fs::path& catalogue) {
  sigset_t end;
  sigemptyset(&end);
  sigaddset(&end, SIGTERM);
  sigaddset(&end, SIGINT);
  sigprocmask(SIG_BLOCK, &end, nullptr);
  signal(SIGPIPE, SIG_IGN);
  const Descriptor ended(signalfd(-1, &end, SFD_CLOEXEC));

  const Listener listeners[std::size(kServers)];
  std::vector<int> ports;
  std::vector<pollfd> waiting;
  for (const Listener& listener : listeners) {
    ports.push_back(listener.port);
    waiting.push_back(listener.Waiting());
  }
  waiting.push_back({ended.Number(), POLLIN, 0});
  Enter(ports);
  std::puts("talserver is ready");
  std::fflush(stdout);

  Clients clients;
  while (HasMachine()) {
    if (poll(waiting.data(), waiting.size(), 300) <= 0) continue;
    if (waiting.back().revents != 0) break;
    for (size_t i = 0; i < ports.size(); ++i) {
      if (waiting[i].revents != 0) clients.Add(listeners[i].Accept(), kServers[i], catalogue);
    }
  }
  // Nobody listens there: another program may soon get these ports.
  if (HasMachine()) Enter(std::vector<int>(ports.size(), 1));
}

}  // namespace

int main(int count, char** arguments) try {
  if (count == 3 && arguments[1] == std::string("--make-pki")) {
    const fs::path folder = arguments[2], unfinished = folder.string() + ".new";
    if (fs::exists(folder)) return 0;
    MakeCertificates(unfinished);
    fs::rename(unfinished, folder);
  } else if (count == 2) {
    Run(arguments[1]);
  } else {
    throw std::runtime_error("usage: talserver CATALOGUE | --make-pki FOLDER");
  }
  return 0;
} catch (const std::exception& error) {
  std::fprintf(stderr, "talserver: %s\n", error.what());
  return 1;
}
