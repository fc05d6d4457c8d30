#include "napi_modules/uibridge/callback.h"

#include <memory>
#include <utility>

namespace {

using Argument = std::optional<std::string>;
using Ended = std::function<void()>;

// Without a runtime the function won't be called any more. What it throws is uncaught: the bridge
// has nobody to hand it to.
void Make(napi_env env, napi_value function, void*, void* data) {
  const std::unique_ptr<Argument> text(static_cast<Argument*>(data));
  if (env == nullptr) return;
  napi_value self = nullptr, argument = nullptr;
  napi_get_undefined(env, &self);
  if (*text) napi_create_string_utf8(env, (*text)->data(), (*text)->size(), &argument);
  if (napi_call_function(env, self, function, text->has_value(), &argument, nullptr) !=
      napi_pending_exception)
    return;
  napi_value thrown = nullptr;
  napi_get_and_clear_last_exception(env, &thrown);
  napi_fatal_exception(env, thrown);
}

void End(napi_env, void* data, void*) {
  const std::unique_ptr<Ended> ended(static_cast<Ended*>(data));
  if (*ended) (*ended)();
}

}  // namespace

Callback::Callback(const Napi::Value& function, const char* resource, std::function<void()> ended) {
  const Napi::Env env = function.Env();
  auto atEnd = std::make_unique<Ended>(std::move(ended));
  const napi_status status = napi_create_threadsafe_function(
      env, function, Napi::Object::New(env), Napi::String::New(env, resource), 0, 1, atEnd.get(),
      End, nullptr, Make, &function_);
  NAPI_THROW_IF_FAILED_VOID(env, status);
  atEnd.release();
}

Callback& Callback::operator=(Callback&& other) noexcept {
  std::swap(function_, other.function_);
  other.Release();
  return *this;
}

void Callback::Call(std::optional<std::string> text) {
  if (function_ == nullptr) return;
  auto data = std::make_unique<Argument>(std::move(text));
  const napi_status status =
      napi_call_threadsafe_function(function_, data.get(), napi_tsfn_nonblocking);
  if (status == napi_ok) data.release();
  // The runtime is ending, and has taken this as the release.
  if (status == napi_closing) function_ = nullptr;
}

void Callback::KeepAlive(napi_env env, bool alive) {
  if (function_ == nullptr) return;
  (alive ? napi_ref_threadsafe_function : napi_unref_threadsafe_function)(env, function_);
}

void Callback::Release() {
  if (function_ != nullptr) napi_release_threadsafe_function(function_, napi_tsfn_release);
  function_ = nullptr;
}
