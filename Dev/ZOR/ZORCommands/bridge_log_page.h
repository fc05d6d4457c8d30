// Log pages and vendor pages of an NVMe drive behind a USB bridge (bridge_tunnel.h).

#pragma once

#include "Dev/ZOR/ZORCommands/nvme_smart_log.h"
#include "Dev/ZOR/ZORCommands/vendor_records.h"
#include "Dev/ZOR/ZORCommon/security_protocol.h"
#include "Dev/ZOR/ZORCommon/transfer.h"

// A failed operation gives an empty list or a record of zeros. Exceptions of the transfer pass
// through, but for those in `GetSmartAndHealthInfo`.
class SNTGetLogPage {
 public:
  using SupportedCMDsData =
      SCSISecurityProtocol::SECURITY_PRTOCOL_SPECIFIC_FOR_FEh_TALVERON::SupportedCMDsData;

  explicit SNTGetLogPage(IScsiXfer* transfer) : transfer_(transfer) {}  // takes it over

  // `extended` adds the attributes that came with NVMe 1.2.
  NVMeSmartHealthInfo::List GetSmartAndHealthInfo(bool extended);
  NVMeSmartHealthInfo::List GetExtendedSmartInfo();
  CMDStatusData GetCMDStatus();
  SupportedCMDsData GetSupportedCMDs();

 private:
  Owned<IScsiXfer> transfer_;
};
