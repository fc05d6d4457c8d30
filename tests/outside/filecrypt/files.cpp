// Encrypted files: their bytes, what becomes of bad ones, and what a failure leaves behind.

#include <gtest/gtest.h>
#include <openssl/evp.h>
#include <sys/resource.h>

#include <csignal>
#include <fstream>
#include <string>

#include "Dev/Foun/byte_view.h"
#include "Dev/Foun/installation.h"
#include "Dev/Foun/texts.h"
#include "Dev/Foun/whole_file.h"
#include "outside/include/filecrypt.h"
#include "tests/support/child_process.h"
#include "tests/support/freed_memory.h"

namespace fs = ghc::filesystem;

namespace {

// Both have the 32 bytes that AES-256 takes as a key. Tests shorten or lengthen kKey to get keys
// of a wrong size.
const std::string kKey = "a key of just thirty-two letters",
                  kOther = "another of just as many letters.";
// Put into outputs before an operation, so that a failure which touches them can be told from one
// which doesn't.
const std::string kOldContent = "what the file held before";

// The pointer is good only as long as the string lives and isn't changed.
const unsigned char* Raw(const std::string& text) {
  return reinterpret_cast<const unsigned char*>(text.data());
}

std::string Text(size_t length) {
  std::string text(length, ' ');
  // Gives "abejqzk" and so on: for i = 6 it is 36 % 251 % 26 = 10, a "k". The pattern repeats
  // every 251 characters, out of step with the cipher's blocks of 16.
  for (size_t i = 0; i < length; ++i) text[i] = static_cast<char>('a' + i * i % 251 % 26);
  return text;
}

// What the cipher alone makes of whole blocks.
std::string Decrypted(const std::string& blocks) {
  std::string plain(blocks.size(), 0);
  int length = 0;
  EVP_CIPHER_CTX* context = EVP_CIPHER_CTX_new();
  EVP_DecryptInit_ex(context, EVP_aes_256_ecb(), nullptr, Raw(kKey), nullptr);
  // With padding on, OpenSSL would hold back the last block until a final call, which isn't made
  // here.
  EVP_CIPHER_CTX_set_padding(context, 0);
  EVP_DecryptUpdate(context, reinterpret_cast<unsigned char*>(plain.data()), &length, Raw(blocks),
                    static_cast<int>(blocks.size()));
  EVP_CIPHER_CTX_free(context);
  return plain;
}

// In place, without waiting for the disk.
bool Put(const fs::path& file, const std::string& content) {
  // The flush makes a failed write show in the stream's state, and so in the result. A buffered
  // write would fail only later, in the destructor.
  return bool(std::ofstream(file, std::ios::binary) << content << std::flush);
}

class Files : public testing::Test {
 protected:
  Files() {
    // mkdtemp() writes the folder's real name over the X's, so it needs a string of its own that
    // can be changed.
    std::string name = (fs::temp_directory_path() / "filecrypt-XXXXXX").string();
    folder_ = mkdtemp(name.data());
    file_ = folder_ / "data.enc";
    plain_ = folder_ / "data";
  }
  ~Files() override { fs::remove_all(folder_); }

  int Encrypt(const std::string& text, const std::string& key = kKey) {
    return encryptor_->EncryptBufferToFile(file_.wstring().c_str(), Raw(text), text.size(),
                                           Raw(key), key.size());
  }
  int EncryptConfiguration(const std::string& text) {
    return encryptor_->EncryptConfigBufferToFile(file_.wstring().c_str(), Raw(text), text.size(),
                                                 Raw(kKey), kKey.size());
  }

  // The text, or "failed with 12" when the outputs are untouched.
  using Operation = decltype(&ITalUPPLCEncryptor::DecryptFileToBuffer);
  // Takes the method as a pointer, so that packages and configuration files go through the same
  // check of their outputs.
  std::string Read(Operation operation, const std::string& key = kKey) {
    const unsigned char* data = Raw(kOldContent);
    unsigned long length = kOldContent.size();
    const int result =
        ((*encryptor_).*operation)(&data, length, Raw(key), key.size(), file_.wstring().c_str());
    // Copied at once, because the encryptor may wipe or replace its data in a later call.
    std::string text(reinterpret_cast<const char*>(data), length);
    if (result == 0) return text;
    return text == kOldContent ? "failed with " + std::to_string(result) : "outputs changed";
  }
  std::string Decrypt(const std::string& key = kKey) {
    return Read(&ITalUPPLCEncryptor::DecryptFileToBuffer, key);
  }
  std::string DecryptConfiguration(const std::string& key = kKey) {
    return Read(&ITalUPPLCEncryptor::DecryptConfigFileToBuffer, key);
  }

