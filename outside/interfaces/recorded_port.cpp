#include "outside/interfaces/recorded_port.h"

#include <utility>
#include <vector>

#include "mac/machine/machine.h"

using mac::Value;

void RecordStart(const std::string& kind, int count, char** arguments) {
  const std::vector<Value> given(arguments + 1, arguments + count);
  mac::machine::Record(kind, Value::dictionary({{"arguments", Value::array(given)}}));
}

mac::CFMessagePortRef RecordedPort(const std::string& name, const std::string& kind,
                                   mac::CFMessagePortCallBack answer) {
  return mac::CFMessagePortCreateLocal(
      name, [kind, answer = std::move(answer)](int32_t id, const std::string& data) {
        mac::machine::Record(kind, Value::dictionary({{"id", id}, {"data", data}}));
        return answer(id, data);
      });
}
