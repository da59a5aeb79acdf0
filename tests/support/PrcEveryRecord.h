#pragma once

#include "tests/support/PrcModel.h"

/// A small valid model with a record of every kind that the writer knows, and with the optional
/// fields of each: for tests that cut or damage files, and for whole imports.
PrcModel PrcEveryRecord();
