// The manager with plug-ins of the test's own, in a library folder of the test's own.

#include "Dev/ZOR/ZORCommon/manager.h"

#include <dlfcn.h>
#include <gmock/gmock.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>

#include "Dev/ZOR/ZORCommon/device_index.h"
#include "mac/control/control.h"
#include "tests/support/log_records.h"

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::StartsWith;
using testing::UnorderedElementsAre;

namespace {

// Gives each test a new temporary folder, in which Install places copies of the one test plug-in
// under the names the test wants. A test installs its files before it calls Ready, because the
// factories are already created there. The members at the end of the class are initialised before
// the constructor's body runs, which needs the folder.
class Manager : public testing::Test {
 protected:
  Manager() {
    // Only the directories are made, not the program itself. Both variables must be set before a
    // manager exists; the plug-in reads PLUGIN_JOURNAL from this same process.
    const fs::path program = folder / "Tests/storage/bin/test";
    fs::create_directories(program.parent_path());
    setenv("MAC_EXECUTABLE", program.c_str(), 1);
    setenv("PLUGIN_JOURNAL", (folder / "journal").c_str(), 1);
  }
  ~Manager() override { fs::remove_all(folder); }

  void Install(const std::vector<std::string>& files) const {
    // Found from the running test binary, so the working directory does not matter. copy_file
    // throws when the target exists, so a name can be installed once per test.
    const fs::path plugin =
        fs::read_symlink("/proc/self/exe").parent_path() / "../plugin/libstorage-plugin.dylib";
    for (const auto& file : files) fs::copy_file(plugin, folder / file);
  }
  bool Loaded(const std::string& file) const {
    // RTLD_NOLOAD gives a handle only for a library that is already loaded, so asking loads
    // nothing. The handle counts as a further reference, which dlclose has to give back, or the
    // library would stay loaded because of the question.
    void* module = dlopen((folder / file).c_str(), RTLD_LAZY | RTLD_NOLOAD);
    if (module) dlclose(module);
    return module != nullptr;
  }
  // The test factory's destructor appends its name to the journal, so this lists releases in their
  // order. With no journal file the list is empty.
  std::vector<std::string> ReleasedFactories() const {
    std::ifstream journal(folder / "journal");
    return {std::istream_iterator<std::string>(journal), {}};
  }

  static Owned<ISILManager> Ready() {
    Owned<ISILManager> manager(CreateNew_ZOR_Manager());
    EXPECT_EQ(manager->Init(), ZOR_OK);
    return manager;
  }
  // What the plug-in that gets the request says; empty when none takes it.
  static std::string Ask(const ISILManager& manager, const char* guid, const ISILDevIndex& index) {
    void* object = nullptr;
    if (manager.CreateObj(&object, &index, guid) != ZOR_OK) return {};
    // The plug-in made this with new as a std::string and passed it as void*, so the cast must
    // name that very type. The pointer deletes it after the copy is returned.
    const std::unique_ptr<std::string> text(static_cast<std::string*>(object));
    return *text;
  }
  static Owned<ISILDevIndexList> Drives(ISILManager& manager) {
    ISILDevIndexList* list = nullptr;
    EXPECT_EQ(manager.Scan(&list), ZOR_OK);
    return Owned<ISILDevIndexList>(list);
  }
  static std::vector<std::string> Paths(const ISILDevIndexList& list) {
    std::vector<std::string> paths;
    const ISILDevIndex* index = nullptr;
    // The number of paths collected so far is the next position to ask for; the first answer other
    // than ZOR_OK ends the list.
    while (list.GetDevIndex(&index, paths.size()) == ZOR_OK)
      paths.push_back(index->DevPath() ? index->DevPath() : "none");
    return paths;
  }

