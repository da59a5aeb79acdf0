#pragma once

#include <algorithm>
#include <functional>
#include <memory>

#include "foundation/QvArrays.h"
#include "foundation/QvBudget.h"
#include "foundation/QvLimits.h"
#include "foundation/QvPtr.h"
#include "foundation/QvString.h"
#include "foundation/QvTypeCodes.h"
#include "prc/graphics/QvGraphics.h"
#include "prc/reading/QvgDeserialization.h"

class QvAnnotationEntity;
class QvBaseTessData;
class QvContextSerialData;
class QvCoordinateSystem;
class QvDeserializationHelper;
class QvInfoLoadFile;
class QvMarkup;
class QvMaterial;
class QvModelFile;
class QvPRCAllBase;
class QvPRCBaseName;
class QvPattern;
class QvRepresentationItem;
class QvStepEntityReference;
class QvTopoItem;
class QvTransformation3d;
class QvgCurve;
class QvgSurface;

/// What every record is handed to read itself.  To the numbers of QvgDeserialization it adds
/// names, strings, graphics, whole records by their type code, and what a newer writer appended.
///
/// A record reads like this (each class first lets its base read):
///
///     int QvThing::Deserialize2(QvDeserialization* reader) {
///       if (!QvStep::Deserialize2(reader)) return 0;
///       reader->Helper()->AddEntityByIdentifier(this);
///       if (!reader->Read(m_width, m_height, m_isHatched)) return 0;
///       if (!reader->ReadTypedList(kPrcPart, [&] { return ReadPart(reader); })) return 0;
///       return reader->EndRecord(kPrcThing, kUserDataTolerated);
///     }
///
/// Every operation answers 1, or 0 with an error recorded (LastError); the first error stays.
class QvDeserialization : public QvgDeserialization {
 public:
  using QvgDeserialization::QvgDeserialization;
  ~QvDeserialization() override;

  /// Attaches the bookkeeping and the object to fill, normally the model file.
  void Initialize(QvDeserializationHelper* helper, QvPRCAllBase* root);
  /// Takes over from `other` all that a reader of a part of the same file needs.
  void CreateLocal(const QvDeserialization& other, QvDeserializationHelper* helper);

  QvDeserializationHelper* Helper() const { return m_helper; }
  void SetHelper(QvDeserializationHelper* helper) { m_helper = helper; }
  QvPRCAllBase* RootEntity() const { return m_root; }
  QvModelFile* ModelFile() const;  // the root entity, or null when it is something else

  /// The record that collects what went wrong and holds the read options; may be null.
  QvInfoLoadFile* InfoLoadFile() const { return m_infoLoadFile; }
  void SetInfoLoadFile(QvInfoLoadFile* info) { m_infoLoadFile = info; }
  /// Whether the host asked to stop.
  bool MustBreak() const;
  /// Gives the load-file record the recorded error, and the user its message.  Nothing when the
  /// host asked to stop.
  void PrintLastError();

  // The file's versions; 0 without a helper.
  unsigned int FileVersion() const override;
  unsigned int MinimalFileVersion() const;
  unsigned int UserDataFileVersion() const;

  /// Ends a section: the repeated name and graphics are forgotten too.
  void Flush() override;

  /// Moves to the header of a file structure, by its place in the file; the place behind the last
  /// one stands for the model's own section.  What the device answers, or -1 when there is none.
  int SeekToHelper(unsigned int index);

  /// The type code of a record, as the run-time code of its class.  Fails for one that is not
  /// `expected`, unless that is 0, with `type` unchanged.
  int get_id2(unsigned int* type, unsigned int expected = 0);
  /// A name field: one bit repeats the last name, otherwise a string follows.
  int get_name(QvPRCBaseName& name);
  /// A graphics field: one bit repeats the last graphics, otherwise a record follows.
  int get_graphics(QvGraphics& graphics);
  /// What that bit repeats from now on.
  void SetCurrentGraphics(const QvGraphics& graphics) { m_currentGraphics = graphics; }
  /// A placement: its number among the coordinate systems of the file structure, counted from 1.
  /// Null for 0, and for a number that leads nowhere.
  int get_coordinate_system(const QvCoordinateSystem*& system);
  int get_string(QvString& text) override;
  /// A string left in UTF-8; null when the file has none.
  int get_string_UTF8(std::unique_ptr<char[]>& text);
  /// Whether the file's schema takes care of `type`: 1 when it describes nothing newer (and
  /// nothing was read), or when what it describes was stepped over.
  int CheckSchemaForNewData(unsigned int type) override;
  int DeserializeFromSchema(const QvgSchema& schema) override;
  /// A record that is attached to a geometry, with the code of its kind.  The caller owns it; null
  /// for none.
  int DeserializeAdditionalData(QvgAdditionalData** data) override;

