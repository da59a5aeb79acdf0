// How the functions are read by which files describe helices, equation curves and mapped shapes.

#include "geometry/core/QvgMathFunction1d.h"
#include "geometry/core/QvgMathFunction3d.h"
#include "prc/geometry/QvShapeRecord.h"
#include "prc/reading/QvKindTable.h"

namespace {

using FunctionPtr = QvPtr<QvgCountedObjectWithType>;

// Reads a function that stands inside another one; null when it is of another kind.
template <class Function>
int ReadPart(QvDeserialization& reader, QvPtr<Function>& part) {
  FunctionPtr function;
  if (!reader.DeserializePtrCountedObject(Function::kKind, function)) return 0;
  // The cast holds because DeserializePtrCountedObject gives out a function only if it is of the
  // kind asked for. Otherwise `function` is null, and so is `part`.
  part = static_cast<Function*>(function.Value());
  return 1;
}

int ReadPolynom(QvDeserialization& reader, FunctionPtr& function) {
  const QvPtr<QvgMathPolynom1d> polynom = new QvgMathPolynom1d;
  const auto readOne = [&](double& coefficient) { return reader.Read(coefficient); };
  // The coefficients go straight into the array of the polynom. If reading fails midway,
  // `function` has not been set and the unfinished polynom is released.
  if (!reader.ReadValues(polynom->Coeff(), readOne)) return 0;
  function = polynom;
  return 1;
}

int ReadTrigonometric(QvDeserialization& reader, FunctionPtr& function) {
  double amplitude = 0.0, phase = 0.0, frequency = 0.0, offset = 0.0;
  if (!reader.Read(amplitude, phase, frequency, offset)) return 0;
  function = new QvgMathTrigonometric1d(amplitude, phase, frequency, offset);
  return 1;
}

int ReadFraction(QvDeserialization& reader, FunctionPtr& function) {
  QvPtr<QvgMathFunction1d> numerator, denominator;
  if (!ReadPart(reader, numerator) || !ReadPart(reader, denominator)) return 0;
  // Either part may be null here, when its code was 0 or it was of another kind. Release passes
  // the ownership on to the fraction.
  function = new QvgMathFraction1d(numerator.Release(), denominator.Release());
  return 1;
}

int ReadArctanCos(QvDeserialization& reader, FunctionPtr& function) {
  double p1 = 0.0, p2 = 0.0, p3 = 0.0, p4 = 0.0, p5 = 0.0;
  if (!reader.Read(p1, p2, p3, p4, p5)) return 0;
  function = new QvgMathArctanCos1d(p1, p2, p3, p4, p5);
  return 1;
}

int ReadCombination(QvDeserialization& reader, FunctionPtr& function) {
  QvSArray<QvPtr<QvgMathFunction1d>> parts;
  QvTArray<double> coefficients;
  const auto readPart = [&] {
    double coefficient = 0.0;
    QvPtr<QvgMathFunction1d> part;
    // Each coefficient stands before its function. Both are added only after both were read, so
    // the two lists keep the same length and order.
    if (!reader.Read(coefficient) || !ReadPart(reader, part)) return 0;
    coefficients.Add(coefficient);
    parts.Add(part);
    return 1;
  };
  if (!reader.ReadList(readPart)) return 0;
  QvTArray<QvgMathFunction1d*> functions;
  // Up to here `parts` owns the functions, so that a list that breaks off releases those already
  // read. Only a complete list is handed over as plain pointers.
  for (QvPtr<QvgMathFunction1d>& part : parts) functions.Add(part.Release());
  function = new QvgMathCombination1d(functions, coefficients);
  return 1;
}

int ReadLinearTransfo(QvDeserialization& reader, FunctionPtr& function) {
  const QvPtr<QvgLinearTransfo3d> map = new QvgLinearTransfo3d;
  // The nine numbers of the matrix come first and then the three of the vector, each in the order
  // in which the map holds them.
  for (int i = 0; i < 9; ++i) {
    if (!reader.Read(map->GetMat()[i])) return 0;
  }
  for (int i = 0; i < 3; ++i) {
    if (!reader.Read(map->GetVect()[i])) return 0;
  }
  function = map;
  return 1;
}

int ReadNonLinearTransfo(QvDeserialization& reader, FunctionPtr& function) {
  QvPtr<QvgMathFunction3d> left, right;
  double angleFactor = 0.0, second = 0.0;
  int integers[3] = {};
  if (!ReadPart(reader, left) || !ReadPart(reader, right)) return 0;
  // The record has `angleFactor` first, while the constructor takes it last.
  if (!reader.Read(angleFactor, second, integers[0], integers[1], integers[2])) return 0;
  auto* const linearLeft = QvCast<QvgLinearTransfo3d>(left.Value());
  auto* const linearRight = QvCast<QvgLinearTransfo3d>(right.Value());
  // A missing map is allowed, one that is not linear is not. This has to be tested before the
  // Release calls, since after them `left` and `right` would no longer free anything.
  if ((left && !linearLeft) || (right && !linearRight)) return 1;  // no such map
  // From here `linearLeft` and `linearRight` are the only pointers to the maps, and the
  // constructor takes them over.
  left.Release();
  right.Release();
  function = new QvgNonLinearTransfo3d(linearLeft, linearRight, second,
                                       static_cast<short>(integers[0]),
                                       static_cast<short>(integers[1]),
                                       static_cast<short>(integers[2]), angleFactor);
  return 1;
}

// Links a type code to its reading function. Both the lookup for files and QvSkipFunction use it.
const struct FunctionRow {
  unsigned int code;
  unsigned int base;  // whose newer data the record begins with
  int (*read)(QvDeserialization& reader, FunctionPtr& function);
} kFunctions[] = {
    {kPrcMathPolynom1d, kPrcMathFunction1d, ReadPolynom},
    {kPrcMathTrigonometric1d, kPrcMathFunction1d, ReadTrigonometric},
    {kPrcMathFraction1d, kPrcMathFunction1d, ReadFraction},
    {kPrcMathArctanCos1d, kPrcMathFunction1d, ReadArctanCos},
    {kPrcMathCombination1d, kPrcMathFunction1d, ReadCombination},
    {kPrcLinearTransfo3d, kPrcMathFunction3d, ReadLinearTransfo},
    {kPrcNonLinearTransfo3d, kPrcMathFunction3d, ReadNonLinearTransfo},
};

// Reads the record behind its type code.
int ReadRecord(QvDeserialization& reader, const FunctionRow& row, FunctionPtr& function) {
  // Newer data can stand in two places: that of the base before the fields, that of the kind
  // behind them. The order of the three calls is therefore fixed, and the first failure ends it.
  return reader.CheckSchemaForNewData(row.base) && row.read(reader, function) &&
         reader.CheckSchemaForNewData(row.code);
}

}  // namespace

