// Finds the device-family plug-ins in the product's library folder, loads them and chains their
// factories in the order of their file names.

#pragma once

#include <map>
#include <string>

#include "Dev/ZOR/ZORCommon/factory.h"

// Holds a reference of its own to each module, whoever else has loaded it, and gives it back when
// it unloads or ends. The chain must be released before that.
class PlugInMgr {
 public:
  static const char* const STR_EXPORTED_FN_NAME;

  PlugInMgr() = default;
  PlugInMgr(const PlugInMgr&) = delete;
  ~PlugInMgr();
  void swap(PlugInMgr& other) {
    folder_.swap(other.folder_);
    modules_.swap(other.modules_);
  }

  // Attaches what it finds behind `head`. A plug-in that fails is skipped. Throws when the folder
  // can't be read.
  void LoadComponents(ISILCObjFact* head);

  // False when a module is still in the process, since others use it.
  bool UnloadAllComponents();

 private:
  void _LoadPolicy();
  ISILCObjFact* _CreateIfNot(const std::string& name, void** handle, ISILCObjFact* tail);
  std::string Path(const std::string& name) const { return folder_ + "/" + name; }

  std::string folder_;
  std::map<std::string, void*> modules_;  // by file name; null while not loaded
};
