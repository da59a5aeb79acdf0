#pragma once

#include <string>
#include <variant>
#include <vector>

#include "foundation/QvPtr.h"
#include "geometry/core/QvgBoundingBox.h"
#include "geometry/core/QvgDomain.h"

class QvgCurve;
class QvgSurface;

constexpr unsigned int kTypeDebug = 12201;

/// One thing that a QvgDebug has recorded, or a mark that says what the next ones belong to.
struct QvgDebugContainer {
  enum Kind {
    kNothing,
    kPoint2d,
    kPoint3d,
    kExtent2d,
    kExtent3d,
    kObject,  // a curve or surface
    kBranchStart,
    kBranchEnd,
    kTransfoStart,  // moves what follows as the object says
    kTransfoEnd,
    kScaleStart,  // by the vector's coordinates
    kScaleEnd,
  };

  Kind kind = kNothing;
  std::variant<std::monostate, QvgVector2d, QvgVector3d, QvgDomain, QvgBoundingBox,
               QvCstPtr<QvgCountedObjectWithType>>
      content;
  std::string name;
  QvgVector3d color{1, 1, 1};  // red, green and blue
};

/// A developer's aid: algorithms drop the shapes that they work on into it, for a viewer to show.
/// They record only while one is installed, and an import never installs one:
///
///     if (QvgDebug* debug = CurrentQvgDebug(kSolvers)) debug->AddPoint3d(foot, "foot");
///
/// Names become "Debug 3 - foot", with the recorder's count.  A colour below 0 means none.
class QvgDebug : public QvKindRoot<QvgDebug, QvgCountedObjectWithType, kTypeDebug> {
 public:
  ~QvgDebug() override;

  /// Which kinds of recording are wanted, as bits; none at first.
  unsigned int GetCurrentDumpMode() const { return m_mode; }
  void SetCurrentDumpMode(unsigned int mode) { m_mode = mode; }
  void IncCount() { ++m_count; }
  const std::vector<QvgDebugContainer>& Containers() const { return m_containers; }
  void CleanAll() { m_containers.clear(); }

  static QvgVector3d NoColor() { return {-1, -1, -1}; }

  /// Shares the object.
  void AddRootObject(const QvgCountedObjectWithType* object, const char* name,
                     const QvgVector3d& color = NoColor());
  /// Each records a copy, since algorithms go on changing theirs.
  enum_QvStatus AddCurve(const QvgCurve& curve, const char* name,
                         const QvgVector3d& color = NoColor());
  enum_QvStatus AddSurface(const QvgSurface& surface, const char* name,
                           const QvgVector3d& color = NoColor());
  void AddPoint2d(const QvgVector2d& point, const char* name, const QvgVector3d& color = NoColor());
  void AddPoint3d(const QvgVector3d& point, const char* name, const QvgVector3d& color = NoColor());
  void AddDomain(const QvgDomain& domain, const char* name, const QvgVector3d& color = NoColor());
  void AddBoundingBox(const QvgBoundingBox& box, const char* name,
                      const QvgVector3d& color = NoColor());

  /// What is added between the two belongs together.
  void StartBranch(const char* name) { Add(QvgDebugContainer::kBranchStart, {}, name); }
  void EndBranch() { Add(QvgDebugContainer::kBranchEnd); }
  /// What is added between the two is shown where the object's transform, or the factors, put it.
  void StartTransfo(const QvgCountedObjectWithType* object);
  void EndTransfo() { Add(QvgDebugContainer::kTransfoEnd); }
  void StartScale(const QvgVector3d& factors) { Add(QvgDebugContainer::kScaleStart, factors); }
  void EndScale() { Add(QvgDebugContainer::kScaleEnd); }

 private:
  using Content = decltype(QvgDebugContainer::content);
  void Add(QvgDebugContainer::Kind kind, Content content = {}, const std::string& name = {},
           const QvgVector3d& color = NoColor());
  std::string TreatName(const char* name) const;

  unsigned int m_count = 0;
  unsigned int m_mode = 0;
  std::vector<QvgDebugContainer> m_containers;
};

/// The installed recorder when it wants one of the kinds in `mode`, else null; 255 asks for it
/// whatever it wants.
QvgDebug* CurrentQvgDebug(unsigned int mode = 255);
/// Installs a recorder, which stays the caller's, or none.
QvgDebug* SetCurrentQvgDebug(QvgDebug* debug);

/// A branch for the length of a scope; nothing when `debug` is null.
class QvgDebugStartProtectBranch {
 public:
  QvgDebugStartProtectBranch(QvgDebug* debug, const char* name) { Set(debug, name); }
  ~QvgDebugStartProtectBranch() { Close(); }

  /// Ends the branch before the scope does.
  void Close() {
    if (m_debug) m_debug->EndBranch();
    m_debug = nullptr;
  }
  /// Ends the branch, and begins another one.
  void Set(QvgDebug* debug, const char* name) {
    Close();
    m_debug = debug;
    if (m_debug) m_debug->StartBranch(name);
  }
  QvgDebugStartProtectBranch(const QvgDebugStartProtectBranch&) = delete;
  QvgDebugStartProtectBranch& operator=(const QvgDebugStartProtectBranch&) = delete;

 private:
  QvgDebug* m_debug = nullptr;
};
