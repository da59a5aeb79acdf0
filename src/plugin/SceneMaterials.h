/// The materials of the scene: one for each line style of the session, in the same order, behind
/// the scene's own first one.
#pragma once

#include "host/interface/e3_SCENE.h"

class QvCategory1LineStyle;

/// Makes those of all styles that the file has.
void CreateMaterials();

/// Null outside of the list.
e3_MATERIAL* getMaterial(int index);

/// The material of any style.  One that the session does not have yet is added, with its material.
e3_MATERIAL* getMaterial(const QvCategory1LineStyle& style);
