/// The camera of a node that was created with class "e3_camera".
#pragma once

#include "host/interface/e3_GENERIC.h"

class e3_CAMERA;

E3_SLOTS_FOLLOW(e3_CAMERA, 22, e3_GENERIC);

E3_SLOT(e3_CAMERA, 54) { virtual void SetPosition(const plain::POINT3D& eye) = 0; };
E3_SLOT(e3_CAMERA, 56) { virtual void SetTarget(const plain::POINT3D& target) = 0; };

/// A point above the eye, not a direction.
E3_SLOT(e3_CAMERA, 58) { virtual void SetUpPoint(const plain::POINT3D& up) = 0; };

/// The whole angle of view, in radians.
E3_SLOT(e3_CAMERA, 62) { virtual void SetFieldOfView(float angle) = 0; };

E3_SLOT(e3_CAMERA, 66) { virtual void SetNearFar(float nearest, float farthest) = 0; };
E3_SLOT(e3_CAMERA, 69) { virtual void SetOrthographic(bool on) = 0; };

/// Cuts the view at the plane z = 0 of a placement.
E3_SLOT(e3_CAMERA, 76) { virtual bool AddSection(const plain::MATRIX3D& plane) = 0; };

class e3_CAMERA : public e3_SLOT<e3_CAMERA, 76> {
 public:
  bool SetZoomFactor(float factor) {
    return SetParam(kParamZoom, e3_Address(&factor), kValueFloat) != 0;
  }
};
