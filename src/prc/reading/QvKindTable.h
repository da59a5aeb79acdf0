#pragma once

#include "prc/reading/QvDeserialization.h"

/// What may be of several kinds is stored behind the type code of its kind.  A table leads from the
/// code to the class that reads the record.  To read a further kind, write its class and its row:
///
///     static const QvKindRow<QvPattern> kPatterns[] = {
///         {kPrcDottingPattern, QvNew<QvDottingPattern>},
///         {kPrcSolidPattern, QvNew<QvSolidPattern>},
///     };
///     QvPtr<QvPattern> pattern;
///     if (!QvReadByCode(*reader, kPatterns, pattern)) return 0;
template <class Base>
struct QvKindRow {
  unsigned int code;
  Base* (*make)();
};

template <class T, class Base>
Base* QvNew() {
  return new T;
}

/// The row of `code`, or null.  A row of any type will do, as long as it has a code.
template <class Row, std::size_t count>
const Row* QvFindRow(const Row (&rows)[count], unsigned int code) {
  for (const Row& row : rows) {
    if (row.code == code) return &row;
  }
  return nullptr;
}

/// A new, empty record; null for a code without a row.
template <class Base, std::size_t count>
QvPtr<Base> QvMakeByCode(const QvKindRow<Base> (&kinds)[count], unsigned int code) {
  const QvKindRow<Base>* const row = QvFindRow(kinds, code);
  return row ? row->make() : nullptr;
}

/// Reads a type code and the record behind it.  `record` stays null where the file has none, and
/// for a newer kind that the file's schema stepped over.  1, or 0 with the reader's error set.
template <class Base, std::size_t count>
int QvReadByCode(QvDeserialization& reader, const QvKindRow<Base> (&kinds)[count],
                 QvPtr<Base>& record) {
  record = nullptr;
  const QvDeserialization::Nesting nesting(reader);
  unsigned int code = 0;
  if (!nesting) return reader.Fail();
  if (!reader.Read(code)) return 0;
  if (code == 0) return 1;
  const QvPtr<Base> made = QvMakeByCode(kinds, code);
  if (!made) return reader.CheckSchemaForNewData(code);
  if (!made->Deserialize2(&reader)) return 0;
  record = made;
  return 1;
}
