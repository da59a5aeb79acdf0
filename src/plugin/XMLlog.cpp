/*
 * Writes the current scene as an XML document to a stream, piece by piece. initXMLlog opens the
 * document and fills one static record with the flag, the stream, its ownership and the start
 * time; endXMLlog walks the tree of nodes, appends the counts and the elapsed time, and clears
 * that record. The helpers in between write attributes into a start tag that their caller has
 * opened, so the order of calls is the order of the text. Nothing checks that the tags match.
 */
#include "plugin/XMLlog.h"

#include <algorithm>
#include <cstdarg>
#include <string>

#include "foundation/QvClock.h"
#include "foundation/QvFormat.h"
#include "foundation/QvMessages.h"
#include "foundation/QvPlainNumbers.h"
#include "foundation/QvString.h"
#include "foundation/QvUnicode.h"
#include "foundation/QvUnix.h"
#include "host/scene/GetMeta.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "plugin/SceneNodes.h"

// One record for the whole process, so two logs can't run side by side. The stream may be null
// while the log is active, when the file couldn't be created; pieces are then formatted and
// dropped.
static struct {
  bool active = false;
  std::FILE* stream = nullptr;
  bool isOwned = false;
  std::clock_t start = 0;
} s_log;

// Changes the flag alone. Without an initXMLlog before it there is no stream, and what is printed
// goes nowhere.
void setActiveLogFile(bool active) { s_log.active = active; }
bool bActiveLogfile() { return s_log.active; }

// Anybody may have put a link of that name there, and the log must not write where it leads.
static std::FILE* stNewFile() {
  constexpr char kPath[] = "/tmp/QuilmarTrace.xml";
  std::remove(kPath);
  // With "x" fopen fails if the name exists, so one that reappears after the removal gives null
  // instead of being opened.
  return std::fopen(kPath, "wx");
}

void printXMLlog(const wchar_t* format, ...) {
  if (!s_log.active) return;
  const QvPlainNumbers plainNumbers;
  wchar_t text[2600];
  va_list arguments;
  va_start(arguments, format);
  QvFormatInto(text, std::size(text), format, arguments);
  va_end(arguments);
  if (s_log.stream) QvWriteText(s_log.stream, text);
}

// Attributes

static std::wstring stEscaped(const wchar_t* text) {
  std::wstring escaped;
  for (; *text; ++text) {
    // Tabs and line breaks become character references because a parser turns bare ones in an
    // attribute into spaces. A '>' may stand there as it is.
    switch (*text) {
      case L'&': escaped += L"&amp;"; break;
      case L'<': escaped += L"&lt;"; break;
      case L'"': escaped += L"&quot;"; break;
      case L'\t': escaped += L"&#9;"; break;
      case L'\n': escaped += L"&#10;"; break;
      case L'\r': escaped += L"&#13;"; break;
      default: escaped += *text < L' ' ? L'\xFFFD' : *text;  // XML has no other control characters
    }
  }
  return escaped;
}

// The value must not be null, as stEscaped reads it up to its terminator.
static void stText(const wchar_t* name, const wchar_t* value) {
  printXMLlog(L" %s=\"", name);
  // Not through a format, which could cut it.
  if (s_log.stream) QvWriteText(s_log.stream, stEscaped(value).c_str());
  printXMLlog(L"\"");
}

static void stNumber(const wchar_t* name, int value) { printXMLlog(L" %s=\"%d\"", name, value); }
// Six decimals: a tolerance of 0.0000001 appears as 0.000000.
static void stNumber(const wchar_t* name, double value) { printXMLlog(L" %s=\"%f\"", name, value); }
// Zero is left out, so a mesh without lines has no linecount at all.
static void stCount(const wchar_t* name, int count) {
  if (count != 0) stNumber(name, count);
}
static void stFlag(const wchar_t* name, const void* data) {
  if (data) stNumber(name, 1);
}

// Nodes

static void stWriteDisplayName(e3_NODE& node) {
  wchar_t name[1024];
  node.GetDisplayName(name, std::size(name));
  stText(L"name", name);
}

static void stWriteNames(e3_NODE& node) {
  stWriteDisplayName(node);
  wchar_t name[1024];
  node.GetName(name, std::size(name));
  stText(L"nameID", name);
}

