#include "Dev/Pres/UIMGR/perf_monitor.h"

bool PerfMonitor::Pause() { return false; }
void PerfMonitor::Resume() {}
void PerfMonitor::OnPerfMonStopped() {}
void PerfMonitor::OnPerfMonStarted() {}
bool PerfMonitor::RemovePerfHistory() { return false; }
