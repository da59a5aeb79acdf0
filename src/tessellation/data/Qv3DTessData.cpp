/*
 * Reads a tessellation from a binary record or from plain text, brings its index lists into a
 * state that can be relied on, and makes normals for triangles, strips and fans. The faces hold no
 * indexes themselves but describe stretches of the shared lists, so lists and faces must change
 * together. Reading therefore ends with a pass over all faces: where normals were left out, room
 * for them is made first, and then wrong references are removed.
 */
#include "tessellation/data/Qv3DTessData.h"

#include <algorithm>
#include <vector>

#include "foundation/QvPlainNumbers.h"
#include "foundation/QvgVector.h"
#include "prc/reading/QvDeserialization.h"
#include "tessellation/compressed/XKQv3DTessDataReader.h"  // one of two forms of the record
#include "tessellation/data/QvTessEntityRuns.h"

int Qv3DTessData::Deserialize2(QvDeserialization* reader) {
  if (!QvBaseTessData::Deserialize2(reader)) return 0;
  const unsigned int version = reader->FileVersion();
  // Stored as a double but kept as a float. It is read at one of two places, depending on the
  // version.
  const auto readCreaseAngle = [&] {
    double angle = 0.0;
    if (!reader->Read(angle)) return 0;
    m_creaseAngle = static_cast<float>(angle);
    return 1;
  };

  bool hasFaces = false;
  if (!reader->Read(hasFaces)) return 0;
  // Up to version 7038 the record has no flag for loops, and they follow the faces.
  bool hasLoops = hasFaces;
  if (version > 7038 && !reader->Read(hasLoops)) return 0;
  SetIsFaceTopology(hasFaces);
  SetIsLoopTopology(hasLoops);
  if (version > 7046) {
    if (!reader->Read(m_mustRecalculateNormals)) return 0;
    char flags = 0;
    // The flags and the angle are in the record only if normals are to be made; otherwise the
    // flags become 0 and the angle stays as it was.
    if (m_mustRecalculateNormals && (!reader->get_character(&flags) || !readCreaseAngle())) {
      return reader->Fail();
    }
    m_normalsRecalculationFlags = static_cast<unsigned char>(flags);
  }

  if (!reader->ReadValues(m_normals)) return 0;
  if (!reader->ReadValues(m_wireIndices)) return 0;
  if (!reader->ReadValues(m_triangleIndices)) return 0;
  // A face of a newer kind stays empty, and the others keep their numbers.
  const auto readFace = [&](QvFaceTessData& face) {
    return reader->ReadTyped(kPrcTessFace, [&] {
      // Faces are given the length of the triangle list, which therefore has to be read before
      // them.
      return face.Deserialize2(reader, m_triangleIndices.GetSize());
    });
  };
  if (!reader->ReadValues(m_faces, readFace)) return 0;
  if (!reader->ReadValues(m_textureUV)) return 0;
  if (version <= 7046 && !readCreaseAngle()) return 0;
  if (!reader->CheckSchemaForNewData(kPrcTess3D)) return reader->Fail();

  // This order matters: the faces count places for the normals, so checking them against the
  // shorter stored list would judge them by the wrong places.
  if (m_mustRecalculateNormals) AddMissingNormals();
  CheckConsistencyAtReading();
  return 1;
}

int Qv3DTessData::DeserializeCompact(QvDeserialization* reader) {
  return XKQv3DTessDataDeserialFunction(reader, this);
}

// Calls `visit` with the place of each normal of the face in the tessellation's indexes.  Answers
// where the face ends there.
template <class Visit>
static unsigned int stVisitNormals(const QvFaceTessData& face, Visit visit) {
  // An entity has either one normal ahead of all its vertices or one ahead of each; a vertex then
  // takes its texture coordinates and its point. For a single triangle with one texture
  // coordinate, starting at 0, normals of its own lie at 0, 3 and 6 and the face ends at 9. With
  // one normal for all, that lies at 0 and the end is 7.
  unsigned int place = face.StartTriangles();
  QvTessEntityRuns run(face);
  while (run.Next()) {
    // Such a run takes up no places in the triangle list.
    if (run.vertices < 3) continue;
    for (unsigned int entity = 0; entity < run.entities; ++entity) {
      if (run.oneNormal) visit(place++);
      for (unsigned int vertex = 0; vertex < run.vertices; ++vertex) {
        if (!run.oneNormal) visit(place++);
        place += run.uvCoordinates + 1;
      }
    }
  }
  return place;
}

