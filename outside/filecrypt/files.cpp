/*
 * Reads and writes in full or throws a Failure with the caller's code, so that the formats needn't
 * check for short reads. Also supplies the signature from the installation settings.
 */
#include "outside/filecrypt/files.h"

#include "Dev/Foun/installation.h"

Bytes Signature() {
  const auto signature = InstallationKey("EncryptedFileSignature", kSignature);
  if (!signature) throw Failure(kReadFailed, "The installation settings have no signature");
  return *signature;
}

// Opened at its end, where the position is the size; reading then starts from 0.
InputFile::InputFile(const Path& path) : file_(path, std::ios::binary | std::ios::ate) {
  if (!file_) throw Failure(kCannotOpen, "The file can't be opened");
  size_ = static_cast<uint64_t>(file_.tellg());
  file_.seekg(0);
}

void InputFile::Read(unsigned char* out, size_t length) {
  file_.read(reinterpret_cast<char*>(out), static_cast<std::streamsize>(length));
  // Asked first, because a stream that is bad also counts as failed: a device error gives
  // kReadFailed, a file that is merely too short kNotOurs.
  if (file_.bad()) throw Failure(kReadFailed, "The file can't be read");
  if (!file_) throw Failure(kNotOurs, "The file ends too early");
}

OutputFile::OutputFile(const Path& path) : file_(path) {
  if (!file_) throw Failure(kCannotOpen, "No file can be made here");
}

void OutputFile::Write(const unsigned char* data, size_t length) {
  if (!file_.Write({reinterpret_cast<const char*>(data), length}))
    throw Failure(kWriteFailed, "The file can't be written");
}

void OutputFile::Finish() {
  if (!file_.Finish()) throw Failure(kWriteFailed, "The file can't be put into its place");
}
