/*
 * Converts between a value and its decimal places by repeated steps of ten.
 */
#include "prc/reading/QvPrecision.h"

unsigned int get_precision(double value) {
  unsigned int places = 0;
  // NaN fails the comparison and gives 0.
  for (; value > 0 && value < 1; value *= 10) ++places;
  return places;
}

double compute_precision(unsigned int places) {
  double precision = 1;
  for (; places > 0 && precision > 0; --places) precision /= 10;  // it ends at 0
  return precision;
}
