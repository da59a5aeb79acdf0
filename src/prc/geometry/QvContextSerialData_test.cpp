/*
 * Checks the reading of exact geometry from three sides. The parameterized ExactBodies tests read
 * whole files and compare their bodies with recorded truths: first counts and kinds, then points
 * and normals, then the joints between edges. The ExactGeometry tests mostly work on a single
 * section, either unpacked from such a file by GeometrySection or composed bit by bit with
 * SectionWriter, and hand it to SectionReader. The last tests measure surfaces of another writer's
 * files against the formulas of the shapes that they should form.
 */
#include "prc/geometry/QvContextSerialData.h"

#include <gtest/gtest.h>
#include <zlib.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "brep/QvBrepData.h"
#include "brep/QvWireBody.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgProjectedPoint.h"
#include "geometry/shape/QvgSurface.h"
#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/model/QvBrepModel.h"
#include "prc/model/QvCurve.h"
#include "prc/model/QvFileStructure.h"
#include "prc/model/QvPartDefinition.h"
#include "tests/support/Bodies.h"
#include "tests/support/BodyTruths.h"
#include "tests/support/ModelReader.h"
#include "tests/support/PrcModel.h"
#include "tests/support/RecordReader.h"
#include "tests/support/Samples.h"

namespace {

// The items of a file's parts, in their order.
std::vector<QvRepresentationItem*> Items(const ModelReader& read) {
  std::vector<QvRepresentationItem*> items;
  for (const auto& part :
       const_cast<ModelReader&>(read).helper.GetHelperAtIndex(0)->PartDefinitions()) {
    const QvPtr<QvProductOccurence>& carrier = part.ProductOccurence();
    for (const auto& item : carrier->PartData()->RepresentationItems()) items.push_back(item);
  }
  return items;
}

// Both rolling-ball types share one name, so a comparison by name does not tell them apart.
const std::map<unsigned int, std::string> kKinds = {
    {kTypeGeomPlane, "plane"},
    {kTypeGeomCylinder, "cylinder"},
    {kTypeGeomCone, "cone"},
    {kTypeGeomSphere, "sphere"},
    {kTypeGeomTorus, "torus"},
    {kTypeGeomBSplineSurface, "spline surface"},
    {kTypeGeomSurfOfRevolution, "surface of revolution"},
    {kTypeGeomSurfOfExtrusion, "surface of extrusion"},
    {kTypeGeomRuledSurface, "ruled surface"},
    {kTypeGeomOffsetSurface, "offset surface"},
    {kTypeGeomSurfFromCurves, "surface from curves"},
    {kTypeGeomTransfoSurface, "transformed surface"},
    {kTypeGeomCylindricalSurface, "cylindrical-coordinate surface"},
    {kTypeGeomBlendProeNeu, "blend along curves"},
    {kTypeGeomBlendXt, "rolling-ball blend"},
    {kTypeGeomBlendXtLineairV, "rolling-ball blend"},
    {kTypeGeomGenericFilletCatia, "sampled fillet"},
    {kTypeGeomLine, "line"},
    {kTypeGeomCircle, "circle"},
    {kTypeGeomEllipse, "ellipse"},
    {kTypeGeomParabola, "parabola"},
    {kTypeGeomHyperbola, "hyperbola"},
    {kTypeGeomBSplineCurve, "spline curve"},
    {kTypeGeomPolyLine, "polyline"},
    {kTypeGeomCompositeCurve, "composite curve"},
    {kTypeGeomIntersectionCurve, "intersection curve"},
    {kTypeGeomBBoundary, "blend boundary"},
};

std::string KindOf(const QvgGeometry* shape) {
  // A kind that is not in the table makes at() throw, which fails the test instead of passing
  // under a wrong name.
  return shape ? kKinds.at(shape->GetType()) : "none";
}

using Counts = std::map<std::string, int>;

// Searching backwards from position 0 can match at the very beginning only, so this is a test for
// the prefix.
bool IsCompact(const std::string& file) { return file.rfind("compact", 0) == 0; }

class ExactBodies : public testing::TestWithParam<std::string> {
 protected:
  // A millionth of the body's size, in its own coordinates; in the compact files what they store.
  double TolOf(const BodyTruth& truth, double scale = 1.0) const {
    // The box is measured in the units of the file, while bodies are checked in coordinates before
    // scaling. A diagonal of 100 with a scale of 10 gives 1e-6 * 100 / 10 = 1e-5.
    return IsCompact(truths.name) ? 0.001 : 1e-6 * truth.box.Diagonal().length() / scale;
  }

