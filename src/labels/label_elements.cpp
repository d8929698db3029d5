/*
 * Edits the elements of a label: it adds, selects, aligns, orders, copies, removes and restyles
 * them. The list in the label is the only state, and its order is that of drawing too, so later
 * elements lie in front. Changes find their elements through isSelected, which Add sets for a new
 * element and a duplicate takes over from its original. Texts, pictures and fields get their
 * height first, since FreePlace needs it, and are then appended by Add, which refuses when the
 * label is full. Rectangles hold 16-bit sides, so sums are made in 32 bits and cut before they are
 * stored.
 */
#include "labels/label_elements.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <utility>

#include "labels/label_drawing.h"
#include "labels/label_values.h"
#include "net/protocol/structure_records.h"
#include "platform/draw/draw_geometry.h"
#include "platform/draw/draw_picture.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {
namespace {

constexpr int16_t kMargin = 10;

bool IsSelected(const LabelElement& element) { return element.isSelected; }

int32_t CountLines(const LabelElement& element) {
  // Lines are divided by carriage returns, so an empty text counts as one line and "a\rb" as two.
  const std::string text =
      element.kind == LabelKind::kFields ? NameLabelFields(element.fields) : element.text;
  return static_cast<int32_t>(1 + std::ranges::count(text, '\r'));
}

// Where new elements go: away from the edges, and what each label of the sheet can print.
Rect RoomForNew(const Label& label) {
  // A label 100 high and 200 wide gives top 10, left 10, bottom 90 and right 190. One of 20 points
  // or less has nothing inside the margins: SectRect answers false, and the printable part is
  // taken as it is.
  Rect inside{kMargin, kMargin, ClampToPort(label.height - kMargin),
              ClampToPort(label.width - kMargin)};
  const Rect printable = PrintableRectOfLabels(label);
  return SectRect(&inside, &printable, &inside) ? inside : printable;
}

// Below all others, as long as there is room.
Point FreePlace(const Label& label, int16_t height) {
  const Rect room = RoomForNew(label);
  int16_t top = room.top;
  for (const LabelElement& element : label.elements)
    top = std::max(top, ClampToPort(element.bounds.bottom + 2));
  // With room from 10 to 90 and a height of 12, the lowest top is 78. If the lowest element ends
  // at 40, the new one starts at 42; if it ends at 85, the new one starts at 78 and overlaps it.
  // An element higher than the room starts at its top.
  const int32_t lowest = std::max(room.bottom - height, int32_t{room.top});
  return {ClampToPort(std::min<int32_t>(top, lowest)), room.left};
}

Rect RectAt(Point place, int32_t width, int32_t height) {
  return {place.v, place.h, ClampToPort(place.v + height), ClampToPort(place.h + width)};
}

LabelElement NewElement(const LabelLook& look, LabelKind kind) {
  LabelElement element;
  // Copies only the look; the other members keep their defaults until the caller fills them.
  static_cast<LabelLook&>(element) = look;
  element.kind = kind;
  return element;
}

bool Add(Label& label, LabelElement element) {
  // Tested before anything is deselected, so that a full label keeps its selection.
  if (label.elements.size() >= Label::kMostElements) return false;
  DeselectAllLabelElements(label);
  element.isSelected = true;
  label.elements.push_back(std::move(element));
  return true;
}

// A side of an element along one axis.
struct Span {
  int16_t near, far;

