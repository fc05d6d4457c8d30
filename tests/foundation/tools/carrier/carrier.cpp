// A library that carries the foundation, as each of the product's does.

#include "Dev/Foun/export.h"
#include "Dev/Foun/logger.h"

// What a header shared by two libraries may bring into both.
struct Shared {
  static int& Count() {
    static int count = 0;
    return count;
  }
};

extern "C" EXPORTED int CountCall() { return ++Shared::Count(); }

extern "C" EXPORTED bool HasLogger() {
  TP_LOG(L"CARRIER", Info, L"asked");
  return Logger::GetInstance() != nullptr;
}