  // The same by way of a file, which is there before.
  std::string DecryptToFile(const std::string& key = kKey) {
    // The target exists beforehand, so a failure has something to spoil.
    EXPECT_TRUE(Put(plain_, kOldContent));
    const int result = encryptor_->DecryptFileToFile(plain_.wstring().c_str(),
                                                     file_.wstring().c_str(), Raw(key), key.size());
    const std::string text = ReadWholeFile(plain_).value_or("no file");
    // The folder may hold the encrypted file and the plain one. A third entry would be a temporary
    // file left behind.
    EXPECT_LE(std::distance(fs::directory_iterator(folder_), {}), 2) << "something lies beside";
    if (result == 0) return text;
    return text == kOldContent ? "failed with " + std::to_string(result) : "outputs changed";
  }

  fs::path folder_, file_, plain_;
  // Declared before the encryptor that is made from it, and therefore destroyed after it.
  const Owned<ITalUPPLC> library_{CreateNew_Tal_UPPLC()};
  const Owned<ITalUPPLCEncryptor> encryptor_ = NewEncryptor(*library_);
};

}  // namespace

TEST_F(Files, PackagesHoldTheirDataInWholeBlocks) {
  const auto signature = InstallationKey("EncryptedFileSignature", 16);
  ASSERT_TRUE(signature);
  // Lengths on both sides of a block's end, and large ones, of which the last ends within a block.
  for (size_t length : {0, 1, 15, 16, 17, 1 << 18, (1 << 18) + 33}) {
    const std::string text = Text(length);
    ASSERT_EQ(Encrypt(text), 0);
    std::string expected(signature->begin(), signature->end());
    // The header has 32 bytes: 16 of signature, 8 with the text's length, lowest byte first, and 8
    // zeros.
    expected.resize(32);
    PutLittle(expected, 16, length, 8);
    // Zeros fill the last block: a length of 17 gets 15 of them. The outer remainder makes it 0
    // and not 16 for a length that already fits.
    expected += text + std::string((16 - length % 16) % 16, '\0');
    // Compared within EXPECT_TRUE so that a failure doesn't print hundreds of kilobytes.
    EXPECT_TRUE(Decrypted(*ReadWholeFile(file_)) == expected) << length;
    EXPECT_TRUE(Decrypt() == text) << length;
    EXPECT_TRUE(DecryptToFile() == text) << length;
  }
}

TEST_F(Files, BadPackagesLeaveTheOutputsAlone) {
  EXPECT_EQ(Decrypt() + DecryptToFile(), "failed with 9failed with 9") << "missing";
  ASSERT_EQ(Encrypt(Text(40)), 0);
  const std::string whole = *ReadWholeFile(file_);
  // A wrong key of the right size, then one of 31 bytes, one of 33 and an empty one. All must fail
  // alike.
  for (const std::string& key : {kOther, kKey.substr(1), kKey + "x", std::string()}) {
    EXPECT_EQ(Decrypt(key) + DecryptToFile(key), "failed with 12failed with 12") << key;
  }
  const auto expectForeign = [&](const std::string& content, size_t at) {
    ASSERT_TRUE(Put(file_, content));
    EXPECT_EQ(Decrypt() + DecryptToFile(), "failed with 12failed with 12") << at;
  };
  // 40 characters make 32 + 48 = 80 bytes, so the file is cut to 0, 5 and so on up to 75, some of
  // them at a block's end.
  for (size_t length = 0; length < whole.size(); length += 5)
    expectForeign(whole.substr(0, length), length);
  // These are the bytes of the encrypted header. One changed bit garbles the whole block it is in,
  // so the signature, or the length and the zeros after it, no longer fit.
  for (size_t at = 0; at < 32; ++at) {
    std::string changed = whole;
    changed[at] ^= 1;
    expectForeign(changed, at);
  }
  fs::remove(file_);
  fs::create_directory(file_);
  // Something is there but can't be read as a file, which gives another result than a missing one.
  EXPECT_EQ(Decrypt(), "failed with 1");
}

