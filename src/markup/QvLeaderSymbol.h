#pragma once

#include "prc/model/QvStep.h"

// What callers can hang on leaders and links.  Files have none of these, and nothing here looks
// into them.

/// The sign at which a leader ends.
class QvLeaderSymbol : public QvStep {};

/// The stretch with which a leader leaves its markup.
class QvMarkupLeaderStub : public QvStep {};
