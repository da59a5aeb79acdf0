#pragma once

#include "tests/support/PrcCompressedTriangles.h"
#include "tests/support/PrcItems.h"
#include "tests/support/PrcLooks.h"
#include "tests/support/PrcMarkup.h"
#include "tests/support/PrcTessellation.h"

// Small PRC files for the tests.  A test describes a model and gets the bytes of a whole file:
//
//     PrcModel model;
//     const unsigned red = model.AddStyle({1, 0, 0});
//     PrcPart& part = model.AddPart("pyramid");
//     part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 4, 0}}, {{0, 1, 2}}, red);
//     model.AddOccurrence("left", part);
//     const std::vector<unsigned char> bytes = model.Write(8137);
//
// The bytes are the same each time.  Files can be made wrong in their fields, which are stored as
// they are, and afterwards: cut the bytes, or change a word of the headers with PrcSetWord.

/// Names a part or an occurrence: the record itself, or, for false names, a number from 1 in the
/// list of a file structure.  Nothing and 0 are none.
struct PrcLink {
  PrcLink() = default;
  PrcLink(const PrcRecord& named) : record(&named) {}
  explicit PrcLink(unsigned falseNumber) : number(falseNumber) {}
  const PrcRecord* record = nullptr;
  unsigned number = 0;
  std::optional<PrcUuid> file;  // of a bare number, when it is not the one being written
};

struct PrcPart : PrcStep {
  PrcPart() : PrcStep(311) {}
  std::array<double, 6> box = {};  // lowest corner, highest corner
  PrcRecords items;
  PrcMarkups markups;
  PrcRecords views;

  /// Triangles over `points`, three numbers from 0 for each.
  PrcMesh& AddMesh(const std::vector<PrcPoint>& points,
                   const std::vector<std::array<unsigned, 3>>& triangles, unsigned style = 0);
  PrcMesh& AddMesh(PrcTriangles triangles);
  PrcMesh& AddMesh(PrcCompressedTriangles triangles);  // PrcCompress makes them of any mesh

  void WriteBody(PrcWriter& out) const override;
};

struct PrcOccurrence : PrcStep {
  PrcOccurrence() : PrcStep(310) {}
  PrcLink part;
  PrcLink prototype;
  PrcLink external;
  std::vector<PrcLink> sons;
  unsigned behaviour = 0;  // 1 suppressed
  bool unitIsKnown = false;
  double unit = 1;  // in millimetres
  unsigned productFlags = 0;
  int loadStatus = 4;  // loaded
  bool internal = false;  // stands for flags and status in old files
  std::optional<PrcPlacement> placement;
  PrcRecords entityReferences;
  PrcMarkups markups;
  PrcRecords views;
  std::optional<PrcFilter> entityFilter;
  PrcRecords filters;
  PrcRecords scenes;
  PrcRecords oldLights;  // lights and cameras stand for the scenes in old files
  PrcRecords oldCameras;

  void WriteBody(PrcWriter& out) const override;
};

/// One compressed section.
struct PrcSection : PrcEntity {
  using PrcEntity::PrcEntity;

  /// What stands between name and end, where a test writes its own.
  std::function<void(PrcWriter&)> content;

  /// Fills the section up to exactly so many stored bytes, with data that does not compress.
  std::optional<std::size_t> storedSize;

  void WriteBody(PrcWriter& out) const override;
};

/// Tells readers how to pass over the data of a newer writer, as a program of numbered steps.
struct PrcSchema {
  unsigned type;
  std::vector<unsigned> tokens;
};

/// What schemas describe, by type code.
using PrcNewData = std::map<unsigned, std::function<void(PrcWriter&)>>;

class PrcFileStructure {
 public:
  PrcFileStructure() = default;
  PrcFileStructure(const PrcFileStructure&) = delete;
  PrcFileStructure& operator=(const PrcFileStructure&) = delete;

  /// Parts and occurrences are written in the order of adding.  The last occurrence is the root.
  PrcPart& AddPart(const PrcText& name = {});
  PrcOccurrence& AddOccurrence(const PrcText& name = {}, const PrcLink& part = {},
                               const std::vector<PrcLink>& sons = {});

  /// These answer the number by which looks are named.
  unsigned AddColor(double red, double green, double blue);
  unsigned AddStyle(const PrcPoint& color, std::optional<unsigned char> transparency = {});
  unsigned AddStyle(const PrcStyle& style);
  unsigned AddMaterial(const PrcMaterial& material);

