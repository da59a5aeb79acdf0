#include "prc/graphics/QvPicture.h"

#include <algorithm>
#include <string_view>

#include "foundation/QvUnicode.h"
#include "prc/graphics/QvDataHash.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationGzip.h"
#include "prc/reading/QvDeserializationHelper.h"

// The bytes that the pixels take; none for encoded files.  False when 32 bits cannot tell them.
static bool stCountBytes(EDrwPDataFormat format, unsigned int width, unsigned int height,
                         std::size_t& count) {
  const unsigned int bytesPerPixel = format == kPictureRgb         ? 3
                                     : format == kPictureRgba      ? 4
                                     : format == kPictureGrey      ? 1
                                     : format == kPictureGreyAlpha ? 2
                                                                   : 0;
  count = 0;
  if (bytesPerPixel == 0) return true;
  const unsigned long long pixels = 1ULL * width * height;
  if (pixels > 0xFFFFFFFF / bytesPerPixel) return false;
  count = pixels * bytesPerPixel;
  return true;
}

enum_QvStatus QvPicture::Create(EDrwPDataFormat format, const std::vector<unsigned char>& bytes,
                                unsigned int width, unsigned int height,
                                QvPtr<QvPicture>& picture) {
  if (format == kPictureUrl) return kStatusInvalidInput;  // its end may be missing
  std::size_t needed = 0;
  if (!stCountBytes(format, width, height, needed) || bytes.size() < needed) return kStatusSevere;
  picture = new QvPicture;
  picture->m_format = format;
  picture->m_width = width;
  picture->m_height = height;
  picture->m_bytes = std::make_shared<const std::vector<unsigned char>>(bytes);
  return kStatusOk;
}

QvPtr<QvPicture> QvPicture::Create(const QvString& url) {
  const std::string text = QvToUTF8(url);
  const char* const end = text.c_str() + text.size() + 1;  // behind the terminator
  const QvPtr<QvPicture> picture = new QvPicture;
  picture->m_format = kPictureUrl;
  picture->m_bytes = std::make_shared<std::vector<unsigned char>>(text.c_str(), end);
  return picture;
}

enum_QvStatus QvPicture::GetURL(QvString& url) const {
  if (m_format != kPictureUrl) return kStatusInvalidInput;
  g_CopyUTF8ToQVString(reinterpret_cast<const char*>(m_bytes->data()), url);
  return kStatusOk;
}

bool QvPicture::EqualData(const QvPicture& other) const {
  return m_format == other.m_format && m_width == other.m_width && m_height == other.m_height &&
         (m_bytes == other.m_bytes || *m_bytes == *other.m_bytes);
}

std::size_t QvPicture::DataHash() const {
  // The start tells nearly all pictures apart, and a hundred may name the same large file.
  const std::size_t count = std::min<std::size_t>(m_bytes->size(), 1000);
  const std::string_view start(reinterpret_cast<const char*>(m_bytes->data()), count);
  return QvDataHash(this, static_cast<int>(m_format), m_width, m_height, m_bytes->size(), start);
}

int QvPicture::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  int format = 0;
  unsigned int file = 0;
  if (!reader->Read(format, file, m_width, m_height)) return 0;
  if (!reader->CheckSchemaForNewData(kPrcPicture)) return reader->Fail();

  const bool isKnown = format >= 0 && format <= kPictureGreyAlpha - kPicturePng;
  m_format = isKnown ? static_cast<EDrwPDataFormat>(format + kPicturePng) : kPictureUnknown;
  const auto& files = reader->Helper()->UncompressedFiles();
  if (file > 0 && file <= files.size()) m_bytes = files[file - 1];
  std::size_t needed = 0;
  if (!stCountBytes(m_format, m_width, m_height, needed)) return reader->Fail();
  if (needed > 0) m_bytes = SharePixels(reader->Helper()->InflatedFiles()[file], needed);
  return m_bytes->size() >= needed ? 1 : reader->Fail();
}

// Pixels are stored deflated, or as they are.  A file may inflate to a thousand times its size, and
// many pictures may name it.  So they share its pixels, and inflating stops where the picture does,
// or at twice what was there before.
QvPicture::Bytes QvPicture::SharePixels(Bytes& inflatedFile, std::size_t needed) const {
  if (inflatedFile && inflatedFile->size() >= needed) return inflatedFile;
  // Plain pixels may begin like a stream, too.
  if (m_bytes->size() >= needed &&
      !QvDeserializationGzip::IsStream(m_bytes->data(), m_bytes->size())) {
    return inflatedFile = m_bytes;
  }
  const std::size_t limit = std::max(needed, inflatedFile ? 2 * inflatedFile->size() : 0);
  std::vector<unsigned char> inflated;
  QvDeserializationGzip::InflateOneShot(m_bytes->data(), m_bytes->size(), inflated, limit);
  inflatedFile = inflated.empty()
                     ? m_bytes
                     : std::make_shared<const std::vector<unsigned char>>(std::move(inflated));
  return inflatedFile;
}
