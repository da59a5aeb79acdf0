// How the topology of exact bodies is read, from the context down to the vertices.

#include "prc/geometry/QvTopologyRecords.h"

#include "brep/QvBrepData.h"
#include "brep/QvOuterLoop.h"
#include "brep/QvWireBody.h"
#include "geometry/nurbs/QvgBSplineCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "prc/compact/QvXKBrepDataReader.h"
#include "prc/geometry/QvContextSerialData.h"
#include "prc/geometry/QvShapeRecord.h"
#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/reading/QvKindTable.h"

// Reads a pointer to an item; null when it is of another kind than `Item`.
template <class Item>
static int stReadPtr(QvDeserialization& reader, QvPtr<Item>& item) {
  // Success with a null `item` has several causes: null in the file, a reference that finds
  // nothing, or an item of another kind. Whoever can't go on without the item calls stReadNeeded
  // instead.
  QvPtr<QvTopoItem> read;
  if (!reader.DeserializePtrTopology(read)) return 0;
  item = QvCast<Item>(read.Value());
  return 1;
}

// The same where an item of that kind must stand.
template <class Item>
static int stReadNeeded(QvDeserialization& reader, QvPtr<Item>& item) {
  // Null after a successful read is made a failure here, so callers may use the item without
  // testing it again.
  return stReadPtr(reader, item) && item ? 1 : reader.Fail();
}

// The sense is one byte in the file, and QvSenseFromFile turns it into the enumeration. `sense`
// keeps its old value when the read fails.
static int stReadSense(QvDeserialization& reader, QvSense& sense) {
  char stored = 0;
  if (!reader.Read(stored)) return 0;
  sense = QvSenseFromFile(stored);
  return 1;
}

// A bit, and the value when the bit is set.
template <class Value>
static int stReadOptional(QvDeserialization& reader, Value& value, bool* isPresent = nullptr) {
  // When the bit is clear, `value` is left as it was, so the caller's initial value is the
  // default, such as 0.0 for a tolerance. Callers without a usable default pass `isPresent` and
  // decide by that.
  bool present = false;
  if (!reader.Read(present)) return 0;
  if (isPresent) *isPresent = present;
  return present ? reader.Read(value) : 1;
}

// Reads the layer that the records of derived items begin with, so their readers call it before
// touching their own fields. One bit tells whether attributes, name and identifier follow; without
// it the item gets neither attributes nor source.
int QvReadTopoItem(QvDeserialization& reader, QvTopoItem& item) {
  bool hasBaseData = false;
  if (!reader.Read(hasBaseData)) return 0;
  if (hasBaseData) {
    QvPtr<QvArrayOfModellerAttributes> attributes;
    if (!QvArrayOfModellerAttributes::DeserializeBlock(&reader, attributes)) return 0;
    item.AddAdditionalData(attributes);
    // Held here until the name and the identifier are read, so an early return frees it. After
    // that release() hands it to the item.
    auto source = std::make_unique<QvSource>();
    unsigned int identifier = 0;
    if (!source->DeserializeConstant2(&reader) || !reader.Read(identifier)) return 0;
    source->ModellerData().SetPersistentId(identifier);
    item.SetSource(source.release());
  }
  // Each layer of a record closes with its own type code. For an edge the calls come in the order
  // kPrcTopoItem, kPrcWireEdge, kPrcEdge, each before the next layer's fields are read, so a check
  // can't be moved to the end of the record.
  return reader.CheckSchemaForNewData(kPrcTopoItem);
}

// The fields are collected in locals and put into the vertex when all of them are read. Without a
// stored tolerance it is 0.0.
static int stReadUniqueVertex(QvDeserialization& reader, QvUniqueVertex& vertex) {
  QvgVector3d point;
  double tolerance = 0.0;
  if (!QvReadTopoItem(reader, vertex) || !reader.Read(point)) return 0;
  if (!stReadOptional(reader, tolerance)) return 0;
  vertex.SetPoint3d(point);
  vertex.SetTolerance(tolerance);
  return reader.CheckSchemaForNewData(kPrcUniqueVertex);
}

