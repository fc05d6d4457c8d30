// What the user interface's usage numbers stand for. They count up from that of their group.

#pragma once

#include <initializer_list>

namespace FeatureUsageString {

using Events = std::initializer_list<const char*>;

inline constexpr Events ID_OF_GLOBAL = {
    "Help",     "AgreeGDPR",         "Chatbot",           "ChatbotIcon",     "RefreshButton",
    "Minimode", "RaiseTroubleshoot", "ClickTroubleshoot", "ToggleHelpCenter"};
inline constexpr Events ID_OF_DASHBOARD = {"Dashboard",   "SMART",       "ExportSMART",
                                           "TempHistory", "PerfHistory", "UnlockRIRA",
                                           "LockRIRA",    "SetupRIRA"};
inline constexpr Events ID_OF_DD = {"DD",
                                    "Tooltip",
                                    "ChangeRIRAName",
                                    "ClassifyFiles",
                                    "TotalVolumeTooltip",
                                    "DiskCleanup",
                                    "ExecuteDiskCleanup",
                                    "ClickFWU",
                                    "CheckCompatibility"};
inline constexpr Events ID_OF_PB = {"PB",
                                    "Tooltip",
                                    "SetupBenchmark",
                                    "ApplySetupBenchmark",
                                    "SetupBenchmarkDefault",
                                    "StartBenchmark",
                                    "StopBenchmark",
                                    "CompleteBenchmark",
                                    "ExportResult"};
inline constexpr Events ID_OF_DIS = {"DIS",
                                     "Tooltip",
                                     "StartFullScan",
                                     "StartShortScan",
                                     "StartShortSMARTScan",
                                     "StartExtendedSMARTScan",
                                     "StopFullScan",
                                     "StopShortScan",
                                     "StopShortSMARTScan",
                                     "StopExtendedSMARTScan",
                                     "PauseFullScan",
                                     "ResumeFullScan",
                                     "RecoveryFullScan",
                                     "RecoveryShortScan",
                                     "ExportSMARTScan"};
inline constexpr Events ID_OF_PO = {"PO",
                                    "Tooltip",
                                    "ApplyFullPower",
                                    "ApplyFullPerformance",
                                    "ApplyStandard",
                                    "ApplyPowerSaving",
                                    "ApplyCustom",
                                    "EnableTrim",
                                    "DisableTrim",
                                    "CustomEnableNONE",
                                    "CustomEnableOvg",
                                    "CustomEnableTrim",
                                    "CustomEnableTrimOvg",
                                    "CustomEnableVarden",
                                    "CustomEnableVardenOvg",
                                    "CustomEnableVardenTrim",
                                    "CustomEnableVardenTrimOvg",
                                    "CustomEnableFPM",
                                    "CustomEnableFPMOvg",
                                    "CustomEnableFPMTrim",
                                    "CustomEnableVardenFPMOvg",
                                    "EnableBetterPerformance",
                                    "DisableBetterPerformance"};
inline constexpr Events ID_OF_OVG = {"OVG", "Tooltip", "SetOPApply", "ClearOPApply"};
inline constexpr Events ID_OF_SE = {"SE", "Tooltip", "BIOSTooltip", "MakeLegecyISO", "MakeUEFIISO"};
inline constexpr Events ID_OF_PR = {"PR", "Tooltip", "StartPR"};
inline constexpr Events ID_OF_ED = {"ED", "Tooltip", "EnableEncrypt", "DisableEncrypt"};
inline constexpr Events ID_OF_SS = {"SS",
                                    "Tooltip",
                                    "EnableSecurityMode",
                                    "DisableSecurityMode",
                                    "ChangePassword",
                                    "EnableFPLock",
                                    "DisableFPLock",
                                    "EditFP",
                                    "AddFP",
                                    "DeleteFP"};
inline constexpr Events ID_OF_Update = {
    "Update",         "Tooltip",       "UpdateSoftware", "UpdateAllFirmware",
    "UpdateFirmware", "UpdateFeature", "UpdateRIRA"};
inline constexpr Events ID_OF_Settings = {"Settings",
                                          "ToggleStartupOption",
                                          "ToggleDefaultProgramOption",
                                          "ChangeLanguage",
                                          "ChangeDisplayOption",
                                          "ChangeThemeOption",
                                          "ChangeAutoRefreshOption",
                                          "ToggleDashboardHistoryOption",
                                          "DeleteDashboardHistory"};
inline constexpr Events ID_OF_SD = {"SD",
                                    "Tooltip",
                                    "ExportSystemDetails",
                                    "ClickSystemSummaryTab",
                                    "ClickSystemDetailsTab",
                                    "ClickDriveSummaryTab"};
inline constexpr Events ID_OF_LS = {"LS", "Tooltip", "LedEffectEnableApply",
                                    "LedEffectDisableApply"};
inline constexpr Events ID_OF_DM = {"DM",
                                    "Tooltip",
                                    "StartDataMigration",
                                    "StopDataMigration",
                                    "DataMigrationSuccess",
                                    "DataMigrationFailure"};
inline constexpr Events ID_OF_NR = {"NR",
                                    "GetMainBoardInfo",
                                    "GetSubBoardInfo",
                                    "ClickInstagramShortcut",
                                    "ClickYoutubeShortcut",
                                    "ClickOrvendaShortcut",
                                    "ClickInstagramPost",
                                    "ClickYoutubePost"};
inline constexpr Events ID_OF_Notice = {"Notice", "GetMainBoardInfo"};
inline constexpr Events ID_OF_DP = {"DP",
                                    "GetDiskInfo",
                                    "InitializeDisk",
                                    "FormatPartition",
                                    "DeletePartition",
                                    "ResizeAndCreatePartition",
                                    "ToolTip"};
inline constexpr Events ID_OF_GM = {"GM", "GM_Tooltip", "GM_SetMode", "GM_Get_Settings",
                                    "GM_Set_Settings"};
inline constexpr Events ID_OF_BR = {
    "BR",         "GetDiskInfo", "NoBackup", "OnetimeBackup", "PeriodicBackup",
    "AutoBackup", "ToolTip",     "Restore"};

struct Group {
  int id;            // a multiple of 100
  const char* name;  // in what is stored and sent
  Events events;     // empty: the number itself is stored
};

inline constexpr Group ID_OF_FEATUREUSAGEGROUP[] = {
    {1100, "Global", ID_OF_GLOBAL},
    {1200, "Dashboard", ID_OF_DASHBOARD},
    {1300, "DD", ID_OF_DD},
    {1400, "PB", ID_OF_PB},
    {1500, "DIS", ID_OF_DIS},
    {1600, "PO", ID_OF_PO},
    {1700, "OVG", ID_OF_OVG},
    {1800, "SE", ID_OF_SE},
    {1900, "PR", ID_OF_PR},
    {2000, "ED", ID_OF_ED},
    {2100, "SS", ID_OF_SS},
    {2200, "UPDATE", ID_OF_Update},
    {2300, "Settings", ID_OF_Settings},
    {2400, "SD", ID_OF_SD},
    {2500, "LS", ID_OF_LS},
    {2600, "DM", ID_OF_DM},
    {2700, "NR", ID_OF_NR},
    {2800, "NOTICE", ID_OF_Notice},
    {2900, "DP", ID_OF_DP},
    {3000, "GM", ID_OF_GM},
    {3100, "BR", ID_OF_BR},
    {3200, "APP_LAUNCH", {}},
};

}  // namespace FeatureUsageString
