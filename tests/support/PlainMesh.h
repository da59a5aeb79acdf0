/*
 * Turns a shape's triangles into the flat lists of a plain mesh, in one pass over the triangles
 * ordered by face. Points keep their numbers, while normals, textures and colours are written out
 * once per triangle corner. A face is only a count of consecutive triangles, so the ordering must
 * come first.
 */
#pragma once

#include <algorithm>
#include <numeric>

#include "tessellation/compressed/XKTessNeighbors.h"
#include "tests/support/PrcShape.h"

/// A mesh as XKTessNeighbors takes it, its triangles sorted by face.
///
///     XKTessNeighbors mesh;
///     ASSERT_EQ(kStatusOk, mesh.Create(PlainMesh(PrcBox(1, 2, 3))));
inline XKTessPlainMesh PlainMesh(const PrcShape& shape) {
  XKTessPlainMesh mesh;
  const auto add = [](std::vector<PrcPt>& list, const PrcPoint& p) {
    list.emplace_back(p[0], p[1], p[2]);
  };
  for (const PrcPoint& point : shape.points) add(mesh.points, point);
  std::vector<unsigned> order(shape.triangles.size());
  std::iota(order.begin(), order.end(), 0);
  // Stable, so the triangles of one face keep the order the shape gives them.
  std::stable_sort(order.begin(), order.end(), [&shape](unsigned a, unsigned b) {
    return shape.faces[a] < shape.faces[b];
  });
  for (const unsigned triangle : order) {
    // Face numbers ascend here, so this only ever grows the list, and a number without triangles
    // keeps an empty face: faces 2, 0, 2 give the counts 1, 0, 2.
    mesh.faces.resize(shape.faces[triangle] + 1);
    ++mesh.faces.back().triangles;
    if (!shape.styles.empty()) mesh.styles.push_back(shape.styles[shape.faces[triangle]]);
    for (unsigned i = 0; i < 3; ++i) {
      const unsigned corner = 3 * triangle + i;
      mesh.triangles.push_back(shape.triangles[triangle][i]);
      add(mesh.normals, shape.normals[corner]);
      if (!shape.textures.empty()) {
        mesh.textures.emplace_back(shape.textures[corner][0], shape.textures[corner][1]);
      }
      if (!shape.colors.empty()) {
        mesh.colors.push_back(1);
        mesh.colors.insert(mesh.colors.end(), shape.colors[corner].begin(),
                           shape.colors[corner].end());
      }
    }
  }
  for (XKTessPlainMesh::Face& face : mesh.faces) {
    face.hasTexture = !shape.textures.empty();
    face.hasColors = !shape.colors.empty();
  }
  return mesh;
}
