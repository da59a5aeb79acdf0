/*
 * Turns a described model into the bytes of a PRC file. PrcModel::WriteBlocks first numbers the
 * parts and occurrences of all file structures, then writes each section into a PrcWriter of its
 * own, the tree before the tessellations that it refers to. Write compresses these blocks and lays
 * them out behind plain headers, whose offsets it fills in once the positions are known. Sections
 * and NumberCount use the same blocks uncompressed, so they agree with what Write stores.
 */
#include "tests/support/PrcModel.h"

#include <stdexcept>

#include "tests/support/PrcDeflate.h"

namespace {

using Bytes = std::vector<unsigned char>;

void WriteSchemas(PrcWriter& out, const std::vector<PrcSchema>& schemas) {
  out.UInt(schemas.size());
  for (const PrcSchema& schema : schemas) {
    out.UInt(schema.type);
    out.UInts(schema.tokens);
  }
}

// The geometry sections: no exact bodies.
void WriteNothing(PrcWriter& out) { out.UInt(0); }

// The writer's list already holds what the tree section referred to, so this has to run after it;
// the order here is the numbering used there.
void WriteTessellations(PrcWriter& out) {
  out.UInt(out.tessellations.size());
  for (const auto& record : out.tessellations) record->Write(out);
}

// Where a link leads; number 0 for nowhere.
PrcNumbers::Place Resolve(PrcWriter& out, const PrcLink& link) {
  // A bare number is passed on unchecked, so that tests can store false names; without a file it
  // counts in the file structure being written.
  if (!link.record) return {link.file.value_or(out.file), link.number};
  // Records are found by address. A copy of a part, or a record of another model, is not in the
  // map and ends in the exception.
  const auto found = out.Numbers().places.find(link.record);
  if (found == out.Numbers().places.end()) {
    throw std::logic_error("a link to a record that stands in no file structure");
  }
  return found->second;
}

// Nowhere is a single 0 with no bit behind it. Otherwise the number is followed by a bit, and by
// the identifier of the file structure only when that is another one.
void WriteLinkToAnyFile(PrcWriter& out, const PrcLink& link) {
  const PrcNumbers::Place place = Resolve(out, link);
  out.UInt(place.number);
  if (place.number == 0) return;
  const bool sameFile = place.file == out.file;
  out.Bit(sameFile);
  if (!sameFile) out.Uuid(place.file);
}

// Grows the bytes first because PrcSetWord only overwrites. 8137, which is 0x1FC9, becomes C9 1F
// 00 00.
void AddWord(Bytes& bytes, unsigned value) {
  bytes.resize(bytes.size() + 4);
  PrcSetWord(bytes, bytes.size() - 4, value);
}

// Takes 3 + 4 + 4 + 16 + 16 = 43 bytes, on which the positions in PrcHeaderPosition rely.
void AddHeader(Bytes& bytes, unsigned minimalVersion, unsigned version, const PrcUuid& uuid,
               const PrcUuid& application) {
  for (const char c : {'P', 'R', 'C'}) bytes.push_back(c);
  AddWord(bytes, minimalVersion);
  AddWord(bytes, version);
  for (const unsigned word : uuid) AddWord(bytes, word);
  for (const unsigned word : application) AddWord(bytes, word);
}

void AddUncompressedFiles(Bytes& bytes, const std::vector<Bytes>& files) {
  AddWord(bytes, files.size());
  for (const Bytes& file : files) {
    AddWord(bytes, file.size());
    bytes.insert(bytes.end(), file.begin(), file.end());
  }
}

}  // namespace

// The argument's type is deduced, so the shared pointer holds the concrete kind of triangles and
// one helper serves both overloads. The mesh keeps its own moved-in value.
template <class Triangles>
static PrcMesh& AddMeshOf(PrcRecords& items, Triangles triangles) {
  PrcMesh& mesh = items.Add<PrcMesh>();
  mesh.tessellation = std::make_shared<Triangles>(std::move(triangles));
  return mesh;
}

PrcMesh& PrcPart::AddMesh(PrcTriangles triangles) {
  return AddMeshOf(items, std::move(triangles));
}

PrcMesh& PrcPart::AddMesh(PrcCompressedTriangles triangles) {
  return AddMeshOf(items, std::move(triangles));
}

PrcMesh& PrcPart::AddMesh(const std::vector<PrcPoint>& points,
                          const std::vector<std::array<unsigned, 3>>& triangles, unsigned style) {
  return AddMesh(PrcTriangleList(points, triangles, style));
}