// Fills the positions straight into the vertex. An empty list is read without error;
// ReadMultipleVertex deals with it afterwards.
static int stReadMultipleVertex(QvDeserialization& reader, QvMultipleVertex& vertex) {
  const auto readPosition = [&] {
    QvgVector3d position;
    if (!reader.Read(position)) return 0;
    vertex.Positions().Add(position);
    return 1;
  };
  return QvReadTopoItem(reader, vertex) && reader.ReadList(readPosition) &&
         reader.CheckSchemaForNewData(kPrcMultipleVertex);
}

// Reads the curve and the optional interval. This is also the first part of a kPrcEdge record, so
// a change here changes stReadEdge too.
static int stReadWireEdge(QvDeserialization& reader, QvWireEdge& edge) {
  QvPtr<QvgCurve> curve;
  QvgInterval interval;
  bool hasInterval = false;
  if (!QvReadTopoItem(reader, edge) || !reader.DeserializePtrCurve(curve)) return 0;
  if (!stReadOptional(reader, interval, &hasInterval)) return 0;
  // The curve goes in first, because the interval is judged against it.
  edge.SetCurve(curve);
  // One that the curve doesn't reach leaves the edge the whole curve.
  if (hasInterval) edge.SetInterval(interval);
  return reader.CheckSchemaForNewData(kPrcWireEdge);
}

// An edge is a wire edge with two vertices and a tolerance behind it. Either vertex may be null,
// as for a closed curve without vertices or a multiple vertex with no positions, so stReadPtr is
// used and not stReadNeeded.
static int stReadEdge(QvDeserialization& reader, QvEdge& edge) {
  QvPtr<QvVertex> start, end;
  double tolerance = 0.0;
  if (!stReadWireEdge(reader, edge)) return 0;
  if (!stReadPtr(reader, start) || !stReadPtr(reader, end)) return 0;
  if (!stReadOptional(reader, tolerance)) return 0;
  edge.SetStart(start);
  edge.SetEnd(end);
  edge.SetTolerance(tolerance);
  return reader.CheckSchemaForNewData(kPrcEdge);
}

// A coedge without an edge fails the read, while its curve in the parameter plane may be missing.
// The two senses follow the curve, first the one in the loop, then the one of that curve.
static int stReadCoEdge(QvDeserialization& reader, QvCoEdge& coedge) {
  QvPtr<QvEdge> edge;
  QvPtr<QvgCurve> curve;
  QvSense sense = QvSense::kUnknown, senseUV = QvSense::kUnknown;
  if (!QvReadTopoItem(reader, coedge) || !stReadNeeded(reader, edge)) return 0;
  if (!reader.DeserializePtrCurve(curve)) return 0;
  // Of another kind it is left out: the face finds its places from the edge.
  auto* const curveUV = QvCast<QvgBSplineCurve>(curve.Value());
  if (!stReadSense(reader, sense) || !stReadSense(reader, senseUV)) return 0;
  coedge.SetEdge(edge);
  coedge.SetCurveUV(curveUV);
  coedge.SetOrientationWithLoop(sense);
  coedge.SetOrientationUVWithLoop(senseUV);
  return reader.CheckSchemaForNewData(kPrcCoEdge);
}

// A coedge, and the number of an earlier one that uses the same edge.  The earlier one takes it in,
// and its edge is that of both.
static int stReadCoEdgeOfLoop(QvDeserialization& reader, QvLoop& loop) {
  // The coedge is stored as a pointer, so it may be a new record or a reference to one read
  // before. The number behind it belongs to the loop's list, not to the coedge's record.
  QvPtr<QvCoEdge> coedge;
  unsigned int number = 0;
  if (!stReadNeeded(reader, coedge) || !reader.Read(number)) return 0;
  loop.AddCoEdge(coedge);
  // Zero says that no earlier coedge is named.
  if (number == 0) return 1;
  const QvContextSerialData* const context = reader.CurrentContext();
  auto* const neighbour =
      QvCast<QvCoEdge>(context ? context->GetPtrFromIdReferenceTopology(number) : nullptr);
  // A number that finds nothing, finds something other than a coedge, or stands where there is no
  // context fails the whole read.
  if (!neighbour) return reader.Fail();
  neighbour->AddNeigh(coedge);
  return 1;
}

