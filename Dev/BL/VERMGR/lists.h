// The lists that the version manager hands out.

#pragma once

#include <string>
#include <utility>
#include <vector>

#include "Dev/BL/VERMGR/notices_and_links.h"

class NoticeList : public INoticeList {
 public:
  explicit NoticeList(std::vector<std::string> notices) : notices_(std::move(notices)) {}
  void Release() override { delete this; }
  size_t GetSize() override { return notices_.size(); }
  bool GetNotice(const char** text, size_t index) override;

 private:
  const std::vector<std::string> notices_;
};

class FuncLinks : public IFuncLinks {
 public:
  void Release() override { delete this; }
  size_t GetSize() override { return links_.size(); }
  void addFuncLink(const FuncLink& link) override { links_.push_back(link); }
  std::string GetFuncLinksJsonArray() override;

 private:
  std::vector<FuncLink> links_;
};
