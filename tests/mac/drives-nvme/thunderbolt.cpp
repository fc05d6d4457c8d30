// The Thunderbolt drive through its register window, as its driver reaches it.

#include <openssl/evp.h>
#include <openssl/param_build.h>
#include <openssl/rsa.h>

#include "host.h"
#include "mac/drives/proof.h"
#include "mac/kernel.h"

using namespace host;
using drives::Pci;

namespace {

const std::string kDrive = "thunderbolt";

std::uint32_t Read(std::uint32_t place, Pci space = Pci::Controller) {
  return drives::PciRead(kDrive, space, place);
}
void Write(std::uint32_t place, std::uint32_t value, Pci space = Pci::Controller) {
  drives::PciWrite(kDrive, space, place, value);
}

// One command with memory that the drive can reach: type and code, or "busy".
std::string Command(std::uint8_t opcode, std::uint32_t protocol, unsigned specific, Bytes& data) {
  using namespace kernel;
  auto* memory = IOMemoryDescriptor::withAddress(data.data(), data.size(), kIODirectionInOut);
  auto* dma = IODMACommand::withSpecification(IODMACommand::OutputHost32, 32, 0,
                                              IODMACommand::kMapped, 0, 1, nullptr);
  std::uint64_t offset = 0;
  std::uint32_t count = 1;
  IODMACommand::Segment32 segment{};
  dma->setMemoryDescriptor(memory);
  dma->gen32IOVMSegments(&offset, &segment, &count);
  Write(0xC34, 0);
  Write(0xC24, protocol << 24 | specific << 8);
  Write(0xC28, static_cast<std::uint32_t>(data.size()));
  Write(0xC2C, segment.fIOVMAddr);
  Write(0xC30, 0);
  Write(0xC20, opcode | 0x00070000);
  int reads = 0;
  while (Read(0xC20) != 0 && reads < 10) ++reads;
  dma->clearMemoryDescriptor();
  dma->release();
  memory->release();
  if (reads == 10) return "busy";
  EXPECT_EQ(reads, 2);
  const std::uint32_t status = Read(0xC34);
  return StatusOf(reinterpret_cast<const std::uint8_t*>(&status));
}
std::string Out(unsigned specific, Bytes page) { return Command(0x81, 0xFD, specific, page); }
Bytes In(unsigned specific, std::size_t length = 512) {
  Bytes page(length);
  EXPECT_EQ(Command(0x82, 0xFD, specific, page), "0/00");
  return page;
}
int Mode() { return In(0x000A)[0]; }

// Passwords under the drive's key, with its newest challenge behind them.
Bytes Cipher(const std::vector<std::string>& passwords, const Bytes& key = In(0x0020)) {
  Bytes plain;
  for (const std::string& password : passwords) {
    const Bytes filled = Text(password, 32);
    plain.insert(plain.end(), filled.begin(), filled.end());
  }
  plain.insert(plain.end(), key.begin(), key.begin() + 32);

  BIGNUM *modulus = BN_bin2bn(&key[64], 256, nullptr), *exponent = BN_new();
  BN_set_word(exponent, 65537);
  OSSL_PARAM_BLD* builder = OSSL_PARAM_BLD_new();
  OSSL_PARAM_BLD_push_BN(builder, "n", modulus);
  OSSL_PARAM_BLD_push_BN(builder, "e", exponent);
  OSSL_PARAM* parameters = OSSL_PARAM_BLD_to_param(builder);
  EVP_PKEY_CTX* context = EVP_PKEY_CTX_new_from_name(nullptr, "RSA", nullptr);
  EVP_PKEY* rsa = nullptr;
  EVP_PKEY_fromdata_init(context);
  EVP_PKEY_fromdata(context, &rsa, EVP_PKEY_PUBLIC_KEY, parameters);
  EVP_PKEY_CTX* encrypt = EVP_PKEY_CTX_new(rsa, nullptr);
  EVP_PKEY_encrypt_init(encrypt);
  EVP_PKEY_CTX_set_rsa_padding(encrypt, RSA_PKCS1_OAEP_PADDING);
  EVP_PKEY_CTX_set_rsa_oaep_md(encrypt, EVP_sha256());
  Bytes cipher(256);
  std::size_t length = cipher.size();
  EXPECT_EQ(EVP_PKEY_encrypt(encrypt, cipher.data(), &length, plain.data(), plain.size()), 1);
  EVP_PKEY_CTX_free(encrypt), EVP_PKEY_free(rsa), EVP_PKEY_CTX_free(context);
  OSSL_PARAM_free(parameters), OSSL_PARAM_BLD_free(builder), BN_free(exponent), BN_free(modulus);
  return cipher;
}

Bytes Request(std::uint8_t what, std::size_t at, const Bytes& field) {
  return Page({{0, {what}}, {at, field}});
}

void Pass() { control::AdvanceClock(std::chrono::seconds(3)); }

}  // namespace

