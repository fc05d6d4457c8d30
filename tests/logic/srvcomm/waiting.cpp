// Servers that don't answer, don't end, or go away: each exchange ends in time, and the process
// goes on.

#include <gtest/gtest.h>

#include "Dev/BL/SRVCOMM/report_client.h"
#include "mac/clock.h"
#include "tests/logic/srvcomm/maker.h"
#include "tests/support/log_records.h"
#include "tests/support/patience.h"

using namespace std::chrono_literals;

namespace {

// Gives clients short limits and lets them meet servers that hang, drip or break off, to see that
// each call returns with the right error. Most servers are real TLS ones; where no handshake may
// happen, LeadTo turns the usual address to a bare listener instead. OwnMaker has to come first,
// since LeadTo changes the Mac that it sets up. The last test uses a client with its usual limits,
// which only the stop flag can end early.
TlsUse Impatient(std::chrono::milliseconds connecting = 10s) {
  return {L"SRVCOMM", L"Policy", true, false, nullptr, {connecting, 100ms, 2s, 1000}};
}

// Rounds up, so that a time just over a limit can't pass for one within it.
std::chrono::milliseconds Took(const std::function<void()>& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::ceil<std::chrono::milliseconds>(std::chrono::steady_clock::now() - start);
}

// The client still asks for the usual host and port 443; the played Mac leads it to this local
// port.
void LeadTo(const std::string& port) {
  mac::control::Run({"set", "net.hosts", "{\"" + std::string(kHost) + ":443\":" + port + "}"});
}

// Another CA file wouldn't help, so it isn't tried.
TEST(Connect, GivesUpAtOnceWithoutAServer) {
  const OwnMaker maker;
  // Three CA files are there, so a count of 1 shows that the client stopped after the first.
  const auto failures = [](const std::string& text) {
    int count = 0;
    for (const std::string& record : LogRecords()) count += record.find(text) != record.npos;
    return count;
  };

  // The system completes the connection for a listening socket, but nobody answers the handshake.
  // That counts as a certificate error, not as a missing server.
  const Listener silent;
  LeadTo(silent.port);
  EXPECT_EQ(TlsClient(Impatient(200ms), nullptr).Connect(kHost, 443), eSSL_ERR_CERTIFICATE);
  EXPECT_EQ(failures("SSL connect Error: [0] ok"), 1);

  // The listener is gone at the end of this statement, so its port refuses the connection that
  // follows.
  LeadTo(std::make_unique<Listener>()->port);  // nobody there any more
  EXPECT_EQ(TlsClient(Impatient(200ms), nullptr).Connect(kHost, 443), eSSL_ERR_CONNECTION);
  EXPECT_EQ(failures("connect() Error"), 1);

  // Names under "invalid" are reserved and never lead to a host.
  EXPECT_EQ(TlsClient(Impatient(200ms), nullptr).Connect("nobody.invalid", 443),
            eSSL_ERR_HOST_LOOKUP);
  EXPECT_EQ(failures("Failed to get ip address by host name"), 1);
}

TEST(Connect, EachCaFileHasItsOwnTimeWithASlowServer) {
  const OwnMaker maker;
  const TlsServer server(
      kHost, maker.Certificate(), [](SSL&) {}, 800ms);
  // Three handshakes of 800 ms take 2.4 s, more than the 2 s given here, so the third succeeds
  // only if the time starts anew for each file. The limit for the whole is raised so that it
  // doesn't end the attempt first.
  TlsUse use = Impatient(2s);
  use.limits.whole = kPatience;
  EXPECT_EQ(TlsClient(use, nullptr).Connect(kHost, 443), eSSL_OK) << "with the third of them";
}

// However soon it does: the connection may stand for no longer than it takes to notice.
TEST(Connect, AServerThatBreaksOffWasThere) {
  const OwnMaker maker;
  const Listener listener;
  LeadTo(listener.port);
  // Many times, because it is a matter of luck whether the break comes before the client has
  // noticed its connection.
  constexpr int kTimes = 20;
  std::thread server([&] {
    // Await has a limit, so a client that never comes can't keep the thread from being joined.
    for (int i = 0; i < kTimes && listener.Await(kPatience); ++i) {
      const auto client = listener.Accept();
      const sockaddr nobody{AF_UNSPEC, {}};
      connect(client.Number(), &nobody, sizeof nobody);  // the socket's way to break off
    }
  });
  for (int i = 0; i < kTimes; ++i)
    EXPECT_EQ(TlsClient(Impatient(), nullptr).Connect(kHost, 443), eSSL_ERR_CERTIFICATE);
  server.join();
}

TEST(Recv, EndsWhateverTheServerDoes) {
  const OwnMaker maker;
  // The dripping server sends a byte every 50 ms, for 5 s in all, so a limit on silence alone
  // wouldn't end it.
  const struct {
    const char* what;
    TlsServer::Serve serve;
  } kCases[] = {
      {"silent", [](SSL&) { std::this_thread::sleep_for(300ms); }},
      {"a byte now and then",
       [](SSL& client) {
         for (int i = 0; i < 100 && SSL_write(&client, "x", 1) == 1; ++i)
           std::this_thread::sleep_for(50ms);
       }},
      {"more than anybody wants", Answering(std::string(2000, 'x'))},
      {"gone before it has read",
       [](SSL& client) {
         // With a linger time of 0, closing resets the connection instead of ending it in order;
         // the quiet shutdown leaves out TLS's own farewell as well.
         const linger now{1, 0};
         setsockopt(SSL_get_fd(&client), SOL_SOCKET, SO_LINGER, &now, sizeof now);
         SSL_set_quiet_shutdown(&client, 1);
       }},
  };
  for (const auto& given : kCases) {
    const TlsServer server(kHost, maker.Certificate(), given.serve);
    TlsClient client(Impatient(), nullptr);
    ASSERT_EQ(client.Connect(kHost, 443), eSSL_OK);
    std::string answer = "as it was";
    // Either call may be the one to fail, as a server that has gone can be noticed while sending.
    // The text must stay untouched in both cases.
    EXPECT_FALSE(client.Send("Content-Length: 0\r\n\r\n") && client.Recv(answer)) << given.what;
    EXPECT_EQ(answer, "as it was");
  }
}

TEST(RevocationList, IsNotWaitedForWithoutEnd) {
  const OwnMaker maker;
  // Writing over the file keeps its permissions, so it can still be run.
  std::ofstream(maker.libraries / "filefetcher") << "#!/bin/sh\nexec sleep 100\n";
  const TlsServer server(kHost, maker.Certificate({kHost, 1, kLists}), [](SSL&) {});
  TlsClient client(Impatient(), maker.platform.get());
  ASSERT_EQ(client.Connect(kHost, 443), eSSL_OK);
  EXPECT_EQ(client.Verify_Certificate(kHost), eSSL_ERR_CRL);
}

TEST(StopFlag, EndsAllThatWaits) {
  const OwnMaker maker;
  std::ofstream(maker.libraries / "filefetcher") << "#!/bin/sh\nexec sleep 100\n";
  std::atomic<bool> stop{false};
  // Raises the flag 50 ms after the work has begun. The work must then fail well before its own
  // limit, and the thread is joined before the next round clears the flag again.
  const auto soon = [&](const std::function<bool()>& work) {
    stop = false;
    std::thread later([&] {
      std::this_thread::sleep_for(50ms);
      stop = true;
    });
    EXPECT_LT(Took([&] { EXPECT_FALSE(work()); }), 9s) << "by itself it takes 10";
    later.join();
  };

  const Listener silent;
  LeadTo(silent.port);
  soon([&] { return telemetry::OpenSSLMgr(nullptr, &stop).Connect(kHost, 443); });

  std::atomic<bool> ended{false};
  // Holds the connection open, so that Verify_Certificate is left waiting for the fetcher and not
  // cut short by the server.
  const TlsServer server(kHost, maker.Certificate({kHost, 1, kLists}), [&](SSL&) {
    while (!ended) std::this_thread::sleep_for(1ms);
  });
  telemetry::OpenSSLMgr client(maker.platform.get(), &stop);
  // Still set from the round before; it would end this Connect too.
  stop = false;
  ASSERT_TRUE(client.Connect(kHost, 443));
  std::string answer;
  soon([&] { return client.Verify_Certificate(kHost); });
  // Lets the server's loop end; without it the loop would go on for ever.
  ended = true;
}

}  // namespace
