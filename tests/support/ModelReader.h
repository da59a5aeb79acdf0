#pragma once

#include <vector>

#include "prc/model/QvModelFile.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvInfoLoadFile.h"
#include "prc/reading/QvReadParameters.h"
#include "tests/support/TestSession.h"

/// Reads a whole file, in a session of its own, and keeps what finds its occurrences by number:
///
///     const ModelReader read(file.Write());
///     ASSERT_TRUE(read.isRead);
///     EXPECT_TRUE(read.Occurence(0, 1)->ProductPrototype());
class ModelReader {
 public:
  /// An import gives the entities names that end in their identifiers.
  explicit ModelReader(const std::vector<unsigned char>& file, bool namesAsInImport = false) {
    const QvTArray<unsigned char> bytes(static_cast<unsigned int>(file.size()), file.data());
    QvReadStreamDeviceBuffer device(&bytes);
    QvDeserialization reader(device);
    reader.SetInfoLoadFile(&info);
    helper.SetCreateZentrixNames(namesAsInImport);
    model = new QvModelFile;
    reader.Initialize(&helper, model);
    isRead = model->Deserialize2(&reader) == 1;
  }

  /// By the places of the file structure in the file, and of the occurrence in the file structure.
  const QvPtr<QvProductOccurence>& Occurence(int file, int index) const {
    return helper.GetHelperAtIndex(file)->ProductOccurences()[index].ProductOccurence();
  }

  const TestSession session;
  QvReadPrcParameters options;
  QvInfoLoadFile info{L"", options};
  bool isRead = false;
  QvPtr<QvModelFile> model;
  QvDeserializationHelper helper;
};