// The loop's sense on the surface stands before the list. Coedges enter the loop in file order.
static int stReadLoop(QvDeserialization& reader, QvLoop& loop) {
  QvSense sense = QvSense::kUnknown;
  if (!QvReadTopoItem(reader, loop) || !stReadSense(reader, sense)) return 0;
  loop.SetOrientationWithSurface(sense);
  return reader.ReadList([&] { return stReadCoEdgeOfLoop(reader, loop); }) &&
         reader.CheckSchemaForNewData(kPrcLoop);
}

// Surface and domain are put into the face before the loops are read, because
// QvOuterLoop::AddToFace at the end is given nothing but the face to work from.
static int stReadFace(QvDeserialization& reader, QvFace& face) {
  QvPtr<QvgSurface> surface;
  QvgDomain domain;
  bool hasDomain = false;
  double tolerance = 0.0;
  if (!QvReadTopoItem(reader, face) || !reader.DeserializePtrSurface(surface)) return 0;
  if (!stReadOptional(reader, domain, &hasDomain)) return 0;
  if (!stReadOptional(reader, tolerance)) return 0;
  face.SetSurface(surface);
  if (hasDomain) face.SetUVDomain(domain);
  face.SetTolerance(tolerance);

  // The place of the outer loop stands between the number of loops and the loops.
  unsigned int count = 0;
  // Signed, so that a negative place can be told from a valid one before it is compared with the
  // unsigned count.
  int outerLoop = 0;
  if (!reader.Read(count, outerLoop)) return 0;
  const auto readLoop = [&] {
    QvPtr<QvLoop> loop;
    if (!stReadNeeded(reader, loop)) return 0;
    face.AddLoop(loop);
    return 1;
  };
  // ReadEach and not ReadList, since the count has already been read together with the place of
  // the outer loop.
  if (!reader.ReadEach(count, kBytesOfRecord, readLoop)) return 0;
  // With 3 loops, places 0 to 2 name a stored loop and 3 asks for the boundary of the surface. A
  // negative place, or 4 and more, leaves the index at -1 and adds no loop.
  const bool isKnown = outerLoop >= 0 && static_cast<unsigned int>(outerLoop) < count;
  face.SetOuterLoopIndex(isKnown ? outerLoop : -1);
  // One beyond the last stands for the boundary of the surface.  A surface that has none, or could
  // not be built, leaves the face without.
  if (outerLoop >= 0 && static_cast<unsigned int>(outerLoop) == count) QvOuterLoop::AddToFace(face);
  return reader.CheckSchemaForNewData(kPrcFace);
}

// The sense stands beside each face in the shell's list and not in the face's record, so it is
// handed to AddFace together with the face.
static int stReadShell(QvDeserialization& reader, QvShell& shell) {
  bool isClosed = false;
  if (!QvReadTopoItem(reader, shell) || !reader.Read(isClosed)) return 0;
  shell.SetClosed(isClosed);
  const auto readFace = [&] {
    QvPtr<QvFace> face;
    QvSense sense = QvSense::kUnknown;
    if (!stReadNeeded(reader, face) || !stReadSense(reader, sense)) return 0;
    shell.AddFace(face, sense);
    return 1;
  };
  return reader.ReadList(readFace) && reader.CheckSchemaForNewData(kPrcShell);
}

