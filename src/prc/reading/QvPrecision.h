#pragma once

/// The decimal places that it takes until a value shows a digit: 1 for 0.5, 3 for 0.001, 0 from 1
/// up and for what is not above 0.
unsigned int get_precision(double value);

/// The way back: 0.001 for 3.
double compute_precision(unsigned int places);
