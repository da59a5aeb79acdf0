#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvString.h"
#include "geometry/core/QvMemoryManageableObject.h"

class QvDeserialization;

/// A modelling system, by its number: files have more than are named here.
enum EModellerType : int { kModellerNone = 0, kModellerPrc = 24 };

/// The modelling systems that a model went through.
class QvModellerInformation : public QvMemoryManageableObject {
 public:
  QvModellerInformation() = default;
  QvModellerInformation(EModellerType type, const wchar_t* comments) : m_comments(comments) {
    AddModellerSourceType(type);
  }

  /// The main one, which is the first.
  EModellerType ModellerSourceType() const {
    return m_types.GetSize() > 0 ? m_types[0] : kModellerNone;
  }
  const QvTArray<EModellerType>& ModellerSourceTypes() const { return m_types; }
  void AddModellerSourceType(EModellerType type) {  // once, and never "none"
    if (type != kModellerNone) m_types.AddUnique(type);
  }

  const QvString& Comments() const { return m_comments; }
  void SetComments(const wchar_t* comments) { m_comments = comments; }

  /// Reads the record of older files, whatever it says.  1, or 0 with the reader's error set.
  int Deserialize(QvDeserialization* reader);

 private:
  QvTArray<EModellerType> m_types;
  QvString m_comments = L"";
};
