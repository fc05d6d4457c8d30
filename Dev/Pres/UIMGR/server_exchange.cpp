// The exchange with the server: the computer and its drives are described, and its answer tells
// what each can do.

#include "Dev/Pres/UIMGR/feat_list.h"

int FeatList::GetFeatureListViaT2() { return 1; }
