#include "plugin/MarkupMeshes.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <new>
#include <optional>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "foundation/QvBudget.h"
#include "geometry/core/QvgMakeOrthonormal.h"
#include "markup/QvMarkup.h"
#include "markup/QvMarkupEnvironment.h"
#include "markup/QvMarkupLeader.h"
#include "plugin/HostPoints.h"
#include "plugin/LinePatterns.h"
#include "plugin/MeshAssembly.h"
#include "plugin/QvNuvoCascadedAttributes.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "plugin/QvPMITessellationBuilder.h"
#include "plugin/QvTextTessellationBuilder.h"
#include "plugin/SceneNodes.h"
#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvLinePattern.h"
#include "prc/model/QvModelFile.h"
#include "prc/model/QvStepSession.h"
#include "tessellation/data/QvTessDataIteratorMarkup.h"
#include "text/FontLib.h"
#include "text/WindingFill.h"

namespace {

using Points = std::vector<QvgVector3d>;
using Meshes = std::vector<HostPtr<e3_MESH>>;

// Whether triangles between the middle and each side fill a polygon.  Where it has inner corners,
// some may turn against the others, and cover what lies outside.  `normal` becomes the polygon's.
bool SeesAllSides(const QvgVector3d& middle, const Points& corners, QvgVector3d& normal) {
  Points turns;  // normals, each twice as long as its triangle is large
  QvgVector3d sum;
  for (std::size_t i = 0; i < corners.size(); ++i) {
    const QvgVector3d& next = corners[(i + 1) % corners.size()];
    const QvgVector3d turn = (corners[i] - middle) * (next - middle);
    turns.push_back(turn);
    sum += turn;
    normal += turn.dot(normal) < 0 ? -turn : turn;  // the halves of an hourglass would cancel out
  }
  if (sum.dot(normal) < 0) normal = -normal;
  const double rounding = 1e-6 * normal.lengthSqr();
  return std::none_of(turns.begin(), turns.end(), [&](const QvgVector3d& turn) {
    return turn.dot(normal) < -rounding;
  });
}

// Triangles that fill a polygon of any outline, three points for each.  None where that would take
// too long, or for damaged corners.
Points CutPolygon(const QvgVector3d& middle, const Points& corners, QvgVector3d normal) {
  // Every side is held against all others.
  if (!theSearchEffort.Take(corners.size() * corners.size() / 4)) return {};
  QvgVector3d x(1, 0, 0);
  if (QvFailed(QvgMakeOrthonormal(normal, x))) return {};
  const QvgVector3d y = normal * x;
  std::vector<yx_Point2D> outline, points;
  for (const QvgVector3d& corner : corners) {
    const QvgVector3d place = corner - middle;
    outline.push_back({static_cast<float>(place.dot(x)), static_cast<float>(place.dot(y))});
    if (!std::isfinite(outline.back().x) || !std::isfinite(outline.back().y)) return {};
  }
  std::vector<int> indices;
  FillByWinding({outline}, points, indices);
  // Sides that cross make many: 70,000 triangles for two hundred sides, in a tenth of a second.
  theSearchEffort.Spend(7 * indices.size());
  Points triangles;
  for (const int i : indices) triangles.push_back(middle + points[i].x * x + points[i].y * y);
  return triangles;
}

/// Lines and faces, each in its colour, that become a mesh.  Colours are packed as drawings have
/// them: red in the lowest byte, then green and blue.
class Strokes {
 public:
  void AddPolyLine(const Points& points, unsigned int color) {
    const int first = AddPoints(points);
    for (int i = first + 1; i < PointCount(); ++i) {
      m_lines.push_back({{i - 1, i}});
      m_lineColors.push_back(Unpacked(color));
    }
  }
  void AddTriangles(const Points& corners, unsigned int color) {
    const int first = AddPoints(corners);
    for (int i = first; i + 2 < PointCount(); i += 3) AddFace(i, i + 1, i + 2, color);
  }
  void AddQuads(const Points& corners, unsigned int color) {
    const int first = AddPoints(corners);
    for (int i = first; i + 3 < PointCount(); i += 4) {
      AddFace(i, i + 1, i + 2, color);
      AddFace(i, i + 2, i + 3, color);
    }
  }
  /// Triangles around the middle of the corners, if that sees all sides.
  void AddPolygon(Points corners, unsigned int color) {
    if (corners.empty()) return;
    QvgVector3d sum;
    for (const QvgVector3d& corner : corners) sum += corner;
    const QvgVector3d center = sum / static_cast<double>(corners.size());
    QvgVector3d normal;
    if (!SeesAllSides(center, corners, normal)) {
      const Points triangles = CutPolygon(center, corners, normal);
      if (!triangles.empty()) return AddTriangles(triangles, color);
    }
    corners.push_back(center);
    const int first = AddPoints(corners), middle = PointCount() - 1;
    for (int i = first; i < middle; ++i) AddFace(i, i + 1 < middle ? i + 1 : first, middle, color);
  }