TEST_F(Files, ConfigurationIsAuthenticated) {
  for (size_t length : {0, 1, 1000}) {
    ASSERT_EQ(EncryptConfiguration(Text(length)), 0);
    EXPECT_EQ(DecryptConfiguration(), Text(length));
  }
  const std::string whole = *ReadWholeFile(file_);
  // The same text under the same key again: the bytes must differ, or the nonce has been repeated.
  ASSERT_EQ(EncryptConfiguration(Text(1000)), 0);
  EXPECT_NE(ReadWholeFile(file_), whole) << "a nonce that was used before";

  EXPECT_EQ(DecryptConfiguration(kOther), "failed with 12");
  EXPECT_EQ(DecryptConfiguration(kKey.substr(1)), "failed with 12");
  // The steps grow with the position: each of the first 16 bytes, then every second one, from 32
  // on every third, and so on. The start is covered fully without trying every byte.
  for (size_t at = 0; at < whole.size(); at += 1 + at / 16) {
    std::string changed = whole;
    changed[at] ^= 1;
    ASSERT_TRUE(Put(file_, changed));
    EXPECT_EQ(DecryptConfiguration(), "failed with 12") << "changed at " << at;
    ASSERT_TRUE(Put(file_, whole.substr(0, at)));
    EXPECT_EQ(DecryptConfiguration(), "failed with 12") << "cut at " << at;
  }
}

// The limit on a file's size stands for a full disk.
TEST_F(Files, AFullDiskLeavesTheOldFile) {
  // Written before the limit is set, as it is larger than the limit allows.
  ASSERT_EQ(Encrypt(Text(5000)), 0);
  const std::string whole = *ReadWholeFile(file_);
  // By default this signal ends the process when a write passes the limit. Ignored, it lets the
  // write fail with an error that the encryptor can report.
  signal(SIGXFSZ, SIG_IGN);
  const rlimit small{1000, RLIM_INFINITY};
  ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &small), 0);
  EXPECT_EQ(Encrypt(Text(6000)), 10);
  EXPECT_EQ(EncryptConfiguration(Text(6000)), 10);
  EXPECT_TRUE(ReadWholeFile(file_) == whole);
  // The 5000 characters don't fit under the limit either, while the short old content, which is
  // put there first, does.
  EXPECT_EQ(DecryptToFile(), "failed with 10");
  file_ = folder_ / "missing" / "data.enc";
  // Here the file can't even be created, which is told apart from a write that fails.
  EXPECT_EQ(Encrypt("x"), 9);
}

TEST_F(Files, ALinkIsReplacedAndNotFollowed) {
  const fs::path victim = folder_ / "victim";
  for (const auto encrypt :
       {&ITalUPPLCEncryptor::EncryptBufferToFile, &ITalUPPLCEncryptor::EncryptConfigBufferToFile}) {
    ASSERT_TRUE(Put(victim, kOldContent));
    // In the second round an encrypted file is in the way, and a link can't be made over it.
    fs::remove(file_);
    fs::create_symlink(victim, file_);
    EXPECT_EQ(((*encryptor_).*encrypt)(file_.wstring().c_str(), Raw("new"), 3, Raw(kKey), 32), 0);
    EXPECT_FALSE(fs::is_symlink(file_));
    EXPECT_EQ(ReadWholeFile(victim), kOldContent);
  }
}

