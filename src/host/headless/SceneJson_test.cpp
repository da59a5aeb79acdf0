/*
 * Checks the JSON text of small scenes built through the plug-in's interface: how metadata of
 * several types is written, and that a tree of 20000 levels gets through the walk and the writer.
 */
#include "host/headless/SceneJson.h"

#include <gtest/gtest.h>

#include "host/scene/GetMeta.h"
#include "tests/support/WrittenText.h"

using namespace headless;

namespace {

std::string Json(Scene& scene) {
  return WrittenText([&](std::FILE* file) { WriteJson(file, {}, L"", scene); });
}

}  // namespace

// The plug-in's own variants are read by their words alone.
TEST(HeadlessJson, ShowsMetadata) {
  Scene scene;
  e3_NODE* node = scene.CreateNode(0, 0, nullptr);
  e3_var basic = GetMeta(node, "Basic", 1);
  *basic.At("Colour") = L"r\u00f6t \"7\"";
  *basic.At("broken") = "a\xFFz";
  *basic.At("count") = -5;
  *basic.At("length") = 0.1;
  *basic.At("list")->At(0) = 7;
  *basic.At("new") = true;
  // The keys come out sorted without regard to case, not in the order in which they were set. The
  // byte FF is not valid UTF-8 and becomes the replacement character.
  EXPECT_NE(std::string::npos, Json(scene).find(R"("metadata": {
        "Basic": {
          "broken": "a)" "\uFFFD" R"(z",
          "Colour": "röt \"7\"",
          "count": -5,
          "length": 0.1,
          "list": [
            7
          ],
          "new": true
        }
      },)")) << Json(scene);
}

TEST(HeadlessJson, WritesTreesOfAnyDepth) {
  Scene scene;
  e3_NODE* parent = scene.CreateNode(0, 0, nullptr);
  for (int depth = 1; depth < 20000; ++depth) {
    e3_NODE* child = scene.CreateNode(0, 0, nullptr);
    child->AddChild(parent);   // from below, so that no search goes up
    parent = child;
  }
  EXPECT_NE(std::string::npos, Json(scene).find("\"number\": 19999"));
}
