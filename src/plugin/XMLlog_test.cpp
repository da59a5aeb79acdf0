/*
 * Imports a small model, adds a camera and compares the whole trace of the scene with the expected
 * text. Log runs initXMLlog and endXMLlog on a captured stream and strips what varies, so the test
 * can compare complete documents.
 */
#include "plugin/XMLlog.h"

#include <gtest/gtest.h>

#include <regex>

#include "plugin/QvNuvoGlobalHelper.h"
#include "plugin/SceneNodes.h"
#include "tests/support/CommaLocale.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/PrcModel.h"
#include "tests/support/WrittenText.h"

// The log of the current scene, without what differs each time, and without the rows of matrices
// that turn.
static std::string Log(bool active) {
  const std::string text = WrittenText([&](std::FILE* stream) {
    initXMLlog(active, stream, L"nuts & \"bolts\".prc");
    QvNuvoGlobalHelper helper;
    helper.tessellations = 1;
    endXMLlog(&helper);
  });
  // Holds after both kinds of run: endXMLlog clears the flag of an active log, and an inactive one
  // never sets it.
  EXPECT_FALSE(bActiveLogfile());
  // Of each matrix only row 3, the translation, stays in the text.
  return std::regex_replace(text, std::regex("( ptr| elapsed| a[0-2]_[0-3])=\"[^\"]+\""), "");
}

TEST(XMLlog, DescribesTheSceneOfAnImport) {
  // Numbers must keep their decimal point under a locale that writes a comma.
  const CommaLocale comma;
  PrcModel model;
  PrcPart& part = model.AddPart();
  PrcMesh& mesh = part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}});
  mesh.ids.prc = 0;
  mesh.name = "a<b";
  // Covers two paths of the escaping: the line break becomes &#10; and the control character
  // U+FFFD.
  mesh.attributes = {{"Author", {"Ann\nBob\x01"}}};
  PrcOccurrence& root = model.AddOccurrence("Bolt.3", part);
  root.ids.prc = 0;
  root.placement = PrcPlacement::At({0.5, 0, 0});
  ImportedScene scene(model.Write());
  initScene(&scene.Scene());
  e3_NODE* camera = scene.Scene().CreateNode(0, 0, "e3_camera");
  camera->SetName(L"front");
  // The camera refers to the first node, hence the name Bolt.3 in its element.
  camera->object->SetParam(kParamCamera, e3_Address(scene.Scene().firstNode), kValueNone);
  EXPECT_EQ("", Log(/*active=*/false));
  EXPECT_EQ(
      R"(<?xml version="1.0" encoding="UTF-8"?>
<QUILMAR_SESSION file="nuts &amp; &quot;bolts&quot;.prc">
<E3_NODES_TREE>
<NODE name="Bolt.3" nameID="Bolt.3" param_steptype="1" steptypename="ProductOccurence" e3type="2" visibility="1">
 <MATRIX a3_0="0.500000" a3_1="0.000000" a3_2="0.000000" a3_3="1.000000">
</MATRIX>
<NODE name="a&lt;b3" nameID="a&lt;b3" param_steptype="7" steptypename="PolyBrepModel" e3type="2" visibility="1" geometry="0" geometry_compressed="0" tessellation="1" tessellation_compressed="0" tessellation_computed="0">
<E3MESH pointcount="3" facecount="1" ncount="1" hasNfaces="1">
</E3MESH>
 <MATRIX a3_0="0.000000" a3_1="0.000000" a3_2="0.000000" a3_3="1.000000">
</MATRIX>
<ATTRIBUTE Name="Author" Value="Ann&#10;Bob)"
      "\uFFFD"
      R"("/></NODE>
</NODE>
<NODE name="front" nameID="front" e3type="2" visibility="1">
<E3CAMERA e3type="2" name="Bolt.3"></E3CAMERA>
 <MATRIX a3_0="0.000000" a3_1="0.000000" a3_2="0.000000" a3_3="1.000000">
</MATRIX>
</NODE>
</E3_NODES_TREE>
<STATS_E3  Nodes="1" Meshes="1" Sprites="0" Cameras="1"></STATS_E3>
<STATS_COUNTER  Geometries_count="0" Compressed_Geometries_count="0" Faceted_count="1" Compressed_Faceted_count="0"/>
<STATS_PRC Memory_used="0" Peak_memory_used="0" Virtual_memory_used="0" Peak_virtual_memory_used="0"/>
</QUILMAR_SESSION>
)",
      Log(/*active=*/true));
  // The scene is a local object, so it must not stay the current one after the test.
  initScene(nullptr);
}
