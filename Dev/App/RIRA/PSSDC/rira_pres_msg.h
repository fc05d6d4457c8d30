// A command for the portable-drive feature: {"CMD_TYPE":23,"diskIndex":4,"psid":"..."}. The number
// says which command it is; its parameters stand beside it. The user interface and the service send
// such messages, and the feature reads them:
//
//   RIRAPresMsg message;                  RIRAPresMsg message;
//   message.SetParam(revert);             if (!message.Parse(text)) return;
//   Send(message.ToStr());                if (message.cmdType == RIRAPresMsg::kRevert) {
//                                           RIRAPresMsg::Revert revert;
//                                           if (!message.GetParam(revert)) return;
//
// Nothing here checks whether a number is a command, or whether values make sense. Nothing throws:
// failures are logged. A message serves one command, on one thread.

#pragma once

#include <json/json.h>

#include <cstdint>
#include <string>
#include <tuple>

#include "Dev/App/RIRA/PSSDC/rira_common.h"

class RIRAPresMsg : public RIRACommon {
 public:
  enum Command : int32_t {
    kRelease = 1,
    kGetState = 2,
    kSetPassword = 4,
    kUnlock = 5,
    kRemovePassword = 6,
    kFP_EnrollStart = 7,
    kFP_EnrollState = 8,
    kFP_EnrollCancel = 9,
    kFP_Remove = 10,
    kDeviceArrived = 11,
    kDeviceLeft = 12,
    kChangePassword = 15,
    kSetName = 16,
    kSetNameWithPassword = 17,  // its parameters are those of SetName
    kUpdateSArea = 18,
    kUpdateFW = 19,
    kUpdateBB = 20,
    kFP_SetName = 21,
    kInitTCG = 22,
    kRevert = 23,
    kValidatePwd = 24,
    kLock = 26,  // its parameters are those of Unlock
  };

  // The parameters of each command. A disk or a fingerprint's slot of 255 is none. Passwords are
  // scrambled, and then in Base64.

  struct OfDrive {
    bool useIndex = false;  // the drive is known by its index, else by its path
    uint8_t diskIndex = 255;
    std::string devPath;
    static constexpr auto kKeys =
        JsonKeys(JsonKey{"useIndex", &OfDrive::useIndex}, JsonKey{"diskIndex", &OfDrive::diskIndex},
                 JsonKey{"devPath", &OfDrive::devPath});
  };
  struct GetState : OfDrive {
    static constexpr Command kCommand = kGetState;
  };
  struct OfOwner : OfDrive {
    std::string encodedPwd;
    static constexpr auto kKeys =
        std::tuple_cat(OfDrive::kKeys, JsonKeys(JsonKey{"d", &OfOwner::encodedPwd}));
  };
  struct SetPassword : OfOwner {
    static constexpr Command kCommand = kSetPassword;
  };
  struct Unlock : OfOwner {
    static constexpr Command kCommand = kUnlock;
  };
  struct OfFingerprint : OfDrive {
    uint8_t fpIndex = 255;
    static constexpr auto kKeys =
        std::tuple_cat(OfDrive::kKeys, JsonKeys(JsonKey{"fpIndex", &OfFingerprint::fpIndex}));
  };
  struct FP_EnrollStart : OfFingerprint {
    static constexpr Command kCommand = kFP_EnrollStart;
  };
  struct FP_EnrollState : OfDrive {
    static constexpr Command kCommand = kFP_EnrollState;
  };
  struct FP_EnrollCancel : OfDrive {
    static constexpr Command kCommand = kFP_EnrollCancel;
  };
  struct FP_Remove : OfFingerprint {
    static constexpr Command kCommand = kFP_Remove;
  };
  struct FP_SetName : OfFingerprint {
    std::string name;
    static constexpr Command kCommand = kFP_SetName;
    static constexpr auto kKeys =
        std::tuple_cat(OfFingerprint::kKeys, JsonKeys(JsonKey{"name", &FP_SetName::name}));
  };
  struct SetName : OfDrive {
    bool usePassword = false;  // the drive wants `encodedPwd` for it
    std::string name;
    std::string encodedPwd;
    static constexpr Command kCommand = kSetName;
    static constexpr auto kKeys =
        std::tuple_cat(OfDrive::kKeys, JsonKeys(JsonKey{"usePassword", &SetName::usePassword},
                                                JsonKey{"name", &SetName::name},
                                                JsonKey{"d", &SetName::encodedPwd}));
  };