  int32_t Size() const { return far - near; }
  // Counted from the near edge and rounded down: 10 to 15 gives 12. Moving an element by a
  // distance thus moves its centre by exactly as much.
  int32_t Centre() const { return near + Size() / 2; }
};

Span SpanOf(const LabelElement& element, bool horizontally) {
  const Rect& bounds = element.bounds;
  return horizontally ? Span{bounds.left, bounds.right} : Span{bounds.top, bounds.bottom};
}

bool MoveBy(LabelElement& element, bool horizontally, int32_t distance) {
  // The limit keeps the distance within 16 bits, where the cast can't turn it round.
  const auto step = static_cast<int16_t>(std::clamp(distance, -20000, 20000));
  OffsetRect(&element.bounds, horizontally ? step : int16_t{0}, horizontally ? int16_t{0} : step);
  return step != 0;
}

int32_t WidthForText(const LabelElement& element) {
  constexpr double kRoomForValues = 1.2;
  // Measures `text`, which must be up to date before. Names 50 wide make 51, and for fields 61,
  // since values tend to need more.
  const int32_t width = LabelTextWidth(element, element.text) + 1;
  return element.kind == LabelKind::kFields ? static_cast<int32_t>(kRoomForValues * width) : width;
}

// Larger letters and further fields keep their place in the line, as far as the label reaches.
void Widen(LabelElement& element, int16_t right) {
  const int32_t width = WidthForText(element);
  Rect& bounds = element.bounds;
  // Only ever widens: a box that reaches beyond `right` already stays as it is.
  bounds.right = std::max(bounds.right, ClampToPort(std::min<int32_t>(bounds.left + width, right)));
}

// Values are longer than the names of their fields: as far as nothing else stands there.
void FillRow(const Label& label, Rect& bounds) {
  int16_t right = RoomForNew(label).right;
  for (const LabelElement& element : label.elements) {
    const Rect& other = element.bounds;
    // Only what shares some height with the row counts, and of that only what starts farther
    // right. From 10, with a neighbour at 100, the row ends at 98. If 10 points or less are left,
    // the width remains what it was.
    const bool isBeside = other.top < bounds.bottom && other.bottom > bounds.top;
    if (isBeside && other.left > bounds.left) right = std::min(right, ClampToPort(other.left - 2));
  }
  if (right > bounds.left + kMargin) bounds.right = right;
}

// A colour below 0 is none, whichever it was.
int16_t WithSignOf(int16_t colour, int16_t other) {
  // Keeps the colour and takes only the sign: 5 with -3 gives -5, and -5 with 3 gives 5.
  const auto plain = static_cast<int16_t>(std::abs(colour));
  return other < 0 ? static_cast<int16_t>(-plain) : plain;
}

// The pointers go into the list of the label, in its order. They hold only until an element is
// added, removed or moved within the list.
std::vector<LabelElement*> Selected(Label& label) {
  std::vector<LabelElement*> selected;
  for (LabelElement& element : label.elements)
    if (element.isSelected) selected.push_back(&element);
  return selected;
}

}  // namespace

// --- Selecting ---

size_t CountSelectedElements(const Label& label) {
  return static_cast<size_t>(std::ranges::count_if(label.elements, IsSelected));
}

void SelectAllLabelElements(Label& label, bool isSelected) {
  for (LabelElement& element : label.elements) element.isSelected = isSelected;
}

const LabelElement* GetSelectedElement(const Label& label) {
  // The count comes first, so the search can't run to the end and the dereference is valid.
  return CountSelectedElements(label) == 1 ? &*std::ranges::find_if(label.elements, IsSelected)
                                           : nullptr;
}

// --- New ones ---

bool AddTextElement(Label& label, const LabelLook& look, std::string_view text, LabelPoint place) {
  LabelElement element = NewElement(look, LabelKind::kText);
  const auto lines = static_cast<int16_t>(1 + std::ranges::count(text, '\r'));
  // Three lines of 12 points make 36. The product is formed as an int and limited, since many
  // lines could exceed 16 bits.
  const auto height = static_cast<int16_t>(std::min(lines * LabelLineHeight(look), int{INT16_MAX}));
  element.bounds =
      RectAt(place.value_or(FreePlace(label, height)), LabelTextWidth(look, text) + 1, height);
  element.text = text;
  return Add(label, std::move(element));
}

bool AddPictureElement(Label& label, const LabelLook& look, LabelPicture picture) {
  LabelElement element = NewElement(look, LabelKind::kPicture);
  element.lineThickness = 0;
  element.picture = std::move(picture);
  // The picture must be in the element by now, since its size is read from there. Only then is the
  // height known for which a place is sought.
  FitLabelElement(element);
  const auto height = static_cast<int16_t>(element.bounds.bottom - element.bounds.top);
  const Point place = FreePlace(label, height);
  element.bounds = RectAt(place, element.bounds.right - element.bounds.left, height);
  return Add(label, std::move(element));
}

bool AddShapeElement(Label& label, const LabelLook& look, LabelKind kind, const Rect& bounds,
                     int16_t direction) {
  constexpr int16_t kStoredCorner = 6;  // others expect it there
  LabelElement element = NewElement(look, kind);
  element.bounds = bounds;
  // Shapes have no text, so these two members carry the corner instead, and for lines the
  // justification carries the direction. Whoever changes them for texts must leave shapes alone.
  if (kind == LabelKind::kRoundRectangle) element.justification = element.fontSize = kStoredCorner;
  if (kind == LabelKind::kLine) element.justification = direction;
  return Add(label, std::move(element));
}

