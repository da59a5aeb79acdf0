#pragma once

#include "foundation/QvMatrix.h"
#include "geometry/core/QvMemoryManageableObject.h"

/// Where a drawn item stands, and whether it shows.
class QvKGi : public QvMemoryManageableObject {
 public:
  const QvMatrix& Matrix() const { return m_matrix; }
  void SetMatrix(const QvMatrix& matrix) { m_matrix = matrix; }

  bool IsMoved() const { return m_isMoved; }
  void SetMoved(bool value) { m_isMoved = value; }
  /// A deleted item isn't, whatever was set.
  bool IsVisible() const { return m_isVisible && !m_isDeleted; }
  void SetVisible(bool value) { m_isVisible = value; }
  bool IsDeleted() const { return m_isDeleted; }
  void SetDeleted(bool value) { m_isDeleted = value; }

 private:
  QvMatrix m_matrix;
  bool m_isMoved = false;
  bool m_isVisible = true;
  bool m_isDeleted = false;
};
