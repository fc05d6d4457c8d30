// Notices about the computer and its drives.

#include "Dev/Pres/UIMGR/feat_list.h"

void FeatList::AddNVMeDriverSysNotice(const unsigned&) {}
void FeatList::AddNVMeDriverSysNoticeInboxOnly(const unsigned&) {}
void FeatList::AddOSUnsupportHMBSysNotice(const unsigned&) {}
void FeatList::DispatchSysNotice() {}
