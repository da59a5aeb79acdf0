#pragma once

#include <algorithm>

// What a file may ask for.  Real models stay far below; a damaged or hostile file stops here
// instead of at the end of the stack or the memory.

/// How deep things may nest: sets in sets, annotation sets, occurrences below occurrences,
/// prototypes of prototypes, statements of a schema.  Each level costs a few hundred bytes of
/// stack in each walk; the deepest assemblies known nest some dozens of levels.
constexpr unsigned int kMaxNesting = 1000;

/// How many nodes the shared occurrences of a file may unfold into.  Forty records that each
/// name the one before twice would make 10^12.  A viewer keeps nearly a kilobyte for each node, so
/// that ten million would already be its end; a small file may have fewer.  Occurrences of real
/// assemblies take some dozens of bytes each, and show in a few places.
constexpr unsigned int kMaxUnfoldedOccurences = 2000000;
constexpr unsigned long long UnfoldedOccurencesFor(unsigned long long fileSize) {
  return std::min(200000 + 20 * fileSize, 0ULL + kMaxUnfoldedOccurences);
}

/// How many bytes the records of a file may take in memory; see QvBudget.h.  Sound files take up to
/// 30 for each byte.
constexpr unsigned long long kRecordBytesOfAnyFile = 1ULL << 28;
constexpr unsigned long long kRecordBytesForByte = 100;
/// What the reader of a list counts for each record in it, and for the list itself.
constexpr unsigned int kBytesOfRecord = 200;
constexpr unsigned int kBytesOfList = 32;
/// The same for each number that a shape keeps by the million: the shape has a copy of what was
/// read.
constexpr unsigned int kBytesOfNumber = 2 * sizeof(double);

/// How many entries of metadata an import writes; nodes that come later get none.  A file of 30 kB
/// may have ten thousand attributes on a part that shows in a million places.  Each takes some 200
/// bytes in the viewer.  A sound file of 1 kB may show a screw with 20 of them in fifty thousand
/// places.
constexpr unsigned int kMaxMetadataEntries = 5000000;
constexpr unsigned long long MetadataEntriesFor(unsigned long long fileSize) {
  return std::min(1200000 + 50 * fileSize, 0ULL + kMaxMetadataEntries);
}
/// How many entries an import may read again, or work as long on what takes no room in the viewer;
/// nodes that come later get none.  A file of 40 kB may have 700,000 in a list that is replaced
/// wherever it shows, in thousands of places.  Sound files write most of what they read again.
constexpr unsigned long long MetadataReadingsFor(unsigned long long fileSize) {
  return MetadataEntriesFor(fileSize) + fileSize;
}

/// How many letters the nodes of an import get from names of more than 250; those that come later
/// get a part of such a name.  A file of half a kilobyte may have one of 100,000 letters that shows
/// in as many places.  Each letter takes four bytes.
constexpr unsigned long long kMaxLettersOfLongNames = 100000000;
constexpr unsigned long long LettersOfLongNamesFor(unsigned long long fileSize) {
  return std::min(10000000 + 20 * fileSize, kMaxLettersOfLongNames);
}

/// How many bytes the bitmaps of an import may take together; textures that come later get none.
/// Ten thousand textures may show one picture of a hundred megabytes, each in a size of its own.
constexpr unsigned long long kMaxBitmapBytes = 1ULL << 31;

/// How many pieces a curve or surface may consist of in all, and how many curves and surfaces one
/// point of it may touch.  Shapes are made of others that a file names by number: forty records
/// that each name the one before twice would make 10^12.
constexpr unsigned long long kMaxPiecesOfShape = 1000000;
constexpr unsigned long long kMaxShapesForOnePoint = 1000;

/// How many elements a list makes room for on the word of a count alone.  Beyond that it grows
/// as elements arrive, so that a false count ends where the data ends.
constexpr unsigned int kElementsToReserve = 4096;

