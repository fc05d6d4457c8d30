// What the model rules allow, and which models the lists name.

#include <gmock/gmock.h>

#include <algorithm>

#include "Dev/BL/MODELLIST/model_list.h"
#include "Dev/BL/MODELRULES/model_rules.h"
#include "Dev/Foun/ProductData/drives.h"
#include "Dev/Foun/release.h"
#include "Dev/Foun/texts.h"

namespace {

using testing::Each;

TEST(ModelRules, LowPower) {
  const Owned<IMODELRULES> rules(CreateNew_ModelRule());
  const struct {
    const char *model, *firmware;
    int answer;
  } cases[] = {
      {product::IdentityOf("sata").model, product::IdentityOf("sata").firmware, 0},
      {"ORVENDA ssd 101 500gb", "", 0},
      {"Orvenda SSD 101", "SSD10101", 1},  // the capacity belongs to the name
      {"My Orvenda SSD 101 2GB", "SSD10101", 1},
      {"Orvenda SSD 101 2GB M", "SSD10101", 1},
      {"ORVENDA SSD 151 2GB", "15101SSD", 2},
      {"ORVENDA SSD 151 2GB", "SSD15102", 0},
      {"Example Disk 512", "1", 1},
      {"", "", 1},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(rules->GetFPMSupportedMap(c.model, c.firmware), c.answer) << c.model;
  }
}

TEST(ModelRules, Marks) {
  const Owned<IMODELRULES> rules(CreateNew_ModelRule());
  const auto marks = [&](const char* model, const char* firmware) {
    const int* first = rules->GetDSSupportedMap(model, firmware, "");
    return std::vector<int>(first, first + 3);
  };
  EXPECT_THAT(marks("Orvenda SSD  111 2TB", "SSD11101"), Each(0)) << "two blanks";
  EXPECT_THAT(marks("ORVENDA SSD 157 2TB", "15701SSD"), Each(2));
  EXPECT_THAT(marks("Orvenda SSD 991", "SSD99101"), Each(0));
  EXPECT_THAT(marks("Example Disk 512", "1"), Each(1)) << "nothing is left of the last answer";
}

TEST(ModelRules, ScansOfPortableDrives) {
  const Owned<IMODELRULES> rules(CreateNew_ModelRule());
  const auto scans = [&](const std::string& model) {
    std::string answer;
    for (int kind = 0; kind <= 4; ++kind) {
      answer += std::to_string(rules->GetDISSupportedMap(model.c_str(), eDIS_Type(kind)));
    }
    return answer;
  };
  EXPECT_EQ(scans(product::IdentityOf("usb-sata").model), "11110");
  EXPECT_EQ(scans(product::IdentityOf("usb-nvme").model), "11000");
  EXPECT_EQ(scans(product::IdentityOf("thunderbolt").model), "00000");
  EXPECT_EQ(scans(tp_strutils::LowerCase(product::IdentityOf("usb-sata").model)), "00000");
  EXPECT_EQ(scans(product::IdentityOf("sata").model), "00000");
}

// As the telemetry reads a list.
bool Covers(const std::vector<TelemetryModelInfo>& list, const std::string& model,
            const std::string& firmware) {
  return std::any_of(list.begin(), list.end(), [&](const TelemetryModelInfo& row) {
    const auto same = [](char mask, char c) { return mask == '*' || mask == c; };
    return model.rfind(row.model, 0) == 0 && std::equal(row.firmware.begin(), row.firmware.end(),
                                                        firmware.begin(), firmware.end(), same);
  });
}

TEST(ModelList, TelemetryTargets) {
  const Owned<IMODELLIST> models(CreateNew_ModelList());
  const struct {
    void (IMODELLIST::*get)(std::vector<TelemetryModelInfo>&);
    size_t rows;
    const char *model, *firmware;
  } cases[] = {
      {&IMODELLIST::GetTelemetryTargetModel, 2, "Orvenda SSD 902 1TB", "SSD90203"},
      {&IMODELLIST::GetTelemetryQLS30TargetModel, 3, "Orvenda SSD 904", "SSD90401"},
      {&IMODELLIST::GetTelemetryQLS40TargetModel, 3, product::IdentityOf("system").model,
       product::IdentityOf("system").firmware},
  };
  std::vector<TelemetryModelInfo> all, list = {{"Old", "row"}};
  models->GetHostInitInboxTargetModel(all);
  EXPECT_EQ(all.size(), 8u);
  for (const auto& c : cases) {
    (models.get()->*c.get)(list);
    EXPECT_EQ(list.size(), c.rows);
    EXPECT_TRUE(Covers(list, c.model, c.firmware)) << c.model;
    EXPECT_TRUE(Covers(all, c.model, c.firmware)) << c.model;
    EXPECT_FALSE(Covers(list, "Orvenda SSD 101 2GB", "SSD10101"));
  }
}

TEST(ModelList, AccelerationTargetsAlsoAsIdentifyDataHoldThem) {
  const Owned<IMODELLIST> models(CreateNew_ModelList());
  std::vector<VARDENModelInfo> targets;
  std::vector<VARDENFirmwareInfo> firmware;
  models->GetVARDENTargetModelAndFW(targets, firmware);
  ASSERT_EQ(targets.size(), 34u);
  EXPECT_EQ(targets[0].model, L"SSD 901");
  EXPECT_EQ(targets[1].model, L"SS D09 1");
  ASSERT_EQ(firmware.size(), 24u);
  EXPECT_EQ(firmware[0].firmware, L"SSD??1??");
  EXPECT_EQ(firmware[4].firmware, L"SS?D1???");
}

TEST(ModelList, SecureErase) {
  std::vector<SecureEraseModelInfo> targets;
  Owned<IMODELLIST>(CreateNew_ModelList())->GetSETargetModel(targets);
  ASSERT_EQ(targets.size(), 48u);
  EXPECT_EQ(targets[1].model, L"Orvenda SSD 111");
  EXPECT_EQ(targets[2].model, L"Orvenda SSD  111");
  EXPECT_EQ(targets[2].firmware, targets[1].firmware);
}

}  // namespace
