/*
 * Writes style sheets, and puts form objects on the page at their coordinates in the form.
 * WriteObjectStyles makes a class for each object from its index in the list, and
 * WritePlacedObjects refers to it by the same index, so both must get the same objects in the same
 * order. Both ask PlaceOf for the rectangle and skip empty ones. WriteCommonStyles stands apart
 * from this and sets letters, links and tables of rows.
 */
#include "web/forms/style_layout.h"

#include <algorithm>
#include <cstdio>

#include "forms/model/records/text_metrics.h"
#include "web/forms/html_objects.h"

namespace zv {
namespace {

// Tabs are a line of links, and a group box has its title only: nothing below may be covered.
Rect PlaceOf(const FormObjectRecord& object) {
  constexpr int16_t kTitleHeight = 20;
  Rect place = object.bounds;
  const bool hasTitleOnly =
      object.kind == kGroupBoxObject ||
      (object.kind == kActiveObject &&
       static_cast<const ActiveObjectRecord&>(object).displayType == kTabControlDisplay);
  if (hasTitleOnly) place.bottom = static_cast<int16_t>(place.top + kTitleHeight);
  // A straight line may have no width or height. One pixel at least keeps IsEmpty from dropping
  // it: left and right both at 10 become 10 and 11.
  if (object.kind == kRectangleObject || object.kind == kLineObject) {
    place.right = std::max<int16_t>(place.right, static_cast<int16_t>(place.left + 1));
    place.bottom = std::max<int16_t>(place.bottom, static_cast<int16_t>(place.top + 1));
  }
  return place;
}

bool IsEmpty(const Rect& place) { return place.right <= place.left || place.bottom <= place.top; }

std::string Pixels(const char* name, int32_t value) {
  return std::string(name) + ": " + std::to_string(value) + "px; ";
}

std::string Colour(int32_t colour) {
  char text[10];
  // Negative colours become black, and bits above the lowest 24 are cut off, so there are six
  // digits and the buffer is large enough: 255 gives #0000FF.
  std::snprintf(text, sizeof text, "#%06X", static_cast<uint32_t>(std::max(colour, 0)) & 0xFFFFFF);
  return text;
}

std::string TextStyle(const TextLook& text) {
  // Lines as high as on the screen: a text has the room that it needs there.
  const std::string size = Pixels("font-size", text.size) +
                           Pixels("line-height", static_cast<int32_t>(LineHeight(text)));
  switch (text.justification) {
    case kJustRight: return size + "text-align: right; ";
    case kJustCentre: return size + "text-align: center; ";
    default: return size;
  }
}

// A rectangle without a width or height is a line.
std::string ShapeStyle(const ShapeRecord& shape) {
  const Rect& bounds = shape.bounds;
  const int32_t width = std::max<int32_t>(shape.penWidth, 1),
                height = std::max<int32_t>(shape.penHeight, 1);
  const std::string line = "px solid " + Colour(shape.foreColour) + "; ";
  // The width is tested first, so a shape of a single point becomes an upright line. One border of
  // the pen's thickness draws the line.
  if (bounds.right - bounds.left <= 1) return "border-left: " + std::to_string(width) + line;
  if (bounds.bottom - bounds.top <= 1) return "border-top: " + std::to_string(height) + line;
  // Counts the border into the width and height; otherwise a frame would make the shape larger
  // than its place.
  std::string style = "box-sizing: border-box; ";
  // CSS gets one thickness for all sides, the mean of both pen sizes rounded down: 1 and 3 give 2,
  // 1 and 2 give 1.
  if (shape.hasFrame) style += "border: " + std::to_string((width + height) / 2) + line;
  if (shape.isFilled) style += "background: " + Colour(shape.backColour) + "; ";
  return style;
}

const char* Overflow(const ActiveObjectRecord& object) {
  // What is longer than its place can be scrolled to.
  if (object.displayType == kShownTextDisplay) return object.showsScrollBar ? "scroll" : "auto";
  return "visible";
}

std::string StyleOf(const FormObjectRecord& object) {
  switch (object.kind) {
    case kFieldObject:
      return TextStyle(static_cast<const FieldObjectRecord&>(object).text) + "overflow: visible; ";
    // Both kinds are cast to TextRecord, so a group box must have a record of that type.
    case kTextObject:
    case kGroupBoxObject:
      return TextStyle(static_cast<const TextRecord&>(object).text) + "overflow: hidden; ";
    case kSubformObject: return "font-size: 12px; overflow: auto; ";
    case kRectangleObject:
      return ShapeStyle(static_cast<const ShapeRecord&>(object)) + "overflow: visible; ";
    case kActiveObject: {
      const auto& active = static_cast<const ActiveObjectRecord&>(object);
      return TextStyle(active.text) + "overflow: " + Overflow(active) + "; ";
    }
    default: return "overflow: hidden; ";
  }
}

// The letter in front is needed, as a class name in CSS can't begin with a digit. Object 26 is
// x1A.
std::string ClassOf(size_t number) {
  char name[20];
  std::snprintf(name, sizeof name, "x%zX", number);
  return name;
}

}  // namespace

void WriteCommonStyles(HtmlWriter& html) {
  const std::string rows = "TABLE." + std::string(kRowsClass);
  // The child signs keep these rules to the table itself, so a table nested in a cell, as
  // WriteArea makes for several objects, isn't given borders and padding. Browsers add the TBODY,
  // though WriteRows writes none.
  const std::string cells = rows + " > TBODY > TR > ";
  html.Line("<STYLE TYPE=\"text/css\">");
  html.Line("BODY { font: 14px/1.3 sans-serif; color: #222; margin: 16px; }");
  html.Line("INPUT, SELECT, TEXTAREA { font: inherit; }");
  html.Line("A { color: #1A5FA8; }");
  html.Line(rows + " { border: 0; border-collapse: collapse; }");
  html.Line(cells + "TH, " + cells +
            "TD { border: 0; border-bottom: 1px solid #DDD; padding: 4px 14px 4px 0; }");
  html.Line(cells + "*:last-child { padding-right: 0; }");
  html.Line("</STYLE>");
}

void WriteObjectStyles(const std::vector<FormObjectRecord*>& objects, HtmlWriter& html) {
  html.Line("<STYLE TYPE=\"text/css\">").Line("BODY { margin: 0; }");
  html.Line("FORM > P { margin: 16px 20px 0; }");  // messages
  // Browsers would give them sizes of their own.
  html.Line(
      "INPUT[type=text], INPUT[type=submit], SELECT, TEXTAREA "
      "{ box-sizing: border-box; width: 100%; height: 100%; }");
  // Skipped objects still use up their number, which keeps the classes in step with
  // WritePlacedObjects.
  for (size_t i = 0; i < objects.size(); ++i) {
    const Rect place = PlaceOf(*objects[i]);
    if (IsEmpty(place)) continue;
    html.Raw("DIV.").Raw(ClassOf(i)).Raw(" { position: absolute; ");
    html.Raw(Pixels("top", place.top)).Raw(Pixels("left", place.left));
    html.Raw(Pixels("height", place.bottom - place.top));
    html.Raw(Pixels("width", place.right - place.left)).Raw(StyleOf(*objects[i])).Line("}");
  }
  html.Line("</STYLE>");
}

void WritePlacedObjects(const WebFormPage& page, const std::vector<FormObjectRecord*>& objects,
                        HtmlWriter& html) {
  // Objects go into a writer of their own first, because the opening tag of the outer DIV needs a
  // height that is known after the last of them.
  HtmlWriter placed;
  int32_t bottom = 0;
  for (size_t i = 0; i < objects.size(); ++i) {
    const Rect place = PlaceOf(*objects[i]);
    if (IsEmpty(place)) continue;
    HtmlWriter object;
    // A rectangle gets its look from its style alone. The empty element keeps it from being
    // dropped below as an object without HTML.
    if (objects[i]->kind == kRectangleObject)
      object.Raw("<B></B>");
    else
      WriteObjectAsHtml(page, *objects[i], object);
    // What writes nothing gets no DIV and adds nothing to the height.
    if (object.Html().empty()) continue;
    placed.Open("DIV").Attribute("CLASS", ClassOf(i)).Close().Line("").Raw(object.Html());
    placed.Line("</DIV>");
    bottom = std::max<int32_t>(bottom, place.bottom);
  }
  // Absolutely placed objects give their container no height, and what follows would slide under
  // them: with the lowest ending at 300, it is set to 310. The relative position makes this DIV
  // the origin of their coordinates.
  html.Open("DIV").Attribute("STYLE", "position: relative; " + Pixels("height", bottom + 10));
  html.Close().Line("").Raw(placed.Html()).Line("</DIV>");
}

}  // namespace zv
