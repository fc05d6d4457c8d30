// No model has a rule yet.

#include "Dev/BL/MODELRULES/model_rules.h"
#include "Dev/Foun/export.h"

namespace {

class ModelChecker : public IMODELRULES {
 public:
  void Release() override { delete this; }
  const int* GetDSSupportedMap(const char*, const char*, const char*) override { return marks_; }
  int GetFPMSupportedMap(const char*, const char*) override { return 1; }
  int GetDISSupportedMap(const char*, eDIS_Type) override { return 0; }

 private:
  const int marks_[3] = {1, 1, 1};
};

}  // namespace

extern "C" EXPORTED IMODELRULES* CreateNew_ModelRule() { return new ModelChecker; }