  struct OfDiskOwner {
    uint8_t diskIndex = 255;
    std::string encodedPwd;
    static constexpr auto kKeys = JsonKeys(JsonKey{"diskIndex", &OfDiskOwner::diskIndex},
                                           JsonKey{"d", &OfDiskOwner::encodedPwd});
  };
  struct ValidatePwd : OfDiskOwner {
    static constexpr Command kCommand = kValidatePwd;
  };
  struct RemovePassword : OfDiskOwner {
    static constexpr Command kCommand = kRemovePassword;
  };
  struct ChangePassword : OfDiskOwner {
    std::string encodedNewPwd;
    static constexpr Command kCommand = kChangePassword;
    static constexpr auto kKeys =
        std::tuple_cat(OfDiskOwner::kKeys, JsonKeys(JsonKey{"e", &ChangePassword::encodedNewPwd}));
  };
  struct InitTCG {
    uint8_t diskIndex = 255;
    static constexpr Command kCommand = kInitTCG;
    static constexpr auto kKeys = JsonKeys(JsonKey{"diskIndex", &InitTCG::diskIndex});
  };
  struct Revert {
    uint8_t diskIndex = 255;
    std::string psid;  // as it is printed on the drive
    static constexpr Command kCommand = kRevert;
    static constexpr auto kKeys =
        JsonKeys(JsonKey{"diskIndex", &Revert::diskIndex}, JsonKey{"psid", &Revert::psid});
  };

  // From the service, with the text by which it knows the device. Note the small "p".
  struct DeviceArrived {
    std::string devPath;
    static constexpr Command kCommand = kDeviceArrived;
    static constexpr auto kKeys = JsonKeys(JsonKey{"devpath", &DeviceArrived::devPath});
  };
  struct DeviceLeft {
    std::string devPath;
    static constexpr Command kCommand = kDeviceLeft;
    static constexpr auto kKeys = JsonKeys(JsonKey{"devpath", &DeviceLeft::devPath});
  };

  // Nobody sends these three, and the feature refuses them.
  struct UpdateSArea {};
  struct UpdateFW {};
  struct UpdateBB {};

  virtual ~RIRAPresMsg() = default;

  // False when the text is no JSON object, or its number is none. A message without a number has 0.
  bool Parse(const std::string& text);
  // UTF-8, on one line that ends with a line feed. Empty after a failure.
  std::string ToStr();

  // Reads the parameters of a command, whichever it is. A parameter that is missing becomes false,
  // 0 or empty: what a new record holds stays only from the first one on that can't be read, and
  // then the answer is false.
  template <class Record>
  bool GetParam(Record& record) {
    return Attempt(__func__, [&] { ReadJson(root, record); });
  }

  // Makes this the record's command. Members that are there already and have other names stay.
  template <class Record>
  void SetParam(const Record& record) {
    Attempt(__func__, [&] {
      cmdType = Record::kCommand;
      AddMembers(root, record);
    });
  }
  void SetParam(const SetName& record) {
    SetParam<SetName>(record);
    if (record.usePassword) cmdType = kSetNameWithPassword;
  }

  // They have no parameters.
  bool GetParam(UpdateSArea&) { return true; }
  bool GetParam(UpdateFW&) { return true; }
  bool GetParam(UpdateBB&) { return true; }
  void SetParam(const UpdateSArea&) {}
  void SetParam(const UpdateFW&) {}
  void SetParam(const UpdateBB&) {}

  int32_t cmdType = 0;
  Json::Value root;  // the whole message
};