  /// Null when there is nothing to see, or no memory for it.
  HostPtr<e3_MESH> CreateMesh() const;

 private:
  static plain::POINT3D Unpacked(unsigned int color) {
    return {(color & 0xFF) / 255.0f, (color >> 8 & 0xFF) / 255.0f, (color >> 16 & 0xFF) / 255.0f};
  }
  int PointCount() const { return static_cast<int>(m_points.size()); }
  int AddPoints(const Points& points) {
    const int first = PointCount();
    std::transform(points.begin(), points.end(), std::back_inserter(m_points), ToHost);
    return first;
  }
  void AddFace(int a, int b, int c, unsigned int color) {
    const auto [known, isNew] = m_colorPlaces.emplace(color, static_cast<int>(m_colors.size()));
    if (isNew) m_colors.push_back(Unpacked(color));
    const int place = known->second;
    m_faces.push_back({{a, b, c}});
    m_faceColors.push_back({{place, place, place}});
  }

  std::vector<plain::POINT3D> m_points;
  std::vector<e3_LINE> m_lines;
  std::vector<plain::POINT3D> m_lineColors;
  std::vector<e3_FACE> m_faces;
  std::vector<e3_FACE> m_faceColors;
  std::vector<plain::POINT3D> m_colors;
  std::unordered_map<unsigned int, int> m_colorPlaces;
};

HostPtr<e3_MESH> Strokes::CreateMesh() const {
  if (m_points.empty()) return nullptr;
  HostPtr<e3_MESH> mesh = CreateMeshObject();
  if (!mesh || !mesh->AllocateVertices(PointCount())) throw std::bad_alloc();
  std::copy(m_points.begin(), m_points.end(), mesh->vertices);
  KeepPointsInReach(mesh->vertices, mesh->vertexCount);
  if (!m_lines.empty()) {
    if (!mesh->AllocateLines(static_cast<int>(m_lines.size())) || !mesh->AllocateLineColors()) {
      throw std::bad_alloc();
    }
    std::copy(m_lines.begin(), m_lines.end(), mesh->lines);
    std::copy(m_lineColors.begin(), m_lineColors.end(), mesh->lineColors);
  }
  if (!m_faces.empty()) {
    if (!mesh->AllocateFaces(static_cast<int>(m_faces.size())) || !mesh->EnableFaceColors() ||
        !mesh->AllocateColors(static_cast<int>(m_colors.size()))) {
      throw std::bad_alloc();
    }
    std::copy(m_faces.begin(), m_faces.end(), mesh->faces);
    std::copy(m_faceColors.begin(), m_faceColors.end(), mesh->faceColors);
    std::copy(m_colors.begin(), m_colors.end(), mesh->colors);
  }
  return mesh;
}

/// All in one mesh; null for nothing.
HostPtr<e3_MESH> Join(Meshes meshes) {
  meshes.erase(std::remove(meshes.begin(), meshes.end(), nullptr), meshes.end());
  if (meshes.empty()) return nullptr;
  std::vector<const e3_MESH*> others;
  for (std::size_t i = 1; i < meshes.size(); ++i) others.push_back(meshes[i].get());
  if (!MergeE3Mesh(*meshes.front(), others)) throw std::bad_alloc();
  return std::move(meshes.front());
}

// Lines of one colour.  What cannot be dashed stays as it is.
HostPtr<e3_MESH> Dashed(HostPtr<e3_MESH> lines, double unit) {
  if (!lines) return lines;
  QvTArray<float> lengths = Dotted();  // in millimetres
  const auto divide = [&](double by) {
    for (float& length : lengths) length = static_cast<float>(length / by);
    return CreateLinePattern(*lines, lengths, unit);
  };
  HostPtr<e3_MESH> dashes = divide(unit);
  if (!dashes) dashes = divide(10);
  if (!dashes || !dashes->AllocateLineColors()) return lines;
  std::fill_n(dashes->lineColors, dashes->lineCount, lines->lineColors[0]);
  return dashes;
}

/// A part of a drawing that stands still, or turns to the viewer.
struct Sketch {
  Strokes strokes;
  std::map<unsigned int, Strokes> dashes;  // by colour
  Meshes texts;

