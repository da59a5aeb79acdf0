/*
 * Keeps settings as plain fields whose setters store what they are given without checking it. Some
 * getters combine several fields at the moment they are asked, such as the sizes that depend on
 * the view's scale, so their inputs can be set in any order. Order does matter where a call builds
 * on the value already there, as for the text attributes and the sketch matrix. Copying takes over
 * the fields member by member, except for the drawings of the leaders, which the nested struct
 * holds back.
 */
#pragma once

#include <algorithm>

#include "foundation/QvArrays.h"
#include "foundation/QvMatrix.h"
#include "foundation/QvPtr.h"
#include "foundation/QvString.h"
#include "foundation/QvgVector.h"
#include "geometry/core/QvMemoryManageableObject.h"
#include "geometry/core/QvgDomain.h"
#include "prc/model/QvCascadedAttributes.h"
#include "text/QvFontKey.h"

class QvMarkupTessData;

/// Settings for making the drawings of markups.  Nothing here makes any, since files store them:
/// the settings only travel with those for bodies (QvTessDataParam).
///
/// Colors and indexes are -1 where none is set, codes and sizes 0.
class QvMarkupTessParam : public QvMemoryManageableObject {
 public:
  // ---- The value of a dimension --------------------------------------------------------------

  double UnitRepresentation() const { return m_unitRepresentation; }
  void SetUnitRepresentation(double unit) { m_unitRepresentation = unit; }
  unsigned int NbDigitBeforeDot() const { return m_digitsBeforeDot; }
  void SetNbDigitBeforeDot(unsigned int count) { m_digitsBeforeDot = count; }
  unsigned int NbDigitAfterDot() const { return m_digitsAfterDot; }
  void SetNbDigitAfterDot(unsigned int count) { m_digitsAfterDot = count; }
  double AppUnit() const { return m_appUnit; }
  void SetAppUnit(double unit) { m_appUnit = unit; }
  // Changes made through this reference reach the settings directly, without the setter.
  QvString& AppUnitShortName() { return m_appUnitShortName; }
  const QvString& AppUnitShortName() const { return m_appUnitShortName; }
  void SetAppUnitShortName(const QvString& name) { m_appUnitShortName = name; }

  // ---- Text ----------------------------------------------------------------------------------

  float HeightTextProperties() const { return m_textHeight; }
  void SetHeightTextProperties(float height) { m_textHeight = height; }
  float CharSpacingTextProperties() const { return m_charSpacing; }
  void SetCharSpacingTextProperties(float spacing) { m_charSpacing = spacing; }
  float CharAngleTextProperties() const { return m_charAngle; }
  void SetCharAngleTextProperties(float angle) { m_charAngle = angle; }
  float CharScaleXTextProperties() const { return m_charScaleX; }
  void SetCharScaleXTextProperties(float scale) { m_charScaleX = scale; }
  int ColorTextProperties() const { return m_textColor; }
  void SetColorTextProperties(int color) { m_textColor = color; }
  const QvString& FontNameTextProperties() const { return m_textFontName; }
  void SetFontNameTextProperties(const QvString& name) { m_textFontName = name; }

  /// Made of EFontAttributes.
  unsigned char AttribTextProperties() const { return m_textAttributes; }
  // Replaces the whole mask, while the overload with two bools adds to it. The number of arguments
  // decides which one is called.
  void SetAttribTextProperties(unsigned char attributes) { m_textAttributes = attributes; }
  /// Adds attributes, and takes none away.
  void SetAttribTextProperties(bool bold, bool italic) {
    // False leaves a bit as it is: (false, true) followed by (true, false) gives both. To clear
    // one, set the mask as a whole.
    m_textAttributes |= (bold ? kFontBold : 0) | (italic ? kFontItalic : 0);
  }
  bool IsBoldTextProperties() const { return m_textAttributes & kFontBold; }
  bool IsItalicTextProperties() const { return m_textAttributes & kFontItalic; }

  const QvString& DefaultFontName() const { return m_defaultFontName; }
  void SetDefaultFontName(const QvString& name) { m_defaultFontName = name; }
  bool UseDefaultFontName() const { return m_useDefaultFontName; }
  // Stored apart from the name: setting a default font name does not turn this on.
  void SetUseDefaultFontName(bool use) { m_useDefaultFontName = use; }
  unsigned short DefaultSizeFont() const { return m_defaultFontSize; }
  void SetDefaultSizeFont(unsigned short size) { m_defaultFontSize = size; }
  unsigned char DefaultMaskFont() const { return m_defaultFontMask; }
  void SetDefaultMaskFont(unsigned char mask) { m_defaultFontMask = mask; }

