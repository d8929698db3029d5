/*
 * Finds the text that a press falls on, or makes a new, empty one. NewText takes its box from a
 * dragged band or from the press, NewTextAround from a given middle; both build the object through
 * EmptyText, which fills in the page's font, colour, justification and owner. The new object is
 * only returned; putting it on the page is left to the caller.
 */
#include "chart/editor/tools/text_tool.h"

#include <algorithm>

#include "chart/editor/chart_area.h"

namespace zv {
namespace {

constexpr int32_t kUsualWidth = 200 * kUnitsPerPixel;

// As high as one line.
ChartObject EmptyText(const PageSettings& settings, DocPoint corner, int64_t width) {
  const TextStyle style{settings.font, settings.fontSize, static_cast<uint8_t>(settings.fontFace),
                        ColourOfPacked(settings.textColour)};
  ChartObject text = MakeText({corner.v, corner.h, corner.v, AddUnits(corner.h, width)}, {}, style);
  text.As<ChartObject::Text>()->justification = settings.justification;
  text.owner = settings.owner;
  return text;
}

}  // namespace

ChartObjectRef TextAt(const ChartObjectList& objects, DocPoint point) {
  constexpr int32_t kMargin = 6 * kUnitsPerPixel;
  // Searched from the end of the list, so the later of two overlapping texts wins.
  const auto found = std::find_if(objects.rbegin(), objects.rend(), [=](const auto& object) {
    DocRect around = object->bounds;
    around.Grow(kMargin);
    return object->Kind() == ChartObjectKind::kText && !object->isHidden &&
           object->rotation % 360 == 0 && around.Contains(point);
  });
  return found == objects.rend() ? nullptr : *found;
}

ChartObject NewText(ChartArea& area, VClic& click, DocPoint from) {
  constexpr int32_t kLeastWidth = 18;  // pixels
  const PageSettings& settings = area.GetDocument().settings;
  // Only the width of the band counts; one of 17 pixels is still a mere press.
  const auto band = area.GetCanvas().TrackRubberBand(click);
  if (band && band->GetWidth() >= kLeastWidth)
    return EmptyText(settings, area.ToDocument(VPoint(band->GetX(), band->GetY())),
                     int64_t{band->GetWidth()} * kUnitsPerPixel);
  // The first line stands where the user has pressed.
  ChartObject text = EmptyText(settings, from, kUsualWidth);
  // Document heights grow upwards: a box 16 units high moves up by 12, which leaves 4 below the
  // press.
  const int32_t ascent = static_cast<int32_t>(text.bounds.Height() * 3 / 4);
  text.bounds.top = AddUnits(text.bounds.top, ascent);
  text.bounds.bottom = AddUnits(text.bounds.bottom, ascent);
  return text;
}

ChartObject NewTextAround(const ChartArea& area, DocPoint middle) {
  return EmptyText(area.GetDocument().settings, {middle.v, AddUnits(middle.h, -kUsualWidth / 2)},
                   kUsualWidth);
}

}  // namespace zv
