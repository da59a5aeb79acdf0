/*
 * When a body has faces of unknown sense, the constructor lets its shells work senses out, copies
 * them to the records and keeps the closed parts that may still be inside out. Once the triangles
 * exist, TurnOutwards compares signed volumes and turns the wrong parts in shell, records and
 * normals alike. A face's record lies at firstFace plus its place in the shell, so the records
 * must keep the order of the body's faces.
 */
#include "tessellation/brep/FaceSenses.h"

#include <algorithm>
#include <numeric>
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "brep/QvBrepData.h"
#include "tessellation/data/QvArrayOfTessData.h"
#include "tessellation/data/QvSolidFaceTessData.h"

FaceSenses::FaceSenses(QvBrepData& body, QvArrayOfTessData& records) : m_records(records) {
  QvSArray<QvPtr<QvFace>> faces;
  QvTArray<QvSense> senses;
  body.GetFaces(faces, &senses);
  // With all senses told both lists stay empty, and TurnOutwards returns at once.
  if (senses.FindElement(QvSense::kUnknown) < 0) return;

  unsigned int firstFace = 0;
  for (const QvPtr<QvConnex>& connex : body.Connexes()) {
    for (const QvPtr<QvShell>& shell : connex->Shells()) {
      const QvTArray<QvSense>& told = shell->OrientationSurfaceWithShell();
      const unsigned int count = told.GetSize();
      // Counted before the calculation, since `told` refers to the shell's senses, which that may
      // fill in.
      const bool isUntold = std::count(told.begin(), told.end(), QvSense::kUnknown) == count;
      std::vector<std::vector<unsigned int>> guessed;
      shell->CalculateFacesOrientations(*body.TopoContext(), &guessed);
      std::vector<unsigned int> all(count);
      std::iota(all.begin(), all.end(), 0);
      if (guessed.empty() && isUntold) guessed.push_back(all);
      for (const std::vector<unsigned int>& part : guessed) {
        // An open shell has no volume whose sign could decide.
        if (shell->IsClosed()) m_untold.push_back({connex, shell, firstFace, part});
      }
      m_shells.push_back({connex, shell, firstFace, all});
      firstFace += count;
    }
  }
  body.GetFaces(faces, &senses);
  for (unsigned int i = 0; i < records.GetNumberOfTessData(); ++i) {
    if (records[i]) records[i]->SetSense(senses[i] != QvSense::kOpposite);
  }
}

void FaceSenses::TurnOutwards() {
  if (m_untold.empty()) return;
  struct Outside {
    const QvShell* shell = nullptr;
    // Below any absolute volume, so that a shell which sums to 0 can still be the outside.
    double volume = -1.0;
  };
  std::unordered_map<const QvConnex*, Outside> outsides;
  for (const Part& shell : m_shells) {
    Outside& outside = outsides[shell.connex];
    // The largest shell may itself be inside out, so its sign must not count here.
    const double volume = std::fabs(VolumeOf(shell));
    if (volume > outside.volume) outside = {shell.shell, volume};
  }
  for (const Part& part : m_untold) {
    const double volume = VolumeOf(part);
    const bool isHollow = outsides[part.connex].shell != part.shell;
    // Round a hollow the material lies outside, so its sum must be negative: -0.75 for a cubic
    // hollow with sides of 0.5.
    if (isHollow ? volume > 0.0 : volume < 0.0) Turn(part);
  }
}

// Six times the volume, of the pyramids from one point of the part to all triangles.
double FaceSenses::VolumeOf(const Part& part) const {
  const QvPoolOfPoints& pool = *m_records.PoolOfPoints();
  std::optional<QvgVector3d> apex;
  double volume = 0.0;
  for (const unsigned int i : part.faces) {
    const QvPtr<QvSolidFaceTessData>& record = m_records[part.firstFace + i];
    if (!record) continue;
    for (const QvTriangle& triangle : record->SingleTriangles()) {
      QvgVector3d corners[3];
      for (int k = 0; k < 3; ++k) corners[k] = pool.Point3d(triangle.PointIndex(k));
      // For a closed part each apex gives the same sum, but a near one keeps rounding small. A
      // cube of side 1 gives 6, or -6 inside out.
      if (!apex) apex = corners[0];
      volume += (corners[0] - *apex).dot((corners[1] - *apex) * (corners[2] - *apex));
    }
  }
  return volume;
}

void FaceSenses::Turn(const Part& part) {
  auto* const pool = QvCast<QvNormalizedPoolOfPoints>(m_records.PoolOfPoints().Value());
  for (const unsigned int i : part.faces) {
    const QvSense sense = part.shell->OrientationSurfaceWithShell()[i];
    const QvPtr<QvFace> face = part.shell->Faces()[i];
    part.shell->SetFaceAt(i, face, Opposite(sense));
    const QvPtr<QvSolidFaceTessData>& record = m_records[part.firstFace + i];
    if (!record) continue;
    record->SetSense(!record->Sense());
    record->ReverseTriangles();
    // Triangles of a face may share a normal, and reversing it twice would undo the turn.
    std::unordered_set<unsigned int> turned;
    for (const QvTriangle& triangle : record->SingleTriangles()) {
      for (int k = 0; pool && k < 3; ++k) {
        const unsigned int normal = triangle.NormalIndex(k);
        if (turned.insert(normal).second) pool->ReverseNormal(normal);
      }
    }
  }
}
