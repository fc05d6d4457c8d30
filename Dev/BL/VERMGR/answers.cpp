#include "Dev/BL/VERMGR/answers.h"

#include <optional>

#include "Dev/BL/SRVCOMM/tls_client.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/installation.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/link.h"

namespace {

// The answers are only read, so a member that is missing is null and reads as an empty value. A
// member of another type than the one asked for throws.
using Json::Value;

// The members whose names are settled between this installation and the server.
std::string MemberName(const char* setting) { return InstallationText(setting).value_or(""); }

std::string Text(const Value& object, const std::string& member) {
  return object[member].asString();
}

// An answer has no more drives, functions, notices or links than this, those of all its drives
// together.
constexpr size_t kMostEntries = 1000;

// Runs `read` on the text if `isAnswer` says that it is one. `which` is its number in the log.
template <class IsAnswer, class Read>
bool Parse(const std::string& text, const char* which, IsAnswer isAnswer, Read read) {
  constexpr char kFunction[] = "ParseJsonString";
  return AtBoundary(L"VERMGR", kFunction, false, [&] {
    // It may come from a file.
    const std::optional<Value> answer =
        text.size() > TlsLimits().answer ? std::nullopt : ParseJson(text);
    if (answer && isAnswer(*answer)) {
      read(*answer);
      return true;
    }
    TP_LOG_AS(kFunction, L"VERMGR", Failure,
              L"Fail to parsing " << which << L" data_" << (answer ? 2 : 1));
    return false;
  });
}

bool TellsOfNews(const Value& answer) {
  return answer.size() != 0 && answer["NOTICELIST"].size() <= kMostEntries &&
         answer["FUNCLINKS"].size() <= kMostEntries;
}

// A server's error text is JSON, too, and may come with status 200.
bool TellsOfFeatures(const Value& answer) {
  if (!answer.isObject()) return false;
  const Value &common = answer["COMMON"], &drives = answer["SSDLIST"];
  const auto fits = [](const Value& list) { return list.isNull() || list.isArray(); };
  if (!fits(common) || !fits(drives) || (common.isNull() && drives.isNull())) return false;
  size_t functions = common.size(), notices = answer["COMPNOTICE"].size();
  for (const Value& drive : drives) {
    functions += drive["SSDFUNCLIST"].size() + drive["EXCEPTFUNCLIST"].size();
    notices += drive["SSDCOMPNOTICE"].size();
  }
  return drives.size() <= kMostEntries && functions <= kMostEntries && notices <= kMostEntries;
}

template <class Record>
std::vector<Record> List(const Value& entries, Record (*read)(const Value&)) {
  std::vector<Record> records;
  for (const Value& entry : entries) records.push_back(read(entry));
  return records;
}

BaseFunctionInfo CommonFunction(const Value& entry) {
  BaseFunctionInfo function;
  function.func = Text(entry, "FUNCNAME");
  function.name = Text(entry, "ORINAME");
  function.version = Text(entry, "VER");
  function.notice = Text(entry, "NOTICE");
  function.onlyBL = entry["ONLYBL"].asBool();
  return function;
}

// True, or "true".
bool FunctionAlarm(const Value& entry) { return Text(entry, "BALLOON") == "true"; }

BaseFunctionInfo DriveFunction(const Value& entry) {
  BaseFunctionInfo function = CommonFunction(entry);
  function.balloonAlarmAvail = FunctionAlarm(entry);
  return function;
}

R2::BaseSystemNoticeInfo SystemNotice(const Value& entry) {
  return {Text(entry, "ITEM"),     Text(entry, "CHECK"),   Text(entry, "LANGUAGE"),
          Text(entry, "FEEDBACK"), entry["LEVEL"].asInt(), entry["BALLOON"].asBool()};
}

R2::ExceptFuncInfo ExceptFunction(const Value& entry) {
  return {Text(entry, "ORINAME"), Text(entry, "FUNCNAME")};
}

// A limit below zero makes the answer unreadable.
int32_t Temperature(const Value& value) {
  value.asUInt();
  return value.asInt();
}

// In the order of R2::SSDInfo::benchProfile.
constexpr const char* kBenchProfile[] = {
    "SRCHUNKSIZE",   "SRQUEUEDEPTH",  "SRTHREADCOUNT", "SWCHUNKSIZE",   "SWQUEUEDEPTH",
    "SWTHREADCOUNT", "RRCHUNKSIZE",   "RRQUEUEDEPTH",  "RRTHREADCOUNT", "RWCHUNKSIZE",
    "RWQUEUEDEPTH",  "RWTHREADCOUNT", "MEASURECOUNT",  "SANDBOXSIZE"};

void ReadPerformance(const Value& entry, R2::SSDInfo& drive) {
  const Value& reference = entry["PB"];
  if (reference.isObject() && reference.isMember("SR")) {
    drive.sequentialRead = reference["SR"].asInt();
    drive.sequentialWrite = reference["SW"].asInt();
    drive.randomRead = reference["RR"].asInt();
    drive.randomWrite = reference["RW"].asInt();
  }
  const Value& profile = entry["BMPROFILE"];
  if (profile.isObject() && profile.isMember(kBenchProfile[0])) {
    for (size_t i = 0; i < drive.benchProfile.size(); ++i)
      drive.benchProfile[i] = profile[kBenchProfile[i]].asInt();
  }
}

R2::SSDInfo Drive(const Value& entry) {
  R2::SSDInfo drive;
  drive.functions = List(entry["SSDFUNCLIST"], DriveFunction);
  ReadPerformance(entry, drive);
  drive.warningTemperature = Temperature(entry["TEMP"]["WARNTEMP"]);
  drive.criticalTemperature = Temperature(entry["TEMP"]["CRITICALTEMP"]);
  drive.notices = List(entry["SSDCOMPNOTICE"], SystemNotice);
  drive.exceptFunctions = List(entry["EXCEPTFUNCLIST"], ExceptFunction);
  drive.firmwareRevision = Text(entry, "FW");
  drive.serialNumber = Text(entry, "SN");
  drive.isOrvenda = entry["ORVENDA"].asBool();
  drive.genuine = entry["GENUINE"].asInt();
  return drive;
}

Value FunctionObject(const BaseFunctionInfo& function) {
  Value object;
  object["FUNCNAME"] = function.func;
  object["ORINAME"] = function.name;
  object["VER"] = function.version;
  object["URL"] = function.url;
  object["NOTICE"] = function.notice;
  return object;
}

}  // namespace

