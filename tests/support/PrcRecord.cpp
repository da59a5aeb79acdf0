/*
 * Turns the records that tests describe into the bits of a PRC file. Body starts a fresh PrcWriter
 * and hands it to the record's WriteBody, which builds on the shared pieces here: attributes, name
 * and identifiers first, then graphics, references or placements. The writer carries state from
 * record to record, namely the last name, the last graphics and the numbers given out, so the
 * order of writing changes the bytes. Several layouts depend on the writer's version, and after
 * many records NewData lets a test insert data of its own.
 */
#include "tests/support/PrcRecord.h"

#include <algorithm>

// An identifier set by the test is used as it is, and later automatic ones start above it: after
// 10 comes 11 at the earliest. Other entities are known by their address, so a reference written
// before its entity gets the same number, provided the entity does not move in between.
unsigned PrcWriter::IdOf(const PrcEntity& entity) {
  if (entity.ids.prc) {
    m_numbers->nextId = std::max(m_numbers->nextId, *entity.ids.prc + 1);
    return *entity.ids.prc;
  }
  const auto added = m_numbers->ids.emplace(&entity, m_numbers->nextId);
  if (added.second) ++m_numbers->nextId;
  return added.first->second;
}

unsigned PrcWriter::NumberOf(const std::shared_ptr<PrcRecord>& tessellation) {
  const auto known = std::find(tessellations.begin(), tessellations.end(), tessellation);
  // Computed before push_back, which may invalidate the iterator. For a new tessellation it is the
  // position it is about to take: the third gets 3.
  const unsigned number = known - tessellations.begin() + 1;
  if (known == tessellations.end()) tessellations.push_back(tessellation);
  return number;
}

void PrcWriter::Name(const PrcText& name) {
  // The last name starts out as a default PrcText, so an unnamed first entity already counts as a
  // repetition and takes one bit.
  const bool repeated = name == m_lastName;
  Bit(repeated);
  if (repeated) return;
  Text(name);
  m_lastName = name;
}

void PrcWriter::NewData(unsigned code) {
  const auto found = newData.find(code);
  if (found != newData.end()) found->second(*this);
}

void PrcWriter::UserData(const std::vector<unsigned char>& bytes) {
  // The size is stored in bits: 3 bytes are announced as 24.
  UInt(8 * bytes.size());
  for (const unsigned char byte : bytes) Char(byte);
}

void PrcWriter::Point(const PrcPoint& point) {
  for (const double value : point) Double(value);
}

void PrcWriter::Uuid(const PrcUuid& uuid) {
  for (const unsigned word : uuid) UInt(word);
}

void PrcWriter::UInts(const std::vector<unsigned>& values) {
  UInt(values.size());
  for (const unsigned value : values) UInt(value);
}

std::vector<unsigned char> PrcRecord::Body(unsigned version) const {
  // A new writer for each call, so identifiers begin at 1 and nothing is taken over from records
  // written elsewhere.
  PrcWriter out(version);
  WriteBody(out);
  return out.Bytes();
}

void PrcRecords::Write(PrcWriter& out) const {
  out.UInt(m_records.size());
  for (const auto& record : m_records) record->Write(out);
}

void PrcTitle::Write(PrcWriter& out) const {
  out.Bit(id.has_value());
  if (id) {
    out.UInt(*id);
  } else {
    out.Text(text);
  }
}

PrcAttributeValue PrcAttributeValue::Time(unsigned secondsSince1970) {
  PrcAttributeValue value;
  value.type = 3;
  value.time = secondsSince1970;
  return value;
}

// A type outside 1 to 4 is written without a value after it, which also lets a test store an
// unknown type.
void PrcAttributeValue::Write(PrcWriter& out) const {
  title.Write(out);
  out.Int(type);
  if (type == 1) out.Int(integer);
  if (type == 2) out.Double(real);
  if (type == 3) out.UInt(time);
  if (type == 4) out.Text(text);
}

PrcAttribute PrcInternalVersion(int version) {
  return {"__PRC_RESERVED_ATTRIBUTE_PRCInternalVersion", {version}};
}

void PrcWriteAttributes(PrcWriter& out, const std::vector<PrcAttribute>& attributes) {
  out.UInt(attributes.size());
  for (const PrcAttribute& attribute : attributes) {
    out.UInt(201);
    attribute.title.Write(out);
    out.UInt(attribute.values.size());
    for (const PrcAttributeValue& value : attribute.values) value.Write(out);
    out.NewData(201);
  }
}

