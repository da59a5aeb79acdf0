#pragma once

#include <memory>
#include <vector>

#include "foundation/QvPtr.h"

class QvBody;
class QvContextSerialData;
class QvDeserialization;
class QvPRCAllBase;

/// The exact geometry of a file structure lies in contexts, each with a numbered list of bodies,
/// behind the items that own these bodies.  Items ask here for their body when they are read, and
/// get it when the contexts were read.
class QvContextSerializationHelper {
 public:
  /// The identifier of the additional data by which an item tells that the file has exact geometry
  /// for it.  Its double is the tolerance of geometry in a compressed form.
  static constexpr unsigned int kGeometrySummary = 110;

  QvContextSerializationHelper();
  ~QvContextSerializationHelper();

  /// `entity` has a body in the exact geometry.  Both numbers count from 1.
  void AddNeedBodyPtr(unsigned int context, unsigned int body, QvPRCAllBase* entity);
  /// Lets `replacement` have the body for which `old` asked last.  0, with nothing changed, when
  /// the last one to ask was another.
  int ReplaceLastNeedBodyPtr(const QvPRCAllBase* old, QvPRCAllBase* replacement);

  /// Whether everything that asks for a body can be shown without it: such a file structure needs
  /// no exact geometry.
  bool HaveAllTessellation() const;

  /// Reads the contexts with all their bodies, and gives the items theirs.  1, or 0 when the data
  /// is damaged or an entity asks for a context beyond them; contexts before the damage keep their
  /// bodies.
  int Deserialize2(QvDeserialization* reader);
  /// The same for data that consists of a single context: a number that nothing needs stands where
  /// there would be their count.  0 when there are contexts already.
  int DeserializeUniqueSerialData(QvDeserialization* reader);
  /// The context that is being read, or null.
  QvContextSerialData* CurData() const { return m_current; }
  /// The context, if there is exactly one.
  QvContextSerialData* UniqueSerialData() const;
  /// Null for numbers without a body.
  QvBody* GetBodyPtr(unsigned int context, unsigned int body) const;
  /// The reverse.  -1, with both numbers 0, for a body of none of the contexts.
  int GetBodyId(const QvBody* body, unsigned int& context, unsigned int& number) const;
  /// How many faces all bodies have.
  unsigned int EstimateNumberOfFaces() const;

  /// Reads what files tell about the bodies apart from their geometry: kinds, tolerances, and the
  /// graphics of faces.  Items whose bodies were not read learn about them.  Where the geometry was
  /// left out, they get bodies without any.  1, or 0 with the reader's error set.
  int DeserializeExtraGeometry(QvDeserialization* reader);

  /// Gives references to a face, or to another piece of a body, that body and the tessellation that
  /// shows it.  For the end of the file: a file structure may name bodies of others.
  void ResolveReferencesToBodies();

 private:
  struct NeedBodyMapIndex {
    unsigned int context = 0;
    unsigned int body = 0;
    QvPtr<QvPRCAllBase> entity;
  };

  int ReadContexts(QvDeserialization* reader, unsigned int count);
  int ReadGraphics(QvDeserialization* reader, std::size_t context);
  void TreatNeedBody();

  bool m_wasGeometryRead = false;
  std::vector<NeedBodyMapIndex> m_requests;
  std::vector<std::unique_ptr<QvContextSerialData>> m_contexts;
  QvContextSerialData* m_current = nullptr;
};
