/*
 * Draws small markups through QvMarkupTessBuilder, turns them into meshes with CreateMarkupMeshes
 * and checks what a headless host then holds. Drawing records the calls of a lambda as
 * tessellation data, the fixture puts that into a markup, with a leader if one is asked for, and
 * Show attaches the result to a node and sums up the nodes as text. Scene and session are reached
 * through globals, so the fixture has to stand before a test makes a mesh. The limits on dashes
 * and drawings also come from a global, which two tests set for a scope of their own.
 */
#include "plugin/MarkupMeshes.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <string>

#include "foundation/QvMatrix.h"
#include "foundation/QvScopedValue.h"
#include "foundation/QvUnicode.h"
#include "host/headless/Mesh.h"
#include "host/headless/Node.h"
#include "host/headless/Scene.h"
#include "markup/QvMarkup.h"
#include "markup/QvMarkupLeader.h"
#include "markup/QvMarkupTessBuilder.h"
#include "plugin/HostPoints.h"
#include "plugin/QvNuvoCascadedAttributes.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "plugin/ScenePasses.h"
#include "plugin/SceneNodes.h"
#include "prc/graphics/QvCategory1LineStyle.h"
#include "tests/support/TestSession.h"
#include "text/FontLib.h"

namespace {

using Draw = std::function<void(QvMarkupTessBuilder&)>;

// The builder writes straight into the data that is returned, so a lambda may leave a view or a
// stipple open, and what it drew up to then is still there to be tested.
QvPtr<QvMarkupTessData> Drawing(const Draw& draw) {
  const QvPtr<QvMarkupTessData> drawing = new QvMarkupTessData;
  QvMarkupTessBuilder builder(*drawing);
  draw(builder);
  return drawing;
}

// One unit long, from x on.
void Line(QvMarkupTessBuilder& to, double x) {
  to.BeginPolyLine();
  to.AddPolyLinePoint({x, 0, 0});
  to.AddPolyLinePoint({x + 1, 0, 0});
  to.EndPolyLine();
}

// A right angle with sides of length 1, so it reaches from x to x + 1, and from 0 to 1 in y.
void Triangle(QvMarkupTessBuilder& to, double x) {
  to.BeginTriangles();
  to.AddTriangle({x, 0, 0}, {x + 1, 0, 0}, {x, 1, 0});
  to.EndTriangles();
}

// An empty list gives a Begin with an End right after it, which FacesAndLinesKeepTheirColors uses
// for a polygon that must add nothing.
void Polygon(QvMarkupTessBuilder& to, const std::vector<QvgVector3d>& corners) {
  to.BeginPolygon();
  for (const QvgVector3d& corner : corners) to.AddPolygonPoint(corner);
  to.EndPolygon();
}

// 10 wide and 2 high.
void Text(QvMarkupTessBuilder& to, const wchar_t* text) {
  // The size of 12 matters to TextsNeedNoFont, which compares the height of its letters with those
  // drawn here.
  QvFontKey font;
  FontLibFindFontKey(FontLibFindFontFamily(kDefaultFontName), 12, 0, font);
  FontLibCreateTextByVector(font, text);
  to.BeginFont(font);
  to.BeginText(text, {10, 2});
}

}  // namespace

class MarkupMeshesTest : public testing::Test {
 protected:
  // Members are built before this body runs and destroyed after the destructor's, so the global
  // scene is set only while m_scene lives.
  MarkupMeshesTest() { initScene(&m_scene); }
  ~MarkupMeshesTest() override { initScene(nullptr); }

  // With a unit of 1 the numbers in the expectations are those that were drawn. Without drawLeader
  // the markup has no leader at all, not an empty one.
  MarkupMeshes Meshes(const Draw& draw, const Draw& drawLeader = nullptr) {
    QvMarkup markup;
    markup.Tessellation() = Drawing(draw);
    if (drawLeader) {
      const QvPtr<QvMarkupLeader> leader = new QvMarkupLeader;
      leader->Tessellation() = Drawing(drawLeader);
      markup.AddLeader(leader);
    }
    return CreateMarkupMeshes(markup, /*unit=*/1);
  }

