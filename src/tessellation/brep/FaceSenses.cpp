#include "tessellation/brep/FaceSenses.h"

#include <algorithm>
#include <optional>
#include <unordered_set>

#include "brep/QvBrepData.h"
#include "tessellation/data/QvArrayOfTessData.h"
#include "tessellation/data/QvSolidFaceTessData.h"

FaceSenses::FaceSenses(QvBrepData& body, QvArrayOfTessData& records) : m_records(records) {
  bool isAllKnown = true;
  unsigned int firstFace = 0;
  for (const QvPtr<QvConnex>& connex : body.Connexes()) {
    for (const QvPtr<QvShell>& shell : connex->Shells()) {
      const QvTArray<QvSense>& senses = shell->OrientationSurfaceWithShell();
      const unsigned int unknown = std::count(senses.begin(), senses.end(), QvSense::kUnknown);
      isAllKnown = isAllKnown && unknown == 0;
      if (unknown == senses.GetSize() && shell->IsClosed()) {
        m_untold.push_back({shell, firstFace, shell != connex->Shells()[0]});
      }
      firstFace += senses.GetSize();
    }
  }
  if (isAllKnown) return;

  body.CalculateFacesOrientations();
  QvSArray<QvPtr<QvFace>> faces;
  QvTArray<QvSense> senses;
  body.GetFaces(faces, &senses);
  for (unsigned int i = 0; i < records.GetNumberOfTessData(); ++i) {
    if (records[i]) records[i]->SetSense(senses[i] != QvSense::kOpposite);
  }
}

void FaceSenses::TurnOutwards() {
  for (const Shell& shell : m_untold) {
    const double volume = VolumeOf(shell);
    if (shell.isHollow ? volume > 0.0 : volume < 0.0) Turn(shell);
  }
}

// Six times the volume, of the pyramids from one point of the shell to all triangles.
double FaceSenses::VolumeOf(const Shell& shell) const {
  const QvPoolOfPoints& pool = *m_records.PoolOfPoints();
  std::optional<QvgVector3d> apex;
  double volume = 0.0;
  for (unsigned int i = 0; i < shell.shell->Faces().GetSize(); ++i) {
    const QvPtr<QvSolidFaceTessData>& record = m_records[shell.firstFace + i];
    if (!record) continue;
    for (const QvTriangle& triangle : record->SingleTriangles()) {
      QvgVector3d corners[3];
      for (int k = 0; k < 3; ++k) corners[k] = pool.Point3d(triangle.PointIndex(k));
      if (!apex) apex = corners[0];
      volume += (corners[0] - *apex).dot((corners[1] - *apex) * (corners[2] - *apex));
    }
  }
  return volume;
}

void FaceSenses::Turn(const Shell& shell) {
  auto* const pool = QvCast<QvNormalizedPoolOfPoints>(m_records.PoolOfPoints().Value());
  for (unsigned int i = 0; i < shell.shell->Faces().GetSize(); ++i) {
    const QvSense sense = shell.shell->OrientationSurfaceWithShell()[i];
    const QvPtr<QvFace> face = shell.shell->Faces()[i];
    shell.shell->SetFaceAt(i, face, Opposite(sense));
    const QvPtr<QvSolidFaceTessData>& record = m_records[shell.firstFace + i];
    if (!record) continue;
    record->SetSense(!record->Sense());
    record->ReverseTriangles();
    std::unordered_set<unsigned int> turned;
    for (const QvTriangle& triangle : record->SingleTriangles()) {
      for (int k = 0; pool && k < 3; ++k) {
        const unsigned int normal = triangle.NormalIndex(k);
        if (turned.insert(normal).second) pool->ReverseNormal(normal);
      }
    }
  }
}
