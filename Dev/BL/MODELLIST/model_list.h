// The model lists: drives that certain functions are meant for.
//
//   const auto models = LoadObject<CreateModelListFunction>("MODELLIST", "CreateNew_ModelList");
//   std::vector<TelemetryModelInfo> targets;
//   if (models) models->GetTelemetryTargetModel(targets);
//
// A row's model text is the beginning of the names that it means, letter by letter. Its firmware
// mask is as long as the revisions that it means, and "*" (in the drive-acceleration list "?")
// stands for any one character.

#pragma once

#include <string>
#include <vector>

struct VARDENModelInfo {
  std::wstring model;  // without the maker's name
};

struct VARDENFirmwareInfo {
  std::wstring firmware;
};

struct SecureEraseModelInfo {
  std::wstring model, firmware;
};

struct TelemetryModelInfo {
  std::string model, firmware;
};

// Ends with Release, never with delete. Each operation replaces what the list held. Any thread may
// call.
class IMODELLIST {
 public:
  virtual ~IMODELLIST() = default;
  virtual void Release() = 0;

  // Targets of the drive acceleration. Each text is followed by the form in which ATA identify data
  // hold it: a blank is added to an odd length, and the characters of each pair change places.
  virtual void GetVARDENTargetModelAndFW(std::vector<VARDENModelInfo>& models,
                                         std::vector<VARDENFirmwareInfo>& firmware) = 0;
  virtual void GetSETargetModel(std::vector<SecureEraseModelInfo>& models) = 0;
  virtual void GetTelemetryTargetModel(std::vector<TelemetryModelInfo>& models) = 0;
  virtual void GetTelemetryQLS30TargetModel(std::vector<TelemetryModelInfo>& models) = 0;
  virtual void GetTelemetryQLS40TargetModel(std::vector<TelemetryModelInfo>& models) = 0;
  // All three telemetry lists in one.
  virtual void GetHostInitInboxTargetModel(std::vector<TelemetryModelInfo>& models) = 0;
};

// The export of the library MODELLIST.
extern "C" IMODELLIST* CreateNew_ModelList();
using CreateModelListFunction = IMODELLIST* (*)();
