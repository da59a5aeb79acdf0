#include "prc/graphics/QvPicture.h"

#include <algorithm>
#include <string_view>

#include "prc/graphics/QvDataHash.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationGzip.h"
#include "prc/reading/QvDeserializationHelper.h"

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

// 0 for the formats that are encoded files.
static unsigned int stBytesPerPixel(EDrwPDataFormat format) {
  switch (format) {
    case kPictureRgb: return 3;
    case kPictureRgba: return 4;
    case kPictureGrey: return 1;
    case kPictureGreyAlpha: return 2;
    default: return 0;
  }
}

int QvPicture::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  int format = 0;
  unsigned int file = 0;
  if (!reader->get_integer(&format)) return reader->Fail();
  if (!reader->get_unsigned_integer(&file)) return reader->Fail();
  if (!reader->get_unsigned_integer(&m_width)) return reader->Fail();
  if (!reader->get_unsigned_integer(&m_height)) return reader->Fail();
  if (!reader->CheckSchemaForNewData(kPrcPicture)) return reader->Fail();

  const bool isKnown = format >= 0 && format <= kPictureGreyAlpha - kPicturePng;
  m_format = isKnown ? static_cast<EDrwPDataFormat>(format + kPicturePng) : kPictureUnknown;
  const auto& files = reader->Helper()->UncompressedFiles();
  if (file > 0 && file <= files.size()) m_bytes = files[file - 1];
  return stBytesPerPixel(m_format) == 0 || TakePixels(reader, file);
}

// Pixels are stored deflated, or as they are.
int QvPicture::TakePixels(QvDeserialization* reader, unsigned int file) {
  const unsigned long long pixels = 1ULL * m_width * m_height;
  if (pixels > 0xFFFFFFFF / stBytesPerPixel(m_format)) return reader->Fail();
  const std::size_t needed = pixels * stBytesPerPixel(m_format);

  // A file may inflate to a thousand times its size, and many pictures may name it.  So they share
  // its pixels, and inflating stops where the picture does, or at twice what was there before.
  auto& shared = reader->Helper()->InflatedFiles()[file];
  if (!shared || shared->size() < needed) {
    const std::size_t limit = std::max(needed, shared ? 2 * shared->size() : 0);
    std::vector<unsigned char> inflated;
    QvDeserializationGzip::InflateOneShot(m_bytes->data(), m_bytes->size(), inflated, limit);
    shared = inflated.empty()
                 ? m_bytes
                 : std::make_shared<const std::vector<unsigned char>>(std::move(inflated));
  }
  m_bytes = shared;
  return m_bytes->size() >= needed ? 1 : reader->Fail();
}
