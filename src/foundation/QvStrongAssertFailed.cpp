/*
 * Holds the one throw behind the checks that the header defines inline.
 */
#include "foundation/QvStrongAssertFailed.h"

void CallStrongAssertFailed() { throw QvStrongAssertFailed(); }
