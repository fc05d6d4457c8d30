// Drive acceleration, loaded anew for each use, as its callers do.

#include <gtest/gtest.h>

#include "Dev/Foun/loaded_library.h"
#include "outside/include/vardenlogic.h"
#include "tests/support/installed_product.h"
#include "tests/support/machine.h"

namespace {

using Codes = std::vector<unsigned>;  // result, response code, status code

// Runs one request on a new object and reads the codes from that same object before it goes.
// Whatever a later call still sees must therefore have been kept outside the object.
template <class Request>
Codes Ask(Request request) {
  const auto logic = LoadObject<CreateVardenLogicFunction>("VARDENLOGIC", "CreateNew_VARDENLOGIC");
  logic->Init();
  const int result = request(*logic);
  return {static_cast<unsigned>(result), logic->GetResponseCode(), logic->GetStatusCode()};
}

Codes Status(const std::wstring& serial) {
  return Ask([&](IVARDENLOGIC& logic) {
    const int result = logic.QueryStatus();
    // Checked inside the request, as the serial number is read from the object that has just made
    // the query.
    EXPECT_EQ(logic.GetTargetSerialNo(), serial);
    return result;
  });
}
Codes Enable() {
  return Ask([](IVARDENLOGIC& logic) { return logic.Enable("Model", "S1", "931.51", 2, 2); });
}
Codes Disable() {
  // Disabling returns nothing, so the result is a fixed 0 and only the two codes tell how it went.
  return Ask([](IVARDENLOGIC& logic) { return logic.Disable(), 0; });
}

}  // namespace

TEST(DriveAcceleration, OutlivesItsObjects) {
  const control::TestMachine mac;
  EXPECT_EQ(Status(L""), (Codes{0, 4, 2}));
  // Hits only the next attempt: the first enabling ends with status 20 and changes nothing, the
  // second succeeds.
  Macctl("fault varden enable status=20");
  EXPECT_EQ(Enable(), (Codes{0, 0, 20}));
  EXPECT_EQ(Status(L""), (Codes{0, 4, 2}));

  EXPECT_EQ(Enable(), (Codes{1, 4, 1}));
  EXPECT_EQ(Status(L"S1"), (Codes{1, 4, 1}));
  // Puts an error on the accelerated drive. It is still reported as accelerated, with its serial
  // number, but with 1 and 17 as codes.
  control::Run({"set", "varden", R"({"supported":true,"model":"Model","serial":"S1","error":17})"});
  EXPECT_EQ(Status(L"S1"), (Codes{1, 1, 17}));

  Macctl("fault varden disable status=44");
  EXPECT_EQ(Disable(), (Codes{0, 3, 44}));
  // The failed disabling has left both the acceleration and its error as they were.
  EXPECT_EQ(Status(L"S1"), (Codes{1, 1, 17}));
  EXPECT_EQ(Disable(), (Codes{0, 3, 5}));
  EXPECT_EQ(Status(L""), (Codes{0, 4, 2}));
}

TEST(DriveAcceleration, TellsWhyItIsNotSupported) {
  const control::TestMachine mac;
  const auto supported = [](IVARDENLOGIC& logic) { return logic.IsSupported(); };
  // Only the result matters here, which is a truth value turned into 1 or 0.
  EXPECT_EQ(Ask(supported)[0], 1u);
  control::Run({"set", "varden", R"({"supported":false,"reason":9})"});
  EXPECT_EQ(Ask(supported)[0], 0u);
  EXPECT_EQ(Ask([](IVARDENLOGIC& logic) { return logic.GetUnsupportedReason(); })[0], 9u);
}

TEST(DriveAcceleration, WritesItsFileBesideTheLibraries) {
  const control::TestMachine mac;
  const InstalledProduct product({"libVARDENLOGIC.dylib"});
  const auto file = product.libraries / "REML.enc";
  const auto create = [](IVARDENLOGIC& logic) { return logic.CreateREMLFile(); };
  // Spoils one attempt: the first returns 0 and leaves no file behind, the second writes it.
  Macctl("fault varden file");
  EXPECT_EQ(Ask(create)[0], 0u);
  EXPECT_FALSE(ghc::filesystem::exists(file));
  EXPECT_EQ(Ask(create)[0], 1u);
  EXPECT_TRUE(ghc::filesystem::exists(file));
}
