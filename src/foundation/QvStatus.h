#pragma once

#include <iosfwd>

/// The answer of every kernel operation: 0 is success, anything else a fault.  The type keeps it
/// apart from the 1 and 0 of the readers: it is no number, and QvFailed tests it.
///
///     QV_RETURN_IF_FAILED(curve.EvaluatePoint(t, tol, /*extended=*/true, point));
enum class enum_QvStatus : int {};

inline constexpr enum_QvStatus kStatusSevere{-1};  // every failure that has no code of its own
inline constexpr enum_QvStatus kStatusOk{0};

// What the checks of a body's topology find.
inline constexpr enum_QvStatus kStatusVerticesMissing{1};
inline constexpr enum_QvStatus kStatusCoedgeOrientation{2};
inline constexpr enum_QvStatus kStatusGeometryMissing{3};
inline constexpr enum_QvStatus kStatusLoopOrientation{4};
inline constexpr enum_QvStatus kStatusFaceOrientation{5};
inline constexpr enum_QvStatus kStatusWrongTolerances{6};
inline constexpr enum_QvStatus kStatusUpdate{7};
inline constexpr enum_QvStatus kStatusConsistency{8};
inline constexpr enum_QvStatus kStatusConvertSurface{10};
inline constexpr enum_QvStatus kStatusConvertUVCurve{11};
inline constexpr enum_QvStatus kStatusConvert3DCurve{12};
inline constexpr enum_QvStatus kStatusConvertNurbs{13};
inline constexpr enum_QvStatus kStatusSplitAtSeams{14};
inline constexpr enum_QvStatus kStatusComputeUV{15};
inline constexpr enum_QvStatus kStatusCompute3D{16};
inline constexpr enum_QvStatus kStatusClampUVCurve{17};
inline constexpr enum_QvStatus kStatusUnitizeParam{18};
inline constexpr enum_QvStatus kStatusDuplicateEntity{19};
inline constexpr enum_QvStatus kStatusInvalidInput{20};
inline constexpr enum_QvStatus kStatusNonConnexShell{21};

// This kind of curve or surface has no such operation.
inline constexpr enum_QvStatus kStatusUndefinedFunction{22};
inline constexpr enum_QvStatus kStatusNoBox{100};
// A required object is missing, or none could be made.
inline constexpr enum_QvStatus kStatusNullPointer{200};
inline constexpr enum_QvStatus kStatusBreak{300};
// An allocation or a call into OpenCASCADE threw.
inline constexpr enum_QvStatus kStatusException{301};
inline constexpr enum_QvStatus kStatusFullSolution{302};  // infinitely many solutions
inline constexpr enum_QvStatus kStatusNoSolution{303};
inline constexpr enum_QvStatus kStatusNotConverging{304};

constexpr bool QvFailed(enum_QvStatus status) { return status != kStatusOk; }

/// The text of a status.  That of a number without a text of its own lasts until the next one.
const char* stStatusText(enum_QvStatus status);

/// How a failed test names a status.
void PrintTo(enum_QvStatus status, std::ostream* out);

/// Every failure that is passed on is reported here, with the place that noticed it.  Nobody
/// listens, so nothing is formatted: solvers fail as a matter of course.  A log, or a debugger's
/// breakpoint, has its one place here.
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

/// Passes a failure on: leaves the function with the status of `operation` when that failed.
#define QV_RETURN_IF_FAILED(operation)                                     \
  do {                                                                     \
    const enum_QvStatus statusOfOperation = (operation);                   \
    if (QvFailed(statusOfOperation)) return QvReported(statusOfOperation); \
  } while (false)

/// The more severe of two findings about a body's topology.
enum_QvStatus GetGreatestTopologyError(enum_QvStatus a, enum_QvStatus b);