  // Must stay ahead of the reader, which takes its file from it: members are initialized in the
  // order of their declaration.
  const BodyTruths truths{GetParam()};
  const ModelReader read{truths.File()};
};

// Compact bodies say nothing of the kinds of their curves, which may be others than the writer's.
void ExpectCurves(const BodyTruth& truth, const QvSArray<QvPtr<QvEdge>>& edges) {
  Counts kinds;
  // A truth without curves makes no claim about them, so nothing is compared.
  if (truth.curves.empty()) return;
  for (const QvPtr<QvEdge>& edge : edges) {
    // Edges without a curve are left out here; their number is checked against the truth in
    // ExpectTopology.
    if (edge->Curve()) ++kinds[KindOf(edge->Curve())];
  }
  EXPECT_EQ(truth.curves, kinds);
}

void ExpectTopology(const BodyTruth& truth, const QvBrepData& body) {
  Counts faces;
  int loops = 0;
  for (unsigned int i = 0; i < body.FaceCount(); ++i) {
    // A face whose surface is null is counted as "none", so the truth has to list it under that
    // name.
    ++faces[KindOf(body.GetFace(i)->Surface())];
    loops += body.GetFace(i)->Loops().GetSize();
  }
  EXPECT_EQ(truth.faces, faces);
  EXPECT_EQ(truth.loops, loops);
  QvSArray<QvPtr<QvEdge>> edges;
  QvSArray<QvPtr<QvVertex>> vertices;
  body.GetEdges(edges);
  body.GetVertices(vertices);
  EXPECT_EQ(truth.edges, static_cast<int>(edges.GetSize()));
  EXPECT_EQ(truth.vertices, static_cast<int>(vertices.GetSize()));
  EXPECT_EQ(truth.kind == "solid", body.IsSolid());
  ExpectCurves(truth, edges);
}

TEST_P(ExactBodies, HoldWhatTheFileSays) {
  ASSERT_TRUE(read.isRead);
  EXPECT_EQ(kReaderNoResult, read.info.ReaderError());
  const std::vector<QvRepresentationItem*> items = Items(read);
  // The loop walks both lists with one index, so a different length must end the test here.
  ASSERT_EQ(truths.bodies.size(), items.size());
  for (std::size_t i = 0; i < items.size(); ++i) {
    const BodyTruth& truth = truths.bodies[i];
    SCOPED_TRACE(truth.name);
    if (const auto* model = QvCast<QvBrepModel>(items[i])) {
      ASSERT_TRUE(model->BrepData());
      EXPECT_EQ(model, model->BrepData()->GetOwningRepItem());
      ExpectTopology(truth, *model->BrepData());
    } else {
      const auto* const curve = QvCast<QvCurve>(items[i]);
      ASSERT_TRUE(curve && curve->SingleWireBody());
      // The kind of a compact curve may differ from the writer's, so for these files it is enough
      // that there is a curve with its wire body.
      if (IsCompact(truths.name)) continue;
      EXPECT_EQ(truth.curves, (Counts{{KindOf(curve->GetCurveValue()), 1}}));
    }
  }
}

std::string Text(const QvgVector3d& p) {
  return std::to_string(p.x) + ", " + std::to_string(p.y) + ", " + std::to_string(p.z);
}

// Whether the point lies on the surface, with that normal out of the face.
bool HoldsPoint(const QvFace& face, QvSense sense, const QvgVector3d& point,
                const QvgVector3d& normal, double tol) {
  // The foot is sought a thousand times more finely than the point is judged, so that the error of
  // the projection hardly counts against the tolerance.
  QvTStructArray<QvgProjPtOnSurf> feet;
  if (QvFailed(face.Surface()->ProjectPoint(point, /*nearestOnly=*/true, nullptr, 0.001 * tol,
                                            /*onExtension=*/true, feet))) {
    return false;
  }
  for (const QvgProjPtOnSurf& foot : feet) {
    QvgVector3d found;
    if (foot.distance > tol) continue;
    if (QvFailed(face.Surface()->EvaluateNormal(foot.uv, tol, /*onExtension=*/true, found))) {
      continue;
    }
    if (sense == QvSense::kOpposite) found = -found;
    // Between unit vectors this length is nearly the angle in radians when it is small, and 2 when
    // they are opposed. A normal that points into the body therefore fails. The floor of 1e-6
    // keeps tiny bodies from asking for more than rounding allows.
    if ((found - normal).length() < std::max(1e-6, tol)) return true;
  }
  return false;
}

void ExpectPoints(const BodyTruth& truth, const QvBrepModel& model, double tol) {
  const double scale = model.CurrentScale();
  for (const BodyTruth::Point& point : truth.points) {
    bool isFound = false;
    for (unsigned int i = 0; i < model.BrepData()->FaceCount() && !isFound; ++i) {
      QvSense sense = QvSense::kUnknown;
      const QvFace* const face = model.BrepData()->GetFace(i, &sense);
      // The truth holds no face numbers, so a point passes as soon as one face holds it. A face
      // without a surface cannot be measured and lets the point pass.
      isFound = !face->Surface() ||  // one that is read past
                HoldsPoint(*face, sense, point.position / scale, point.normal, tol);
    }
    EXPECT_TRUE(isFound) << Text(point.position);
  }
}

void ExpectPoints(const BodyTruth& truth, const QvgCurve& curve, double tol) {
  for (const BodyTruth::Point& point : truth.points) {
    QvTStructArray<QvgProjPtOnCrv> feet;
    // Without the extension the foot has to lie within the curve's own interval, so a curve that
    // stops short of a point fails even if its continuation would meet it.
    ASSERT_EQ(kStatusOk, curve.ProjectPoint(curve.GetInterval(), point.position,
                                            /*closestOnly=*/true, nullptr, tol,
                                            /*onExtension=*/false, feet));
    ASSERT_GT(feet.GetSize(), 0u);
    EXPECT_LT(feet[0].distance, tol) << Text(point.position);
  }
}

TEST_P(ExactBodies, PassThroughTheirPoints) {
  const std::vector<QvRepresentationItem*> items = Items(read);
  ASSERT_EQ(truths.bodies.size(), items.size());
  for (std::size_t i = 0; i < items.size(); ++i) {
    const BodyTruth& truth = truths.bodies[i];
    SCOPED_TRACE(truth.name);
    if (const auto* model = QvCast<QvBrepModel>(items[i])) {
      ExpectPoints(truth, *model, TolOf(truth, model->CurrentScale()));
    } else if (const QvgCurve* curve = QvCast<QvCurve>(items[i])->GetCurveValue()) {
      // A curve item without a value has nothing to project on and is passed over.
      ExpectPoints(truth, *curve, TolOf(truth));
    }
  }
}

// The point where a coedge begins, or ends, when its loop runs through it.
QvgVector3d EndOf(const QvCoEdge& coedge, bool atEnd) {
  const bool isForward = coedge.OrientationWithLoop() != QvSense::kOpposite;
  // Equal flags pick the end vertex. Running forward, the loop leaves at End and enters at Start;
  // running opposite, it leaves at Start (false == true) and enters at End (false == false).
  const QvPtr<QvVertex> vertex = isForward == atEnd ? coedge.End() : coedge.Start();
  // A coedge without vertices gives the same default point for both ends, so a ring closed in
  // itself shows no gap.
  return vertex ? vertex->Point3d() : QvgVector3d();
}

// Edges end at their vertices, and the curves on the surface run along them.
void ExpectJoined(const QvCoEdge& coedge, const QvgSurface* surface, double tol) {
  QvgVector3d start, end;
  // The curve in space is compared with Start and End as the coedge stores them, without regard to
  // the direction of the loop.
  if (coedge.Curve3d() && coedge.Start()) {
    ASSERT_EQ(kStatusOk, coedge.EvaluateEndsC3d(start, end));
    EXPECT_LT((start - coedge.Start()->Point3d()).length(), tol);
    EXPECT_LT((end - coedge.End()->Point3d()).length(), tol);
  }
  // The curve on the surface is compared through EndOf instead, because it follows the loop: for
  // an opposite coedge it begins at the End vertex.
  if (coedge.CurveUV() && surface) {
    ASSERT_EQ(kStatusOk, coedge.EvaluateStart3d(*surface, start));
    ASSERT_EQ(kStatusOk, coedge.EvaluateEnd3d(*surface, end));
    EXPECT_LT((start - EndOf(coedge, false)).length(), tol);
    EXPECT_LT((end - EndOf(coedge, true)).length(), tol);
  }
}

TEST_P(ExactBodies, HaveEdgesThatMeet) {
  const std::vector<QvRepresentationItem*> items = Items(read);
  ASSERT_EQ(truths.bodies.size(), items.size());
  for (std::size_t i = 0; i < items.size(); ++i) {
    SCOPED_TRACE(truths.bodies[i].name);
    const auto* const model = QvCast<QvBrepModel>(items[i]);
    if (!model) continue;
    // Joints get ten times the room that points on a face have, which makes 0.01 for the compact
    // files.
    const double tol = 10 * TolOf(truths.bodies[i], model->CurrentScale());
    QvSArray<QvPtr<QvCoEdge>> coedges;
    model->BrepData()->GetCoEdges(coedges);
    for (const QvPtr<QvCoEdge>& coedge : coedges) {
      ExpectJoined(*coedge, coedge->GetOwningLoop()->Surface(), tol);
      // Comparing each coedge with its successor covers the joints of a loop one by one. This also
      // catches a wrong orientation, since EndOf would then pick the far vertex.
      const QvgVector3d gap = EndOf(*coedge, true) - EndOf(*coedge->GetNextInLoop(), false);
      EXPECT_LT(gap.length(), tol);
    }
  }
}

std::string NameOf(const testing::TestParamInfo<std::string>& info) {
  std::string name = info.param;
  // Names of test instances may hold only letters, digits and underscores, so "cone-apex" becomes
  // "cone_apex". Two files whose names differ only in such characters would collide.
  for (char& c : name) c = std::isalnum(c) ? c : '_';
  return name;
}

INSTANTIATE_TEST_SUITE_P(Files, ExactBodies, testing::ValuesIn(BodyTruths::Names()), NameOf);

// Reads a section of exact geometry by itself.
struct SectionReader {
  explicit SectionReader(std::vector<unsigned char> bytes) : reader(std::move(bytes)) {
    // The item has to ask for body 1 of context 1 before the section is read; tests then find the
    // body through the item.
    reader.Helper().AddNeedBodyPtrOnContext(1, 1, item);
    QvPRCBase& section = structure->FileStructureGeometry();
    isRead = reader->ReadTyped(kPrcFileStructureGeometry,
                               [&] { return section.Deserialize2(reader); });
  }