TEST(Thunderbolt, PasswordLastsFromSetUpToRemoval) {
  control::TestMachine mac({kDrive});
  Macctl("drive " + kDrive + " mode=1");
  EXPECT_EQ(Out(0x0000, Request(1, 16, Text("Blue"))), "0/00");
  EXPECT_EQ(Mode(), 2);
  EXPECT_EQ(In(0x0001), Page({{16, Text("Blue")}}));
  EXPECT_EQ(Out(0x0000, Request(2, 16, Cipher({""}))), "1/82");
  EXPECT_EQ(Out(0x0000, Request(2, 16, Cipher({"first"}))), "0/00");
  EXPECT_EQ(Out(0x0002, Request(5, 16, Cipher({"wrong", "second"}))), "1/82");
  EXPECT_EQ(Out(0x0002, Request(5, 16, Cipher({"first", "second"}))), "0/00");
  EXPECT_EQ(Mode(), 3);

  Macctl("relink " + kDrive);
  Pass();
  EXPECT_EQ(Mode(), 3);
  Macctl("cycle " + kDrive);
  Pass();
  EXPECT_EQ(Mode(), 4);
  EXPECT_EQ(Out(0x0007, Request(0, 32, Cipher({"second"}))), "0/00");
  EXPECT_EQ(Mode(), 4);
  EXPECT_EQ(Out(0x0006, Request(0, 32, Cipher({"first"}))), "1/82");
  EXPECT_EQ(Out(0x0006, Request(0, 32, Cipher({"second"}))), "0/00");
  EXPECT_EQ(Mode(), 3);
  const Bytes cipher = Cipher({"second"});
  EXPECT_EQ(Out(0x0002, Page({{0, {9}}, {16, Text("Green")}, {160, cipher}})), "0/00");
  EXPECT_EQ(Out(0x0002, Request(6, 16, cipher)), "1/82");  // its challenge is used up
  EXPECT_EQ(Out(0x0002, Request(6, 16, Cipher({"second"}))), "0/00");
  EXPECT_EQ(Mode(), 2);
  EXPECT_EQ(In(0x0001), Page({{16, Text("Green")}}));
}

TEST(Thunderbolt, FactoryResetNeedsTheSerialAndTheNewestNumber) {
  control::TestMachine mac({kDrive});
  Macctl("drive " + kDrive + " mode=4 password=secret");
  const Bytes state = In(0x000A), serial(&state[52], &state[72]);
  const Bytes old = In(0x0009), number = In(0x0009);
  const auto reset = [&](const Bytes& random) {
    return Out(0x0008, Page({{0, {2}}, {16, serial}, {64, Bytes(&random[0], &random[8])}}));
  };
  EXPECT_EQ(reset(old), "1/82");
  EXPECT_EQ(reset(number), "0/00");
  EXPECT_EQ(Mode(), 1);
}