  /// The user data that ends most records is dropped.  Some records stand although it is damaged.
  enum EUserData { kUserDataRequired, kUserDataTolerated };
  int SkipUserData(EUserData userData = kUserDataRequired);
  /// How a record ends: what newer writers appended to `type`, then user data.
  int EndRecord(unsigned int type, EUserData userData);

  /// Reads a count, then calls `readOne` that many times; it answers 1, or 0 to fail the list.
  /// `announced` receives the count before the first call.
  template <class ReadOne>
  int ReadList(ReadOne readOne, unsigned int* announced = nullptr);
  /// The same for a count that is known already.  Each entry takes so many bytes in memory.
  template <class ReadOne>
  int ReadEach(unsigned long long count, unsigned int bytes, ReadOne readOne);
  /// The same as ReadList for entries that start with their type code.  `readOne` reads those of
  /// `type`; the schema steps over others, which are then missing in the list.
  template <class ReadOne>
  int ReadTypedList(unsigned int type, ReadOne readOne);
  /// One such entry.
  template <class ReadOne>
  int ReadTyped(unsigned int type, ReadOne readOne);
  /// The same for entries that are records of their own: a list, and one that a bit announces.
  template <class Record>
  int ReadRecords(unsigned int type, QvSArray<QvPtr<Record>>& list);
  template <class Record>
  int ReadOptionalRecord(unsigned int type, QvPtr<Record>& record);
  /// Reads a count, then that many values into `list`; `readOne` reads one into its place there.
  /// Lists of a million values cost hardly more than the values.
  template <class List, class ReadOne>
  int ReadValues(List& list, ReadOne readOne);
  int ReadValues(QvTArray<float>& list);  // stored as doubles
  int ReadValues(QvTArray<unsigned int>& list);
  int ReadValues(QvTArray<unsigned short>& list);  // of stored numbers the lower 16 bits

  // Whole records by their type code (QvRecordsByCode.cpp).  The pointer stays null where the file
  // has none, and where the record is of a newer kind that the schema stepped over.
  int DeserializeRepresentationItem(QvPtr<QvRepresentationItem>& item);
  int DeserializeQvMarkup2(QvPtr<QvMarkup>& markup);
  int DeserializeQvAnnotationEntity2(QvPtr<QvAnnotationEntity>& entity);
  int DeserializeQvTessData2(QvPtr<QvBaseTessData>& record);
  int DeserializeQvMaterial2(QvPtr<QvMaterial>& material);
  int DeserializeQvPattern(QvPtr<QvPattern>& pattern);
  int DeserializeTransformation3d(QvPtr<QvTransformation3d>& transformation);

  // What exact bodies are made of (prc/geometry): in place behind its type code, or by the number
  // of one that was read earlier in the same context (QvContextSerialData).  The pointer stays null
  // where the file has none, for a kind that is not known, and for what could not be built from its
  // data.  0 only when nobody can tell where the next record begins.
  int DeserializePtrCurve(QvPtr<QvgCurve>& curve);
  int DeserializePtrSurface(QvPtr<QvgSurface>& surface);
  int DeserializePtrTopology(QvPtr<QvTopoItem>& item);
  /// A surface that always stands in place; with `record` it takes a number.
  int DeserializeSurface2(QvPtr<QvgSurface>& surface, bool record);
  /// A function of the kernel.  One that is not of the kind `kind` (kTypeMathFunction1d,
  /// kTypeMathFunction3d) reads as none.
  int DeserializePtrCountedObject(unsigned int kind, QvPtr<QvgCountedObjectWithType>& function);
  /// The context that is being read, or null.
  QvContextSerialData* CurrentContext() const;

  /// Data that nobody keeps, for the schemas.  An entity by the code of its family, which is not in
  /// the file; and what entities of `type` have in common with a newer kind, without a type code.
  int DeserializePtr(unsigned int family);
  /// `is3d` tells whether it was a curve in space.
  int DeserializeParentType(unsigned int type, bool& isKnown, bool& is3d);

  /// An optional reference: one bit, and the identifier of the entity when it is 1
  /// (QvUniqueIdForPdf::DeserializeUniqueId2 tells what `owner` is for).  An entity that is yet to
  /// be read is given to `link` behind the last file structure.
  int DeserializeReference2(QvStepEntityReference* owner, QvPtr<QvPRCAllBase>& entity,
                            const std::function<void(QvPRCAllBase&)>& link = nullptr);