void PrcPart::WriteBody(PrcWriter& out) const {
  WriteStep(out);
  for (const double value : box) out.Double(value);
  items.Write(out);
  markups.Write(out);
  views.Write(out);
  out.NewData(311);
  out.UserData(userData);
}

void PrcOccurrence::WriteBody(PrcWriter& out) const {
  const unsigned version = out.Version();
  WriteStep(out);
  // Only the number is stored for the part, without a file; prototype and external can lead to
  // another file structure.
  out.UInt(Resolve(out, part).number);
  WriteLinkToAnyFile(out, prototype);
  WriteLinkToAnyFile(out, external);
  out.UInt(sons.size());
  // Sons count from 0 in the file, while Resolve counts from 1: the first occurrence is stored as
  // 0.
  for (const PrcLink& son : sons) out.UInt(Resolve(out, son).number - 1);
  if (version > 7042) out.Char(behaviour);
  out.Bit(unitIsKnown);
  out.Double(unit);
  if (version > 7042) {
    out.Char(productFlags);
    out.Int(loadStatus);
  } else {
    out.Bit(internal);
  }
  out.Bit(placement.has_value());
  if (placement) placement->Write(out);
  entityReferences.Write(out);
  markups.Write(out);
  views.Write(out);
  out.Bit(entityFilter.has_value());
  if (entityFilter) entityFilter->Write(out);
  filters.Write(out);
  if (version > 7030) {
    scenes.Write(out);
  } else {
    oldLights.Write(out);
    oldCameras.Write(out);
  }
  out.NewData(310);
  out.UserData(userData);
}

void PrcSection::WriteBody(PrcWriter& out) const {
  WriteBase(out, /*canBeReferenced=*/false);
  if (content) content(out);
  out.NewData(code);
  // With a stored size the user data is left out here; PrcDeflateToSize gets the bits later and
  // brings the section to that size.
  if (!storedSize) out.UserData(userData);
}

PrcPart& PrcFileStructure::AddPart(const PrcText& name) {
  PrcPart& part = parts.Add<PrcPart>();
  part.name = name;
  return part;
}

PrcOccurrence& PrcFileStructure::AddOccurrence(const PrcText& name, const PrcLink& part,
                                               const std::vector<PrcLink>& sons) {
  PrcOccurrence& occurrence = occurrences.Add<PrcOccurrence>();
  occurrence.name = name;
  occurrence.part = part;
  occurrence.sons = sons;
  return occurrence;
}

unsigned PrcFileStructure::AddColor(double red, double green, double blue) {
  colors.push_back({red, green, blue});
  // The size is taken after the push, so the second colour gets 3 * 2 - 2 = 4.
  return 3 * colors.size() - 2;
}

// Adds a new colour at each call, even for one that is already in the list.
unsigned PrcFileStructure::AddStyle(const PrcPoint& color,
                                    std::optional<unsigned char> transparency) {
  PrcStyle style;
  style.look = AddColor(color[0], color[1], color[2]);
  style.transparency = transparency;
  return AddStyle(style);
}

unsigned PrcFileStructure::AddStyle(const PrcStyle& style) {
  styles.Add(style);
  // The size after adding is the number from 1, which leaves 0 free for none.
  return styles.Size();
}

unsigned PrcFileStructure::AddMaterial(const PrcMaterial& material) {
  materials.Add(material);
  return materials.Size();
}

void PrcFileStructure::WriteGlobals(PrcWriter& out) const {
  out.UInt(referencedFiles.size());
  for (const PrcUuid& file : referencedFiles) out.Uuid(file);
  out.Double(chordHeightRatio);
  out.Double(angleTolerance);
  out.Text(defaultFont);
  out.UInt(fonts.size());
  for (const FontKeys& font : fonts) {
    out.Text(font.family);
    out.UInt(font.characterSet);
    out.UInt(font.keys.size());
    for (const auto& [size, attributes] : font.keys) {
      out.UInt(size);
      out.Char(attributes);
    }
  }
  out.UInt(colors.size());
  for (const PrcPoint& color : colors) out.Point(color);
  // Named lists stand before those that name them: a texture definition needs its picture, a style
  // its line pattern or material, a hatched fill its styles.
  for (const PrcRecords* list : {&pictures, &textureDefinitions, &materials, &linePatterns,
                                 &styles, &fills, &coordinateSystems}) {
    list->Write(out);
  }
}

