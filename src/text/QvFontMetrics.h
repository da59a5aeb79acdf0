#pragma once

#include <memory>
#include <vector>

#include "text/FontNames.h"

/// What texts measure in a font that is not installed.  The host's file DataFont.ini tells it, or
/// else a table of the fonts that other CAD systems have of their own.  FontLibEstimateLength asks
/// here.
///
/// Lengths are in units of each font's own, so that only their ratios mean something.
struct QvFontMetrics {
  /// Characters `first` to `last` are equally wide.
  struct QvCharWidthRange {
    int first = 0;
    int last = 0;
    unsigned short width = 0;
  };

  int charSet = kUnknownCharSet;
  float ascent = 0;
  float ascentMore = 0;  // above the ascent, to the upper end of the line
  float descent = 0;
  float referenceHeight = 0;
  float lineSpacing = 0;  // these two per unit of the ascent
  float charSpacing = 0;
  std::vector<QvCharWidthRange> ranges;  // a single one holds for all characters

  float EstimateWidth(const QvString& text) const;
  /// That of all characters; without one, the ascent stands for it.
  float FixedWidth() const { return ranges.size() == 1 ? ranges[0].width : ascent; }

  /// Null for a font of which nothing is known.
  static std::unique_ptr<QvFontMetrics> stRead(const QvString& dataFontFile, const QvString& name,
                                               EFontType kind);
  /// That of a font which other CAD systems have of their own.
  static int stGetCharSet(const QvString& name, EFontType kind);
};