  // Each node that shows something: its name, from where to where that reaches in x, and what it
  // does.
  std::string Show(const MarkupMeshes& meshes) {
    e3_NODE* note = m_scene.CreateNode(0, 0, nullptr);
    note->SetName(L"note");
    meshes.Attach(*note);
    std::string text;
    // Goes through the whole scene and not just the note, since Attach may put parts on nodes of
    // their own. Where it does, the note itself can be without a mesh and is left out of the text.
    for (e3_NODE* node : m_scene.nodes) {
      const auto* mesh = static_cast<const e3_MESH*>(node->GetObject(kClassMesh));
      if (!mesh) continue;
      const auto [left, right] =
          std::minmax_element(mesh->vertices, mesh->vertices + mesh->vertexCount,
                              [](const auto& a, const auto& b) { return a.x < b.x; });
      // Row 3 of the matrix holds the translation. The sum of vertex and anchor is compared, so a
      // line drawn from 0 in a view at 50 reads 50..51.
      const double anchor = static_cast<headless::Node*>(node)->GetAnchor().m[3][0];
      char line[99];
      // Rounded to whole numbers, which hides the small differences that the shapes of letters
      // make.
      std::snprintf(line, sizeof line, "%s%s %.0f..%.0f", text.empty() ? "" : ", ",
                    QvToUTF8(NameOf(*node).c_str()).c_str(), left->x + anchor, right->x + anchor);
      text += line;
      const unsigned int style = GetExtendedStyle(*node);
      if (style & kNodeFacesViewer) text += " turns";
      if (style & kNodeKeepsSize) text += " keeps size";
    }
    // The scene outlives this call. A note left in it would turn up in the text of the next case.
    m_scene.RemoveNode(note);
    return text;
  }

  const TestSession m_session;
  headless::Scene m_scene;
};

