// What the maker's cards and flash drives have said of themselves.
//
// While one is asked, every read of its files brings its health record instead, as a success. So it
// is asked until it has answered, and no more as long as it stays where it is.

#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "Dev/Foun/registry_walk.h"

// Any thread may call.
template <class Answer>
class CardAnswers {
 public:
  // What `ask` answers, which is called when the card at this node has said nothing so far.
  template <class Ask>
  std::optional<Answer> Get(const std::string& node, Ask ask) {
    // Another card gets another entry, also one that comes while this one is asked.
    const uint64_t card = mac::IORegistryEntryGetRegistryEntryID(DiskAt(node));
    {
      const std::lock_guard lock(mutex_);
      const auto known = answers_.find(card);
      if (known != answers_.end()) return known->second;
    }
    std::optional<Answer> answer = ask();
    const std::lock_guard lock(mutex_);
    if (answer && card != 0) answers_.insert_or_assign(card, *answer);
    return answer;
  }

 private:
  std::mutex mutex_;
  std::map<uint64_t, Answer> answers_;
};
