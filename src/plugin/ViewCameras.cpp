// Cameras of views, and the frames around their notes.
#include "plugin/ViewCameras.h"

#include <algorithm>
#include <cfloat>
#include <cmath>
#include <functional>

#include "foundation/QvMatrix.h"
#include "geometry/analytic/QvgPlane.h"
#include "host/scene/MATRIX3D.h"
#include "plugin/HostPoints.h"
#include "plugin/LinePatterns.h"
#include "plugin/MeshAssembly.h"
#include "plugin/QvPMITessellationBuilder.h"
#include "plugin/SceneNodes.h"
#include "prc/graphics/QvCamera.h"
#include "prc/graphics/QvSceneDisplayParameters.h"
#include "prc/graphics/QvView.h"
#include "prc/model/QvModelFile.h"
#include "prc/reading/QvUniqueNameForPdf.h"

static QvgVector3d stTurned(const QvMatrix& place, const QvgVector3d& direction) {
  QvgVector3d turned;
  place.TransformScaled(direction, turned, /*withTranslation=*/false);
  turned.normalize();
  return turned;
}

// The point that tells the host where the top is.  In single precision one that is a unit away
// would tilt the picture far from the origin, or be the eye itself.
static plain::POINT3D stAbove(const QvgVector3d& eye, const QvgVector3d& up) {
  return ToHost(eye + up * std::max(1.0, eye.length() / 1000));
}

using Box = std::function<BOX3D()>;  // of all that a view shows; not every camera needs it

// The camera as the file has it.  False, with nothing done, when it is damaged.
static bool stFitToCamera(e3_CAMERA& camera, const QvCamera& stored, const QvMatrix& place,
                          const Box& boxOfView) {
  const QvgVector3d position = place * stored.Location(), target = place * stored.LookAt();
  const double distance = position.Distance(target);
  if (!(position.length() <= FLT_MAX && distance <= FLT_MAX)) return false;
  // Depths and the extent of a parallel view are lengths, too.
  const double scale = place.ScaleUniform();
  camera.SetPosition(ToHost(position));
  camera.SetTarget(ToHost(target));
  camera.SetUpPoint(stAbove(position, stTurned(place, stored.Up())));
  camera.SetNearFar(static_cast<float>(stored.ZNear() * scale),
                    static_cast<float>(stored.ZFar() * scale));
  camera.SetOrthographic(stored.IsOrthographic());

  double zoomed = distance / 2;
  if (stored.IsOrthographic()) {
    double half = std::min(stored.XFov(), stored.YFov()) * scale;
    if (!(half > 0)) half = boxOfView().Width().Length() / 2.0;
    zoomed = 2 * half;
  } else {
    camera.SetFieldOfView(static_cast<float>((stored.XFov() + stored.YFov()) * 0.5));
  }
  if (zoomed > 0) camera.SetZoomFactor(static_cast<float>(1 / zoomed));
  return true;
}

// Looks straight at a plane, from where all that the view shows is in the picture.  False, with
// nothing done, when the place flattens the plane to a line.
static bool stLookAtPlane(e3_CAMERA& camera, const QvgAxis2Placement& plane, const QvMatrix& place,
                          const Box& boxOfView) {
  constexpr float kFieldOfView = 0.61086524f;  // 35 degrees
  constexpr double kHalfAngle = 0.3054326167330146;
  const QvgVector3d up = stTurned(place, plane.GetYDirection());
  QvgVector3d away = stTurned(place, plane.GetXDirection()) * up;
  if (QvFailed(away.normalize())) return false;
  // In a mirrored place that is the back, where the part hides the notes that lie on it.
  if (away.dot(stTurned(place, plane.GetZDirection())) < 0) away = -away;

  const BOX3D box = boxOfView();
  const double size = box.Width().Length();
  const double distance = size > 0 ? size / std::sin(kHalfAngle) * std::cos(kHalfAngle) : 1;
  const double nearer = distance / 1.7f;
  const QvgVector3d centre = FromHost(box.Center()), position = centre + away * nearer;
  camera.SetPosition(ToHost(position));
  camera.SetTarget(ToHost(centre));
  camera.SetZoomFactor(static_cast<float>(2 / nearer));
  camera.SetFieldOfView(kFieldOfView);
  camera.SetUpPoint(stAbove(position, up));
  return true;
}

// Views are listed by the names of their cameras, without the identifier that the reader appends to
// the name of every view that has one.  A view without a name has none to give.
static void stNameCamera(e3_NODE& node, const QvView& view) {
  QvString name(std::wstring(NameForNode(view.NameVal())).c_str()), ownName;
  QvSArray<QvUniqueIdForPdf> ids;
  // "Detail 2.1" may be all the file's own.
  if (QvUniqueNameForPdf::RetrieveIdsFromUniqueName(name, ids, &ownName) &&
      ids[0].Type() == kPrcView) {
    name = ownName;
  }
  if (!name.IsEmpty()) setName(node, name);
}

static e3_CAMERA* stCameraOf(e3_NODE* node) {
  return node ? static_cast<e3_CAMERA*>(node->GetObject(kClassCamera)) : nullptr;
}

static bool stAddSection(e3_CAMERA& camera, const QvgPlane& plane, const QvMatrix& place) {
  QvMatrix matrix;
  plane.GetTransform().GetAxis2Placement().GetMatrix(matrix);
  return camera.AddSection(MatrixToE3Matrix(place * matrix));
}