// Each case gives a drawing, perhaps a leader, and the text that Show makes of them. What stands
// still is joined into one mesh, leaders included, while each view that turns or keeps its size is
// listed by itself with its anchor added.
TEST_F(MarkupMeshesTest, WhatTurnsStandsOnNodesOfItsOwn) {
  const auto face = [](QvMarkupTessBuilder& to, double anchor, const Draw& draw) {
    to.BeginFaceView({anchor, 0, 0});
    draw(to);
    to.EndFaceView();
  };
  const Draw line = [](QvMarkupTessBuilder& to) { Line(to, 0); };
  const Draw triangle = [](QvMarkupTessBuilder& to) { Triangle(to, 0); };
  const Draw text = [](QvMarkupTessBuilder& to) { Text(to, L"HH"); };
  const struct {
    const char* what;
    Draw draw;
    Draw leader;
    const char* nodes;
  } cases[] = {
      {"alone", [&](auto& to) { face(to, 50, line); }, nullptr, "note 50..51 turns"},
      {"triangles turn too", [&](auto& to) { face(to, 50, triangle); }, nullptr,
       "note 50..51 turns"},
      {"after a line", [&](auto& to) { Line(to, 7), face(to, 50, line); }, nullptr,
       "note.1 7..8, note.2 50..51 turns"},
      {"after a line, with a leader",
       [&](auto& to) { Line(to, 7), face(to, 50, line); }, line,
       "note.1 0..8, note.2 50..51 turns"},
      {"before a line", [&](auto& to) { face(to, 50, line), Line(to, 7); }, nullptr,
       "note 7..8, note.2 50..51 turns"},
      {"texts at two points",
       [&](auto& to) { face(to, 50, text), face(to, 80, text); }, nullptr,
       "note 51..59 turns, note.2 81..89 turns"},
      {"a text, then none", [&](auto& to) { face(to, 50, text), face(to, 80, line); }, nullptr,
       "note 51..59 turns, note.2 80..81 turns"},
      {"nothing in it", [&](auto& to) { Line(to, 7), face(to, 50, [](auto&) {}); }, line,
       "note 0..8"},
      {"without an end", [&](auto& to) { to.BeginFaceView({50, 0, 0}), Line(to, 0); }, nullptr,
       "note 50..51 turns"},
      {"of one size",
       [&](auto& to) { to.BeginFrameDraw({50, 0, 0}), Line(to, 0), to.EndFrameDraw(); }, nullptr,
       "note 50..51 keeps size"},
      {"of one size after one that turns",
       [&](auto& to) {
         // The comma operator runs the calls from left to right, so the view that turns is
         // complete before the frame begins.
         face(to, 50, line), to.BeginFrameDraw({80, 0, 0}), Line(to, 0), to.EndFrameDraw();
       },
       nullptr, "note 50..51 turns, note.2 80..81 keeps size"},
      {"in a place, where it is placed with its neighbour",
       [&](auto& to) {
         // The scale works on what has been moved already: the line from 0 to 1 comes to 3 * (5 +
         // 0) = 15 and 3 * (5 + 1) = 18, and the view at 50 to 3 * 55 = 165 and 3 * 56 = 168.
         QvMatrix place;
         place.SetTranslation(5, 0, 0);
         place.Scale(3);
         to.BeginMatrixMode(place), face(to, 50, line), Line(to, 0), to.EndMatrixMode();
       },
       nullptr, "note 15..18, note.2 165..168 turns"},
      {"in a place that turns it, which the viewer does not see",
       [&](auto& to) {
         // Half a turn takes the anchor from 50 to -50, but the text still runs to the right from
         // there, so its 1..9 becomes -49..-41. Were the letters turned as well, it would be
         // -59..-51.
         to.BeginMatrixMode(QvMatrix().Rotation(0, 0, 180, /*degrees=*/true));
         face(to, 50, text), to.EndMatrixMode();
       },
       nullptr, "note -49..-41 turns"},
      {"with a place in it, for a line and a text",
       [&](auto& to) {
         // A place inside the view moves the drawing and not the anchor's meaning: the line
         // reaches from 50 + 5 + 0 = 55 on, and the text up to 50 + 5 + 9 = 64.
         face(to, 50, [&](auto& inside) {
           QvMatrix place;
           place.SetTranslation(5, 0, 0);
           inside.BeginMatrixMode(place), line(inside), text(inside), inside.EndMatrixMode();
         });
       },
       nullptr, "note 55..64 turns"},
      {"a leader in a place, with a filled polygon",
       [](auto& to) { Line(to, 30); },
       [](auto& to) {
         // The place ends before the polygon, so the line lies at 20..21 and the polygon stays at
         // 40..43. The markup's own line at 30..31 falls between them, and one mesh spans 20..43.
         QvMatrix place;
         place.SetTranslation(20, 0, 0);
         to.BeginMatrixMode(place), Line(to, 0), to.EndMatrixMode();
         Polygon(to, {{40, 0, 0}, {43, 1, 0}, {43, -1, 0}});
       },
       "note 20..43"},
      {"a leader that is an arrowhead", [](auto& to) { Line(to, 30); },
       [](auto& to) {
         // The third corner is drawn in between the second and the fourth, which makes the notch
         // of the arrowhead. The quad reaches from 7 to 9 and the markup's line to 31.
         to.BeginQuads(), to.AddQuad({7, 0, 0}, {9, 1, 0}, {8, 0, 0}, {9, -1, 0}), to.EndQuads();
       },
       "note 7..31"},
      {"a leader with an arrowhead that turns", [](auto& to) { Line(to, 30); },
       [&](auto& to) { Line(to, 7), face(to, 50, triangle); },
       "note 30..31, note.1 7..8, note.2 50..51 turns"},
      {"a fixed size is not drawn",
       [&](auto& to) {
         // The view lies inside the fixed size and goes with it. The line after the end must show
         // again, which proves that the skipping stops there.
         to.BeginFixedSize({0, 0, 0}), face(to, 50, line), to.EndFixedSize(), Line(to, 7);
       },
       nullptr, "note 7..8"},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    EXPECT_EQ(c.nodes, Show(Meshes(c.draw, c.leader)));
  }
}

