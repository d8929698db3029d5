// Texts, lines, shapes and pictures that methods draw. They look as what the user draws next would.

#include <algorithm>

#include "chart/commands/chart_commands.h"
#include "chart/document/objects/object_geometry.h"
#include "chart/document/text/page_text.h"
#include "chart/editor/chart_call.h"
#include "platform/draw/draw_picture.h"
#include "resources/lang/chart_commands.h"

namespace zv {
namespace {

// Corners from the second parameter on. No room: smaller than `least`, too large, or off the page.
int16_t TakeBox(const ChartCall& call, int32_t least, DocRect& box) {
  // A place takes two parameters, so the corners use 2 to 5 and the handlers' own parameters start
  // at 6. The box is filled in even when the check fails.
  box = RectBetween(call.Place(2), call.Place(4));
  // `least` is 0 where a side may be missing, as for texts and lines, and one pixel for shapes
  // that need an area.
  const auto isPossible = [least](int64_t side) { return side >= least && side <= kLongestSide; };
  const bool fits = isPossible(box.Width()) && isPossible(box.Height()) &&
                    call.Page().GetSize().extent.Meets(box);
  return fits ? int16_t{0} : int16_t{kWrongSize};
}

int16_t AddDrawn(ChartCall& call, ChartObject object) {
  // The page settings replace the look of the object, so anything a parameter should override has
  // to be set after this step.
  UseSettings(object, call.Page().settings);
  return call.AddObject(std::move(object));
}

int16_t CtNewText(ChartCall& call) {
  constexpr int16_t kTextIsCut = 2, kEmptyText = 38;
  constexpr int32_t kUsualSide = 216 * kUnitsPerPixel;
  DocRect box;
  // A side of 0 is let through because it asks for the usual size, which is filled in below.
  if (const int16_t error = TakeBox(call, 0, box)) return error;
  std::string text = call.Text(6);
  if (text.empty()) return kEmptyText;
  if (std::ssize(text) > kLongestPageText) return kTextIsCut;
  // Each missing side is set on its own to 216 pixels. The bottom is below the top by a negative
  // amount, since vertical units grow upwards.
  if (box.Width() == 0) box.right = AddUnits(box.left, kUsualSide);
  if (box.Height() == 0) box.bottom = AddUnits(box.top, -kUsualSide);
  const PageSettings& settings = call.Page().settings;
  const TextStyle style{settings.font, settings.fontSize, static_cast<uint8_t>(settings.fontFace),
                        ColourOfPacked(settings.textColour)};
  ChartObject object = MakeText(box, std::move(text), style);
  // Justification isn't part of the text style, so it is set on the finished object.
  object.As<ChartObject::Text>()->justification = settings.justification;
  return AddDrawn(call, std::move(object));
}

int16_t CtNewLine(ChartCall& call) {
  constexpr ChoiceRange kEnds{0, 3};
  DocRect box;
  // The box serves only for the size check. The line is made from the two places themselves, so it
  // keeps its direction.
  if (const int16_t error = TakeBox(call, 0, box)) return error;
  ChartObject line = MakeLine(call.Place(2), call.Place(4));
  // AddDrawn would apply the settings last and could overwrite the ends from parameter 6, so here
  // they come first and the parameter after them.
  UseSettings(line, call.Page().settings);
  call.Take(6, kEnds, line.As<ChartObject::Line>()->ends);
  return call.AddObject(std::move(line));
}

int16_t CtNewRoundRect(ChartCall& call) {
  constexpr int16_t kWrongRadius = 40;
  constexpr double kLargestRadius = 100;
  DocRect box;
  if (const int16_t error = TakeBox(call, kUnitsPerPixel, box)) return error;
  const double radius = call.Real(6);
  // Written so that NaN is refused too. Both 0 and 100 are allowed, in pixels, and the conversion
  // to units drops any fraction.
  if (!(radius >= 0 && radius <= kLargestRadius)) return kWrongRadius;
  return AddDrawn(call, MakeRectangle(box, static_cast<int32_t>(radius * kUnitsPerPixel)));
}

int16_t CtNewOval(ChartCall& call) {
  DocRect box;
  const int16_t error = TakeBox(call, kUnitsPerPixel, box);
  return error != 0 ? error : AddDrawn(call, MakeArc(box));
}

int16_t CtNewPolygon(ChartCall& call) {
  constexpr int16_t kWrongCorners = 49;
  constexpr ChoiceRange kCorners{3, 32760};
  const NumberArray across(call.Array(2)), down(call.Array(3));
  // Both arrays are checked before their counts and elements are used.
  for (const NumberArray& array : {across, down})
    if (const int16_t error = array.Check()) return error;
  if (!kCorners.Holds(across.Count()) || across.Count() != down.Count()) return kWrongCorners;
  std::vector<DocPoint> points;
  // Elements of the arrays count from 1, and equal indexes form one corner.
  for (int32_t i = 1; i <= across.Count(); ++i)
    points.push_back(call.PlaceOf(across.Real(i), down.Real(i)));
  // Repeating the first corner at the end closes the polygon, and the repeated point is dropped.
  // Four places ending where they began give a closed triangle with three points.
  const bool isClosed = points.front() == points.back();
  if (isClosed) points.pop_back();

  // A line is possible, a point isn't.
  const DocRect bounds = BoundsOf(points);
  const auto isPossible = [](int64_t side) {
    // A side may be exactly 0, for a level or upright line, but not between 0 and one pixel.
    return side == 0 || (side >= kUnitsPerPixel && side <= kLongestSide);
  };
  if (!isPossible(bounds.Width()) || !isPossible(bounds.Height()) ||
      (bounds.Width() == 0 && bounds.Height() == 0) || !call.Page().GetSize().extent.Meets(bounds))
    return kWrongSize;
  return AddDrawn(call, MakePolygon(std::move(points), isClosed));
}

int16_t CtNewPicture(ChartCall& call) {
  OwnedHandle picture = call.Picture(2);
  Rect frame{};
  if (picture) QDGetPictureBounds(reinterpret_cast<PicHandle>(picture.get()), &frame);
  // Without a picture the frame stays all zero, so this one test refuses both a missing picture
  // and an empty frame.
  if (frame.right <= frame.left || frame.bottom <= frame.top) return kNoPicture;
  const DocPoint corner = call.Place(3);
  // The sides go in as top, left, bottom, right. The given place is the top left corner and the
  // picture keeps its own size; its height is widened to 64 bits before it is negated.
  const DocRect box{corner.v, corner.h,
                    AddUnits(corner.v, -int64_t{UnitsOfPixels(frame.bottom - frame.top)}),
                    AddUnits(corner.h, UnitsOfPixels(frame.right - frame.left))};
  // The handle passes to the new object here, so the frame has to be read before this.
  return AddDrawn(call, MakePicture(box, std::move(picture)));
}

constexpr ChartCommand kCommands[] = {
    {kNewChartTextCommand, CtNewText},           {kNewChartLineCommand, CtNewLine},
    {kNewChartRectangleCommand, CtNewRoundRect}, {kNewChartOvalCommand, CtNewOval},
    {kNewChartPolygonCommand, CtNewPolygon},     {kNewChartPictureCommand, CtNewPicture},
};

}  // namespace

std::span<const ChartCommand> ShapeCommands() { return kCommands; }

}  // namespace zv
