// Files with so many bodies that their budgets don't suffice for the usual fineness.  All have to
// show, closed, and equal ones look equal.  With KEEP_FILES=FOLDER the files stay, to look at.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <ctime>
#include <fstream>
#include <functional>
#include <map>
#include <memory>

#include "foundation/QvMessages.h"
#include "foundation/QvScopedValue.h"
#include "prc/compact/QvXKPackedBody.h"
#include "tests/support/ImportedScene.h"
#include "tests/support/ManyBodies.h"
#include "tests/support/PrcCompact.h"
#include "tests/support/ReadBodies.h"

namespace {

using Bytes = std::vector<unsigned char>;
using PrcExact::Ptr;

// Whether each edge is used as often one way as the other.  Equal places are one.
bool IsClosed(const headless::Mesh& mesh) {
  // emplace keeps the number that a place got first, so later vertices there take over that
  // number: a box with four vertices for each side comes down from 24 to 8 places. The coordinates
  // are compared exactly; points that differ in the last bit stay apart.
  std::map<std::array<float, 3>, int> numbers;
  std::vector<int> places(mesh.vertexCount);
  for (int i = 0; i < mesh.vertexCount; ++i) {
    const plain::POINT3D& p = mesh.vertices[i];
    places[i] = numbers.emplace(std::array<float, 3>{p.x, p.y, p.z}, i).first->second;
  }
  // A triangle 0, 1, 2 puts 0-1, 1-2, 2-0 into the first list and 1-0, 2-1, 0-2 into the second.
  // Where a neighbour runs along 1-0, both lists hold both directions of that edge.
  std::vector<std::pair<int, int>> edges[2];  // one way, and the other
  for (int i = 0; i < mesh.faceCount; ++i) {
    int p[3];
    for (int k = 0; k < 3; ++k) p[k] = places[mesh.faces[i].points[k]];
    // Two corners in one place: a, a, b would add a-a, a-b and b-a to both lists alike, so leaving
    // the triangle out doesn't change the comparison.
    if (p[0] == p[1] || p[1] == p[2] || p[2] == p[0]) continue;
    for (int k = 0; k < 3; ++k) {
      edges[0].emplace_back(p[k], p[(k + 1) % 3]);
      edges[1].emplace_back(p[(k + 1) % 3], p[k]);
    }
  }
  // Sorted, the lists are equal exactly if each edge occurs as often in one as in the other,
  // repeated edges included. A mesh without faces would pass with two empty lists, hence the count
  // below.
  for (auto& list : edges) std::sort(list.begin(), list.end());
  return mesh.faceCount > 0 && edges[0] == edges[1];
}

int Ignore(const _S_internal_code*, const wchar_t*, ...) { return 0; }

// Imports the file and counts what is shown. The checks of the meshes are outside the measured
// time.
void Open(benchmark::State& state, const char* name, const Bytes& file) {
  // The stream makes no folders, so the one named has to exist.
  if (const char* const folder = std::getenv("KEEP_FILES")) {
    std::ofstream(std::string(folder) + "/" + name + ".prc", std::ios::binary)
        .write(reinterpret_cast<const char*>(file.data()), file.size());
  }
  // The warnings go to Ignore while this lives, so that printing them doesn't take part in the
  // time.
  const QvScopedValue quiet(qv_io_and_progress.warning, Ignore);
  for (auto _ : state) {
    // Processor time, which doesn't grow while other programs hold the processor. It ends before
    // the meshes are examined.
    const std::clock_t start = std::clock();
    ImportedScene scene(file);
    state.SetIterationTime(static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
    int closed = 0;
    // With 60 meshes of 200 triangles and 4 of 80, `least` is 80, `most` is 200 and `alike` is 60.
    // The first two rely on the order of the map.
    std::map<int, int> kinds;  // meshes by their triangles
    double triangles = 0;
    for (const headless::Mesh* const mesh : scene.Meshes()) {
      closed += IsClosed(*mesh);
      ++kinds[mesh->faceCount];
      triangles += mesh->faceCount;
    }
    state.counters["shown"] = static_cast<double>(scene.Meshes().size());
    state.counters["closed"] = closed;
    state.counters["attributes"] = scene.Scene().parameters.Word(kParamMetadataEntries);
    state.counters["triangles"] = triangles;
    // Without any mesh there is no first or last entry to read, and these three counters are left
    // out.
    if (!kinds.empty()) {
      state.counters["least"] = kinds.begin()->first;
      state.counters["most"] = kinds.rbegin()->first;
      const auto usual = std::max_element(kinds.begin(), kinds.end(), [](auto& a, auto& b) {
        return a.second < b.second;
      });
      state.counters["alike"] = usual->second;
    }
  }
  state.counters["file_kB"] = static_cast<double>(file.size()) / 1000;
}

std::vector<Ptr> Grid(int count, const std::function<Ptr(const PrcPoint&)>& body) {
  // Rounded up, so that the rows are enough for all: 1156 bodies stand 34 in a row, 20000 stand
  // 142 in a row with the last row not full.
  const int inRow = static_cast<int>(std::ceil(std::sqrt(count)));
  std::vector<Ptr> bodies;
  // Called once for each place and in order, which the case of balls and boxes needs for its
  // turns.
  for (int i = 0; i < count; ++i) bodies.push_back(body(ManyBodies::InGrid(i, inRow, 1)));
  return bodies;
}

Ptr Ball(const PrcPoint& centre) { return ManyBodies::Ball(centre); }
Ptr Ring(const PrcPoint& centre) { return ManyBodies::Ring(centre); }
Ptr FilletRing(const PrcPoint& centre) { return ManyBodies::FilletRing(centre); }

Bytes Write(const std::vector<Ptr>& bodies, const PrcExact::Fineness& fineness = {}) {
  PrcExact::Context context;
  context.granularity = 1e-6;
  context.tolerance = 1e-5;
  context.bodies = bodies;
  return PrcExact::FileOf(context, 8137, fineness);
}

// Packing needs bodies as the reader delivers them. So the bodies are written plainly, read back,
// packed one by one, and the packed ones go into a second file.
Bytes WriteCompact(const std::vector<Ptr>& bodies) {
  const ReadBodies plain(Write(bodies));
  // Held by pointer, the packed bodies keep their address while the list grows, and they live
  // until the last Write is done.
  std::vector<std::unique_ptr<QvXKPackedBody>> packed;
  std::vector<Ptr> compact;
  for (const QvPtr<QvBrepData>& body : plain.bodies) {
    packed.push_back(std::make_unique<QvXKPackedBody>(0.001));
    // A file with fewer bodies than its name says would give a misleading time, so the run ends
    // here.
    if (!packed.back()->Pack(*body)) throw std::runtime_error("a body can't be packed");
    compact.push_back(PrcCompact::Body(*packed.back()));
  }
  return Write(compact);
}

// So many file structures with a part of so many balls each, as assemblies often are.
Bytes WriteFiles(int files, int inEach) {
  PrcModel model;
  for (int i = 0; i < files; ++i) {
    // The model already has one file structure, so the first round uses it and the others add
    // theirs.
    PrcFileStructure& file = i == 0 ? model.File() : model.AddFile();
    PrcPart& part = file.AddPart("balls");
    PrcExact::Context context;
    context.granularity = 1e-6;
    context.tolerance = 1e-5;
    for (int k = 0; k < inEach; ++k) {
      context.bodies.push_back(ManyBodies::Ball({1.0 * i, 1.0 * k, 0}));
      // The second number counts from one: the ball added at k = 0 is number 1.
      part.items.Add<PrcBrepItem>().place = {1, k + 1u};
    }
    // Comes after the loop because the context has to hold all balls of the part by then.
    PrcExact::Store(file, {context});
    file.AddOccurrence("balls", part);
  }
  return model.Write();
}

// A screw with 20 attributes, in `levels` assemblies that hold `inEach` of the one before.
Bytes WriteScrews(int levels, int inEach) {
  PrcModel model;
  PrcPart& part = model.AddPart("screw");
  part.AddMesh({{0, 0, 0}, {4, 0, 0}, {0, 3, 0}}, {{0, 1, 2}});
  for (int i = 0; i < 20; ++i) {
    const std::string title = "attribute " + std::to_string(i);
    part.attributes.push_back({title.c_str(), {"a value"}});
  }
  PrcLink link = model.AddOccurrence("screw", part);
  // Each round replaces the link by one to the new group, so the number shown is inEach to the
  // power of levels. Two levels of 222 show 222 * 222 = 49284 screws, though the file holds one
  // screw and three occurrences.
  for (int i = 0; i < levels; ++i) {
    link = model.AddOccurrence("group", {}, std::vector<PrcLink>(inEach, link));
  }
  return model.Write();
}

// An assembly of so many occurrences with 40 attributes of their own each, in ten places.
Bytes WriteAssembly(int occurrences) {
  PrcModel model;
  std::vector<PrcLink> sons;
  for (int i = 0; i < occurrences; ++i) {
    PrcOccurrence& son = model.AddOccurrence();
    for (int k = 0; k < 40; ++k) {
      // The titles repeat in each occurrence but the values don't: occurrence 2 has 85 for its
      // attribute 5, and no other one has 85.
      son.attributes.push_back({("attribute " + std::to_string(k)).c_str(), {40 * i + k}});
    }
    sons.push_back(son);
  }
  const PrcLink assembly = model.AddOccurrence("assembly", {}, sons);
  // Ten links to the same assembly: 12000 occurrences are written and 120000 shown.
  model.AddOccurrence("all", {}, std::vector<PrcLink>(10, assembly));
  return model.Write();
}

// A file is made by a function, not held as bytes, so that listing the cases costs next to
// nothing.
struct Case {
  std::string name;
  std::function<Bytes()> make;
};

std::vector<Case> Cases() {
  std::vector<Case> cases;
  for (const int count : {64, 1156, 20000}) {
    const std::string name = std::to_string(count) + "_balls";
    // The number is captured by value, since the function is called long after this loop has
    // ended.
    cases.push_back({name, [=] { return Write(Grid(count, Ball)); }});
    cases.push_back({name + "_compact", [=] { return WriteCompact(Grid(count, Ball)); }});
  }
  // As many balls as in the case of 1156 above, so that the split into files is what differs.
  cases.push_back({"1156_balls_in_34_files", [] { return WriteFiles(34, 34); }});
  cases.push_back({"1156_balls_in_1156_files", [] { return WriteFiles(1156, 1); }});
  cases.push_back({"2500_rings", [] { return Write(Grid(2500, Ring)); }});
  cases.push_back({"12_fine_balls", [] { return Write(Grid(12, Ball), {10000, 10}); }});
  cases.push_back({"50_fillet_rings", [] { return Write(Grid(50, FilletRing)); }});
  cases.push_back({"50_fine_fillet_rings",
                   [] { return Write(Grid(50, FilletRing), {10000, 10}); }});
  for (const int count : {100, 1000}) {
    cases.push_back({std::to_string(count) + "_grooves", [=] {
                       return Write({ManyBodies::TurnedPart({}, count)}, {5000, 5});
                     }});
  }
  // These are far below their budgets, though the first body takes most.
  cases.push_back({"1000_pins_behind_100_grooves", [] {
                     std::vector<Ptr> bodies = Grid(1000, [](const PrcPoint& p) {
                       return ManyBodies::TurnedPart(p, 0, 0.2);
                     });
                     // Put in front, so that the costly body comes before the thousand small ones
                     // in the file.
                     bodies.insert(bodies.begin(), ManyBodies::TurnedPart({0, 0, 9}, 100));
                     return Write(bodies, {5000, 5});
                   }});
  cases.push_back({"1000_balls_and_boxes", [] {
                     // Starts at zero each time the file is made. The odd calls give balls and the
                     // even ones boxes, a thousand of each.
                     int i = 0;
                     return Write(Grid(2000, [&](const PrcPoint& centre) {
                       return ++i % 2 ? ManyBodies::Ball(centre) : ManyBodies::Box(centre);
                     }));
                   }});
  cases.push_back({"10000_screws", [] {
                     return Write(Grid(10000, [](const PrcPoint& p) {
                       return ManyBodies::TurnedPart(p, 10, 0.2);
                     }));
                   }});
  cases.push_back({"49284_screws_with_attributes", [] { return WriteScrews(2, 222); }});
  cases.push_back({"120000_occurrences_with_attributes", [] { return WriteAssembly(12000); }});
  for (const int count : {19600, 60000}) {
    cases.push_back({std::to_string(count) + "_circles", [=] {
                       return Write(Grid(count, [](const PrcPoint& centre) {
                         // A circle of its own for each place, because the placement is set on the
                         // circle itself.
                         const Ptr circle = PrcExact::Circle(0.4);
                         circle->placement = PrcPlacement::At(centre);
                         return PrcExact::SingleWire(PrcExact::WireEdge(circle));
                       }), {10000, 5});
                     }});
  }
  return cases;
}

// Runs while the program starts, before main, so that the benchmarks are known when the library
// looks for them. The value itself has no other use.
const bool s_areRegistered = [] {
  for (const Case& c : Cases()) {
    // The case is copied into the function, as the list it comes from is gone after the loop.
    benchmark::RegisterBenchmark(c.name.c_str(), [c](benchmark::State& state) {
      // One map for all cases, so their names must differ. A file is made when its benchmark first
      // runs and is kept for further runs of the same one.
      static std::map<std::string, Bytes> files;
      if (!files.count(c.name)) files[c.name] = c.make();
      Open(state, c.name.c_str(), files[c.name]);
    })->Iterations(1)->UseManualTime()->Unit(benchmark::kMillisecond);
  }
  return true;
}();

}  // namespace
