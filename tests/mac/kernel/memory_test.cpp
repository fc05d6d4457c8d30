// What a device can reach.

#include <gtest/gtest.h>

#include "mac/kernel.h"
#include "mac/kernel/bus.h"

namespace {

using namespace mac::kernel;

TEST(KernelMemory, DeviceReachesOnlyWhatIsMappedForIt) {
  constexpr std::uint64_t kSize = 69632;
  Owned<IOBufferMemoryDescriptor> buffer(IOBufferMemoryDescriptor::inTaskWithPhysicalMask(
      kernel_task, kIODirectionInOut | kIOMemoryPhysicallyContiguous, kSize, 0xFFFFF000));
  Owned<IODMACommand> command(IODMACommand::withSpecification(
      IODMACommand::OutputHost32, 32, 0, IODMACommand::kMapped, 0, 4096, nullptr));
  ASSERT_EQ(command->setMemoryDescriptor(buffer.get()), mac::kIOReturnSuccess);
  std::uint64_t offset = 0;
  std::uint32_t count = 1;
  IODMACommand::Segment32 segment{};
  ASSERT_EQ(command->gen32IOVMSegments(&offset, &segment, &count), mac::kIOReturnSuccess);

  EXPECT_EQ(segment.fIOVMAddr % 4096, 0u);
  EXPECT_EQ(segment.fLength, kSize);
  EXPECT_EQ(BusMemory(segment.fIOVMAddr, kSize), buffer->getBytesNoCopy());
  EXPECT_EQ(BusMemory(segment.fIOVMAddr + 1, kSize), nullptr) << "beyond its end";
  command->clearMemoryDescriptor();
  EXPECT_EQ(BusMemory(segment.fIOVMAddr, 1), nullptr);
}

TEST(KernelMemory, BitsAreCountedFromTheTop) {
  volatile std::uint8_t byte = 0;
  EXPECT_FALSE(OSTestAndSet(0, &byte));
  EXPECT_EQ(byte, 0x80);
  EXPECT_TRUE(OSTestAndSet(0, &byte));
  EXPECT_FALSE(OSTestAndClear(0, &byte));
  EXPECT_TRUE(OSTestAndClear(0, &byte));
}

}  // namespace
