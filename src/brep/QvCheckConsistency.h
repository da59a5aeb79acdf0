#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvStatus.h"

/// What QvCoEdge::CheckConsistency may do and asks for.
enum QvCheckConsistencyFlag : unsigned char {
  kCheckOnly = 0x01,  // stops before the curves, and repairs nothing
  kVerticesMayMiss = 0x02,
  kRepair = 0x04,              // see CheckConsistency
  kCheckDirection = 0x08,      // neighbours must run against each other
  kEachNeedsNeighbour = 0x10,  // as in a closed shell
};

/// One finding.  The numbers tell where it was made: whoever asks for reports puts a first record
/// with his numbers into the list, and each finding copies them.
struct QvCheckConsistencyOutputData {
  enum_QvStatus status = kStatusOk;
  int numbers[6] = {-1, -1, -1, -1, -1, -1};
};

/// Adds a finding, if there is a list, and answers its status.
inline enum_QvStatus QvCheckConsistencyAddError(QvSArray<QvCheckConsistencyOutputData>* reports,
                                                enum_QvStatus status) {
  if (reports) {
    QvCheckConsistencyOutputData report = (*reports)[0];
    report.status = status;
    reports->Add(report);
  }
  return status;
}
