/*
 * Tests the scene's boxes, templates and tree, and the growing of a mesh's arrays. The helpers
 * give each node a single point and move it along x alone, so that an expected box or position is
 * a simple sum of the moves above it.
 */
#include "host/headless/Scene.h"

#include <gtest/gtest.h>

#include "host/headless/Matrix.h"
#include "host/headless/Mesh.h"

using namespace headless;

namespace {

// The translation stands in the last row, as row vectors need it.
plain::MATRIX3D Move(double x) {
  plain::MATRIX3D matrix;
  matrix.m[3][0] = x;
  return matrix;
}

// A node that holds one point, x to the right of its parent's origin.
Node& AddPoint(Scene& scene, double x) {
  auto* node = static_cast<Node*>(scene.CreateNode(0, 0, nullptr));
  auto* mesh = static_cast<e3_MESH*>(scene.CreateObject("e3_mesh"));
  mesh->AllocateVertices(1);
  node->SetObject(mesh);
  // The node holds the mesh by now, so the reference from CreateObject is given back.
  mesh->Release();
  node->SetMatrix(Move(x));
  return *node;
}

// Gives the extent along x as whole numbers, or "none" if nothing counted.
std::string Box(Scene& scene, int mode) {
  plain::BOX3D box;
  if (!scene.GetBoundingBox(box, {}, 0, mode)) return "none";
  return std::to_string(int(box.min.x)) + ".." + std::to_string(int(box.max.x));
}

}  // namespace

TEST(HeadlessScene, BoxesCountWhatTheModeAsksFor) {
  Scene scene;
  EXPECT_EQ("none", Box(scene, kBoxShown));
  Node& one = AddPoint(scene, 1);
  Node& ten = AddPoint(scene, 10);
  Node& below = AddPoint(scene, 100);
  ten.AddChild(&below);
  // The lowest node is at 10 + 100, because it hangs under the one at 10.
  EXPECT_EQ("1..110", Box(scene, kBoxShown));

  ten.Show(false);
  // Hiding the node at 10 takes the one below it out of the box as well.
  EXPECT_EQ("1..1", Box(scene, kBoxShown));
  EXPECT_EQ("none", Box(scene, kBoxMarked));
  below.style |= kStyleMark;   // the mark alone decides, although a node above is hidden
  EXPECT_EQ("110..110", Box(scene, kBoxMarked));

  // This node is visible, but its style keeps it out, or the box would reach to 1000.
  AddPoint(scene, 1000).style |= kStyleNoFit;
  EXPECT_EQ("1..1", Box(scene, kBoxShown));

  // What turns about an anchor stands there, and nodes below it do not move along.
  one.SetAnchor(Move(5));
  one.AddChild(&AddPoint(scene, 1));
  // The anchored node's own point is at 1 + 5 = 6, while its child stays at 1 + 1 = 2.
  EXPECT_EQ("2..6", Box(scene, kBoxShown));
}

TEST(HeadlessScene, TemplatesRestoreWhatTheyRecorded) {
  Scene scene;
  Node& node = AddPoint(scene, 0.1);
  Node& other = AddPoint(scene, 7);
  // 255 stands for no template yet: recording makes a new one and writes its number back.
  unsigned char first = 255;
  node.RecordState(&first, true);
  EXPECT_EQ(1, first);

  unsigned char second = 0;
  // The second template starts from the first; recording the node again changes only the second,
  // as the two restores show.
  ASSERT_TRUE(scene.NewTemplate(second, first));
  node.Show(false);
  node.SetMatrix(Move(2));
  node.RecordState(&second, true);
  scene.RestoreTemplate(first);
  EXPECT_FALSE(node.style & kStyleHidden);
  EXPECT_TRUE(Same(Move(0.1), node.GetMatrix()));
  scene.RestoreTemplate(second);
  EXPECT_TRUE(node.style & kStyleHidden);
  EXPECT_TRUE(Same(Move(2), node.GetMatrix()));
  EXPECT_TRUE(Same(Move(7), other.GetMatrix()));   // no template knows it

  e3_COLLECTION* shown = scene.GetTemplateNodes(first);
  ASSERT_EQ(1, shown->GetCount());
  EXPECT_EQ(&node, shown->At(0));
  shown->Release();
}

