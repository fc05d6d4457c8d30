// Administrator rights. The system asks the user, in his language, each time anew, and the calling
// thread waits for his answer.

#pragma once

#include <string>
#include <unordered_map>

#include "Dev/Foun/export.h"
#include "mac/authorization.h"

EXPORTED std::string GetTalLang();  // for users of the library

// A step that needs rights: for which tool, and what the user is told.
struct PrivilegedStep {
  const char* name;  // in log records
  const char* tool;
  const std::unordered_map<std::string, std::wstring>& prompts;  // by language
  const wchar_t* otherPrompt;                                    // for any other language
  const wchar_t* logged;  // stands behind the texts of log records
};

// administrator_prompts.cpp
extern const PrivilegedStep kReadMBR;            // reading a disk's first sector
extern const PrivilegedStep kSetAllocationSize;  // 128 KiB
extern const PrivilegedStep kSetChosenAllocationSize;

enum class Answer { Granted, Refused, NotAsked };  // NotAsked: the question could not be made

// On Granted, `rights` start the step's tool any number of times; they end with their last copy.
Answer AskAdministrator(const PrivilegedStep& step, mac::AuthorizationRef& rights);
