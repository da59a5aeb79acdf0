#pragma once

/// Thrown where an invariant is broken: an index outside a list, an empty pointer that is used,
/// a size that no longer fits 32 bits.  Whoever can give up one unit of work (a face, an item,
/// a file) catches it there.  Nothing is printed when it is thrown.
class QvStrongAssertFailed {};

[[noreturn]] void CallStrongAssertFailed();

// Whether the exact result does not fit.
inline bool UIntAdditionOverflow(unsigned int a, unsigned int b) {
  unsigned int sum;
  return __builtin_add_overflow(a, b, &sum);
}
inline bool UIntMultiplicationOverflow(unsigned int a, unsigned int b) {
  unsigned int product;
  return __builtin_mul_overflow(a, b, &product);
}
inline bool IntAdditionOverflow(int a, int b) {
  int sum;
  return __builtin_add_overflow(a, b, &sum);
}
inline bool IntMultiplicationOverflow(int a, int b) {
  int product;
  return __builtin_mul_overflow(a, b, &product);
}

// The same for rows times columns of OpenCASCADE's arrays, which don't test it themselves.
inline bool OCCUIntMultiplicationOverflow(unsigned int a, unsigned int b) {
  return UIntMultiplicationOverflow(a, b);
}
inline bool OCCIntMultiplicationOverflow(int a, int b) { return IntMultiplicationOverflow(a, b); }

// The exact result, or a strong assertion where it does not fit.
inline unsigned int UIntAddition(unsigned int a, unsigned int b) {
  if (UIntAdditionOverflow(a, b)) CallStrongAssertFailed();
  return a + b;
}
inline unsigned int UIntMultiplication(unsigned int a, unsigned int b) {
  if (UIntMultiplicationOverflow(a, b)) CallStrongAssertFailed();
  return a * b;
}
inline int IntAddition(int a, int b) {
  if (IntAdditionOverflow(a, b)) CallStrongAssertFailed();
  return a + b;
}
inline int IntMultiplication(int a, int b) {
  if (IntMultiplicationOverflow(a, b)) CallStrongAssertFailed();
  return a * b;
}

/// The exact sum, or the largest number where it does not fit.
inline unsigned int UIntSaturatedAddition(unsigned int a, unsigned int b) {
  return UIntAdditionOverflow(a, b) ? 0xFFFFFFFF : a + b;
}
