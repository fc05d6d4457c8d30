#include "Dev/Pres/UIMGR/telemetry_control.h"

void TelemetryControl::StartFITThread() {}
void TelemetryControl::UpdateSmartData() {}
void TelemetryControl::SetSystemTimeChangedEvent() {}
void TelemetryControl::SendDataToServer(unsigned) {}
void TelemetryControl::UpdateRIRAAllDiskInfoFile() {}
void TelemetryControl::IncrementBannerClickCount() {}
bool TelemetryControl::CheckFITFlag() { return false; }
void TelemetryControl::AwaitUninstallReport() {}
void TelemetryControl::UninstallreportComplete() {}
