#include "napi_modules/uibridge/feature_codes.h"

#include "Dev/Foun/ProductData/features.h"

const std::map<std::string, std::string>& FeatureCodes() {
  using product::FeatureId;
  static const std::map<std::string, std::string> codes = {
      {FeatureId("HOME"), "HOME"},
      {FeatureId("DD"), "DD"},
      {FeatureId("PB"), "PB"},
      {FeatureId("DIS"), "DIS"},
      {FeatureId("OVG"), "OVG"},
      {FeatureId("PO"), "PO"},
      {FeatureId("SE"), "SE"},
      {FeatureId("PR"), "PR"},
      {FeatureId("RIRA"), "SS"},
      {FeatureId("DM"), "DM"},
      {FeatureId("NR"), "NR"},
      {FeatureId("DP"), "DP"},
      {FeatureId("GF"), "GF"},
      {FeatureId("BR"), "BR"},
      // These have no plug-in.
      {"{D6C30687-BF6E-4714-BE60-2766F0538A6A}", "LS"},
      {"{5F7F0184-9B27-4241-9726-387F1C165AFB}", "SC"},
      {"{1E07B29A-BF4B-4BBB-A175-C8A3C12BB9C3}", "DS"},
      {"{c888f524-edb9-48b0-b938-984f3f8ba2e3}", "GM"},
  };
  return codes;
}
