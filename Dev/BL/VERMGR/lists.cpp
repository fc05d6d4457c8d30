#include "Dev/BL/VERMGR/lists.h"

#include <json/json.h>

#include "Dev/Foun/boundary.h"

namespace {

std::string Quoted(const std::string& text) {
  Json::StreamWriterBuilder form;
  form["emitUTF8"] = true;  // as it is, not as \u0000
  return Json::writeString(form, text);
}

}  // namespace

bool NoticeList::GetNotice(const char** text, size_t index) {
  if (index >= notices_.size()) return false;
  *text = notices_[index].empty() ? nullptr : notices_[index].c_str();
  return true;
}

std::string FuncLink::toJson() const {
  return "{\"NAME\": " + Quoted(name) + ", \"VER\": " + Quoted(version) +
         ", \"URL\": " + Quoted(url) + "}";
}

std::string FuncLinks::GetFuncLinksJsonArray() {
  return AtBoundary(L"VERMGR", __func__, "[]", [&] {
    std::string list = "[";
    for (const FuncLink& link : links_) list += (list.size() > 1 ? "," : "") + link.toJson();
    return list + "]";
  });
}
