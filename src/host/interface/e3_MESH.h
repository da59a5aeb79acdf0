/// Triangles, lines and points: flat arrays, filled in place.
///
///     if (!mesh->AllocateVertices(3) || !mesh->AllocateFaces(1)) return;
///     mesh->vertices[0] = {1, 0, 0};
///     ...
///     mesh->faces[0].SetPoints(0, 1, 2);
///     mesh->Refresh(0);
///
/// An Allocate operation sets the length of an array.  What was there stays, what is new is zero,
/// and the array may move.  A length that is negative or cannot be had changes nothing and
/// answers false.  Arrays that run beside another (colour and alpha, faces and all that faces
/// have, lines and their colours) follow its length by themselves once they exist.
///
/// A mesh that shows neither faces nor lines shows its vertices as points.
#pragma once

#include "host/interface/e3_MATERIAL.h"

class e3_MESH;

/// Three corners: indices into one of the mesh's arrays, from 0.
struct e3_FACE {
  int points[3] = {};

  void SetPoints(int a, int b, int c) {
    points[0] = a;
    points[1] = b;
    points[2] = c;
  }
};

struct e3_LINE {
  int points[2] = {};   // indices of vertices
};

E3_SLOTS_FOLLOW(e3_MESH, 22, e3_GENERIC);

/// A mesh with the same arrays, parameters and look, and no box yet.  The caller's reference.
/// `what` is 4: everything.
E3_SLOT(e3_MESH, 25) { virtual e3_MESH* Clone(int what) = 0; };

/// The material of all faces without one of their own; null for the scene's first.
E3_SLOT(e3_MESH, 57) { virtual void SetMaterial(e3_MATERIAL* material) = 0; };

E3_SLOT(e3_MESH, 63) { virtual bool AllocateLines(int count) = 0; };
E3_SLOT(e3_MESH, 65) { virtual bool AllocateLineColors() = 0; };
E3_SLOT(e3_MESH, 66) { virtual bool AllocateVertices(int count) = 0; };
E3_SLOT(e3_MESH, 67) { virtual bool AllocateTextureCoordinates(int count) = 0; };
E3_SLOT(e3_MESH, 68) { virtual bool AllocateNormals(int count) = 0; };
E3_SLOT(e3_MESH, 69) { virtual bool AllocateColors(int count) = 0; };
E3_SLOT(e3_MESH, 70) { virtual bool AllocateFaceArray(int count, int) = 0; };   // AllocateFaces

// Faces have these indices only where they are enabled.
E3_SLOT(e3_MESH, 71) { virtual bool EnableFaceTextures() = 0; };
E3_SLOT(e3_MESH, 72) { virtual bool EnableFaceNormals() = 0; };
E3_SLOT(e3_MESH, 73) { virtual bool EnableFaceColors() = 0; };

/// One material for each face, null at first.
E3_SLOT(e3_MESH, 75) { virtual bool AllocateFaceMaterials() = 0; };

/// Sets `box` to that of the vertices.
E3_SLOT(e3_MESH, 89) { virtual void UpdateBox() = 0; };

/// Tells the host what was changed: 0, 1, 2, 1200, 1201, 1202 or 1203.
E3_SLOT(e3_MESH, 91) { virtual void Update(int code) = 0; };

/// One alpha for each colour.
E3_SLOT(e3_MESH, 96) { virtual bool AllocateAlphas() = 0; };

/// Tells the host what is going to be changed: 3 colours of points, 100 materials of faces, 203
/// colours of lines.  The second argument is -1: all of them.
E3_SLOT(e3_MESH, 107) { virtual void Prepare(int code, int which) = 0; };

class e3_MESH : public e3_SLOT<e3_MESH, 107> {
 public:
  bool AllocateFaces(int count) { return AllocateFaceArray(count, 0); }

  /// Edges between faces that meet at less than this angle, in radians, look round.
  bool SetSmoothAngle(float angle) {
    return SetParam(kParamSmoothAngle, e3_Address(&angle), kValueFloat) != 0;
  }
  float GetSmoothAngle() {   // -1 while unset
    float angle = -1.0f;
    GetParam(kParamSmoothAngle, e3_Address(&angle), kValueFloat);
    return angle;
  }

  // Null where nothing was allocated.  Only the operations above change arrays and counts.
  plain::POINT3D* vertices = nullptr;
  plain::POINT3D* normals = nullptr;
  plain::POINT3D* colors = nullptr;
  float* alphas = nullptr;                       // beside colours
  plain::POINT2D* textureCoordinates = nullptr;

  e3_FACE* faces = nullptr;                      // corners as vertices
  e3_FACE* faceNormals = nullptr;                // beside faces: corners as normals
  e3_FACE* faceColors = nullptr;                 // corners as colours
  e3_FACE* faceTextures = nullptr;               // corners as texture coordinates
  e3_MATERIAL** faceMaterials = nullptr;

  e3_LINE* lines = nullptr;
  plain::POINT3D* lineColors = nullptr;          // beside lines

  int vertexCount = 0;
  int normalCount = 0;
  int colorCount = 0;
  int textureCoordinateCount = 0;
  int faceCount = 0;
  int lineCount = 0;

  e3_MATERIAL* material = nullptr;
  plain::BOX3D box;
  int outline = 0;   // 1: the lines are the outline of the faces
};