// A leader brings the one that is set as its next. The markup's line and two leaders with a line
// each make 3.
TEST_F(MarkupMeshesTest, LeadersBringTheirChains) {
  const QvPtr<QvMarkupLeader> first = new QvMarkupLeader, last = new QvMarkupLeader;
  for (const QvPtr<QvMarkupLeader>& leader : {first, last}) {
    leader->Tessellation() = Drawing([](auto& to) { Line(to, 0); });
  }
  first->SetNext(last);
  QvMarkup markup;
  markup.Tessellation() = Drawing([](auto& to) { Line(to, 5); });
  markup.AddLeader(first);
  EXPECT_EQ(3, CreateMarkupMeshes(markup, /*unit=*/1).mesh->lineCount);
  // Now the last leader can be reached in two ways, from the list and from the first one, and
  // still must be drawn once.
  markup.AddLeader(last);
  EXPECT_EQ(3, CreateMarkupMeshes(markup, /*unit=*/1).mesh->lineCount) << "it is listed, too";

  // A small file may draw one thing without end.
  QvNuvoGlobalHelper helper;
  // Enough for a part of the markup only. The first call uses it up and returns 2 of the 3 lines;
  // the second finds nothing left and returns no mesh, so the limit holds across calls and is not
  // renewed by them.
  helper.markupDrawings.left = 20;
  // Declared after helper and therefore destroyed before it, so the global need not point to a
  // helper that is gone.
  const QvScopedValue import(QvNuvoCascadedAttributes::stm_psGlobalHelper, &helper);
  EXPECT_EQ(2, CreateMarkupMeshes(markup, /*unit=*/1).mesh->lineCount);
  EXPECT_EQ(nullptr, CreateMarkupMeshes(markup, /*unit=*/1).mesh);
}

// Mixes faces and lines in changing colors, with an empty and a damaged polygon among them, to see
// that the indices of vertices, faces and colors stay in step.
TEST_F(MarkupMeshesTest, FacesAndLinesKeepTheirColors) {
  const double damaged = std::numeric_limits<double>::infinity();
  const MarkupMeshes meshes = Meshes([&](QvMarkupTessBuilder& to) {
    to.SetColor(255, 0, 0);
    Triangle(to, 10);
    Polygon(to, {});
    to.SetColor(0, 0, 255);
    Line(to, 20);
    Polygon(to, {{0, 0, 3}, {4, 0, 3}, {4, 4, 3}, {0, 4, 3}});
    to.SetColor(255, 0, 0);
    Polygon(to, {{5, 0, 0}, {6, 0, 0}, {damaged, 0, 0}});
  });
  const e3_MESH& mesh = *meshes.mesh;
  ASSERT_EQ(3 + 2 + 5 + 4, mesh.vertexCount);
  // One face for the triangle, then one for each side of the two polygons, as they are fans around
  // their middles.
  ASSERT_EQ(1 + 4 + 3, mesh.faceCount);
  // Red is set twice and stored once.
  ASSERT_EQ(2, mesh.colorCount);
  for (int face = 0; face < mesh.faceCount; ++face) {
    // Faces 1 to 4 are the square. Face 0 is the triangle, and 5 to 7 belong to the damaged
    // polygon, both red.
    const bool isBlue = face >= 1 && face <= 4;
    EXPECT_EQ(isBlue ? 1 : 0, mesh.colors[mesh.faceColors[face].points[2]].z) << face;
  }
  EXPECT_EQ(1, mesh.lineColors[0].z);
  // Face 4 closes the fan, so it goes from the last corner back to the first. That one has index 3
  // + 2 = 5, after the vertices of triangle and line.
  EXPECT_EQ(2, mesh.vertices[mesh.faces[4].points[2]].y);  // the middle of the square
  EXPECT_EQ(5, mesh.faces[4].points[1]);                   // its first corner
  EXPECT_EQ(0, mesh.box.min.x);
  // The end of the line at 20 + 1. The infinite corner must not stretch the box, or a view that is
  // to show all would fail.
  EXPECT_EQ(21, mesh.box.max.x);
}

