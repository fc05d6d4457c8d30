// What request handlers and the other objects of the service see of it. Any thread may call.
//
// Some of its parts are shared by reference. They lock themselves, and never call anybody while
// they do. Whoever needs registrations and subscriptions takes the registrations first.

#pragma once

#include <json/json.h>

#include <functional>
#include <string>

class AutoBackups;   // auto_backups.h: backups that are due, and reminders of them
class BlockingMark;  // blocking_mark.h: whether a user interface keeps the service from ending
class F2PMsgCallbackList;  // subscriptions.h: who hears which feature
class Registrations;       // registrations.h: the user interfaces that take part, each watched

// Every setting of the service goes by this path and its name.
inline constexpr wchar_t kSettingsPath[] = L"SOFTWARE\\Orvenda Talveron";

class ISvcCommon {
 public:
  // False when there is no such setting; `value` then stays as it was.
  virtual bool ReadStringData(const std::wstring& keyPath, const std::wstring& valueName,
                              std::wstring& value) = 0;
  virtual bool WriteStringData(const std::wstring& keyPath, const std::wstring& valueName,
                               const std::wstring& value) = 0;

  // The system notices as they are now: an array, or null.
  virtual Json::Value GetSysNotice() = 0;

  // Queues `message` for the port `target`, and returns at once. With `retry` it is tried four
  // times in a row. Request handlers answer through their `Request` (request.h).
  virtual void ReplyOneUI(const std::string& message, const std::string& target, bool retry) = 0;
  // Queues it for every registered user interface.
  virtual void NotifyUIs(const std::string& message) = 0;

  // For what may wait for a drive, a server, a program of the system or another feature, and hang
  // with it: only jobs of the same `line` wait for each other. At the service's end those that run
  // are waited for, and all behind them are dropped.
  virtual void RunInLine(const std::string& line, std::function<void()> job) = 0;
  // For what may never be answered: `ask` runs on a thread that nobody ends (open_questions.h).
  virtual void Ask(std::function<bool()> ask, std::function<void(bool)> answered) = 0;

  virtual void VardenUpdate() = 0;  // starts the update of the drive acceleration's module

  // Remembers which drives there are. Before each rescan.
  virtual void GetDeviceListBeforeRefresh() = 0;

  virtual Registrations& GetRegistrations() = 0;
  virtual F2PMsgCallbackList& GetF2pMsgSubscribers() = 0;
  virtual AutoBackups& GetAutoBackups() = 0;
  virtual BlockingMark& GetBlockingMark() = 0;

  virtual ~ISvcCommon() = default;
};
