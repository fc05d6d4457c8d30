// JavaScript functions that other threads may call.

#pragma once

#include <napi.h>

#include <functional>
#include <optional>
#include <string>
#include <utility>

class Callback {
 public:
  // None: its calls do nothing.
  Callback() = default;
  // On the JavaScript thread. Throws when `function` is none. The runtime's diagnostics know it as
  // `resource`. The process stays alive for it, until it has been given up and all calls are made;
  // then `ended` runs on the JavaScript thread.
  Callback(const Napi::Value& function, const char* resource, std::function<void()> ended = {});
  ~Callback() { Release(); }
  Callback(Callback&& other) noexcept : function_(std::exchange(other.function_, nullptr)) {}
  Callback& operator=(Callback&& other) noexcept;

  // Queues a call with this text, or without an argument. From any thread, one at a time.
  void Call(std::optional<std::string> text = {});

  // On the JavaScript thread: whether the process stays alive for it.
  void KeepAlive(napi_env env, bool alive);

 private:
  void Release();

  napi_threadsafe_function function_ = nullptr;
};
