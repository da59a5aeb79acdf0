/// The importer: the host calls it with an open PRC file and an empty scene.
#pragma once

#include "host/interface/e3_API.h"

/// See e3_IMPORT for what it is called for.
e3_IMPORTPROC PRCImportProc;