static void stWriteKind(e3_NODE& node) {
  static const wchar_t* const kKinds[] = {
      L"ProductOccurence", L"BrepModel",    L"Curve",    L"Direction", L"Plane",
      L"PointSet",         L"PolyBrepModel", L"PolyWire", L"Set",       L"CoordinateSystem"};
  // The kind and the statistics come from the extended style, but visibility from the node's own
  // style.
  const unsigned int style = GetExtendedStyle(node);
  if (style & kNodeOfEntity) {
    const unsigned int kind = (style & kNodeKindMask) >> 20;
    stNumber(L"param_steptype", static_cast<int>(kind));
    // Kinds count from 1, so 7 takes kKinds[6], PolyBrepModel; 0 and numbers past the table are
    // Unknown. The order of the names is therefore that of the numbers.
    const bool isKnown = kind >= 1 && kind <= std::size(kKinds);
    stText(L"steptypename", isKnown ? kKinds[kind - 1] : L"Unknown");
  }
  stNumber(L"e3type", node.GetType());
  stNumber(L"visibility", node.style & kStyleHidden ? 0 : 1);
  // The flags below are written as 0 too, unlike those of stFlag. Where they are absent, the node
  // has no statistics, rather than statistics that are all zero.
  if (!(style & kNodeHasStatistics)) return;
  const auto flag = [&](const wchar_t* name, unsigned int bit) {
    stNumber(name, style & bit ? 1 : 0);
  };
  flag(L"geometry", kNodeGeometry);
  flag(L"geometry_compressed", kNodeGeometryCompressed);
  flag(L"tessellation", kNodeTessellation);
  flag(L"tessellation_compressed", kNodeTessellationCompressed);
  flag(L"tessellation_computed", kNodeTessellationComputed);
  if (style & kNodeGeometryCompressed) {
    float tolerance = 0;
    node.GetParam(kParamTolerance, e3_Address(&tolerance), kValueFloat);
    stNumber(L"compressed_level", tolerance);
  }
}

static void stWriteMesh(const e3_MESH& mesh) {
  printXMLlog(L"<E3MESH");
  stCount(L"pointcount", mesh.vertexCount);
  stCount(L"facecount", mesh.faceCount);
  stCount(L"linecount", mesh.lineCount);
  stCount(L"txtcount", mesh.textureCoordinateCount);
  stCount(L"ncount", mesh.normalCount);
  stFlag(L"hasNfaces", mesh.faceNormals);
  stFlag(L"hasTfaces", mesh.faceTextures);
  stFlag(L"hasCfaces", mesh.faceColors);
  stFlag(L"pervertexalpha", mesh.alphas);
  stFlag(L"colors", mesh.colors);
  stFlag(L"haslinecolors", mesh.lineColors);
  if (mesh.material) {
    const plain::POINT3D diffuse = mesh.material->GetDiffuse();
    stNumber(L"mR", diffuse.x);
    stNumber(L"mG", diffuse.y);
    stNumber(L"mB", diffuse.z);
  }
  printXMLlog(L">\n</E3MESH>\n");
}

static void stWriteCamera(e3_GENERIC& camera) {
  printXMLlog(L"<E3CAMERA");
  // The parameter holds the address of a node as a plain number. For zero the element is written
  // without attributes.
  if (auto* view = reinterpret_cast<e3_NODE*>(camera.GetParam(kParamCamera, 0, kValueNone))) {
    stNumber(L"e3type", view->GetType());
    stWriteDisplayName(*view);
  }
  printXMLlog(L"></E3CAMERA>\n");
}

// Row 3 holds the translation: a part moved by 0.5 along x has a3_0="0.500000".
static void stWriteMatrix(const plain::MATRIX3D& matrix) {
  printXMLlog(L" <MATRIX");
  for (int row = 0; row < 4; ++row) {
    for (int column = 0; column < 4; ++column) {
      printXMLlog(L" a%d_%d=\"%f\"", row, column, matrix.m[row][column]);
    }
  }
  printXMLlog(L">\n</MATRIX>\n");
}

static void stWriteMetadata(e3_NODE& node) {
  const e3_var basic = GetMeta(&node, "Basic", /*add=*/0);
  e3_varObject* entries = nullptr;
  basic.copy_to(entries);
  for (int i = 0; entries && i < entries->size(); ++i) {
    int number = 0;
    const char* key = entries->KeyAt(i, &number);
    if (!key) continue;
    QvString text;
    g_CopyUTF8ToQVString(key, text);
    printXMLlog(L"<ATTRIBUTE");
    stText(L"Name", text);
    // A value of another type leaves an ATTRIBUTE with its Name alone.
    if (entries->ValueAt(i)->Type() == kVarString) {
      g_CopyUTF8ToQVString(entries->ValueAt(i)->c_str(), text);
      stText(L"Value", text);
    }
    printXMLlog(L"/>");
  }
}