void PrcFileStructure::WriteTree(PrcWriter& out) const {
  parts.Write(out);
  occurrences.Write(out);

  PrcSection internalData(302);
  internalData.content = [this](PrcWriter& data) {
    // This runs after parts and occurrences have been written, when their identifiers have been
    // given out. The counter is in the PrcNumbers that all writers of the model share.
    data.UInt(nextIndex.value_or(data.Numbers().nextId));
    data.UInt(occurrences.Size());  // the root, from 1
  };
  internalData.Write(out);

  // Here only the content is written, without the name and end of a section, and an empty one
  // still needs its 0. Later versions get it as a fifth section from Sections.
  if (out.Version() <= 7044) {
    extraGeometry.content ? extraGeometry.content(out) : WriteNothing(out);
  }
}

// Works on copies, so the defaults do not stay in the file structure. Their functions keep a
// pointer to it, so it must outlive the result. The order of `contents` must match that of the
// sections; its fifth entry goes unused up to version 7044.
std::vector<PrcSection> PrcFileStructure::Sections(unsigned version) const {
  std::vector<PrcSection> sections = {globals, tree, tessellation, geometry};
  if (version > 7044) sections.push_back(extraGeometry);
  const std::function<void(PrcWriter&)> contents[] = {
      [this](PrcWriter& out) { WriteGlobals(out); }, [this](PrcWriter& out) { WriteTree(out); },
      WriteTessellations, WriteNothing, WriteNothing};
  for (std::size_t i = 0; i < sections.size(); ++i) {
    if (!sections[i].content) sections[i].content = contents[i];
  }
  return sections;
}

PrcModel::PrcModel() { AddFile(); }

PrcFileStructure& PrcModel::AddFile() {
  m_files.push_back(std::make_unique<PrcFileStructure>());
  PrcFileStructure& file = *m_files.back();
  // The second word is the count after adding, 1 for the first file, which sets each apart from
  // the others. The first word is copied now, so a later change of the model's uuid does not reach
  // files already added.
  file.uuid = {uuid[0], static_cast<unsigned>(m_files.size()), 0, 0};
  return file;
}

void PrcModel::WriteContent(PrcWriter& out) const {
  out.Bit(unitIsKnown);
  out.Double(unit);

  std::vector<Root> written = roots.value_or(std::vector<Root>());
  // Without a list, the last occurrence of each file structure becomes an active root, and a
  // structure without occurrences is passed over. A list that is set but empty stays empty.
  if (!roots) {
    for (const auto& file : m_files) {
      if (file->occurrences.Size() != 0) written.push_back({*file->occurrences.All().back()});
    }
  }
  out.UInt(written.size());
  for (const Root& root : written) {
    const PrcNumbers::Place place = Resolve(out, root.occurrence);
    out.Uuid(place.file);
    out.UInt(place.number);
    out.Bit(root.active);
  }
  for (std::size_t i = 0; i < m_files.size(); ++i) {
    // A short list is completed with the plain order: positions {1, 0} and three files give 1, 0,
    // 2.
    out.UInt(i < positions.size() ? positions[i] : i);
  }
}

struct PrcModel::Block {
  PrcBits bits;
  std::optional<std::size_t> storedSize;

  Bytes Deflate(int level) const {
    return storedSize ? PrcDeflateToSize(bits, *storedSize, level)
                      : PrcDeflate(bits.Bytes(), level);
  }
};

std::vector<PrcModel::Block> PrcModel::WriteBlocks(unsigned version) const {
  // All numbers must exist before anything is written, since a link may lead to a file structure
  // that comes later. Parts and occurrences count separately, each from 1 in each file.
  const auto numbers = std::make_shared<PrcNumbers>();
  for (const auto& file : m_files) {
    for (const PrcRecords* list : {&file->parts, &file->occurrences}) {
      unsigned number = 0;
      for (const auto& record : list->All()) {
        numbers->places[record.get()] = {file->uuid, ++number};
      }
    }
  }

  std::vector<Block> blocks;
  std::size_t numberCount = 0;
  const auto add = [&](PrcWriter& out, const PrcSection& written,
                       const std::vector<PrcSchema>* schemasBefore) {
    // The index counts over all sections, so the numbers of earlier ones are taken off: index 100
    // after a section of 60 is number 40 here. Once it lies behind, nothing more is changed. This
    // precedes the schemas because their numbers count too.
    if (m_false && m_false->first >= numberCount) {
      out.Falsify(m_false->first - numberCount, m_false->second);
    }
    if (schemasBefore) WriteSchemas(out, *schemasBefore);
    written.Write(out);
    // Must come before the writer is moved into the block.
    numberCount += out.NumberCount();
    blocks.push_back({std::move(out), written.storedSize});
  };

  for (const auto& file : m_files) {
    // A copy, handed from writer to writer: what the tree adds reaches the tessellation section,
    // while the file structure's own list stays as the test set it.
    std::vector<std::shared_ptr<PrcRecord>> tessellations = file->tessellations;
    const std::vector<PrcSchema>* schemasBefore = &file->schemas;
    for (const PrcSection& written : file->Sections(version)) {
      PrcWriter out(version, numbers);
      out.newData = file->newData;
      out.file = file->uuid;
      out.tessellations = tessellations;
      add(out, written, schemasBefore);
      // Only the first section of a file structure, the globals, carries the schemas.
      schemasBefore = nullptr;
      tessellations = out.tessellations;
    }
  }

  PrcWriter out(version, numbers);
  out.newData = newData;
  out.file = uuid;
  PrcSection written = section;
  if (!written.content) written.content = [this](PrcWriter& data) { WriteContent(data); };
  add(out, written, version > 7093 ? &schemas : nullptr);
  return blocks;
}