// A list of shells behind the common data. A null entry, or one that isn't a shell, fails the
// read.
static int stReadConnex(QvDeserialization& reader, QvConnex& connex) {
  const auto readShell = [&] {
    QvPtr<QvShell> shell;
    if (!stReadNeeded(reader, shell)) return 0;
    connex.AddShell(shell);
    return 1;
  };
  return QvReadTopoItem(reader, connex) && reader.ReadList(readShell) &&
         reader.CheckSchemaForNewData(kPrcConnex);
}

// What all bodies begin with.  `box` tells whether a box is stored, and where it comes from.
static int stReadBody(QvDeserialization& reader, QvBody& body, QvBody::BoxKind& box) {
  char behaviour = 0;
  if (!QvReadTopoItem(reader, body) || !reader.Read(behaviour)) return 0;
  // The two lowest bits, moved up by four, give the kind: 1 becomes 16, 2 becomes 32 and 3 becomes
  // 48. The box itself isn't read here, as the body's contents stand before it.
  box = static_cast<QvBody::BoxKind>((behaviour & 3) << 4);
  const QvContextSerialData* const context = reader.CurrentContext();
  QvTopoContext* const current = context ? context->TopoContext() : nullptr;
  // Bodies read under a context share its QvTopoContext. Without one the body gets a new one of
  // its own.
  body.SetTopoContext(current ? current : new QvTopoContext(box));
  return reader.CheckSchemaForNewData(kPrcBody);
}

// The kind of box is learned from the head of the body, but the box stands behind the connexes, so
// `kind` is carried across the list.
static int stReadBrepData(QvDeserialization& reader, QvBrepData& body) {
  QvBody::BoxKind kind = QvBody::kNoBox;
  const auto readConnex = [&] {
    QvPtr<QvConnex> connex;
    if (!stReadNeeded(reader, connex)) return 0;
    body.AddConnex(connex);
    return 1;
  };
  if (!stReadBody(reader, body, kind) || !reader.ReadList(readConnex)) return 0;
  if (kind != QvBody::kNoBox) {
    QvgBoundingBox box;
    if (!reader.Read(box)) return 0;
    body.SetBoundingBox(kind, box);  // an empty one is none
  }
  return reader.CheckSchemaForNewData(kPrcBrepData);
}

// The edge may be missing or of another kind; the body is then kept with a null edge.
static int stReadSingleWireBody(QvDeserialization& reader, QvSingleWireBody& body) {
  QvBody::BoxKind box = QvBody::kNoBox;
  QvPtr<QvWireEdge> edge;
  if (!stReadBody(reader, body, box) || !stReadPtr(reader, edge)) return 0;
  body.SetWireEdge(edge);
  return reader.CheckSchemaForNewData(kPrcSingleWireBody);
}

// Unlike the single wire, a null entry in this list fails the read.
static int stReadWireBody(QvDeserialization& reader, QvWireBody& body) {
  QvBody::BoxKind box = QvBody::kNoBox;
  const auto readEdge = [&] {
    QvPtr<QvWireEdge> edge;
    if (!stReadNeeded(reader, edge)) return 0;
    body.AddWireEdge(edge);
    return 1;
  };
  return stReadBody(reader, body, box) && reader.ReadList(readEdge) &&
         reader.CheckSchemaForNewData(kPrcWireBody);
}

