// Libraries that are loaded by name, and the objects that their factories make.
//
//   auto logic = LoadObject<CreatePortLogicFunction>("PORTLOGIC", "CreateNew_RIRA");
//   if (!logic) return 2;
//   logic->SetZOR(manager);
//
// The library is the one of that load name in the product's folder, however many lie elsewhere.

#pragma once

#include <memory>
#include <string>
#include <utility>

#include "Dev/Foun/release.h"

// A reference to a library. Release all that came from it first.
class LoadedLibrary {
 public:
  LoadedLibrary() = default;
  // Nothing, when it can't be loaded; the reason is in the log.
  explicit LoadedLibrary(const std::string& loadName);

  explicit operator bool() const { return module_ != nullptr; }

  // An export; null when there is none, or no library.
  template <class Function>
  Function Find(const char* name) const {
    return reinterpret_cast<Function>(Address(name));
  }

 private:
  struct Free {
    void operator()(void* module) const;
  };
  void* Address(const char* name) const;

  std::unique_ptr<void, Free> module_;
};

// An object with its library: it is released first, the library after it.
template <class T>
class Loaded {
 public:
  Loaded() = default;
  Loaded(LoadedLibrary library, Owned<T> object)
      : library_(std::move(library)), object_(std::move(object)) {}
  Loaded(Loaded&&) = default;
  Loaded& operator=(Loaded&& other) {
    object_ = std::move(other.object_);  // the old object goes before its library
    library_ = std::move(other.library_);
    return *this;
  }

  explicit operator bool() const { return object_ != nullptr; }
  T* get() const { return object_.get(); }
  T* operator->() const { return object_.get(); }
  T& operator*() const { return *object_; }
  const LoadedLibrary& library() const { return library_; }

 private:
  LoadedLibrary library_;
  Owned<T> object_;
};

// The two forms of a factory: it returns the object, or stores it and answers 1.
template <class T>
Owned<T> MakeBy(T* (*create)()) {
  return Owned<T>(create());
}
template <class T>
Owned<T> MakeBy(int (*create)(T**)) {
  return HandedOut<T>(create);
}

// What is missing when an object can't be loaded.
enum class Missing { kLibrary, kFactory, kObject };

// Empty when one of them is missing: `tell` hears which. Throws what the factory throws, or `tell`.
template <class Factory, class Tell>
auto LoadObject(const std::string& loadName, const char* factory, Tell tell) {
  using Object = typename decltype(MakeBy(std::declval<Factory>()))::element_type;
  const auto fail = [&](Missing what) {
    tell(what);
    return Loaded<Object>();
  };
  LoadedLibrary library(loadName);
  if (!library) return fail(Missing::kLibrary);
  const auto create = library.Find<Factory>(factory);
  if (create == nullptr) return fail(Missing::kFactory);
  auto object = MakeBy(create);
  if (!object) return fail(Missing::kObject);
  return Loaded<Object>(std::move(library), std::move(object));
}
template <class Factory>
auto LoadObject(const std::string& loadName, const char* factory) {
  return LoadObject<Factory>(loadName, factory, [](Missing) {});
}

// Keeps object and library until the last holder lets go. Null for an empty one.
template <class T>
std::shared_ptr<T> Share(Loaded<T> loaded) {
  if (!loaded) return nullptr;
  auto whole = std::make_shared<Loaded<T>>(std::move(loaded));
  return std::shared_ptr<T>(whole, whole->get());
}