  HostPtr<e3_MESH> CreateMesh(double unit) {
    texts.push_back(strokes.CreateMesh());
    for (const auto& [color, lines] : dashes) texts.push_back(Dashed(lines.CreateMesh(), unit));
    return Join(std::move(texts));
  }
};

void FinishMarkupMesh(e3_MESH& mesh) {
  for (const int code : {1, 1201, 1203, 0, 1202, 2}) mesh.Update(code);
  mesh.SetDoubleSide(true);
  mesh.UpdateBox();
}

/// What a markup and its leaders draw, entry after entry.
class MarkupDrawing {
 public:
  explicit MarkupDrawing(double unit) : m_unit(unit) {}
  /// `color` is for what comes before the first one of the drawing.
  void Add(const QvMarkupTessData& drawing, unsigned int color);
  MarkupMeshes Finish();

 private:
  void Draw(const QvTessDataIteratorMarkup& entry);
  void DrawText(const QvTessDataIteratorMarkup& entry);
  Points PointsOf(const QvTessDataIteratorMarkup& entry) const;
  void BeginSprite(const QvgVector3d& position);
  void EndSprite(bool keepsSize);

  const double m_unit;
  MarkupMeshes m_meshes;

  // Each drawing begins anew with these.
  const QvMarkupTessData* m_drawing = nullptr;
  QvMarkupEnvironment m_environment;
  unsigned int m_color = 0;
  bool m_isDashed = false;
  QvFontKey m_font;