bool AddFieldElement(Label& label, const LabelLook& look, const LabelFieldRef& field, int16_t type,
                     LabelPoint place) {
  LabelElement element = NewElement(look, LabelKind::kFields);
  element.lineThickness = 0;
  const int16_t height = LabelLineHeight(look);
  // Starts with no width at all: AddFieldToElement widens it for the name, and FillRow then
  // stretches it along the row. The element isn't in the list yet, so FillRow doesn't meet it as
  // its own neighbour.
  element.bounds = RectAt(place.value_or(FreePlace(label, height)), 0, height);
  AddFieldToElement(element, field, type);
  FillRow(label, element.bounds);
  if (type == kPictureField) {  // one line would show a strip of it
    constexpr int16_t kSide = 72;
    // As high as the label, up to 72: a label of 50 gives a square of 50, one of 200 a square of
    // 72.
    const int16_t side = std::clamp(label.height, height, kSide);
    element.bounds = RectAt({element.bounds.top, element.bounds.left}, side, side);
  }
  return Add(label, std::move(element));
}

bool CanPrintField(int16_t type) { return type != kSubtableField && type != kBlobField; }

bool CanAddFieldToElement(const LabelElement& element) {
  // The last type is enough to know, as a picture or subtable accepts nothing behind it.
  return element.kind == LabelKind::kFields && element.lastFieldType != kPictureField &&
         element.lastFieldType != kSubtableField;
}

void AddFieldToElement(LabelElement& element, const LabelFieldRef& field, int16_t type,
                       int16_t right) {
  element.fields.push_back(field);
  element.lastFieldType = type;
  // Must precede Widen, which measures this text.
  element.text = NameLabelFields(element.fields);
  const int16_t line = LabelLineHeight(element);
  Rect& bounds = element.bounds;
  // Elements of less than two lines are set to one line, with the bottom edge kept, and widened.
  // Higher ones keep their width. The test comes before the new line is added: with lines of 12, a
  // box from 10 to 22 is still widened for the field that then makes it end at 34.
  if (bounds.bottom - bounds.top < 2 * line) {
    bounds.top = ClampToPort(bounds.bottom - line);
    Widen(element, right);
  }
  if (field.startsLine) bounds.bottom = ClampToPort(bounds.bottom + line);
}

// --- Changing ---

bool AlignLabelElements(Label& label, LabelEdge edge) {
  const bool horizontally = edge == LabelEdge::kRight || edge == LabelEdge::kLeft;
  const bool isFar = edge == LabelEdge::kRight || edge == LabelEdge::kBottom;
  const std::vector<LabelElement*> selected = Selected(label);
  if (selected.size() < 2) return false;
  const auto edgeOf = [=](const LabelElement* element) {
    const Span span = SpanOf(*element, horizontally);
    return isFar ? span.far : span.near;
  };
  const auto [least, most] = std::ranges::minmax(selected, {}, edgeOf);
  // The outermost edge wins, so that one stays put. Left edges at 12, 30 and 45 all go to 12, by
  // 0, -18 and -33; right edges at 50 and 80 go to 80.
  const int16_t target = edgeOf(isFar ? most : least);
  bool hasMoved = false;
  for (LabelElement* element : selected)
    hasMoved |= MoveBy(*element, horizontally, target - edgeOf(element));
  return hasMoved;
}

bool CenterLabelElements(Label& label, bool horizontally) {
  const std::vector<LabelElement*> selected = Selected(label);
  if (selected.size() < 2) return false;
  const auto centreOf = [=](const LabelElement* element) {
    return SpanOf(*element, horizontally).Centre();
  };
  const int32_t target = centreOf(std::ranges::max(selected, {}, centreOf));
  bool hasMoved = false;
  for (LabelElement* element : selected)
    hasMoved |= MoveBy(*element, horizontally, target - centreOf(element));
  return hasMoved;
}

