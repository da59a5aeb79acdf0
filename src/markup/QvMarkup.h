#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"
#include "markup/QvMarkupPosition.h"
#include "prc/model/QvStep.h"

class QvMarkupLeader;
class QvMarkupLinkedItem;
class QvMarkupTessData;
class QvView;

/// A note, a dimension, a tolerance, a datum or another remark on the model: its drawing, the
/// leaders that run from it, and the links to what it is about.
///
/// The markup is a father of what its links name (QvPRCAllBase).
class QvMarkup : public QvKind<QvMarkup, QvStep, kTypeMarkup, kPrcMarkup> {
 public:
  QvMarkup();
  /// `attach` as in SetAttach, but without its link.
  QvMarkup(unsigned int owningScheme, QvMarkupPosition* attach);
  /// The copy has its own links and leaders, which name each other; its drawing and the entities
  /// that it is about are shared.  It belongs to no view.
  QvMarkup(const QvMarkup& other);
  QvMarkup* Clone() const { return new QvMarkup(*this); }
  QvMarkup& operator=(const QvMarkup&) = delete;
  ~QvMarkup() override;

  /// The kind of markup, and what is special about it: codes of the file format.
  void GetSerialMarkupType(unsigned int& type, unsigned int& subType) const {
    type = m_serialType;
    subType = m_serialSubType;
  }
  /// A code that nothing here interprets.
  unsigned int OwningScheme() const { return m_owningScheme; }

  const QvSArray<QvPtr<QvMarkupLinkedItem>>& LinkedItems() const { return m_linkedItems; }
  /// Adds a link, once, and makes the markup known to its targets.  -1 for null.
  enum_QvStatus AddLinkedItem(const QvPtr<QvMarkupLinkedItem>& item);
  /// -1 when the markup has no such link.
  enum_QvStatus RemoveLinkedItem(const QvPtr<QvMarkupLinkedItem>& item);
  /// Whether a link was ever added whose target is no markup.
  bool IsLinkToGeom() const { return m_isLinkToGeom; }
  bool IsLinkToMarkup() const;

  const QvSArray<QvPtr<QvMarkupLeader>>& Leaders() const { return m_leaders; }
  /// -1 for null, and for a leader that the markup has already.  When the leader's path is a single
  /// reference to another markup, the link to that one is added too.
  enum_QvStatus AddLeader(const QvPtr<QvMarkupLeader>& leader);

  /// Moves the stubs of all leaders (QvMarkupLeader), and answers how many leaders there are.
  int ApplyMoveToStubPoints(const QvgVector3d& move);

  /// Where the markup is attached; null for a markup from a file.
  QvMarkupPosition* Attach() { return m_attach; }
  const QvMarkupPosition* Attach() const { return m_attach; }
  /// Takes the position over, or a copy when somebody else holds it; null for none.  A reference to
  /// another markup adds its link, and the answer is that of AddLinkedItem.
  enum_QvStatus SetAttach(QvMarkupPosition* position);
  /// The point of the text's box that is attached there.
  EAnchorPointType AttachType() const { return m_attachType; }

  /// The view to whose annotations the markup belongs; null when there is none, or no longer.
  QvView* OwnerView() const { return m_ownerView; }
  void SetOwnerView(QvView* view);

  /// The size of the markup's text; 0 from a file, where the drawing has it.
  double Height() const { return m_height; }
  void SetHeight(double height) { m_height = height; }
  double Length() const { return m_length; }
  void SetLength(double length) { m_length = length; }

  QvPtr<QvMarkupTessData>& Tessellation() { return m_tessellation; }
  const QvPtr<QvMarkupTessData>& Tessellation() const { return m_tessellation; }

  // The signs of tolerances, welds and the like, by number: characters of the symbol font, if that
  // is what symbols are written in, or else of Unicode.
  static void stSetSymbolFontName(const QvString& name);  // null for none
  /// The symbol font itself when there was none; `isSymbolFont`, if given, learns whether it is.
  static const QvString& stGetSymbolFontName(bool* isSymbolFont = nullptr);
  static wchar_t stGetSymbolChar(unsigned int symbol);
  static QvString stGetSymbolCharAsRTF(unsigned int symbol);
  /// From the symbol font to Unicode; '?' for what is no symbol.
  static wchar_t stConvertLUMEXSymbolsToIso(wchar_t character);

  // See QvPRCAllBase.
  const QvPtr<QvMarkupLinkedItem>* MarkupLinkedItems(unsigned int& count) const override;
  /// Reads the links as they stand: the targets don't learn of the markup.
  int Deserialize2(QvDeserialization* reader) override;

 protected:
  void ForgetSon(const QvPRCAllBase* son) override;

 private:
  unsigned int m_owningScheme = 0;
  QvPtrHas<QvMarkupPosition> m_attach;
  EAnchorPointType m_attachType = kAnchorNone;
  QvSArray<QvPtr<QvMarkupLinkedItem>> m_linkedItems;
  QvSArray<QvPtr<QvMarkupLeader>> m_leaders;
  bool m_isLinkToGeom = false;
  QvView* m_ownerView = nullptr;
  double m_height = 0.0;
  double m_length = 0.0;
  QvPtr<QvMarkupTessData> m_tessellation;
  unsigned int m_serialType = 0;
  unsigned int m_serialSubType = 0;
};

/// Whether the file format knows this kind of markup.  With `correct` an unknown type becomes 0,
/// an unknown subtype too, and the answer is true.
bool CheckAndCorrectMarkupSerialType(unsigned int& type, unsigned int& subType, bool correct);
