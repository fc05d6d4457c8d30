// What calls on the Mac beneath cost, each beside the cheapest thing of its kind that the host can
// do.
#pragma once

#include <functional>
#include <initializer_list>
#include <string>

namespace bench {

struct Measurement {
  std::string name;
  std::string beside;                  // name of the host's measurement; "": it is one itself
  std::function<void()> (*prepare)();  // makes ready, and gives what is timed, once per call
};

// Once per source file: `static const Measurements kCore = {{"a key", "SQLite read", Key}, ...};`
struct Measurements {
  Measurements(std::initializer_list<Measurement> table);
};

// What isn't the time of a call. Printed after the others.
struct Figure {
  std::string name;  // with its unit
  double (*measure)();
};
struct Figures {
  Figures(std::initializer_list<Figure> table);
};

}  // namespace bench
