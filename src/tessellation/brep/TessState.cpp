/*
 * Holds the single state object, which starts with zero precision.
 */
#include "tessellation/brep/TessState.h"

TessState theTessState;
