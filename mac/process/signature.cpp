// Signatures of files and bundles, and the identity that they give to a running program.
//
// A bundle's list, Contents/_CodeSignature/CodeResources, has a line for each of its files: the
// SHA-256 digest, two blanks, the path in the bundle. The list is itself a signed file.

#include <filesystem>
#include <fstream>
#include <map>
#include <mutex>
#include <stdexcept>

#include "mac/bundle.h"
#include "mac/control/control.h"
#include "mac/machine/files.h"
#include "mac/machine/machine.h"
#include "mac/machine/places.h"
#include "mac/machine/texts.h"
#include "mac/signing/trailer.h"

namespace mac {
namespace {

namespace fs = std::filesystem;

constexpr char kList[] = "Contents/_CodeSignature/CodeResources";

struct Identity {
  std::string team, identifier;
};

// None if the file has no payload that the public key confirms. The names are read only after that
// check, so they come from the signed payload.
std::optional<Identity> Signer(std::string_view file) {
  std::optional<std::string> payload = signing::SignedPayload(file, machine::kSigningPublicKey);
  if (!payload) return {};
  Value signer = machine::FromJson(*payload);
  return Identity{signer["team"].asString(), signer["identifier"].asString()};
}

// Compares names only and follows no links, so both paths must be canonical. From /a, /a/b is "b"
// and inside, while /a-x is "../a-x" and outside.
bool Inside(const fs::path& path, const fs::path& folder) {
  fs::path way = path.lexically_relative(folder);
  return !way.empty() && *way.begin() != "..";
}

// None: a file cannot be read, or a link leads out of the bundle.
std::optional<std::string> ListOf(const fs::path& bundle) {
  fs::path top = fs::canonical(bundle);
  std::map<std::string, std::string> digests;
  for (const fs::directory_entry& entry : fs::recursive_directory_iterator(top)) {
    // The iterator doesn't descend into linked folders, but a linked file is read through its
    // link, so its target must be in the bundle too. A link to nothing makes canonical throw.
    if (entry.is_symlink() && !Inside(fs::canonical(entry.path()), top)) return {};
    std::string path = entry.path().lexically_relative(top);
    // The list cannot hold its own digest; its own signature covers it. is_directory follows
    // links, so a link to a folder gets no line either.
    if (entry.is_directory() || path == kList) continue;
    std::optional<std::string> content = machine::ReadFile(entry.path());
    if (!content) return {};
    digests[path] = machine::LowerHex(signing::Digest(*content));
  }
  std::string list;
  // The map yields the paths sorted. Signing and verifying thus build the same text, whatever
  // order the folder is read in.
  for (const auto& [path, digest] : digests) list += digest + "  " + path + "\n";
  return list;
}

bool Verify(const fs::path& path, const std::string& team, const std::string& identifier) {
  bool isBundle = fs::is_directory(path);
  // A bundle is represented by its list: the signature, the fault and the signer are all looked up
  // there.
  std::optional<std::string> file = machine::ReadFile(isBundle ? path / kList : path);
  if (!file) return false;
  if (machine::Fault("signature", {machine::LowerHex(signing::Digest(*file))})) return false;
  std::optional<Identity> signer = Signer(*file);
  // An empty team is refused even if the payload names an empty team as well.
  if (!signer || team.empty() || signer->team != team || signer->identifier != identifier)
    return false;
  // The list is built anew from the files on disk, so one that was changed, added or removed since
  // signing makes the texts differ.
  return !isBundle || ListOf(path) == signing::Unsigned(*file);
}

std::mutex ownMutex;
// Outer none: not looked up yet. Inner none: looked up, and there is no identity. Guarded by
// ownMutex.
std::optional<std::optional<Identity>> own;  // of this process, once it has been looked up

}  // namespace

bool VerifyCode(const std::string& path, const std::string& team, const std::string& identifier) {
  try {
    return Verify(path, team, identifier);
  } catch (const std::exception&) {
    return false;
  }
}

// The first call reads and checks the running executable; later calls use the result, also if it
// was none. Team "T1" and identifier "org.app" give the application identifier "T1.org.app".
std::optional<std::string> TaskEntitlement(const std::string& key) {
  std::lock_guard lock(ownMutex);
  if (!own) {
    std::optional<std::string> program = machine::ReadFile("/proc/self/exe");
    own = program ? Signer(*program) : std::nullopt;
  }
  if (!*own) return {};
  const Identity& identity = **own;
  if (key == "com.apple.developer.team-identifier") return identity.team;
  if (key == "com.apple.application-identifier") return identity.team + "." + identity.identifier;
  return {};
}

namespace control {

void SetIdentity(const std::string& team, const std::string& identifier) {
  std::lock_guard lock(ownMutex);
  // An empty team stores an inner none: the process then counts as unsigned, and its executable is
  // not consulted.
  own = team.empty() ? std::optional<Identity>() : Identity{team, identifier};
}

void Sign(const std::string& path, const std::string& team, const std::string& identifier) {
  std::string payload =
      machine::Json(Value::dictionary({{"team", team}, {"identifier", identifier}}));
  std::string file = path;
  // The list records the files as they are now, so programs inside a bundle must be signed before
  // the bundle itself.
  if (fs::is_directory(path)) {
    std::optional<std::string> list = ListOf(path);
    if (!list) throw std::runtime_error("a link leads out of " + path);
    file = path + "/" + kList;
    fs::create_directories(fs::path(file).parent_path());
    // The temporary stream closes at the end of this statement, so the list is on disk before
    // SignFile opens it.
    std::ofstream(file) << *list;
  }
  std::optional<std::string> key = machine::ReadFile(machine::kSigningKey);
  if (!key || !signing::SignFile(file, payload, *key)) {
    throw std::runtime_error("cannot sign " + path);
  }
}

}  // namespace control
}  // namespace mac
