#include "prc/model/QvFileStructureGlobals.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "foundation/QvLimits.h"
#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvLinePattern.h"
#include "prc/graphics/QvMaterialGeneric.h"
#include "prc/graphics/QvPattern.h"
#include "prc/graphics/QvPicture.h"
#include "prc/graphics/QvTextureApplication.h"
#include "prc/graphics/QvTextureDefinition.h"
#include "prc/model/QvCoordinateSystem.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvInfoLoadFile.h"
#include "prc/reading/QvReadParameters.h"

namespace {

constexpr auto Entry = QvGraphicsDeserializationHelper::Entry;

/// Reads the lists of looks one after the other.  The entries name each other by their places in
/// these lists; before one goes into the session's table, where it may turn out to be equal to
/// another, its names become the session's.  The maps in the helper tell them, -1 for none.
class LooksReader {
 public:
  LooksReader(QvDeserialization& reader, QvStepSession& session)
      : m_reader(reader),
        m_helper(*reader.Helper()),
        m_maps(m_helper.GraphicsMaps()),
        m_session(session),
        m_file(m_helper.IsUserData() ? nullptr : &m_helper.Information().FileStructureUUID()) {}

  int Read() {
    if (!ReadColors()) return 0;
    if (!ReadTable(kPrcPicture, m_session.Pictures(), m_maps.Pictures())) return 0;
    if (!ReadTable(kPrcTextureDefinition, m_session.TextureDefinitions(),
                   m_maps.TextureDefinitions())) {
      return 0;
    }
    if (!ReadMaterials()) return 0;
    if (!ReadTable(kPrcLinePattern, m_session.LinePatterns(), m_linePatterns)) return 0;
    return ReadStyles() && ReadPatterns() && ReadCoordinateSystems();
  }

 private:
  int ReadColors() {
    return m_reader.ReadList([&] {
      QvRgbColor color;
      if (!color.Deserialize(&m_reader)) return 0;
      // A file names a colour by the place of its red channel.
      m_helper.NewColorIndex().Add(m_session.RgbColors().StoreColor(color));
      m_helper.NewColorIndex().Add(-1);
      m_helper.NewColorIndex().Add(-1);
      return 1;
    });
  }

  // Reads a list of entries that start with their type code.  `insert` answers the index of each;
  // an entry of a newer kind keeps its place, so that those after it are found.
  template <class T, class Insert>
  int ReadEntries(unsigned int type, QvTArray<int>& map, Insert insert) {
    return m_reader.ReadList([&] {
      int index = -1;
      const auto readOne = [&] {
        const QvPtr<T> entry = new T;
        if (!entry->Deserialize2(&m_reader)) return 0;
        index = insert(entry);
        return 1;
      };
      if (!m_reader.ReadTyped(type, readOne)) return 0;
      map.Add(index);
      return 1;
    });
  }

  template <class T>
  int ReadTable(unsigned int type, QvSessionTable<T>& table, QvTArray<int>& map) {
    return ReadEntries<T>(type, map, [&](const QvPtr<T>& entry) {
      return table.Insert(entry, m_file);
    });
  }

  int ReadMaterials() {
    std::vector<QvPtr<QvMaterial>> materials;
    const auto readOne = [&] {
      QvPtr<QvMaterial> material;
      if (!m_reader.DeserializeQvMaterial2(material)) return 0;
      materials.push_back(material);
      int index = -1;
      if (auto* generic = QvCast<QvMaterialGeneric>(material.Value())) {
        generic->UpdateColorIndexes(m_helper.NewColorIndex());
        index = m_session.Materials().Insert(material, m_file);
      }
      m_maps.Materials().Add(index);
      return 1;
    };
    if (!m_reader.ReadList(readOne)) return 0;
    InsertTextures(materials);
    return 1;
  }

  // A texture is stored after the one that it names as the next.  Those that name each other in a
  // ring, or name nothing that exists, are left out.
  void InsertTextures(const std::vector<QvPtr<QvMaterial>>& materials) {
    QvTArray<int>& map = m_maps.Materials();
    std::vector<bool> seen(materials.size());
    for (std::size_t i = 0; i < materials.size(); ++i) {
      std::vector<int> chain;
      int next = static_cast<int>(i);
      while (next >= 0 && next < static_cast<int>(materials.size()) && !seen[next]) {
        const auto* texture = QvCast<QvTextureApplication>(materials[next].Value());
        if (!texture) break;
        seen[next] = true;
        chain.push_back(next);
        next = texture->NextTextureIndex();
      }
      if (next != -1 && Entry(map, next) == -1) continue;
      for (auto place = chain.rbegin(); place != chain.rend(); ++place) {
        auto& texture = static_cast<QvTextureApplication&>(*materials[*place]);
        texture.SetNextTextureIndex(Entry(map, texture.NextTextureIndex()));
        texture.SetMaterialIndex(Entry(map, texture.MaterialIndex()));
        map[*place] = m_session.Materials().Insert(materials[*place], m_file);
      }
    }
  }