  Sketch m_still;
  std::optional<Sketch> m_sprite;  // within a block that turns to the viewer
  POINT3D m_position;              // of that
};

void MarkupDrawing::Add(const QvMarkupTessData& drawing, unsigned int color) {
  m_drawing = &drawing;
  m_environment = {};
  m_color = color;
  m_isDashed = false;
  m_font = {};
  QvTessDataIteratorMarkup entry(drawing);
  while (entry.Next()) {
    if (entry.Kind() == kMarkupFixedSize && entry.IsBegin()) entry.LeaveBlock();
    Draw(entry);
  }
  if (m_sprite) EndSprite(/*keepsSize=*/false);
}

MarkupMeshes MarkupDrawing::Finish() {
  m_meshes.mesh = m_still.CreateMesh(m_unit);
  for (e3_MESH* mesh : {m_meshes.mesh.get(), m_meshes.leaders.get()}) {
    if (mesh) FinishMarkupMesh(*mesh);
  }
  return std::move(m_meshes);
}

// A style may give lines no more than a color and a width.
bool HasDashes(int style) {
  const QvCategory1LineStyles& styles = thepStepSession->LineStyles();
  return !styles.ValidIndex(style) || styles.Value(style)->IsLinePatternVPicture() ||
         styles.Value(style)->LinePatternIndex() != 0;
}

void MarkupDrawing::Draw(const QvTessDataIteratorMarkup& entry) {
  Sketch& sketch = m_sprite ? *m_sprite : m_still;
  switch (entry.Kind()) {
    case kMarkupPolyLine:
      (m_isDashed ? sketch.dashes[m_color] : sketch.strokes).AddPolyLine(PointsOf(entry), m_color);
      break;
    case kMarkupTriangles: sketch.strokes.AddTriangles(PointsOf(entry), m_color); break;
    case kMarkupQuads: sketch.strokes.AddQuads(PointsOf(entry), m_color); break;
    case kMarkupPolygon: sketch.strokes.AddPolygon(PointsOf(entry), m_color); break;
    case kMarkupText: DrawText(entry); break;
    case kMarkupColor: m_color = entry.Word(0); break;
    case kMarkupLineStipple:
      m_isDashed = entry.IsBegin() && HasDashes(static_cast<int>(entry.Word(0)));
      break;
    case kMarkupFont: m_font = QvFontKey(static_cast<int>(entry.Word(0)), entry.Word(1)); break;
    case kMarkupMatrix:
      if (!entry.IsBegin()) return m_environment.PopMatrix();
      m_environment.PushMatrix();
      m_environment.MultMatrix(entry.Matrix());
      break;
    case kMarkupFaceView:
    case kMarkupFrameDraw:
      if (entry.IsBegin()) BeginSprite(entry.Point(0));
      else if (m_sprite) EndSprite(entry.Kind() == kMarkupFrameDraw && !m_drawing->IsZoomable());
  }
}

// What turns to the viewer lies in the plane of the screen.
Points MarkupDrawing::PointsOf(const QvTessDataIteratorMarkup& entry) const {
  Points points;
  points.reserve(entry.PointCount());
  for (unsigned int i = 0; i < entry.PointCount(); ++i) {
    points.push_back(m_environment.TransformPoint(entry.Point(i)));
    if (m_sprite) points.back().z = 0;
  }
  return points;
}

// What the letters of a text mean in the symbol font.  What is no symbol there stays as it is.
QvString SymbolsInUnicode(const QvString& text) {
  std::wstring symbols = text.IsEmpty() ? L"" : text.val();
  for (wchar_t& character : symbols) {
    const wchar_t symbol = QvMarkup::stConvertLUMEXSymbolsToIso(character);
    if (symbol != L'?') character = symbol;
  }
  return QvString(symbols.c_str());
}

// For texts before which no font is set.
QvFontKey DefaultFont() {
  QvFontKey font;
  FontLibFindFontKey(FontLibFindFontFamily(QvString()), /*size=*/0, /*attributes=*/0, font);
  FontLibCreateTextByVector(font, L"a");  // which opens the font
  return font;
}

void MarkupDrawing::DrawText(const QvTessDataIteratorMarkup& entry) {
  const unsigned int number = entry.Word(0);
  if (number >= m_drawing->Texts().GetSize()) return;
  if (!m_font.IsValid()) m_font = DefaultFont();
  const QvString& text = m_drawing->Texts()[number];
  const unsigned char rgb[] = {static_cast<unsigned char>(m_color),
                               static_cast<unsigned char>(m_color >> 8),
                               static_cast<unsigned char>(m_color >> 16)};
  m_environment.SetColor(rgb);
  HostPtr<e3_MESH> letters = QvTextTessellationBuilder::stDrawText(
      m_environment, m_font, {entry.Coord(0), entry.Coord(1)},
      m_font.Has(kFontLacksSymbols) ? SymbolsInUnicode(text) : text);
  if (letters) (m_sprite ? *m_sprite : m_still).texts.push_back(std::move(letters));
}

// The matrices around the block place its point, and say how large it is.  What it holds lies about
// that point, where only matrices within the block move and turn it.
void MarkupDrawing::BeginSprite(const QvgVector3d& position) {
  m_position = ToHost(m_environment.TransformPoint(position));
  KeepPointsInReach(&m_position, 1);
  if (m_sprite) return;
  m_sprite.emplace();
  const double scale = std::abs(m_environment.GetMatrix().ScaleUniform());
  m_environment.PushMatrix();
  m_environment.LoadIdentity();
  m_environment.Scale(scale, scale, scale);
}

void MarkupDrawing::EndSprite(bool keepsSize) {
  m_environment.PopMatrix();
  HostPtr<e3_MESH> mesh = m_sprite->CreateMesh(m_unit);
  m_sprite.reset();
  if (!mesh) return;
  FinishMarkupMesh(*mesh);
  if (m_meshes.sprites.empty()) {
    // The leaders, and what else was drawn up to here, have a node of their own.
    m_meshes.leaders = m_still.strokes.CreateMesh();
    m_still.strokes = {};
  }
  m_meshes.sprites.emplace_back(std::move(mesh), m_position, keepsSize);
}

// False when there is too much to draw.  Any number of notes and leaders may name one drawing, so
// each of them pays for it.
bool TakeDrawing(const QvMarkupTessData* drawing) {
  unsigned long long size = 1;
  if (drawing) size += drawing->SizeWire().GetSize() + drawing->Coords().GetSize();
  QvNuvoGlobalHelper* helper = QvNuvoCascadedAttributes::stm_psGlobalHelper;
  return !helper || helper->markupDrawings.Take(size);
}

// The colour of an entity's style, in which its drawing begins; `other` for none.
unsigned int ColorOf(const QvStep& entity, unsigned int other) {
  const QvCategory1LineStyles& styles = thepStepSession->LineStyles();
  const int index = entity.Source() ? entity.Source()->Graphics().InitialLineAttr() : -1;
  if (!styles.ValidIndex(index) || styles.Value(index)->LineColorIndex() == -1) return other;
  return QvPackColor(styles.Value(index)->RgbColor());
}

}  // namespace

