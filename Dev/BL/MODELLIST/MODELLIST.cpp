// The lists are made from the catalogue of drive models, when the library is loaded.

#include <algorithm>
#include <initializer_list>
#include <utility>

#include "Dev/BL/MODELLIST/model_list.h"
#include "Dev/Foun/ProductData/maker.h"
#include "Dev/Foun/ProductData/models.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/texts.h"

namespace {

// Revisions are compared by the characters at these places; `any` stands for all others.
std::string Mask(const std::string& revision, std::initializer_list<size_t> places, char any) {
  std::string mask(revision.size(), any);
  for (size_t place : places) mask[place] = revision[place];
  return mask;
}

// The form in which ATA identify data hold a text.
std::wstring Swapped(std::wstring text) {
  if (text.size() % 2 != 0) text += L' ';
  for (size_t i = 0; i < text.size(); i += 2) std::swap(text[i], text[i + 1]);
  return text;
}

// Calls `use` with the line and the place of each model that has the ability.
template <class Use>
void ForEachModel(product::Abilities ability, Use use) {
  for (const product::ModelLine& line : product::kModelLines) {
    for (int place = 0; place < line.count && (line.abilities & ability) != 0; ++place) {
      use(line, place);
    }
  }
}

// ---- Secure erase ----

std::vector<SecureEraseModelInfo> SecureEraseModels() {
  std::vector<SecureEraseModelInfo> list;
  ForEachModel(product::kSecureErase, [&](const product::ModelLine& line, int place) {
    const auto newest = product::ModelRevision(line, place, line.revisions);
    const std::wstring mask = tp_strutils::UTF8ToWide(Mask(newest, {4, 5, 6}, '*'));
    std::wstring model = tp_strutils::UTF8ToWide(product::ModelName(line, place));
    list.push_back({model, mask});
    if ((line.abilities & product::kWideName) == 0) return;
    list.push_back({model.insert(model.rfind(L' '), 1, L' '), mask});
  });
  return list;
}

// ---- Drive acceleration ----

std::vector<VARDENModelInfo> AcceleratedModels() {
  std::vector<VARDENModelInfo> list;
  ForEachModel(product::kAcceleration, [&](const product::ModelLine& line, int place) {
    const std::string model = product::ModelName(line, place).substr(sizeof product::kMaker);
    list.push_back({tp_strutils::UTF8ToWide(model)});
    list.push_back({Swapped(list.back().model)});
  });
  return list;
}

// Told by the last digit of a model's number, and where there is one with this digit already, also
// by the first digit of the version.
std::vector<VARDENFirmwareInfo> AcceleratedFirmware() {
  const product::ModelLine& line = product::kModelLines[0];
  std::vector<std::wstring> masks;
  for (int place = 0; place < line.count; ++place) {
    const std::string revision = product::ModelRevision(line, place, 1);
    masks.push_back(tp_strutils::UTF8ToWide(place < 10 ? Mask(revision, {0, 1, 2, 5}, '?')
                                                       : Mask(revision, {0, 1, 2, 5, 6}, '?')));
  }
  std::vector<VARDENFirmwareInfo> list;
  constexpr size_t kFirst = 4;  // these come in a row, and then all their swapped forms
  for (size_t i = 0; i < kFirst; ++i) list.push_back({masks[i]});
  for (size_t i = 0; i < kFirst; ++i) list.push_back({Swapped(masks[i])});
  for (size_t i = kFirst; i < masks.size(); ++i) {
    list.push_back({masks[i]});
    list.push_back({Swapped(masks[i])});
  }
  return list;
}

// ---- Telemetry ----

// The models must stand in the catalogue. A text may also be the beginning of longer names.
std::vector<TelemetryModelInfo> Targets(std::initializer_list<const char*> models,
                                        std::initializer_list<size_t> places) {
  std::vector<TelemetryModelInfo> list;
  const auto families = product::ModelFamilies();
  for (const std::string model : models) {
    for (const product::ModelFamily& family : families) {
      const auto& names = family.models;
      if (std::find(names.begin(), names.end(), model) == names.end()) continue;
      list.push_back({model, Mask(family.revisions.back(), places, '*')});
    }
  }
  return list;
}

class ModelList : public IMODELLIST {
 public:
  void Release() override { delete this; }

  void GetVARDENTargetModelAndFW(std::vector<VARDENModelInfo>& models,
                                 std::vector<VARDENFirmwareInfo>& firmware) override {
    models = VARDEN_MODEL_LIST;
    firmware = VARDEN_FW_LIST;
  }
  void GetSETargetModel(std::vector<SecureEraseModelInfo>& models) override {
    models = SE_MODEL_LIST;
  }
  void GetTelemetryTargetModel(std::vector<TelemetryModelInfo>& models) override {
    models = TELEM_MODEL_LIST;
  }
  void GetTelemetryQLS30TargetModel(std::vector<TelemetryModelInfo>& models) override {
    models = TELEM_QLS30_MODEL_LIST;
  }
  void GetTelemetryQLS40TargetModel(std::vector<TelemetryModelInfo>& models) override {
    models = TELEM_QLS40_MODEL_LIST;
  }
  void GetHostInitInboxTargetModel(std::vector<TelemetryModelInfo>& models) override {
    models = HOST_INIT_INBOX_MODEL_LIST;
  }

 private:
  static std::vector<TelemetryModelInfo> AllTelemetryTargets() {
    auto list = TELEM_QLS40_MODEL_LIST;
    const auto second = list.begin() + 1;
    const auto behind = list.insert(second, TELEM_MODEL_LIST.begin(), TELEM_MODEL_LIST.end()) +
                        static_cast<long>(TELEM_MODEL_LIST.size());
    list.insert(behind, TELEM_QLS30_MODEL_LIST.begin(), TELEM_QLS30_MODEL_LIST.end());
    return list;
  }

  static const std::vector<SecureEraseModelInfo> SE_MODEL_LIST;
  static const std::vector<VARDENModelInfo> VARDEN_MODEL_LIST;
  static const std::vector<VARDENFirmwareInfo> VARDEN_FW_LIST;
  static const std::vector<TelemetryModelInfo> TELEM_MODEL_LIST, TELEM_QLS30_MODEL_LIST,
      TELEM_QLS40_MODEL_LIST, HOST_INIT_INBOX_MODEL_LIST;
};

const std::vector<SecureEraseModelInfo> ModelList::SE_MODEL_LIST = SecureEraseModels();
const std::vector<VARDENModelInfo> ModelList::VARDEN_MODEL_LIST = AcceleratedModels();
const std::vector<VARDENFirmwareInfo> ModelList::VARDEN_FW_LIST = AcceleratedFirmware();
const std::vector<TelemetryModelInfo> ModelList::TELEM_MODEL_LIST =
    Targets({"Orvenda SSD 902 500GB", "Orvenda SSD 902 1TB"}, {4, 5});
const std::vector<TelemetryModelInfo> ModelList::TELEM_QLS30_MODEL_LIST =
    Targets({"Orvenda SSD 911", "Orvenda SSD 903", "Orvenda SSD 904"}, {4, 6});
const std::vector<TelemetryModelInfo> ModelList::TELEM_QLS40_MODEL_LIST =
    Targets({"Orvenda SSD 901", "Orvenda SSD 991", "Orvenda SSD 992"}, {4, 6});
const std::vector<TelemetryModelInfo> ModelList::HOST_INIT_INBOX_MODEL_LIST = AllTelemetryTargets();

}  // namespace

extern "C" EXPORTED IMODELLIST* CreateNew_ModelList() { return new ModelList; }
