/*
 * Sets up and ends the session that an import works in, and looks after its tables and its list of
 * model files. InitStep30 has to come before any use of thepStepSession, which is null until then.
 * The constructor also sets state outside the session, such as the symbol font and the default
 * read parameters, and the destructor takes it back. The current model file is kept as a position
 * in the list, so each removal has to correct it.
 */
#include "prc/model/QvStepSession.h"

#include "foundation/QvMessageCatalogue.h"
#include "foundation/QvMessages.h"
#include "geometry/solvers/QvgProjectPointManager.h"
#include "markup/QvMarkup.h"
#include "prc/graphics/QvCategory1LineStyle.h"
#include "prc/graphics/QvGraphics.h"
#include "prc/graphics/QvLinePattern.h"
#include "prc/graphics/QvMaterial.h"
#include "prc/graphics/QvPattern.h"
#include "prc/graphics/QvPicture.h"
#include "prc/graphics/QvTextureDefinition.h"
#include "prc/model/QvCoordinateSystem.h"
#include "prc/model/QvModelFile.h"
#include "prc/model/QvStepEntityReference.h"
#include "prc/reading/QvInfoLoadFile.h"
#include "text/FontLib.h"
#include "text/FontNames.h"

QvStepSession* thepStepSession = nullptr;

static double thePrcTolerance = -1.0;
double GetPrcTolerance() { return thePrcTolerance; }
void SetPrcTolerance(double tolerance) { thePrcTolerance = tolerance; }

enum_QvStatus InitStep30(bool withFonts) {
  thepStepSession = new QvStepSession(withFonts);
  return kStatusOk;
}

enum_QvStatus EndStep30() {
  // The global is null before the destructor starts, so nothing that runs in there can reach the
  // dying session through it. A second call deletes null, which does nothing.
  delete std::exchange(thepStepSession, nullptr);
  gettxt_free();
  return kStatusOk;
}

QvStepSession::QvStepSession(bool withFonts) : m_readParameters(new QvReadParameters) {
  AddStandardPatterns(m_linePatterns);
  if (withFonts) {
    FontLibCreateFontMgr();
    QvMarkup::stSetSymbolFontName(kSymbolFontName);
  }
  QvgProjectPointManager_Init();
  QvInfoLoadFile::st_pReadParametersNull = m_readParameters.get();
}
QvStepSession::~QvStepSession() {
  // The parameters are a member and die after this body, so the static pointer to them is cleared
  // while they still exist.
  QvInfoLoadFile::st_pReadParametersNull = nullptr;
  QvMarkup::stSetSymbolFontName(m_noFontName);
  FontLibDeleteFontMgr();
  QvgProjectPointManager_Destroy();
}

unsigned short QvStepSession::InsertLineStyle(const QvPtr<QvCategory1LineStyle>& style,
                                              const QvSerializationUUID* fileStructure) {
  const unsigned int index = m_lineStyles.Insert(style, fileStructure);
  // A plain cast would wrap: 0x10000 would become 0 and name the first style. The style stays in
  // the table even when its index does not fit.
  return index < QvGraphics::kNone ? static_cast<unsigned short>(index) : QvGraphics::kNone;
}

// `color` is an index into the session's colours, not a packed colour value.
static QvCategory1LineStyle* stPlainLine(unsigned int color, float width) {
  return new QvCategory1LineStyle(static_cast<int>(color), /*isMaterial=*/false, Solid(), width,
                                  /*transparency=*/255, /*transparencyDefined=*/false);
}

unsigned short QvStepSession::InitLineStyles(const QvTArray<float>& colors,
                                             QvTArray<unsigned int>& colorIndexes, int place,
                                             float width,
                                             const QvSerializationUUID* fileStructure) {
  // Fills colorIndexes, so it has to come before the style is made. `place` counts colours, not
  // channels, and is not checked: with six floats it may be 0 or 1.
  m_colors.StoreColors(colors, colorIndexes);
  return InsertLineStyle(stPlainLine(colorIndexes[place], width), fileStructure);
}

unsigned short QvStepSession::InitLineStyles(const QvRgbColor& color, float width,
                                             const QvSerializationUUID* fileStructure) {
  return InsertLineStyle(stPlainLine(m_colors.StoreColor(color), width), fileStructure);
}

unsigned int QvStepSession::InsertCoordSystem(const QvPtr<QvCoordinateSystem>& system) {
  // AddOnce dereferences the pointer, so null has to be answered here.
  return system ? AddOnce(m_coordSystems, system) : 0xFFFFFFFF;
}

void QvStepSession::SetIoAndProgress(const S_io_and_progress& record) {
  qv_io_and_progress = record;
}

void QvStepSession::AddModelFile(QvModelFile* model) { m_modelFiles.AddUnique(model); }

// Keeps the same file current when others go. With the third of three files current, at 2,
// removing the first makes it 1; removing the current one gives -1; removing a later or an unknown
// one changes nothing.
void QvStepSession::RemoveModelFile(QvModelFile* model) {
  const int index = m_modelFiles.Remove(model);
  if (index < 0 || m_currentModelFile < index) return;
  m_currentModelFile = m_currentModelFile == index ? -1 : m_currentModelFile - 1;
}

void QvStepSession::SetCurrentModelFile(const QvModelFile* model) {
  m_currentModelFile = m_modelFiles.FindElement(const_cast<QvModelFile*>(model));
}

QvModelFile* QvStepSession::CurrentModelFile() const {
  return m_currentModelFile < 0 ? nullptr : m_modelFiles[m_currentModelFile];
}

QvProductSettings QvStepSession::CurrentSettings() const {
  return CurrentModelFile() ? CurrentModelFile()->Settings() : QvProductSettings();
}

QvString QvStepSession::CurrentModelName() const {
  return CurrentModelFile() ? CurrentModelFile()->ModelName() : L"";
}

void QvStepSession::AddReferenceToCut(const QvPtr<QvStepEntityReference>& reference) {
  QvModelFile* model = CurrentModelFile();
  // New files are added at the end, so the last is the newest. Without any model file the
  // reference is not noted.
  if (!model && m_modelFiles.GetSize() > 0) model = m_modelFiles[m_modelFiles.GetSize() - 1];
  if (model) model->AddReferenceToCut(reference);
}

// Indexes into the emptied tables end here. Line patterns stay, as the standard ones are entered
// only by the constructor.
void QvStepSession::Reset() {
  m_coordSystems = {};
  m_lineStyles.ReSet();
  m_colors.ReSet();
  m_materials.ReSet();
  m_modelFiles.ReSet();
  m_currentModelFile = -1;
  m_readingMode = kInitialReadingMode;
}