TEST_F(MarkupMeshesTest, WhatIsDrawnWithoutAColorHasThatOfTheNote) {
  const QvPtr<QvCategory1LineStyle> green = new QvCategory1LineStyle;
  // The style refers to its color by index, so the color has to be stored first. In the same way
  // the style goes into the session before the markup can name it.
  green->SetLineColorIndex(static_cast<int>(thepStepSession->RgbColors().StoreColor({0, 1, 0})));
  QvMarkup markup;
  markup.SetSource(new QvSource);
  markup.Source()->Graphics().SetInitialLineAttr(static_cast<unsigned short>(
      thepStepSession->InsertLineStyle(green, /*fileStructure=*/nullptr)));
  const QvPtr<QvMarkupLeader> leader = new QvMarkupLeader;
  leader->Tessellation() = Drawing([](auto& to) { Line(to, 0); });
  markup.AddLeader(leader);
  markup.Tessellation() = Drawing([](auto& to) {
    Line(to, 0);
    to.SetColor(255, 0, 0);
    Line(to, 0);
  });
  const MarkupMeshes meshes = CreateMarkupMeshes(markup, /*unit=*/1);
  ASSERT_EQ(3, meshes.mesh->lineCount);
  // The red line comes last, so the leader's line must lie before those of the markup. It and the
  // line drawn before SetColor are both green.
  for (int i = 0; i < 3; ++i) EXPECT_EQ(i == 2 ? 0 : 1, meshes.mesh->lineColors[i].y) << i;
}

// Compares the summed area of the triangles with that of the outline. The L is 10 * 1 + 1 * 9 =
// 19. On the slope z equals y, which makes lengths along it longer by the root of 2. The hourglass
// is two triangles of 4 * 2.2 / 2 = 4.4 each, and its fifth corner lies on an edge, so it changes
// no area but moves the mean of the corners away from the crossing.
TEST_F(MarkupMeshesTest, PolygonsAreFilledUpToTheirOutline) {
  const struct {
    const char* what;
    std::vector<QvgVector3d> corners;
    double area;
  } cases[] = {
      {"an L", {{0, 0, 0}, {10, 0, 0}, {10, 1, 0}, {1, 1, 0}, {1, 10, 0}, {0, 10, 0}}, 19},
      {"clockwise, on a slope",
       {{0, 10, 10}, {1, 10, 10}, {1, 1, 1}, {10, 1, 1}, {10, 0, 0}, {0, 0, 0}},
       19 * std::sqrt(2)},
      {"an hourglass on a slope, off its middle",
       {{0, 0, 0}, {4, 0, 0}, {0, 4.4, 4.4}, {4, 4.4, 4.4}, {3, 3.3, 3.3}},
       8.8 * std::sqrt(2)},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const MarkupMeshes meshes = Meshes([&](auto& to) { Polygon(to, c.corners); });
    double area = 0;
    for (int face = 0; face < meshes.mesh->faceCount; ++face) {
      const auto corner = [&](int i) {
        return FromHost(meshes.mesh->vertices[meshes.mesh->faces[face].points[i]]);
      };
      // The product of two vectors is the cross product here. Its length has no sign, so triangles
      // that overlap or reach over the outline add to the sum instead of cancelling out, and the
      // two halves of the hourglass do not cancel either.
      area += ((corner(1) - corner(0)) * (corner(2) - corner(0))).length() / 2;
    }
    EXPECT_NEAR(c.area, area, 1e-4);
  }
}

