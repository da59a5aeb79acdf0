// Notes, dimensions and saved views, as a viewer shows them.
#include <gtest/gtest.h>

#include "tests/support/ImportedScene.h"
#include "tests/support/Json.h"
#include "tests/support/NoteTruths.h"
#include "tests/support/PrcModel.h"
#include "tests/support/Samples.h"

// Each .prc in the folder is imported and held against the .json of the same name. NotesFault
// returns an empty text when they agree, so a new pair of files is a new case without any code.
TEST(Notes, AreShownAsTheyAre) {
  const std::string folder = "tests/import/data/notes";
  for (const std::string& name : PrcNames(folder)) {
    SCOPED_TRACE(name);
    const std::vector<unsigned char> text = FileBytes(folder + "/" + name + ".json");
    ImportedScene scene(FileBytes(folder + "/" + name + ".prc"));
    EXPECT_EQ("", NotesFault(Json::Parse({text.begin(), text.end()}), scene));
  }
}

// What turns to the viewer stands on nodes below the note's own, and a view must show them all.
TEST(Notes, ShowInViewsWithAllTheirPieces) {
  PrcModel model;
  PrcPart& part = model.AddPart();
  // Gives each note a view that shows this note alone, so a view that misses a piece or shows
  // another note can be told.
  const auto addNote = [&](const char* name,
                           const std::shared_ptr<PrcDrawing>& drawing) -> PrcMarkup& {
    PrcMarkup& markup = part.markups.markups.Add<PrcMarkup>();
    markup.name = name;
    markup.type = 1;
    markup.tessellation = drawing;
    PrcView& view = part.views.Add<PrcView>();
    view.name = std::string("view of ") + name;
    // The view names the annotation item and not the markup, so the reader has to go through the
    // item to find what to show.
    view.annotations = {part.markups.annotations.Add(PrcAnnotationItem(markup))};
    return markup;
  };
  const auto turning = std::make_shared<PrcDrawing>();
  turning->Polyline({{0, 0, 0}, {0, 0, 9}});
  // The points are relative to the anchor: the line is expected from (0, 0, 0) to (5, 0, 0) below
  // the anchor (0, 0, 9), just as it is drawn here.
  turning->FacingViewer({0, 0, 9}, [&] { turning->Polyline({{0, 0, 0}, {5, 0, 0}}); });
  // A second anchor, and a polygon instead of a line, so that the note falls into three pieces
  // with different content.
  turning->FacingViewer({0, 7, 9}, [&] { turning->Polygon({{0, 0, 0}, {3, 0, 0}, {0, 3, 0}}); });
  const auto plain = std::make_shared<PrcDrawing>();
  plain->Polyline({{0, 0, 1}, {4, 0, 1}});
  addNote("turning", turning);
  addNote("plain", plain);
  model.AddOccurrence("root", part);
  ImportedScene scene(model.Write());
  EXPECT_EQ("", NotesFault(Json::Parse(R"({
    "notes": {
      "turning": {
        "kind": "text",
        "shown": true,
        "lines": [{"points": [[0, 0, 0], [0, 0, 9]], "colour": [0, 0, 0]}],
        "facing": [
          {"anchor": [0, 0, 9], "lines": [{"points": [[0, 0, 0], [5, 0, 0]], "colour": [0, 0, 0]}]},
          {
            "anchor": [0, 7, 9],
            "polygons": [{"points": [[0, 0, 0], [3, 0, 0], [0, 3, 0]], "colour": [0, 0, 0]}]
          }
        ]
      },
      "plain": {
        "kind": "text",
        "shown": true,
        "lines": [{"points": [[0, 0, 1], [4, 0, 1]], "colour": [0, 0, 0]}]
      }
    },
    "views": {"view of turning": {"notes": ["turning"]}, "view of plain": {"notes": ["plain"]}}
  })"), scene));
}

// A hundred sides that cross each other cut it into thousands of triangles.
TEST(Notes, HaveAnEndHoweverOftenTheirPolygonsCrossThemselves) {
  std::vector<PrcPoint> corners;
  // The remainders are taken in whole numbers before 1.0 makes them doubles, so all coordinates
  // lie between 0 and 100: corner 1 is (37, 53) and corner 2 is (47, 5). As 101 is prime, no two
  // of the corners share their y, so none coincide.
  for (int i = 0; i < 100; ++i) corners.push_back({i * i * 37 % 101 * 1.0, i * 53 % 101 * 1.0, 0});
  const auto drawing = std::make_shared<PrcDrawing>();
  const int polygons = 400;
  for (int i = 0; i < polygons; ++i) drawing->Polygon(corners);
  PrcModel model;
  PrcPart& part = model.AddPart();
  PrcMarkup& markup = part.markups.markups.Add<PrcMarkup>();
  markup.tessellation = drawing;
  part.markups.annotations.Add(PrcAnnotationItem(markup));
  model.AddOccurrence("root", part);
  const ImportedScene scene(model.Write());
  ASSERT_EQ(1u, scene.Meshes().size());
  // A polygon with 100 corners and no crossings needs 98 triangles. More than 100 for each, 40,000
  // in all, shows that the crossings were cut, and the upper limit of 400,000 keeps the work from
  // growing without bounds.
  EXPECT_GT(scene.Meshes()[0]->faceCount, polygons * 100);
  EXPECT_LT(scene.Meshes()[0]->faceCount, polygons * 1000);
}