// The file left the normals out of the indexes, but the faces count their places.  The stored
// indexes move up between them, and the normals become the first one.
void Qv3DTessData::AddMissingNormals() {
  const unsigned int stored = m_triangleIndices.GetSize();
  if (stored == 0) return;
  // Each normal comes with a point at least, so that the list can at most double.
  std::vector<bool> isNormal(2 * std::size_t{stored});
  QvTessIndexClaims claims(2 * stored);
  unsigned int end = 0;
  for (const QvFaceTessData& face : m_faces) {
    // `mark` writes without a check of its own and relies on the claims, which are made for as
    // many places as `isNormal` has.
    if (!claims.Admit(face)) continue;
    const auto mark = [&](unsigned int place) { isNormal[place] = true; };
    // Faces needn't come in the order of their places, so the farthest end counts.
    end = std::max(end, stVisitNormals(face, mark));
  }

  QvTArray<unsigned int> full(end);
  const unsigned int* next = m_triangleIndices.begin();
  unsigned int place = 0;
  for (; place < end; ++place) {
    // The place of a normal is passed over and keeps the 0 that the new list is expected to start
    // with. Stored points p, q, r of a triangle with one normal become 0, p, q, r; with three
    // normals they become 0, p, 0, q, 0, r.
    if (isNormal[place]) continue;
    if (next == m_triangleIndices.end()) break;
    full.begin()[place] = *next++;
  }
  full.SetSize(static_cast<int>(place));  // faces beyond it ask for more than was stored
  m_triangleIndices = std::move(full);
  // Index 0 needs a normal to lead to. In an empty list this one takes that place, without a
  // length until real normals are made.
  for (int i = 0; i < 3; ++i) m_normals.Add(0.0f);
}

void Qv3DTessData::CheckConsistencyAtReading() {
  const auto hasPoint = [this](unsigned int index) { return HasPoint(index); };
  if (!std::all_of(m_wireIndices.begin(), m_wireIndices.end(), hasPoint)) {
    // The faces count their wires along one shared list, so a single wrong index costs all of them
    // their wires.
    m_wireIndices.ReSet();
    for (QvFaceTessData& face : m_faces) face.GetSizeWire().ReSet();
  }
  QvTessIndexClaims claims(m_triangleIndices.GetSize());
  for (QvFaceTessData& face : m_faces) {
    // An emptied face stays in the list, and so the numbers of the others don't shift.
    if (!face.CheckConsistencyAtReading(*this, claims)) face.ReSet();
  }
}

unsigned int Qv3DTessData::GetNumberOfFacets() const {
  // The sum is kept in 64 bits and cut to 32 only when it is returned.
  std::uint64_t facets = 0;
  for (const QvFaceTessData& face : m_faces) facets += face.GetNumberOfFacets();
  return static_cast<unsigned int>(facets);
}

unsigned int Qv3DTessData::GetNumberEntities() const {
  std::uint64_t entities = 0;
  for (const QvFaceTessData& face : m_faces) entities += face.NumberOfEntities();
  return static_cast<unsigned int>(entities);
}

// The texture coordinates name no point, and stay.
void Qv3DTessData::ReSetData() {
  // The settings for making normals, the crease angle and the sphere stay as well.
  QvBaseTessData::ReSetData();
  m_normals.ReSet();
  m_wireIndices.ReSet();
  m_triangleIndices.ReSet();
  m_faces.ReSet();
}

bool Qv3DTessData::EvaluateAndAddNormalFrom3Points(int a, int b, int c, int& normal) {
  const auto point = [this](int place) {
    const float* const coords = &Coords()[place + 2] - 2;  // all three must be there
    return QvgVector3d(coords[0], coords[1], coords[2]);
  };
  // The order of the points decides the side: (0,0,0), (1,0,0), (0,1,0) give (0,0,1), and swapping
  // the last two gives (0,0,-1).
  QvgVector3d direction = (point(b) - point(a)) * (point(c) - point(a));
  const bool hasArea = !QvFailed(direction.normalize());
  // The place is taken before the numbers are added. With two normals in the list it is 6.
  normal = hasArea ? static_cast<int>(m_normals.GetSize()) : 0;
  // Without an area something is added only to an empty list, so that the answered place 0 exists.
  if (hasArea || m_normals.GetSize() == 0) {
    for (int i = 0; i < 3; ++i) m_normals.Add(static_cast<float>(direction[i]));
  }
  return hasArea;
}

