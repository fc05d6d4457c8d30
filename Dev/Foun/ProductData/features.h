// The features of the product, each a plug-in of its own, and the widgets that show their results.
#pragma once

#include <string>
#include <string_view>

namespace product {

// The service takes the place of a feature in messages that are meant for itself.
inline constexpr char kServiceFeature[] = "{0A761AD8-D914-49BE-B937-06688ACA8FA3}";

struct Feature {
  const char* code;  // what servers and settings call it
  int number;        // 0: it gets one when it is first met
  // What its messages carry, compared byte for byte: two have no braces, two small letters. Empty:
  // the feature has no plug-in that takes messages.
  const char* id;
  const char* plugIn;  // load name; empty: the code and "F"
  const char* title;   // for people who look at the service itself; empty: they see the code
};

inline constexpr Feature kFeatures[] = {
    {"HOME", 3, "{76EDAF71-4B68-4E5E-8021-3B196FD1E6B5}", "DASHFEAT", "home dashboard"},
    {"DD", 4, "{53260849-44F7-45A1-9E30-C39CC5A28BC9}", "DRIVEFEAT", "drive details"},
    {"PB", 5, "{91114E24-AF7D-4A28-BEAC-4476DBED2275}", "", "benchmark"},
    {"DIS", 6, "922A863F-0E8E-41EE-BCD4-BAAB64CBCDF4", "DIAGFEAT", "diagnostic scan"},
    {"OVG", 7, "{E68FF071-2300-4CD7-BC25-6FF2C87C6A72}", "PROVFEAT", "over-provisioning"},
    {"PO", 8, "{FB16429C-68FC-4D1C-9CF1-9A5FA7EB45EB}", "PERFFEAT", "performance optimisation"},
    {"SE", 9, "B75048EA-C7F7-4BD3-8016-8C6A4286B7CF", "ERASEFEAT", "secure erase"},
    {"PR", 10, "{7DF693A6-32BA-4220-AF97-B7E817247D92}", "REVERTFEAT", "PSID revert"},
    {"DS", 11, "", "", ""},
    {"SC", 12, "", "", ""},
    {"HELP", 13, "", "", ""},
    {"RIRA", 14, "{3E0CE986-B0CD-4455-873A-DCF50CA7D99D}", "PORTFEAT", "portable drives"},
    {"LS", 15, "", "", ""},
    {"DM", 17, "{0143D974-8552-40AB-85C5-887D0D840F6C}", "", "data migration"},
    {"DP", 18, "{b68f9f1e-745d-40bd-97d2-48291da4c23d}", "PARTFEAT", "disk partitions"},
    {"BR", 0, "{24176dd1-e710-4367-8c6f-83665d2b84c3}", "BACKUPFEAT", "backup and restore"},
    {"NR", 0, "{1469814A-0338-4699-92DA-4DAFC188A049}", "NEWSFEAT", "newsroom"},
    {"GF", 0, "{8E788ED3-40D5-4D47-81FE-B7DBF7FD676B}", "POINTSFEAT", "activity points"},
    {"FIT", 0, "{C29B9DA0-C507-4409-9FF4-FD7864C14428}", "TELEMFEAT", "telemetry"},
};

// Telemetry is loaded under this number, whatever a server offers. Features without a number of
// their own are counted from the second one on.
inline constexpr int kTelemetryNumber = 2, kFirstFreeNumber = 21;

// Null for a code that the table doesn't have.
constexpr const Feature* FindFeature(std::string_view code) {
  for (const Feature& feature : kFeatures) {
    if (code == feature.code) return &feature;
  }
  return nullptr;
}

// For codes of the table.
constexpr const char* FeatureId(std::string_view code) { return FindFeature(code)->id; }

// The load name of the feature's plug-in, also for codes that the table doesn't have.
inline std::string PlugInOf(const std::string& code) {
  const Feature* feature = FindFeature(code);
  return feature && *feature->plugIn ? feature->plugIn : code + "F";
}

// The load name of the part of the feature that shows it.
inline std::string PresentationOf(const std::string& code) {
  return code == "FIT" ? "TELEMETRYUI" : code + "P";
}

// What the desktop application shows in a drive's row. The identifiers have no braces.
inline constexpr char kDriveHealthWidget[] = "4f8a01ae-4a24-482c-9a75-f7945da9a901";
inline constexpr char kPerformanceGraphWidget[] = "b6d27283-8135-4ae0-9f21-311554aa97dc";
inline constexpr char kBenchmarkWidget[] = "0d952571-a331-463a-836a-521d48ec5b5e";
inline constexpr char kVolumesWidget[] = "7028d1e7-5ecd-4119-8c29-f6ada95cd6db";
inline constexpr char kDiagnosticScanWidget[] = "d09819a6-52dd-4566-aa22-378409be016a";
inline constexpr char kOptimisationWidget[] = "12aae00f-127e-478d-961b-799c764c73ed";
inline constexpr char kOverProvisioningWidget[] = "5b8c205d-1b69-411e-aba1-81196110ff2e";
inline constexpr char kBackupWidget[] = "023734c4-8b4f-49e3-822a-2ca7db29c2f7";
inline constexpr char kSecurityWidget[] = "05788d75-880b-4868-bacd-25336628d29d";
// No feature fills these.
inline constexpr char kLsWidget[] = "9706e768-8582-48c4-a047-eedb4a678f08";
inline constexpr char kEdWidget[] = "a6494679-f882-4287-a52e-faaa7db0eb90";
inline constexpr char kNewsroomWidget[] = "aa292914-6ff3-43da-a5c6-c8a94c892d6a";

}  // namespace product
