#include "Dev/Foun/mime_types.h"

#include <gtest/gtest.h>

namespace {

TEST(MimeTypes, FollowFromTheExtension) {
  const std::pair<const wchar_t*, eMIME_TYPE> kCases[] = {
      {L"/Users/a/PHOTO.JPG", MIME_IMAGE},
      {L"x.jfif-tbnl", MIME_IMAGE},
      {L"drawing.svg", MIME_IMAGE},
      {L"clip.MOV", MIME_VIDEO},
      {L"film.m4v", MIME_VIDEO},
      {L"list.m3u", MIME_AUDIO},
      {L"song.caf", MIME_AUDIO},
      {L"report.xlsx", MIME_DOCUMENT},
      {L"archive.tar.gz", MIME_ETC},
      {L"README", MIME_ETC},
      {L"notes.", MIME_ETC},
      {L".hidden", MIME_ETC},
      {L"a.jpg/readme", MIME_ETC},
      {L"a.jp\u00e9g", MIME_ETC},
  };
  const MimeTypes types;
  for (const auto& [path, type] : kCases) EXPECT_EQ(types.GetMimeType(path), type) << path;
}

}  // namespace
