#pragma once

#include "geometry/laws/QvgLaw.h"

class QvDeserialization;
class QvgLawEvaluator;

// Laws stand in records as text, with the curves and surfaces that the text names by number.  No
// import keeps one: see QvSkipLaw in QvShapeRecord.h.

/// Reads a law with its type code; null where the code is 0.  `variables`, when given, gains those
/// of the text.  1, or 0 on failure, also for a text that is no law.
int DeserializePtrLaw(QvDeserialization& reader, QvPtr<QvgLaw>& law, QvgLawList* variables);

/// The same, ready to be asked for numbers.  Without a law `evaluator` stays as it is.
int DeserialLawEvaluatorPtr(QvDeserialization* reader, QvCstPtr<QvgLawEvaluator>& evaluator);
