#pragma once

#include <memory>

#include "foundation/QvArrays.h"
#include "foundation/QvPtr.h"
#include "foundation/QvStatus.h"
#include "prc/graphics/QvSessionTables.h"
#include "prc/model/QvProductSettings.h"
#include "prc/reading/QvReadingLevels.h"

class QvCoordinateSystem;
class QvModelFile;
class QvReadParameters;
class QvStepEntityReference;
struct S_io_and_progress;

/// What all file structures of an import share: the tables of looks, and the coordinate systems.
/// Entities name its entries by index, and the indexes hold for the whole import.
///
///     InitStep30();
///     const QvRgbColor red = thepStepSession->RgbColors().Color(index);
///     EndStep30();
class QvStepSession {
 public:
  explicit QvStepSession(bool withFonts);
  ~QvStepSession();
  QvStepSession(const QvStepSession&) = delete;
  QvStepSession& operator=(const QvStepSession&) = delete;

  QvRgbColors& RgbColors() { return m_colors; }
  QvMaterials& Materials() { return m_materials; }
  QvPictures& Pictures() { return m_pictures; }
  QvTextureDefinitions& TextureDefinitions() { return m_textureDefinitions; }
  QvCategory1LineStyles& LineStyles() { return m_lineStyles; }
  QvPatterns& Patterns() { return m_patterns; }
  QvLinePatterns& LinePatterns() { return m_linePatterns; }

  /// The index of an equal style, or of a new one, as entities keep it: QvGraphics::kNone for one
  /// that does not fit.  With a file structure the style's name goes beside it.
  unsigned short InsertLineStyle(const QvPtr<QvCategory1LineStyle>& style,
                                 const QvSerializationUUID* fileStructure);
  /// The same for a plain, opaque line.
  unsigned short InitLineStyles(const QvRgbColor& color, float width,
                                const QvSerializationUUID* fileStructure);

  /// Keeps `system` once; gives its position, or 0xFFFFFFFF for none.  Two coordinate systems are
  /// equal only when they share their source, which no two do: so none is looked for.
  unsigned int InsertCoordSystem(const QvPtr<QvCoordinateSystem>& system);
  const QvSArray<QvPtr<QvCoordinateSystem>>& CoordSystems() const { return m_coordSystems; }

  // Model files register themselves, and the session doesn't own them.
  void AddModelFile(QvModelFile* model);
  void RemoveModelFile(QvModelFile* model);
  const QvTArray<QvModelFile*>& ModelFiles() const { return m_modelFiles; }
  void SetCurrentModelFile(const QvModelFile* model);
  QvModelFile* CurrentModelFile() const;
  // Those of the current model file; without one, what holds where a file says nothing.
  QvProductSettings CurrentSettings() const;
  QvString CurrentModelName() const;
  /// Notes a reference that was made in memory with the current model file, or with the newest one
  /// where none is current: see QvModelFile::AddReferenceToCut.
  void AddReferenceToCut(const QvPtr<QvStepEntityReference>& reference);

  /// The level to which products are read.
  EReadingMode ReadingMode() const { return m_readingMode; }
  void SetReadingMode(EReadingMode mode) { m_readingMode = mode; }

  /// Empties colours, materials, styles and coordinate systems, and forgets the model files.
  void Reset();

  // ---- For callers; no import needs it ----------------------------------------------------------

  /// From now on the texts of all sessions go to the callbacks of `record`.
  static void SetIoAndProgress(const S_io_and_progress& record);

  /// See above; for a list of colors, three channels each, that all get their indexes.  The line
  /// has the one at `place` of these.
  unsigned short InitLineStyles(const QvTArray<float>& colors, QvTArray<unsigned int>& colorIndexes,
                                int place, float width, const QvSerializationUUID* fileStructure);

 private:
  static constexpr EReadingMode kInitialReadingMode = 2;

  const QvString m_noFontName;  // made here, since the destructor may run out of memory
  QvSArray<QvPtr<QvCoordinateSystem>> m_coordSystems;
  QvTArray<QvModelFile*> m_modelFiles;
  int m_currentModelFile = -1;
  EReadingMode m_readingMode = kInitialReadingMode;
  const std::unique_ptr<QvReadParameters> m_readParameters;  // see QvInfoLoadFile
  QvRgbColors m_colors;
  QvMaterials m_materials;
  QvPictures m_pictures;
  QvTextureDefinitions m_textureDefinitions;
  QvCategory1LineStyles m_lineStyles;
  QvPatterns m_patterns;
  QvLinePatterns m_linePatterns;
};

/// The current session; null between two imports.
extern QvStepSession* thepStepSession;

/// A tolerance for what comes from PRC files.  It outlasts the sessions, and is -1 until somebody
/// sets it.
double GetPrcTolerance();
void SetPrcTolerance(double tolerance);

/// Without fonts, texts have no extent.
enum_QvStatus InitStep30(bool withFonts = true);
enum_QvStatus EndStep30();
