// Any text in any font, and any curves as the outline of a letter, filled with triangles.
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <vector>

#include "foundation/QvScopedValue.h"
#include "text/FontLib.h"
#include "text/KZDYXText.h"
#include "text/yx_Mesh.h"

// Both ways through this fuzzer end here: the indices must form whole triangles and each must name
// an existing point.
static void CheckTriangles(const std::vector<yx_Point2D>& points, const std::vector<int>& indices) {
  if (indices.size() % 3 != 0) __builtin_trap();
  for (const int index : indices) {
    if (index < 0 || static_cast<std::size_t>(index) >= points.size()) __builtin_trap();
  }
}

struct Outline {
  std::vector<double> points;
  std::vector<unsigned short> kinds;
};

// Hands out pointers into the vectors of the Outline behind data, so that must stay alive and
// unchanged while the text is built. The result counts points, each with two coordinates.
static unsigned int GiveOutline(const wchar_t*, const wchar_t*, const double*& points,
                                const unsigned short*& kinds, void* data) {
  const Outline& outline = *static_cast<Outline*>(data);
  points = outline.points.data();
  kinds = outline.kinds.data();
  return static_cast<unsigned int>(outline.kinds.size());
}

// Three bytes for each point: its kind, and a place on a grid.
static void FillOutline(const std::uint8_t* data, std::size_t size) {
  Outline outline;
  for (; size >= 3; data += 3, size -= 3) {
    // The first point must start a contour, whatever its byte says. Later ones take their kind
    // from bits 0, 1 and 7.
    outline.kinds.push_back(outline.kinds.empty() ? kCharacterStart
                                                  : data[0] % 4 | (data[0] & 0x80));
    // Bits 2 to 5 give an exponent from -8 to 7, so the scale goes from 1/256 to 128 and
    // coordinates reach 255 * 128 = 32640.
    const double scale = std::ldexp(1, (data[0] >> 2 & 15) - 8);
    outline.points.insert(outline.points.end(), {data[1] * scale, data[2] * scale});
  }
  // Declared after the outline that it points to, so it goes first.
  const QvScopedValue query(sYXTextStatics, KZDYXTextStatics{GiveOutline, &outline});
  std::vector<yx_Point2D> points;
  std::vector<int> indices;
  // Which letter is asked for makes no difference, as GiveOutline ignores it.
  KZDYXText::GenerateYXTriListFromString(L"a", points, indices);
  CheckTriangles(points, indices);
  float width = 0, height = 0;
  KZDYXText::GetStringBounds(L"a", 50, width, height);
}

// Two bytes for each character, which reach all that fonts have letters for.
static void DrawText(const std::uint8_t* data, std::size_t size) {
  // The font manager is made once, on the first call, and serves all later inputs.
  static const bool isReady = [] { return FontLibCreateFontMgr(), true; }();
  static_cast<void>(isReady);
  static const wchar_t* const families[] = {L"DejaVu Sans", L"DejaVu Serif", L"Symbola",
                                            L"nowhere"};
  // Five bytes of choices come before the text. In the first, bits 0 and 1 pick the family, 4 and
  // 5 the type, 6 the box and 7 a damaged key.
  if (size < 5) return;
  std::vector<wchar_t> text;
  // The low byte comes first; an odd byte at the end is dropped.
  for (std::size_t i = 5; i + 1 < size; i += 2) text.push_back(data[i] | data[i + 1] << 8);
  text.push_back(0);
  QvFontKey key;
  FontLibFindFontKey(FontLibFindFontFamily(families[data[0] % 4]), data[1],
                     static_cast<char>(data[2]), key);
  if (data[0] & 0x80)
    key = QvFontKey(data[3], data[4] << 24 | data[1] << 12 | data[2]);  // as damaged files do
  const QvString string(text.data());
  FontLibCreateTextByVector(key, string);
  const QvFontBox box{static_cast<float>(data[3]), static_cast<float>(data[4])};
  yx_Mesh mesh;
  FontLibDrawTextByVector(key, string, &mesh, data[0] & 0x40 ? &box : nullptr);
  CheckTriangles(mesh.points, mesh.indices);
  FontLibEstimateLength(string, families[data[0] % 4], static_cast<EFontType>(data[0] >> 4 & 3));
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size == 0) return 0;
  if (data[0] & 1) {
    FillOutline(data + 1, size - 1);
  } else {
    DrawText(data + 1, size - 1);
  }
  return 0;
}