bool R1::ParseJsonString(const std::string& text) {
  return Parse(text, "1st", TellsOfNews, [&](const Value& answer) {
    R1 read;
    const Value& module = answer["LANGOBJ"];
    read.language.func = Text(module, "FUNCNAME");
    read.language.name = Text(module, "ORINAME");
    read.language.version = Text(module, "VER");
    read.language.url = Text(module, "URL");
    read.language.hash = Text(module, "HASH");
    read.language.notice = Text(module, "NOTICE");
    for (const Value& entry : answer["NOTICELIST"]) {
      read.notices.push_back({Text(entry, "ITEM"), Text(entry, "VER"), Text(entry, "LANGUAGE"),
                              Text(entry, "CONTNT")});
    }
    for (const Value& entry : answer["FUNCLINKS"])
      read.funcLinks.push_back(
          {Text(entry, "NAME"), Text(entry, "VER"), OpenableLink(Text(entry, "URL"))});
    *this = std::move(read);
  });
}

std::string R1::MakeJsonFunctionObjectForFM() const {
  Value message;
  message["MSG"] = "R1";
  Value function = FunctionObject(language);
  function["HASH"] = language.hash;
  message["VERINFOLIST"].append(function);
  return JsonText(message);
}

bool R2::ParseJsonString(const std::string& text) {
  return Parse(text, "2nd", TellsOfFeatures, [&](const Value& answer) {
    const std::string modelMember = MemberName("ModelMember");
    const std::string latestFirmwareMember = MemberName("LatestFirmwareMember");
    R2 read;
    read.installer = installer;
    for (const Value& entry : answer["COMMON"]) {
      if (Text(entry, "FUNCNAME") == "INSTALLER")
        read.installer = {Text(entry, "VER"), "", Text(entry, "NOTICE"), FunctionAlarm(entry)};
      else
        read.commonFunctions.push_back(CommonFunction(entry));
    }
    for (const Value& entry : answer["SSDLIST"]) {
      SSDInfo drive = Drive(entry);
      drive.model = Text(entry, modelMember);
      drive.latestFirmware = Text(entry, latestFirmwareMember);
      read.drives.push_back(std::move(drive));
    }
    read.notices = List(answer["COMPNOTICE"], SystemNotice);
    *this = std::move(read);
  });
}

std::string R2::MakeJsonFunctionObjectForFM() const {
  Value message;
  message["MSG"] = "R2";
  Value& functions = message["VERINFOLIST"];  // null, when there are none
  const auto append = [&](const std::vector<BaseFunctionInfo>& list) {
    for (const BaseFunctionInfo& function : list) {
      Value object = FunctionObject(function);
      object["ONLYBL"] = function.onlyBL;
      functions.append(object);
    }
  };
  append(commonFunctions);
  Value& list = message["SSDLISTINFO"];
  for (const SSDInfo& drive : drives) {
    append(drive.functions);
    Value object;
    object["SN"] = drive.serialNumber;
    object["FW"] = drive.firmwareRevision;
    object["LATESTFW"] = drive.latestFirmware;
    object["MODEL"] = drive.model;
    object["RBUF"] = 0u;  // the server says nothing of these
    object["TBW"] = object["PECYCLE"] = object["RESV"] = "";
    list.append(object);
  }
  return JsonText(message);
}

bool V1::Parse(const std::string& text) {
  const std::optional<Value> answer = ParseJson(text);
  if (!answer || !answer->isObject()) return false;
  const Value& message = *answer;
  if (message["MSG"].asString() != "V1") return false;
  const std::string packageKeyMember = MemberName("PackageKeyMember");
  for (const Value& entry : message["UPDATERES"]) {
    updates.push_back({entry["AVAIL"].asInt(), Text(entry, "FUNCNAME"), Text(entry, "ORINAME"),
                       Text(entry, "URL"), Text(entry, "HASH"), Text(entry, packageKeyMember),
                       Text(entry, "CURRENTVER"), Text(entry, "LATESTVER"), Text(entry, "SN")});
  }
  return true;
}
