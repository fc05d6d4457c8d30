// Whose a drive is, and the proof that it is genuine.

#include "Dev/Pres/UIMGR/feat_list.h"

int FeatList::AuthenticateSSDsAndUpdateVM() { return 1; }

void FeatList::GetModelSpecificWrapper(const char* model, const char*, const char* serialNumber,
                                       IVM::AddFeatsForSSD& record) {
  common_->GetVerMgr()->GetModelSpecific(serialNumber, record, model);
}
