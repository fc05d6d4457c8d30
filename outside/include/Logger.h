// The logger that the maker ships beside the system: a library libLogger, found at run time.

#pragma once

// Any thread may call. The object lives until the process ends and is never deleted by its users.
class Logger {
 public:
  virtual ~Logger() = default;
  virtual void Log(int line, const wchar_t* function, const wchar_t* module, int level,
                   const wchar_t* message) = 0;

  // The logger, or null when there is none. Belongs to the users' side (Dev/Foun/logger.h).
  static Logger* GetInstance();
};

// Exported by the library. Always answers 1.
extern "C" int GetLogger(Logger** out);
