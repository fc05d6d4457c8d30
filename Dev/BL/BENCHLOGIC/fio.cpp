// One measurement: fio runs for five seconds on the test file and prints its rate.

#include <unistd.h>

#include <cerrno>
#include <charconv>

#include "Dev/BL/BENCHLOGIC/benchmark_manager.h"
#include "Dev/Foun/host.h"
#include "Dev/Foun/texts.h"

namespace {

std::string Option(const char* name, uint64_t value) { return name + std::to_string(value); }

// From "... IOPS=12.3k, BW=...": 12300. None: there is no rate.
std::optional<int32_t> RateIn(const std::string& output) {
  // The search for the end starts behind "IOPS=", so an earlier ", BW" can't be taken for it.
  constexpr std::string_view kBefore = "IOPS=", kBehind = ", BW";
  const size_t before = output.find(kBefore);
  if (before == std::string::npos) return {};
  const size_t begin = before + kBefore.size(), end = output.find(kBehind, begin);
  if (end == std::string::npos) return {};

  float rate = 0;
  std::from_chars(&output[begin], &output[end], rate);
  if (output[end - 1] == 'k') rate *= 1000;
  // Written as a negation so that NaN is refused too. From 2^31 on, the conversion to `int32_t`
  // would be undefined.
  if (!(rate >= 0 && rate < 0x1p31f)) return {};
  return static_cast<int32_t>(rate);
}

}  // namespace

// Builds fio's command line for one test and converts the rate to the test's unit. `value` is 0
// unless the outcome is `kMeasured`, because `rate` is only filled in by the last step.
PerfBenchManager::eOutcome PerfBenchManager::_ExecAndWait(const Test& test, uint32_t& value) {
  const std::string program =
      tp_strutils::WideToUTF8(OSAL::SystemUtilsImplMac::GetCurrentExeDir()) + "/fio";
  if (!ghc::filesystem::exists(program)) {
    TP_LOG(kModule, Failure, L"Fio is not exists");
    return kNoProgram;
  }

  // The test holds pointers to members, so the same code serves all tests, each with its own part
  // of the input.
  const BENCHMARK_TEST_PARAM& parameters = input_.*test.parameters;
  std::vector<std::string> arguments = {"--ioengine=posixaio", "--direct=1"};
  arguments.insert(arguments.end(), test.access.begin(), test.access.end());
  // The file is handed over open: by its name, fio might get to another one.
  arguments.insert(
      arguments.end(),
      {"--thread", Option("--bs=", parameters.blockSize), "--runtime=5", "--time_based",
       Option("--iodepth=", parameters.ioDepth), Option("--numjobs=", parameters.numJobs),
       "--group", "--name=Talveron_Test", "--filename=/dev/stdin"});

  int32_t rate = 0;
  const eOutcome outcome = _ExecuteDiskUtility(program, arguments, rate);
  const uint64_t perSecond = static_cast<uint64_t>(rate);
  // The product is formed in 64 bits before the shift turns bytes into MiB: blocks of 131072 bytes
  // at 12300 a second give 1537, the fraction being dropped.
  value =
      static_cast<uint32_t>(test.inMebibytes ? parameters.blockSize * perSecond >> 20 : perSecond);
  return outcome;
}

PerfBenchManager::eOutcome PerfBenchManager::_ExecuteDiskUtility(
    const std::string& program, const std::vector<std::string>& arguments, int32_t& rate) {
  mac::NSTask fio;
  fio.launchPath = program;
  fio.arguments = arguments;
  // This is what "/dev/stdin" in the arguments refers to.
  fio.standardInputFile = testFile_.number();
  fio.captureError = true;
  if (!fio.launch()) {
    TP_LOG(kModule, Failure,
           L"Failed to execute the process for Fio with error: " << errno << L" error description: "
                                                                 << fio.launchError());
    return kFailed;
  }
  fioProcesses_.insert(fio.processIdentifier());
  {
    // From here on the timer's thread can end fio through `_TerminateProcessTree`. The mutex is
    // released before the wait, as `StopBenchmark` and the timer need it in the meantime.
    const std::lock_guard lock(mutex_);
    fio_ = fio;
  }
  // The timer may have seen the stop before there was anything to end.
  if (_IsStopped()) _TerminateProcessTree();
  fio.waitUntilExit();
  {
    const std::lock_guard lock(mutex_);
    fio_.reset();
  }

  if (fio.terminationStatus() != 0) {
    // A fio that was ended by a stop isn't logged as an error. If it exits with 0 despite a stop,
    // its figure is still used.
    if (_IsStopped()) return kStopped;
    std::string error = fio.errorOutput();
    TP_LOG(kModule, Failure, L"Error executing NSTask " << tp_strutils::TrimStr(error));
    TP_LOG(kModule, Failure,
           L"NSTask Termination Status: " << fio.terminationStatus() << L" Termination Reason: "
                                          << fio.terminationReason());
    return kFailed;
  }
  const auto printed = RateIn(fio.output());
  if (!printed) {
    TP_LOG(kModule, Failure, L"Unexpected exception occured");
    return kFailed;
  }
  // Through a file beside the test file: fio doesn't notice when the drive has been pulled.
  const std::string text = std::to_string(*printed) + "\n";
  // Written at offset 0 without truncating, so the newline matters: "950" after "12300" leaves
  // "950", a newline and a remaining "0", and reading stops at the newline.
  const ssize_t length = pwrite(resultFile_.number(), text.data(), text.size(), 0);
  if (length != static_cast<ssize_t>(text.size()) || !_IsSandboxThere()) return kFailed;
  if (!_GetResult(rate)) {
    TP_LOG(kModule, Failure, L"Failed to get result");
    return kFailed;
  }
  return kMeasured;
}

bool PerfBenchManager::_GetResult(int32_t& rate) const {
  char text[16];
  // The largest rate has ten digits, so 16 bytes suffice. The text isn't terminated; `length`
  // bounds the parsing, and an empty file fails as an invalid format.
  const ssize_t length = pread(resultFile_.number(), text, sizeof text, 0);
  if (length < 0) {
    TP_LOG(kModule, Failure, L"Result file is not exists, error: 0x" << std::hex << errno);
    return false;
  }
  if (std::from_chars(text, text + length, rate).ec == std::errc()) return true;
  TP_LOG(kModule, Failure, L"Invalid result file format");
  return false;
}

void PerfBenchManager::_TerminateProcessTree() {
  const std::lock_guard lock(mutex_);
  // Empty before the launch and after the exit, when this does nothing. The timer can therefore
  // call it whenever it ends, also after a whole run.
  if (fio_) fio_->terminate();
}
