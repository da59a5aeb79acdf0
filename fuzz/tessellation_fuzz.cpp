// Any bytes, read as a stored tessellation behind its type code.  Whatever is read is then walked
// through: triangles, outlines and wires.
#include <cstddef>
#include <cstdint>

#include "tessellation/data/Qv3DTessData.h"
#include "tessellation/data/Qv3DTessDataColorAndTextureMap.h"
#include "tessellation/data/Qv3DWireTessData.h"
#include "tessellation/data/QvArrayOfEdgeTri.h"
#include "tessellation/data/QvTessDataIterator3DWire.h"
#include "tessellation/data/QvTessDataIteratorTriangleNormal.h"
#include "tests/support/RecordReader.h"
#include "tests/support/TestSession.h"

// Being volatile, it keeps the compiler from dropping the reads below, which are there to show any
// index out of bounds.
static volatile float theSum = 0;

static void Walk(Qv3DTessData& mesh) {
  Qv3DTessDataColorAndTextureMap map;
  map.Initialize(mesh);
  for (unsigned int i = 0; i < mesh.FaceTessData().GetSize(); ++i) {
    QvFaceTessData& face = mesh.FaceTessData()[i];
    QvTessDataIteratorTriangleNormal walk(face, mesh);
    // Two indices for each corner, first into the coordinates, then into the normals. They count
    // single numbers, not points, so adding 2 reaches z, the last number of the point.
    int corners[6];
    const unsigned int* textures[3];
    const unsigned char* colors[3];
    while (!QvFailed(walk.GetNext(corners, textures, colors))) {
      for (int corner = 0; corner < 3; ++corner) {
        theSum = theSum + mesh.Coords()[corners[2 * corner] + 2];
        theSum = theSum + mesh.Normals()[corners[2 * corner + 1] + 2];
        // A corner without texture has a null pointer, otherwise one index for each set of
        // coordinates; adding 1 reaches the second of the pair.
        for (unsigned int uv = 0; textures[corner] && uv < face.NumberOfUVCoordinates(); ++uv) {
          theSum = theSum + mesh.TextureUV()[textures[corner][uv] + 1];
        }
        // The map was built from this same mesh, so each colour that the walk meets must be in it.
        if (colors[corner] && map.FindColorIndex(colors[corner], face.ColorStride()) < 0) {
          __builtin_trap();
        }
      }
    }
    // Both calls share this list, which the first prepares for the second; each face starts with
    // an empty one.
    QvArrayOfEdgeTri edges;
    face.PreComputeStripes(mesh, i, edges);
    face.ComputeStripes(mesh, i, edges);
  }
}

static void Walk(const Qv3DWireTessData& wires) {
  QvTessDataIterator3DWire walk(wires);
  int ends[2];
  const unsigned char* colors[2];
  while (!QvFailed(walk.GetNextBiPoints(ends, colors))) {
    theSum = theSum + wires.Coords()[ends[0] + 2] + wires.Coords()[ends[1] + 2];
    // Wires may have no colours; the third byte is the last of red, green and blue.
    if (colors[0]) theSum = theSum + colors[0][2];
  }
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  const unsigned int versions[] = {7038, 7046, 8137};
  // Declared before the reader and the record, so it outlives both.
  const TestSession session;
  // The first byte only picks the version, 7 for example gives 7 % 3 = 1 and so 7046; the record
  // starts after it.
  RecordReader reader({data + 1, data + size}, versions[data[0] % 3]);
  QvPtr<QvBaseTessData> record;
  if (reader->DeserializeQvTessData2(record)) {
    if (auto* mesh = QvCast<Qv3DTessData>(record.Value())) Walk(*mesh);
    if (auto* wires = QvCast<Qv3DWireTessData>(record.Value())) Walk(*wires);
  }
  return 0;
}
