// The system object: runs programs, watches them, and asks the host for a few things.

#pragma once

#include "Dev/CPL/system.h"

class CPLSystemImplMac : public ICPLSystem {
 public:
  void Release() override { delete this; }

  bool ExecuteProcess(CPLProcessInfo& process, std::string* output) override;
  bool ExecuteProcessAsUser(CPLProcessInfo& process) override;
  bool CheckIsProcessRunning(const wchar_t* name) override;
  bool Restart() override;
  bool Shutdown() override;
  bool CheckIsProcessRunning(unsigned long processId) override;
  bool GetVersionFromFile(const std::wstring& path, std::string& version) override;
  bool ReadTrim() override;
  bool SetTrim(bool enable) override;
  void ForceKillFilefetcher() override;

  // Nothing to do on this platform.
  bool GetBinaryResource(const char*, unsigned int, unsigned int,
                         std::vector<unsigned char>&) override {
    return true;
  }
  bool SetFileAttributeNormal(const std::wstring&) override { return true; }
  int CheckAndSetServiceStatus(const std::string&) override { return 0; }
  bool ReadRIRABetterPerformanceState(const std::wstring&) override { return false; }
  bool SetRIRABetterPerformanceState(const std::wstring&, bool) override { return false; }
};
