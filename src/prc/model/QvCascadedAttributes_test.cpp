/*
 * Checks how looks pass down a chain of entities and how references replace them. The fixture
 * opens a session and fills its style table, so that a style index read back tells which level it
 * came from. Most tests push a chain of graphics level by level and look at what the last one ends
 * up with. The reference test instead pushes one point set below attributes that carry an index of
 * references.
 */
#include "prc/model/QvCascadedAttributes.h"

#include <gtest/gtest.h>

#include <vector>

#include "prc/model/QvCoordinateSystem.h"
#include "prc/model/QvPointSet.h"
#include "prc/model/QvStepEntityReference.h"
#include "prc/model/QvStepSession.h"
#include "tests/support/TestSession.h"

namespace {

/// A session whose style number i has the colour 3i, the pattern i, the width i and the
/// transparency i.
class Cascade : public testing::Test {
 protected:
  Cascade() {
    // The tests find a style by its place in the table, so the order of insertion matters. Style 0
    // has to go in first, although the levels in the chains start at 1.
    for (int i = 0; i < 4; ++i) {
      const QvPtr<QvCategory1LineStyle> style = new QvCategory1LineStyle;
      style->SetLineColorIndex(3 * i);
      style->SetLinePatternIndex(i);
      style->SetLineWidth(i);
      style->SetTransparency(i);
      thepStepSession->LineStyles().Insert(style, nullptr);
    }
  }

  /// What a chain of entities hands down to its last one.
  static QvCascadedAttributes Below(const std::vector<QvGraphics>& chain, bool colourLed = false) {
    QvCascadedAttributes attributes;
    for (const QvGraphics& graphics : chain) {
      QvSource source;
      source.Graphics() = graphics;
      // Push fills the attributes from the level above, so that level is kept as a copy while
      // `attributes` is overwritten.
      const QvCascadedAttributes above = attributes;
      attributes.PushSource(&source, above, colourLed);
    }
    return attributes;
  }

  // A member is built before the constructor body runs, and that body already uses
  // thepStepSession.
  const TestSession m_session;
};

// The default behaviour 1 means shown, with no inheritance flag set; tests add flags through
// SetHeritage or pass the bits themselves.
QvGraphics Look(unsigned short layer, unsigned short style, unsigned behaviour = 1) {
  QvGraphics graphics;
  graphics.SetLayerIndex(layer);
  graphics.SetInitialLineAttr(style);
  graphics.SetBehaviour(static_cast<unsigned short>(behaviour));
  return graphics;
}

QvPtr<QvPointSet> Points(const wchar_t* name, unsigned short layer) {
  const QvPtr<QvPointSet> points = new QvPointSet;
  points->SetSource(new QvSource(0, name, layer, QvGraphics::kNone));
  return points;
}

}  // namespace

// An entity with either flag of an attribute settles it for all below, except for those that have
// the son flag themselves.  Each of the six attributes meets every setting of its flags on three
// levels, while those of the others are set differently.
TEST_F(Cascade, FollowsTheFlagsOfEveryAttribute) {
  const QvGraphics::EHeritage attributes[] = {
      QvGraphics::kHeritageShow,         QvGraphics::kHeritageColor,
      QvGraphics::kHeritageLayer,        QvGraphics::kHeritageTransparency,
      QvGraphics::kHeritageLinePattern,  QvGraphics::kHeritageLineWidth};
  // Three levels with two flags give 6 bits, hence 64 settings; three levels shown or hidden give
  // 8 more cases for each of them.
  for (int setting = 0; setting < 64; ++setting) {
    for (int shown = 0; shown < 8; ++shown) {
      std::vector<QvGraphics> chain;
      int settledBy[6] = {};  // the level whose value counts
      bool isSettled[6] = {};
      for (int level = 0; level < 3; ++level) {
        // Level 0 has layer 1 and style 1, level 1 has 2 and 2, and so on. Thus a result of n was
        // settled by level n - 1, and the colour is three times n.
        chain.push_back(Look(level + 1, level + 1, shown >> level & 1));
        for (int i = 0; i < 6; ++i) {
          // Two bits per level: the lower is the son flag, the upper the father flag. The offset
          // 11 * i gives the attributes different flags in the same chain, and since only the low
          // 6 bits are used, each attribute still runs through all 64 settings. With setting 5 and
          // i = 1 the sum is 16, so only level 2 has a flag, the son flag.
          const int flags = (setting + 11 * i) >> (2 * level) & 3;
          const bool son = flags & 1, father = flags & 2;
          chain.back().SetHeritage(attributes[i], son, /*son=*/true);
          chain.back().SetHeritage(attributes[i], father, /*son=*/false);
          // This must come before isSettled changes: an entity with only the father flag uses its
          // own value when nothing above has settled the attribute. Flags 2, 0, 1 from the top
          // down give level 0, then still 0, then 2, because the son flag wins over what was
          // settled above.
          if (son || !isSettled[i]) settledBy[i] = level;
          isSettled[i] = isSettled[i] || son || father;
        }
      }
      SCOPED_TRACE(testing::Message() << "setting " << setting << ", shown " << shown);
      const QvCascadedAttributes last = Below(chain);
      EXPECT_EQ(shown >> settledBy[0] & 1, last.Show());
      EXPECT_EQ(3 * (settledBy[1] + 1), last.Style().LineColorIndex());
      EXPECT_EQ(settledBy[2] + 1, last.Layer());
      EXPECT_EQ(settledBy[3] + 1, last.Style().Transparency());
      EXPECT_EQ(settledBy[4] + 1u, last.Style().LinePatternIndex());
      EXPECT_EQ(settledBy[5] + 1, last.Style().LineWidth());
    }
  }
}

