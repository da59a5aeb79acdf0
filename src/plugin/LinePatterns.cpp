#include "plugin/LinePatterns.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "plugin/HostPoints.h"
#include "plugin/MeshAssembly.h"
#include "plugin/QvNuvoCascadedAttributes.h"
#include "plugin/QvNuvoGlobalHelper.h"

namespace {

constexpr int kMostLines = 100;

// A line shows between 30 and 200 periods of its pattern.
constexpr double kFewestPeriods = 30;
constexpr double kMostPeriods = 200;

// Patterns have six lengths at most where people make them, which gives 120,000 pieces on 100 long
// lines.  That of a damaged file may have any number.
constexpr double kMostPieces = 1000000;

using Lengths = std::vector<double>;

double Sum(const Lengths& lengths) {
  double sum = 0;
  for (const double length : lengths) sum += length;
  return sum;
}

double Rounded(double value) { return std::floor(value + 0.5); }

/// Stretches a pattern so that it fits `periods` times on a line; fewer times where its shortest
/// length would vanish.
Lengths Stretch(const Lengths& lengths, double line, double periods) {
  constexpr double kShortest = 0.0001;
  const auto [shortest, longest] = std::minmax_element(lengths.begin(), lengths.end());
  const double ratio = line * (*shortest / *longest);
  if (ratio / periods < kShortest) periods = std::max(1.0, std::floor(ratio / kShortest));
  Lengths stretched;
  const double sum = Sum(lengths);
  for (const double length : lengths) stretched.push_back(line * (length / sum) / periods);
  return stretched;
}

/// Where the drawn pieces of a line begin and end, as distances from its start.  Empty when the
/// pattern would not show on it.
std::vector<double> Pieces(const Lengths& pattern, double line, double zero) {
  const double sum = Sum(pattern);
  if (sum <= zero) return {};
  const double periods = Rounded(line / sum);
  Lengths lengths = pattern;
  if (periods < kFewestPeriods) lengths = Stretch(pattern, line, kFewestPeriods);
  if (periods > kMostPeriods) lengths = Stretch(pattern, line, kMostPeriods);
  if (Rounded(line / Sum(lengths)) <= 1) return {};

  std::vector<double> ends = {0};
  // A pattern that begins with no length at all leaves the line as it is.
  double end = lengths[0] > zero ? lengths[0] : line;
  for (std::size_t i = 0; end < line - zero; end += lengths[i]) {
    ends.push_back(end);
    i = (i + 1) % lengths.size();
  }
  if (ends.size() % 2 == 1) ends.push_back(line);
  return ends;
}

bool IsPattern(const Lengths& lengths, int lines) {
  return lengths.size() >= 2 && lines <= kMostLines &&
         lengths.size() * lines * kMostPeriods <= kMostPieces &&
         std::all_of(lengths.begin(), lengths.end(),
                     [](double length) { return length >= 0 && std::isfinite(length); });
}

bool TakeDashes(std::size_t count) {
  QvNuvoGlobalHelper* helper = QvNuvoCascadedAttributes::stm_psGlobalHelper;
  return !helper || helper->dashes.Take(count);
}

}  // namespace

HostPtr<e3_MESH> CreateLinePattern(const e3_MESH& mesh, const QvTArray<float>& lengths,
                                   double scale) {
  const Lengths pattern(lengths.begin(), lengths.end());
  if (!IsPattern(pattern, mesh.lineCount)) return nullptr;
  const double zero = 0.0001 / std::abs(scale);

  std::vector<plain::POINT3D> points;
  std::vector<e3_LINE> lines;
  bool isDashed = false;
  for (int i = 0; i < mesh.lineCount; ++i) {
    const QvgVector3d start = FromHost(mesh.vertices[mesh.lines[i].points[0]]);
    const QvgVector3d line = FromHost(mesh.vertices[mesh.lines[i].points[1]]) - start;
    const double length = line.length();
    if (!(length > zero) || !std::isfinite(length)) return nullptr;
    std::vector<double> ends = Pieces(pattern, length, zero);
    isDashed |= !ends.empty();
    if (ends.empty()) ends = {0, length};
    for (std::size_t k = 0; k < ends.size(); k += 2) {
      const int first = static_cast<int>(points.size());
      points.push_back(ToHost(start + line * (ends[k] / length)));
      points.push_back(ToHost(start + line * (ends[k + 1] / length)));
      lines.push_back({{first, first + 1}});
    }
  }
  if (!isDashed || !TakeDashes(lines.size())) return nullptr;

  HostPtr<e3_MESH> dashed = CreateMeshObject();
  if (!dashed || !dashed->AllocateVertices(static_cast<int>(points.size())) ||
      !dashed->AllocateLines(static_cast<int>(lines.size()))) {
    return nullptr;
  }
  std::copy(points.begin(), points.end(), dashed->vertices);
  std::copy(lines.begin(), lines.end(), dashed->lines);
  return dashed;
}
