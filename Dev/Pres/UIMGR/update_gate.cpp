#include "Dev/Pres/UIMGR/update_gate.h"

void UpdateGate::lock() {
  std::unique_lock lock(mutex_);
  changed_.wait(lock, [this] { return !updating_ && announced_ == 0; });
  updating_ = true;
}

bool UpdateGate::try_lock() {
  std::lock_guard lock(mutex_);
  if (updating_ || announced_ != 0) return false;
  return updating_ = true;
}

void UpdateGate::unlock() {
  std::lock_guard lock(mutex_);
  updating_ = false;
  changed_.notify_all();
}

UpdateGate::Announced UpdateGate::Announce() {
  std::lock_guard lock(mutex_);
  return updating_ ? nullptr : Add();
}

UpdateGate::Announced UpdateGate::AnnounceLater() {
  std::unique_lock lock(mutex_);
  const unsigned ends = ends_;
  changed_.wait(lock, [&] { return !updating_ || ends_ != ends; });
  return ends_ == ends ? Add() : nullptr;
}

// With `mutex_` locked.
UpdateGate::Announced UpdateGate::Add() {
  ++announced_;
  return Announced(this, [](UpdateGate* gate) {
    std::lock_guard lock(gate->mutex_);
    --gate->announced_;
    gate->changed_.notify_all();
  });
}

void UpdateGate::End() {
  std::lock_guard lock(mutex_);
  ++ends_;
  changed_.notify_all();
}