  PrcUuid uuid = {};  // made by the model, different for each
  PrcUuid application = {};
  unsigned reservedWord = 0;
  std::vector<std::vector<unsigned char>> uncompressedFiles;

  std::vector<PrcSchema> schemas;
  PrcNewData newData;

  std::vector<PrcUuid> referencedFiles;
  double chordHeightRatio = 2000;
  double angleTolerance = 40;  // degrees
  PrcText defaultFont;
  struct FontKeys {
    PrcText family;
    unsigned characterSet = 0;
    std::vector<std::pair<unsigned, unsigned char>> keys;  // size + 1, attributes
  };
  std::vector<FontKeys> fonts;
  std::vector<PrcPoint> colors;
  PrcRecords pictures;
  PrcRecords textureDefinitions;
  PrcRecords materials;
  PrcRecords linePatterns;
  PrcRecords styles;
  PrcRecords fills;
  PrcRecords coordinateSystems;

  PrcRecords parts;
  PrcRecords occurrences;
  std::optional<unsigned> nextIndex;  // by default above all identifiers

  std::vector<std::shared_ptr<PrcRecord>> tessellations;  // before those that items hold

  PrcSection globals{303};
  PrcSection tree{304};
  PrcSection tessellation{305};
  PrcSection geometry{306};       // without exact bodies
  PrcSection extraGeometry{307};  // up to version 7044 its content ends the tree

  /// The sections of a file of `version` in their order, with their content.
  std::vector<PrcSection> Sections(unsigned version) const;

 private:
  void WriteGlobals(PrcWriter& out) const;
  void WriteTree(PrcWriter& out) const;
};

class PrcModel {
 public:
  PrcModel();

  PrcFileStructure& AddFile();
  PrcFileStructure& File(std::size_t i = 0) { return *m_files.at(i); }

  /// These go to the first file structure.
  PrcPart& AddPart(const PrcText& name = {}) { return File().AddPart(name); }
  PrcOccurrence& AddOccurrence(const PrcText& name = {}, const PrcLink& part = {},
                               const std::vector<PrcLink>& sons = {}) {
    return File().AddOccurrence(name, part, sons);
  }
  unsigned AddStyle(const PrcPoint& color, std::optional<unsigned char> transparency = {}) {
    return File().AddStyle(color, transparency);
  }

  /// The bytes of the whole file, as a writer of `version` makes them.
  std::vector<unsigned char> Write(unsigned version = 8137) const;

  /// The sections as they are before compression: those of each file structure, then the model's.
  std::vector<std::vector<unsigned char>> Sections(unsigned version = 8137) const;

  /// Has one of the sections' unsigned numbers written as another value, see PrcBits::Falsify.
  /// The numbers count on from section to section.
  void Falsify(std::size_t index, unsigned value) { m_false = {index, value}; }
  std::size_t NumberCount(unsigned version = 8137) const;

  std::optional<unsigned> minimalVersion;  // by default the same as the version
  PrcUuid uuid = {0x50524300, 0, 0, 0};
  PrcUuid application = {};
  std::vector<std::vector<unsigned char>> uncompressedFiles;
  int compressionLevel = -1;  // 0 to 9, -1 for the usual one

  std::vector<PrcSchema> schemas;
  PrcNewData newData;
  PrcSection section{301};
  bool unitIsKnown = false;
  double unit = 1;  // in millimetres

  struct Root {
    PrcLink occurrence;
    bool active = true;
  };
  std::optional<std::vector<Root>> roots;  // by default the root of each file structure
  std::vector<unsigned> positions;         // of the file structures; by default in their order

 private:
  struct Block;
  std::vector<Block> WriteBlocks(unsigned version) const;
  void WriteContent(PrcWriter& out) const;

  std::vector<std::unique_ptr<PrcFileStructure>> m_files;
  std::optional<std::pair<std::size_t, unsigned>> m_false;
};

/// A word of the uncompressed headers: four bytes, the lowest first.
unsigned PrcGetWord(const std::vector<unsigned char>& bytes, std::size_t position);
void PrcSetWord(std::vector<unsigned char>& bytes, std::size_t position, unsigned value);

/// Where the headers hold what tests change.
enum PrcHeaderPosition {
  kPrcMinimalVersion = 3,
  kPrcVersion = 7,
  kPrcFileStructureCount = 43,
  kPrcOffsetCount = 67,   // of the first file structure
  kPrcFirstOffset = 71
};