std::size_t PrcModel::NumberCount(unsigned version) const {
  std::size_t count = 0;
  for (const Block& block : WriteBlocks(version)) count += block.bits.NumberCount();
  return count;
}

std::vector<Bytes> PrcModel::Sections(unsigned version) const {
  std::vector<Bytes> sections;
  for (const Block& block : WriteBlocks(version)) sections.push_back(block.bits.Bytes());
  return sections;
}

Bytes PrcModel::Write(unsigned version) const {
  const std::vector<Block> blocks = WriteBlocks(version);
  // Must agree with the number of sections that PrcFileStructure::Sections returns, or the blocks
  // below are matched to the wrong offsets.
  const std::size_t blocksPerFile = version > 7044 ? 5 : 4;
  const unsigned minimal = minimalVersion.value_or(version);

  Bytes bytes;
  AddHeader(bytes, minimal, version, uuid, application);
  AddWord(bytes, m_files.size());
  std::vector<std::size_t> offsetPositions;
  for (const auto& file : m_files) {
    for (const unsigned word : file->uuid) AddWord(bytes, word);
    AddWord(bytes, file->reservedWord);
    // One offset more than there are sections, as the first leads to the file structure's own
    // header. Version 8137 has 6 offsets, which take 24 bytes, left at zero until the positions
    // are known.
    AddWord(bytes, blocksPerFile + 1);
    offsetPositions.push_back(bytes.size());
    bytes.resize(bytes.size() + 4 * (blocksPerFile + 1));
  }
  const std::size_t modelPosition = bytes.size();
  // Room for two words: where the model's section starts and where the file ends.
  bytes.resize(bytes.size() + 8);
  AddUncompressedFiles(bytes, uncompressedFiles);

  auto block = blocks.begin();
  // Takes the blocks strictly in the order of WriteBlocks: those of each file structure, then the
  // model's.
  const auto addBlock = [&] {
    const Bytes stored = (block++)->Deflate(compressionLevel);
    bytes.insert(bytes.end(), stored.begin(), stored.end());
  };
  for (std::size_t i = 0; i < m_files.size(); ++i) {
    const PrcFileStructure& file = *m_files[i];
    PrcSetWord(bytes, offsetPositions[i], bytes.size());
    AddHeader(bytes, minimal, version, file.uuid, file.application);
    AddUncompressedFiles(bytes, file.uncompressedFiles);
    for (std::size_t k = 1; k <= blocksPerFile; ++k) {
      PrcSetWord(bytes, offsetPositions[i] + 4 * k, bytes.size());
      addBlock();
    }
  }
  PrcSetWord(bytes, modelPosition, bytes.size());
  addBlock();
  PrcSetWord(bytes, modelPosition + 4, bytes.size());
  return bytes;
}

// Goes from the highest byte down, shifting as it goes; a position outside the bytes throws
// std::out_of_range.
unsigned PrcGetWord(const Bytes& bytes, std::size_t position) {
  unsigned value = 0;
  for (int i = 3; i >= 0; --i) value = value << 8 | bytes.at(position + i);
  return value;
}

void PrcSetWord(Bytes& bytes, std::size_t position, unsigned value) {
  // Storing into a byte keeps only the lowest eight bits of each shifted value. The vector never
  // grows here; `at` throws if the word reaches past its end.
  for (int i = 0; i < 4; ++i) bytes.at(position + i) = value >> (8 * i);
}
