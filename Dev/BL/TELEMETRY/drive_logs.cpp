#include "Dev/BL/TELEMETRY/drive_logs.h"

#include <algorithm>
#include <cerrno>
#include <optional>

#include "Dev/BL/MODELLIST/model_list.h"
#include "Dev/Foun/boundary.h"
#include "Dev/Foun/encoding.h"
#include "Dev/Foun/json.h"
#include "Dev/Foun/loaded_library.h"

namespace {

constexpr wchar_t kModule[] = L"TELEMETRY";
constexpr size_t kLongestPiece = 0xF0000;  // characters

using Record = FITTelemetryInfo::FITTelemetryData;
using ModelsOf = void (IMODELLIST::*)(std::vector<TelemetryModelInfo>&);

struct Log {
  const char* id;
  bool isWhole;  // else the server wants its first page
};

// The logs that each kind of drive keeps. A drive belongs to the first kind that lists its model.
struct Kind {
  ModelsOf models;
  std::vector<Log> logs;
};
const std::vector<Kind> kKinds = {
    {&IMODELLIST::GetTelemetryTargetModel, {{"{4AAAA849-00D7-401F-9211-67B1F8E67BD0}", true}}},
    {&IMODELLIST::GetTelemetryQLS30TargetModel,
     {{"{83E6C153-175E-41BB-A3D2-7384D6F0D9CA}", true},    // enhanced health data
      {"{2EF40376-C8B6-45C1-B11D-ADC092FC4736}", true},    // extended
      {"{E10A5912-0F75-46D7-9018-756C4CD2EFF9}", true}}},  // the maker's own
    {&IMODELLIST::GetTelemetryQLS40TargetModel,
     {{"{B59E0DFE-7B61-44C4-8859-BD5ED69F3DA6}", false}}},
};

Loaded<IMODELLIST> ModelList() {
  const auto log = [function = __func__](Missing what) {
    if (what == Missing::kLibrary) {
      TP_LOG_AS(function, kModule, Failure,
                L"Failed to load library with error: 0x" << std::hex << errno);
    } else {
      TP_LOG_AS(function, kModule, Failure,
                L"Failed to " << (what == Missing::kFactory ? L"load" : L"get") << L" Model List");
    }
  };
  return LoadObject<CreateModelListFunction>("MODELLIST", "CreateNew_ModelList", log);
}

// The row's model is the beginning of the drive's; "*" in its firmware stands for any character.
bool IsMeant(const TelemetryModelInfo& row, const Record& drive) {
  const std::string& revision = drive.firmwareRevision;
  return drive.modelName.compare(0, row.model.size(), row.model) == 0 &&
         std::equal(row.firmware.begin(), row.firmware.end(), revision.begin(), revision.end(),
                    [](char mask, char letter) { return mask == '*' || mask == letter; });
}

bool IsListed(IMODELLIST& list, ModelsOf models, const Record& drive) {
  if (drive.modelName.empty() || drive.firmwareRevision.empty()) return false;
  std::vector<TelemetryModelInfo> rows;
  (list.*models)(rows);
  return std::any_of(rows.begin(), rows.end(),
                     [&](const TelemetryModelInfo& row) { return IsMeant(row, drive); });
}

std::string Base64(const std::vector<uint8_t>& bytes) {
  std::string text;
  tp_encoder::Base64Encode(text, bytes);
  return text;
}

// The record with this log in it; none when any of its pages can't be read.
std::optional<Record> WithLog(Record record, const Storage& storage, unsigned drive,
                              const Log& kind) {
  const auto log = storage.Make<ISILDevTelemetryLog>(drive, kind.id);
  if (!log) return {};
  std::vector<uint8_t> bytes;
  int64_t size = 0, offset = 0;
  do {
    if (log->ReadPage(static_cast<int32_t>(offset)) != 1) return {};
    if (offset == 0) {
      record.logVersion = log->GetVersion();
      if (kind.isWhole) size = log->GetSize();
    }
    const std::vector<uint8_t> page = log->GetData();
    bytes.insert(bytes.end(), page.begin(), page.end());
    offset += ISILDevTelemetryLog::kPageSize;
  } while (offset < size);
  record.data = Base64(bytes);
  return record;
}

bool CompressDump(std::vector<uint8_t>&) {
  TP_LOG(kModule, Failure, L"Not implemented yet");
  return false;
}

}  // namespace

