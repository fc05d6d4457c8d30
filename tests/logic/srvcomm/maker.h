// The product with the maker's server: its certificate comes from the last of three CA files.

#pragma once

#include <fstream>

#include "Dev/BL/SRVCOMM/server_exchange.h"
#include "Dev/CPL/manager.h"
#include "Dev/Foun/loaded_library.h"
#include "Dev/Foun/whole_file.h"
#include "tests/support/installed_product.h"
#include "tests/support/tls_server.h"

inline constexpr char kHost[] = "policy.orvenda.example";
inline constexpr char kListFile[] = "orvenda.crl";
inline constexpr char kLists[] = "URI:http://files.orvenda.example/crl/orvenda.crl";

struct Maker : InstalledProduct {
  Maker() : InstalledProduct({"libHOSTOPS.dylib", "libnetcomm.dylib"}) {
    const char* const files[] = {"a.crt", "b.crt", "c.crt"};
    const certificates::Identity* const owners[] = {&stranger, &stranger, &authority};
    for (int i = 0; i < 3; ++i) std::ofstream(libraries / files[i]) << owners[i]->Pem();

    // Downloads a file that the test has put into `served`, and notes its address.
    const ghc::filesystem::path fetcher = libraries / "filefetcher";
    std::ofstream(fetcher) << "#!/bin/sh\necho \"$1\" >>\"$MAC_MACHINE/fetched\"\n"
                              "exec cp \"$MAC_MACHINE/served/${1##*/}\" \"$2\"\n";
    ghc::filesystem::permissions(fetcher, ghc::filesystem::perms::owner_all);
    ghc::filesystem::create_directory(served);
  }

  certificates::Identity Certificate(certificates::Wanted wanted = {kHost}) const {
    return Issue(wanted, &authority);
  }
  void Serve(const std::string& list) const { std::ofstream(served / kListFile) << list; }

  // How often a revocation list was asked for.
  int Fetched() const {
    std::ifstream file(machineFolder / "fetched");
    int count = 0;
    for (std::string line; std::getline(file, line);) ++count;
    return count;
  }

  const certificates::Identity authority = certificates::Issue({"Maker"});
  const certificates::Identity stranger = certificates::Issue({"Stranger"});
  const ghc::filesystem::path machineFolder = std::getenv("MAC_MACHINE");
  const ghc::filesystem::path served = machineFolder / "served";
  const ghc::filesystem::path keptList = product / kListFile;
  const Loaded<ICPLManager> platform =
      LoadObject<CreatePlatformManagerFunction>("HOSTOPS", "CreateNew_CPL_Manager");
};

// On a Mac of the test's own.
struct OwnMaker : private mac::control::TestMachine, Maker {};

// Answers each request with this text.
inline TlsServer::Serve Answering(std::string response) {
  return [response = std::move(response)](SSL& client) {
    TlsServer::Read(client);
    TlsServer::Write(client, response);
  };
}
