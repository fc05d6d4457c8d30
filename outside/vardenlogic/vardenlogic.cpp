// Drive acceleration of the modelled Mac. All that it knows stands in the machine's key `varden`:
// the target drive, none while "serial" is empty, and the error that it has there.

#include "outside/include/vardenlogic.h"

#include "Dev/Foun/boundary.h"
#include "Dev/Foun/export.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/whole_file.h"
#include "mac/machine/machine.h"

namespace machine = mac::machine;

namespace {

constexpr wchar_t kModule[] = L"VARDENLOGIC";

// Read anew on every call and not kept in the object, so a change to the key shows at the next
// query.
mac::Value State() { return machine::Setting("varden"); }

// Writes the whole value back with three members changed, so "supported" and "reason" keep what
// they had. Two empty texts remove the target. An earlier error is cleared either way.
void SetTarget(const std::string& model, const std::string& serial) {
  machine::Change([&](machine::Database&) {
    mac::Value state = State();
    state.set("model", model);
    state.set("serial", serial);
    state.set("error", 0);
    machine::Set("varden", state);
  });
}

// The status with which a request is refused.
std::optional<uint32_t> Refusal(const char* request) {
  const auto fault = machine::Fault("varden", {request});
  if (!fault) return {};
  return static_cast<uint32_t>(machine::Number(*fault, "status"));
}

class VardenLogic : public IVARDENLOGIC {
 public:
  // Ends the object that CreateNew_VARDENLOGIC made, and with it the texts that the getters handed
  // out.
  void Release() override { delete this; }
  void Init() override {}

  int IsSupported() override {
    return AtBoundary(kModule, __func__, 0, [] { return State()["supported"].asBool() ? 1 : 0; });
  }
  uint8_t GetUnsupportedReason() override {
    return AtBoundary(kModule, __func__, uint8_t{0},
                      [] { return static_cast<uint8_t>(State()["reason"].asInt()); });
  }

  // The result says whether there is a target, and the response whether there is an error: 4 for
  // none, 1 for one, whose number is then the status. Without an error, the status is 1 with a
  // target and 2 without. Also refreshes the names that the getters return.
  int QueryStatus() override {
    return AtBoundary(kModule, __func__, 0, [&] {
      const mac::Value state = State();
      const auto error = static_cast<uint32_t>(state["error"].asInt());
      model_ = tp_strutils::UTF8ToWide(state["model"].asString());
      serial_ = tp_strutils::UTF8ToWide(state["serial"].asString());
      if (serial_.empty()) return error == 0 ? Answer(0, 4, 2) : Answer(0, 1, error);
      return error == 0 ? Answer(1, 4, 1) : Answer(1, 1, error);
    });
  }

  int Enable(const char* model, const char* serial, const char*, int, int) override {
    return AtBoundary(kModule, __func__, 0, [&] {
      if (const auto status = Refusal("enable")) return Answer(0, 0, *status);
      SetTarget(model, serial);
      // QueryStatus runs first, as an argument: it supplies the result and loads the new names.
      // Its response and status are then overwritten. A refusal returns earlier and leaves target
      // and names alone.
      return Answer(QueryStatus(), 4, 1);
    });
  }
  void Disable() override {
    AtBoundary(kModule, __func__, [&] {
      const auto status = Refusal("disable");
      if (!status) SetTarget("", "");
      // The response is 3 in both cases; only the status tells success, 5, from a refusal.
      Answer(0, 3, status.value_or(5));
    });
  }

  int CreateREMLFile() override {
    return AtBoundary(kModule, __func__, 0, [] {
      // Any refusal gives plain 0 here; response and status stay as the last call left them.
      if (Refusal("file")) return 0;
      const std::wstring path = OSAL::SystemUtilsImplMac::GetCurrentExeDir() + L"/REML.enc";
      return ReplaceFile(OSAL::SystemUtilsImplMac::MakeNativePath(path), "REML\n") ? 1 : 0;
    });
  }

  uint8_t GetResponseCode() override { return response_; }
  uint32_t GetStatusCode() override { return status_; }
  // Points into the member, so it holds only until the next QueryStatus, Enable or Release.
  const wchar_t* GetTargetModelName() override { return model_.c_str(); }
  const wchar_t* GetTargetSerialNo() override { return serial_.c_str(); }

 private:
  // Sets what the getters report and hands the result through, so that a method can do both in its
  // return.
  int Answer(int result, uint8_t response, uint32_t status) {
    response_ = response;
    status_ = status;
    return result;
  }

  uint8_t response_ = 0;
  uint32_t status_ = 0;
  std::wstring model_, serial_;
};

}  // namespace

extern "C" EXPORTED IVARDENLOGIC* CreateNew_VARDENLOGIC() { return new VardenLogic; }
