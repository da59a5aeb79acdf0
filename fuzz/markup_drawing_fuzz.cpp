// Any words as the drawing of a markup: checked, walked, joined and flattened.
#include <cstddef>
#include <cstdint>
#include <cstring>

#include "foundation/QvMatrix.h"
#include "markup/QvMarkupTessBuilder.h"
#include "tessellation/data/QvTessDataIteratorMarkup.h"

static volatile float theSum = 0;

// Steps into some blocks and over others.  Whether it came to the end.
static bool Walk(const QvMarkupTessData& drawing, unsigned int blocksToLeave) {
  QvTessDataIteratorMarkup entry(drawing);
  while (entry.Next()) {
    for (unsigned int i = 0; i < entry.CoordCount(); ++i) theSum = theSum + entry.Coords()[i];
    for (unsigned int i = 0; i < entry.WordCount(); ++i) theSum = theSum + entry.Word(i);
    if (entry.Kind() == kMarkupText) drawing.Texts()[entry.Word(0)].GetLength();
    if (!QvIsMarkupBlock(entry.Kind()) || !entry.IsBegin()) continue;
    if (blocksToLeave & 1) entry.LeaveBlock();
    blocksToLeave >>= 1;
  }
  return entry.IsAtEnd();
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
  if (size < 3) return 0;
  QvMarkupTessData drawing;
  drawing.Coords() = QvTArray<float>(data[0]);
  for (int i = 0; i < data[1] % 4; ++i) drawing.Texts().Add(L"M8");
  QvTArray<unsigned int> words(static_cast<unsigned int>((size - 3) / 4));
  if (words.GetSize() > 0) std::memcpy(words.begin(), data + 3, words.GetSize() * 4);
  drawing.SizeWire() = words;

  drawing.CheckConsistencyAtReading();
  if (!Walk(drawing, 0)) __builtin_trap();
  Walk(drawing, data[2]);

  QvMarkupTessData joined, flat;
  QvMarkupTessBuilder(joined).Concat(drawing);
  QvMarkupTessBuilder(flat).Flatten(joined, QvMatrix());
  if (!Walk(joined, 0) || !Walk(flat, 0)) __builtin_trap();
  return 0;
}