TEST_F(MarkupMeshesTest, TextsFillTheirBoxesAndShareTheirMaterials) {
  const Draw texts = [](QvMarkupTessBuilder& to) {
    QvMatrix place;
    place.SetTranslation(0, 0, 7);
    to.BeginMatrixMode(place);
    to.SetColor(255, 0, 0);
    Text(to, L"HEH");
    Text(to, L"");
    to.EndMatrixMode();
    Text(to, L"HEH");
  };
  const MarkupMeshes one = Meshes(texts);
  // Counted after the first markup, so that whatever it had to create is included and the second
  // one must do with that.
  const int materials = m_scene.materials.count;
  const MarkupMeshes other = Meshes(texts);
  EXPECT_EQ(materials, m_scene.materials.count);
  EXPECT_EQ(one.mesh->material, other.mesh->material);
  // The letters need not touch the sides of their box, so the width has more tolerance than the
  // height.
  EXPECT_NEAR(10, one.mesh->box.max.x, 1);
  EXPECT_NEAR(2, one.mesh->box.max.y, 0.1);
  EXPECT_EQ(7, one.mesh->box.max.z);
  // The last text is drawn after the place has ended and lies at 0 again, while the first was
  // lifted to 7.
  EXPECT_EQ(0, one.mesh->box.min.z);
  EXPECT_EQ(1, one.mesh->colors[one.mesh->faceColors[0].points[0]].x);
}

TEST_F(MarkupMeshesTest, TextsNeedNoFont) {
  const MarkupMeshes meshes = Meshes([](auto& to) { to.BeginText(L"HEH", {10, 2}); });
  ASSERT_TRUE(meshes.mesh);
  // At size 12 the letters are 2 high, so at size 10 they are 2 * 10 / 12, about 1.67.
  EXPECT_NEAR(2 * 10 / 12.0, meshes.mesh->box.max.y, 0.1) << "the default size is 10";
}

TEST_F(MarkupMeshesTest, ShowsFromBothSidesAndPerhapsBeforeAllElse) {
  for (const bool isOnTop : {false, true}) {
    QvMarkup markup;
    markup.Tessellation() = Drawing([](QvMarkupTessBuilder& to) { Triangle(to, 0); });
    markup.Tessellation()->SetOnTop(isOnTop);
    e3_NODE* note = m_scene.CreateNode(0, 0, nullptr);
    CreateMarkupMeshes(markup, /*unit=*/1).Attach(*note);
    EXPECT_EQ(isOnTop, (GetExtendedStyle(*note) & kNodeOnTop) != 0);
    // Faces must show from behind in both cases, whether the markup is on top or not.
    EXPECT_TRUE(note->GetParam(kParamDoubleSided, 0, kValueHost));
  }
}

// A viewer may add the material's own light to the color of the faces.
TEST_F(MarkupMeshesTest, LettersShineInTheirOwnColor) {
  // Once as a mesh that stands still and once as a sprite, since the two are kept apart in
  // MarkupMeshes and both need the light.
  for (const bool turns : {false, true}) {
    const MarkupMeshes meshes = Meshes([&](QvMarkupTessBuilder& to) {
      to.SetColor(0, 255, 0);
      if (turns) to.BeginFaceView({0, 0, 0});
      Text(to, L"H");
      if (turns) to.EndFaceView();
    });
    e3_NODE* note = m_scene.CreateNode(0, 0, nullptr);
    meshes.Attach(*note);
    POINT3D light;
    // A markup of a single piece has its mesh on the note itself, so there is no need to look for
    // a node below.
    static_cast<e3_MESH*>(note->object)->material->GetParam(kParamEmission, e3_Address(&light),
                                                           kValueHost);
    EXPECT_EQ(POINT3D(0, 1, 0), light) << turns;
  }
}