  const mac::control::TestMachine machine;
  // mkdtemp replaces the X characters in the buffer it is given, so the name has to be a writable
  // string.
  const fs::path folder = [] {
    std::string name = fs::temp_directory_path() / "storage-XXXXXX";
    return fs::path(mkdtemp(name.data()));
  }();
};

// An index with whatever values a test likes, null pointers included. It keeps the pointers only,
// so the strings must outlive it; the tests pass literals.
struct Drive : ISILDevIndex {
  Drive(int type, const char* path, const char* detail)
      : type(static_cast<eIntfType>(type)), path(path), detail(detail) {}
  eIntfType IntfType() const override { return type; }
  const char* DevPath() const override { return path; }
  const char* Detail() const override { return detail; }
  uint32_t PhyDrvNo() const override { return 4; }
  eIntfType type;
  const char* path;
  const char* detail;
};

TEST_F(Manager, LoadsByNamePatternAndAsksInNameOrder) {
  Install({"libSILU10.dylib", "libSILA10.dylib", "libSILN10.dylib",
           // Not plug-ins:
           "libSILX10.dylib", "libSILA1.dylib", "libsila10.dylib", "libSILA10.dylib.bak",
           "libZORA10.dylib"});
  // The name fits the pattern but the content cannot be loaded, and the next name is not valid
  // UTF-8. Neither may keep Init from succeeding.
  std::ofstream(folder / "libSILA05.dylib") << "no library";
  std::ofstream(folder / "lib\xFF.dylib") << "no UTF-8";
  const auto manager = Ready();

  // All three plug-ins accept "name", so the answer tells who was asked first: A comes before N
  // and U. Its own name is accepted by one plug-in alone, and "other" by none.
  EXPECT_EQ(Ask(*manager, "name", Drive(2, "path", "{}")), "libSILA10 2");
  EXPECT_EQ(Ask(*manager, "libSILU10", Drive(2, "path", "{}")), "libSILU10 2");
  EXPECT_EQ(Ask(*manager, "other", Drive(2, "path", "{}")), "");
  EXPECT_THAT(Paths(*Drives(*manager)),
              UnorderedElementsAre("libSILA10", "libSILN10", "libSILU10"));
}

TEST_F(Manager, OneFamilysFailureCostsOnlyItsOwnDrives) {
  // The two files ending in 17 throw while scanning, so "drive pulled" is expected twice in the
  // log, next to one entry for the file that cannot be loaded.
  Install({"libSILA10.dylib", "libSILA17.dylib", "libSILU10.dylib", "libSILU17.dylib"});
  std::ofstream(folder / "libSILN10.dylib") << "no library";
  EXPECT_THAT(Paths(*Drives(*Ready())), UnorderedElementsAre("libSILA10", "libSILU10"));
  const std::string pulled = "4 SILH Scan: Unexpected std exception, what: drive pulled";
  EXPECT_THAT(LogRecords(),
              UnorderedElementsAre(StartsWith("4 SILH _CreateIfNot: DLL load failed, last error["),
                                   pulled, pulled));
}

// Such an entry stays in the list, and whoever looks for a path meets it.
TEST_F(Manager, DriveWithoutPath) {
  Install({"libSILA16.dylib"});
  EXPECT_THAT(Paths(*Drives(*Ready())), ElementsAre("none", "libSILA16"));
}

TEST_F(Manager, ScansForOnePath) {
  Install({"libSILA10.dylib", "libSILU10.dylib"});
  const auto manager = Ready();
  ISILDevIndexList* list = nullptr;
  ASSERT_EQ(manager->ScanWithPath(&list, "libSILU10"), ZOR_OK);
  EXPECT_THAT(Paths(*Owned<ISILDevIndexList>(list)), ElementsAre("libSILU10"));
}

// The factory is released while the manager lives on. With no other plug-in to ask, Scan fails and
// leaves the list null.
TEST_F(Manager, RefusedFactoryIsReleased) {
  Install({"libSILU15.dylib"});
  const auto manager = Ready();
  EXPECT_THAT(ReleasedFactories(), ElementsAre("libSILU15"));
  ISILDevIndexList* list = nullptr;
  EXPECT_EQ(manager->Scan(&list), ZOR_FAILED);
  EXPECT_EQ(list, nullptr);
}

TEST_F(Manager, HandsOnWhatTheIndexSays) {
  Install({"libSILU10.dylib"});
  const auto manager = Ready();
  // Type 9 reaches the plug-in unchanged, while 10 arrives as 0. With a null path or detail no
  // object is made, so Ask returns an empty text.
  const struct {
    int type;
    const char* path;
    const char* detail;
    const char* answer;
  } cases[] = {
      {9, "path", "{}", "libSILU10 9"},  {0, "path", "{}", "libSILU10 0"},
      {10, "path", "{}", "libSILU10 0"}, {1, nullptr, "{}", ""},
      {1, "path", nullptr, ""},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Ask(*manager, "name", Drive(c.type, c.path, c.detail)), c.answer) << c.type;
  }
}

// One manager's unloading must not take the plug-ins from under another's objects.
TEST_F(Manager, LastManagerTakesPlugInsOut) {
  Install({"libSILA10.dylib"});
  auto first = Ready(), second = Ready();

  EXPECT_EQ(first->UnloadAll(), ZOR_FAILED);  // still in use
  EXPECT_EQ(first->UnloadAll(), ZOR_FAILED);  // and so it is when asked again
  // The library is still in the process for the second manager, yet the first no longer uses it
  // until Init takes it up again.
  EXPECT_EQ(Ask(*first, "name", Drive(1, "path", "{}")), "");
  EXPECT_EQ(Ask(*second, "name", Drive(1, "path", "{}")), "libSILA10 1");
  EXPECT_EQ(first->Init(), ZOR_OK);
  EXPECT_EQ(Ask(*first, "name", Drive(1, "path", "{}")), "libSILA10 1");
  first.reset();
  EXPECT_TRUE(Loaded("libSILA10.dylib"));

  EXPECT_EQ(second->UnloadAll(), ZOR_OK);
  EXPECT_FALSE(Loaded("libSILA10.dylib"));
}

TEST_F(Manager, EndOfTheManagerUnloads) {
  Install({"libSILA10.dylib"});
  // The manager is a temporary and ends with this statement, taking the library out. The list must
  // therefore not rely on code or data inside the plug-in.
  const auto list = Drives(*Ready());
  EXPECT_FALSE(Loaded("libSILA10.dylib"));
  EXPECT_THAT(Paths(*list), ElementsAre("libSILA10"));  // lists live on
}

}  // namespace
