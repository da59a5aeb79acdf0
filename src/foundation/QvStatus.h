#pragma once

/// The answer of every kernel operation: 0 is success, anything else a fault.  Test it with
/// QvFailed alone, so that it is never taken for the 1 and 0 of the readers.
///
///     const enum_QvStatus status = curve.EvaluatePoint(t, tol, true, point);
///     if (QvFailed(status)) return status;
enum enum_QvStatus : int {
  kStatusSevere = -1,  // every failure that has no code of its own
  kStatusOk = 0,

  // What the checks of a body's topology find.
  kStatusVerticesMissing = 1,
  kStatusCoedgeOrientation = 2,
  kStatusGeometryMissing = 3,
  kStatusLoopOrientation = 4,
  kStatusFaceOrientation = 5,
  kStatusWrongTolerances = 6,
  kStatusUpdate = 7,
  kStatusConsistency = 8,
  kStatusConvertSurface = 10,
  kStatusConvertUVCurve = 11,
  kStatusConvert3DCurve = 12,
  kStatusConvertNurbs = 13,
  kStatusSplitAtSeams = 14,
  kStatusComputeUV = 15,
  kStatusCompute3D = 16,
  kStatusClampUVCurve = 17,
  kStatusUnitizeParam = 18,
  kStatusDuplicateEntity = 19,
  kStatusInvalidInput = 20,
  kStatusNonConnexShell = 21,

  kStatusUndefinedFunction = 22,  // this kind of curve or surface has no such operation
  kStatusNoBox = 100,
  kStatusNullPointer = 200,  // a required object is missing, or none could be made
  kStatusBreak = 300,
  kStatusException = 301,     // an allocation or a call into the exact kernel threw
  kStatusFullSolution = 302,  // infinitely many solutions
  kStatusNoSolution = 303,
  kStatusNotConverging = 304,
};

inline bool QvFailed(enum_QvStatus status) { return status != kStatusOk; }

/// The text of a status.  That of a number without a text of its own lasts until the next one.
const char* stStatusText(enum_QvStatus status);

/// Every failure that is passed on is reported here, with the place that noticed it.  Nothing is
/// shown: a log, or a debugger's breakpoint, has its one place here.
void QvErrorMessageW(enum_QvStatus status, const wchar_t* file, unsigned int line,
                     const wchar_t* message = nullptr);
void QvErrorMessageA(enum_QvStatus status, const char* file, unsigned int line,
                     const char* message = nullptr);

/// Reports a failure and gives it back; success passes in silence.
///
///     return QvReported(kStatusNullPointer);
inline enum_QvStatus QvReported(enum_QvStatus status, const char* file = __builtin_FILE(),
                                unsigned int line = __builtin_LINE()) {
  if (QvFailed(status)) QvErrorMessageA(status, file, line);
  return status;
}

/// The more severe of two findings about a body's topology.
enum_QvStatus GetGreatestTopologyError(enum_QvStatus a, enum_QvStatus b);
