#include "Dev/Foun/logger.h"

#include <cerrno>
#include <new>

#include "Dev/Foun/module_loader.h"

const wchar_t* const TPLoggerDLL::STR_LOGGER_DLL_NAME = L"Logger";
const char* const TPLoggerDLL::STR_LOGGER_DLL_FN_NAME = "GetLogger";

TPLoggerDLL* TPLoggerDLL::GetInst() {
  alignas(TPLoggerDLL) static unsigned char place[sizeof(TPLoggerDLL)];
  static TPLoggerDLL* const instance = new (place) TPLoggerDLL;
  return instance;
}

TPLoggerDLL::TPLoggerDLL() { Init(); }

void* TPLoggerDLL::Init() {
  using OSAL::LibraryUtilsImplMac;
  if (!module_) module_ = LibraryUtilsImplMac::LoadModuleLibrary(STR_LOGGER_DLL_NAME);
  if (!module_) return nullptr;
  void* entry = LibraryUtilsImplMac::GetModuleFuncAddress(module_, STR_LOGGER_DLL_FN_NAME);
  if (entry) entry_ = reinterpret_cast<int (*)(Logger**)>(entry);
  return entry;
}

Logger* TPLoggerDLL::GetLogger() {
  Logger* logger = nullptr;
  if (entry_) entry_(&logger);
  return logger;
}

Logger* Logger::GetInstance() { return TPLoggerDLL::GetInst()->GetLogger(); }

LogText& LogText::operator<<(const std::string& utf8) {
  // What is no UTF-8, such as a name on a foreign disk, must not take the rest of its text away.
  return *this << tp_strutils::AnyTextToWide(utf8);
}

void WriteLogRecord(int line, const char* function, const wchar_t* module, LogLevel level,
                    const std::function<void(LogText&)>& write) {
  constexpr size_t kLongest = 4000;  // a server's texts could fill the disk
  const int error = errno;
  try {
    if (Logger* logger = Logger::GetInstance()) {
      errno = error;  // the text may tell it
      LogText text;
      write(text);
      logger->Log(line, tp_strutils::UTF8ToWide(function).c_str(), module, static_cast<int>(level),
                  text.str().substr(0, kLongest).c_str());
    }
  } catch (...) {
    // A record that cannot be written must not disturb what it reports.
  }
  errno = error;
}

void WriteExceptionRecord(int line, const char* function, const wchar_t* module) {
  const auto write = [&](const auto& text) {
    WriteLogRecord(line, function, module, LogLevel::Failure, text);
  };
  try {
    throw;
  } catch (const std::exception& e) {
    write([&](LogText& text) { text << L"Unexpected std exception, what: " << e.what(); });
  } catch (...) {
    write([](LogText& text) { text << L"Unexpected exception"; });
  }
}
