// Two small lists that the version manager hands out: copies of what the server's first answer
// held.

#pragma once

#include <cstddef>
#include <string>

class INoticeList {
 public:
  virtual ~INoticeList() = default;
  virtual void Release() = 0;
  virtual size_t GetSize() = 0;
  // UTF-8, valid until Release; null for an empty notice. False for an index behind the end.
  virtual bool GetNotice(const char** text, size_t index) = 0;
};

// A link of the user interface.
struct FuncLink {
  std::string name;
  std::string version;
  std::string url;

  std::string toJson() const;  // {"NAME": "x", "VER": "1", "URL": "y"}
};

class IFuncLinks {
 public:
  virtual ~IFuncLinks() = default;
  virtual void Release() = 0;
  virtual size_t GetSize() = 0;
  virtual void addFuncLink(const FuncLink& link) = 0;
  virtual std::string GetFuncLinksJsonArray() = 0;  // "[]" without links
};
