/*
 * Turns drawing calls on a port into a stream of picture opcodes gathered in fBytes. Each call
 * first compares the port with what was last written (fWritten, fClip, fMapCorner) and writes just
 * the differences, then adds its own operation. These records must match what a player has in
 * force at that point, so state and stream change together. The constructor writes the frame and
 * header, and Finish closes the stream and copies it into the picture's handle, so it belongs
 * after the last drawing call.
 */
#include "platform/draw/picture_recorder.h"

#include <algorithm>
#include <cstring>

#include "platform/base/memory.h"
#include "platform/draw/draw_geometry.h"
#include "platform/draw/draw_region.h"
#include "platform/draw/fonts.h"
#include "platform/draw/picture_compressed.h"
#include "platform/draw/picture_images.h"
#include "platform/draw/picture_opcodes.h"
#include "platform/draw/quickdraw_text.h"

namespace zv {
namespace {

// The count before the characters is a single byte, so 255 is the largest it can hold.
constexpr int kMostCharacters = 255;  // of one text operation

Point CornerOfMap(CGrafPtr port) {
  const Rect& bounds = (*port->map)->bounds;
  return {bounds.top, bounds.left};
}

uint16_t ShapeOpcode(DrawShape::Kind kind) {
  switch (kind) {
    case DrawShape::rect: return kOpRect;
    case DrawShape::roundRect: return kOpRoundRect;
    case DrawShape::oval: return kOpOval;
    case DrawShape::arc: return kOpArc;
    case DrawShape::polygon: return kOpPolygon;
    case DrawShape::region: return kOpRegion;
  }
  return kOpNothing;
}

}  // namespace

// The stream starts with the Picture structure itself, because Finish copies the buffer over the
// handle from its first byte.
PictureRecorder::PictureRecorder(CGrafPtr port, PicHandle picture)
    : fPicture(picture), fMapCorner(CornerOfMap(port)) {
  constexpr uint32_t k72Dpi = 72 << 16;
  fBytes.Bytes(*picture, sizeof(Picture));
  fBytes.U16(kOpVersion);
  fBytes.U16(kPictureVersion2);
  fBytes.U16(kOpHeader);
  fBytes.U16(0xFFFE);
  fBytes.U16(0);
  fBytes.U32(k72Dpi);
  fBytes.U32(k72Dpi);
  fBytes.Put((*picture)->frame);
  fBytes.U32(0);
  // No clip has been written yet, so this writes one ahead of all drawing. It can't write an
  // origin, as fMapCorner was just taken from the same port.
  WritePlace(port);
}

void PictureRecorder::Finish() {
  Operation(kOpEnd);
  auto handle = reinterpret_cast<Handle>(fPicture);
  // When the stream is too long or the handle can't grow, the picture keeps the frame it had.
  if (fBytes.Size() > INT32_MAX) return;
  SetHandleSize(handle, static_cast<Size>(fBytes.Size()));
  if (MemError()) return;
  // The copy brings the structure's old size along, so the size is set after it. It keeps the low
  // 16 bits: 70000 bytes are noted as 4464.
  std::memcpy(*handle, fBytes.Data(), fBytes.Size());
  (*fPicture)->size = static_cast<uint16_t>(fBytes.Size());
}

void PictureRecorder::Line(CGrafPtr port, Point from, Point to) {
  WritePlace(port);
  WritePen(port);
  WriteHighlight(port, port->penMode);
  Operation(kOpLine);
  WritePoint(from);
  WritePoint(to);
}

void PictureRecorder::Shape(CGrafPtr port, GrafVerb verb, const DrawShape& shape) {
  WritePlace(port);
  switch (verb) {
    case kVerbFrame:
    case kVerbPaint:
      WritePen(port);
      WriteHighlight(port, port->penMode);
      break;
    case kVerbErase: ChangePattern(kOpBackPattern, fWritten.backPat, port->backPat); break;
    case kVerbInvert: WriteHighlight(port, kPatXor); break;
    case kVerbFill: ChangePattern(kOpFillPattern, fWritten.fillPat, port->fillPat); break;
  }
  // Shapes other than round rectangles leave the oval size as it was last written.
  if (shape.kind == DrawShape::roundRect)
    ChangeSize(kOpOvalSize, fWritten.ovalSize, {shape.ovalHeight, shape.ovalWidth});

  // The opcodes of a shape stand in the order of the verbs, so the verb is added to the shape's
  // first opcode.
  Operation(ShapeOpcode(shape.kind) + verb);
  if (shape.kind == DrawShape::polygon) {
    const auto points = PolygonPoints(shape.poly);
    // The length counts its own 2 bytes and the 8 of the box, then 4 for each point: four points
    // give 26.
    fBytes.U16(static_cast<uint16_t>(10 + points.size() * sizeof(bePoint)));
    WriteRect(shape.box);
    for (Point p : points) WritePoint(p);
  } else if (shape.kind == DrawShape::region) {
    const std::vector<uint8_t> region = RegionToBytes(shape.rgn);
    fBytes.Bytes(region.data(), region.size());
  } else {
    WriteRect(shape.box);
    if (shape.kind == DrawShape::arc) {
      fBytes.U16(shape.start);
      fBytes.U16(shape.extent);
    }
  }
}

void PictureRecorder::Bits(CGrafPtr port, const BitMap& source, const Rect& from, const Rect& to,
                           int mode, RgnHandle mask) {
  WritePlace(port);
  WriteHighlight(port, mode);
  // The image writers below get the buffer itself and don't pass through Operation, so the padding
  // to an even offset is done here.
  if (fBytes.Size() & 1) fBytes.U8(0);
  if (!WriteAsJpeg(source, from, to, mode, mask))
    WritePictureImage(fBytes, source, from, to, mode, mask);
}

// Of the size that `to` has.
void PictureRecorder::File(CGrafPtr port, std::string_view bytes, const Rect& to) {
  WritePlace(port);
  if (fBytes.Size() & 1) fBytes.U8(0);
  WriteCompressedImage(fBytes, bytes, to.right - to.left, to.bottom - to.top, to, kSrcCopy,
                       nullptr);
  fHasCompressedLately = true;
}

void PictureRecorder::Text(CGrafPtr port, const uint8_t* text, int length, Point numerator,
                           Point denominator) {
  WritePlace(port);
  // An empty rectangle shows nothing but stands between image and text. The exchange clears the
  // flag, so just the first text after an image gets one.
  if (std::exchange(fHasCompressedLately, false)) {
    // Right behind such an image a text would be what is told to those who can't read it.
    Operation(ShapeOpcode(DrawShape::rect) + kVerbPaint);
    WriteRect({});
  }
  WriteText(port);
  // Both halves are written even when one has changed, and the assignments keep fWritten in step.
  if (numerator != fWritten.textNumerator || denominator != fWritten.textDenominator) {
    Operation(kOpTextRatio);
    WritePoint(fWritten.textNumerator = numerator);
    WritePoint(fWritten.textDenominator = denominator);
  }
  Point at = port->pen;
  // A text of 600 characters goes out as 255, 255 and 90. Each further piece starts where the one
  // before it ends: a piece 200 wide at a ratio of 2 to 1 moves the place by 400. TextWidth
  // measures in the current port, so `port` has to be that one. A length of 0 writes state but no
  // text.
  for (int done = 0; done < length; done += kMostCharacters) {
    const int count = std::min(length - done, kMostCharacters);
    Operation(kOpText);
    WritePoint(at);
    fBytes.U8(static_cast<uint8_t>(count));
    fBytes.Bytes(text + done, count);
    if (done + count < length)
      at.h = static_cast<int16_t>(at.h + TextWidth(text, done, count) * numerator.h /
                                             std::max<int>(denominator.h, 1));
  }
}

void PictureRecorder::Comment(CGrafPtr port, int kind, int size, Handle data) {
  WritePlace(port);
  // The size is held to what the handle has, so the copy can't read past its end. Without data the
  // short form is written, which carries the kind alone.
  size = data ? std::clamp(size, 0, static_cast<int>(GetHandleSize(data))) : 0;
  Operation(size ? kOpComment : kOpShortComment);
  fBytes.U16(static_cast<uint16_t>(kind));
  if (!size) return;
  fBytes.U16(static_cast<uint16_t>(size));
  fBytes.Bytes(*data, size);
}

void PictureRecorder::Operation(uint16_t opcode) {
  // Opcodes start at even offsets. A text of 4 characters takes 2 + 4 + 1 + 4 = 11 bytes, so the
  // next operation puts a zero before its opcode.
  if (fBytes.Size() & 1) fBytes.U8(0);
  fBytes.U16(opcode);
}

// Compares bytes, so it suits plain values alone; a difference in padding would merely repeat an
// operation. `write` adds the operands, as the opcode is already out when it runs.
template <class T, class Write>
void PictureRecorder::Change(uint16_t opcode, T& written, const T& now, Write write) {
  if (!std::memcmp(&written, &now, sizeof now)) return;
  written = now;
  Operation(opcode);
  write();
}

void PictureRecorder::ChangeNumber(uint16_t opcode, int16_t& written, int16_t now) {
  Change(opcode, written, now, [&] { fBytes.U16(now); });
}

void PictureRecorder::ChangePattern(uint16_t opcode, Pattern& written, const Pattern& now) {
  Change(opcode, written, now, [&] { fBytes.Bytes(now.pat, sizeof now.pat); });
}

void PictureRecorder::ChangeColor(uint16_t opcode, RGBColor& written, const RGBColor& now) {
  Change(opcode, written, now, [&] {
    for (uint16_t part : {now.red, now.green, now.blue}) fBytes.U16(part);
  });
}

void PictureRecorder::ChangeSize(uint16_t opcode, Point& written, Point now) {
  Change(opcode, written, now, [&] { WritePoint(now); });
}

void PictureRecorder::WritePoint(Point p) {
  fBytes.U16(p.v);
  fBytes.U16(p.h);
}

void PictureRecorder::WriteRect(const Rect& box) {
  WritePoint({box.top, box.left});
  WritePoint({box.bottom, box.right});
}

void PictureRecorder::WritePlace(CGrafPtr port) {
  // The origin goes before the clip, whose numbers count from it. It is written as a difference,
  // horizontal first, unlike a point: a left edge that goes from 0 to -20 gives 0xFFEC.
  if (const Point corner = CornerOfMap(port); corner != fMapCorner) {
    Operation(kOpOrigin);
    fBytes.U16(corner.h - fMapCorner.h);
    fBytes.U16(corner.v - fMapCorner.v);
    fMapCorner = corner;
    fClip = nullptr;  // its numbers now mean another place
  }
  if (!fClip || !EqualRgn(fClip.get(), port->clip)) {
    // A copy is kept, because the port's region can be changed in place and would then equal
    // itself.
    fClip = MakeRegion();
    CopyRgn(port->clip, fClip.get());
    Operation(kOpClip);
    const std::vector<uint8_t> region = RegionToBytes(port->clip);
    fBytes.Bytes(region.data(), region.size());
  }
  ChangeColor(kOpForeColor, fWritten.fore, port->fore);
  ChangeColor(kOpBackColor, fWritten.back, port->back);
}

void PictureRecorder::WritePen(CGrafPtr port) {
  ChangeSize(kOpPenSize, fWritten.penSize, port->penSize);
  ChangeNumber(kOpPenMode, fWritten.penMode, port->penMode);
  ChangePattern(kOpPenPattern, fWritten.penPat, port->penPat);
}

// The colour is written when it changes, but the opcode that asks for highlighting is repeated for
// each drawing that needs it, since fWritten has no record of it. Callers therefore come here
// after the other pen state, close to the drawing operation.
void PictureRecorder::WriteHighlight(CGrafPtr port, int mode) {
  if (mode >= kBlend) ChangeColor(kOpOperationColor, fWritten.op, port->op);
  const Ink ink = DrawPortInk(port, mode);
  if (!ink.swapsHighlight && mode != kHighlight) return;
  ChangeColor(kOpHighlightColor, fWritten.highlight, port->highlight);
  if (ink.swapsHighlight) Operation(kOpHighlightNext);
}

void PictureRecorder::WriteText(CGrafPtr port) {
  const TextState& text = port->text;
  // The name goes first, so that the number is already tied to a font when it is selected. Going
  // back to an earlier font writes its name again.
  if (text.font != fWritten.text.font) {
    WriteFont(text.font);
    ChangeNumber(kOpTextFont, fWritten.text.font, text.font);
  }
  Change(kOpTextFace, fWritten.text.face, text.face, [&] { fBytes.U8(text.face); });
  ChangeNumber(kOpTextMode, fWritten.text.mode, text.mode);
  ChangeNumber(kOpTextSize, fWritten.text.size, text.size);
  Change(kOpSpaceExtra, fWritten.text.spaceExtra, text.spaceExtra,
         [&] { fBytes.U32(text.spaceExtra); });
}

// Other modes and images of two colours need their exact pixels.
bool PictureRecorder::WriteAsJpeg(const BitMap& source, const Rect& from, const Rect& to, int mode,
                                  RgnHandle mask) {
  constexpr int kShortestSide = 16;
  const int width = from.right - from.left, height = from.bottom - from.top;
  // An image of 200 by 15 stays as it is, for its shorter side is below 16. Each return of false
  // comes before anything is written, so the caller can still write the image the plain way.
  if (fJpegQuality < 0 || DepthOf(source) == 1 || (mode != kSrcCopy && mode != kDitherCopy) ||
      std::min(width, height) < kShortestSide)
    return false;
  const DeepPixels pixels(source, from, DeepPixels::kRead);
  PixelImage image;
  // The loop reads whole rows of `from`, so pixels that cover another box won't do.
  if (pixels.Box() != from || image.SetSize(width, height)) return false;
  for (int v = 0; v < height; ++v)
    std::copy_n(pixels.At(from.left, from.top + v), width, image.Row(v));
  const std::string jpeg = WriteJpeg(image, fJpegQuality);
  if (jpeg.empty()) return false;
  WriteCompressedImage(fBytes, jpeg, width, height, to, mode, mask);
  fHasCompressedLately = true;
  return true;
}

// Numbers mean another font elsewhere; the name finds it.
void PictureRecorder::WriteFont(int16_t font) {
  Str255 name;
  GetFontName(font, name);
  Operation(kOpFontName);
  // The length counts 2 bytes for the number and 1 for the name's own length: a name of 6 letters
  // gives 9.
  fBytes.U16(static_cast<uint16_t>(3 + name[0]));
  fBytes.U16(font);
  fBytes.Bytes(name, 1 + name[0]);
}

}  // namespace zv