TEST_F(Cascade, ColorsMayLeadPatternAndWidth) {
  const auto insisting = [](unsigned short level, QvGraphics::EHeritage attribute) {
    QvGraphics graphics = Look(level, level);
    graphics.SetHeritage(attribute, true, /*son=*/true);
    return graphics;
  };
  const QvGraphics red = insisting(1, QvGraphics::kHeritageColor);
  const QvGraphics wide = insisting(2, QvGraphics::kHeritageLineWidth);
  // In the first case the colour flag of level 1 also holds pattern and width, so the width flag
  // of level 2 gains nothing. In the second, level 3 insists on its colour and takes all three
  // back. In the third, a width flag alone settles nothing, so level 3 counts; without colourLed
  // its width would stay 2.
  const struct {
    std::vector<QvGraphics> chain;
    int level;  // whose values count
  } cases[] = {{{red, wide}, 1},
               {{red, wide, insisting(3, QvGraphics::kHeritageColor)}, 3},
               {{wide, Look(3, 3)}, 3}};
  for (const auto& c : cases) {
    const QvCategory1LineStyle style = Below(c.chain, /*colourLed=*/true).Style();
    EXPECT_EQ(3 * c.level, style.LineColorIndex());
    EXPECT_EQ(c.level, static_cast<int>(style.LinePatternIndex()));
    EXPECT_EQ(c.level, style.LineWidth());
  }
}

TEST_F(Cascade, WhatAnEntityDoesNotHaveIsHandedDown) {
  const QvPtr<QvCategory1LineStyle> colorless = new QvCategory1LineStyle;
  colorless->SetLineWidth(9);
  // This is the last style inserted, so the next number names none.
  const unsigned short withoutColor = thepStepSession->LineStyles().Insert(colorless, nullptr);
  const unsigned all = 0x1FFF;  // shown, and insisting on everything
  // The middle entity of three insists on everything. Without a layer or style it settles neither,
  // and the third entity gives layer 3, colour 9 and width 3. With a layer but an unknown style,
  // only layer 2 holds. A style without a colour still gives its width 9 and blocks the colour of
  // the third entity, so the colour 3 of the first one remains.
  const struct {
    const char* what;
    QvGraphics own;
    int layer, color;
    float width;
  } cases[] = {
      {"no layer, no style", Look(QvGraphics::kNone, QvGraphics::kNone, all), 3, 9, 3},
      {"a style that does not exist", Look(2, withoutColor + 1, all), 2, 9, 3},
      {"a style without a colour", Look(2, withoutColor, all), 2, 3, 9},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    // What has nothing settles nothing, but a missing colour does: the entity below is ignored.
    const QvCascadedAttributes last = Below({Look(1, 1), c.own, Look(3, 3)});
    EXPECT_EQ(c.layer, last.Layer());
    EXPECT_EQ(c.color, last.Style().LineColorIndex());
    EXPECT_EQ(c.width, last.Style().LineWidth());
  }
  // 0x2001 sets the bit just above those of 0x1FFF, which removes the first entity. The second
  // does not have it and is removed all the same.
  EXPECT_TRUE(Below({Look(1, 1, 0x2001), Look(1, 1, 1)}).Removed());
}

TEST_F(Cascade, AReferenceStandsForTheEntityThatItNames) {
  const QvPtr<QvPointSet> points = Points(L"points", 1), others = Points(L"others", 1);
  const QvCoordinateSystem place;
  QvSArray<QvPtr<QvStepEntityReference>> references;
  const auto add = [&](QvStep* entity, QvSource* source) {
    references.Add(new QvStepEntityReference(entity));
    references[references.GetSize() - 1]->SetSource(source);
  };
  const auto push = [&](const QvStep& entity) {
    // The index is built anew on each call, so it knows the references added since the last one.
    const QvEntityReferenceIndex index(references);
    QvCascadedAttributes above, attributes;
    const QvEntityReferences given = {&index};
    above.SetStepEntityReferences(&given);
    attributes.Push(entity, above);
    return attributes;
  };
  add(points, new QvSource(0, L"renamed", 5, QvGraphics::kNone));
  references[0]->SetCoordinateSystemPointer(&place);
  QvCascadedAttributes pushed = push(*points);
  EXPECT_STREQ(L"renamed", pushed.Name());
  EXPECT_EQ(5, pushed.Layer());
  EXPECT_EQ(&place, pushed.CoordinateSystemEntityReference());
  // The other point set has no reference and keeps its own layer 1, without a placement.
  EXPECT_EQ(1, push(*others).Layer());
  EXPECT_EQ(nullptr, push(*others).CoordinateSystemEntityReference());

  add(points, new QvSource(0, L"", 6, QvGraphics::kNone));
  pushed = push(*points);
  EXPECT_EQ(6, pushed.Layer()) << "the last one counts";
  EXPECT_STREQ(L"renamed", pushed.Name()) << "but it has no name";
  // A reference without a source still is the last one, so neither layer 6 of the one before nor
  // the entity's own layer 1 comes through.
  add(points, nullptr);
  EXPECT_EQ(QvGraphics::kNone, push(*points).Layer()) << "and takes the look away";
}