bool QvPMITessellationBuilder::BuildCrossSection(e3_NODE* node, const QvView* view,
                                                 const QvMatrix& place) {
  e3_CAMERA* const camera = stCameraOf(node);
  if (!camera || !view || !view->Plane() || !view->SceneDisplayParameters()) return false;
  const unsigned int count = view->SceneDisplayParameters()->ClippingPlanes().GetSize();
  for (unsigned int i = 0; i < count; ++i) stAddSection(*camera, *view->Plane(), place);
  return true;
}

e3_NODE* QvPMITessellationBuilder::BuildPMIView(const QvView& view, e3_NODE& viewNode,
                                                const QvMatrix& place,
                                                const ChangesOfView& changes) {
  e3_NODE* node = getScene()->CreateNode(0, 0, "e3_camera");
  e3_CAMERA* const camera = stCameraOf(node);
  if (!camera) return nullptr;
  camera->SetParam(kParamCamera, e3_Address(&viewNode), kValueNone);
  viewNode.SetParam(kParamCamera, e3_Address(camera), kValueNone);
  stNameCamera(*node, view);

  const auto boxOfView = [&] { return BoxOfView(changes); };
  bool isPlaced = false;
  if (const QvPtr<QvSceneDisplayParameters>& scene = view.SceneDisplayParameters()) {
    if (scene->ClippingPlanes().GetSize() > 0 && scene->ClippingPlanes()[0]) {
      stAddSection(*camera, *scene->ClippingPlanes()[0], place);
    }
    QvMatrix world;
    world.SetTransfoScale(m_scale, m_scale, m_scale);
    isPlaced = scene->Camera() &&
               stFitToCamera(*camera, *scene->Camera(), scene->IsAbsolute() ? world : place,
                             boxOfView);
  }
  if (!isPlaced) {
    const bool hasPlane = view.AnnotationView() && view.Plane();
    if (!hasPlane || !stLookAtPlane(*camera, view.Plane()->GetTransform(), place, boxOfView)) {
      camera->SetParam(kParamCameraTarget, 0, kValueInt);
    }
    camera->SetOrthographic(true);
  }
  camera->SetParam(kParamCameraActive, 1, kValueInt);
  return node;
}

// All lines in green.
static bool stColorFrame(e3_MESH& mesh) {
  if (!mesh.AllocateLineColors()) return false;
  std::fill_n(mesh.lineColors, mesh.lineCount, plain::POINT3D{0, 1, 0});
  mesh.UpdateBox();
  return true;
}

e3_MESH* QvPMITessellationBuilder::CreateMeshForViewWithBox(const QvView& view,
                                                            const Boxes& boxes) {
  if (!view.Plane()) return nullptr;
  const QvgAxis2Placement& plane = view.Plane()->GetTransform();
  QvgAxis2Placement toPlane;
  if (QvFailed(plane.Inverted(toPlane))) return nullptr;
  QvgBoundingBox notes;  // in the plane
  for (QvgBoundingBox box : boxes) {
    box.Transform(toPlane, nullptr);
    if (box.IsValid()) notes.Union(box);
  }
  const double width = notes.Diagonal().x, height = notes.Diagonal().y;
  const double margin = 0.1 * std::hypot(width, height);
  if (!notes.IsValid() || !(margin > 0 && margin <= FLT_MAX)) return nullptr;
  Frame& known = m_frames[&view];
  if (known.mesh && known.notes.Min() == notes.Min() && known.notes.Max() == notes.Max()) {
    return known.mesh.get();
  }

  HostPtr<e3_MESH> mesh = CreateMeshObject();
  if (!mesh || !mesh->AllocateVertices(4) || !mesh->AllocateLines(4)) return nullptr;
  const double left = notes.Min().x - margin, right = notes.Max().x + margin;
  const double low = notes.Min().y - margin, high = notes.Max().y + margin;
  const QvgVector3d corners[] = {
      {left, high, 0}, {right, high, 0}, {right, low, 0}, {left, low, 0}};
  for (int i = 0; i < 4; ++i) {
    QvgVector3d corner;
    plane.TransformPoint(corners[i], corner);
    if (!(corner.length() <= FLT_MAX)) return nullptr;  // the host could not hold it
    mesh->vertices[i] = ToHost(corner);
    mesh->lines[i] = {{i, (i + 1) % 4}};
  }
  QvTArray<float> pattern;
  pattern.Add(3);
  pattern.Add(2);
  HostPtr<e3_MESH> dashed = CreateLinePattern(*mesh, pattern, m_model.Unit());
  if (dashed) mesh = std::move(dashed);
  if (!stColorFrame(*mesh)) return nullptr;
  known = {notes, std::move(mesh)};
  return known.mesh.get();
}

// Zero for a vector that is hardly longer.
static QvgVector3d stUnit(const QvgVector3d& vector) {
  const double length = vector.length();
  return length > 1e-6 ? vector / length : QvgVector3d();
}

void s_GetVup(const QvgVector3d& eye, const QvgVector3d& target, QvgVector3d& up) {
  const QvgVector3d forward = stUnit(target - eye);
  up = stUnit(forward * stUnit(QvgVector3d(0, 1, 0) * forward));
}

void s_ProcessCameraMatrix(MATRIX3D& result, const QvgVector3d& eye, const QvgVector3d& target,
                           const QvgVector3d& up) {
  const QvgVector3d forward = stUnit(target - eye), right = forward * stUnit(up);
  const QvgVector3d x = stUnit(right), y = stUnit(right * forward);
  QvTArray<double> rows;
  for (const QvgVector3d& row : {x, y, forward, eye}) {
    for (int i = 0; i < 3; ++i) rows.Add(row[i]);
  }
  result = MATRIX3D(rows.begin(), 12);
}
