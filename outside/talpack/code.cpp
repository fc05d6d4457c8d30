#include "outside/talpack/code.h"

#include <fstream>

#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/texts.h"
#include "Dev/Foun/whole_file.h"
#include "mac/control/control.h"

namespace fs = ghc::filesystem;

namespace {

// The stamp by which readers find the version of a file (cmake/stamp.cpp).
std::string Stamp(const std::string& version) { return "mac-code-version=" + version + ";"; }

void WriteSigned(const fs::path& file, const std::string& content, Order& order) {
  if (!(std::ofstream(file, std::ios::binary) << content << std::flush))
    throw std::runtime_error("cannot write " + file.string());
  if (order.IsBad("unsigned")) return;
  const char* team = order.IsBad("foreign") ? "AAAAAAAAAA" : product::kSigningTeam;
  mac::control::Sign(file, team, product::CodeIdentifier(file.filename()));
  if (order.IsBad("changed")) {
    std::fstream changed(file, std::ios::binary | std::ios::in | std::ios::out);
    changed.seekp(static_cast<std::streamoff>(content.size() / 2));
    changed.put(static_cast<char>(content[content.size() / 2] ^ 1));
  }
}

}  // namespace

void AddLibrary(const Archive& archive, const std::string& loadName, const std::string& version,
                Order& order) {
  const fs::path link = OSAL::SystemUtilsImplMac::MakeNativePath(
      OSAL::SystemUtilsImplMac::GetCurrentExeDir() + L"/lib" + tp_strutils::UTF8ToWide(loadName) +
      L".dylib");
  std::error_code missing;
  const fs::path library = fs::canonical(link, missing);
  std::string content = ReadWholeFile(library).value_or("");
  if (missing || content.empty()) throw std::runtime_error("there is no " + link.string());

  if (!version.empty()) {
    // Readers take the first stamp that they find. A longer version has no room in its place.
    const size_t old = content.find("mac-code-version=");
    if (old != content.npos) content[old] = '-';
    content += Stamp(order.IsBad("version") ? "0.0.1" : version);
  }
  WriteSigned(archive / library.filename().string(), content, order);
}

void FillModule(const Archive& archive, const std::string& version, Order& order) {
  const std::string plugIn =
      order.function == "VARDEN" ? "VARDENLOGIC" : product::PlugInOf(order.function);
  for (const std::string& library : tp_strutils::Split(order.Get("libraries", plugIn), ','))
    AddLibrary(archive, library, version, order);
}

void FillInstaller(const Archive& archive, const std::string& version, Order& order) {
  WriteSigned(archive / "Orvenda_Talveron_Installer.pkg", Stamp(version), order);
}
