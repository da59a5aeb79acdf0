/*
 * Writes scene records with the markup helpers, reads them back through Deserialize2 and compares
 * the result with what was written. One record has every part filled and is read in several file
 * versions; others hold entries that the scene must leave out. The last test needs no record: it
 * builds a scene by its setters and checks that copies share nothing that can be changed.
 */
#include "prc/graphics/QvSceneDisplayParameters.h"

#include <gtest/gtest.h>

#include "geometry/analytic/QvgPlane.h"
#include "prc/graphics/QvCamera.h"
#include "prc/graphics/QvLight.h"
#include "tests/support/PrcMarkup.h"
#include "tests/support/RecordReader.h"

namespace {

// A scene with everything, in a file whose styles 1 and 2 are the session's 7 and 8.
int Read(const PrcScene& record, unsigned version, QvSceneDisplayParameters& scene) {
  PrcWriter out(version);
  record.WriteBody(out);
  // A marker behind the record. Reading these eight bits back right after the scene shows that
  // Deserialize2 took neither a bit too many nor one too few.
  out.Char(0xA5);
  RecordReader reader(out.Bytes(), version);
  // Maps the file's styles to the session's: number 1 in the file becomes 7 and number 2 becomes
  // 8.
  for (const int style : {7, 8}) reader.Helper().GraphicsMaps().LineStyles().Add(style);
  // A failed read ends here, since the reader's position says nothing then.
  if (!scene.Deserialize2(reader)) return 0;
  unsigned next = 0;
  EXPECT_EQ(1, reader->get_bits(8, &next));
  EXPECT_EQ(0xA5u, next);
  return 1;
}

// The background style is not set here, so that the test also sees a style that is absent.
PrcScene Everything() {
  PrcScene scene;
  scene.active = scene.absolute = true;
  for (const unsigned kind : {731, 732, 733, 734}) {
    PrcLight light(kind);
    light.ambient = 0;  // none
    // Numbers in the file are one higher than the index, with 0 for none: 4 is expected as index
    // 3, and the ambient 0 above as -1.
    light.diffuse = 4;
    light.location = {1, 2, 3};
    light.attenuation = {4, 5, 6};
    light.direction = {7, 8, 9};
    light.intensity = 0.5;
    light.fallOffAngle = 0.25;
    light.fallOffExponent = 2;
    scene.lights.Add(light);
  }
  scene.camera = PrcCamera();
  scene.camera->orthographic = true;
  scene.camera->xFov = 0.75;
  scene.camera->zoomFactor = 3;
  scene.rotationCentre = PrcPoint{1, 1, 1};
  scene.clippingPlanes.Add<PrcPlane>().placement = PrcPlacement::At({0, 0, 5});
  scene.defaultStyle = 1;
  // Style 3 has no partner among the two that Read maps, so the second entry must come out as
  // 0xFFFF.
  scene.stylesOfTypes = {{237, 2}, {238, 3}};
  return scene;
}

}  // namespace

TEST(QvSceneDisplayParameters, AreReadToTheirLastBit) {
  // Two pairs around the versions where the format grows: intensity is expected from 8030 on, the
  // absolute flag from 8137 on.
  for (const unsigned version : {8029u, 8030u, 8136u, 8137u}) {
    SCOPED_TRACE(version);
    QvSceneDisplayParameters scene;
    ASSERT_EQ(1, Read(Everything(), version, scene));
    EXPECT_TRUE(scene.IsActive());
    EXPECT_EQ(version > 8136, scene.IsAbsolute());

    ASSERT_EQ(4u, scene.Lights().GetSize());
    // The casts rely on the order in which Everything adds its lights: third the directional one,
    // fourth the spot.
    const auto& directional = static_cast<const QvDirectionalLight&>(*scene.Lights()[2]);
    const auto& spot = static_cast<const QvSpotLight&>(*scene.Lights()[3]);
    EXPECT_EQ(-1, spot.AmbientColorIndex());
    EXPECT_EQ(3, spot.DiffuseColorIndex());
    // Version 8029 has no intensity to give, so the default 1.0 stands instead of the 0.5 in the
    // markup.
    EXPECT_EQ(version > 8029 ? 0.5 : 1.0, directional.Intensity());
    EXPECT_EQ(QvgVector3d(7, 8, 9), directional.Direction());
    EXPECT_EQ(QvgVector3d(1, 2, 3), spot.Location());
    EXPECT_EQ(6, spot.QuadraticAttenuation());
    EXPECT_EQ(2, spot.FallOffExponent());

    EXPECT_TRUE(scene.Camera()->IsOrthographic());
    EXPECT_EQ(0.75, scene.Camera()->XFov());
    EXPECT_EQ(3, scene.Camera()->ZoomFactor());
    EXPECT_EQ(QvgVector3d(1, 1, 1), scene.RotationCenter());
    ASSERT_EQ(1u, scene.ClippingPlanes().GetSize());
    EXPECT_EQ(5, scene.ClippingPlanes()[0]->GetTransform().GetLocation().z);

    EXPECT_EQ(0xFFFF, scene.BackgroundStyleIndex());
    EXPECT_EQ(7, scene.DefaultStyleIndex());
    ASSERT_EQ(2u, scene.DefaultStyleIndexesPerType().GetSize());
    EXPECT_EQ(237u, scene.DefaultStyleIndexesPerType()[0].type);
    EXPECT_EQ(8, scene.DefaultStyleIndexesPerType()[0].style);
    EXPECT_EQ(0xFFFF, scene.DefaultStyleIndexesPerType()[1].style) << "the file has no third";
  }
}

