/*
 * Compares, hashes and reads dash patterns, and builds the standard ones from a single table.
 * EqualData() and DataHash() cover the same three fields, so patterns that compare equal also hash
 * alike. The table's row order matters twice: the named functions fetch lengths by fixed row
 * number, and AddStandardPatterns() inserts the rows from first to last.
 */
#include "prc/graphics/QvLinePattern.h"

#include "prc/graphics/QvDataHash.h"
#include "prc/reading/QvDeserialization.h"

bool QvLinePattern::EqualData(const QvLinePattern& other) const {
  return &other == this || (m_lengths == other.m_lengths && m_phase == other.m_phase &&
                            m_realLength == other.m_realLength);
}

std::size_t QvLinePattern::DataHash() const {
  return QvDataHash(this, QvListHash(this, m_lengths), m_phase, m_realLength);
}

int QvLinePattern::Deserialize2(QvDeserialization* reader) {
  if (!QvPRCBase::Deserialize2(reader)) return 0;
  // The record holds the phase as a double, so it is read into one and then narrowed to the float
  // member.
  double phase = 0;
  if (!reader->ReadValues(m_lengths) || !reader->get_double(&phase)) return reader->Fail();
  m_phase = static_cast<float>(phase);
  if (!reader->Read(m_realLength)) return 0;
  return reader->CheckSchemaForNewData(kPrcLinePattern) ? 1 : reader->Fail();
}

// One length is so long that the line never reaches the next.
static constexpr float kEndless = 1000000;

// `count` tells how many of the six lengths belong to the pattern; the rest are zero filling. Row
// 3 has four: draw 3, skip 1.5, draw 0.5, skip 1.5. Row 8 begins with a stroke of no length, so
// its endless gap hides the line.
static const struct {
  unsigned int count;
  float lengths[6];
} kStandardPatterns[kStandardPatternCount] = {
    {2, {kEndless, 0}},           // solid
    {2, {1.5f, 0.5f}},            // dotted, as old files have it
    {2, {2, 2}},                  // dashed, as old files have it
    {4, {3, 1.5f, 0.5f, 1.5f}},   // dash and dot
    {6, {7, 1, 1, 1, 1, 1}},      // phantom
    {2, {1, 1}},                  // dotted
    {2, {4, 1.5f}},               // dashed
    {4, {7, 1, 1, 1}},            // chain
    {2, {0, kEndless}},           // invisible
    {2, {0, 0}},                  // undefined
};

static QvTArray<float> stStandardLengths(int pattern) {
  return QvTArray<float>(kStandardPatterns[pattern].count, kStandardPatterns[pattern].lengths);
}

// These numbers are rows of the table: a row put in or moved there must be followed here.
QvTArray<float> Solid() { return stStandardLengths(0); }
QvTArray<float> OldDotted() { return stStandardLengths(1); }
QvTArray<float> OldDashed() { return stStandardLengths(2); }
QvTArray<float> DotDash() { return stStandardLengths(3); }
QvTArray<float> Phantom() { return stStandardLengths(4); }
QvTArray<float> Dotted() { return stStandardLengths(5); }
QvTArray<float> Dashed() { return stStandardLengths(6); }
QvTArray<float> Chain() { return stStandardLengths(7); }
QvTArray<float> Invisible() { return stStandardLengths(8); }
QvTArray<float> Undefined() { return stStandardLengths(9); }

void AddStandardPatterns(QvLinePatterns& patterns) {
  for (unsigned int i = 0; i < kStandardPatternCount; ++i) {
    // Solid has to go in first to become style number 0.
    patterns.Insert(new QvLinePattern(stStandardLengths(i)), /*fileStructure=*/nullptr);
  }
}
