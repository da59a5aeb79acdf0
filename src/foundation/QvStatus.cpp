/*
 * Gives statuses their texts and decides which of two topology findings is kept. The two report
 * functions take every argument and do nothing.
 */
#include "foundation/QvStatus.h"

#include <cstdio>
#include <initializer_list>
#include <ostream>

const char* stStatusText(enum_QvStatus status) {
  switch (status) {
    case kStatusSevere: return "Severe";
    case kStatusOk: return "No problem";
    case kStatusVerticesMissing: return "Vertices missing";
    case kStatusCoedgeOrientation: return "Coedge orientation";
    case kStatusGeometryMissing: return "Gemetry missing";
    case kStatusLoopOrientation: return "Loop orientation";
    case kStatusFaceOrientation: return "Face orientation";
    case kStatusWrongTolerances: return "Wront tolerances";
    case kStatusUpdate: return "Update";
    case kStatusConsistency: return "Consistency";
    case kStatusConvertSurface: return "Conv surface";
    case kStatusConvertUVCurve: return "Conv UV curve";
    case kStatusConvert3DCurve: return "Conv 3D Curve";
    case kStatusConvertNurbs: return "Conv Nurbs";
    case kStatusSplitAtSeams: return "Split at seams";
    case kStatusComputeUV: return "Compute UV";
    case kStatusCompute3D: return "Compute 3D";
    case kStatusClampUVCurve: return "Clamp UV curve";
    case kStatusUnitizeParam: return "Unitize param";
    case kStatusDuplicateEntity: return "Duplicate entity";
    case kStatusInvalidInput: return "Invalid input";
    case kStatusNonConnexShell: return "Non connex shell";
    case kStatusUndefinedFunction: return "Undefined Fct";
    case kStatusNoBox: return "No Box";
    case kStatusNullPointer: return "NULL Pointer";
    case kStatusBreak: return "Break";
    case kStatusException: return "Exception";
    case kStatusFullSolution: return "Full Solution";
    case kStatusNoSolution: return "No Solution";
    case kStatusNotConverging: return "Not Converging";
  }
  // A number without a case, such as 9, falls out of the switch and is written here. The buffer is
  // shared by such calls, so copy the text to keep it. "Error ", the 11 characters of the longest
  // int and the terminator fit.
  static char number[24];
  std::snprintf(number, sizeof number, "Error %d", static_cast<int>(status));
  return number;
}

void PrintTo(enum_QvStatus status, std::ostream* out) {
  *out << stStatusText(status) << " (" << static_cast<int>(status) << ")";
}

void QvErrorMessageW(enum_QvStatus, const wchar_t*, unsigned int, const wchar_t*) {}

void QvErrorMessageA(enum_QvStatus, const char*, unsigned int, const char*) {}

enum_QvStatus GetGreatestTopologyError(enum_QvStatus a, enum_QvStatus b) {
  // Tells whether b is one of the findings that outrank a.
  const auto oneOf = [b](std::initializer_list<enum_QvStatus> severer) {
    for (const enum_QvStatus status : severer) {
      if (b == status) return true;
    }
    return false;
  };
  switch (a) {
    // Nothing replaces these two, not even each other: the one that comes first stays.
    case kStatusSevere:
    case kStatusNonConnexShell:
      return a;
    case kStatusOk:
      return b;
    case kStatusVerticesMissing:
      // Swapped, the other finding decides: 1 and 3 are ranked as 3 and 1, which gives 1. The test
      // for equality ends the recursion, as two equal values would swap forever.
      return b == a ? a : GetGreatestTopologyError(b, a);
    case kStatusCoedgeOrientation:
      return oneOf({kStatusSevere, kStatusNonConnexShell, kStatusFaceOrientation,
                    kStatusLoopOrientation}) ? b : a;
    case kStatusLoopOrientation:
      return oneOf({kStatusSevere, kStatusNonConnexShell, kStatusFaceOrientation}) ? b : a;
    case kStatusFaceOrientation:
      return oneOf({kStatusSevere, kStatusNonConnexShell}) ? b : a;
    default:
      // The remaining findings have no order among themselves, so b wins unless it is success or
      // wrong tolerances: 3 and 6 give 3, 3 and 7 give 7, but 7 and 3 give 3.
      return b == kStatusOk || b == kStatusWrongTolerances ? a : b;
  }
}