bool Qv3DTessData::AddNormalsOfRun(const QvTArray<int>& points, bool isFan,
                                   QvTArray<int>& normals) {
  QvTArray<int> added;
  for (int i = 0; i + 2 < static_cast<int>(points.GetSize()); ++i) {
    // In a strip every other triangle goes round the opposite way, so its ends are swapped to keep
    // the normals on one side. Points 0 to 4 make 0 1 2, then 3 2 1, then 2 3 4; as a fan they
    // make 0 1 2, 0 2 3, 0 3 4.
    const bool isTurned = !isFan && i % 2 == 1;
    const int first = isFan ? 0 : isTurned ? i + 2 : i, last = isTurned ? i : i + 2;
    int normal = 0;
    if (EvaluateAndAddNormalFrom3Points(points[first], points[i + 1], points[last], normal)) {
      added.Add(normal);
    }
  }
  // Fewer than three points end up here too, and the caller's list is left untouched.
  if (added.GetSize() == 0) return false;
  while (added.GetSize() < points.GetSize()) added.Add(added[0]);
  // Five points with normals at 6, 9 and 12 give 6, 9, 12, 6, 6.
  normals = std::move(added);
  return true;
}

bool Qv3DTessData::EvaluateAndAddNormalFromStripe(const QvTArray<int>& points,
                                                  QvTArray<int>& normals) {
  return AddNormalsOfRun(points, /*isFan=*/false, normals);
}

bool Qv3DTessData::EvaluateAndAddNormalFromFan(const QvTArray<int>& points,
                                               QvTArray<int>& normals) {
  return AddNormalsOfRun(points, /*isFan=*/true, normals);
}

// Reads a count and as many values; a count that the file can't fill fails at its end.
template <class T>
static bool stReadText(std::FILE* file, const char* format, QvTArray<T>& list) {
  // The format must fit T, as fscanf writes straight into `value`. The list grows with the values
  // that are really there, not by the count, and keeps those read before a failure.
  int count = 0;
  if (std::fscanf(file, "%d", &count) != 1 || count < 0) return false;
  for (T value = 0; count > 0; --count) {
    if (std::fscanf(file, format, &value) != 1) return false;
    list.Add(value);
  }
  return true;
}

enum_QvStatus Qv3DTessData::CreateFromFile(std::FILE* file, QvPtr<Qv3DTessData>& tessellation) {
  const QvPlainNumbers plainNumbers;
  // Handed over before anything is read, so that the caller keeps what was read if a list fails.
  tessellation = new Qv3DTessData;
  Qv3DTessData& read = *tessellation;
  int behaviour = 0;
  if (!stReadText(file, "%f", read.Coords())) return kStatusSevere;
  if (std::fscanf(file, "%d", &behaviour) != 1) return kStatusSevere;
  // The flags are bits of one number: 5 means faces and loops. Bits not tested here are ignored.
  read.SetIsFaceTopology(behaviour & 0x01);
  read.SetTessIsCalculated(behaviour & 0x02);
  read.SetIsLoopTopology(behaviour & 0x04);
  read.SetTessIsPrc(behaviour & 0x80);
  if (!stReadText(file, "%f", read.m_normals) || !stReadText(file, "%f", read.m_textureUV) ||
      !stReadText(file, "%u", read.m_wireIndices) ||
      !stReadText(file, "%u", read.m_triangleIndices)) {
    return kStatusSevere;
  }

  // What follows may be missing.
  float radius = -1.0f, x = 0.0f, y = 0.0f, z = 0.0f;
  int faces = 0, mustRecalculateNormals = 0, flags = 0;
  // The text has the radius first, the sphere takes it last. Unless all four numbers are there,
  // the sphere stays as it was.
  if (std::fscanf(file, "%f %f %f %f", &radius, &x, &y, &z) == 4) {
    read.m_sphere = QvTessBoundingSphere(x, y, z, radius);
  }
  // Nothing is stored of a face, so that only the triangles bear out their number.
  const int mostFaces = static_cast<int>(read.m_triangleIndices.GetSize());
  // These faces are empty ones. With 12 indexes, a count of 1000 is cut to 12 and a negative one
  // to 0.
  if (std::fscanf(file, "%d", &faces) == 1) read.m_faces.SetSize(std::clamp(faces, 0, mostFaces));
  // One number is enough, since fscanf leaves the variables it doesn't reach at their earlier
  // values.
  if (std::fscanf(file, "%d %d %f", &mustRecalculateNormals, &flags, &read.m_creaseAngle) > 0) {
    read.m_mustRecalculateNormals = mustRecalculateNormals != 0;
    read.m_normalsRecalculationFlags = static_cast<unsigned char>(flags);
  }
  read.CheckConsistencyAtReading();
  return kStatusOk;
}