  // Declared first, so that the session is there before the reader is made and goes after it.
  const TestSession session;
  RecordReader reader;
  const QvPtr<QvBrepModel> item = new QvBrepModel;
  const QvPtr<QvFileStructure> structure = new QvFileStructure;
  int isRead = 0;
};

std::vector<unsigned char> GeometrySection(const std::string& name) {
  const std::vector<unsigned char> file = BodyTruths(name).File();
  // The fifth four-byte word from the first offset on says where the compressed geometry begins.
  const unsigned int begin = PrcGetWord(file, kPrcFirstOffset + 4 * 4);
  std::vector<unsigned char> section(10000);
  // Goes in as the room in the buffer and comes out as the bytes written, which the resize then
  // keeps. The input may run on past the compressed stream, since zlib stops at its end.
  uLongf size = section.size();
  uncompress(section.data(), &size, file.data() + begin, file.size() - begin);
  section.resize(size);
  return section;
}

// What becomes of a flipped bit is of no matter: the address sanitizer looks on.
TEST(ExactGeometry, SurvivesDamage) {
  for (const char* name : {"cone-apex", "sphere", "torus", "compact-bracket"}) {
    SCOPED_TRACE(name);
    const std::vector<unsigned char> good = GeometrySection(name);
    // The section has to be readable as it is, or the failures of its damaged copies would show
    // nothing.
    ASSERT_TRUE(SectionReader(good).isRead);
    for (std::size_t bit = 0; bit < 8 * good.size(); ++bit) {
      std::vector<unsigned char> bytes = good;
      // Bits are counted from the highest of each byte: bit 10 lies in byte 1 under the mask 0x80
      // >> 2 = 0x20.
      bytes[bit / 8] ^= 0x80 >> bit % 8;
      const SectionReader flipped(bytes);
    }
    // Of 100 bytes the lengths 0 to 98 are tried. The loss of the last byte alone is left out, so
    // nothing is claimed about it.
    for (std::size_t size = 0; size + 1 < good.size(); ++size) {
      EXPECT_FALSE(SectionReader({good.begin(), good.begin() + size}).isRead);
    }
  }
}

// Writes a section with a single body, which goes on with `parts` connexes or wire edges.
class SectionWriter {
 public:
  // The number of parts is written before the parts themselves, so a caller has to add just as
  // many as it announced. The fields have no separators: one that is left out shifts the meaning
  // of what follows.
  SectionWriter(unsigned int body, unsigned int parts) {
    for (const unsigned int field : {306, 0}) bits.UInt(field);  // no attributes
    bits.Bit(true);                                              // and no name
    for (const unsigned int field : {1, 141, 0}) bits.UInt(field);
    bits.Bit(true);
    bits.Char(0);
    bits.Doubles({0.001, 0.001});
    bits.Bits(0, 2);
    for (const unsigned int field : {1u, body}) bits.UInt(field);
    bits.Bit(false);
    bits.Char(0);
    bits.UInt(parts);
  }
  // What a topological item in place begins with.
  void BeginItem(unsigned int code) {
    // This first bit tells an item in place from a reference: Refer writes true and a number where
    // false and a type code stand here.
    bits.Bit(false);
    bits.UInt(code);
    bits.Bit(false);
  }
  // The callback fills the place of the curve, with a curve in place, a reference or bare fields
  // as the test needs.
  void AddEdge(const std::function<void()>& writeCurve) {
    BeginItem(kPrcWireEdge);
    writeCurve();
    bits.Bit(false);
  }
  void Refer(unsigned int number) {
    bits.Bit(true);
    bits.UInt(number);
  }
  // What a curve in place begins with: in space, not moved, over [0, 1].
  void Begin(unsigned int code) {
    BeginItem(code);
    bits.UInt(0);
    bits.Bits(0b10, 2);
    bits.Doubles({0, 1, 1, 0});
  }
  PrcBits bits;
};

// A level takes some 20 bits, so that a small file could run the stack over.
TEST(ExactGeometry, RefusesWhatNestsTooDeep) {
  constexpr int levels = 100000;
  // One body is announced, and every level opens another inside it without closing. A reader that
  // followed them would recurse 100000 times, so it has to give up on its own.
  SectionWriter bodies(kPrcWireBody, 1);
  for (int i = 0; i < levels; ++i) {
    bodies.BeginItem(kPrcSingleWireBody);
    bodies.bits.Char(0);
  }
  EXPECT_FALSE(SectionReader(bodies.bits.Bytes()).isRead);

  // The same again through curves: the single edge holds a composite curve whose one part is a
  // composite curve, and so on. It takes another path of recursion than the bodies above.
  SectionWriter curves(kPrcWireBody, 1);
  curves.BeginItem(kPrcWireEdge);
  for (int i = 0; i < levels; ++i) {
    curves.Begin(kPrcGeomCompositeCurve);
    curves.bits.UInt(1);
  }
  EXPECT_FALSE(SectionReader(curves.bits.Bytes()).isRead);
}

TEST(ExactGeometry, SharesCurvesByNumber) {
  SectionWriter out(kPrcWireBody, 9);
  out.AddEdge([&] {
    // The composite has its number before its parts begin, so the two lines inside it become 2 and
    // 3.
    out.Begin(kPrcGeomCompositeCurve);  // number 1
    out.bits.UInt(2);
    for (int part = 0; part < 2; ++part) {
      out.Begin(kPrcGeomLine);
      out.bits.Bit(true);
    }
    out.bits.Bit(false);
  });
  out.AddEdge([&] { out.Refer(2); });
  out.AddEdge([&] { out.Refer(3); });
  out.AddEdge([&] { out.Refer(2); });
  out.AddEdge([&] {
    out.bits.Bit(false);
    out.bits.UInt(0);  // none, which takes no number
  });
  // Although no curve comes of it, the record uses up a number. The circle after it is therefore
  // 5, not 4.
  out.AddEdge([&] {
    out.bits.Bit(false);
    out.bits.UInt(27);  // a kind that nobody knows: 4
  });
  out.AddEdge([&] {
    out.Begin(kPrcGeomCircle);
    out.bits.Double(2);
  });
  out.AddEdge([&] { out.Refer(5); });
  // Five numbers have been given out, so 6 names nothing. The edge must stay without a curve and
  // the section must still be read.
  out.AddEdge([&] { out.Refer(6); });
  out.bits.UInt(0);

  SectionReader read(out.bits.Bytes());
  ASSERT_TRUE(read.isRead);
  const auto* const body =
      QvCast<QvWireBody>(read.reader.Helper().ContextHelper().GetBodyPtr(1, 1));
  ASSERT_TRUE(body);
  const auto curve = [&](int i) { return body->WireEdges()[i]->Curve(); };
  EXPECT_EQ("line", KindOf(curve(1)));
  EXPECT_EQ("line", KindOf(curve(2)));
  // The two lines are written alike but are records of their own, so they must be different
  // objects. Edges 1 and 3 both name number 2 and must share one.
  EXPECT_NE(curve(1), curve(2));
  EXPECT_EQ(curve(1), curve(3));
  EXPECT_EQ("none", KindOf(curve(4)));
  EXPECT_EQ("none", KindOf(curve(5)));
  EXPECT_EQ("circle", KindOf(curve(6)));
  EXPECT_EQ(curve(6), curve(7));
  EXPECT_EQ("none", KindOf(curve(8)));
}

TEST(ExactGeometry, KnowsTheNumbersOfItsBodies) {
  SectionReader read(GeometrySection("torus"));
  const QvContextSerializationHelper& contexts = read.reader.Helper().ContextHelper();
  // Neither 7 is a possible answer here, so the checks show that both outputs were really written.
  unsigned int context = 7, number = 7;
  EXPECT_EQ(0, contexts.GetBodyId(contexts.GetBodyPtr(1, 1), context, number));
  EXPECT_EQ(1u, context);
  EXPECT_EQ(1u, number);
  // A box made on the spot belongs to no context: the answer is -1 and the context is set to 0.
  EXPECT_EQ(-1, contexts.GetBodyId(MakeBox(), context, number));
  EXPECT_EQ(0u, context);
  EXPECT_EQ(1u, contexts.EstimateNumberOfFaces());
}

TEST(ExactGeometry, CanConsistOfASingleContext) {
  RecordReader reader(GeometrySection("torus"));
  unsigned int section = 0, attributes = 0;
  bool hasOldName = false;
  // These fields stand before the context in the section. They have to be read by hand, because
  // the call below starts at the context itself.
  ASSERT_TRUE(reader->Read(section, attributes, hasOldName));
  QvContextSerializationHelper& contexts = reader.Helper().ContextHelper();
  const QvPtr<QvBrepModel> first = new QvBrepModel, item = new QvBrepModel;
  contexts.AddNeedBodyPtr(1, 1, first);
  // The last request is replaced only for the item that made it. Here that is the first one, so
  // naming the other changes nothing.
  EXPECT_FALSE(contexts.ReplaceLastNeedBodyPtr(item, item));
  EXPECT_TRUE(contexts.ReplaceLastNeedBodyPtr(first, item));
  ASSERT_TRUE(contexts.DeserializeUniqueSerialData(reader));
  ASSERT_TRUE(contexts.UniqueSerialData());
  // The replaced item must come away with nothing, while its successor gets the body of number 1.
  EXPECT_FALSE(first->BrepData());
  EXPECT_EQ(contexts.UniqueSerialData()->GetBodyPtr(1), item->BrepData());
  EXPECT_FALSE(contexts.DeserializeUniqueSerialData(reader));
}

TEST(ExactGeometry, BoundsFacesThatAreStoredWithoutALoop) {
  const double pi = QvgMath::Pi();
  const struct {
    unsigned int surface;
    std::vector<double> domain;
    std::vector<double> radii;
    // Expected edges after the bounds are made. The plane has its four sides; the cylinder two
    // circles and one seam, as u closes; the torus two seams, as both directions close; the sphere
    // one seam, as its sides at the poles shrink to points.
    unsigned int edges;
  } cases[] = {
      {kPrcGeomPlane, {0, 0, 2, 1}, {}, 4},
      {kPrcGeomCylinder, {0, 0, 2 * pi, 1}, {1}, 3},
      {kPrcGeomTorus, {0, 0, 2 * pi, 2 * pi}, {3, 1}, 2},
      {kPrcGeomSphere, {0, -pi / 2, 2 * pi, pi / 2}, {1}, 1},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.surface);
    SectionWriter out(kPrcBrepData, 1);
    out.BeginItem(kPrcConnex);
    out.bits.UInt(1);
    out.BeginItem(kPrcShell);
    out.bits.Bit(true);
    out.bits.UInt(1);
    out.BeginItem(kPrcFace);
    out.BeginItem(c.surface);
    out.bits.UInt(0);
    // A plane has a place, the others none; only they say whether u and v are exchanged.
    out.bits.Bits(0, c.surface == kPrcGeomPlane ? 8 : 2);
    out.bits.Doubles(c.domain);
    out.bits.Doubles({1, 1, 0, 0});
    // A plane has no radii, so nothing is written for it here.
    out.bits.Doubles(c.radii);
    out.bits.Bits(0, 2);  // neither a domain nor a tolerance of its own
    out.bits.UInt(0);
    out.bits.Int(0);  // the place behind the last loop
    out.bits.Char(1);
    out.bits.UInt(0);

    const SectionReader read(out.bits.Bytes());
    ASSERT_TRUE(read.isRead);
    const QvFace& face = *read.item->BrepData()->GetFace(0);
    // The face was stored without loops, so this one was made while reading. The stored index 0
    // lay behind an empty list and now names the new loop.
    ASSERT_EQ(1u, face.Loops().GetSize());
    EXPECT_EQ(0, face.OuterLoopIndex());
    QvSArray<QvPtr<QvEdge>> edges;
    read.item->BrepData()->GetEdges(edges);
    EXPECT_EQ(c.edges, edges.GetSize());
  }
}