int QvDeserialization::DeserializePtrCountedObject(unsigned int kind, FunctionPtr& function) {
  function = nullptr;
  const Nesting nesting(*this);
  unsigned int code = 0;
  if (!nesting) return Fail();
  if (!Read(code)) return 0;
  if (code == 0) return 1;
  const FunctionRow* const row = QvFindRow(kFunctions, code);
  // A kind without a row is passed over by means of the schema. The function stays null, and the
  // result tells whether its end was found.
  if (!row) return CheckSchemaForNewData(code);
  FunctionPtr read;
  if (!ReadRecord(*this, *row, read)) return 0;
  // A function of the wrong kind is consumed and then dropped. A polynom where a 3d map is asked
  // for gives null and the result 1.
  if (read && read->IsKindOf(kind)) function = read;
  return 1;
}

int QvSkipFunction(QvDeserialization& reader, unsigned int code, bool& isKnown) {
  const FunctionRow* const row = QvFindRow(kFunctions, code);
  const bool isBase = code == kPrcMathFunction1d || code == kPrcMathFunction3d;
  isKnown = row || isBase;
  // The two bases have no fields of their own, so only their newer data has to be passed over.
  if (isBase) return reader.CheckSchemaForNewData(code);
  FunctionPtr function;
  return row && ReadRecord(reader, *row, function);
}
