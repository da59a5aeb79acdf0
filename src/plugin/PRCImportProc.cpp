#include "plugin/PRCImportProc.h"

#include <algorithm>
#include <mutex>
#include <new>

#include "foundation/QvImportBudgets.h"
#include "foundation/QvLimits.h"
#include "foundation/QvMessageCatalogue.h"
#include "foundation/QvMessages.h"
#include "foundation/QvScopedValue.h"
#include "markup/MarkupFonts.h"
#include "plugin/ComputedTessellation.h"
#include "plugin/ProcessModelFile.h"
#include "plugin/QvNuvoCascadedAttributes.h"
#include "plugin/QvNuvoGlobalHelper.h"
#include "plugin/QvPMITessellationBuilder.h"
#include "plugin/SceneNodes.h"
#include "prc/model/QvArrayOfModellerAttributes.h"
#include "prc/model/QvModelFile.h"
#include "prc/model/QvProductOccurence.h"
#include "prc/model/QvStepSession.h"
#include "prc/reading/QvDeserialization.h"
#include "prc/reading/QvDeserializationHelper.h"
#include "prc/reading/QvInfoLoadFile.h"
#include "prc/reading/QvReadParameters.h"
#include "tessellation/brep/ItemTessellation.h"
#include "tessellation/data/QvProductTessellation.h"
#include "text/yx_Mesh.h"

namespace {

/// The session and the scene that all of the plug-in works with, for the length of one import.
class Import {
 public:
  explicit Import(e3_SCENE* scene) {
    InitStep30();
    gInitFontMGR();
    initScene(scene);
  }
  ~Import() {
    initScene(nullptr);
    gEndFontMGR();
    EndStep30();
  }
  Import(const Import&) = delete;
  Import& operator=(const Import&) = delete;
};

/// Reads the host's stream from where it stands: the file may lie within a larger one.  Both count
/// the origins of a seek alike.
class QvReadStreamDeviceStream : public QvReadStreamDevice {
 public:
  explicit QvReadStreamDeviceStream(e3_STREAM* stream)
      : QvReadStreamDevice(SeekStream, TellStream, ReadStream, this),
        m_stream(stream),
        m_start(stream->Tell()) {}
  // The device's handle is the object itself.
  QvReadStreamDeviceStream(const QvReadStreamDeviceStream&) = delete;
  QvReadStreamDeviceStream& operator=(const QvReadStreamDeviceStream&) = delete;

  unsigned long long Size() {
    Seek(0, kSeekFromEnd);
    const long long size = Tell();
    Seek(0, kSeekFromStart);
    return std::max(size, 0LL);
  }

 private:
  static int SeekStream(long long offset, ESeekOrigin origin, void* handle) {
    auto& device = *static_cast<QvReadStreamDeviceStream*>(handle);
    return device.m_stream->Seek(offset + (origin == kSeekFromStart ? device.m_start : 0), origin);
  }
  static long long TellStream(void* handle) {
    auto& device = *static_cast<QvReadStreamDeviceStream*>(handle);
    return device.m_stream->Tell() - device.m_start;
  }
  // Streams that are still arriving answer with what they have.
  static std::size_t ReadStream(std::size_t count, void* destination, void* handle) {
    e3_STREAM& stream = *static_cast<QvReadStreamDeviceStream*>(handle)->m_stream;
    std::size_t total = 0;
    while (total < count) {
      const std::size_t read =
          stream.Read(count - total, static_cast<char*>(destination) + total, 1);
      if (read == 0 || read > count - total) break;
      total += read;
    }
    return total;
  }

