#pragma once

#include <cstring>
#include <optional>
#include <string>

#include "foundation/QvArrays.h"
#include "foundation/QvMapPtrToPtr.h"
#include "foundation/QvPtr.h"
#include "foundation/QvScopedValue.h"
#include "foundation/QvStatus.h"
#include "foundation/QvString.h"

class QvgCurve;
class QvgSurface;

/// The text of a law, with the curves and surfaces that it names by number, from 1:
///
///     QvgLawStringHelper text;
///     QV_RETURN_IF_FAILED(law->CreateString(text));   // "(SIN(X)*2)" is in text.String()
class QvgLawStringHelper : public QvgCountedObject {
 public:
  QvString& String();
  QvSArray<QvCstPtr<QvgCurve>>& GetCurves() { return m_curves.list; }
  QvSArray<QvCstPtr<QvgSurface>>& GetSurfaces() { return m_surfaces.list; }
  void Reset();

  /// The number of a curve, which it gets when it is first met.
  unsigned int AddCurve(const QvCstPtr<QvgCurve>& curve);
  unsigned int AddSurface(const QvCstPtr<QvgSurface>& surface);
  /// Null for a number that names none.
  const QvgCurve* GetCurve(unsigned int number) const;
  const QvgSurface* GetSurface(unsigned int number) const;

  void AddOpen() { AddText("("); }
  void AddClose() { AddText(")"); }
  void AddSeparator() { AddText(","); }
  /// The keyword of a law's type code; some have a second one.  -1 for a code without any.
  enum_QvStatus AddSymbol(unsigned int type, unsigned int second);
  static const char* GetSymbol(unsigned int type, unsigned int second = 0);  // null for those
  /// With up to 15 digits and a point, whatever the locale.  -1 for what is no finite number.
  enum_QvStatus AddNumber(double value);
  void AddText(const char* text) { m_added.append(text, text + std::strlen(text)); }

 private:
  template <class T>
  struct Numbered {
    unsigned int Add(const QvCstPtr<T>& object);
    const T* Get(unsigned int number) const;
    QvSArray<QvCstPtr<T>> list;
    QvMapPtrToPtr numbers;
  };

  QvString m_text;
  std::wstring m_added;  // not in m_text yet, which is slow to grow
  Numbered<QvgCurve> m_curves;
  Numbered<QvgSurface> m_surfaces;
};

/// Lets laws that are made from a text find the curves that it names: those of the helper, until
/// the end of the scope.  One text is read at a time.
class QvgLawStringHelperStatic {
 public:
  /// -1 while another helper is set.
  enum_QvStatus SetHelper(const QvgLawStringHelper& helper);
  /// Null when none is set.
  static const QvgLawStringHelper* GetHelper();

 private:
  std::optional<QvScopedValue<const QvgLawStringHelper*>> m_set;
};
