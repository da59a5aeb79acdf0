/*
 * Writes how things look: materials, textures, line patterns, styles and fills. Nearly all begin
 * with the shared base and end with their type code, while a texture transformation has no base
 * and is written inside the definition that holds it. Links to other looks are plain numbers that
 * the caller sets, and nothing here checks them. Many fields depend on a value written just before
 * them, so the two must change together.
 */
#include "tests/support/PrcLooks.h"

void PrcMaterial::WriteBody(PrcWriter& out) const {
  WriteBase(out, /*canBeReferenced=*/true);
  for (const unsigned color : {ambient, diffuse, emissive, specular}) out.UInt(color);
  out.Double(shininess);
  for (const double alpha : alphas) out.Double(alpha);
  out.NewData(702);
}

void PrcTextureApplication::WriteBody(PrcWriter& out) const {
  WriteBase(out, /*canBeReferenced=*/true);
  for (const unsigned number : {material, definition, next, coordinates}) out.UInt(number);
  out.NewData(711);
}

void PrcPicture::WriteBody(PrcWriter& out) const {
  WriteBase(out, /*canBeReferenced=*/false);
  out.Int(format);
  out.UInt(uncompressedFile);
  out.UInt(width);
  out.UInt(height);
  out.NewData(703);
}

void PrcTextureTransformation::WriteBody(PrcWriter& out) const {
  out.Bit(flipS);
  out.Bit(flipT);
  out.Bit(twoDimensional);
  out.Char(behaviour);
  out.Doubles(values);
  out.NewData(713);
}

void PrcTextureDefinition::WriteBody(PrcWriter& out) const {
  WriteBase(out, /*canBeReferenced=*/true);
  out.UInt(picture);
  out.Char(dimension);
  out.Int(mappingType);
  // Operator and placement exist in the stream for type 3 alone; with another type they are
  // dropped even if set.
  if (mappingType == 3) {
    out.Int(mappingOperator);
    out.Bit(mappingPlacement.has_value());
    if (mappingPlacement) mappingPlacement->Write(out);
  }
  out.UInt(attributes);
  out.UInt(intensities.size());
  out.Doubles(intensities);
  out.UInt(components.size());
  for (const unsigned char component : components) out.Char(component);
  out.Int(function);
  if (function == 3) {
    for (const double component : blendColor) out.Double(component);
  }
  out.Int(blendSourceRgb);
  // A source of 0 stands alone: its destination is left out, whatever it holds. The same goes for
  // alpha below.
  if (blendSourceRgb != 0) out.Int(blendDestinationRgb);
  out.Int(blendSourceAlpha);
  if (blendSourceAlpha != 0) out.Int(blendDestinationAlpha);
  out.Char(applyingMode);
  // Tests one bit, not the whole value: mode 3 writes the alpha test, mode 1 doesn't.
  if (applyingMode & 0x02) {
    out.Int(alphaTest);
    out.Double(alphaReference);
  }
  // At least one wrapping and at most three: dimension 0 or 1 gives one, 2 gives two, and 3 or
  // more gives three.
  for (unsigned i = 0; i < 3 && (i == 0 || i < dimension); ++i) out.Int(wrapping[i]);
  out.Bit(transformation.has_value());
  if (transformation) transformation->Write(out);
  out.NewData(712);
}

void PrcLinePattern::WriteBody(PrcWriter& out) const {
  WriteBase(out, /*canBeReferenced=*/true);
  out.UInt(lengths.size());
  out.Doubles(lengths);
  out.Double(phase);
  out.Bit(realLength);
  out.NewData(721);
}

void PrcStyle::WriteBody(PrcWriter& out) const {
  WriteBase(out, /*canBeReferenced=*/true);
  out.Double(width);
  out.Bit(isPicturePattern);
  out.UInt(pattern);
  out.Bit(isMaterial);
  out.UInt(look);
  out.Bit(transparency.has_value());
  if (transparency) out.Char(*transparency);
  // Version 7030 itself still goes without the flags. Above it each flag costs a bit, and its
  // value follows only if it is set.
  if (out.Version() > 7030) {
    for (const auto& flag : flags) {
      out.Bit(flag.has_value());
      if (flag) out.Char(*flag);
    }
  }
  out.NewData(701);
}

// Ends the shared layer of a fill with 722, so derived fills call it before they write fields of
// their own.
void PrcFill::WriteFill(PrcWriter& out) const {
  WriteBase(out, /*canBeReferenced=*/true);
  out.UInt(next);
  out.NewData(722);
}

void PrcSolidFill::WriteBody(PrcWriter& out) const {
  WriteFill(out);
  out.Bit(isMaterial);
  out.UInt(look);
  out.NewData(725);
}

void PrcDottedFill::WriteBody(PrcWriter& out) const {
  WriteFill(out);
  out.Double(pitch);
  out.Bit(zigzag);
  // The cast comes before the subtraction so that color 0 becomes -1; unsigned arithmetic would
  // wrap round instead. Color 1 is stored as 0.
  out.Int(static_cast<int>(color) - 1);  // the one place where files count from 0
  out.NewData(723);
}

void PrcHatchedFill::WriteBody(PrcWriter& out) const {
  WriteFill(out);
  out.UInt(lines.size());
  for (const Line& line : lines) {
    for (const double value : line.start) out.Double(value);
    for (const double value : line.offset) out.Double(value);
    out.Double(line.angle);
    out.UInt(line.style);
  }
  out.NewData(724);
}

void PrcPictureFill::WriteBody(PrcWriter& out) const {
  WriteFill(out);
  for (const double value : size) out.Double(value);
  if (drawing) drawing->Write(out);
  out.NewData(726);
}
