#pragma once

#include "prc/model/QvPRCBase.h"

class QvFileStructure;

/// One section of a file structure.  Each reads itself behind its type code; the globals have a
/// file of their own.
class QvFileStructureSection
    : public QvKind<QvFileStructureSection, QvPRCBase, kTypeFileStructureSection> {
 public:
  explicit QvFileStructureSection(QvFileStructure& owner) : m_fileStructure(owner) {}

 protected:
  QvFileStructure& m_fileStructure;
};

/// The parts and the occurrences.
class QvFileStructureTree : public QvKind<QvFileStructureTree, QvFileStructureSection,
                                          kTypeFileStructureTree, kPrcFileStructureTree> {
 public:
  using QvKind::QvKind;
  int Deserialize2(QvDeserialization* reader) override;  // see QvPRCAllBase
};

/// The triangles, lines and drawings that entities of the tree name by number.
class QvFileStructureTessellation
    : public QvKind<QvFileStructureTessellation, QvFileStructureSection,
                    kTypeFileStructureTessellation, kPrcFileStructureTessellation> {
 public:
  using QvKind::QvKind;
  int Deserialize2(QvDeserialization* reader) override;  // see QvPRCAllBase
};

/// The exact bodies.
class QvFileStructureGeometry
    : public QvKind<QvFileStructureGeometry, QvFileStructureSection, kTypeFileStructureGeometry,
                    kPrcFileStructureGeometry> {
 public:
  using QvKind::QvKind;
  int Deserialize2(QvDeserialization* reader) override;  // see QvPRCAllBase
};

/// The looks of single faces of exact bodies.
class QvFileStructureExtraGeometry
    : public QvKind<QvFileStructureExtraGeometry, QvFileStructureSection,
                    kTypeFileStructureExtraGeometry, kPrcFileStructureExtraGeometry> {
 public:
  using QvKind::QvKind;
  int Deserialize2(QvDeserialization* reader) override;  // see QvPRCAllBase
};
