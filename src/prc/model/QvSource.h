#pragma once

#include "prc/graphics/QvGraphics.h"
#include "prc/model/QvModellerData.h"
#include "prc/model/QvPRCBaseName.h"

class QvDeserialization;
class QvPRCBase;

/// What an entity of the product tree is called and how it looks: its name, its graphics and its
/// identifiers.  The graphics answer for themselves: source.Graphics().Show().
class QvSource {
 public:
  QvSource() = default;
  QvSource(unsigned int nonPersistentId, const QvString& name, unsigned short layer,
           unsigned short lineAttribute);
  explicit QvSource(const QvPRCBase& entity);  // its name and identifiers

  const wchar_t* NameVal() const { return m_name.NameVal(); }
  void SetName(const QvString& name) { m_name.SetName(name); }
  void SetNameVal(const wchar_t* name) { m_name.SetNameVal(name); }

  QvGraphics& Graphics() { return m_graphics; }
  const QvGraphics& Graphics() const { return m_graphics; }

  QvModellerData& ModellerData() { return m_modellerData; }
  const QvModellerData& ModellerData() const { return m_modellerData; }

  /// Reads a name alone.  1, or 0 on failure.
  int DeserializeConstant2(QvDeserialization* reader);

  bool operator==(const QvSource& other) const;
  bool operator!=(const QvSource& other) const { return !(*this == other); }

  // ---- For callers; no import needs it ----------------------------------------------------------

  /// Reads a whole record of the older form.  1, or 0 on failure, perhaps with some fields read.
  int Deserialize(QvDeserialization* reader);

 private:
  QvGraphics m_graphics;
  QvPRCBaseName m_name;
  QvModellerData m_modellerData;
};
