// A file that was read, changed in code, and shown.
#include <gtest/gtest.h>

#include "foundation/QvScopedValue.h"
#include "host/headless/Camera.h"
#include "host/scene/GetMeta.h"
#include "plugin/ProcessModelFile.h"
#include "plugin/QvNuvoCascadedAttributes.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "plugin/QvPMITessellationBuilder.h"
#include "plugin/SceneNodes.h"
#include "prc/graphics/QvCamera.h"
#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvFilter.h"
#include "prc/graphics/QvLinePattern.h"
#include "prc/graphics/QvMaterialGeneric.h"
#include "prc/graphics/QvSceneDisplayParameters.h"
#include "prc/graphics/QvView.h"
#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvPartDefinition.h"
#include "prc/model/QvRepresentationItem.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/ModelReader.h"
#include "tests/support/PrcModel.h"

namespace {

// The filter carries a list of just one layer, and being active it takes effect without anything
// else selecting it.
void HideLayer(QvProductOccurence& occurence, unsigned short layer) {
  const QvPtr<QvFilter> filter = new QvFilter(L"fewer layers", /*active=*/true);
  filter->LayerFilterItem().SetLayers(QvTArray<unsigned short>(1, &layer));
  occurence.AddDisplayFilter(filter);
}

void AddView(QvProductOccurence& occurence, const QvgVector3d& eye) {
  const QvPtr<QvView> view = new QvView;
  view->SetNameVal(L"from above.");  // names end in an identifier, here none
  view->SetSceneDisplayParameters(new QvSceneDisplayParameters);
  view->SceneDisplayParameters()->SetCamera(
      new QvCamera(eye, /*lookAt=*/{0, 0, 0}, /*up=*/{0, 1, 0}, 0.5, 0.5, /*aspectRatio=*/1,
                   /*zNear=*/0, /*zFar=*/100, /*zoomFactor=*/1, /*orthographic=*/false));
  occurence.ViewsData().Add(view);
}

// The material goes into the session first, because the style refers to it by the index returned.
// The item in turn keeps only the index of the style, so the colour can be found only through the
// session.
void Paint(QvRepresentationItem& item, const QvRgbColor& color) {
  const QvPtr<QvMaterialGeneric> paint = new QvMaterialGeneric;
  paint->Set(color, color, {}, {}, /*shininess=*/0, 1, 1, 1, 1);
  const unsigned int material = thepStepSession->Materials().Insert(paint, nullptr);
  const QvPtr<QvCategory1LineStyle> style =
      new QvCategory1LineStyle(static_cast<int>(material), /*isMaterial=*/true, Solid(),
                               /*width=*/1, 255, /*transparencyDefined=*/false);
  item.Source()->Graphics().SetInitialLineAttr(thepStepSession->InsertLineStyle(style, nullptr));
}

// The title comes out as the key of the metadata and the text given to the constructor as its
// value.
void Describe(QvRepresentationItem& item) {
  QvModellerAttribute state("checked");
  state.SetAttributeTitle(L"State");
  item.AddModellerAttribute(state);
}

}  // namespace

TEST(ChangedModel, ShowsEachChange) {
  PrcModel file;
  PrcPart& part = file.AddPart();
  // Both meshes have the same shape and differ in name and layer, so hiding layer 7 must touch the
  // screw alone.
  for (const unsigned layer : {1u, 7u}) {
    PrcMesh& mesh = part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}});
    mesh.name = layer == 1 ? "plate" : "screw";
    mesh.graphics.layer = layer;
  }
  file.AddOccurrence("root", part);
  const ModelReader read(file.Write(), /*namesAsInImport=*/true);
  ASSERT_TRUE(read.isRead);
  QvProductOccurence& root = *read.Occurence(0, 0);
  // The plate was added first and is therefore item 0. This and the root are references into the
  // model, which must outlive them.
  QvRepresentationItem& plate = *root.Part()->RepresentationItems()[0];
  HideLayer(root, 7);
  AddView(root, {0, 0, 50});
  Paint(plate, {0, 1, 0});
  Describe(plate);

  headless::Host host;
  headless::Scene scene;
  // The host is registered before a scene is set and nodes are made in it.
  E3DLLFunc(kMessageRegister, &host, 1);
  initScene(&scene);
  {
    // Helper and builder are locals that static pointers refer to during the import. Locals are
    // destroyed in reverse order, so each scoped value ends before the object it points to.
    QvNuvoGlobalHelper helper;
    const QvScopedValue current(QvNuvoCascadedAttributes::stm_psGlobalHelper, &helper);
    QvPMITessellationBuilder builder(*read.model);
    const QvScopedValue currentBuilder(QvNuvoCascadedAttributes::stm_psPMITessellationBuilder,
                                       &builder);
    ProcessModelFile(*read.model, QvNuvoCascadedAttributes(), /*scale=*/0);
  }
  // The scene is a local too, so it is taken back before it goes.
  initScene(nullptr);

  // Only the screw carries a mark, and the view has lost the final dot of its name.
  EXPECT_EQ("root\n  plate\n  screw!\n  root.PRODUCT VIEWS\n    from above\nfrom above.\n",
            Tree(scene));
  for (e3_NODE* node : scene.nodes) {
    // The screw was neither painted nor described, so the checks below would fail on it.
    if (node->style & kStyleHidden) continue;
    if (const auto* mesh = static_cast<headless::Mesh*>(node->GetObject(kClassMesh))) {
      // Materials of single faces go before the one of the whole mesh.
      e3_MATERIAL* material = mesh->faceMaterials ? mesh->faceMaterials[0] : mesh->material;
      EXPECT_EQ(1, material->GetDiffuse().y);
      e3_varObject* metadata = nullptr;
      GetMeta(node, "Basic", /*add=*/0).copy_to(metadata);
      // The pointer is used right after, so a missing entry must end the test here.
      ASSERT_TRUE(metadata);
      EXPECT_STREQ("State", metadata->KeyAt(0, nullptr));
      EXPECT_STREQ("checked", metadata->ValueAt(0)->c_str());
    } else if (e3_GENERIC* camera = node->GetObject(kClassCamera)) {
      // The eye was placed at a height of 50.
      EXPECT_EQ(50, static_cast<headless::Camera*>(camera)->position->z);
    }
  }
}
