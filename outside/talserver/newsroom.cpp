/*
 * Picks one page from a full list of items, after filtering them by type, and puts the totals of
 * the filtered list beside it.
 */
#include "outside/talserver/newsroom.h"

Json::Value NewsPage(Json::Value whole, const Json::Value& request) {
  const std::string type = request.get("CONTENTSTYPE", "MAIN").asString();
  const Json::Int64 number = request["PAGENUMBER"].asInt(), size = request["PAGESIZE"].asInt();

  Json::Value page(Json::arrayValue);
  Json::Int64 count = 0;
  for (const Json::Value& item : whole["ITEMS"]) {
    if (type != "MAIN" && item["TYPE"] != type) continue;
    // The count covers only items that passed the filter: at 10 a page, those numbered 20 to 29
    // make page 2.
    if (size > 0 && count / size == number) page.append(item);
    ++count;
  }
  whole["ITEMS"] = page;
  whole["TOTALITEMS"] = count;
  // Rounds up: 21 items at 10 a page give 3 pages.
  whole["TOTALPAGES"] = size > 0 ? (count + size - 1) / size : 0;
  whole["PAGENUMBER"] = number;
  whole["PAGESIZE"] = size;
  if (request.isMember("CONTENTSTYPE")) whole["CONTENTSTYPE"] = type;
  return whole;
}