// A node and its siblings, with all below them.
static void stWriteNodes(e3_NODE* node) {
  // Siblings are taken by the loop and children by recursion, so the stack grows with the depth of
  // the tree and not with its width. The children come before the end tag, which nests the
  // elements as the nodes are nested.
  for (; node; node = node->nextSibling) {
    printXMLlog(L"<NODE");
    stWriteNames(*node);
    printXMLlog(L" ptr=\"0x%I64x\"", static_cast<unsigned long long>(e3_Address(node)));
    stWriteKind(*node);
    printXMLlog(L">\n");
    if (e3_GENERIC* object = node->object) {
      if (object->GetType() == kClassMesh) stWriteMesh(static_cast<e3_MESH&>(*object));
      if (object->GetType() == kClassSprite) printXMLlog(L"<E3SPRITE></E3SPRITE>\n");
      if (object->GetType() == kClassCamera) stWriteCamera(*object);
    }
    stWriteMatrix(node->GetMatrix());
    stWriteMetadata(*node);
    stWriteNodes(node->firstChild);
    printXMLlog(L"</NODE>\n");
  }
}

// Figures

static void stWriteObjectCounts(const e3_SCENE& scene) {
  int meshes = 0, sprites = 0, cameras = 0;
  for (const e3_NODE* node : scene.nodes) {
    if (!node->object) continue;
    meshes += node->object->GetType() == kClassMesh;
    sprites += node->object->GetType() == kClassSprite;
    cameras += node->object->GetType() == kClassCamera;
  }
  printXMLlog(L"<STATS_E3 ");
  // What the three kinds leave over: of 3 nodes, one with a mesh and one with a camera, 1 is
  // counted here.
  stNumber(L"Nodes", scene.nodes.count - meshes - sprites - cameras);
  stNumber(L"Meshes", meshes);
  stNumber(L"Sprites", sprites);
  stNumber(L"Cameras", cameras);
  printXMLlog(L"></STATS_E3>\n");
}

static void stWriteImportCounts(const QvNuvoGlobalHelper& helper) {
  printXMLlog(L"<STATS_COUNTER ");
  stNumber(L"Geometries_count", static_cast<int>(helper.compressibleGeometries));
  stNumber(L"Compressed_Geometries_count", static_cast<int>(helper.compressedGeometries));
  stNumber(L"Faceted_count", static_cast<int>(helper.tessellations));
  stNumber(L"Compressed_Faceted_count", static_cast<int>(helper.highlyCompressedTessellations));
  // Without a compressed geometry there is no smallest tolerance to report.
  if (helper.compressedGeometries != 0) stNumber(L"Min_tolerance", helper.smallestTolerance);
  printXMLlog(L"/>\n");
}

// The document

void initXMLlog(bool active, std::FILE* stream, const wchar_t* cadFile) {
  s_log.start = get_startclock();
  s_log.active = active;
  // Leaves before stNewFile, so an inactive log doesn't remove the file of an earlier trace.
  if (!active) return;
  s_log.stream = stream ? stream : stNewFile();
  // False also when the file couldn't be created, so that endXMLlog doesn't hand null to fclose.
  s_log.isOwned = !stream && s_log.stream;
  printXMLlog(L"<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<QUILMAR_SESSION");
  stText(L"file", cadFile ? cadFile : L"NoCADFIle");
  printXMLlog(L">\n");
}

void endXMLlog(const QvNuvoGlobalHelper* globalHelper) {
  if (!s_log.active) return;
  // The scene is looked up only now, so it must still exist at this call. Without one the tree is
  // empty and STATS_E3 is left out.
  const e3_SCENE* scene = getScene();
  printXMLlog(L"<E3_NODES_TREE>\n");
  if (scene) stWriteNodes(scene->firstNode);
  printXMLlog(L"</E3_NODES_TREE>\n");
  if (scene) stWriteObjectCounts(*scene);
  if (globalHelper) stWriteImportCounts(*globalHelper);
  printXMLlog(L"<STATS_PRC elapsed=\"%g\"", get_rounded_time(s_log.start));
  for (const wchar_t* name : {L"Memory_used", L"Peak_memory_used", L"Virtual_memory_used",
                              L"Peak_virtual_memory_used"}) {
    stNumber(name, 0);
  }
  printXMLlog(L"/>\n</QUILMAR_SESSION>\n");
  if (s_log.isOwned) std::fclose(s_log.stream);
  // Switches the log off and forgets the stream: a second call returns at once, and a caller's
  // stream, which stays open, gets no more text.
  s_log = {};
}
