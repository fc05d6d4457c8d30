// The steps that the first scan and rescans have in common.

#include "Dev/App/TELEMETRYUI/telemetry_controller.h"
#include "Dev/BL/SYSINFO/manager.h"
#include "Dev/CPL/monitors.h"
#include "Dev/Foun/ProductData/features.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/together.h"
#include "Dev/Pres/UIMGR/platform_object.h"
#include "Dev/Pres/UIMGR/scans.h"
#include "Dev/Pres/UIMGR/uimgr.h"
#include "outside/include/featmodules.h"

namespace {

// Copies the texts, so they don't depend on the list's lifetime. Entries that can't be read or are
// null are skipped, and the result can be shorter than GetSize.
std::vector<std::wstring> TextsOf(INoticeList& list) {
  std::vector<std::wstring> notices;
  for (size_t i = 0; i < list.GetSize(); ++i) {
    const char* text = nullptr;
    if (list.GetNotice(&text, i) && text != nullptr)
      notices.push_back(tp_strutils::UTF8ToWide(text));
  }
  return notices;
}

}  // namespace

// The manager gets its platform layer and stop flag before it is put into the state, so whoever
// finds it there finds it set up. If loading fails, the state stays as it was.
void Scans::_VERMGRLoad() {
  const std::shared_ptr<IVM> versions = LoadVersionManager();
  if (!versions) return;
  versions->SetCPL(manager_.state.hostOps);
  versions->SetStopFlag(&manager_.state.exitPrepared);
  manager_.state.verMgr.Set(versions);
}

// Needs the feature module manager and the version manager in the state, so _VERMGRLoad has to
// have succeeded before.
void Scans::_SetOSAndTalInfoForVerMgr() {
  const ISIM& host = *manager_.state.featModules.get()->GetSIM();
  const std::shared_ptr<IVM> versions = manager_.state.verMgr.get();
  versions->SetOS(host.GetSysInfoForUPPLC_NonDevice()->os.name.c_str());
  versions->SetTALInfo();
}

// Pairs the exchange with the server and the device scan as two jobs. The second captures locals
// by reference, so both must be over before this returns.
void Scans::_CheckCoreUpdateAndStartScan(bool firstScan) {
  FEATMODULES& modules = *manager_.state.featModules.get();
  RunTogether(L"UIMGR", {[this] { _CheckCoreUpdateViaT1(); },
                         [&] {
                           modules.LoadZOR();
                           modules.ScanDevices(firstScan);
                         }});
}

// Only 1 from ParseJsonR1 counts as an answer. Without one the earlier notices stay, but the links
// are still asked for, with `answered` false, and replace the old ones.
void Scans::_CheckCoreUpdateViaT1() {
  UIMgrState& state = manager_.state;
  const std::shared_ptr<IVM> versions = state.verMgr.get();
  versions->SendT1();
  const bool answered = versions->ParseJsonR1() == 1;
  if (answered) {
    versions->UpdateCoreFunction();
    INoticeList* list = nullptr;
    versions->GetNoticeList(&list);
    if (const Owned<INoticeList> owned{list}) {
      // Declared before the lock, so the old notices that the swap puts here are freed after it is
      // released.
      std::vector<std::wstring> notices = TextsOf(*list);
      std::lock_guard lock(state.listsMutex);
      state.notices.swap(notices);
    }
  }
  std::unique_ptr<IFuncLinks> links;
  versions->GetFuncLinks(links, answered);
  {
    // No links give an empty JSON array, so readers of funcLinks still get valid JSON.
    std::string text = links ? links->GetFuncLinksJsonArray() : "[]";
    std::lock_guard lock(state.listsMutex);
    state.funcLinks.swap(text);
  }
  // Called with no lock held, so the callback may read the lists.
  if (versions->IsLanguageUpdated() && state.languageUpdateCb) state.languageUpdateCb();
}

// Loading goes last, since it works on a copy of the feature map as it stands at that moment.
void Scans::_GetUpdatedVMFeatureListAndLoad() {
  manager_.featList.GatherFeatureListFromVM();
  manager_.featList.ArrangeFeatureList();
  manager_.featList.LoadAllInstalledComponents();
}

// Goes straight to the feature module manager with numbers and file names from the product data,
// so these plug-ins don't depend on the feature map that LoadFeature consults.
void Scans::_SetBuiltInFunctions() {
  FEATMODULES& modules = *manager_.state.featModules.get();
  for (const char* code : {"PO", "RIRA"})
    modules.LoadModule(product::FindFeature(code)->number, product::PlugInOf(code).c_str());
  modules.LoadModule(product::kTelemetryNumber, product::PlugInOf("FIT").c_str());
  TP_LOG(L"UIMGR", Info, L"Loading builtin functions done");
  TP_LOG(L"UIMGR", Info, L"Setting FIT controller done");
}

// Acts only if the setting is exactly "on"; a missing one leaves the text empty and ends here. The
// two steps are independent: if the monitor can't be stopped, its scheduled task is still deleted.
void Scans::_CheckRIRAMonitorState() {
  std::wstring defaultProgram;
  OSAL::SystemUtilsImplMac::GetRegistryAppDataValue(L"SOFTWARE\\Orvenda Talveron",
                                                    L"DefaultProgram", defaultProgram);
  if (defaultProgram != L"on") return;
  const auto monitors = PlatformObject<ICPLPSSDAppMgmt>(
      manager_.state.hostOps, __func__, L"CPL Manger failed to create ICPLPSSDAppMgmt instance");
  if (!monitors) return;
  if (!monitors->KillRIRAMonitor()) TP_LOG(L"UIMGR", Failure, L"Failed to kill RIRA Monitor");
  if (!monitors->DeleteRIRATaskScheduler())
    TP_LOG(L"UIMGR", Failure, L"Failed to delete RIRA Scheduled task");
}
