#include "mac/drives/nvme_tunnel.h"

#include <algorithm>

#include "mac/drives/nvme.h"
#include "mac/drives/trace.h"

namespace mac::drives {

namespace {

constexpr char kState[] = "link.tunnel";  // a command that is under way ends with the link

}  // namespace

void NvmeTunnel::Submit(const std::uint8_t* entry, int tag, bool known) {
  drive_.Change([&] {
    drive_.Set(kState,
               Value::dictionary(
                   {{"entry", ToValue(Bytes(entry, entry + 64))}, {"tag", tag}, {"known", known}}));
  });
}

void NvmeTunnel::Run(const Transfer& data, int tag, bool formats) {
  const Value state = Demand("entry", tag);
  NvmeCommand command;
  const Bytes entry = ToBytes(state["entry"]);
  std::copy(entry.begin(), entry.end(), command.submission.begin());
  if (state["known"].asBool())
    RunNvme(drive_, command, data, formats);
  else
    PutLittle(&command.completion[12], 4, StatusDword(kInvalidOpcode));
  Note(drive_.Name(), "nvme", entry, data.Length(), Hex(&command.completion[12], 4));

  const Bytes completion(command.completion.begin(), command.completion.end());
  drive_.Change([&] {
    drive_.Set(kState, Value::dictionary({{"completion", ToValue(completion)}, {"tag", tag}}));
  });
}

Bytes NvmeTunnel::Completion(int tag) {
  const Bytes completion = ToBytes(Demand("completion", tag)["completion"]);
  drive_.Change([&] { drive_.Set(kState, Value()); });
  return completion;
}

Value NvmeTunnel::Demand(const char* phase, int tag) const {
  const Value state = drive_[kState];
  if (!state[phase].exists() || state["tag"].asInt() != tag) throw Sense{5, 0x2C};
  return state;
}

Transfer StatedTransfer(const ScsiTask& task, int direction, std::uint64_t length) {
  if (direction == 0 || length == 0) return Transfer(0, nullptr, 0);
  if (direction != task.direction || (direction == 1 && length > task.length)) throw Refused();
  return Transfer(direction, task.data, std::min(length, task.length));
}

}  // namespace mac::drives
