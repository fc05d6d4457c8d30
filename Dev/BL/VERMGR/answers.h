// The update server's answers, read from JSON. An answer that can't be read leaves the object as it
// was, and so does one that is too large to be the maker's: everybody would wait for its lists.
// Texts are UTF-8; what the server doesn't say is empty, 0 or false.

#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

#include "Dev/BL/VERMGR/update_messages.h"

// One function of the system, and the module that does it.
struct BaseFunctionInfo {
  std::string func;  // its code, "HOME"
  std::string name;  // to show
  std::string version;
  std::string url, hash;  // of its archive; the first answer alone has them
  std::string notice;
  bool onlyBL = false;             // business logic without a plug-in
  bool balloonAlarmAvail = false;  // announce it
};

// What the function manager reads of an answer.
class IRMessage {
 public:
  virtual ~IRMessage() = default;

  virtual bool ParseJsonString(const std::string& text) = 0;

  // {"MSG", "VERINFOLIST": the functions, "SSDLISTINFO": the drives}; the last in R2 alone.
  virtual std::string MakeJsonFunctionObjectForFM() const = 0;
};

// The answer to T1.
class R1 : public IRMessage {
 public:
  struct BaseNoticeInfo {
    std::string item, version, language, content;
  };
  struct BaseFuncLinkInfo {
    std::string name, version, url;  // the URL is an OpenableLink
  };

  bool ParseJsonString(const std::string& text) override;
  std::string MakeJsonFunctionObjectForFM() const override;

  BaseFunctionInfo language;  // the language module
  std::vector<BaseNoticeInfo> notices;
  std::vector<BaseFuncLinkInfo> funcLinks;
};

// The answer to T2.
class R2 : public IRMessage {
 public:
  struct BaseSystemNoticeInfo {
    std::string item;
    std::string check;  // its state
    std::string language, feedback;
    int32_t level = 0;
    bool balloonAlarmAvail = false;
  };
  struct ExceptFuncInfo {
    std::string name, func;
  };
  struct SSDInfo {
    std::string model, firmwareRevision, serialNumber;
    std::string latestFirmware;
    bool isOrvenda = false;
    int32_t genuine = 0;
    int32_t sequentialRead = 0, sequentialWrite = 0, randomRead = 0, randomWrite = 0;
    std::array<int32_t, 14> benchProfile{};  // as in IVM::AddFeatsForSSD
    int32_t warningTemperature = 0, criticalTemperature = 0;
    std::vector<BaseFunctionInfo> functions;
    std::vector<ExceptFuncInfo> exceptFunctions;  // withheld from this drive
    std::vector<BaseSystemNoticeInfo> notices;
  };
  struct BaseTalveronInfo {
    std::string version, url, notice;  // the URL comes with V1
    bool balloonAlarm = false;
  };

  bool ParseJsonString(const std::string& text) override;
  std::string MakeJsonFunctionObjectForFM() const override;

  std::vector<BaseFunctionInfo> commonFunctions;
  std::vector<SSDInfo> drives;
  std::vector<BaseSystemNoticeInfo> notices;
  BaseTalveronInfo installer;  // an answer that names none leaves the last one
};

// The answer to U1.
struct V1 {
  std::vector<V1_UpdateResData> updates;
  bool Parse(const std::string& text);
};
