// The kernel classes in which the two drivers run, inside the calling process, on the machine's
// state. Objects are counted by hand, as the drivers' own signatures pass plain pointers; inside a
// function `Owned` does the counting.

#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "mac/io_return.h"

// Drivers are built with hidden names and must still share these classes with the layer.
#pragma GCC visibility push(default)

namespace mac::kernel {

struct task;  // a program; only this process's and the kernel's exist
task* current_task();
extern task* const kernel_task;

class OSObject {  // made with a count of 1
 public:
  OSObject(const OSObject&) = delete;
  OSObject& operator=(const OSObject&) = delete;
  void retain() const;
  void release() const;  // the last release calls free()

 protected:
  OSObject();
  virtual void free();
  virtual ~OSObject();

 private:
  friend struct Inside;  // the runtime's own way in
  mutable std::atomic<int> references_{1};
};
struct Release {
  void operator()(const OSObject* object) const { object->release(); }
};
template <class T>
using Owned = std::unique_ptr<T, Release>;  // one count

template <class T>
T* OSDynamicCast(OSObject* object) {  // null unless it is a T
  return dynamic_cast<T*>(object);
}

class OSNumber : public OSObject {
 public:
  explicit OSNumber(std::uint64_t value) : value_(value) {}
  std::uint32_t unsigned32BitValue() const;

 private:
  std::uint64_t value_;
};
class OSString : public OSObject {
 public:
  explicit OSString(std::string text) : text_(std::move(text)) {}
  const char* getCStringNoCopy() const;
  std::uint32_t getLength() const;

 private:
  std::string text_;
};
class OSDictionary : public OSObject {
 public:
  using Members = std::map<std::string, Owned<OSObject>>;
  explicit OSDictionary(Members members = {}) : members_(std::move(members)) {}
  OSObject* getObject(const char* key) const;  // borrowed; null: missing
  std::vector<std::string> keys() const;

 private:
  Members members_;
};

OSObject* allocClassWithName(const char* className);  // null: no loaded extension defines it
struct ClassEntry {
  ClassEntry(const char* name, OSObject* (*make)());
};
#define MAC_KERNEL_CLASS(Class) /* once per class that is made by name, in a source file */ \
  static const mac::kernel::ClassEntry Class##Entry(                                        \
      #Class, []() -> mac::kernel::OSObject* { return new Class; });

struct IOPMPowerState {
  std::uint32_t version, capabilityFlags, outputPowerCharacter, inputPowerRequirement;
};
constexpr std::uint32_t kIOPMPowerOn = 2;

class IOUserClient;
class IOService : public OSObject {
 public:
  virtual bool init(OSDictionary* properties = nullptr);
  // Without effect when attached there already; fails once the provider has been terminated.
  virtual bool attach(IOService* provider);
  virtual void detach(IOService* provider);
  virtual IOService* probe(IOService* provider,
                           std::int32_t* score);  // base: this, score as it came
  virtual bool start(IOService* provider);
  virtual void stop(IOService* provider);
  virtual bool terminate(std::uint32_t options = 0);  // marks the object inactive, nothing else
  virtual bool willTerminate(IOService* provider, std::uint32_t options);
  virtual bool finalize(std::uint32_t options);
  virtual IOReturn newUserClient(task* owner, void* token, std::uint32_t type,
                                 IOUserClient** client);
  virtual IOReturn setPowerState(unsigned long state, IOService* device);
  void registerService(std::uint32_t options = 0);  // no effect: the entry is in the tree already
  IOService* getProvider() const;
  std::vector<IOService*> getClients() const;    // borrowed
  OSObject* getProperty(const char* key) const;  // own ones only; borrowed
  void PMinit();
  void joinPMtree(IOService* driver);
  void PMstop();
  IOReturn registerPowerDriver(IOService* driver, IOPMPowerState* states, unsigned long count);

 protected:
  ~IOService() override;

