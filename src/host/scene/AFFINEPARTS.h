/// What an affine matrix does, step by step, and Euler angles in any order of axes.
///
///     AFFINEPARTS parts;
///     place.AffineDecompose(parts);   // stretch by parts.k, turn by parts.q, move by parts.t
///
/// The routines in double precision below have points as columns: their arrays are the transposes
/// of the host's matrices.  Both decompositions are those of Graphics Gems IV.
#pragma once

#include "host/scene/MATRIX3D.h"
#include "host/scene/QUAT.h"

struct AFFINEPARTS {
  POINT3D t;       // the translation
  QUAT q;          // the rotation
  QUAT u;          // turns the axes to the directions along which space is stretched
  POINT3D k;       // how much, along each of them
  float f = 0.0f;  // -1 for a mirror, else 1
};

struct HQUAT {
  double x = 0.0;
  double y = 0.0;
  double z = 0.0;
  double w = 0.0;
};

/// Of a rotation, whose last row and column are the identity's.
HQUAT Qt_FromMatrix(const double (&matrix)[4][4]);

/// The same parts in double precision.
struct HAFFINEPARTS {
  HQUAT t;
  HQUAT q;
  HQUAT u;
  HQUAT k;
  double f = 0.0;
};

void Convert(const AFFINEPARTS& from, HAFFINEPARTS& to);
void Convert(const HAFFINEPARTS& from, AFFINEPARTS& to);

/// matrix = T F Q (U K U^-1)
void decomp_affine(const double (&matrix)[4][4], HAFFINEPARTS& parts);
/// The parts of the inverse transformation.  Where space was flattened it stays flat.
void invert_affine(const HAFFINEPARTS& parts, HAFFINEPARTS& inverse);

/// The transpose of a host matrix.
void MtoH(const MATRIX3D* matrix, double (&out)[4][4]);

/// Three angles about axes that an order names, and that order: a number from 0 to 23.
struct EulerAngles {
  double x = 0.0;
  double y = 0.0;
  double z = 0.0;
  double w = 0.0;
};

/// The order for a host's code: 0 to 11 stand for XYZ, XYX, XZY, XZX, YZX, YZY, YXZ, YXY, ZXY,
/// ZXZ, ZYX and ZYZ about axes that stand still; with 0x100 the axes turn along.
int convEulTypes(int code);

EulerAngles Eul_(float x, float y, float z, int order);
EulerAngles Eul_FromHMatrix(const double (&matrix)[4][4], int order);
EulerAngles Eul_FromQuat(const HQUAT& q, int order);
void Eul_ToHMatrix(const EulerAngles& angles, double (&matrix)[4][4]);
HQUAT Eul_ToQuat(const EulerAngles& angles);
