#pragma once

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "tests/support/PrcBits.h"

// What every record of a PRC file is made of.  A record is a plain struct whose defaults make a
// valid one, so a test names only what it is about.  Its fields hold what the file holds, also
// where that is wrong: a false count, a type code that nobody knows.
//
//     PrcPointSet points;
//     points.name = "corners";
//     points.points = {{0, 0, 0}, {1, 0, 0}};
//     const std::vector<unsigned char> bytes = points.Body(7042);

class PrcWriter;
struct PrcEntity;
struct PrcRecord;

using PrcPoint = std::array<double, 3>;

/// The four words that name a file structure.
using PrcUuid = std::array<unsigned, 4>;

/// The numbers by which the records of one file name each other.
struct PrcNumbers {
  std::map<const PrcEntity*, unsigned> ids;  // those that the test left open
  unsigned nextId = 1;

  struct Place {
    PrcUuid file = {};
    unsigned number = 0;  // from 1
  };
  std::map<const PrcRecord*, Place> places;  // of parts and occurrences
};

/// Writes records: the bits, and what one record takes over from those before it.
class PrcWriter : public PrcBits {
 public:
  explicit PrcWriter(unsigned version = 8137, std::shared_ptr<PrcNumbers> numbers = nullptr)
      : m_version(version), m_numbers(numbers ? numbers : std::make_shared<PrcNumbers>()) {}

  unsigned Version() const { return m_version; }
  PrcNumbers& Numbers() { return *m_numbers; }

  /// The identifier of an entity; one that has none yet gets the next.
  unsigned IdOf(const PrcEntity& entity);

  /// The number from 1 of a tessellation, which is written later, in a section of its own.
  unsigned NumberOf(const std::shared_ptr<PrcRecord>& tessellation);

  /// A name: one bit when it repeats the last one.
  void Name(const PrcText& name);

  /// The data that a newer writer appended to records of type `code`: what `newData` says, by
  /// default nothing.
  void NewData(unsigned code);
  std::map<unsigned, std::function<void(PrcWriter&)>> newData;

  /// The end of most records: bytes that a reader skips.
  void UserData(const std::vector<unsigned char>& bytes);

  void Point(const PrcPoint& point);
  void Uuid(const PrcUuid& uuid);
  void UInts(const std::vector<unsigned>& values);  // with their count

  PrcUuid file = {};                                      // the file structure being written
  std::vector<std::shared_ptr<PrcRecord>> tessellations;  // named so far, in their order
  /// What exact geometry shares: curves, surfaces, topological items, each by its number from 1.
  std::array<std::map<const PrcRecord*, unsigned>, 3> exactNumbers;
  std::array<unsigned, 3> lastGraphics = {0, 0, 1};       // no layer, no style, shown

 private:
  unsigned m_version = 0;
  std::shared_ptr<PrcNumbers> m_numbers;
  PrcText m_lastName;
};

/// A record, announced by its type code.
struct PrcRecord {
  explicit PrcRecord(unsigned typeCode) : code(typeCode) {}
  virtual ~PrcRecord() = default;

  unsigned code;

  void Write(PrcWriter& out) const {
    out.UInt(code);
    WriteBody(out);
  }
  virtual void WriteBody(PrcWriter& out) const = 0;

  /// The record alone, as its own reader expects it: without the type code.
  std::vector<unsigned char> Body(unsigned version = 8137) const;
};

/// A record of any type, its body written by the test.
struct PrcCustomRecord : PrcRecord {
  PrcCustomRecord(unsigned typeCode, std::function<void(PrcWriter&)> bodyWriter = nullptr)
      : PrcRecord(typeCode), body(std::move(bodyWriter)) {}
  std::function<void(PrcWriter&)> body;
  void WriteBody(PrcWriter& out) const override {
    if (body) body(out);
  }
};

/// A list of records of any types.  A record stays where it is when others are added.
class PrcRecords {
 public:
  template <class T>
  T& Add(T record = T()) {
    const auto added = std::make_shared<T>(std::move(record));
    m_records.push_back(added);
    return *added;
  }
  std::size_t Size() const { return m_records.size(); }
  const std::vector<std::shared_ptr<PrcRecord>>& All() const { return m_records; }

  void Write(PrcWriter& out) const;  // the count, then each record

 private:
  std::vector<std::shared_ptr<PrcRecord>> m_records;
};

