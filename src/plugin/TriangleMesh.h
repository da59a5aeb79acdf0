#pragma once

#include "host/interface/e3_MESH.h"
#include "plugin/HostPtr.h"

class FaceLooks;
class Qv3DTessData;

/// The triangles of a tessellation as a mesh, with their normals, colours and materials, and with
/// the wires of the faces as its outline if that is asked for.  Faces without wires are given
/// some, unless there is only one face.  Null when there is nothing to show.  Throws std::bad_alloc
/// when the host has no memory for it.
HostPtr<e3_MESH> CreateTriangleMesh(Qv3DTessData& tessellation, const FaceLooks& looks,
                                    bool withOutline);