// In both lists the entry that yields nothing comes first. A count of one therefore shows that it
// was passed over and that the entry behind it was still read.
TEST(QvSceneDisplayParameters, LackWhatNobodyKnows) {
  PrcScene record;
  record.lights.Add(PrcCustomRecord(739));  // of a newer writer, without data
  record.lights.Add<PrcLight>();
  record.clippingPlanes.Add(PrcCustomRecord(0));  // none
  record.clippingPlanes.Add<PrcPlane>();
  QvSceneDisplayParameters scene;
  ASSERT_EQ(1, Read(record, 8137, scene));
  EXPECT_EQ(1u, scene.Lights().GetSize());
  EXPECT_EQ(1u, scene.ClippingPlanes().GetSize());
  EXPECT_FALSE(scene.Camera());
  EXPECT_FALSE(scene.RotationCenter());

}

TEST(QvSceneDisplayParameters, ClipByPlanesAlone) {
  PrcScene record;
  record.clippingPlanes.Add<PrcPlane>();
  // The sphere stands between two planes, so its data must be read to the end for the second plane
  // to be found. Two planes are left of three surfaces.
  record.clippingPlanes.Add(PrcCustomRecord(kPrcGeomSphere, [](PrcWriter& out) {
    out.Bit(false);  // no attributes and no name
    out.UInt(0);
    out.Bits(0, 2);  // neither moved nor with u and v exchanged
    out.Doubles({0, 0, 1, 1, 1, 1, 0, 0});
    out.Double(/*radius=*/2);
  }));
  record.clippingPlanes.Add<PrcPlane>();
  QvSceneDisplayParameters scene;
  ASSERT_EQ(1, Read(record, 8137, scene));
  EXPECT_EQ(2u, scene.ClippingPlanes().GetSize());
}

TEST(QvSceneDisplayParameters, AreCopiedWithAllThatTheyOwn) {
  QvSceneDisplayParameters scene;
  const QvgVector3d center(1, 2, 3);
  scene.SetRotationCenter(&center);
  scene.SetCamera(new QvCamera);
  scene.AddLight(nullptr);
  // `held` keeps a pointer of its own, so AddLight stores a clone; the lights made in place below
  // are taken over as they are.
  const QvPtr<QvSpotLight> held = new QvSpotLight(1, 2, 3, {0, 0, 1}, 0.5, 2);
  scene.AddLight(held);
  scene.AddLight(new QvLight);
  scene.AddLight(new QvDirectionalLight);
  scene.AddLight(new QvPointLight);
  EXPECT_EQ(0u, scene.AddClippingPlane(QvgPlane({0, 0, 5}, {1, 0, 0}, {0, 1, 0})));

  QvSceneDisplayParameters copy(scene);
  // From here on the copy alone is changed, and the checks on `scene` show that its centre and
  // camera stayed as they were.
  copy.SetRotationCenter(nullptr);
  copy.Camera()->SetIsOrthographic(true);
  static_cast<QvSpotLight&>(*copy.Lights()[0]).SetLocation({7, 8, 9});
  EXPECT_NE(&scene.ClippingPlane(0), &copy.ClippingPlane(0));
  EXPECT_EQ(5, copy.ClippingPlane(0).GetTransform().GetLocation().z);
  EXPECT_EQ(center, scene.RotationCenter());
  EXPECT_FALSE(scene.Camera()->IsOrthographic());

  // Assigns over a scene that is already filled. Four lights, not eight, show that the old ones
  // went, and the missing centre must clear the one that was set.
  scene = copy;
  EXPECT_FALSE(scene.RotationCenter());
  ASSERT_EQ(4u, scene.Lights().GetSize());
  const ELightType kinds[] = {kLightSpot, kLightAmbient, kLightDirectional, kLightPoint};
  for (int i = 0; i < 4; ++i) EXPECT_EQ(kinds[i], scene.Lights()[i]->LightType());
  const auto& spot = static_cast<const QvSpotLight&>(*scene.Lights()[0]);
  EXPECT_EQ(QvgVector3d(7, 8, 9), spot.Location());
  EXPECT_EQ(QvgVector3d(0, 0, 1), spot.Direction());
  EXPECT_EQ(QvgVector3d(), held->Location());
  // Index 1 lies outside only if the assignment replaced the one plane instead of adding a second.
  EXPECT_EQ(&copy.ClippingPlane(5), &scene.ClippingPlane(1)) << "all scenes share the default";
}