// What has been decrypted may be encrypted anew by the same encryptor, which then wipes it.
TEST_F(Files, DecryptedDataCanBeEncryptedAgain) {
  ASSERT_EQ(Encrypt("under the old key"), 0);
  const unsigned char* data = nullptr;
  unsigned long length = 0;
  const std::wstring path = file_.wstring();
  ASSERT_EQ(encryptor_->DecryptFileToBuffer(&data, length, Raw(kKey), 32, path.c_str()), 0);
  // The input is the encryptor's own data from the call before, so it has to be used before it is
  // wiped.
  ASSERT_EQ(encryptor_->EncryptBufferToFile(path.c_str(), data, length, Raw(kOther), 32), 0);
  EXPECT_EQ(Decrypt(kOther), "under the old key");
}

#ifdef WATCHES_FREED_MEMORY
TEST_F(Files, NoPlaintextIsLeftInMemory) {
  const std::string secret = "the owner's other secret";
  // Holds the secret too, but outlives the check, so its memory isn't among the freed. The long
  // text before the secret puts it far into the data.
  std::string text = Text(100000) + secret;  // never freed while we look
  const FreedMemory freed(secret);
  {
    // An encryptor of its own, destroyed at the end of the block, so that its buffers have been
    // freed when traces are looked for.
    const Owned<ITalUPPLCEncryptor> encryptor = NewEncryptor(*library_);
    const std::wstring path = file_.wstring(), plain = plain_.wstring();
    const unsigned char* data = nullptr;
    unsigned long length = 0;
    ASSERT_EQ(encryptor->EncryptBufferToFile(path.c_str(), Raw(text), text.size(), Raw(kKey), 32),
              0);
    ASSERT_EQ(encryptor->DecryptFileToFile(plain.c_str(), path.c_str(), Raw(kKey), 32), 0);
    ASSERT_EQ(encryptor->DecryptFileToBuffer(&data, length, Raw(kKey), 32, path.c_str()), 0);
    ASSERT_EQ(encryptor->EncryptConfigBufferToFile(path.c_str(), data, length, Raw(kKey), 32), 0);
    ASSERT_EQ(encryptor->DecryptConfigFileToBuffer(&data, length, Raw(kKey), 32, path.c_str()), 0);

    // Its data is whole, its tag isn't: it is decrypted before that shows.
    std::string changed = *ReadWholeFile(file_);
    changed[30] ^= 1;
    ASSERT_TRUE(Put(file_, changed));
    ASSERT_EQ(encryptor->DecryptConfigFileToBuffer(&data, length, Raw(kKey), 32, path.c_str()), 12);
    // The file was spoiled above, so a good one is needed for the last decryption. Its plaintext
    // is still held when the encryptor is destroyed.
    ASSERT_EQ(encryptor->EncryptBufferToFile(path.c_str(), Raw(text), text.size(), Raw(kKey), 32),
              0);
    ASSERT_EQ(encryptor->DecryptFileToBuffer(&data, length, Raw(kKey), 32, path.c_str()), 0);
  }
  EXPECT_EQ(freed.Traces(), 0);
}

TEST_F(Files, LargeFilesTakeNoMoreMemory) {
  ASSERT_EQ(Encrypt(std::string(32 << 20, 'x')), 0);
  // A child, because the limit on memory would otherwise hold for the tests after this one.
  const pid_t child = Child([&] {
    // Returns what the encryption has freed to the system. Else it would count as used and leave
    // more room than intended.
    malloc_trim(0);
    rlim_t pages = 0;
    std::ifstream("/proc/self/statm") >> pages;
    // The first number in statm is the whole size in pages, taken here as 4096 bytes each. 4 MiB
    // on top of that are far too few for a text of 32 MiB.
    const rlimit little{pages * 4096 + (4 << 20), RLIM_INFINITY};
    ASSERT_EQ(setrlimit(RLIMIT_AS, &little), 0);
    // Decrypting into memory needs room for the whole text. That it fails proves that the limit
    // works, and gives the success below its meaning.
    EXPECT_EQ(Decrypt(), "failed with 1") << "the limit is none";
    EXPECT_EQ(encryptor_->DecryptFileToFile(plain_.wstring().c_str(), file_.wstring().c_str(),
                                            Raw(kKey), kKey.size()),
              0);
  });
  EXPECT_EQ(StatusOf(child), 0);
  // The child wrote the file, and this process can still see it in the shared folder.
  EXPECT_EQ(fs::file_size(plain_), 32u << 20);
}
#endif
