/*
 * Keeps one recorder reachable from anywhere and turns what algorithms hand it into a flat,
 * ordered list of containers. Additions go through Add, which settles the colour, and the shape
 * and point calls first pass their name through TreatName. Start and end marks land in the same
 * list, so what they enclose is known only by order.
 */
#include "geometry/shape/QvgDebug.h"

#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgSurface.h"

static QvgDebug* stCurrent = nullptr;

QvgDebug* CurrentQvgDebug(unsigned int mode) {
  // After SetCurrentDumpMode(6), asking for 4 gives 6 & 4 = 4 and the recorder, while asking for 1
  // gives 0 and null.
  const bool isWanted = stCurrent && (mode == 255 || (stCurrent->GetCurrentDumpMode() & mode) != 0);
  return isWanted ? stCurrent : nullptr;
}

// Returns the new recorder, so fetch the former one beforehand to restore it later.
QvgDebug* SetCurrentQvgDebug(QvgDebug* debug) { return stCurrent = debug; }

QvgDebug::~QvgDebug() {
  // Destroying a recorder that isn't installed leaves the installed one in place.
  if (stCurrent == this) stCurrent = nullptr;
}

std::string QvgDebug::TreatName(const char* name) const {
  constexpr std::size_t kLongestName = 254;
  const std::string text =
      "Debug " + std::to_string(m_count) + (name ? " - " : "") + (name ? name : "");
  // The limit covers the "Debug 3 - " prefix too, so long names lose their end.
  return text.substr(0, kLongestName);
}

void QvgDebug::Add(QvgDebugContainer::Kind kind, Content content, const std::string& name,
                   const QvgVector3d& color) {
  // One negative coordinate is enough to make the colour white.
  const bool hasColor = color.x >= 0.0 && color.y >= 0.0 && color.z >= 0.0;
  m_containers.push_back({kind, std::move(content), name, hasColor ? color : QvgVector3d(1, 1, 1)});
}

void QvgDebug::AddRootObject(const QvgCountedObjectWithType* object, const char* name,
                             const QvgVector3d& color) {
  Add(QvgDebugContainer::kObject, QvCstPtr<QvgCountedObjectWithType>(object), TreatName(name),
      color);
}

enum_QvStatus QvgDebug::AddCurve(const QvgCurve& curve, const char* name,
                                 const QvgVector3d& color) {
  QvPtr<QvgCurve> copy;
  // A failed copy records nothing.
  QV_RETURN_IF_FAILED(curve.Copy(QvOut(copy)));
  AddRootObject(copy, name, color);
  return kStatusOk;
}

enum_QvStatus QvgDebug::AddSurface(const QvgSurface& surface, const char* name,
                                   const QvgVector3d& color) {
  QvPtr<QvgSurface> copy;
  QV_RETURN_IF_FAILED(surface.Copy(QvOut(copy)));
  AddRootObject(copy, name, color);
  return kStatusOk;
}

void QvgDebug::AddPoint2d(const QvgVector2d& point, const char* name, const QvgVector3d& color) {
  Add(QvgDebugContainer::kPoint2d, point, TreatName(name), color);
}

void QvgDebug::AddPoint3d(const QvgVector3d& point, const char* name, const QvgVector3d& color) {
  Add(QvgDebugContainer::kPoint3d, point, TreatName(name), color);
}

void QvgDebug::AddDomain(const QvgDomain& domain, const char* name, const QvgVector3d& color) {
  Add(QvgDebugContainer::kExtent2d, domain, TreatName(name), color);
}

void QvgDebug::AddBoundingBox(const QvgBoundingBox& box, const char* name,
                              const QvgVector3d& color) {
  Add(QvgDebugContainer::kExtent3d, box, TreatName(name), color);
}

void QvgDebug::StartTransfo(const QvgCountedObjectWithType* object) {
  Add(QvgDebugContainer::kTransfoStart, QvCstPtr<QvgCountedObjectWithType>(object));
}
