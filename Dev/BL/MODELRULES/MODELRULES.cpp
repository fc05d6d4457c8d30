// The rules are made from the catalogue of drive models, when the library is loaded.

#include <algorithm>
#include <regex>
#include <string>
#include <vector>

#include "Dev/BL/MODELRULES/model_rules.h"
#include "Dev/Foun/ProductData/models.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"

namespace {

using product::Attachment;

enum { SUPPORTED = 0, NO_RULE = 1, NOT_WITH_THIS_FIRMWARE = 2 };

// Patterns that cover a whole name and a whole revision, in letters of any case.
struct Rule {
  std::string model, firmware;
  int answer;
};

// A row that is only for some revisions of a model stands in front of the one for all others.
std::vector<Rule> RulesFor(product::Abilities ability) {
  std::vector<Rule> rules;
  for (const product::ModelLine& line : product::kModelLines) {
    if ((line.abilities & ability) == 0) continue;
    const std::string capacity = line.isBare ? "( [0-9]+(TB|GB)|)" : " [0-9]+(TB|GB)";
    for (int place = 0; place < line.count; ++place) {
      std::string model = tp_strutils::LowerCase(product::ModelName(line, place)) + capacity;
      if (line.abilities & product::kWideName) model.replace(model.find("ssd "), 4, "ssd(  | )");
      if (line.abilities & product::kEarlyFirmware) {
        rules.push_back({model, "(1).*", NOT_WITH_THIS_FIRMWARE});
      }
      rules.push_back({model, ".*", SUPPORTED});
    }
  }
  return rules;
}

struct ScanRule {
  std::string model;
  int supported[4];  // by eDIS_Type
};

std::vector<ScanRule> ScanRules() {
  std::vector<ScanRule> rules;
  for (const product::ModelLine& line : product::kModelLines) {
    const bool isSata = line.attachment == Attachment::UsbSata;
    const bool isUsb = isSata || line.attachment == Attachment::UsbNvme;
    if (!isUsb && line.attachment != Attachment::Thunderbolt) continue;
    for (int place = 0; place < line.count; ++place) {
      rules.push_back({product::ModelName(line, place), {isUsb, isUsb, isSata, isSata}});
    }
  }
  return rules;
}

class ModelChecker : public IMODELRULES {
 public:
  void Release() override { delete this; }

  const int* GetDSSupportedMap(const char* model, const char* firmware, const char*) override {
    std::fill(std::begin(marks_), std::end(marks_),
              FirstAnswer(__func__, DS_SUPPORTED_MAP, model, firmware));
    return marks_;
  }

  int GetFPMSupportedMap(const char* model, const char* firmware) override {
    return FirstAnswer(__func__, FPM_SUPPORTED_MAP, model, firmware);
  }

  int GetDISSupportedMap(const char* model, eDIS_Type kind) override {
    if (kind < eDIS_ShortScan || kind > eDIS_ExtendedSelfTest) return 0;
    for (const ScanRule& rule : DIS_RIRA_SUPPORTED_MAP) {
      if (rule.model == model) return rule.supported[kind];
    }
    return 0;
  }

 private:
  static int FirstAnswer(const char* function, const std::vector<Rule>& rules, const char* model,
                         const char* firmware) try {
    const auto covers = [](const std::string& pattern, const char* text) {
      return std::regex_match(text, std::regex(pattern, std::regex::icase));
    };
    for (const Rule& rule : rules) {
      if (covers(rule.model, model) && covers(rule.firmware, firmware)) return rule.answer;
    }
    return NO_RULE;
  } catch (const std::exception& e) {
    TP_LOG_AS(function, L"MODELRULES", Failure, L"Unexpected std exception, what: " << e.what());
    return NO_RULE;
  }

  static const std::vector<Rule> DS_SUPPORTED_MAP, FPM_SUPPORTED_MAP;
  static const std::vector<ScanRule> DIS_RIRA_SUPPORTED_MAP;

  int marks_[3] = {NO_RULE, NO_RULE, NO_RULE};
};

const std::vector<Rule> ModelChecker::DS_SUPPORTED_MAP = RulesFor(product::kMarked);
const std::vector<Rule> ModelChecker::FPM_SUPPORTED_MAP = RulesFor(product::kLowPower);
const std::vector<ScanRule> ModelChecker::DIS_RIRA_SUPPORTED_MAP = ScanRules();

}  // namespace

extern "C" EXPORTED IMODELRULES* CreateNew_ModelRule() { return new ModelChecker; }