TEST(ExactGeometry, GivesFacesTheirNamesAndLooks) {
  const ModelReader read(BodyTruths("face-colours").File());
  const QvBrepData& body = *QvCast<QvBrepModel>(Items(read)[0])->BrepData();
  const std::map<std::wstring, std::array<float, 3>> expected = {{L"left", {0.9f, 0.1f, 0.1f}},
                                                                 {L"right", {0.1f, 0.9f, 0.1f}},
                                                                 {L"front", {0.1f, 0.1f, 0.9f}},
                                                                 {L"back", {0.9f, 0.9f, 0.1f}}};
  std::map<std::wstring, std::array<float, 3>> found;
  for (unsigned int i = 0; i < body.FaceCount(); ++i) {
    const QvFace& face = *body.GetFace(i);
    if (!face.HasName()) continue;
    // The colour is reached in three steps through the session: the face's graphics name a line
    // style, the style names a colour index, and the index gives the colour.
    const unsigned int look = face.Source()->Graphics().InitialLineAttr();
    const int index = thepStepSession->LineStyles().Value(look)->LineColorIndex();
    const QvRgbColor color = thepStepSession->RgbColors().Color(index);
    found[face.NameVal()] = {color.Red(), color.Green(), color.Blue()};
  }
  // The maps compare floats exactly, so a stored colour has to come back as the very float that
  // the literal gives.
  EXPECT_EQ(expected, found);
}