/// How many statements the schemas of a file structure may run, and how many more for each value
/// that they read.  Programs read something every few statements; one that never ends reads
/// nothing.
constexpr long long kIdleSchemaSteps = 1000000;
constexpr long long kSchemaStepsForValue = 32;

/// How many vertices the segments of a face's boundary may add to its mesh where they cross, beside
/// one for each that it has.  Sound ones add none; three thousand that cross each other at random
/// would add a million.
constexpr unsigned int kMaxCrossingVertices = 10000;

/// How many characters an import draws; texts that come later are cut or missing.  One takes some
/// 600 bytes as triangles, and a file of a few kilobytes may hold millions.  A drawing with much
/// text has some ten thousand.
constexpr unsigned int kMaxDrawnCharacters = 300000;

/// How many dashes an import draws; lines that come later are solid.  One takes some 50 bytes, a
/// line may have hundreds, and a file of a few kilobytes a million lines.  Thousands of dashed
/// lines have some hundred thousand.
constexpr unsigned int kMaxDashes = 5000000;

/// How many words and coordinates the drawings of all notes may have; notes that come later stay
/// empty.  Five thousand notes that name one drawing of 20,000 points fit into 60 kB, and would
/// take 3 GB.  Sound notes have about one for each byte.
constexpr unsigned long long kMarkupDrawingsOfAnyFile = 2000000;
constexpr unsigned long long kMarkupDrawingsForByte = 4;

/// How finely a file may ask its exact shapes to be cut: they are then off by a 20,000th of their
/// size, far below a pixel.  Beyond that a few bytes would keep a viewer busy for minutes.
constexpr double kMostChordHeightRatio = 20000;
constexpr double kLeastAngleToleranceDeg = 5;

/// How many points an import may make on exact geometry.  Before they end, what is still to come
/// gets coarser (QvCoarsening.h); faces that come later fail.  Each takes some 150 bytes as
/// triangles.  A car has some hundred thousand, but a file of a kilobyte may ask for thousands on
/// each of 100,000 spheres.  So a file may have a part of them, and more the larger it is: the
/// faces of real parts take some dozens of bytes, and as many points.
constexpr unsigned long long kMaxTessellatedPoints = 20000000;
constexpr unsigned long long TessellatedPointsFor(unsigned long long fileSize) {
  return std::min({300000 + 100 * fileSize, 5000000 + 4 * fileSize, kMaxTessellatedPoints});
}

/// How many points, triangles and points of wires the meshes of an import may have; items that come
/// later show nothing.  Each takes some 30 bytes.  Thousands of items may share one tessellation,
/// and an item has a mesh for each of the colours in which it shows.  Exact shapes make two
/// triangles for each of their points, and stored meshes take more than a byte for each triangle.
constexpr unsigned long long MeshSizeFor(unsigned long long fileSize) {
  return 3 * TessellatedPointsFor(fileSize) + 10 * fileSize;
}

/// What an import may spend on searches; see QvBudget.h.  A sound edge takes some hundred steps for
/// each of its points.  The costliest fillets take 60,000 in all, and 20 for each byte.
constexpr unsigned long long kSearchStepsOfAnyFile = 2000000;
constexpr unsigned long long kSearchStepsForByte = 100;

/// How often an import may evaluate splines, curves and surfaces made of others; see QvBudget.h.
/// Sound parts take up to 90 for each byte, and a million in all where a few bytes are cut finely.
/// Offsets of fillets along helixes, cut as finely as a file may ask, would take 5,000 for each
/// byte.
constexpr unsigned long long kEvaluationsOfAnyFile = 2000000;
constexpr unsigned long long kEvaluationsForByte = 300;

/// How many lists of what occurrences say about entities below them are asked about each, from the
/// nearest outwards.  A thousand levels may each have one, above a million items.
constexpr unsigned int kMaxReferenceLists = 32;

/// How many notes and parts the views of an import may name in all; views show nothing of what
/// comes later.  A small file may have a set of a million notes that hundreds of views share.
constexpr unsigned int kMaxEntitiesInViews = 10000000;
