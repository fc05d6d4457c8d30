// Security protocols of the USB-NVMe portable drive: TCG, fingerprint reader, secure area, proof of
// being genuine.

#pragma once

#include "mac/drives/model.h"
#include "mac/drives/tcg_tables.h"

namespace mac::drives {

// One security block. Throws Refused.
void RunSecurity(Drive&, std::uint8_t protocol, std::uint16_t specific, const Transfer&,
                 bool toDrive);

tcg::Tables TablesOf(const Drive&);
void DescribeSecurity(const Drive&, Value& report);
void ConfigureSecurity(Drive&, const Options& given, bool fresh);  // inside a change
void SecurityLeft(Drive&, bool powerLost);                         // likewise

}  // namespace mac::drives