TEST(HeadlessScene, TemplateNumbersEndAndAreFreedAgain) {
  Scene scene;
  unsigned char id = 0;
  // The numbers 1 to 254 can be given out. 0 is passed as the source where there is none, and 255
  // is what a failed call leaves in id.
  for (int number = 1; number <= 254; ++number) {
    ASSERT_TRUE(scene.NewTemplate(id, 0));
    ASSERT_EQ(number, id);
  }
  EXPECT_FALSE(scene.NewTemplate(id, 0));
  EXPECT_EQ(255, id);
  const unsigned char freed = 17;
  EXPECT_TRUE(scene.DeleteTemplate(&freed));
  EXPECT_TRUE(scene.NewTemplate(id, 0));
  // With all the others in use, the freed number is the only one that can come back.
  EXPECT_EQ(17, id);
}

TEST(HeadlessScene, KeepsItsTreeWholeWhenNodesMove) {
  Scene scene;
  Node& a = AddPoint(scene, 1);
  Node& b = AddPoint(scene, 2);
  Node& c = AddPoint(scene, 3);
  EXPECT_TRUE(a.AddChild(&b));
  EXPECT_TRUE(b.AddChild(&c));
  EXPECT_FALSE(c.AddChild(&a));   // a ring
  // The moves add up along the chain: 1 + 2 + 3.
  EXPECT_EQ(6, c.GetWorldMatrix().m[3][0]);

  EXPECT_TRUE(a.AddChild(&c));   // now beside b
  // A node that is added again leaves its old parent and goes last under the new one.
  EXPECT_EQ(&c, b.nextSibling);
  EXPECT_EQ(nullptr, b.firstChild);

  c.AddRef();   // a plug-in may hold what the scene no longer has
  EXPECT_TRUE(scene.RemoveNode(&a));
  // Removing a node takes everything below it along, here b and c.
  EXPECT_EQ(0, scene.nodes.count);
  EXPECT_EQ(nullptr, scene.firstNode);
  EXPECT_FALSE(scene.RemoveNode(&c));
  c.Release();
}

TEST(HeadlessMesh, GrowingKeepsWhatIsThereAndClearsTheRest) {
  Scene scene;
  auto* mesh = static_cast<e3_MESH*>(scene.CreateObject("e3_mesh"));
  ASSERT_TRUE(mesh->AllocateFaces(2));
  ASSERT_TRUE(mesh->EnableFaceNormals());
  // Each round fills the last face, grows by one, then checks that the filled face is still there
  // and the new one is zero. Growing in single steps up to 2000 meets every point at which the
  // arrays may have to move.
  for (int count = 2; count < 2000; ++count) {
    mesh->faces[count - 1].SetPoints(count, count, count);
    mesh->faceNormals[count - 1].SetPoints(-count, 0, 0);
    ASSERT_TRUE(mesh->AllocateFaces(count + 1));
    ASSERT_EQ(count, mesh->faces[count - 1].points[2]);
    ASSERT_EQ(-count, mesh->faceNormals[count - 1].points[0]);
    ASSERT_EQ(0, mesh->faces[count].points[0]);
    ASSERT_EQ(0, mesh->faceNormals[count].points[0]);
  }
  // Growing must not create an array that was not enabled.
  EXPECT_EQ(nullptr, mesh->faceColors);

  EXPECT_EQ(-1.0f, mesh->GetSmoothAngle());
  mesh->SetSmoothAngle(0.5f);
  e3_MESH* clone = mesh->Clone(4);
  mesh->faces[5].points[0] = 77;
  // Face 5 was filled when the count was 6. The change to 77 comes after the cloning, so a 6 here
  // proves that the clone has its own faces.
  EXPECT_EQ(6, clone->faces[5].points[0]);
  EXPECT_EQ(0.5f, clone->GetSmoothAngle());
  clone->Release();

  // A negative count is refused and leaves the mesh as it was.
  EXPECT_FALSE(mesh->AllocateFaces(-1));
  EXPECT_EQ(2000, mesh->faceCount);
  mesh->Release();
}