TEST(Thunderbolt, SecureAreaComesBackAsItWasWritten) {
  control::TestMachine mac({kDrive});
  const auto control = [](std::uint8_t step, std::uint8_t write) {
    return Out(0x0003, Page({{0, {step}}, {16, {1}}, {32, {write}}, {48, Text("V1234__V")}}));
  };
  const auto chunk = [](std::uint8_t content, const Bytes& challenge) {
    const Bytes digest = drives::AreaDigest(Bytes(&challenge[0], &challenge[32]));
    return Page(32768 + 512, {{0, Bytes(32768, content)}, {32768, digest}});
  };
  ASSERT_EQ(control(1, 1), "0/00");
  for (std::uint8_t i = 0; i < 32; ++i) {
    const Bytes challenge = In(0x000B);
    ASSERT_EQ(Out(0x0004, chunk(i, challenge)), "0/00");
    ASSERT_EQ(Out(0x0004, chunk(i, challenge)), "1/82");
  }
  EXPECT_EQ(Out(0x0004, Bytes(32768)), "0/02");
  ASSERT_EQ(control(2, 0), "0/00");
  ASSERT_EQ(control(1, 0), "0/00");
  Bytes image(65536);
  for (int i = 0; i < 16; ++i) {
    ASSERT_EQ(Command(0x82, 0xFD, 0x0005, image), "0/00");
    EXPECT_EQ(image[0], 2 * i);
    EXPECT_EQ(image[65535], 2 * i + 1);
  }
  EXPECT_EQ(Command(0x82, 0xFD, 0x0005, image), "1/82");
  ASSERT_EQ(control(2, 0), "0/00");
  ASSERT_EQ(control(3, 0), "0/00");
  const Bytes state = In(0x000A);
  EXPECT_EQ(state[4], 1);
  EXPECT_EQ(Bytes(&state[16], &state[24]), Text("V1234__V"));
}

TEST(Thunderbolt, LinkSwitchedOffComesBackByItself) {
  control::TestMachine mac({kDrive});
  Macctl("drive " + kDrive + " mode=3 password=secret");
  EXPECT_EQ(Read(0x40, Pci::Port), 0x00620010u);
  EXPECT_EQ(Read(0x1C, Pci::Memory), 1u);
  Write(0x14, 0x4001, Pci::Memory);
  EXPECT_EQ(Read(0x1C, Pci::Memory), 9u);

  Write(0x50, 1 << 4, Pci::Port);
  EXPECT_EQ(Read(0x50, Pci::Port) & 0x10, 0x10u);  // the driver's next reads still succeed
  EXPECT_EQ(Read(0x08, Pci::Memory), 0x00010300u);
  control::AdvanceClock(std::chrono::milliseconds(100));
  EXPECT_EQ(Read(0x08, Pci::Memory), 0xFFFFFFFFu);
  EXPECT_EQ(Read(0xC20), 0xFFFFFFFFu);
  Pass();
  EXPECT_EQ(Read(0x50, Pci::Port) & 0x10, 0u);
  EXPECT_EQ(Read(0x14, Pci::Memory), 1u);
  EXPECT_EQ(Mode(), 3);
}

TEST(Thunderbolt, WindowReachesSecurityOnly) {
  control::TestMachine mac({kDrive});
  Bytes data(512);
  EXPECT_EQ(Command(0x06, 0, 0, data), "0/01");
  EXPECT_EQ(Command(0x82, 0xFE, 9, data), "0/01");
  EXPECT_EQ(Command(0x81, 0xFE, 3, data), "0/00");
  EXPECT_EQ(Command(0x82, 0xFE, 3, data), "0/00");
  EXPECT_EQ(Nvme(kDrive, {0x02, 2}, data, 2), "0/00");  // the other road
  Write(0xC2C, 0x7000);                                 // memory that nobody has mapped
  Write(0xC20, 0x82);
  EXPECT_NE(Read(0xC34), 0u);
}

TEST(Thunderbolt, FaultsOfKeyTimeAndPresence) {
  control::TestMachine mac({kDrive});
  const auto modulus = [] {
    const Bytes key = In(0x0020);
    return Bytes(&key[64], &key[320]);
  };
  const Bytes sound = modulus();
  EXPECT_EQ(sound.back() & 1, 1);
  Macctl("fault drive.thunderbolt modulus=zero");
  EXPECT_EQ(modulus(), Bytes(256));
  Macctl("fault drive.thunderbolt modulus=even");
  EXPECT_EQ(modulus().back() & 1, 0);
  EXPECT_EQ(modulus(), sound);

  Bytes page(512);
  Macctl("fault drive.slow seconds=60");
  EXPECT_EQ(Command(0x82, 0xFD, 0x000A, page), "busy");
  control::AdvanceClock(std::chrono::seconds(61));
  EXPECT_EQ(Read(0xC20), 0u);
  Macctl("fault drive.gone");
  EXPECT_EQ(Command(0x82, 0xFD, 0x000A, page), "busy");
  EXPECT_EQ(Read(0xC20), 0xFFFFFFFFu);
}
