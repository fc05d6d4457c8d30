// A part of the state that is kept in memory and read anew only when the state has moved. While it
// has not, a look costs less than a microsecond.
#pragma once

#include <memory>
#include <mutex>

#include "mac/machine/database.h"
#include "mac/machine/log.h"
#include "mac/machine/machine.h"
#include "mac/machine/transaction.h"

namespace mac::machine {

// Which state this thread sees. Inside a change each write makes another one.
struct Mark {
  Head head{};
  std::int64_t inside = -1;
  bool operator==(const Mark& other) const { return head == other.head && inside == other.inside; }
};
Mark CurrentMark();
void DoDueWork();                                            // nothing inside a transaction
void ReadAsItStands(const std::function<void(Database&)>&);  // without due work

// static Copy<Tree> tree(ReadTree);  ...  tree.Get()->...
// Any thread may look; inside a transaction it sees what that transaction sees.
template <class Content>
class Copy {
 public:
  explicit Copy(std::function<Content(Database&)> read) : read_(std::move(read)) {}

  std::shared_ptr<const Content> Get() {
    DoDueWork();
    return AsItStands();
  }

  // When the state cannot be read: as it was last seen, or nothing. Not so in a transaction, which
  // must not go on from there.
  std::shared_ptr<const Content> AsItStands() {
    try {
      return Present();
    } catch (const std::exception& error) {
      if (InTransaction()) throw;
      Log(std::string("the machine cannot be read: ") + error.what());
    }
    std::lock_guard lock(mutex_);
    return content_ ? content_ : std::make_shared<const Content>();
  }

 private:
  std::shared_ptr<const Content> Present() {
    Mark mark = CurrentMark();
    {
      std::lock_guard lock(mutex_);
      if (content_ && mark == mark_) return content_;
    }
    std::shared_ptr<const Content> content;
    ReadAsItStands([&](Database& database) {
      mark = CurrentMark();
      content = std::make_shared<const Content>(read_(database));
    });
    std::lock_guard lock(mutex_);
    content_ = content;
    mark_ = mark;
    return content;
  }

  const std::function<Content(Database&)> read_;
  std::mutex mutex_;
  std::shared_ptr<const Content> content_;
  Mark mark_;
};

}  // namespace mac::machine
