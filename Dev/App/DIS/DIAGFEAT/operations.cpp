/*
 * Runs operations one after another on a single worker and keeps a list by which the command
 * thread sees what still works or waits.
 */
#include "Dev/App/DIS/DIAGFEAT/operations.h"

#include <algorithm>

#include "Dev/Foun/boundary.h"

bool Operations::CanStart() const {
  const Operation* latest = Latest();
  return latest == nullptr || latest->isOver || latest->IsInterrupted();
}

void Operations::Start(std::shared_ptr<Operation> operation, std::function<void(Operation&)> work) {
  const auto isOver = [](const auto& before) { return before->isOver.load(); };
  // Drops what is over; the new operation is added below, so Latest still finds one.
  all_.erase(std::remove_if(all_.begin(), all_.end(), isOver), all_.end());
  // The copied pointer keeps the operation alive for the worker, whatever becomes of the list.
  worker_.Start([this, operation, work = std::move(work)] {
    running_ = operation->scan;
    if (!AtBoundary(module_, "Start", [&] { work(*operation); })) {
      operation->last.errType = DISFeatMsg::kFailed;
    }
    operation->isOver = true;  // whoever hears of it may start the next one
    tell_(operation->last);
  });
  all_.push_back(std::move(operation));
}

bool Operations::IsAtRest() const {
  return std::all_of(all_.begin(), all_.end(),
                     [](const auto& operation) { return operation->isOver.load(); });
}

bool Operations::IsAtWork(unsigned disk) const {
  return std::any_of(all_.begin(), all_.end(), [&](const auto& operation) {
    return operation->disk == disk && !operation->isOver;
  });
}