// Files of another writer, in points of 1/72 inch.
constexpr double kCentimetre = 72 / 2.54;

// The largest value of `distance` over a grid of points on the surface.
double Farthest(const QvgSurface& surface, const std::function<double(QvgVector3d)>& distance) {
  double farthest = 0.0;
  for (int i = 0; i <= 20; ++i) {
    for (int j = 0; j <= 20; ++j) {
      QvgVector3d point;
      // Steps of a twentieth from 0 to 1 give 21 * 21 = 441 points, the borders of the domain
      // among them.
      const QvgVector2d uv = surface.GetDomain().PointAt(i / 20.0, j / 20.0);
      EXPECT_EQ(kStatusOk, surface.EvaluatePoint(uv, point));
      // The formulas are in centimetres and may be negative inside a shape, so the point is
      // converted first and the sign dropped afterwards.
      farthest = std::max(farthest, std::abs(distance(point / kCentimetre)));
    }
  }
  return farthest;
}

std::vector<const QvgSurface*> Surfaces(const ModelReader& read) {
  std::vector<const QvgSurface*> surfaces;
  for (const QvRepresentationItem* item : Items(read)) {
    const auto* const model = QvCast<QvBrepModel>(item);
    // Items without a body are passed over, so the size of the result counts bodies and not items.
    if (!model || !model->BrepData()) continue;
    EXPECT_EQ(1u, model->BrepData()->FaceCount());
    EXPECT_EQ(0u, model->BrepData()->GetFace(0)->Loops().GetSize());
    // These are bare pointers into the model, so a caller has to keep its ModelReader in a
    // variable while it uses them.
    surfaces.push_back(model->BrepData()->GetFace(0)->Surface());
  }
  return surfaces;
}

