#include "Dev/Pres/UIMGR/stops.h"

bool Stops::PrepareExit() { return state_.scanInProgress == 0; }
void Stops::SetBlockingOperation(bool) {}
void Stops::SetUIBlockingOperation() { state_.uiBlockingOperation = true; }
void Stops::ClearUIBlockingOperation() { state_.uiBlockingOperation = false; }
void Stops::OnUILeft() {}
void Stops::OnShutdown() {}
void Stops::StopPB() {}
void Stops::StopDIS() {}
void Stops::StopDM() {}
void Stops::StopBR() {}
void Stops::StopFilefetcherIfRunning() {}