  /// In the scale of the drawing's view.
  float WrappingWidth() const { return m_wrappingWidth * static_cast<float>(DrawingViewScale()); }
  // Takes the width before scaling, while the getter answers it scaled: 3 set at a view scale of 2
  // comes back as 6. Handing the getter's answer to this setter would therefore apply the scale
  // twice.
  void SetWrappingWidth(float width) { m_wrappingWidth = width; }
  unsigned int TextMirror() const { return m_textMirror; }
  void SetTextMirror(unsigned int mirror) { m_textMirror = mirror; }
  bool IsTextPointAbsolute() const { return m_isTextPointAbsolute; }
  void SetIsTextPointAbsolute(bool value) { m_isTextPointAbsolute = value; }

  // ---- What the user chose instead -----------------------------------------------------------

  int UserTextColor() const { return m_userTextColor; }
  void SetUserTextColor(int color) { m_userTextColor = color; }
  int UserIndexFamilyFont() const { return m_userFontFamily; }
  void SetUserIndexFamilyFont(int index) { m_userFontFamily = index; }
  unsigned short UserSizeFont() const { return m_userFontSize; }
  void SetUserSizeFont(unsigned short size) { m_userFontSize = size; }
  unsigned char UserMaskFont() const { return m_userFontMask; }
  void SetUserMaskFont(unsigned char mask) { m_userFontMask = mask; }
  signed char UserDrawFrame() const { return m_userDrawFrame; }
  void SetUserDrawFrame(signed char value) { m_userDrawFrame = value; }

  // ---- Lines and colors ----------------------------------------------------------------------

  /// In the scale of the drawing's view.
  float SizeArrow() const { return m_arrowSize * static_cast<float>(DrawingViewScale()); }
  // Also before scaling: a size of 1 is answered as 2 at a view scale of 2.
  void SetSizeArrow(float size) { m_arrowSize = size; }
  /// Red, green and blue; those of dimensions are apart.
  const unsigned char* MarkColor() const { return m_markColor; }
  // Reads three bytes from `rgb`, which must not be null. They are copied, so the caller's array
  // need not live on.
  void SetMarkColor(const unsigned char* rgb) { std::copy_n(rgb, 3, m_markColor); }
  // Points into these settings, so it must not outlive them, and a later SetCoteColor changes what
  // it shows.
  const unsigned char* CoteColor() const { return m_dimensionColor; }
  void SetCoteColor(const unsigned char* rgb) { std::copy_n(rgb, 3, m_dimensionColor); }
  int ColorSourceMarkup() const { return m_markupColorSource; }
  void SetColorSourceMarkup(int source) { m_markupColorSource = source; }
  int ColorSourceLeader() const { return m_leaderColorSource; }
  void SetColorSourceLeader(int source) { m_leaderColorSource = source; }

  // ---- How the drawing behaves ---------------------------------------------------------------

  bool Is3dText() const { return m_is3dText; }
  void Set3dText(bool value) { m_is3dText = value; }
  bool IsZoomable() const { return m_isZoomable; }
  void SetZoomable(bool value) { m_isZoomable = value; }
  bool IsParallelOnScreen() const { return m_isParallelOnScreen; }
  void SetParallelOnScreen(bool value) { m_isParallelOnScreen = value; }
  bool IsOnTop() const { return m_isOnTop; }
  void SetIsOnTop(bool value) { m_isOnTop = value; }
  bool HadPlane() const { return m_hadPlane; }
  void SetHadPlane(bool value) { m_hadPlane = value; }

  /// In this mode texts stand on a base line, unless that is ignored.
  bool ModeUG() const { return m_modeUG; }
  void SetModeUG(bool value) { m_modeUG = value; }
  bool IgnoreDrawBaseLineModeUG() const { return m_ignoreBaseLine; }
  void SetIgnoreDrawBaseLineModeUG(bool value) { m_ignoreBaseLine = value; }
  // Worked out at each call, so the two setters may come in either order. Without the mode the
  // answer is false, whatever is ignored.
  bool DrawBaseLine() const { return m_modeUG && !m_ignoreBaseLine; }

  // ---- Where the drawing lies ----------------------------------------------------------------

  const QvgVector3d& Point3d() const { return m_point3d; }
  void SetPoint3d(double x, double y, double z) { m_point3d.set(x, y, z); }
  const QvgVector2d& Point2d() const { return m_point2d; }
  void SetPoint2d(double x, double y) { m_point2d.set(x, y); }
  bool IsMoved() const { return m_isMoved; }
  void SetIsMoved(bool value) { m_isMoved = value; }

  double DrawingViewAngle() const { return m_viewAngle; }
  void SetDrawingViewAngle(double angle) { m_viewAngle = angle; }
  /// 1 while the scale is not applied.
  double DrawingViewScale() const { return m_applyViewScale ? m_viewScale : 1.0; }
  // Kept even while it is not applied, so that SetApplyViewScale(true) brings it back. SizeArrow
  // and WrappingWidth follow at once, because they ask DrawingViewScale each time.
  void SetDrawingViewScale(double scale) { m_viewScale = scale; }
  bool ApplyViewScale() const { return m_applyViewScale; }
  void SetApplyViewScale(bool value) { m_applyViewScale = value; }

