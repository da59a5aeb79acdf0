#pragma once

#include <vector>

class QvArrayOfTessData;
class QvBrepData;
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

  /// A closed shell that told nothing may be inside out: the sign of its volume decides.  The first
  /// shell of a connex is its outside, the others are hollows.
  void TurnOutwards();

 private:
  struct Shell {
    QvShell* shell;
    unsigned int firstFace;  // in the records
    bool isHollow;
  };

  double VolumeOf(const Shell& shell) const;
  void Turn(const Shell& shell);

  QvArrayOfTessData& m_records;
  std::vector<Shell> m_untold;
};
