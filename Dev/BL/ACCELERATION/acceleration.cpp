/*
 * Loads the acceleration's library and condenses its separate answers into one state.
 * `LoadAcceleration` hands out an object that is already initialised, or nothing, and `StatusOf`
 * accepts either, so callers can pass the result on unchecked.
 */
#include "Dev/BL/ACCELERATION/acceleration.h"

#include <algorithm>

#include "Dev/Foun/logger.h"

Loaded<IVARDENLOGIC> LoadAcceleration(const wchar_t* module, const char* function,
                                      const ErrorText* codes) {
  const auto log = [&](const char* what, unsigned code) {
    // Without `codes` the text is logged alone.
    TP_LOG_AS(function, module, Failure,
              what << (codes ? ", Error code:" + (*codes)(code) : std::string()));
  };
  auto acceleration = LoadObject<CreateVardenLogicFunction>(
      "VARDENLOGIC", "CreateNew_VARDENLOGIC", [&](Missing what) {
        if (what == Missing::kLibrary) log("Unable to Load VARDENLOGIC library", 110);
        if (what == Missing::kFactory) log("Failed to load VARDEN BL entry point", 109);
      });
  if (acceleration) acceleration->Init();
  return acceleration;
}

AccelerationStatus StatusOf(IVARDENLOGIC* acceleration) {
  using Status = AccelerationStatus;
  // The default status is `kMissing`.
  if (acceleration == nullptr) return {};
  constexpr uint32_t kErrors[] = {3, 17, 18, 19, 20, 21, 44};
  const auto text = [](const wchar_t* wide) { return tp_strutils::WideToUTF8(wide ? wide : L""); };

  const bool isSupported = acceleration->IsSupported() == 1;
  const uint32_t reason = isSupported ? 0 : acceleration->GetUnsupportedReason();
  const bool hasDrive = acceleration->QueryStatus() == 1;
  const uint8_t response = acceleration->GetResponseCode();
  const uint32_t code = acceleration->GetStatusCode();

  // The three conditions exclude each other, as they differ in `hasDrive` or `response`. With a
  // drive, response 4 and code 1 mean on; response 1 and code 17 mean faulty; without a drive,
  // response 4 and code 2 mean off.
  const bool isOn = hasDrive && response == 4 && code == 1;
  const bool isFaulty =
      hasDrive && response == 1 &&
      std::find(std::begin(kErrors), std::end(kErrors), code) != std::end(kErrors);
  const bool isOff = !hasDrive && response == 4 && (code == 2 || code == 3);

  const auto withDrive = [&](Status::eState state, uint32_t error) {
    return Status{state, error, text(acceleration->GetTargetSerialNo()),
                  text(acceleration->GetTargetModelName()), response};
  };
  // Support is decided first: on an unsupported system only `isOn` still matters, and a fault or
  // being off is reported as `kUnsupported` with the reason.
  if (!isSupported) {
    return isOn ? withDrive(Status::kOnUnsupported, reason) : Status{Status::kUnsupported, reason};
  }
  if (isOn) return withDrive(Status::kOn, 0);
  if (isFaulty) return withDrive(Status::kFaulty, code);
  if (isOff) return Status{Status::kOff};
  // Whatever fits no pattern ends here, for instance response 1 with code 17 but no drive. Code
  // and response are kept for the log.
  return Status{Status::kFailed, code, "", "", response};
}
