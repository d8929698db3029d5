// Draws the operations of a picture in a port. For the drawing sources alone.
#pragma once

#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base/bytes.h"
#include "platform/draw/draw_core.h"

namespace zv {

class PicturePlayer {
 public:
  // `operations` is what follows the frame.
  PicturePlayer(CGrafPtr port, std::string_view operations, const Rect& frame, const Rect& box);
  void Play();

 private:
  bool Step(uint16_t opcode);  // false at the end
  bool StepState(uint16_t opcode);
  bool StepText(uint16_t opcode);
  bool StepImage(uint16_t opcode);
  void DrawImage(ByteReader& data, uint16_t opcode);
  void DrawCompressedImage();
  void DrawLine(Point from, Point to);
  void DrawText(Point from);
  double ShownPixelsPerPoint() const;
  void DrawShape(uint16_t opcode);
  void DrawComment(bool hasData);
  bool TurnText(int kind, std::string_view data);
  void SendFractions(GrafVerb verb);
  void ReadPolygon();
  void ReadPixelPattern(Pattern* pattern, RGBColor* color);
  void SetClip();

  Point ReadPoint() { return fData.Get<bePoint>(); }
  Pattern ReadPattern();
  RGBColor ReadColor();

  Point Place(Point p) const;
  Rect Place(Rect r) const;
  void Place(RgnHandle region) const;
  Point Scale(Point size) const;  // at least 1 unless 0

  CGrafPtr fPort;
  ByteReader fData;
  bool fWordOpcodes;
  Rect fFrame, fBox;
  Point fOrigin{};  // what the operations count from, against the frame
  OwnedRegion fOuterClip;

  Point fPen{}, fTextAt{}, fOvalSize{};
  Point fNumerator{1, 1}, fDenominator{1, 1};
  std::map<int16_t, int16_t> fFonts;  // numbers in the picture, here
  Rect fLastRect{};
  struct PolygonDeleter {
    void operator()(Polygon** polygon) const;
  };
  std::unique_ptr<Polygon*, PolygonDeleter> fLastPolygon;
  std::vector<Point> fLastCorners;  // of the polygon, as the picture has them
  std::vector<int8_t> fFractions;   // of the next polygon's corners
  OwnedRegion fLastRegion;
  // A text that stands turned: its image is left out, and it is drawn at the end.
  struct {
    bool isOpen = false, isClockwise = false;
    Point start{};
    double down = 0, right = 0;  // from there to its middle
    std::string text;
  } fTurned;
  Rect fImageBefore{};  // a compressed one, when it was the last thing drawn
};

}  // namespace zv