// Each chain names the one before twice, or itself.
TEST(ExactGeometry, HasNoShapeOfTooManyPieces) {
  constexpr int chains = 40;
  // One line, 39 chains that name the one before and one that names itself make 41 edges.
  SectionWriter out(kPrcWireBody, chains + 1);
  const auto addChain = [&](unsigned int part) {
    out.AddEdge([&] {
      out.Begin(kPrcGeomCompositeCurve);
      out.bits.UInt(2);
      for (int i = 0; i < 2; ++i) {
        out.Refer(part);
        out.bits.Bit(true);
      }
      out.bits.Bit(false);
    });
  };
  out.AddEdge([&] { out.Begin(kPrcGeomLine); });
  // The line is number 1, and the chain added for i gets number i + 1 and names i twice. Edge i
  // thus has 2^i pieces.
  for (unsigned int i = 1; i < chains; ++i) addChain(i);
  // This chain is number 41 and names 41. A record is entered when it has been read whole, so it
  // finds nothing under its own number.
  addChain(chains + 1);
  out.bits.UInt(0);

  SectionReader read(out.bits.Bytes());
  ASSERT_TRUE(read.isRead);
  const auto* const body =
      QvCast<QvWireBody>(read.reader.Helper().ContextHelper().GetBodyPtr(1, 1));
  const auto curve = [&](int i) { return body->WireEdges()[i]->Curve(); };
  EXPECT_EQ("composite curve", KindOf(curve(19)));  // 2^19 pieces
  // One step further would be 2^20 = 1048576 pieces, and the curve is dropped. The chains after it
  // name a missing part and are dropped in turn, yet the section is read to its end.
  EXPECT_EQ("none", KindOf(curve(20)));
  EXPECT_EQ("none", KindOf(curve(chains - 1)));
  EXPECT_EQ("none", KindOf(curve(chains)));
}

