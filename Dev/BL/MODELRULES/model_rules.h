// The model rules: what may be used on a drive, by its model name and firmware revision.
//
//   const auto rules = LoadObject<CreateModelRulesFunction>("MODELRULES", "CreateNew_ModelRule");
//   if (rules && rules->GetDISSupportedMap(model, eDIS_ShortScan)) ...

#pragma once

// What the diagnostic scan does with a drive.
enum eDIS_Type {
  eDIS_ShortScan = 0,
  eDIS_FullScan = 1,
  eDIS_ShortSelfTest = 2,
  eDIS_ExtendedSelfTest = 3,
};

// Ends with Release, never with delete. One thread at a time.
class IMODELRULES {
 public:
  virtual ~IMODELRULES() = default;
  virtual void Release() = 0;

  // Three marks of a drive, which nobody reads yet. All are 1 for a model without a rule. They
  // belong to this object, and its next answer replaces them. `third` is matched like the others;
  // no rule wants anything of it.
  virtual const int* GetDSSupportedMap(const char* model, const char* firmware,
                                       const char* third) = 0;

  // 0: the drive takes the maker's commands for low power. 1: it has no rule. 2: its revision
  // doesn't take them.
  virtual int GetFPMSupportedMap(const char* model, const char* firmware) = 0;

  // Whether a portable drive takes this scan or test; `model` as the drive reports it. 0 for all
  // other drives.
  virtual int GetDISSupportedMap(const char* model, eDIS_Type kind) = 0;
};

// The export of the library MODELRULES.
extern "C" IMODELRULES* CreateNew_ModelRule();
using CreateModelRulesFunction = IMODELRULES* (*)();
