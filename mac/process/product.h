// The product on a test machine.
#pragma once

namespace mac::control {

// What this test program belongs to, in a folder of the machine's own, from which the test and all
// that it starts then run. The files are links to the build's.
void LayOutOwnProduct();

}  // namespace mac::control
