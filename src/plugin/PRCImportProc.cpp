#include "plugin/PRCImportProc.h"

const char* PRCImportProc(int type, e3_STREAM*, e3_SCENE*, e3_API*) {
  return type == kImportInfo ? "xml|morzu_info" : nullptr;
}
