/*
 * Loads one run of like entities at a time and works out the layout of their indexes once, so that
 * NextEntity() only has to add.
 */
#include "tessellation/data/QvTessDataIterator.h"

#include "tessellation/data/Qv3DTessData.h"

QvTessDataIterator::QvTessDataIterator(const QvFaceTessData& face,
                                       const Qv3DTessData& tessellation)
    : m_run(face), m_next(tessellation.TriangleIndices().begin() + face.StartTriangles()) {}

bool QvTessDataIterator::NextRun() {
  while (m_run.Next()) {
    if (m_run.vertices < 3) {
      m_entity += m_run.entities;
      continue;
    }
    m_left = m_run.entities;
    if (m_left == 0) continue;
    const unsigned int entityNormals = m_run.oneNormal ? 1 : 0;
    // One normal and no textures give stride 1 and offset 1, so a triangle takes 4 indexes.
    // Normals per vertex and one texture give 3, 2 and 9.
    m_stride = 1 - entityNormals + m_run.uvCoordinates + 1;
    m_pointOffset = entityNormals + m_stride - 1;
    m_length = entityNormals + std::size_t{m_run.vertices} * m_stride;
    return true;
  }
  return false;
}
