// System notices as one message for the service:
//
//   {"SYS_NOTICE":[{"COMMON":true,"FEEDBACK":[83,67],"ITEM":"OS Version","LEVEL":1,"MODEL":"",
//                   "NOTIFICATION_ALARM":false,"SERIAL":"","STATE":"14.5.0"}]}

#pragma once

#include <string>
#include <vector>

#include "Dev/Pres/UIMGR/feature_records.h"

class UIMNotiMsgSysNotice {
 public:
  UIMNotiMsgSysNotice() = default;
  explicit UIMNotiMsgSysNotice(std::vector<SystemNoticeInfo> notices)
      : notices_(std::move(notices)) {}

  std::string ToStr() const;  // empty on failure

  // False: the text is no such message, and the notices stay. Alarms aren't read, and "FEEDBACK"
  // only where it is a text.
  bool Parse(const std::string& text);

  const std::vector<SystemNoticeInfo>& notices() const { return notices_; }

 private:
  std::vector<SystemNoticeInfo> notices_;
};