  /// Counts how deep records nest; beyond kMaxNesting the record fails.
  ///
  ///     QvDeserialization::Nesting nesting(*reader);
  ///     if (!nesting) return reader->Fail();
  class Nesting {
   public:
    explicit Nesting(QvDeserialization& reader) : m_reader(reader) { ++m_reader.m_nesting; }
    ~Nesting() { --m_reader.m_nesting; }
    Nesting(const Nesting&) = delete;
    Nesting& operator=(const Nesting&) = delete;
    explicit operator bool() const { return m_reader.m_nesting <= kMaxNesting; }

   private:
    QvDeserialization& m_reader;
  };

  // Reading a whole file (QvFileReading.cpp); QvDeserializationHelper::DeserializePRC calls these.
  int ReadPRCHeader();
  int ReadFileStructureHeader();
  int ReadUncompressedFiles();
  int DeserializeModelFileData(QvModelFile* modelFile);

 private:
  friend class QvDeserialisationSchema;

  QvPRCAllBase* m_root = nullptr;
  QvDeserializationHelper* m_helper = nullptr;
  QvInfoLoadFile* m_infoLoadFile = nullptr;
  QvString m_currentName;         // the last name read in full, as the file has it
  QvGraphics m_currentGraphics;   // the last graphics read in full
  unsigned int m_nesting = 0;
  long long m_schemaSteps = kIdleSchemaSteps;  // that schemas may still run
};

template <class ReadOne>
int QvDeserialization::ReadList(ReadOne readOne, unsigned int* announced) {
  unsigned int count = 0;
  if (!get_unsigned_integer(&count)) return Fail();
  if (announced) *announced = count;
  return ReadEach(count, kBytesOfRecord, readOne);
}

template <class ReadOne>
int QvDeserialization::ReadEach(unsigned long long count, unsigned int bytes, ReadOne readOne) {
  // The count is a claim: each element takes at least a bit, so a false one ends with the data.
  for (unsigned long long i = 0; i < count; ++i) {
    if (!theRecordBytes.Take(bytes) || !readOne()) return Fail();
  }
  return 1;
}

template <class List, class ReadOne>
int QvDeserialization::ReadValues(List& list, ReadOne readOne) {
  unsigned int count = 0;
  if (!get_unsigned_integer(&count)) return Fail();
  list.ReSet();
  if (!theRecordBytes.Take(kBytesOfList)) return Fail();
  for (unsigned int read = 0; read < count;) {
    // Room for as many again as have arrived: a true count makes the list just as long.
    const unsigned int size = std::min(count, std::max(2 * read, kElementsToReserve));
    if (!theRecordBytes.Take((size - read) * sizeof(*list.begin()))) return Fail();
    list.SetSize(size);
    for (auto *place = list.begin() + read, *end = list.end(); place != end; ++place) {
      if (!readOne(*place)) return Fail();
    }
    read = list.GetSize();
  }
  return 1;
}

inline int QvDeserialization::ReadValues(QvTArray<float>& list) {
  return ReadValues(list, [this](float& value) {
    double stored = 0.0;
    if (!get_double(&stored)) return 0;
    value = static_cast<float>(stored);
    return 1;
  });
}

inline int QvDeserialization::ReadValues(QvTArray<unsigned int>& list) {
  return ReadValues(list, [this](unsigned int& value) { return get_unsigned_integer(&value); });
}

inline int QvDeserialization::ReadValues(QvTArray<unsigned short>& list) {
  return ReadValues(list, [this](unsigned short& value) {
    unsigned int stored = 0;
    if (!get_unsigned_integer(&stored)) return 0;
    value = static_cast<unsigned short>(stored);
    return 1;
  });
}

template <class ReadOne>
int QvDeserialization::ReadTyped(unsigned int type, ReadOne readOne) {
  unsigned int found = 0;
  if (!get_unsigned_integer(&found)) return Fail();
  if (found == type ? !readOne() : !CheckSchemaForNewData(found)) return Fail();
  return 1;
}

template <class ReadOne>
int QvDeserialization::ReadTypedList(unsigned int type, ReadOne readOne) {
  return ReadList([&] { return ReadTyped(type, readOne); });
}

template <class Record>
int QvDeserialization::ReadRecords(unsigned int type, QvSArray<QvPtr<Record>>& list) {
  return ReadTypedList(type, [&] {
    const QvPtr<Record> record = new Record;
    if (!record->Deserialize2(this)) return 0;
    list.Add(record);
    return 1;
  });
}

template <class Record>
int QvDeserialization::ReadOptionalRecord(unsigned int type, QvPtr<Record>& record) {
  bool isPresent = false;
  if (!get_boolean(&isPresent)) return Fail();
  return !isPresent || ReadTyped(type, [&] {
    record = new Record;
    return record->Deserialize2(this);
  });
}