MarkupMeshes CreateMarkupMeshes(const QvMarkup& markup, double unit) {
  if (!markup.Tessellation() || !TakeDrawing(markup.Tessellation())) return {};
  const unsigned int color = ColorOf(markup, /*other=*/0);
  MarkupDrawing drawn(unit);
  std::unordered_set<const QvMarkupLeader*> leaders;
  for (const QvMarkupLeader* leader : markup.Leaders()) {
    // It may be the first of a chain, whose others the markup may list as well.
    while (leader && leaders.insert(leader).second && TakeDrawing(leader->Tessellation())) {
      if (leader->Tessellation()) drawn.Add(*leader->Tessellation(), ColorOf(*leader, color));
      leader = leader->Next();
    }
  }
  drawn.Add(*markup.Tessellation(), color);
  MarkupMeshes meshes = drawn.Finish();
  meshes.isOnTop = markup.Tessellation()->IsOnTop();
  return meshes;
}

void MarkupMeshes::Attach(e3_NODE& node) const {
  node.SetDoubleSide(true);
  if (isOnTop) gSetExtendedStyle(node, kNodeOnTop);
  // Without what the first sprite says about itself.
  const unsigned int style = GetExtendedStyle(node) | kNodePartOfMarkup;
  const auto addChild = [&](const wchar_t* name) -> e3_NODE& {
    e3_NODE* child = gCreateSignedUIChildWithUniqueID(node, style, name);
    child->SetDoubleSide(true);
    return *child;
  };
  if (mesh) node.SetObject(mesh.get());
  if (leaders) addChild(L"1").SetObject(leaders.get());
  // Nothing else can stand on a node that turns.
  bool isFree = !mesh && !leaders;
  for (const QvPMISpriteHelper& sprite : sprites) {
    sprite.Build(std::exchange(isFree, false) ? node : addChild(L"2"));
  }
}

std::vector<QvgBoundingBox> MarkupMeshes::Boxes() const {
  std::vector<QvgBoundingBox> boxes;
  for (const e3_MESH* each : {mesh.get(), leaders.get()}) {
    if (each) boxes.emplace_back(FromHost(each->box.min), FromHost(each->box.max));
  }
  for (const QvPMISpriteHelper& sprite : sprites) boxes.push_back(sprite.Box());
  return boxes;
}

const MarkupMeshes& QvPMITessellationBuilder::DrawingOf(const QvMarkup& markup) {
  const auto [known, isNew] = m_drawings.try_emplace(&markup);
  if (isNew) known->second = CreateMarkupMeshes(markup, m_model.Unit());
  return known->second;
}
