// The export of the library, and what the manager is told.

#include <exception>

#include "Dev/BL/PORTLOGIC/rira_manager.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/logger.h"

void RIRAMgr::SetZOR(const ISILManager* manager, const ISILDevIndexList* list) {
  manager_ = manager;
  list_ = list;
}
void RIRAMgr::SetHOSTOPS(const ICPLManager* platform) { platform_ = platform; }

void RIRAMgr::SetBlockRelinkEvent(eRelinkEvent event) { blockedRelinkEvent_ = event; }
IPSSD::eRelinkEvent RIRAMgr::GetBlockedRelinkEvent() const { return blockedRelinkEvent_; }

extern "C" EXPORTED int CreateNew_RIRA(IPSSD** out) {
  try {
    *out = new RIRAMgr;
    return 1;
  } catch (const std::exception& error) {
    TP_LOG(kModule, Failure, L"Unexpected std exception, what: " << error.what());
    return 4;
  }
}
