#pragma once

#include "foundation/QvgVector.h"

// Elementary geometry on bare arrays of doubles.  A point or vector is three of them; a line
// ("droite") is a point followed by a unit direction; a 4x4 matrix is 16, row after row; a 4x3
// matrix is four rows of three, the last one the translation.

/// A determinant or element below this counts as zero: the smallest normal float.
constexpr double kTinyElement = 1.1754943508222875e-38;

// Points and lines.
void get_type_point(double x, double y, double z, double* out);
void set_type_point(const double* src, double* dst);
/// Two points of the line through (x, y, z) along (dx, dy, dz).
void get_type_droite(double x, double y, double z, double dx, double dy, double dz, double* p1,
                     double* p2);
/// The line from a towards b.
void set_type_droite(const double* a, const double* b, double* line);

// Products and lengths.
double scalaire(const double* a, const double* b);
double scalaire2d(const double* a, const double* b);
double dot_product(double ax, double ay, double az, double bx, double by, double bz);
QvgVector3d cross_product(double ax, double ay, double az, double bx, double by, double bz);
/// out = a x b; answers its length.
double vectoriel(const double* a, const double* b, double* out);
double norme(const double* v);
/// Makes the length 1; a zero vector stays zero.
void unit_vector(double* v);
/// Turns v round and answers it.
double* invert_vect(double* v);

// Distances, projections and angles.
double distance(const double* a, const double* b);
double distance_pointPoint(double ax, double ay, double az, double bx, double by, double bz);
double distance2d(const double* a, const double* b);
/// From `point` to the line through `origin` along `direction`, of any length.
double distance_pointDroite(const double* origin, const double* direction, const double* point);
/// Positive when the 2D point lies to the left of the way from a to b.
double distance2d_PointDroite(const double* point, const double* a, const double* b);
double distance_droiteDroite(const double* line1, const double* line2);
/// From 0 to pi/2; skew lines that run the same way have the angle 0.
double angle_droiteDroite(const double* line1, const double* line2);
int projet_pointOnDroite(const double* origin, const double* direction, const double* point,
                         double* out);
int projet_pointOnPlan(const double* origin, const double* normal, const double* point,
                       double* out);
/// Projects along `direction`.  Answers 0 when that runs along the plane or the point lies in it.
int projet_pointOnPlanWithDir(const double* origin, const double* normal, const double* point,
                              const double* direction, double* out);
/// The mean of n points; answers 0 and gives the origin when there are none.
int barycentre(const double* points, unsigned int n, double* out);
/// The plane ax + by + cz + d = 0 of a polygon; (a, b, c) has no unit length, and is zero for
/// points on one line.  Answers 0 when there are fewer than three points.
int equation_plan(unsigned int n, const double* points, double& a, double& b, double& c,
                  double& d);

// Frames and matrices.
/// Turns u, v and w, given in the frame (X, Y, Z), into the space where that frame is given.
void cross_vect(const double* u, const double* v, const double* w, const double* X,
                const double* Y, const double* Z, double* out_u, double* out_v, double* out_w);
/// The inverse of a rotation given by its rows; answers 0.
int inverse_isometrie(const double* r0, const double* r1, const double* r2, double* o0,
                      double* o1, double* o2);
/// v = m v, for nine doubles column after column.
void multiply_matrix_vector(const double* m, double* v);
/// c = a b; c is neither a nor b.
void compmatrice(const double* a, const double* b, double* c);
int ident4x4(const double* m);
int ident4x3(const double* m);
/// 1 when the 4x3 matrix moves anything.
int istran4x3(const double* m);
double det2x2(double a, double b, double c, double d);
/// Columns (a1, a2, a3), (b1, b2, b3), (c1, c2, c3).
double det3x3(double a1, double a2, double a3, double b1, double b2, double b3, double c1,
              double c2, double c3);
double det4x4(const double* m);
/// Replaces m by its classical adjoint, which is its inverse times its determinant.
void adjoint(double* m);
/// Inverts a matrix whose last row is (0, 0, 0, w).  Answers 0, 1 when w is 0, or 2 when the
/// upper 3x3 block is singular; then dst holds no inverse.
int invert4x4(const double* src, double* dst);