 private:
  friend struct Inside;
  Owned<OSDictionary> properties_;
  Owned<IOService> provider_;
  std::vector<IOService*> clients_;
  std::atomic<bool> inactive_{false};
  unsigned long powerStates_ = 0;
  std::uint64_t entry_ = 0;  // in the registry; 0: none
  std::string drive_;        // whose entry it is
};

struct IOExternalMethodArguments {
  const std::uint64_t* scalarInput;
  std::uint32_t scalarInputCount;
  const void* structureInput;
  std::uint32_t structureInputSize;
  std::uint64_t* scalarOutput;
  std::uint32_t scalarOutputCount;
  void* structureOutput;
  std::uint32_t structureOutputSize;
};
struct IOExternalMethodDispatch {
  IOReturn (*function)(OSObject* target, void* reference, IOExternalMethodArguments* arguments);
  std::uint32_t checkScalarInputCount, checkStructureInputSize, checkScalarOutputCount,
      checkStructureOutputSize;
};
class IOUserClient : public IOService {
 public:
  virtual bool initWithTask(task* owner, void* token, std::uint32_t type);
  // Without a dispatch entry unsupported; calls the method only when counts and sizes are the
  // entry's.
  virtual IOReturn externalMethod(std::uint32_t selector, IOExternalMethodArguments* arguments,
                                  IOExternalMethodDispatch* dispatch = nullptr,
                                  OSObject* target = nullptr, void* reference = nullptr);
  virtual IOReturn clientClose();  // terminates
  virtual IOReturn clientDied();   // never called: the runtime ends with its process
  static OSObject* copyClientEntitlement(task* program, const char* key);  // to release; null: none
};

constexpr std::uint32_t kIODirectionIn = 1, kIODirectionOut = 2,
                        kIODirectionInOut = 3;  // In: the device writes memory
constexpr std::uint32_t kIOMemoryPhysicallyContiguous = 0x10, kIOMapAnywhere = 1,
                        kIOMapReadOnly = 0x1000;

class IOMemoryMap : public OSObject {
 public:
  std::uint64_t getVirtualAddress();
  IOReturn unmap();

 private:
  friend struct Inside;
  IOMemoryMap(std::uint64_t address, const OSObject* memory);
  std::uint64_t address_;
  Owned<const OSObject> memory_;  // lives as long as it is mapped
};

// A range of this process's memory: a null address or length 0 gives none. What has been prepared
// stays alive until it is completed.
class IOMemoryDescriptor : public OSObject {
 public:
  static IOMemoryDescriptor* withAddressRange(std::uint64_t address, std::uint64_t length,
                                              std::uint32_t direction, task* owner);
  static IOMemoryDescriptor* withAddress(void* address, std::uint64_t length,
                                         std::uint32_t direction);
  IOReturn prepare(std::uint32_t direction = 0);
  IOReturn complete(std::uint32_t direction = 0);
  std::uint64_t getLength() const;
  std::uint32_t getDirection() const;
  IOMemoryMap* createMappingInTask(task* where, std::uint64_t address, std::uint32_t options);

 protected:
  IOMemoryDescriptor(void* address, std::uint64_t length, std::uint32_t direction)
      : address_(address), length_(length), direction_(direction) {}

 private:
  friend struct Inside;
  void* address_;
  std::uint64_t length_;
  std::uint32_t direction_;
};
class IOBufferMemoryDescriptor : public IOMemoryDescriptor {  // brings its memory, zeros at first
 public:
  static IOBufferMemoryDescriptor* inTaskWithPhysicalMask(task* owner, std::uint32_t options,
                                                          std::uint64_t size, std::uint64_t mask);
  void* getBytesNoCopy();

 private:
  using IOMemoryDescriptor::IOMemoryDescriptor;
  ~IOBufferMemoryDescriptor() override;
};

class IOSCSIPeripheralDeviceNub : public IOService {  // what a driver for a SCSI disk sits on
 private:
  friend struct Inside;
  std::atomic<IOService*> holder_{nullptr};  // the one driver that is started on it
};
enum SCSIServiceResponse { kSCSIServiceResponse_FAILED, kSCSIServiceResponse_TASK_COMPLETE };

// The system's own driver for SCSI disks, and the base of ours. Only one can be started on a nub.
class IOSCSIPeripheralDeviceType00 : public IOService {
 public:
  bool start(IOService* nub) override;
  void stop(IOService* nub) override;

