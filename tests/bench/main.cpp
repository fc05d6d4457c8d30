// bench [WORD]: measures on a machine of its own and prints a table; with WORD only what has it in
// its name.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <map>
#include <stdexcept>
#include <vector>

#include "bench.h"
#include "mac/control/control.h"

namespace bench {
namespace {

using Clock = std::chrono::steady_clock;
constexpr std::chrono::milliseconds kBatch{20};
constexpr int kBatches = 9;

std::vector<Measurement>& All() {
  static std::vector<Measurement> all;
  return all;
}

std::vector<Figure>& AllFigures() {
  static std::vector<Figure> all;
  return all;
}

// Microseconds for one call: the median of some batches.
double Cost(const Measurement& measurement) {
  std::function<void()> once = measurement.prepare();
  once();
  std::vector<double> costs;
  for (int batch = 0; batch < kBatches; ++batch) {
    int calls = 0;
    Clock::duration took{};
    for (Clock::time_point start = Clock::now(); took < kBatch; took = Clock::now() - start) {
      once();
      ++calls;
    }
    costs.push_back(std::chrono::duration<double, std::micro>(took).count() / calls);
  }
  std::nth_element(costs.begin(), costs.begin() + kBatches / 2, costs.end());
  return costs[kBatches / 2];
}

// Of the host's measurement with this name, taken when it is first asked for.
double HostCost(const std::string& name) {
  static std::map<std::string, double> known;
  if (known.count(name)) return known[name];
  for (const Measurement& one : All()) {
    if (one.beside.empty() && one.name == name) return known[name] = Cost(one);
  }
  throw std::logic_error("no measurement " + name);
}

void Print(const std::string& word) {
  std::printf("%-36s %10s   %-28s %10s\n", "", "us", "beside", "us");
  for (const Measurement& one : All()) {
    if (one.beside.empty() || one.name.find(word) == std::string::npos) continue;
    const double beside = HostCost(one.beside);
    std::printf("%-36s %10.2f   %-28s %10.2f\n", one.name.c_str(), Cost(one), one.beside.c_str(),
                beside);
    std::fflush(stdout);
  }
  for (const Figure& one : AllFigures()) {
    if (one.name.find(word) == std::string::npos) continue;
    std::printf("%-47s %10.2f\n", one.name.c_str(), one.measure());
    std::fflush(stdout);
  }
}

}  // namespace

Measurements::Measurements(std::initializer_list<Measurement> table) {
  All().insert(All().end(), table);
}

Figures::Figures(std::initializer_list<Figure> table) {
  AllFigures().insert(AllFigures().end(), table);
}

}  // namespace bench

int main(int count, char** arguments) {
  mac::control::TestMachine mac;
  bench::Print(count > 1 ? arguments[1] : "");
}
