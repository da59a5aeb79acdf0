#pragma once

#include <TopoDS_Shape.hxx>
#include <string>
#include <vector>

#include "tests/random/PrcOfShape.h"
#include "tests/support/BodyTruths.h"

/// A part that nobody chose: the same one for each seed.
///
///     const RandomPart part(17, RandomPart::kOtherWords | RandomPart::kRareKinds);
///     if (part.fault.empty()) EXPECT_EQ("", part.Loss());
///
/// A few differ from run to run all the same: the kernel orders what it cuts and hollows by
/// addresses, and other edges and faces become rare kinds.  `setarch -R random_parts SEED` tells
/// about the same one each time.
struct RandomPart {
  /// How its file differs from a plain one.
  enum Telling : unsigned {
    kOtherWords = 1,  // it leaves out what files may leave out, and asks for any fineness
    kRareKinds = 2,   // faces and edges are stored as rarer kinds that have the same points
    kForeign = 4,     // units, tolerances, domains and poles as only some systems state them
    kFine = 8,        // some are threads, or slope or have steps by less than the tolerance
  };
  explicit RandomPart(unsigned seed, unsigned telling = 0);
  /// A part that somebody chose, for the same judge.
  RandomPart(const TopoDS_Shape& shape, PrcOfShape::Way way, double tolerance,
             const PrcOfShape::Wording& wording = {});

  /// Why there is no part: OpenCASCADE could not make the shape, or made it wrongly.
  std::string fault;
  std::string kind;  // how the shape was made
  PrcOfShape::Way way = PrcOfShape::kSeams;
  PrcOfShape::Wording wording;
  PrcExact::Fineness fineness;
  bool hasTolerance = true;
  double tolerance = 0;  // of the context, which is its smallest length, too
  double unit = 1;       // of the file in millimetres, in which all lengths here count
  TopoDS_Shape shape;
  double size = 0;  // the diagonal of its box
  double bentBorders = 0;  // the length of the plane faces' edges that are not straight
  struct Band {
    double length, width;
  };
  std::vector<Band> bands;  // the other faces, as if each lay between two bent edges
  std::vector<unsigned char> file;

  /// With points on all faces.
  BodyTruth truth;
  /// What a face is, for each point of the truth: "cylinder with 2 wires".
  std::vector<std::string> faceOfPoint;
  std::vector<int> faceNumber;

  /// Imports the file.  Answers what is lost, the worst first, or an empty text.
  std::string Loss() const;

 private:
  void MakeShape(unsigned seed, unsigned telling, class Random& random);
  void ChooseWords(unsigned seed);
  void ChooseRareKinds(unsigned seed);
  void ChooseForeignWords(unsigned seed);
  void ChooseFineWords(unsigned seed);
  void WriteFile(unsigned seed);
  void Judge(class Random& random);
  void AddPoints(const class TopoDS_Face& face, int number, const std::string& name,
                 class Random& random);
};
