#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvString.h"
#include "tessellation/data/QvBaseTessData.h"

/// The drawing of a markup, as a list of code words that say what to draw.  Each entry is a word
/// with its kind, the number of coordinates that it takes, and further words; the coordinates
/// follow one another in Coords().
class QvMarkupTessData
    : public QvKind<QvMarkupTessData, QvBaseTessData, kTypeMarkupTessData, kPrcTessMarkup> {
 public:
  QvTArray<unsigned int>& SizeWire() { return m_codes; }
  const QvTArray<unsigned int>& SizeWire() const { return m_codes; }
  QvSArray<QvString>& Texts() { return m_texts; }
  const QvSArray<QvString>& Texts() const { return m_texts; }
  const QvString& Label() const { return m_label; }
  void SetLabel(const QvString& label) { m_label = label; }
  unsigned char Behaviour() const { return m_behaviour; }

  // See QvBaseTessData.  The drawing's styles, colours, fonts and patterns, which the file numbers
  // by itself, become those of the session.
  int Deserialize2(QvDeserialization* reader) override;

 private:
  int ReadCodes(QvDeserialization* reader);
  void SetBlockLengths();

  QvTArray<unsigned int> m_codes;
  QvSArray<QvString> m_texts;
  QvString m_label;
  unsigned char m_behaviour = 0;
};
