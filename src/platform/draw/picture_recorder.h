// Writes drawing operations as a picture. For the drawing sources alone.
#pragma once

#include "platform/base/bytes.h"
#include "platform/draw/draw_core.h"

namespace zv {

// What a player has in force. It starts every picture with these values.
struct PictureState {
  RGBColor fore{}, back{0xFFFF, 0xFFFF, 0xFFFF};
  RGBColor op{0x8000, 0x8000, 0x8000}, highlight{};
  Point penSize{1, 1};
  int16_t penMode = kPatCopy;
  Pattern penPat{{0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF, 0xFF}};
  Pattern fillPat = penPat, backPat{};
  Point ovalSize{};
  TextState text;
  Point textNumerator{1, 1}, textDenominator{1, 1};
};

class PictureRecorder : public DrawTarget {
 public:
  // The picture gets its operations in Finish; until then it holds its frame alone.
  PictureRecorder(CGrafPtr port, PicHandle picture);
  void Finish();

  // From now on images of many colours are compressed; quality from 0 to 100.
  void CompressImages(int quality) { fJpegQuality = quality; }
  void File(CGrafPtr port, std::string_view bytes, const Rect& to);  // an image as it is

  void Line(CGrafPtr port, Point from, Point to) override;
  void Shape(CGrafPtr port, GrafVerb verb, const DrawShape& shape) override;
  void Bits(CGrafPtr port, const BitMap& source, const Rect& from, const Rect& to, int mode,
            RgnHandle mask) override;
  void Text(CGrafPtr port, const uint8_t* text, int length, Point numerator,
            Point denominator) override;
  void Comment(CGrafPtr port, int kind, int size, Handle data) override;

 private:
  void Operation(uint16_t opcode);
  template <class T, class Write>
  void Change(uint16_t opcode, T& written, const T& now, Write write);
  void ChangeNumber(uint16_t opcode, int16_t& written, int16_t now);
  void ChangePattern(uint16_t opcode, Pattern& written, const Pattern& now);
  void ChangeColor(uint16_t opcode, RGBColor& written, const RGBColor& now);
  void ChangeSize(uint16_t opcode, Point& written, Point now);
  void WritePoint(Point p);
  void WriteRect(const Rect& box);

  void WritePlace(CGrafPtr port);  // origin, clip, colours
  void WritePen(CGrafPtr port);
  void WriteHighlight(CGrafPtr port, int mode);
  void WriteText(CGrafPtr port);
  bool WriteAsJpeg(const BitMap& source, const Rect& from, const Rect& to, int mode,
                   RgnHandle mask);
  void WriteFont(int16_t font);

  PicHandle fPicture;
  ByteWriter fBytes;
  PictureState fWritten;
  OwnedRegion fClip;  // null: none written yet
  Point fMapCorner;
  int fJpegQuality = -1;  // -1: images stay as they are
  bool fHasCompressedLately = false;
};

}  // namespace zv
