// Running the two programs, and taking their reports apart.

#include "Dev/BL/SYSINFO/system_reports.h"

#include <utility>

#include "Dev/BL/SYSINFO/program_text.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/logger.h"
#include "Dev/Foun/texts.h"
#include "mac/host.h"

using tp_strutils::Split;

namespace {

constexpr wchar_t kModule[] = L"SYSINFO";

// A failed program is logged and becomes an empty report, so the parsers below need no failure
// case: they simply find no blocks or sections in it.
std::string ReportOf(const std::string& program, const std::vector<std::string>& arguments) {
  const auto report = ProgramText(program, arguments);
  if (!report) TP_LOG_AS("ExecuteCommand", kModule, Failure, L"Failed to execute ExecuteProcess");
  return report.value_or("");
}

// A section's lines are a tab, a key, a colon, a blank and the value. Further values follow on
// lines with two tabs.
class SectionReader {
 public:
  void Read(const std::string& line) {
    // Must be tested first: such a line also begins with one tab, and a colon in its value would
    // make it look like a new key.
    if (line.compare(0, 2, "\t\t") == 0) {
      section_[key_].push_back(line.substr(2));
      return;
    }
    const size_t colon = line.find(':');
    // Reading `line[0]` relies on the caller passing no empty lines.
    if (line[0] != '\t' || colon == std::string::npos) return;
    key_ = line.substr(1, colon - 1);
    // For "\tSize: 8 GB" the colon is at 5, so the key is "Size" and the value starts at 7. A key
    // that ends in its colon gets no entry yet, but is remembered for the lines with two tabs.
    if (colon + 1 < line.size()) section_[key_].push_back(line.substr(colon + 2));
  }

  SysInfoParser::Section Take() {
    // Without this, a stray value line in the next section would be filed under the last key of
    // this one.
    key_.clear();
    return std::exchange(section_, {});
  }

 private:
  SysInfoParser::Section section_;
  std::string key_;
};

}  // namespace

SysInfoParser::SysInfoParser() : cpuVendor_(mac::sysctlbyname<std::string>("machdep.cpu.vendor")) {
  if (!cpuVendor_) TP_LOG(kModule, Failure, L"Query for CPU Brand failed.");
}

std::string SysInfoParser::ExecuteCommand(const std::vector<std::string>& arguments) {
  return ReportOf("system_profiler", arguments);
}

std::vector<SysInfoParser::Block> SysInfoParser::ParseSysInfoValues(
    const std::string& report, const std::vector<std::string>& keys) {
  std::vector<Block> blocks;
  Block block;
  // Drops blocks in which none of the keys was found, so several empty lines in a row add nothing.
  const auto end = [&] {
    if (!block.empty()) blocks.push_back(std::exchange(block, {}));
  };
  for (const std::string& line : Split(report, '\n')) {
    if (line.empty()) end();
    for (const std::string& key : keys) {
      const size_t start = line.find(key + ": ");
      if (start != std::string::npos) block[key] = line.substr(start + key.size() + 2);
    }
  }
  // The last block may have no empty line after it.
  end();
  return blocks;
}

std::vector<SysInfoParser::Section> SysInfoParser::ExecuteCommand(const std::string& type,
                                                                  const std::string& heading) {
  const std::string dumper =
      tp_strutils::WideToUTF8(OSAL::SystemUtilsImplMac::GetCurrentExeDir()) + "/dmidecode";
  std::vector<Section> sections;
  SectionReader reader;
  bool inSection = false;
  for (const std::string& line : Split(ReportOf(dumper, {"-t", type}), '\n')) {
    // The heading line only opens the section and isn't read itself; the next empty line closes
    // it, and lines between sections are skipped.
    if (!inSection) {
      inSection = line.find(heading) != std::string::npos;
    } else if (!line.empty()) {
      reader.Read(line);
    } else {
      sections.push_back(reader.Take());
      inSection = false;
    }
  }
  if (inSection) sections.push_back(reader.Take());
  return sections;
}
