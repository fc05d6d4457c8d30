// Questions of the desktop application to its host, which need no service:
//
//   const host = require('hostutils.node');
//   host.getBSDName('/Volumes/Backup');   // "disk4s1"
//
// Each answers at once, on the thread that asks, and keeps nothing. An argument that is no text
// throws.

#include <napi.h>

#include <algorithm>
#include <vector>

#include "Dev/Foun/encoding.h"
#include "Dev/Foun/host.h"
#include "mac/disks.h"
#include "mac/process.h"

namespace {

using Info = Napi::CallbackInfo;

// ---- Texts for the service ----

// Scrambled, as the service expects passwords. No plain copy stays behind.
std::string EncryptAndBase64Encode(const Info& info) {
  const Napi::Value text = info[0];
  size_t length = 0;
  if (napi_get_value_string_utf8(info.Env(), text, nullptr, 0, &length) != napi_ok)
    throw Napi::TypeError::New(info.Env(), "A string was expected");
  std::vector<unsigned char> bytes(length + 1);  // with a zero behind it
  napi_get_value_string_utf8(info.Env(), text, reinterpret_cast<char*>(bytes.data()), bytes.size(),
                             nullptr);
  bytes.pop_back();
  std::string scrambled;
  tp_encoder::Base64Encode(scrambled, tp_cipher::Encryption(std::move(bytes)));
  return scrambled;
}

// ---- The host and the application ----

// Without its line feeds.
std::string Output(const std::string& command) {
  std::string output = mac::ShellOutput(command).value_or("");
  output.erase(std::remove(output.begin(), output.end(), '\n'), output.end());
  return output;
}

std::string GetOSInfo(const Info&) {
  return R"({"OSName":")" + OSAL::SystemUtilsImplMac::GetOSName() + R"(","OSBuild":")" +
         Output("sw_vers -buildVersion") + R"(","OSArch":")" + Output("arch") + "\"}";
}

// Of the installed application, which need not be the one that runs.
std::string GetAppVersion(const Info&) {
  std::string version =
      Output(R"(cat ~/Library/Application\ Support/Orvenda/Orvenda\ Talveron/OrvendaTalveron.app/)"
             R"(Contents/Info.plist | grep -A1 CFBundleShortVersionString | grep string | )"
             R"(sed 's/<[^>]*>//g')");
  return tp_strutils::TrimStr(version);
}

// ---- Paths ----

std::string Text(const Info& info) { return info[0].As<Napi::String>(); }

// The device of the volume on which the path lies; empty without such a path.
std::string GetBSDName(const Info& info) {
  constexpr char kDevices[] = "/dev/";
  mac::StatFs volume;
  if (!mac::statfs(Text(info), volume)) return "";
  const std::string& source = volume.f_mntfromname;
  return source.rfind(kDevices, 0) == 0 ? source.substr(sizeof kDevices - 1) : source;
}

bool IsSelectedFolderHidden(const Info& info) {
  const std::string path = Text(info);
  const bool isDotted = path.compare(path.find_last_of("/\\") + 1, 1, ".") == 0;
  return isDotted || mac::IsHidden(path);
}

// ---- Questions of other platforms ----

bool No(const Info&) { return false; }
std::string Nothing(const Info&) { return ""; }
bool IsDirectoryJunction(const Info& info) {
  Text(info);  // throws without a path
  return false;
}

// ---- The module ----

template <auto answer>
void Add(Napi::Object exports, const char* name) {
  const auto function = [](const Info& info) {
    return Napi::Value::From(info.Env(), answer(info));
  };
  exports.Set(name, Napi::Function::New(exports.Env(), function, name));
}

Napi::Object Init(Napi::Env, Napi::Object exports) {
  Add<No>(exports, "amIAlreadyRunningGlobally");
  Add<No>(exports, "amIAlreadyRunning");
  Add<Nothing>(exports, "getOSFontPath");
  Add<No>(exports, "isWindows8OrGreater");
  Add<No>(exports, "isWindows10OrGreater");
  Add<EncryptAndBase64Encode>(exports, "encrypt");
  Add<IsDirectoryJunction>(exports, "isDirJunctionType");
  Add<GetOSInfo>(exports, "getOSInfo");
  Add<GetAppVersion>(exports, "getAppVersion");
  Add<No>(exports, "isAppElevationRequired");
  Add<IsSelectedFolderHidden>(exports, "isSelectedFolderHidden");
  Add<GetBSDName>(exports, "getBSDName");
  return exports;
}

}  // namespace

NODE_API_MODULE(hostutils, Init)
