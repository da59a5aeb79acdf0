#include "tessellation/data/QvTessDataIteratorTriangleNormal.h"

QvTessDataIteratorTriangleNormal::QvTessDataIteratorTriangleNormal(
    const QvFaceTessData& face, const Qv3DTessData& tessellation)
    : QvTessDataIterator(face, tessellation),
      m_colors(face.HasPointsColors() ? face.ArrayPointsColor().begin() + 1 : nullptr),
      m_colorStride(face.ColorStride()) {}
