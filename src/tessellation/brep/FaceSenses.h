#pragma once

#include <vector>

class QvArrayOfTessData;
class QvBrepData;
class QvConnex;
class QvShell;

/// Finds out on which side of their surfaces the faces of a body are seen, where its file does not
/// tell.
///
///     FaceSenses senses(body, records);  // of faces that are cut: now all loops know how they run
///     // ... mesh each record
///     senses.TurnOutwards();
class FaceSenses {
 public:
  /// Faces fit their neighbours, and those whose senses the file tells.
  FaceSenses(QvBrepData& body, QvArrayOfTessData& records);

  /// A closed shell that told nothing may be inside out, and so may a part of it that only touches
  /// the rest along edges: the sign of its volume decides.  The largest shell of a connex is its
  /// outside, the others are hollows.
  void TurnOutwards();

 private:
  struct Part {
    const QvConnex* connex;
    QvShell* shell;
    unsigned int firstFace;           // of the shell, in the records
    std::vector<unsigned int> faces;  // in the shell
  };

  double VolumeOf(const Part& part) const;
  void Turn(const Part& part);

  QvArrayOfTessData& m_records;
  std::vector<Part> m_shells;  // as a whole
  std::vector<Part> m_untold;
};