/// The title of an attribute or of one of its values: a text, or the number of a known one.
struct PrcTitle {
  PrcTitle() = default;
  PrcTitle(const char* freeText) : text(freeText) {}
  PrcTitle(unsigned knownTitle) : id(knownTitle) {}
  PrcText text;
  std::optional<unsigned> id;
  void Write(PrcWriter& out) const;
};

struct PrcAttributeValue {
  PrcAttributeValue() = default;
  PrcAttributeValue(int value) : type(1), integer(value) {}
  PrcAttributeValue(double value) : type(2), real(value) {}
  PrcAttributeValue(const char* value) : type(4), text(value) {}
  static PrcAttributeValue Time(unsigned secondsSince1970);

  PrcTitle title;
  int type = 0;  // 0 none, 1 integer, 2 real, 3 time, 4 text
  int integer = 0;
  double real = 0;
  unsigned time = 0;
  PrcText text;
  void Write(PrcWriter& out) const;
};

/// A named list of values: `{"Author", {"Ann"}}`.
struct PrcAttribute {
  PrcTitle title;
  std::vector<PrcAttributeValue> values;
};

void PrcWriteAttributes(PrcWriter& out, const std::vector<PrcAttribute>& attributes);

/// The attribute by which real files tell the version of their writer.
PrcAttribute PrcInternalVersion(int version);

struct PrcIds {
  std::optional<unsigned> nonPersistent;  // by default the same as `prc`
  unsigned persistent = 0;
  std::optional<unsigned> prc;  // by default the next free one
};

/// What all entities start with, and the user data that ends most of them.
struct PrcEntity : PrcRecord {
  using PrcRecord::PrcRecord;
  std::vector<PrcAttribute> attributes;
  PrcText name;
  PrcIds ids;
  std::vector<unsigned char> userData;

 protected:
  void WriteBase(PrcWriter& out, bool canBeReferenced) const;
};

struct PrcGraphics {
  std::optional<unsigned> layer;
  unsigned style = 0;  // from 1 in the order of the file's styles, 0 for none
  unsigned behaviour = 1;  // shown; two bytes of flags
  void Write(PrcWriter& out) const;
};

/// An entity of the product tree.
struct PrcStep : PrcEntity {
  using PrcEntity::PrcEntity;
  PrcGraphics graphics;

 protected:
  void WriteStep(PrcWriter& out) const;
};

/// Names an entity by its identifier, or one piece of an exact body.
struct PrcReference {
  PrcReference(const PrcEntity& entity) : target(&entity) {}
  PrcReference(unsigned typeCode, unsigned identifier) : type(typeCode), id(identifier) {}

  /// `item` locates the piece in the body: for a face (149), one number, the face's.
  static PrcReference OnBody(unsigned context, unsigned body, unsigned typeCode,
                             std::vector<unsigned> item);

  const PrcEntity* target = nullptr;
  unsigned type = 0;
  unsigned id = 0;
  std::optional<PrcUuid> file;  // when it is not the one being written
  std::optional<unsigned> context;
  unsigned body = 0;
  std::vector<unsigned> item;
  void Write(PrcWriter& out) const;

 private:
  void WriteFile(PrcWriter& out) const;
};

using PrcReferences = std::vector<PrcReference>;
void PrcWriteReferences(PrcWriter& out, const PrcReferences& references);  // with their count

/// Places things: parts of a movement with scale and mirror, or a whole matrix.
struct PrcPlacement : PrcRecord {
  PrcPlacement() : PrcRecord(202) {}
  static PrcPlacement At(const PrcPoint& origin);
  static PrcPlacement Matrix(const std::array<double, 16>& matrix);  // columns, as stored

  // Which of the fields below are stored: 0x01 origin, 0x02 axes, 0x08 scale, 0x10 scales;
  // 0x04 is a mirror, which needs no field.
  unsigned behaviour = 0;
  PrcPoint origin = {};
  PrcPoint xAxis = {1, 0, 0};
  PrcPoint yAxis = {0, 1, 0};
  double scale = 1;
  PrcPoint scales = {1, 1, 1};
  std::array<double, 16> matrix = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};  // type 207
  void WriteBody(PrcWriter& out) const override;
  void WriteMovement(PrcWriter& out) const;  // as exact geometry holds it
};
