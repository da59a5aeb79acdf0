/*
 * Keeps two groups of settings by value, with two flags beside them, and does no more than hand
 * them out and replace them.
 */
#pragma once

#include "markup/QvMarkupTessParam.h"
#include "tessellation/data/QvGraphicParameters.h"

/// The settings for bodies and curves together with those for markups.  Copies share the results
/// of the former (QvGraphicParameters).
class QvTessDataParam {
 public:
  // The reference leads into this object: a change through it takes effect here at once, and it
  // must not be used after the object is gone.
  QvGraphicParameters& GraphicParameters() { return m_graphicParameters; }
  const QvGraphicParameters& GraphicParameters() const { return m_graphicParameters; }
  void SetGraphicParameters(const QvGraphicParameters& settings) { m_graphicParameters = settings; }
  QvMarkupTessParam& MarkupTessParam() { return m_markupTessParam; }
  const QvMarkupTessParam& MarkupTessParam() const { return m_markupTessParam; }

  bool GetCreateOnlyTriangles() const { return m_createOnlyTriangles; }
  void SetCreateOnlyTriangles(bool value) { m_createOnlyTriangles = value; }
  bool GetSharedData() const { return m_sharedData; }
  void SetSharedData(bool value) { m_sharedData = value; }

 private:
  QvGraphicParameters m_graphicParameters;
  QvMarkupTessParam m_markupTessParam;
  bool m_createOnlyTriangles = true;
  bool m_sharedData = false;
};
