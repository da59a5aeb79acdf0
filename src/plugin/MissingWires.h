#pragma once

class Qv3DTessData;

/// Gives each face without wires its outline.  A tessellation with one face stays as it is.
void AddMissingWires(Qv3DTessData& tessellation);
