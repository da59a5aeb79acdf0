#pragma once

#include <unordered_map>

#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"

class QvVertex;
class QvgCurve;

/// What has been copied of a body's parts.  Copies that are given the same map share what their
/// originals share: two edges that meet get one vertex.
///
///     SCopyBrepDataMap map;
///     QvPtr<QvLoop> outer, hole;
///     QV_RETURN_IF_FAILED(face.Loops()[0]->Copy(map, QvOut(outer)));
///     QV_RETURN_IF_FAILED(face.Loops()[1]->Copy(map, QvOut(hole)));
///
/// The originals must live as long as the map is used.  The map holds the copies, so that a copy
/// which fails halfway leaves nothing behind.
class SCopyBrepDataMap {
 public:
  /// The copy of `object`, or null.
  QvgCountedObject* GetObjectFromMap(const QvgCountedObject* object) const {
    const auto known = m_copies.find(object);
    return known == m_copies.end() ? nullptr : known->second.Value();
  }
  /// Lets `copy` stand for `object` from now on.
  void AddObject(const QvgCountedObject* object, const QvPtr<QvgCountedObject>& copy) {
    m_copies[object] = copy;
  }
  /// For callers, who may keep a number for an object as well, such as its place in a list.
  void AddObjectData(const QvgCountedObject* object, int data) { m_data[object] = data; }
  /// -1, with `data` untouched, for an object without one.
  enum_QvStatus GetObjectData(const QvgCountedObject* object, int& data) const {
    const auto known = m_data.find(object);
    if (known == m_data.end()) return kStatusSevere;
    data = known->second;
    return kStatusOk;
  }
  /// Forgets all copies and numbers.
  void InitMap() { *this = SCopyBrepDataMap(); }

  /// `copy` is the earlier copy of `object`, or what make(copy) makes; null without an object.
  template <class T, class Make>
  enum_QvStatus Once(const QvPtr<T>& object, QvPtr<T>& copy, const Make& make) {
    if (!object) return kStatusOk;
    if (QvgCountedObject* const known = GetObjectFromMap(object.Value())) {
      copy = static_cast<T*>(known);
      return kStatusOk;
    }
    QV_RETURN_IF_FAILED(make(copy));
    AddObject(object.Value(), copy);
    return kStatusOk;
  }
  enum_QvStatus CopyCurve(const QvPtr<QvgCurve>& curve, QvPtr<QvgCurve>& copy);
  enum_QvStatus CopyVertex(const QvPtr<QvVertex>& vertex, QvPtr<QvVertex>& copy);

 private:
  std::unordered_map<const QvgCountedObject*, QvPtr<QvgCountedObject>> m_copies;
  std::unordered_map<const QvgCountedObject*, int> m_data;
};
