/*
 * Turns laws that are stored as text into objects that can be evaluated. stReadText takes the
 * code, the text and its lists of curves and surfaces, DeserializePtrLaw parses them, and
 * DeserialLawEvaluatorPtr builds an evaluator from the law and its variables. QvSkipLaw stops
 * after the first step, so a text that does not parse does not fail there. Code 0 succeeds without
 * a law, so callers have to test the pointer as well as the result.
 */
#include "prc/geometry/QvLawRecords.h"

#include <string>

#include "geometry/laws/QvgLawEvaluator.h"
#include "geometry/laws/QvgLawParser.h"
#include "geometry/shape/QvgCurve.h"
#include "geometry/shape/QvgSurface.h"
#include "prc/geometry/QvShapeRecord.h"

template <class Shape>
static int stReadShapes(QvShapeRecord& record, QvSArray<QvCstPtr<Shape>>& list) {
  return record.Reader().ReadList([&] {
    QvPtr<Shape> shape;
    if (!record.Read(shape)) return 0;
    list.Add(shape);
    return 1;
  });
}

// `isLaw` is false for the code 0, behind which nothing stands.
static int stReadText(QvDeserialization& reader, QvgLawStringHelper& text, bool& isLaw) {
  unsigned int code = 0;
  if (!reader.Read(code)) return 0;
  isLaw = code != 0;
  if (!isLaw) return 1;
  if (code != kPrcLaw) return reader.Fail();  // laws have no schema
  QvShapeRecord record(reader);
  return record.Read(text.String()) && stReadShapes(record, text.GetCurves()) &&
         stReadShapes(record, text.GetSurfaces()) && reader.CheckSchemaForNewData(kPrcLaw);
}

int QvSkipLaw(QvDeserialization& reader) {
  QvgLawStringHelper text;
  bool isLaw = false;
  return stReadText(reader, text, isLaw);
}

int DeserializePtrLaw(QvDeserialization& reader, QvPtr<QvgLaw>& law, QvgLawList* variables) {
  law = nullptr;
  QvgLawStringHelper text;
  bool isLaw = false;
  if (!stReadText(reader, text, isLaw)) return 0;
  if (!isLaw) return 1;

  std::string narrow;  // the language has no characters beyond these
  // A character from 0x80 up becomes a question mark, so 0xE9 behind an X gives \"X?\". The length
  // stays the same.
  for (const wchar_t* at = text.String().val(); at && *at; ++at)
    narrow += *at < 0x80 ? static_cast<char>(*at) : '?';
  QvgLawStringHelperStatic current;
  QvgLawParser parser(QvgLaw::CreateLaw);
  QvgLawList own;
  QvPtr<QvgLaw> parsed;
  if (QvFailed(current.SetHelper(text)) || QvFailed(QvgLaw::InitDefinitions(parser)) ||
      QvFailed(parser.BuildLaw(narrow.c_str(), parsed, variables ? *variables : own)))
    return reader.Fail();
  // Simplifying is optional: if it fails or gives nothing, the law is used as it was parsed.
  if (QvFailed(parsed->ComputeSimplifiedLaw(law)) || !law) law = parsed;
  return 1;
}

int DeserialLawEvaluatorPtr(QvDeserialization* reader, QvCstPtr<QvgLawEvaluator>& evaluator) {
  QvPtr<QvgLaw> law;
  QvgLawList variables;
  if (!DeserializePtrLaw(*reader, law, &variables)) return 0;
  if (!law) return 1;
  QvPtr<QvgLawEvaluator> made;
  if (QvFailed(QvgLawEvaluator::Create(law, variables, QvOut(made)))) return reader->Fail();
  evaluator = made;
  return 1;
}
