// Any bytes, read as a highly compressed tessellation; and any lists, walked over, since bytes
// seldom make whole ones.
#include <cstddef>
#include <cstdint>

#include "tessellation/compressed/XKTessWalk.h"
#include "tessellation/data/Qv3DTessData.h"
#include "tests/support/RecordReader.h"

static void Read(const std::uint8_t* data, std::size_t size) {
  RecordReader reader({data, data + size});
  Qv3DTessData record;
  const int status = record.DeserializeCompact(reader);
  if (status != 0 && status != -1) __builtin_trap();
  // Each triangle takes some bits of the data.
  if (record.GetNumberOfFacets() > 8 * size) __builtin_trap();
}

// A byte for each triangle: how the walk goes on, whether its corner is known, and which one it is
// or where it lies.  The rest of the data are the normals.
static void Walk(const std::uint8_t* data, std::size_t size) {
  XKTessLists lists;
  lists.faces.resize(2);
  lists.quantum = 1.0;
  const std::size_t count = size / 2;
  for (std::size_t i = 0; i < count; ++i) {
    const bool isKnown = i > 2 && data[i] & 4;
    lists.isKnown.values.Add(isKnown);
    if (isKnown) {
      lists.known.values.Add(data[i] >> 3);
    } else {
      for (const int offset : {data[i] >> 3 & 3, data[i] >> 5 & 3, data[i] >> 7}) {
        lists.offsets.values.Add(offset - 1);
      }
    }
    lists.continuations.values.Add(data[i] & 3);
    lists.faceOf.values.Add(data[i] >> 3 & 1);
    lists.styles.values.Add(0);
  }
  RecordReader reader({data + count, data + size});
  lists.mustRecalculateNormals = !lists.normals.Deserialize(reader);
  lists.areReversed.values = lists.isKnown.values;
  lists.faces[1].hasOneNormal = size % 2 != 0;
  XKTessWalk walk(lists);
  if (!QvFailed(walk.Run()) && walk.Normals().GetSize() != 9 * walk.Triangles().size()) {
    __builtin_trap();
  }
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  if (data[0] & 1) {
    Walk(data + 1, size - 1);
  } else {
    Read(data + 1, size - 1);
  }
  return 0;
}
