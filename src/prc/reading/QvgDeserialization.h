#pragma once

#include <cstddef>
#include <memory>

#include "prc/reading/QvGenericDeserialization.h"

class QvString;
class QvgAdditionalData;
class QvgSchema;

/// Reads the numbers that a file is made of.  QvDeserialization, which every record is handed,
/// adds names, strings and the file's own schema.
///
///     unsigned int width = 0;
///     double scale = 1.0;
///     if (!reader.Read(width, scale, m_isVisible)) return 0;
///
/// Each read answers 1, or 0 when the data ended or made no sense; the output is then unchanged.
/// `Read` also records the failure (`Fail`); the single reads leave that to the caller, and their
/// last parameter is not used.
class QvgDeserialization {
 public:
  /// Reads compressed blocks from `device`, which must outlive the reader.  The list of blocks
  /// comes with `SetBlockSizesAndOffset`, unless there is but one, of `firstBlockSize` bytes.
  explicit QvgDeserialization(QvReadStreamDevice& device, unsigned int firstBlockSize = 0,
                              bool = true);

  /// Reads plain bytes, which must outlive the reader.
  QvgDeserialization(const unsigned char* bytes, std::size_t count, bool = true);

  /// Takes over a ready source, as `Clone` makes it.  Without one there is no data.
  explicit QvgDeserialization(std::unique_ptr<QvGenericDeserialization> source);

  virtual ~QvgDeserialization();
  QvgDeserialization(const QvgDeserialization&) = delete;
  QvgDeserialization& operator=(const QvgDeserialization&) = delete;

  /// Reads fields that stand in a row.  Their types decide how each is stored: bool, char, int,
  /// unsigned int and double like the reads below, QvString as text, and records as their own
  /// Deserialize tells (vectors, intervals, domains, boxes).
  template <class... Field>
  int Read(Field&... fields) {
    return (ReadField(fields) && ...) ? 1 : Fail();
  }

  /// Reads 1 to 32 bits; the first one becomes the highest.
  int get_bits(unsigned int count, unsigned int* value) { return m_source->get_bits(count, value); }

  int get_boolean(bool* value, bool = true);
  int get_boolean(int* value, bool = true);        // 0 or 1
  int get_reference_bit(int* value, bool = true);  // 0 or 1
  int get_character(char* value, bool = true);
  int get_precision(unsigned int* value, bool = true);  // 0 to 15
  int get_unsigned_integer(unsigned int* value, bool = true);
  int get_integer(int* value, bool = true);

  /// An identifier of the old kernel: counted from 10000, or from 1000000.
  int get_id(unsigned int* value, bool = true);

  /// The double of nearly every coordinate: short codes for frequent values and exponents.
  int get_double(double* value, bool = true);

  /// A double written as its decimal digits.
  int get_loose_double(double* value, bool = true);

  /// A word of the uncompressed headers: four whole bytes, the lowest first.
  int get_unsigned_integer_32_header(unsigned int* value, bool = true);

  /// Whole bytes of the uncompressed headers.
  int get_block_header(std::size_t count, unsigned char* destination) {
    return m_source->get_block_header(count, destination);
  }

  /// The same word from its bytes, and back.
  static unsigned int UChar4AsU32(const unsigned char (&bytes)[4]) {
    return bytes[0] | bytes[1] << 8 | bytes[2] << 16 | static_cast<unsigned int>(bytes[3]) << 24;
  }
  static void U32AsUChar4(unsigned int value, unsigned char (&bytes)[4]) {
    for (int i = 0; i < 4; ++i) bytes[i] = static_cast<unsigned char>(value >> 8 * i);
  }

  /// The cause of the first failure (EReadError), 0 for none.
  int LastError() const { return m_source->LastError(); }
  void SetLastError(int error) { m_source->SetLastError(error); }

  /// Records `error` unless an earlier one is recorded, and reports the place that noticed it.
  /// Always 0, to be returned at once.
  int Fail(int error = kReadErrorCorrupt, const char* file = __builtin_FILE(),
           unsigned int line = __builtin_LINE()) {
    return m_source->Fail(error, file, line);
  }

  /// Ends a section: what is left of its block is dropped, and the next block comes next.
  virtual void Flush() { m_source->Flush(); }

  /// See QvGenericDeserialization.
  void SetBlockSizesAndOffset(unsigned int start, const QvTArray<unsigned int>& sizes) {
    m_source->SetBlockSizesAndOffset(start, sizes);
  }
  int Seek(long long offset, ESeekOrigin origin) { return m_source->Seek(offset, origin); }
  QvGenericDeserialization& GenericDeserialization() { return *m_source; }

  /// What a bare bit reader cannot know, answered by QvDeserialization: here there is no file
  /// version, no schema and no string.
  virtual unsigned int FileVersion() const { return 0; }
  virtual int DeserializeAdditionalData(QvgAdditionalData** data);
  virtual int CheckSchemaForNewData(unsigned int) { return 0; }
  virtual int DeserializeFromSchema(const QvgSchema&) { return 0; }
  virtual int get_string(QvString&) { return 0; }

  /// The newest version of the format that this reader knows.
  static constexpr unsigned int CurrentClassesVersion() { return 8137; }

  // ---- For callers; no import needs it ----------------------------------------------------------

  // The other versions that go with that one.
  static constexpr unsigned int ClassesVersionOfLastFCS() { return 6008; }
  static constexpr unsigned int UserDataCurrentClassesVersion() { return 8227; }
  static constexpr unsigned int UserDataClassesVersionOfLastFCS() { return 6008; }

 private:
  int ReadField(bool& value) { return get_boolean(&value); }
  int ReadField(char& value) { return get_character(&value); }
  int ReadField(int& value) { return get_integer(&value); }
  int ReadField(unsigned int& value) { return get_unsigned_integer(&value); }
  int ReadField(double& value) { return get_double(&value); }
  int ReadField(QvString& text) { return get_string(text); }
  template <class Record>
  auto ReadField(Record& record) -> decltype(record.Deserialize(this)) {
    return record.Deserialize(this);
  }

  std::unique_ptr<QvGenericDeserialization> m_source;  // never null
};