bool DistributeLabelElements(Label& label, bool horizontally, LabelSpacing spacing) {
  std::vector<LabelElement*> selected = Selected(label);
  const auto count = static_cast<int32_t>(selected.size());
  if (count < 3) return false;
  const auto spanOf = [=](const LabelElement* element) { return SpanOf(*element, horizontally); };
  const auto nearOf = [=](const LabelElement* element) { return spanOf(element).near; };
  const auto farOf = [=](const LabelElement* element) { return spanOf(element).far; };
  // The outer two are chosen by different edges, the first by its near one and the last by its far
  // one, and neither is moved.
  const LabelElement* const first = *std::ranges::min_element(selected, {}, nearOf);
  const LabelElement* const last = *std::ranges::max_element(selected, {}, farOf);
  const Span from = spanOf(first), to = spanOf(last);
  int32_t length = 0, begin = 0, sizes = 0;
  switch (spacing) {
    case LabelSpacing::kGaps:
      // Only gaps need the sizes. Boxes at 0-10, 15-25 and 50-60 span 60 and fill 30, which leaves
      // two gaps of 15: the middle one goes to 25.
      for (const LabelElement* element : selected) sizes += spanOf(element).Size();
      length = to.far - from.near;
      begin = from.far;
      break;
    case LabelSpacing::kNearEdges:
      length = to.near - from.near;
      begin = from.near;
      break;
    case LabelSpacing::kFarEdges:
      length = to.far - from.far;
      begin = from.far;
      break;
    case LabelSpacing::kCentres:
      length = (to.far + to.near - from.near - from.far) / 2;
      begin = (from.near + from.far) / 2;
      break;
  }
  // This happens when, for instance, near edges are spaced and one element is both first and last.
  if (length <= 0) return false;
  // Gaps may become negative, and then the elements overlap evenly: 0-40, 30-70 and 50-90 give
  // -15. What the division drops stays before the last one: near edges at 0 and 50 with two
  // between them give 16 and 32.
  const int32_t step = (length - sizes) / (count - 1);
  std::erase_if(selected, [=](const LabelElement* e) { return e == first || e == last; });
  // Keeps the sequence that the user sees; the order in the list may be quite another.
  std::ranges::stable_sort(selected, {}, nearOf);
  bool hasMoved = false;
  int32_t place = begin + step;
  for (LabelElement* element : selected) {
    const Span span = spanOf(element);
    // Where the edge or centre that is being spaced lies now. Centres are rounded as they were for
    // `begin`.
    const int32_t now = spacing == LabelSpacing::kFarEdges  ? int32_t{span.far}
                        : spacing == LabelSpacing::kCentres ? (span.near + span.far) / 2
                                                            : int32_t{span.near};
    hasMoved |= MoveBy(*element, horizontally, place - now);
    place += step + (spacing == LabelSpacing::kGaps ? span.Size() : 0);
  }
  return hasMoved;
}

bool OrderLabelElements(Label& label, LabelOrder order) {
  LabelElements& elements = label.elements;
  const size_t selected = CountSelectedElements(label);
  // Selected elements only move past free ones, so there must be some of both. The steps below
  // rely on it: `free` is never the end.
  if (selected == 0 || selected == elements.size()) return false;
  const auto isFree = [](const LabelElement& element) { return !element.isSelected; };
  switch (order) {
    // The partitions are stable, so both groups keep their order among themselves.
    case LabelOrder::kToFront: std::ranges::stable_partition(elements, isFree); break;
    case LabelOrder::kToBack: std::ranges::stable_partition(elements, IsSelected); break;
    case LabelOrder::kForward: {
      // Selected elements in front of the last free one can't go farther and stay. The others each
      // change places with their neighbour, from the front backwards: s1 s2 A becomes s1 A s2,
      // then A s1 s2, so a group moves as one.
      auto free = std::find_if(elements.rbegin(), elements.rend(), isFree);
      for (auto element = std::next(free); element != elements.rend(); ++element)
        if (element->isSelected) std::iter_swap(element, std::prev(element));
      break;
    }
    case LabelOrder::kBackward: {
      // The mirror image, from the back: A s1 s2 becomes s1 A s2, then s1 s2 A.
      auto free = std::find_if(elements.begin(), elements.end(), isFree);
      for (auto element = std::next(free); element != elements.end(); ++element)
        if (element->isSelected) std::iter_swap(element, std::prev(element));
      break;
    }
  }
  return true;
}

bool DuplicateLabelElements(Label& label) {
  constexpr int16_t kOffset = 10;
  const size_t count = CountSelectedElements(label);
  // Either all copies fit or none is made.
  if (count == 0 || label.elements.size() + count > Label::kMostElements) return false;
  // Kept apart at first, since appending to the list while walking through it would invalidate the
  // loop.
  LabelElements copies;
  for (LabelElement& element : label.elements) {
    if (!element.isSelected) continue;
    copies.push_back(element);
    OffsetRect(&copies.back().bounds, kOffset, kOffset);
    element.isSelected = false;
  }
  std::ranges::move(copies, std::back_inserter(label.elements));
  return true;
}

bool RemoveLabelElements(Label& label) { return std::erase_if(label.elements, IsSelected) > 0; }

