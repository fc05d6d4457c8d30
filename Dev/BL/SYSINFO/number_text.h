// Numbers as the records tell them.

#pragma once

#include <cstdio>
#include <string>

// As printf writes them; `format` takes one number and few characters beside it.
template <class Number>
std::string Formatted(const char* format, Number number) {
  char text[400];  // the largest number has 309 digits
  std::snprintf(text, sizeof text, format, number);
  return text;
}