// Bits as another writer made them, from the type code on.
QvPtr<QvgSurface> ReadSurface(const std::string& stored) {
  PrcBits bits;
  // Each character stands for one bit, so the string can hold a record that does not end on a
  // whole byte.
  for (const char bit : stored) bits.Bit(bit == '1');
  RecordReader reader(bits.Bytes());
  QvPtr<QvgSurface> surface;
  EXPECT_EQ(1, reader->DeserializeSurface2(surface, /*record=*/false));
  return surface;
}

TEST(ExactGeometry, GivesStoredParametersTheirPoints) {
  const double pi = QvgMath::Pi();
  const QvPtr<QvgSurface> cylinder =
      ReadSurface("1010100100000001011010110100000000000000000010100000");
  // Between a circle of radius 1 and one without size; v runs backwards from a whole turn.
  const QvPtr<QvgSurface> disc = ReadSurface(
      "1010101110000001010000010101101000000000001011010110100010000111"
      "000010011010110100000000100000010000111000010011010110100000000101");
  ASSERT_TRUE(cylinder && disc);
  // On the cylinder u is the angle and v the height, so (pi / 2, 0.25) lies at (0, 1, 0.25). On
  // the disc u leads from radius 1 to 0 and the angle is 2 pi - v: (0.75, pi) has radius 0.25 at
  // angle pi, which is (-0.25, 0, 0).
  const struct {
    const QvgSurface& surface;
    QvgVector2d uv;
    QvgVector3d point;
  } cases[] = {
      {*cylinder, {0, 0}, {1, 0, 0}},        {*cylinder, {pi / 2, 0.25}, {0, 1, 0.25}},
      {*cylinder, {2 * pi, 1}, {1, 0, 1}},   {*disc, {0, 0}, {1, 0, 0}},
      {*disc, {0, pi / 2}, {0, -1, 0}},      {*disc, {0.75, pi}, {-0.25, 0, 0}},
      {*disc, {1, 1}, {0, 0, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(Text(c.point));
    QvgVector3d point;
    EXPECT_EQ(kStatusOk, c.surface.EvaluatePoint(c.uv, point));
    // Leaves room for a few roundings near 1 and no more, so the stored values have to be restored
    // almost exactly.
    EXPECT_LT((point - c.point).length(), 1e-15) << Text(point);
  }
}

TEST(ExactGeometry, HasTheBallAndTheConeOfAnotherWriter) {
  const ModelReader solidsFile(Sample("solids-analytic"));
  const std::vector<const QvgSurface*> solids = Surfaces(solidsFile);
  ASSERT_EQ(10u, solids.size());
  int onBall = 0, onCone = 0;
  for (const QvgSurface* surface : solids) {
    ASSERT_TRUE(surface);
    // Zero on the ball of radius 1 around (0, 3, 0), negative inside it.
    const double ball = Farthest(
        *surface, [](QvgVector3d p) { return (p - QvgVector3d(0, 3, 0)).length() - 1; });
    // Zero where the distance from the axis at x = 3 equals 1 - z: radius 1 at z = 0, the tip at z
    // = 1. Near the cone the value is the true distance times the root of 2, as both terms grow
    // alike.
    const double cone = Farthest(
        *surface, [](QvgVector3d p) { return std::hypot(p.x - 3, p.y) + p.z - 1; });
    // A surface counts when its whole grid lies on the shape. Four of the ten belong to the ball
    // and four to the cone, so two fit neither.
    onBall += ball < 1e-14;
    onCone += cone < 0.0003;
  }
  EXPECT_EQ(4, onBall);
  EXPECT_EQ(4, onCone);
}

TEST(ExactGeometry, HasTheTorusOfAnotherWriter) {
  const ModelReader file(Sample("torus-exact"));
  const std::vector<const QvgSurface*> torus = Surfaces(file);
  ASSERT_EQ(96u, torus.size());
  // The inner hypot less 2 is the distance from the middle circle across the axis, and the outer
  // one adds the height. The point (3, 0, 0) gives hypot(1, 0) - 1 = 0.
  const auto distance = [](QvgVector3d p) {
    return std::hypot(std::hypot(p.x, p.y) - 2, p.z) - 1;
  };
  for (const QvgSurface* surface : torus) EXPECT_LT(Farthest(*surface, distance), 0.0018);
}

TEST(ExactGeometry, HasTheLinesOfAnotherWriter) {
  const ModelReader lines(Sample("lines-thin"));
  int curves = 0;
  for (const QvRepresentationItem* item : Items(lines)) {
    const auto* const curve = QvCast<QvCurve>(item);
    // Adds one for an item that is a curve and has a value; other items add zero.
    curves += curve && curve->GetCurveValue();
  }
  EXPECT_EQ(13, curves);
}

}  // namespace
