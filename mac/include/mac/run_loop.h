// Run loops and their sources. Work runs one piece at a time, in the order in which it was handed
// over. A stop sticks: given before CFRunLoopRun, it ends that run at once. After
// CFRunLoopSourceInvalidate has returned, no callback of that source runs or will run; called from
// such a callback, it returns at once.

#pragma once

#include <functional>
#include <memory>

namespace mac {

using CFRunLoopRef = std::shared_ptr<class CFRunLoop>;
using CFRunLoopSourceRef = std::shared_ptr<class CFRunLoopSource>;

CFRunLoopRef CFRunLoopGetCurrent();       // this thread's
CFRunLoopRef CFRunLoopGetMain();          // that of the thread that runs main()
void CFRunLoopRun();                      // serves this thread's sources until stopped
void CFRunLoopStop(const CFRunLoopRef&);  // from any thread
void CFRunLoopAddSource(const CFRunLoopRef&, const CFRunLoopSourceRef&);
void CFRunLoopSourceInvalidate(const CFRunLoopSourceRef&);

// Runs `handler` on the loop to which the source is added, once per signal or burst of signals.
CFRunLoopSourceRef SignalSource(int signal, std::function<void()> handler);

// For whoever makes sources (ports, registry, disks): hands work to the source's loop.
CFRunLoopSourceRef CFRunLoopSourceCreate();
void CFRunLoopSourcePerform(const CFRunLoopSourceRef&, std::function<void()> work);

}  // namespace mac