namespace {

// Reads the record behind a type code.
struct TopologyRow {
  // DeserializePtrTopology looks this up in kItems, QvReadBodyOfContext in kBodies, and
  // QvSkipTopology in both.
  unsigned int code;
  int (*read)(QvDeserialization& reader, QvPtr<QvTopoItem>& item);
};

// Gives a typed reader the signature that a row needs. `item` is set after success, so a half-read
// object is dropped with its pointer.
template <class Item, int (*readItem)(QvDeserialization&, Item&)>
int Read(QvDeserialization& reader, QvPtr<QvTopoItem>& item) {
  const QvPtr<Item> read = new Item;
  if (!readItem(reader, *read)) return 0;
  item = read;
  return 1;
}

// Without a position there is no vertex.
int ReadMultipleVertex(QvDeserialization& reader, QvPtr<QvTopoItem>& item) {
  const QvPtr<QvMultipleVertex> vertex = new QvMultipleVertex;
  if (!stReadMultipleVertex(reader, *vertex)) return 0;
  // `item` stays null otherwise, though the read counts as a success. The record still keeps its
  // number in the context.
  if (vertex->GetPositions().GetSize() > 0) item = vertex;
  return 1;
}

// Reads the common head of a body and leaves the rest to the compact reader. That one gets the
// pointer by reference, so `item` takes whatever it holds afterwards.
template <class Body, int (*readBehind)(QvDeserialization&, QvPtr<Body>&)>
int ReadCompact(QvDeserialization& reader, QvPtr<QvTopoItem>& item) {
  QvPtr<Body> body = new Body;
  QvBody::BoxKind box = QvBody::kNoBox;
  if (!stReadBody(reader, *body, box) || !readBehind(reader, body)) return 0;
  item = body;
  return 1;
}
constexpr auto ReadCompactWire = ReadCompact<QvSingleWireBody, XKSingleWireBodyDeserialFunction>;
constexpr auto ReadCompactBrep = ReadCompact<QvBrepData, XKBrepDataDeserialFunction>;

// What stands inside a body, or inside one of its parts.
const TopologyRow kItems[] = {
    {kPrcMultipleVertex, ReadMultipleVertex},
    {kPrcUniqueVertex, Read<QvUniqueVertex, stReadUniqueVertex>},
    {kPrcWireEdge, Read<QvWireEdge, stReadWireEdge>},
    {kPrcEdge, Read<QvEdge, stReadEdge>},
    {kPrcCoEdge, Read<QvCoEdge, stReadCoEdge>},
    {kPrcLoop, Read<QvLoop, stReadLoop>},
    {kPrcFace, Read<QvFace, stReadFace>},
    {kPrcShell, Read<QvShell, stReadShell>},
    {kPrcConnex, Read<QvConnex, stReadConnex>},
    {kPrcSingleWireBody, Read<QvSingleWireBody, stReadSingleWireBody>},
    {kPrcBrepData, Read<QvBrepData, stReadBrepData>},
    {kPrcSingleWireBodyCompressed, ReadCompactWire},
    {kPrcBrepDataCompressed, ReadCompactBrep},
};

// The bodies of a context.
const TopologyRow kBodies[] = {
    {kPrcSingleWireBody, Read<QvSingleWireBody, stReadSingleWireBody>},
    {kPrcBrepData, Read<QvBrepData, stReadBrepData>},
    {kPrcWireBody, Read<QvWireBody, stReadWireBody>},
    {kPrcSingleWireBodyCompressed, ReadCompactWire},
    {kPrcBrepDataCompressed, ReadCompactBrep},
};

}  // namespace

// The way to all parts inside bodies. The readers of parts come back here for their own parts, so
// a body is read by recursion, depth first.
int QvDeserialization::DeserializePtrTopology(QvPtr<QvTopoItem>& item) {
  item = nullptr;
  bool isReference = false;
  unsigned int code = 0;  // or a number
  if (!Read(isReference, code)) return 0;
  // Zero is null, whether it was stored as a code or as a number.
  if (code == 0) return 1;
  QvContextSerialData* const context = CurrentContext();
  if (isReference) {
    if (!context) return 1;
    // Whoever walks through the body meets all of it again.
    if (!theRecordBytes.Take(context->BytesOfTopology(code))) return Fail();
    item = context->GetPtrFromIdReferenceTopology(code);
    return 1;
  }

  // A body goes eight levels deep in the usual case: brep, connex, shell, face, loop, coedge,
  // edge, vertex. The guard lasts for this call and stops a file that nests too far.
  const Nesting nesting(*this);
  if (!nesting) return Fail();
  const TopologyRow* const row = QvFindRow(kItems, code);
  if (!row && !CheckSchemaForNewData(code)) return 0;
  // The number is taken before the record is read, so an item is numbered ahead of its parts. An
  // unknown kind takes one too, or later references would miss their items. Until the read is done
  // the entry holds null, so a part can't get hold of its unfinished parent.
  const unsigned int number = context ? context->AddPtrToIdReferenceTopology(nullptr, 0) : 0;
  if (!row) return 1;
  // The difference at the end is what this record took, including its parts and the references
  // inside them. A reference to it takes the same amount again.
  const unsigned long long before = theRecordBytes.left;
  if (!row->read(*this, item)) return 0;
  if (!context) return 1;
  context->AddPtrToIdReferenceTopology(item, number);
  // Many faces and bodies meet at an edge or a vertex.
  const bool isShared = QvCast<QvWireEdge>(item.Value()) || QvCast<QvVertex>(item.Value());
  if (!isShared) context->SetBytesOfTopology(number, before - theRecordBytes.left);
  return 1;
}

