// The internal NVMe drive.

#include "mac/drives/nvme.h"

namespace mac::drives {

namespace {

class NvmeDrive : public Kind {
 public:
  Options Defaults(const Options&) const override { return IdentityOf("system"); }
  void Nvme(Drive& drive, NvmeCommand& command, const Transfer& data) const override {
    RunNvme(drive, command, data);
  }
};

const KindEntry kEntry("nvme", std::make_unique<NvmeDrive>());

}  // namespace

}  // namespace mac::drives
