#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"
#include "markup/QvMarkupPosition.h"
#include "prc/model/QvStep.h"

class QvLeaderSymbol;
class QvMarkupLeaderStub;
class QvMarkupLinkedItem;
class QvMarkupTessData;

/// The line that runs from a markup to what it is about.  Leaders can form a chain, from which
/// the first one hangs in its markup.
class QvMarkupLeader
    : public QvKind<QvMarkupLeader, QvStep, kTypeMarkupLeader, kPrcMarkupLeader> {
 public:
  QvMarkupLeader();
  explicit QvMarkupLeader(QvMarkupLinkedItem* item);
  /// Copies the whole chain.  The copies name the same linked items, and share the drawings.
  QvMarkupLeader(const QvMarkupLeader& other);
  QvMarkupLeader* Clone() const { return new QvMarkupLeader(*this); }
  QvMarkupLeader& operator=(const QvMarkupLeader&) = delete;
  ~QvMarkupLeader() override;

  /// What the leader points at: a link of its markup, or null.  The leader does not keep it alive,
  /// and has none once it is gone: markups are linked to leaders as well.
  QvMarkupLinkedItem* LinkedItem() const { return m_linkedItem; }
  void SetLinkedItem(QvMarkupLinkedItem* item);

  const QvPtr<QvMarkupLeader>& Next() const { return m_next; }
  /// -1, and no change, when the chain would lead back to this leader.
  enum_QvStatus SetNext(const QvPtr<QvMarkupLeader>& next);

  // How the line was made.  The drawing has it all, and files don't tell it.

  /// What the line ends in.
  unsigned int SymbolTail() const { return m_line.tailSymbol; }
  void SetTailSymbol(unsigned int symbol) { m_line.tailSymbol = symbol; }
  bool AllRound() const { return m_line.tailSymbol == 18; }  // a weld that runs all round
  /// Where the line is interrupted: start and end of each gap.
  const QvTArray<double>& GapList() const { return m_line.gaps; }
  void AddInterruption(double start, double end);  // unless they are equal
  /// At which of the markup's frames the line begins, and at which point of it.
  void SetAnchorPoint(EAnchorPointType pointType, int frame);
  EAnchorPointType AnchorPointType() const { return m_line.anchorPoint; }
  int AnchorFrame() const { return m_line.anchorFrame; }

  /// The points through which the line runs.
  const QvSArray<QvPtr<QvMarkupPosition>>& PathLeaderPositions() const { return m_path; }
  /// Adds a point, once.  With a reference to another markup the leader points at that one from now
  /// on.  -1 for null.
  enum_QvStatus AddPathLeaderPosition(const QvPtr<QvMarkupPosition>& position);
  /// A leader that carries this record (QvgAdditionalData) begins with a stub: the stretch between
  /// the first two points of its path.
  static constexpr unsigned int kStubIdentifier = 10202;
  /// Moves the stub, if there is one.  Points that refer to other markups stay.
  void ApplyMoveToStubPoints(const QvgVector3d& move);

  QvPtr<QvMarkupTessData>& Tessellation() { return m_tessellation; }
  const QvPtr<QvMarkupTessData>& Tessellation() const { return m_tessellation; }

  // See QvPRCAllBase.
  int Deserialize2(QvDeserialization* reader) override;

  // ---- For callers; no import needs it ----------------------------------------------------------

  // Shared with the copies; null for none.
  QvPtr<QvLeaderSymbol>& Symbol() { return m_line.symbol; }
  const QvPtr<QvLeaderSymbol>& Symbol() const { return m_line.symbol; }
  const QvPtr<QvMarkupLeaderStub>& Stub() const { return m_line.stub; }
  void SetStub(const QvPtr<QvMarkupLeaderStub>& stub) { m_line.stub = stub; }

 protected:
  void ForgetSon(const QvPRCAllBase* son) override;

 private:
  struct Line {
    unsigned int tailSymbol = 0;
    QvTArray<double> gaps;
    EAnchorPointType anchorPoint = kAnchorCenter;
    int anchorFrame = 0;
    QvPtr<QvLeaderSymbol> symbol;
    QvPtr<QvMarkupLeaderStub> stub;
  };

  QvMarkupLinkedItem* m_linkedItem = nullptr;
  QvPtr<QvMarkupLeader> m_next;
  bool m_isNext = false;  // another leader may lead here
  Line m_line;
  QvSArray<QvPtr<QvMarkupPosition>> m_path;
  QvPtr<QvMarkupTessData> m_tessellation;
};
