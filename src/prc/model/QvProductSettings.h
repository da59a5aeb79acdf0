#pragma once

#include "foundation/QvArrays.h"
#include "foundation/QvString.h"

/// The units and tolerances of a product.  The initial values hold where a file says nothing.
struct QvProductSettings {
  double precision = 0.001;
  double precisionUv = 0.000001;
  double unit = 1;  // the length of one model unit in millimetres
  double scale = 1;
  double granularity = 0.001;
  double maxcoord = 10000;
  unsigned short nbDecimalsAngle = 3;
};

/// The file that a product comes from, and what it says of itself.
struct QvProductOrigin {
  QvString filePath = L"";
  QvString fileURL = L"";
  QvString tolerancingStandard = L"";
  QvSArray<QvString> textualInformation;
};
