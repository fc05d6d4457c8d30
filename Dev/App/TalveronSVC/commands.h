// The commands that the service knows.

#pragma once

#include <string>

class Request;

struct Command {
  const char* name;
  void (*handle)(Request&);
  const char* answerTo;    // "to" of its answer
  const char* answerName;  // "cmd" of its answer
  const char* failure;     // further members of the answer that says that it didn't work
};

// Names are compared exactly. Null for an unknown one.
const Command* FindCommand(const std::string& name);
