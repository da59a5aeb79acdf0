/// The host's camera: keeps what it is given.
#pragma once

#include <optional>
#include <vector>

#include "host/headless/Object.h"
#include "host/interface/e3_CAMERA.h"

namespace headless {

// The setters store their values unchecked in public fields, where the scene's reader finds them.
// A repeated call replaces the earlier value, except that section planes add up in the order of
// the calls.
class Camera final : public Object<e3_CAMERA, kClassCamera> {
 public:
  void SetPosition(const plain::POINT3D& eye) override { position = eye; }
  void SetTarget(const plain::POINT3D& point) override { target = point; }
  void SetUpPoint(const plain::POINT3D& point) override { upPoint = point; }
  void SetFieldOfView(float angle) override { fieldOfView = angle; }
  // Both distances share one optional, the nearest first, so neither is ever present without the
  // other.
  void SetNearFar(float nearest, float farthest) override { nearFar = {nearest, farthest}; }
  void SetOrthographic(bool on) override { orthographic = on; }
  bool AddSection(const plain::MATRIX3D& plane) override {
    sections.push_back(plane);
    return true;
  }

  // What was never set is absent.
  std::optional<plain::POINT3D> position;
  std::optional<plain::POINT3D> target;
  std::optional<plain::POINT3D> upPoint;
  std::optional<float> fieldOfView;
  std::optional<plain::POINT2D> nearFar;
  // Not optional, so a camera that was never told looks the same as one set to false.
  bool orthographic = false;
  std::vector<plain::MATRIX3D> sections;
  int linkedTemplate = 0;   // 0: none
};

}  // namespace headless
