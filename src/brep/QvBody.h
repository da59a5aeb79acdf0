#pragma once

#include "brep/QvTopoContext.h"
#include "brep/QvTopoItem.h"

class QvRepresentationItem;

/// What an item of the product tree shows: a solid or a sheet (QvBrepData), or curves
/// (QvSingleWireBody, QvWireBody).  Its context has its tolerance and its scale.
class QvBody : public QvKind<QvBody, QvTopoItem, kTypeBody, kPrcTopologyFamily> {
 public:
  QvBody() = default;
  ~QvBody() override;  // leaves the context

  const QvPtr<QvTopoContext>& TopoContext() const { return m_context; }
  /// Joins a context and leaves the old one.  With null it only leaves.
  void SetTopoContext(const QvPtr<QvTopoContext>& context);
  /// The same for a context that must have the given behaviour, else -1 and nothing changes.
  /// Without a context the body gets a new one with it.
  enum_QvStatus InitialiseTopoContext(QvTopoContext* context, unsigned char behaviour);

  /// Those of the context; 1 and 0 without one.
  double GetCurrentScale() const { return m_context ? m_context->GetCurrentScale() : 1.0; }
  double GetTolerance() const { return m_context ? m_context->GetTolerance() : 0.0; }
  /// -1, with nothing changed, when other bodies share the context and it has another value.
  /// Without a context nothing happens.
  enum_QvStatus SetCurrentScale(double scale);
  enum_QvStatus SetTolerance(double tolerance);

  // See QvTopoContext.  A strong assertion without one.
  unsigned char Behaviour() const { return m_context->Behaviour(); }
  bool FromPrc() const { return m_context->FromPrc(); }
  bool CanHaveAnalyticElement() const { return m_context->CanHaveAnalyticElement(); }
  bool IsNotSplit() const { return m_context->IsNotSplit(); }
  bool IsUVNotClamped() const { return m_context->IsUVNotClamped(); }
  bool IsOuterLoopFirstLoop() const { return m_context->IsOuterLoopFirstLoop(); }

  /// Whether the body itself came through the compact encoding: FromPrc also tells so of its
  /// neighbours in the context.
  bool IsCompact() const { return m_isCompact; }
  /// Tells the context, too, which the body must have.
  void SetCompact(bool isCompact) {
    m_isCompact = isCompact;
    m_context->SetFromPrc(isCompact);
  }

  /// The item that shows the body, if it has told so.  It owns the body, not the other way round.
  QvRepresentationItem* GetOwningRepItem() { return m_owningItem; }
  const QvRepresentationItem* GetOwningRepItem() const { return m_owningItem; }
  void SetOwningRepItem(QvRepresentationItem* item) { m_owningItem = item; }

  /// Where the stored box comes from, if there is one.  Only QvBrepData keeps the box itself.
  enum BoxKind : unsigned char {
    kNoBox = 0,
    kCalculatedBox = 0x10,  // from the geometry
    kGivenBox = 0x20,       // from outside
    kFileBox = 0x30,
  };
  BoxKind BoundingBoxKind() const { return m_boxKind; }
  bool HaveABoundingBox() const { return m_boxKind != kNoBox; }
  /// The body is no longer marked as unchanged, either.
  void DeleteBox() {
    m_boxKind = kNoBox;
    m_isUnchanged = false;
  }

  /// For callers: a mark that the body is still as it was read.  Nothing sets it by itself.
  bool Unchanged() const { return m_isUnchanged; }
  void SetUnchanged(bool isUnchanged) { m_isUnchanged = isUnchanged; }

  /// The code under which files store the body in the compact encoding.
  virtual unsigned int GetSerializationCompressType2() const { return kPrcTopologyFamily; }

 protected:
  // What each kind of body has as Create.
  template <class Body>
  static enum_QvStatus CreateIn(QvTopoContext* context, unsigned char behaviour, Body*& out) {
    out = nullptr;
    QvPtr<Body> body = new Body;
    QV_RETURN_IF_FAILED(body->InitialiseTopoContext(context, behaviour));
    out = body.Release();
    return kStatusOk;
  }

  BoxKind m_boxKind = kNoBox;
  bool m_isUnchanged = false;
  bool m_isCompact = false;

 private:
  friend class QvTopoContext;
  bool IsAloneInContext() const;

  QvRepresentationItem* m_owningItem = nullptr;
  QvPtr<QvTopoContext> m_context;
  unsigned int m_placeInContext = 0;
};
