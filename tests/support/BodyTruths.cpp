/*
 * Loads the expected figures of a file's bodies from JSON and finds the PRC file they belong to.
 * The constructor parses the text and turns each entry of "bodies" into a BodyTruth through Body,
 * which uses Counts and Vector for the nested parts. The JSON and the PRC file share folder and
 * stem, so the stored name leads to both.
 */
#include "tests/support/BodyTruths.h"

#include "tests/support/Json.h"
#include "tests/support/Samples.h"

namespace {

const char kFolder[] = "tests/import/data/bodies";

// Takes three numbers from `first` on; a list too short for that gives a default vector instead of
// an error.
QvgVector3d Vector(const std::vector<double>& numbers, std::size_t first = 0) {
  if (numbers.size() < first + 3) return {};
  return {numbers[first], numbers[first + 1], numbers[first + 2]};
}

std::map<std::string, int> Counts(const Json& json) {
  std::map<std::string, int> counts;
  // Names() maps each key to the index of its value in Items(), so the count has to be fetched
  // through that index.
  for (const auto& [kind, place] : json.Names()) {
    counts[kind] = static_cast<int>(json.Items()[place].Number());
  }
  return counts;
}

BodyTruth Body(const Json& json) {
  BodyTruth body;
  body.name = json["name"].Text();
  body.kind = json["kind"].Text();
  body.faces = Counts(json["faces"]);
  body.curves = Counts(json["curves"]);
  body.loops = static_cast<int>(json["loops"].Number());
  body.edges = static_cast<int>(json["edges"].Number());
  body.vertices = static_cast<int>(json["vertices"].Number());
  body.length = json["length"].Number();
  body.area = json["area"].Number();
  body.curvedArea = json["curved_area"].Number();
  body.volume = json["volume"].Number();
  body.centre = Vector(json["centre"].Numbers());
  for (const Json& corner : json["box"].Items()) body.box.Set(Vector(corner.Numbers()), true);
  for (const Json& place : json["places"].Items()) {
    body.places.emplace_back(place.Numbers().data());
  }
  // Six numbers make a point: the position, then the normal. With only three, the normal keeps its
  // default.
  for (const Json& point : json["points"].Items()) {
    const std::vector<double> numbers = point.Numbers();
    body.points.push_back({Vector(numbers), Vector(numbers, 3)});
  }
  return body;
}

}  // namespace

BodyTruths::BodyTruths(const std::string& fileName) : name(fileName) {
  const std::vector<unsigned char> text = FileBytes(std::string(kFolder) + "/" + name + ".json");
  const Json json = Json::Parse({text.begin(), text.end()});
  unit = json["unit"].Number();
  for (const Json& body : json["bodies"].Items()) bodies.push_back(Body(body));
}

std::vector<std::string> BodyTruths::Names() {
  std::vector<std::string> names = PrcNames(kFolder);
  // The prefix stays part of the name, so the constructor and File() reach the subfolder without
  // knowing about it.
  for (const std::string& name : PrcNames(kFolder + std::string("/rare"))) {
    names.push_back("rare/" + name);
  }
  return names;
}

std::vector<unsigned char> BodyTruths::File() const {
  return FileBytes(std::string(kFolder) + "/" + name + ".prc");
}
