#pragma once

#include <string>
#include <vector>

#include "foundation/QvMessages.h"
#include "host/headless/Host.h"
#include "host/headless/Mesh.h"
#include "host/headless/Scene.h"
#include "host/headless/Streams.h"
#include "plugin/E3DLLFunc.h"
#include "plugin/PRCImportProc.h"

/// The scene that a viewer gets from the bytes of a file, which may be damaged: nothing is printed.
///
///     const ImportedScene scene(model.Write());
///     EXPECT_EQ(4, scene.Meshes()[0]->faceCount);
class ImportedScene {
 public:
  explicit ImportedScene(const std::vector<unsigned char>& file)
      : ImportedScene(new headless::MemoryStream(file.data(), file.size())) {}

  /// Releases the stream.
  explicit ImportedScene(e3_STREAM* stream) {
    E3DLLFunc(kMessageRegister, &m_host, 1);
    qv_io_and_progress.error = Ignore;
    PRCImportProc(kImportFile, stream, &m_scene, &m_host);
    stream->Release();
    qv_io_and_progress = S_io_and_progress();
  }

  headless::Scene& Scene() { return m_scene; }

  /// That of each node that has one, in the order of the nodes: nodes may share a mesh.
  std::vector<headless::Mesh*> Meshes() const {
    std::vector<headless::Mesh*> meshes;
    for (e3_NODE* node : m_scene.nodes) {
      if (e3_GENERIC* mesh = node->GetObject(kClassMesh)) {
        meshes.push_back(static_cast<headless::Mesh*>(mesh));
      }
    }
    return meshes;
  }

 private:
  static int Ignore(const _S_internal_code*, const wchar_t*, ...) { return 0; }

  headless::Host m_host;
  headless::Scene m_scene;
};

/// The names of all nodes, indented, with "!" behind hidden ones.  The long identifiers that names
/// end with are left out.
inline std::string Tree(headless::Scene& scene) {
  std::string text;
  int depth = 0;
  const auto enter = [&](headless::Node& node) {
    std::string name(node.name.begin(), node.name.end());
    const std::size_t point = name.rfind('.');
    if (point != name.npos && name.size() - point > 16) name.resize(point);
    text += std::string(2 * depth++, ' ') + name + (node.style & kStyleHidden ? "!" : "") + "\n";
    return true;
  };
  headless::WalkNodes(scene.FirstNode(), enter, [&](headless::Node&) { --depth; });
  return text;
}