  e3_STREAM* const m_stream;
  const long long m_start;
};

bool ReadModelFile(QvReadStreamDevice& device, QvModelFile& modelFile) {
  QvReadPrcParameters options;
  QvReadGraphicParameters& shapes = options.GraphicParameters();
  shapes.SetKeepGeometryOption(kReleaseTessellatedGeometry);
  shapes.TessMode(QvGraphicParameters::kTessBoundary | QvGraphicParameters::kTessSeeds);
  shapes.SetForceSameEdgeTessellation(true);
  shapes.SetDeliverEachItem(true);
  QvProductTessellation::stSetTessellateItemFn(TessellateItem);
  QvProductTessellation::stSetProcessTessellationFn(gE3MeshTessellationFn);
  QvInfoLoadFile info(L"stream", options);
  QvDeserialization reader(device);
  reader.SetInfoLoadFile(&info);
  QvDeserializationHelper helper;
  helper.SetCreateZentrixNames(true);  // nodes are named by the identifiers of their entities
  reader.Initialize(&helper, &modelFile);
  if (modelFile.Deserialize2(&reader)) return true;
  if (info.ReaderError() == kReaderFileTooNew) getScene()->ReportError(kErrorNewerReaderNeeded);
  return false;
}

// How many nodes the parts make.
unsigned long long UnfoldedSize(const QvModelFile& modelFile) {
  unsigned long long nodes = 0;
  for (const QvPtr<QvProductOccurence>& root : modelFile.ProductOccurences()) {
    nodes += root->UnfoldedSize();
  }
  return nodes;
}

/// The units of the authoring system, where it left them: 0 for what is missing.
struct UnitSettings {
  double type = 0;   // one unit in millimetres
  double value = 0;  // a factor for the whole scene
};

UnitSettings ReadUnitSettings(const QvModelFile& modelFile) {
  UnitSettings settings;
  const QvArrayOfModellerAttributes* attributes = modelFile.GetModellerAttributes();
  if (!attributes) return settings;
  for (const QvModellerAttribute& attribute : attributes->ModellerAttributes()) {
    if (attribute.GetAttributeTitle() != L"__PRC_RESERVED_ATTRIBUTE_KZD_SettingsModelUnitsFlag") {
      continue;
    }
    for (const QvSingleModellerAttribute& entry : attribute.SingleModellerAttributes()) {
      if (entry.AttributeType() != kAttributeReal) continue;
      const QvString title = entry.GetAttributeTitle();
      if (title == L"__PRC_RESERVED_ATTRIBUTE_KZD_SettingsModelUnitsType") {
        settings.type = entry.Real();
      } else if (title == L"__PRC_RESERVED_ATTRIBUTE_KZD_SettingsModelUnitsValue") {
        settings.value = entry.Real();
      }
    }
    break;
  }
  return settings;
}

void StoreStatistics(e3_SCENE& scene, const QvNuvoGlobalHelper& helper) {
  scene.SetParam(kParamGeometriesCompressible, helper.compressibleGeometries, kValueInt);
  scene.SetParam(kParamGeometriesCompressed, helper.compressedGeometries, kValueInt);
  scene.SetParam(kParamTessellations, helper.tessellations, kValueInt);
  scene.SetParam(kParamTessellationsCompressed, helper.highlyCompressedTessellations, kValueInt);
  scene.SetParam(kParamMetadataEntries, helper.metadata.EntryCount(), kValueInt);
  if (helper.smallestTolerance < std::numeric_limits<double>::max()) {
    const float tolerance = static_cast<float>(helper.smallestTolerance);
    scene.SetParam(kParamTolerance, e3_Address(&tolerance), kValueFloat);
  }
}

// Once for all of them, however many are missing.
void ReportWhatIsMissing(const QvNuvoGlobalHelper& helper) {
  if (helper.names.HasLeftOut() || helper.metadata.HasLeftOut() || helper.markupNodes.hasLeftOut ||
      helper.markupDrawings.hasLeftOut || helper.notesSeenAgain.hasLeftOut || yx_HasLeftOut()) {
    qv_io_and_progress.warning(
        nullptr, vrel_gettxt(L"STEP:2557", L"Too much text in PRC file: some names, notes or "
                                           L"metadata are cut or missing\n"));
  }
  if (helper.entitiesInViews.hasLeftOut) {
    qv_io_and_progress.warning(
        nullptr, vrel_gettxt(L"STEP:2558", L"Too many parts and notes in the views of PRC file: "
                                           L"some views don't show all of them\n"));
  }
}

void ImportFile(e3_STREAM* stream, e3_SCENE* scene) {
  const Import import(scene);
  const QvPtr<QvModelFile> modelFile = new QvModelFile;
  thepStepSession->SetCurrentModelFile(modelFile);
  QvNuvoGlobalHelper helper;
  const QvScopedValue current(QvNuvoCascadedAttributes::stm_psGlobalHelper, &helper);
  QvPMITessellationBuilder builder(*modelFile);
  const QvScopedValue currentBuilder(QvNuvoCascadedAttributes::stm_psPMITessellationBuilder,
                                     &builder);
  QvNuvoCascadedAttributes attributes;
  QvReadStreamDeviceStream device(stream);
  const unsigned long long fileSize = device.Size();
  const QvImportBudgets budgets(fileSize);
  helper.markupDrawings.left = kMarkupDrawingsOfAnyFile + kMarkupDrawingsForByte * fileSize;
  helper.meshSize.left = MeshSizeFor(fileSize);
  helper.names.Limit(fileSize);
  helper.metadata.Limit(fileSize);
  if (!ReadModelFile(device, *modelFile)) return;
  // A few records that share their sons can unfold into more nodes than any memory holds.
  const unsigned long long nodes = UnfoldedSize(*modelFile);
  const unsigned long long mostNodes = UnfoldedOccurencesFor(fileSize);
  if (nodes > mostNodes) throw std::bad_alloc();
  helper.markupNodes.left = mostNodes - nodes;

  attributes.SetUnitScale(modelFile->Unit());
  helper.unitKnown = modelFile->DefaultProductInformation().IsDisplayFieldValid(
      QvProductInformation::kFieldUnit);
  const UnitSettings settings = ReadUnitSettings(*modelFile);
  helper.Try([&] { ProcessModelFile(*modelFile, attributes, settings.value); });

  double millimetres = helper.unitKnown ? modelFile->Unit() : 0;
  if (settings.type != 0) millimetres = settings.type;
  const float metres = static_cast<float>(millimetres / 1000);
  scene->SetParam(kParamUnits, e3_Address(&metres), kValueHost);
  StoreStatistics(*scene, helper);
  ReportWhatIsMissing(helper);
  if (helper.lacksMemory) throw std::bad_alloc();
}

// The report needs memory itself, so it comes when the import has given back its own.
void ImportOrReport(e3_STREAM* stream, e3_SCENE* scene) {
  try {
    ImportFile(stream, scene);
  } catch (const std::bad_alloc&) {
    qv_io_and_progress.error(
        nullptr, vrel_gettxt(L"STEP:2551", L"Not enough memory to read PRC file\n"));
  }
}

}  // namespace

const char* PRCImportProc(int type, e3_STREAM* stream, e3_SCENE* scene, e3_API*) {
  if (type == kImportInfo) return "xml|morzu_info";
  if (type != kImportFile) return nullptr;
  try {
    // Imports share the session, the fonts and the scene: another thread waits until they are free.
    // A host that answers its user meanwhile may call from within an import, and gets nothing.
    static std::recursive_mutex s_import;
    const std::lock_guard<std::recursive_mutex> import(s_import);
    if (!getScene()) ImportOrReport(stream, scene);
  } catch (...) {
    // The host is built without a way to catch what a plug-in throws.
  }
  return nullptr;
}