// Reads the base data, then the flags and tolerances, then two optional values. The context is
// given its values when all reads have succeeded.
int QvReadTopoContext(QvDeserialization& reader, QvTopoContext& context) {
  char behaviour = 0;
  bool hasThickness = false, hasScale = false;
  QvTopoContext::CharacteristicValuesType values;
  if (!context.Deserialize2(&reader)) return 0;
  if (!reader.Read(behaviour, values.granularity, values.tolerance)) return 0;
  if (!stReadOptional(reader, values.smallestFaceThickness, &hasThickness)) return 0;
  if (!stReadOptional(reader, values.scale, &hasScale)) return 0;
  // The default depends on the granularity read above: 0.001 gives a thickness of 0.1.
  if (!hasThickness) values.smallestFaceThickness = 100.0 * values.granularity;
  if (!hasScale) values.scale = 1.0;
  // Three bits are kept, so 13 becomes 5.
  context.SetBehaviour(behaviour & 7);
  context.SetCharacteristicValues(values);
  return reader.CheckSchemaForNewData(kPrcTopoContext);
}

// Here a bare type code is stored, without the bit for a reference. The body takes no number in
// the context, but the parts inside it do.
int QvReadBodyOfContext(QvDeserialization& reader, QvPtr<QvBody>& body) {
  body = nullptr;
  unsigned int code = 0;
  if (!reader.Read(code)) return 0;
  if (code == 0) return 1;
  const TopologyRow* const row = QvFindRow(kBodies, code);
  // An unknown kind of body is no error as long as this check succeeds; `body` then stays null.
  if (!row) return reader.CheckSchemaForNewData(code);
  QvPtr<QvTopoItem> item;
  if (!row->read(reader, item)) return 0;
  body = QvCast<QvBody>(item.Value());
  return 1;
}

// Reads a record into an object that is thrown away, which moves the reader past it. Parts inside
// still take their numbers. An unknown code returns 0 as a failed read does, so `isKnown` must be
// looked at to tell them apart.
int QvSkipTopology(QvDeserialization& reader, unsigned int code, bool& isKnown) {
  isKnown = true;
  QvBody::BoxKind box = QvBody::kNoBox;
  switch (code) {
    case kPrcTopoContext:
      return QvReadTopoContext(reader, *QvPtr<QvTopoContext>(new QvTopoContext));
    // Just the common data is read, so any item could stand here. The temporary pointer lives
    // until the read has returned.
    case kPrcTopoItem: return QvReadTopoItem(reader, *QvPtr<QvLoop>(new QvLoop));
    case kPrcBody: return stReadBody(reader, *QvPtr<QvWireBody>(new QvWireBody), box);
    default: break;
  }
  const TopologyRow* row = QvFindRow(kItems, code);
  if (!row) row = QvFindRow(kBodies, code);
  isKnown = row != nullptr;
  QvPtr<QvTopoItem> item;
  return row && row->read(reader, item);
}