bool RemoveLastLabelFields(Label& label) {
  bool hasChanged = false;
  // Backwards, so that erasing one doesn't shift those still to come.
  for (size_t i = label.elements.size(); i-- > 0;) {
    LabelElement& element = label.elements[i];
    if (!element.isSelected) continue;
    hasChanged = true;
    if (element.kind != LabelKind::kFields || element.fields.size() < 2) {
      // Before the erasure, which ends the reference. If several go, the rearmost is the last to
      // set the look.
      label.usualLook = element;
      label.elements.erase(label.elements.begin() + static_cast<std::ptrdiff_t>(i));
      continue;
    }
    element.fields.pop_back();
    const LabelFieldRef& last = element.fields.back();
    if (IsLabelField(last)) element.lastFieldType = TypeOfLabelField(last);
    element.text = NameLabelFields(element.fields);
  }
  return hasChanged;
}

bool FrameLabelElements(Label& label, const LabelLook& look, int16_t distance) {
  const auto first = std::ranges::find_if(label.elements, IsSelected);
  if (first == label.elements.end() || label.elements.size() >= Label::kMostElements) return false;
  // An index, because appending may move the list in memory and leave `first` dangling.
  const auto place = first - label.elements.begin();
  Rect around = first->bounds;
  // Gathered before the frame is added, since that deselects these elements.
  for (const LabelElement* element : Selected(label)) UnionRect(&around, &element->bounds, &around);
  InsetRect(&around, static_cast<int16_t>(-distance), static_cast<int16_t>(-distance));
  AddShapeElement(label, look, LabelKind::kRectangle, around);
  // Brings the frame from the end to just behind the first selected element: with B selected, A B
  // C F becomes A F B C.
  std::rotate(label.elements.begin() + place, label.elements.end() - 1, label.elements.end());
  return true;
}

void FitLabelElement(LabelElement& element) {
  Rect& bounds = element.bounds;
  if (element.HasText()) {
    // The top edge and the width stay; only the bottom follows the lines.
    bounds.bottom = ClampToPort(bounds.top + CountLines(element) * LabelLineHeight(element));
  } else if (element.kind == LabelKind::kPicture && element.picture) {
    Rect frame{};
    QDGetPictureBounds(reinterpret_cast<PicHandle>(element.picture.get()), &frame);
    // The frame of a picture needn't start at 0, so only its differences count.
    bounds = RectAt({bounds.top, bounds.left}, frame.right - frame.left, frame.bottom - frame.top);
  }
}

bool ApplyLabelLook(Label& label, const LabelLook& look, LabelProperty property, bool onlyFrame) {
  bool hasChanged = false;
  for (LabelElement* element : Selected(label)) {
    // Relies on the order of LabelProperty: everything from kFontSize on concerns texts, and a new
    // property has to go on the right side of it.
    const bool isOfText = property >= LabelProperty::kFontSize;
    if (isOfText && !element->HasText()) continue;
    const LabelLook before = *element;
    switch (property) {
      case LabelProperty::kForeColour:
        element->frameForeColor = look.frameForeColor;
        if (!onlyFrame) element->fillForeColor = look.fillForeColor;
        break;
      case LabelProperty::kBackColour:
        // Choosing a background colour also makes it show, so the sign is dropped.
        element->frameBackColor = static_cast<int16_t>(std::abs(look.frameBackColor));
        if (!onlyFrame) element->fillBackColor = static_cast<int16_t>(std::abs(look.fillBackColor));
        break;
      case LabelProperty::kThickness: element->lineThickness = look.lineThickness; break;
      case LabelProperty::kFramePattern:
        element->framePattern = look.framePattern;
        // A pattern brings along whether there is a background, while the element keeps its own
        // colour.
        element->frameBackColor = WithSignOf(element->frameBackColor, look.frameBackColor);
        break;
      case LabelProperty::kFillPattern:
        element->fillPattern = look.fillPattern;
        element->fillBackColor = WithSignOf(element->fillBackColor, look.fillBackColor);
        break;
      case LabelProperty::kFontSize: element->fontSize = look.fontSize; break;
      case LabelProperty::kFontName: element->fontName = look.fontName; break;
      case LabelProperty::kStyle: element->textStyle = look.textStyle; break;
      case LabelProperty::kJustification: element->justification = look.justification; break;
    }
    // Compares the look alone, which is all that the switch can change.
    if (before == *element) continue;
    hasChanged = true;
    // Only size, font and style alter how much room the letters take.
    if (!isOfText || property == LabelProperty::kJustification) continue;
    FitLabelElement(*element);
    Widen(*element, label.width);
  }
  return hasChanged;
}

bool ApplyLabelFormat(Label& label, PView format) {
  bool hasChanged = false;
  for (LabelElement* element : Selected(label)) {
    if (!element->HasText() || element->format == format) continue;
    element->format = format;
    hasChanged = true;
  }
  return hasChanged;
}

}  // namespace zv
