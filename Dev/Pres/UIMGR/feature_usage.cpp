#include "Dev/Pres/UIMGR/feature_usage.h"

void FeatureUsage::SetFeatureUsage(int) {}
void FeatureUsage::GetFeatureUsageComplete(const std::string&) {}
