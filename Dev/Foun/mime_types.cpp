#include "Dev/Foun/mime_types.h"

#include <algorithm>
#include <cwctype>

#include "Dev/Foun/texts.h"

namespace {

constexpr struct {
  eMIME_TYPE type;
  const char* extensions;
} kKinds[] = {
    {MIME_IMAGE,
     "bm bmp ico ief iefs fpx g3 gif art jfif jfif-tbnl jpe nap naplps nif niff pbm pct pcx pgm "
     "pic "
     "pict pm png ppm qif qti qtif rast rf rgb rp svf tif turbot wbmp xbm xif xpm x-png xwd tiff "
     "jpeg jpg jps jut mcf heic heif webp dng svg"},
    {MIME_VIDEO,
     "avs flv afl asf avi dif dl dv fif fli gl isu m1v m2v mjpg moov mov movie mpe mpeg mpg mv qt "
     "qtc rv vdo viv vivo vos xdr xsr mp4 m4v"},
    {MIME_AUDIO,
     "gsd aif aifc aiff au it jam kar la lam lma m2a m3u mid midi mjf mod mp2 mp3 mpa mpga my "
     "pfunk "
     "qcp ra ram rmp rpm s3m sid snd tsi tsp voc vox vqe vqf vql wav xm aac m4a m4p caf"},
    {MIME_DOCUMENT, "doc docx pdf ppt pptx xls xlsx"},
};

}  // namespace

MimeTypes::MimeTypes() {
  for (const auto& [type, extensions] : kKinds) {
    for (const std::string& extension : tp_strutils::Split(extensions, ' ')) {
      types_.emplace(extension, type);
    }
  }
}

eMIME_TYPE MimeTypes::GetMimeType(const std::wstring& path) const {
  const auto found = types_.find(tp_strutils::WideToMB(_GetFileExtension(path)));
  return found == types_.end() ? MIME_ETC : found->second;
}

std::wstring MimeTypes::_GetFileExtension(const std::wstring& path) {
  const size_t dot = path.rfind(L'.');
  if (dot == std::wstring::npos) return L"";
  std::wstring extension = path.substr(dot + 1);
  std::transform(extension.begin(), extension.end(), extension.begin(), std::towlower);
  return extension;
}