std::string FITTelemetryInfo::FITTelemetryData::MakeJson() const {
  Json::Value record;
  record["SN"] = serialNumber;
  record["FR"] = firmwareRevision;
  record["RB"] = readBuffer;
  record["MN"] = modelName;
  record["FwTelemVer"] = logVersion;
  record["TalVer"] = applicationVersion;
  record["Data"] = data;
  record["CurrentIndex"] = currentIndex;
  record["TotalIndex"] = totalIndex;
  record["DumpID"] = dumpId;
  return JsonText(record);
}

std::vector<std::string> FITTelemetryInfo::GetAllTelemetryData() const {
  std::vector<std::string> texts;
  const auto models = ModelList();
  if (!models) return texts;
  if (!storage_) TP_LOG(kModule, Failure, L"Invalid ZOR object");
  for (unsigned i = 0; i < drives_.GetDiskCount(); ++i) {
    const auto drive = Identity(i);
    if (!drive) continue;
    const auto kind = std::find_if(kKinds.begin(), kKinds.end(), [&](const Kind& one) {
      return IsListed(*models, one.models, *drive);
    });
    if (kind == kKinds.end()) continue;
    for (const Log& log : kind->logs) {
      if (const auto record = WithLog(*drive, storage_, i, log))
        texts.push_back(record->MakeJson());
    }
  }
  return texts;
}

std::vector<std::string> FITTelemetryInfo::GetOneDeviceDumpData(unsigned disk) const {
  const auto failed = [](const wchar_t* reason) {
    TP_LOG_AS("GetDumpFromNVMeDeviceInbox", kModule, Failure, reason);
    TP_LOG_AS("GetOneDeviceDumpData", kModule, Failure, L"Failed to get log from device");
    return std::vector<std::string>();
  };
  auto drive = Identity(disk);
  if (!drive) return {};
  const auto models = ModelList();
  if (!models || !IsListed(*models, &IMODELLIST::GetHostInitInboxTargetModel, *drive)) return {};
  if (!storage_) return failed(L"Invalid ZOR object");
  const ISILDevIndex* index = nullptr;
  if (storage_.drives->GetDevIndex(&index, disk) != ZOR_OK)
    return failed(L"Failed to get device index");
  const auto log = storage_.Make<ISILDevHostInitLog>(disk);
  if (!log) return failed(L"Failed to get object");
  if (log->ReadDump() != 1) return failed(L"Failed to get log data");
  std::vector<uint8_t> dump = log->GetData();
  drive->logVersion = "dump_21h";
  if (!CompressDump(dump)) return failed(L"Failed to compress");
  return Base64EncodeAndSplitData(std::move(*drive), dump);
}

std::vector<std::string> FITTelemetryInfo::Base64EncodeAndSplitData(
    FITTelemetryData record, const std::vector<uint8_t>& log) {
  const std::string text = Base64(log);
  const size_t count = (text.size() + kLongestPiece - 1) / kLongestPiece;
  record.totalIndex = std::to_string(count);
  std::vector<std::string> texts;
  for (size_t i = 0; i < count; ++i) {
    record.currentIndex = std::to_string(i + 1);
    record.data = text.substr(i * kLongestPiece, kLongestPiece);
    texts.push_back(record.MakeJson());
  }
  return texts;
}

std::optional<FITTelemetryInfo::FITTelemetryData> FITTelemetryInfo::Identity(unsigned disk) const {
  const Owned<IDIComm> drive(drives_.GetNewDiskInfo_Common(disk));
  if (!drive) return {};
  FITTelemetryData record;
  record.serialNumber = drive->GetSerialNo();
  record.firmwareRevision = drive->GetFWRevision();
  record.readBuffer = drive->GetReadBuffer();
  record.modelName = drive->GetModelName();
  record.applicationVersion = applicationVersion_;
  return record;
}