// Nobody knows how much of the model it covers.
TEST_F(MarkupMeshesTest, WhatKeepsItsSizeCountsAsAPoint) {
  const MarkupMeshes meshes = Meshes([](QvMarkupTessBuilder& to) {
    to.BeginFrameDraw({50, 1, 2});
    Triangle(to, 3);
    to.EndFrameDraw();
  });
  e3_NODE* note = m_scene.CreateNode(0, 0, nullptr);
  meshes.Attach(*note);
  EXPECT_EQ(sizeof note->data, note->dataSize);
  // The data tells how far the drawing itself reaches: the triangle goes from 3 to 4 in x, at
  // places 0 and 3, and the extent is the difference of 1.
  EXPECT_EQ(3, note->data[0]);
  EXPECT_EQ(4, note->data[3]);
  EXPECT_EQ(1, note->extent.x);
  ASSERT_EQ(1u, meshes.Boxes().size());
  // Both corners are the anchor, so the triangle at 3..4 does not count.
  EXPECT_EQ(QvgVector3d(50, 1, 2), meshes.Boxes()[0].Min());
  EXPECT_EQ(QvgVector3d(50, 1, 2), meshes.Boxes()[0].Max());

  // In a mirrored place it has another mesh.
  MATRIX3D mirror;
  // A negative scale in one direction mirrors the node. The mesh it then gets must keep the box
  // that is only a point, rather than one worked out anew from its vertices.
  mirror.SetScale({-1, 1, 1});
  note->SetMatrix(mirror);
  TurnMirroredMeshes(m_scene);
  EXPECT_EQ(POINT3D(50, 1, 2), static_cast<e3_MESH*>(note->object)->box.max);

  const MarkupMeshes turning = Meshes([](QvMarkupTessBuilder& to) {
    to.BeginFaceView({50, 1, 2});
    Triangle(to, 3);
    to.EndFaceView();
  });
  // The anchor and the drawing are added, 50 + 3 in x, as if the view had not been turned.
  EXPECT_EQ(QvgVector3d(53, 1, 2), turning.Boxes()[0].Min()) << "the rest counts as it lies";
}

TEST_F(MarkupMeshesTest, DashesHaveTheColorOfTheirLine) {
  const Draw draw = [](QvMarkupTessBuilder& to) {
    // The color changes while the stipple is open, so dashes must take the color that was set when
    // their line was drawn, not the last one. The third line is drawn after the stipple has ended.
    to.BeginLineStipple(0);
    to.SetColor(0, 0, 255);
    Line(to, 0);
    to.SetColor(255, 0, 0);
    Line(to, 5);
    to.EndLineStipple();
    Line(to, 10);
  };
  const MarkupMeshes meshes = Meshes(draw);
  const e3_MESH& mesh = *meshes.mesh;
  ASSERT_LT(40, mesh.lineCount);
  for (int i = 0; i < mesh.lineCount; ++i) {
    // The first line ends at 1 and the second begins at 5, so the place of a dash tells which line
    // it came from.
    const bool isFirst = mesh.vertices[mesh.lines[i].points[0]].x < 5;
    EXPECT_EQ(isFirst ? 1 : 0, mesh.lineColors[i].z) << i;
  }

  // A file that asks for too many dashes gets lines.
  QvNuvoGlobalHelper helper;
  // Too few for the dashed lines, which then come out whole: 3 lines for the 3 that were drawn,
  // with none missing.
  helper.dashes.left = 10;
  const QvScopedValue import(QvNuvoCascadedAttributes::stm_psGlobalHelper, &helper);
  EXPECT_EQ(3, Meshes(draw).mesh->lineCount);
}

// Index 0 means no pattern when set as a line pattern, but is a valid choice as a picture, so a
// style cannot be judged by the number alone.
TEST_F(MarkupMeshesTest, OnlyStylesWithAPatternDashLines) {
  const struct {
    const char* what;
    bool isPicture;
    unsigned int pattern;
    bool isDashed;
  } cases[] = {{"a color and a width alone", false, 0, false},
               {"a pattern", false, 6, true},
               {"copies of the first drawing", true, 0, true}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    const QvPtr<QvCategory1LineStyle> style = new QvCategory1LineStyle;
    c.isPicture ? style->SetVPictureLinePatternIndex(c.pattern)
                : style->SetLinePatternIndex(c.pattern);
    const unsigned int index = thepStepSession->InsertLineStyle(style, /*fileStructure=*/nullptr);
    const MarkupMeshes meshes = Meshes([&](QvMarkupTessBuilder& to) {
      to.BeginLineStipple(index);
      Line(to, 0);
    });
    // A line without dashes is a single one, so more than one line means that it was cut up.
    EXPECT_EQ(c.isDashed, meshes.mesh->lineCount > 1);
  }
}