  QvMatrix& MatrixSketch() { return m_sketch; }
  const QvMatrix& MatrixSketch() const { return m_sketch; }
  // Discards whatever MultMatrixSketch has built up so far, so it belongs before those calls.
  void SetMatrixSketch(const QvMatrix& matrix) { m_sketch = matrix; }
  /// `matrix` acts first on the points.
  void MultMatrixSketch(const QvMatrix& matrix) { m_sketch *= matrix; }

  /// The look of what the markup belongs to.
  const QvCascadedAttributes& OwnerAttrib() const { return m_ownerAttributes; }
  void SetOwnerAttrib(const QvCascadedAttributes& attributes) { m_ownerAttributes = attributes; }

  // ---- Blocks and leaders --------------------------------------------------------------------

  bool ConvertDrawingBlocks() const { return m_convertBlocks; }
  void SetConvertDrawingBlocks(bool value) { m_convertBlocks = value; }
  const QvgDomain& DrawingBlockExtent() const { return m_blockExtent; }
  // The corners go to the domain as they come; nothing here puts them in order first.
  void SetDrawingBlockExtent(const QvgVector2d& min, const QvgVector2d& max) {
    m_blockExtent.Init(min, max);
  }

  /// Whether leaders get drawings of their own.  These are a result: copies of the settings begin
  /// without, and who is assigned others keeps its own.
  bool SeparateLeaders() const { return m_separateLeaders; }
  // Just stores the wish: drawings already in ATessLeaders stay there when this is turned off.
  void SetSeparateLeaders(bool value) { m_separateLeaders = value; }
  // Filled from outside through this reference; no method of this class adds or removes a drawing.
  QvSArray<QvPtr<QvMarkupTessData>>& ATessLeaders() { return m_leaders.drawings; }
  const QvSArray<QvPtr<QvMarkupTessData>>& ATessLeaders() const { return m_leaders.drawings; }

 private:
  // Wraps the array so that this one member copies differently. The class around it needs no copy
  // operations of its own, and a field added later is copied without further code.
  struct Leaders {
    // Has to be asked for, since declaring the copy constructor below suppresses the implicit one.
    Leaders() = default;
    // Ignores its source and begins with an empty array. Moving ends here too, because no move
    // constructor is declared.
    Leaders(const Leaders&) {}
    // Leaves the array untouched: settings with two leaders still have two after being assigned
    // others that have none.
    Leaders& operator=(const Leaders&) { return *this; }

    QvSArray<QvPtr<QvMarkupTessData>> drawings;
  };

  double m_unitRepresentation = 1.0;
  unsigned int m_digitsBeforeDot = 4;
  unsigned int m_digitsAfterDot = 2;
  double m_appUnit = 0.0;
  // Not tied to m_appUnit: SetAppUnit leaves the name at mm until it is set as well.
  QvString m_appUnitShortName = L"mm";

  float m_textHeight = 0.0f;
  float m_charSpacing = 0.0f;
  float m_charAngle = 0.0f;
  float m_charScaleX = 1.0f;
  int m_textColor = -1;
  QvString m_textFontName;
  unsigned char m_textAttributes = 0;
  QvString m_defaultFontName;
  bool m_useDefaultFontName = false;
  unsigned short m_defaultFontSize = 10;
  unsigned char m_defaultFontMask = 1;
  // Stays 0 at any finite view scale, since the getter multiplies it.
  float m_wrappingWidth = 0.0f;
  unsigned int m_textMirror = 0;
  bool m_isTextPointAbsolute = false;

  int m_userTextColor = -1;
  int m_userFontFamily = -1;
  unsigned short m_userFontSize = 0;
  unsigned char m_userFontMask = 1;
  // Signed, so that it can start at -1 like the color and the font family above.
  signed char m_userDrawFrame = -1;

  float m_arrowSize = 1.0f;
  // Both colors start as 0, 0, 0. Unlike the int colors they have no value for a color that is not
  // set, so black and unset look the same.
  unsigned char m_markColor[3] = {};
  unsigned char m_dimensionColor[3] = {};
  int m_markupColorSource = -1;
  int m_leaderColorSource = -1;

  bool m_is3dText = false;
  bool m_isZoomable = false;
  bool m_isParallelOnScreen = false;
  bool m_isOnTop = false;
  bool m_hadPlane = false;
  bool m_modeUG = false;
  bool m_ignoreBaseLine = false;

  QvgVector3d m_point3d;
  QvgVector2d m_point2d;
  bool m_isMoved = false;
  double m_viewAngle = 0.0;
  // Applied from the start, but as 1 it leaves the sizes unchanged until SetDrawingViewScale is
  // called.
  double m_viewScale = 1.0;
  bool m_applyViewScale = true;
  QvMatrix m_sketch;
  QvCascadedAttributes m_ownerAttributes;

  bool m_convertBlocks = true;
  QvgDomain m_blockExtent;
  bool m_separateLeaders = false;
  Leaders m_leaders;
};
