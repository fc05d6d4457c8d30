// How every library writes its log records. Without a logger nothing is written and everything else
// works the same.
//
//   TP_LOG(L"SILH", Failure, L"DLL load failed, last error[" << errno << L"]");
//
// The text is only built when there is a logger. Texts of any kind can be streamed, UTF-8 ones too.
// `errno` is kept, and nothing is ever thrown.

#pragma once

#include <functional>
#include <sstream>
#include <string>

#include "Dev/Foun/texts.h"
#include "outside/include/Logger.h"

enum class LogLevel {
  Notice = 1,
  Progress = 2,  // or a lesser notice, such as a fallback taken
  Info = 3,      // milestones
  Failure = 4,
  Caught = 5,  // an exception or failure that ended at an exported factory
};

#define TP_LOG(module, level, text) TP_LOG_AS(__func__, module, level, text)

// In a `catch (...)`: the exception that it caught, as a failure.
//
//   catch (...) { TP_LOG_EXCEPTION("Scan", L"SILH"); }
#define TP_LOG_EXCEPTION(function, module) WriteExceptionRecord(__LINE__, function, module)

// As TP_LOG, where the reporting function's own name is not the one to report, as in a lambda.
#define TP_LOG_AS(function, module, level, text)              \
  WriteLogRecord(__LINE__, function, module, LogLevel::level, \
                 [&](LogText& record) { record << text; })

// A wide text stream that also takes narrow UTF-8 texts.
class LogText {
 public:
  template <class T>
  LogText& operator<<(const T& value) {
    text_ << value;
    return *this;
  }
  LogText& operator<<(const std::string& utf8);
  LogText& operator<<(const char* utf8) { return *this << std::string(utf8 ? utf8 : ""); }
  LogText& operator<<(char* utf8) { return *this << static_cast<const char*>(utf8); }
  std::wstring str() const { return text_.str(); }

 private:
  std::wostringstream text_;
};

void WriteLogRecord(int line, const char* function, const wchar_t* module, LogLevel level,
                    const std::function<void(LogText&)>& write);
void WriteExceptionRecord(int line, const char* function, const wchar_t* module);

// This library's binding to the logger library. Made on first use and never given back, since
// threads may log until the very end of the process.
class TPLoggerDLL {
 public:
  static const wchar_t* const STR_LOGGER_DLL_NAME;
  static const char* const STR_LOGGER_DLL_FN_NAME;

  static TPLoggerDLL* GetInst();

  // Null when the library, its entry or its object is missing.
  Logger* GetLogger();

  // Binds again after a failure. Null when that fails, too.
  void* Init();

 private:
  TPLoggerDLL();

  void* module_ = nullptr;
  int (*entry_)(Logger**) = nullptr;
};
