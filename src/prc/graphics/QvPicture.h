#pragma once

#include <cstddef>
#include <memory>
#include <vector>

#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"
#include "prc/model/QvPRCBase.h"

/// What the bytes of a picture are: an encoded file, or pixels row by row.
enum EDrwPDataFormat {
  kPictureUnknown = 0,
  kPicturePng = 2,
  kPictureJpeg = 3,
  kPictureRgb = 4,
  kPictureRgba = 5,
  kPictureGrey = 6,
  kPictureGreyAlpha = 7,
  kPictureUrl = 9  // the address of a picture, in UTF-8; never from a file
};

/// An image for textures.
class QvPicture : public QvKind<QvPicture, QvPRCBase, kTypePicture, kPrcPicture> {
 public:
  /// -1 when the bytes are fewer than the pixels ask for, and 20 for an address.
  static enum_QvStatus Create(EDrwPDataFormat format, const std::vector<unsigned char>& bytes,
                              unsigned int width, unsigned int height, QvPtr<QvPicture>& picture);
  /// A picture that stands elsewhere.
  static QvPtr<QvPicture> Create(const QvString& url);
  enum_QvStatus GetURL(QvString& url) const;  // 20 for any other

  EDrwPDataFormat Format() const { return m_format; }
  unsigned int GetPixelWidth() const { return m_width; }
  unsigned int GetPixelHeight() const { return m_height; }
  /// Pixels are at least as many as width and height ask for.
  const std::vector<unsigned char>& GetBinaryData() const { return *m_bytes; }

  // See QvSessionTable.
  bool EqualData(const QvPicture& other) const;
  std::size_t DataHash() const;

  int Deserialize2(QvDeserialization* reader) override;  // see QvPRCAllBase

 private:
  using Bytes = std::shared_ptr<const std::vector<unsigned char>>;
  Bytes SharePixels(Bytes& inflatedFile, std::size_t needed) const;

  EDrwPDataFormat m_format = kPictureUnknown;
  unsigned int m_width = 0;
  unsigned int m_height = 0;
  Bytes m_bytes = std::make_shared<std::vector<unsigned char>>();  // never null; may be shared
};
