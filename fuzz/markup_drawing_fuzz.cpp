// Any words as the drawing of a markup: checked, walked, joined, flattened, and shown.
#include <cstddef>
#include <cstdint>
#include <cstring>

#include "foundation/QvMatrix.h"
#include "host/headless/Scene.h"
#include "markup/QvMarkup.h"
#include "markup/QvMarkupTessBuilder.h"
#include "plugin/MarkupMeshes.h"
#include "plugin/SceneNodes.h"
#include "tessellation/data/QvTessDataIteratorMarkup.h"
#include "tests/support/TestSession.h"
#include "text/FontLib.h"

// The input becomes the coordinates, texts and words of one drawing, which is checked before
// anything walks it. Walks that step into each block must reach the end, for the drawing and for
// its joined and flattened forms. Show then makes meshes from a copy, in a scene that lasts from
// one input to the next. Sums go to a volatile, so that the reads behind them are not optimized
// away.
static volatile float theSum = 0;

// Steps into some blocks and over others.  Whether it came to the end.
static bool Walk(const QvMarkupTessData& drawing, unsigned int blocksToLeave) {
  QvTessDataIteratorMarkup entry(drawing);
  while (entry.Next()) {
    for (unsigned int i = 0; i < entry.CoordCount(); ++i) theSum = theSum + entry.Coords()[i];
    for (unsigned int i = 0; i < entry.WordCount(); ++i) theSum = theSum + entry.Word(i);
    if (entry.Kind() == kMarkupText) drawing.Texts()[entry.Word(0)].GetLength();
    if (!QvIsMarkupBlock(entry.Kind()) || !entry.IsBegin()) continue;
    // One bit for each block begin that is met, lowest first: 5 leaves the first and the third and
    // steps into the second.
    if (blocksToLeave & 1) entry.LeaveBlock();
    blocksToLeave >>= 1;
  }
  return entry.IsAtEnd();
}

/// Where drawings show, with a font that stands first in the tables.
struct Stage {
  Stage() {
    initScene(&scene);
    QvFontKey font;
    FontLibFindFontKey(FontLibFindFontFamily(kDefaultFontName), 12, 0, font);
    FontLibCreateTextByVector(font, L"M8");
  }
  // Stands before scene, so the session exists before the scene and the fonts are set up.
  const TestSession session;
  headless::Scene scene;
};

static void Show(const QvMarkupTessData& drawing) {
  static Stage stage;  // finding fonts takes longer than all the rest
  QvMarkup markup;
  markup.Tessellation() = new QvMarkupTessData(drawing);
  e3_NODE* node = stage.scene.CreateNode(0, 0, nullptr);
  const MarkupMeshes meshes = CreateMarkupMeshes(markup, /*unit=*/1);
  meshes.Attach(*node);
  for (const QvgBoundingBox& box : meshes.Boxes()) {
    if (!box.IsValid()) __builtin_trap();
  }
  // The stage is shared by all inputs, so a node left here would pile up in the scene.
  stage.scene.RemoveNode(node);
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size < 3) return 0;
  QvMarkupTessData drawing;
  drawing.Coords() = QvTArray<float>(data[0]);
  for (int i = 0; i < data[1] % 4; ++i) drawing.Texts().Add(L"M8");
  // Whole words only: 13 bytes give (13 - 3) / 4 = 2 words, and the last two bytes go unused.
  QvTArray<unsigned int> words(static_cast<unsigned int>((size - 3) / 4));
  if (words.GetSize() > 0) std::memcpy(words.begin(), data + 3, words.GetSize() * 4);
  drawing.SizeWire() = words;

  drawing.CheckConsistencyAtReading();
  if (!Walk(drawing, 0)) __builtin_trap();
  // Blocks may be skipped here, and the result is not checked.
  Walk(drawing, data[2]);

  QvMarkupTessData joined, flat;
  QvMarkupTessBuilder(joined).Concat(drawing);
  QvMarkupTessBuilder(flat).Flatten(joined, QvMatrix());
  if (!Walk(joined, 0) || !Walk(flat, 0)) __builtin_trap();
  Show(drawing);
  return 0;
}