 protected:
  OSObject* GetSCSITask();
  void ReleaseSCSITask(OSObject* task);
  bool ResetForNewTask(OSObject* task);
  bool SetCommandDescriptorBlock(OSObject* task, const std::uint8_t* cdb,
                                 std::uint8_t length);  // 6, 10, 12, 16; else false
  bool SetTimeoutDuration(OSObject* task, std::uint32_t milliseconds);
  bool SetDataTransferDirection(
      OSObject* task, std::uint8_t direction);  // 0 none, 1 to the device, 2 from it; else false
  bool SetRequestedDataTransferCount(OSObject* task, std::uint64_t bytes);
  bool SetDataBuffer(OSObject* task, IOMemoryDescriptor* buffer);
  // Fails when the drive has left, is without power or does not finish in time. A buffer for data
  // from the drive keeps its bytes where the drive sent nothing.
  SCSIServiceResponse SendCommand(OSObject* task, std::uint32_t milliseconds);
  std::uint8_t GetTaskStatus(OSObject* task);
  bool GetAutoSenseData(OSObject* task, void* sense, std::uint8_t length);  // false: no sense
};

class IOPCIDevice : public IOService {
 public:
  bool setMemoryEnable(bool on);
  std::uint32_t getDeviceMemoryCount();
  IOMemoryMap* mapDeviceMemoryWithIndex(std::uint32_t index);
  std::uint32_t extendedFindPCICapability(std::uint32_t id, std::uint64_t* offset);  // 0: none
  std::uint8_t configRead8(std::uint64_t offset);
  std::uint16_t configRead16(std::uint64_t offset);
  std::uint32_t configRead32(std::uint64_t offset);
  void configWrite16(std::uint64_t offset, std::uint16_t value);
  std::uint32_t extendedConfigRead32(std::uint64_t offset);
  void extendedConfigWrite32(std::uint64_t offset, std::uint32_t value);
};
// The only way into mapped device memory: a plain read or write there ends the process.
std::uint32_t OSReadLittleInt32(const volatile void* base, std::size_t offset);
void OSWriteLittleInt32(volatile void* base, std::size_t offset, std::uint32_t value);

class IOMapper : public OSObject {
 public:
  static IOMapper* copyMapperForDeviceWithIndex(IOService* device, unsigned index);
};
class IODMACommand : public OSObject {
 public:
  struct Segment32 {
    std::uint32_t fIOVMAddr, fLength;
  };
  enum SegmentFunction { OutputHost32 };
  enum MappingOptions { kMapped };
  static IODMACommand* withSpecification(SegmentFunction, std::uint8_t addressBits,
                                         std::uint64_t maxSegment, MappingOptions,
                                         std::uint64_t maxTransfer, std::uint32_t alignment,
                                         IOMapper* mapper);
  // The device reaches the memory from here on until it is cleared.
  IOReturn setMemoryDescriptor(const IOMemoryDescriptor* memory, bool prepare = true);
  IOReturn clearMemoryDescriptor(bool complete = true);
  // One page-aligned segment below 4 GB for the whole buffer.
  IOReturn gen32IOVMSegments(std::uint64_t* offset, Segment32* segments, std::uint32_t* count);

 private:
  ~IODMACommand() override;
  Owned<const IOMemoryDescriptor> memory_;
  std::uint32_t busAddress_ = 0;
};

void* IOMallocZero(std::size_t bytes);         // null: none
void IOFree(void* memory, std::size_t bytes);  // wipes it
struct IOFreeAll {
  std::size_t bytes;
  void operator()(void* memory) const { IOFree(memory, bytes); }
};
using KernelMemory = std::unique_ptr<void, IOFreeAll>;

void IOSleep(unsigned milliseconds);  // on the machine's clock
void IOLog(const char* format, ...)
    __attribute__((format(printf, 1, 2)));  // the system log, program "kernel"
bool OSTestAndSet(std::uint32_t bit,
                  volatile std::uint8_t* byte);  // bit 0 is the top bit; true: it was set before
bool OSTestAndClear(std::uint32_t bit, volatile std::uint8_t* byte);  // true: it was clear before

IOSCSIPeripheralDeviceNub* NubOf(
    const std::string& drive);  // for tests of the drivers; to release; null: none
std::size_t LiveObjects();      // 0 at the end, or something leaks

}  // namespace mac::kernel

#pragma GCC visibility pop
