// The texts by which portable drives and card readers are known:
// "parent_id:<USB device>,entry_id:<its driver>,disk_num:3,product_name:ven_orvenda&prod_rira". The
// scanners write the same for the same drive.

#pragma once

#include <string>

#include "mac/registry.h"

inline constexpr char kThunderboltDriver[] = "com_orvenda_driverX_Talveron";

// Empty for other devices, for one that has left, and for one that gets no disk within 15 s.
std::string TextOfArrived(const mac::io_service_t& device);
// For a device whose text nobody has kept.
std::string TextOfRemoved(const mac::io_service_t& device);
