#include "tessellation/data/Qv3DTessDataColorAndTextureMap.h"

#include <algorithm>
#include <vector>

#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvMaterial.h"
#include "prc/model/QvStepSession.h"
#include "tessellation/data/Qv3DTessData.h"

static unsigned int stPack(const unsigned char* color, unsigned int stride) {
  const unsigned int alpha = stride == 4 ? color[3] : 0xFF;
  return static_cast<unsigned int>(color[0]) << 24 | color[1] << 16 | color[2] << 8 | alpha;
}

static bool stIsTextured(unsigned short style) {
  const QvCategory1LineStyles& styles = thepStepSession->LineStyles();
  if (!styles.ValidIndex(style)) return false;
  const QvPtr<QvMaterial> material = styles.Value(style)->Material();
  return material && material->IsTexture();
}

int Qv3DTessDataColorAndTextureMap::Initialize(const Qv3DTessData& tessellation) {
  *this = Qv3DTessDataColorAndTextureMap();
  bool hasTexturedStyle = false;
  std::vector<unsigned int> colors;
  // The triangles around a point repeat its colour.  Those seen lately are left out at once.
  std::vector<unsigned int> recent(4096);
  const auto add = [&](unsigned int color) {
    unsigned int& seen = recent[(color * 2654435761u) >> 20];
    if (seen == color && color != 0) return;
    seen = color;
    colors.push_back(color);
  };
  for (const QvFaceTessData& face : tessellation.FaceTessData()) {
    if (face.HasPointsColors()) {
      const unsigned int stride = face.ColorStride();
      const unsigned char* const end = face.ArrayPointsColor().end();
      const unsigned char* color = face.ArrayPointsColor().begin() + 1;
      for (; color != end; color += stride) add(stPack(color, stride));
      m_hasRGBA = m_hasRGBA || stride == 4;
    }
    m_hasTexturedEntities = m_hasTexturedEntities || face.HasTexturedEntities();
    const QvTArray<unsigned short>& lineStyles = face.EntitiesInitialLineAttr();
    hasTexturedStyle = hasTexturedStyle ||
                       std::any_of(lineStyles.begin(), lineStyles.end(), stIsTextured);
  }
  std::sort(colors.begin(), colors.end());
  colors.erase(std::unique(colors.begin(), colors.end()), colors.end());
  m_colors = QvTArray<unsigned int>(static_cast<unsigned int>(colors.size()), colors.data());
  return m_colors.GetSize() > 0 || (m_hasTexturedEntities && hasTexturedStyle) ? 0 : -1;
}

int Qv3DTessDataColorAndTextureMap::FindColorIndex(const unsigned char* color,
                                                   unsigned int stride) const {
  const unsigned int packed = stPack(color, stride);
  const unsigned int* const found = std::lower_bound(m_colors.begin(), m_colors.end(), packed);
  return found != m_colors.end() && *found == packed ? static_cast<int>(found - m_colors.begin())
                                                     : -1;
}
