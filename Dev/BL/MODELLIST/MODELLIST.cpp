// The lists are still empty.

#include "Dev/BL/MODELLIST/model_list.h"
#include "Dev/Foun/export.h"

namespace {

class ModelList : public IMODELLIST {
 public:
  void Release() override { delete this; }
  void GetVARDENTargetModelAndFW(std::vector<VARDENModelInfo>& models,
                                 std::vector<VARDENFirmwareInfo>& firmware) override {
    models.clear();
    firmware.clear();
  }
  void GetSETargetModel(std::vector<SecureEraseModelInfo>& models) override { models.clear(); }
  void GetTelemetryTargetModel(std::vector<TelemetryModelInfo>& models) override { models.clear(); }
  void GetTelemetryQLS30TargetModel(std::vector<TelemetryModelInfo>& models) override {
    models.clear();
  }
  void GetTelemetryQLS40TargetModel(std::vector<TelemetryModelInfo>& models) override {
    models.clear();
  }
  void GetHostInitInboxTargetModel(std::vector<TelemetryModelInfo>& models) override {
    models.clear();
  }
};

}  // namespace

extern "C" EXPORTED IMODELLIST* CreateNew_ModelList() { return new ModelList; }