  int ReadStyles() {
    QvCategory1LineStyles& styles = m_session.LineStyles();
    return ReadEntries<QvCategory1LineStyle>(
        kPrcStyle, m_maps.LineStyles(), [&](const QvPtr<QvCategory1LineStyle>& style) {
          if (style->IsMaterial()) {
            style->SetLineMaterialIndex(Entry(m_maps.Materials(), style->LineMaterialIndex()));
          } else {
            style->SetLineColorIndex(Entry(m_helper.NewColorIndex(), style->LineColorValue()));
          }
          // The drawings come later in the file, and refer to the styles themselves.
          if (style->IsLinePatternVPicture()) return styles.InsertUnsettled(style, m_file);
          // Without a pattern in this file it is solid, as the session's first one.
          style->SetLinePatternIndex(std::max(0, Entry(m_linePatterns, style->LinePatternIndex())));
          return styles.Insert(style, m_file);
        });
  }

  int ReadPatterns() {
    QvPatterns& patterns = m_session.Patterns();
    const unsigned int firstNew = patterns.Size();
    const auto readOne = [&] {
      QvPtr<QvPattern> pattern;
      if (!m_reader.DeserializeQvPattern(pattern)) return 0;
      int index = -1;
      if (pattern) {
        pattern->UpdateIndexes(m_helper.NewColorIndex(), m_maps.Materials());
        index = patterns.Insert(pattern, m_file);
      }
      m_maps.Patterns().Add(index);
      return 1;
    };
    if (!m_reader.ReadList(readOne)) return 0;
    for (unsigned int i = firstNew; i < patterns.Size(); ++i) {
      QvPattern& pattern = *patterns.Value(i);
      pattern.SetNextPatternIndex(Entry(m_maps.Patterns(), pattern.NextPatternIndex()));
    }
    SettleStyles();
    return 1;
  }

  void SettleStyles() {
    QvCategory1LineStyles& styles = m_session.LineStyles();
    for (int& index : m_maps.LineStyles()) {
      if (index < 0 || !styles.Value(index)->IsLinePatternVPicture()) continue;
      QvCategory1LineStyle& style = *styles.Value(index);
      const int pattern = Entry(m_maps.Patterns(), style.VPictureLinePatternIndex());
      if (pattern < 0) {
        style.SetLinePatternIndex(0);
      } else {
        style.SetVPictureLinePatternIndex(pattern);
      }
      index = styles.Settle(index);
    }
  }

  int ReadCoordinateSystems() {
    return m_reader.ReadList([&] {
      QvPtr<QvRepresentationItem> item;
      if (!m_reader.DeserializeRepresentationItem(item)) return 0;
      const QvPtr<QvCoordinateSystem> system = QvCast<QvCoordinateSystem>(item.Value());
      m_helper.CoordinateSystemMap().Add(m_session.InsertCoordSystem(system));
      return 1;
    });
  }

  QvDeserialization& m_reader;
  QvDeserializationHelper& m_helper;
  QvGraphicsDeserializationHelper& m_maps;
  QvStepSession& m_session;
  const QvSerializationUUID* m_file;
  QvTArray<int> m_linePatterns;
};

}  // namespace

// The other file structures that this one refers to must be in the file.
static int stReadReferencedFileStructures(QvDeserialization& reader) {
  return reader.ReadList([&] {
    QvSerializationUUID uuid;
    if (!uuid.DeserializeCompressed(&reader)) return 0;
    const int index = reader.Helper()->FindInAllHelpers(uuid);
    if (index < 0) return 0;
    reader.Helper()->IndexesSonHelpers().Add(index);
    return 1;
  });
}

// How finely the file wants its shapes cut.  A ratio or an angle that makes no sense leaves the
// import's own.
static int stReadTessellationSettings(QvDeserialization& reader, QvGraphicParameters& settings) {
  double ratio = 0, angle = 0;
  if (!reader.Read(ratio, angle)) return 0;
  const auto isSound = [](double value) { return std::isfinite(value) && value > 0; };
  ratio = isSound(ratio) ? std::min(ratio, kMostChordHeightRatio) : 0;
  angle = isSound(angle) ? std::max(angle, kLeastAngleToleranceDeg) : 0;
  if (ratio > 0) settings.SetChordHeightRatio(ratio);
  if (angle > 0) settings.SetAngleToleranceDeg(angle);
  const QvInfoLoadFile* info = reader.InfoLoadFile();
  if (info && info->ReadParameters().ModellerType() == kModellerPrc) {
    auto& options = static_cast<QvReadPrcParameters&>(info->ReadParameters());
    if (options.UseFileDataForSettings()) options.SetFinenessOfFile(ratio, angle);
  }
  return 1;
}

int QvFileStructureGlobals::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  FillVersionWithAttributes(*this, reader->Helper()->Config());
  if (!stReadReferencedFileStructures(*reader)) return 0;
  if (!stReadTessellationSettings(*reader, m_graphicParameters)) return 0;
  if (!reader->Helper()->MarkupHelper().DeserializePublic(reader)) return 0;
  if (!LooksReader(*reader, *thepStepSession).Read()) return 0;
  return reader->EndRecord(kPrcFileStructureGlobals, QvDeserialization::kUserDataTolerated);
}
