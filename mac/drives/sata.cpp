// The internal SATA drive: ATA commands and nothing else.

#include "mac/drives/ata.h"
#include "mac/drives/self_test.h"

namespace mac::drives {
namespace {

class Sata : public Kind {
 public:
  Options Defaults(const Options&) const override { return IdentityOf("sata"); }
  void Ata(Drive& drive, AtaCommand& command, const Transfer& transfer) const override {
    RunAta(drive, command, transfer, nullptr);
  }
  void Left(Drive& drive, bool powerLost) const override {
    if (powerLost) InterruptSelfTest(drive);
  }
};

const KindEntry kEntry("sata", std::make_unique<Sata>());

}  // namespace
}  // namespace mac::drives
