// A foreign medium: it can be read, and answers no command.

#include "mac/drives/model.h"

namespace mac::drives {
namespace {

class Plain : public Kind {
 public:
  Options Defaults(const Options&) const override { return {}; }
};

const KindEntry kEntry("plain", std::make_unique<Plain>());

}  // namespace
}  // namespace mac::drives