// Identifiers are written just for entities that can be referenced. Above version 7042 there are
// three, so an entity with identifier 5 and no others set gives 5, 0, 5; up to 7042 it gives 5
// alone.
void PrcEntity::WriteBase(PrcWriter& out, bool canBeReferenced) const {
  PrcWriteAttributes(out, attributes);
  out.Name(name);
  if (canBeReferenced) {
    const unsigned id = out.IdOf(*this);
    if (out.Version() > 7042) {
      out.UInt(ids.nonPersistent.value_or(id));
      out.UInt(ids.persistent);
    }
    out.UInt(id);
  }
  out.NewData(1);
}

void PrcGraphics::Write(PrcWriter& out) const {
  // The layer is shifted by one so that 0 can mean none: layer 0 is stored as 1.
  const std::array<unsigned, 3> values = {layer ? *layer + 1 : 0, style, behaviour};
  const bool repeated = values == out.lastGraphics;
  out.Bit(repeated);
  if (repeated) return;
  out.lastGraphics = values;
  out.UInt(values[0]);
  out.UInt(values[1]);
  if (out.Version() > 7030) {
    out.Char(behaviour & 0xFF);
    out.Char(behaviour >> 8);
    return;
  }
  // One byte: shown, then the flags for what sons impose.
  unsigned old = 0;
  // The bits listed move together into positions 0 to 6, and the others are dropped. A behaviour
  // of 0x09, bits 0 and 3, becomes 0x05.
  const int bits[] = {0, 1, 3, 5, 7, 9, 11};
  for (int i = 0; i < 7; ++i) old |= ((behaviour >> bits[i]) & 1) << i;
  out.Char(old);
}

void PrcStep::WriteStep(PrcWriter& out) const {
  WriteBase(out, /*canBeReferenced=*/true);
  graphics.Write(out);
  out.NewData(2);
}

PrcReference PrcReference::OnBody(unsigned context, unsigned body, unsigned typeCode,
                                  std::vector<unsigned> item) {
  PrcReference reference(typeCode, 0);
  reference.context = context;
  reference.body = body;
  reference.item = std::move(item);
  return reference;
}

void PrcReference::WriteFile(PrcWriter& out) const {
  out.Bit(!file);
  if (file) out.Uuid(*file);
}

void PrcReference::Write(PrcWriter& out) const {
  // Older versions get no code that tells a reference to an entity from one to a piece of a body.
  if (out.Version() > 7045) out.UInt(context ? 206 : 205);
  out.UInt(target ? target->code : type);
  if (!context) {
    WriteFile(out);
    // Asking IdOf for the target makes the reference agree with the entity's own record, whichever
    // is written first.
    out.UInt(target ? out.IdOf(*target) : id);
    out.NewData(205);
    return;
  }
  out.Bit(true);  // names a piece
  WriteFile(out);
  out.UInt(*context);
  out.UInt(body);
  out.UInts(item);
  out.NewData(206);
}

void PrcWriteReferences(PrcWriter& out, const PrcReferences& references) {
  out.UInt(references.size());
  for (const PrcReference& reference : references) reference.Write(out);
}

PrcPlacement PrcPlacement::At(const PrcPoint& origin) {
  PrcPlacement placement;
  // This flag makes WriteMovement store the origin; without it the field would be ignored.
  placement.behaviour = 0x01;
  placement.origin = origin;
  return placement;
}

PrcPlacement PrcPlacement::Matrix(const std::array<double, 16>& matrix) {
  PrcPlacement placement;
  // The changed type code is what makes WriteBody store the 16 numbers instead of a movement.
  placement.code = 207;
  placement.matrix = matrix;
  return placement;
}

void PrcPlacement::WriteBody(PrcWriter& out) const {
  if (code == 207) {
    for (const double value : matrix) out.Double(value);
    return out.NewData(207);
  }
  WriteMovement(out);
  out.NewData(202);
}

void PrcPlacement::WriteMovement(PrcWriter& out) const {
  out.Char(behaviour);
  if (behaviour & 0x01) out.Point(origin);
  if (behaviour & 0x02) {
    out.Point(xAxis);
    out.Point(yAxis);
  }
  // Separate scales win over the single one: with 0x18 just the three are stored, though the flag
  // byte still shows both.
  if (behaviour & 0x10) {
    out.Point(scales);
  } else if (behaviour & 0x08) {
    out.Double(scale);
  }
}
