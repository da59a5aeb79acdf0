#pragma once

#include <unordered_map>
#include <utility>
#include <vector>

#include "foundation/QvPtr.h"
#include "prc/graphics/QvGraphics.h"

class QvBody;
class QvDeserialization;
class QvPRCAllBase;
class QvTopoContext;
class QvTopoItem;
class QvgCurve;
class QvgGeometry;
class QvgSurface;

/// One context of exact bodies while its file structure is read.  Its bodies have numbers from 1
/// on, by which the items of the product tree ask for them.
///
/// While the bodies are read, everything in them is numbered too: topological items, surfaces and
/// curves, each sort for itself, in the order in which their records begin.  Later records name
/// them by these numbers, and so share them.
class QvContextSerialData {
 public:
  QvContextSerialData();
  ~QvContextSerialData();
  QvContextSerialData(const QvContextSerialData&) = delete;
  QvContextSerialData& operator=(const QvContextSerialData&) = delete;

  /// Reads the context and all its bodies.  1, or 0 with no body kept.
  int Deserialize2(QvDeserialization* reader);

  /// Reads the graphics of the faces.  They wait here for TreatGraphics.  1, or 0 on failure.
  int DeserializeGraphics(QvDeserialization* reader);
  /// Gives the faces their graphics, once both have been read.  Graphics that are not as many as
  /// the faces belong to none.
  void TreatGraphics();
  bool HasGraphics() const { return !m_faceGraphics.empty(); }

  /// Null before the context was read.
  QvTopoContext* TopoContext() const;
  /// Null for a number without a body.
  QvBody* GetBodyPtr(unsigned int number) const;
  /// The same, or a new body without geometry, of the kind that the item shows.  Null for items that
  /// show none.
  QvBody* CreateBodyPtrFromStep(const QvPRCAllBase* item, unsigned int number);
  /// The number of that body, or 0.
  unsigned int GetBodyId(const QvBody* body) const;

  // What has been read by number.  Each Add takes the next number and answers it, when `number` is
  // 0; otherwise it replaces what that number names.  A record takes its number when it begins, and
  // is entered when it was read whole: so nothing can become a part of itself.
  unsigned int AddPtrToIdReferenceTopology(QvTopoItem* item, unsigned int number);
  unsigned int AddPtrToIdReferenceSurface(QvgSurface* surface, unsigned int number);
  unsigned int AddPtrToIdReferenceCurve(QvgCurve* curve, unsigned int number);
  /// Null for a number that nothing has.
  QvTopoItem* GetPtrFromIdReferenceTopology(unsigned int number) const;
  QvgSurface* GetPtrFromIdReferenceSurface(unsigned int number) const;
  QvgCurve* GetPtrFromIdReferenceCurve(unsigned int number) const;

  /// What the record of a topological item took of theRecordBytes, with all that stands in it: who
  /// names it by its number pays that again.  0 for one that costs nothing more.
  unsigned long long BytesOfTopology(unsigned int number) const;
  void SetBytesOfTopology(unsigned int number, unsigned long long bytes);

  /// What a curve or surface costs whoever uses it.  Shapes may be made of shapes, and name them by
  /// number as often as they like: forty records can make 10^12 pieces.
  struct ShapeSize {
    unsigned long long pieces = 1;     // that it consists of, each as often as it is used
    unsigned long long evaluated = 1;  // shapes that are evaluated for one point of it
  };
  ShapeSize SizeOf(const QvgGeometry* shape) const;
  void SetSizeOf(const QvgGeometry* shape, const ShapeSize& size);

 private:
  int ReadBodies(QvDeserialization* reader);
  void ForgetNumbers();

  QvPtr<QvTopoContext> m_context;
  std::vector<QvPtr<QvBody>> m_bodies;
  std::vector<QvPtr<QvTopoItem>> m_items;
  std::vector<unsigned long long> m_bytesOfItems;  // up to the last one that costs something
  std::vector<QvPtr<QvgSurface>> m_surfaces;
  std::vector<QvPtr<QvgCurve>> m_curves;
  std::unordered_map<const QvgGeometry*, ShapeSize> m_sizes;  // of those that are made of others

  // Only faces that have graphics are kept, by their number from 0 on.
  unsigned int m_faceCount = 0;
  std::vector<std::pair<unsigned int, QvGraphics>> m_faceGraphics;
};
