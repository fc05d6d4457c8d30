#include "Dev/Foun/module_loader.h"

#include <gtest/gtest.h>

#include "Dev/Foun/filesystem.h"
#include "Dev/Foun/texts.h"
#include "mac/control/control.h"

using Loader = OSAL::LibraryUtilsImplMac;
namespace fs = ghc::filesystem;

namespace {

const fs::path kCarriers = fs::read_symlink("/proc/self/exe").parent_path() / "../carriers";
const std::string kOne = kCarriers / "carrier-one", kTwo = kCarriers / "carrier-two";

class Module {
 public:
  explicit Module(const std::string& name) : handle_(Loader::LoadModuleLibrary(name.c_str())) {}
  ~Module() { Loader::FreeModuleLibrary(handle_); }
  Module(const Module&) = delete;

  explicit operator bool() const { return handle_ != nullptr; }
  bool operator==(const Module& other) const { return handle_ == other.handle_; }

  template <class Result = int>
  Result Call(const char* function) const {
    return reinterpret_cast<Result (*)()>(Loader::GetModuleFuncAddress(handle_, function))();
  }

 private:
  void* handle_;
};

// A folder of its own for one test.
struct Folder {
  Folder() {
    std::string name = (fs::temp_directory_path() / "foundation-XXXXXX").string();
    path = mkdtemp(name.data());
  }
  ~Folder() { fs::remove_all(path); }
  fs::path path;
};

}  // namespace

TEST(ModuleLoader, LoadNamesBecomeFileNames) {
  const struct {
    const char *name, *file;
  } cases[] = {
      {"Logger", "libLogger.dylib"},          {"libLogger", "libLogger.dylib"},
      {"libSILA10.dylib", "libSILA10.dylib"}, {"mylib", "libmylib.dylib"},
      {"LibFoo", "libLibFoo.dylib"},          {"foo.DYLIB", "libfoo.DYLIB.dylib"},
      {"name.dll", "libname.dll.dylib"},
  };
  for (const auto& [name, file] : cases) {
    const Folder folder;
    fs::create_symlink(kCarriers / "libcarrier-one.dylib", folder.path / file);
    EXPECT_TRUE(Module((folder.path / name).string())) << name;
  }
}

TEST(ModuleLoader, BareNamesAreSearchedFor) {
  for (const char* name : {"Logger", "Logger.dll", "libLogger.dylib"})
    EXPECT_TRUE(Module(name)) << name;
  for (const char* name : {"logger", "ab", "", "./"}) EXPECT_FALSE(Module(name)) << name;
  EXPECT_EQ(Loader::LoadModuleLibrary(static_cast<const char*>(nullptr)), nullptr);
}

TEST(ModuleLoader, NoLibraryHasNoFunctions) {
  EXPECT_EQ(Loader::GetModuleFuncAddress(nullptr, "malloc"), nullptr);
  EXPECT_FALSE(Loader::FreeModuleLibrary(nullptr));
}

TEST(ModuleLoader, WidePathsMayHoldAnyLetters) {
  const Folder folder;
  const fs::path place = folder.path / "Bücher ドライブ";
  fs::create_directory(place);
  fs::create_symlink(kCarriers / "libcarrier-one.dylib", place / "libone.dylib");
  const std::wstring name = tp_strutils::UTF8ToWide(place / "one");
  void* module = Loader::LoadModuleLibrary(name.c_str());
  ASSERT_NE(module, nullptr);
  EXPECT_EQ(Loader::GetModuleLibraryHandle(name.c_str()), module);
  EXPECT_TRUE(Loader::FreeModuleLibrary(module));
}

TEST(ModuleLoader, EachLibraryKeepsItsOwnCopies) {
  const Module one(kOne), two(kTwo), link(kOne + "-link");
  EXPECT_EQ(one.Call("CountCall"), 1);
  EXPECT_EQ(two.Call("CountCall"), 1);
  EXPECT_EQ(link.Call("CountCall"), 2);  // another name for the first
  EXPECT_TRUE(link == one);
}

TEST(ModuleLoader, LastUnloadTakesALibraryOutOfTheProcess) {
  const mac::control::TestMachine machine;
  EXPECT_EQ(Loader::GetModuleLibraryHandle(kOne.c_str()), nullptr);
  for (int round = 0; round < 2; ++round) {
    {
      const Module first(kOne);
      EXPECT_EQ(first.Call("CountCall"), 1) << "state of an earlier life";
      first.Call<bool>("HasLogger");
      { const Module second(kOne); }
      EXPECT_NE(Loader::GetModuleLibraryHandle(kOne.c_str()), nullptr);
    }
    EXPECT_EQ(Loader::GetModuleLibraryHandle(kOne.c_str()), nullptr);
  }
}

TEST(ModuleLoader, NoLoggerWithoutLibraryOrEntry) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "every library finds the logger";
#endif
  const mac::control::TestMachine machine;
  EXPECT_FALSE(Module(kOne).Call<bool>("HasLogger"));

  const Folder folder;
  fs::copy(kCarriers / "libcarrier-two.dylib", folder.path / "libcarrier-two.dylib");
  fs::copy(kCarriers / "libcarrier-one.dylib", folder.path / "libLogger.dylib");
  EXPECT_FALSE(Module((folder.path / "carrier-two").string()).Call<bool>("HasLogger"));
}
