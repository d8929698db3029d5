/*
 * Frames forms with coloured bands, plates, lines and a sign, driven by a table of looks. A page
 * is worked out by cutting strips off a shrinking room, for bar, foot, head, side band and page
 * number; the rest becomes the plate and the content for the fields. A list goes downwards with a
 * running height instead. The order of the cuts decides which strip reaches past the others, and
 * the order of adding decides what lies in front. FrameList has to run before DecorateRow, which
 * draws between the heights set there.
 */
#include "design/wizard/styles/ornate_style.h"

#include <algorithm>
#include <vector>

#include "toolbox/graphics/geometry/shapes.h"

namespace zv {
namespace {

constexpr uint8_t kGrowsBoth = kGrowsHorizontally | kGrowsVertically;
constexpr int kHeadTextWidth = 120, kHeadGap = 12, kPageNumberHeight = 16;

Rect RectOf(int left, int top, int right, int bottom) {
  return {ClampToPort(top), ClampToPort(left), ClampToPort(bottom), ClampToPort(right)};
}
// Negative amounts make the rectangle larger, which DecorateGroup uses for its frame around loose
// fields.
Rect Inset(const Rect& rect, int h, int v) {
  return RectOf(rect.left + h, rect.top + v, rect.right - h, rect.bottom - v);
}
// Crossed edges count as empty too, as they come out of an inset larger than the rectangle.
bool IsEmpty(const Rect& rect) { return rect.right <= rect.left || rect.bottom <= rect.top; }

// Cuts a strip off, from the side that it is named for.
Rect TakeStrip(Rect& room, BarSide side, int thickness) {
  Rect strip = room;
  // Puts an edge of the room and the facing edge of the strip at the same place, so they meet
  // without gap or overlap. `at` is a copy, worked out before either edge changes. 40 off the top
  // of a room from 10 to 300 gives a strip from 10 to 50 and leaves 50 to 300.
  const auto cut = [&](int16_t& edge, int16_t& ofStrip, int at) {
    edge = ofStrip = ClampToPort(at);
  };
  switch (side) {
    // Nothing is cut, and the room stays whole.
    case BarSide::kNone: return {};
    case BarSide::kTop: cut(room.top, strip.bottom, room.top + thickness); break;
    case BarSide::kBottom: cut(room.bottom, strip.top, room.bottom - thickness); break;
    case BarSide::kLeft: cut(room.left, strip.right, room.left + thickness); break;
    case BarSide::kRight: cut(room.right, strip.left, room.right - thickness); break;
  }
  return strip;
}

// How what lies along a side follows the window.
uint8_t FlagsOfStrip(BarSide side) {
  // Strips grow along their length and keep their thickness. Those at the bottom and right also
  // move, to stay at their edge of the window.
  switch (side) {
    case BarSide::kTop: return kGrowsHorizontally;
    case BarSide::kBottom: return kGrowsHorizontally | kMovesVertically;
    case BarSide::kLeft: return kGrowsVertically;
    case BarSide::kRight: return kGrowsVertically | kMovesHorizontally;
    default: return kGrowsBoth;
  }
}

// Where the strip meets the rest.
Rect InnerEdge(const Rect& strip, BarSide side) {
  // The line lies within the strip, so it needs no room of its own: a top strip from 0 to 40 has
  // it at 39, a bottom strip that begins at 260 has it at 260.
  switch (side) {
    case BarSide::kTop: return RectOf(strip.left, strip.bottom - 1, strip.right, strip.bottom - 1);
    case BarSide::kBottom: return RectOf(strip.left, strip.top, strip.right, strip.top);
    case BarSide::kLeft: return RectOf(strip.right - 1, strip.top, strip.right - 1, strip.bottom);
    default: return RectOf(strip.left, strip.top, strip.left, strip.bottom);
  }
}

// Adds ornaments from the back to the front.
class Ornaments {
 public:
  // Keeps references, so maker and list have to outlive it. Others may add to the same list in
  // between, as AddHead does in FramePage.
  Ornaments(FormMaker& maker, NewObjects& objects) : fMaker(maker), fObjects(objects) {}

  // Null is accepted, so answers of the maker can be passed straight in.
  void Add(std::unique_ptr<LayoutObject> object, uint8_t flags) {
    if (!object) return;
    if (!fMaker.Sample().IsOnPaper()) object->resizeFlags = flags;
    fObjects.push_back(std::move(object));
  }
  void Area(const Rect& bounds, const Tones& tones, uint8_t flags) {
    if (IsEmpty(bounds)) return;
    // A fill takes the line tone along into the same object; a line tone alone becomes a frame,
    // and without both nothing is added.
    if (tones.fill != kNoTone) Add(fMaker.MakeRect(bounds, tones.fill, tones.line), flags);
    if (tones.fill == kNoTone && tones.line != kNoTone)
      Add(fMaker.MakeFrame(bounds, tones.line), flags);
  }
  void Line(const Rect& ends, int32_t tone, uint8_t flags) {
    if (tone != kNoTone) Add(fMaker.MakeLine(ends, tone), flags);
  }
  // Along one side: its colour, and a line where it meets the rest.
  void Strip(const Rect& strip, BarSide side, const Tones& tones) {
    if (IsEmpty(strip)) return;
    // The line tone is held back here, since Area would put it around the strip and not just along
    // its inner edge.
    Area(strip, {.fill = tones.fill}, FlagsOfStrip(side));
    Line(InnerEdge(strip, side), tones.line, FlagsOfStrip(side));
  }

 private:
  FormMaker& fMaker;
  NewObjects& fObjects;
};

// --- The head ---

// White texts on the strong tone, unless the designer has chosen colours.
int32_t ColourOn(int32_t ground, int32_t chosen) {
  // Just the default colour gives way, and just on the strong tone; on other grounds it stays as
  // it is.
  return ground == kStrongTone && chosen == kLookForeColour ? kRowTone : chosen;
}

void AddSign(FormMaker& maker, const OrnateLook& look, const Rect& strip, int left,
             NewObjects& objects) {
  auto sign = look.sign != 0 ? maker.MakePicture(look.sign) : nullptr;
  if (!sign) return;
  // Right and bottom serve as width and height, which counts on a new picture having its corner at
  // 0, 0.
  const int height = sign->bounds.bottom, width = sign->bounds.right;
  // Centres the sign in the height of the strip: one that is 20 high in a strip from 10 to 50
  // stands at 20.
  const int top = strip.top + (strip.bottom - strip.top - height) / 2;
  sign->bounds = RectOf(left, top, left + width, top + height);
  objects.push_back(std::move(sign));
}

// The title at the left, the other texts at the right, between the margins of what stands below.
// Nothing is there without any of them.
NewObjects MakeHead(FormMaker& maker, const OrnateLook& look, const Rect& strip) {
  const AFormSample& sample = maker.Sample();
  // The texts are gathered apart from the sign, which comes first in the result but doesn't make a
  // head by itself.
  NewObjects texts, objects;
  Ornaments ornaments(maker, texts);
  const StyleNumbers& numbers = look.numbers;
  // In lists the left margin serves for both ends, which fits because the looks in the table have
  // equal margins left and right.
  Rect line = Inset(strip, sample.IsList() ? numbers.leftMargin : numbers.insetH, 0);
  std::vector<int16_t> actions;
  // The first action stands outermost, so the date keeps the right end. Unlike the plain head,
  // this one doesn't leave `kPageOfPagesText` out.
  if (const int16_t date = DateTextOfHead(sample)) actions.push_back(date);
  if (!sample.IsOnPaper())
    for (const int16_t text : HeadTexts(sample)) actions.push_back(text);
  for (const int16_t action : actions) {
    auto text = maker.MakeHeadText(RectOf(std::max<int>(line.right - kHeadTextWidth, line.left),
                                          line.top, line.right, line.bottom),
                                   action, true);
    if (!text) continue;
    // Shortens the line for what comes next. From 16 to 584, the first text gets 464 to 584; if it
    // keeps that, the next one, or the title, ends at 452.
    line.right = ClampToPort(text->bounds.left - kHeadGap);
    text->text.foreColour = ColourOn(look.head.fill, text->text.foreColour);
    ornaments.Add(std::move(text), kMovesHorizontally);
  }
  // On a page with a side band the sign goes over that band, 6 from the edge of the strip, instead
  // of in line with the fields.
  const bool isAboveBand = look.sideBand > 0 && !sample.IsList();
  AddSign(maker, look, strip, isAboveBand ? strip.left + kHeadGap / 2 : line.left, objects);
  // `objects` holds nothing but the sign at this point. One from 6 to 30 lets the title begin at
  // 42.
  if (!objects.empty()) line.left = ClampToPort(objects.front()->bounds.right + kHeadGap);
  if (auto title = maker.MakeTitle(line)) {
    title->textLook.foreColour = ColourOn(look.head.fill, title->textLook.foreColour);
    ornaments.Add(std::move(title), kGrowsHorizontally);
  }
  // A sign alone is dropped with `objects`, and the empty answer tells AddHead to leave the room
  // as it was.
  if (texts.empty()) return texts;
  AppendObjects(objects, std::move(texts));
  return objects;
}

// Answers whether there is one; then its strip is taken from the room.
bool AddHead(FormMaker& maker, const OrnateLook& look, Rect& room, NewObjects& objects) {
  // Cuts from a copy, because the texts need the strip before it is known whether there are any.
  Rect rest = room;
  const Rect strip = TakeStrip(rest, BarSide::kTop, HeightOfHead(maker, look.headHeight));
  NewObjects head = MakeHead(maker, look, strip);
  if (head.empty()) return false;
  room = rest;
  // The strip is added ahead of the texts, or it would cover them.
  Ornaments(maker, objects).Strip(strip, BarSide::kTop, look.head);
  AppendObjects(objects, std::move(head));
  return true;
}

// Found again from the rectangles of a group, which come without a division into columns. `tops`
// has the upper edge of each field together with its label, for the lines between them.
struct FieldColumn {
  int left = 0, fields = 0, right = 0;  // `fields`: where they begin, behind the labels
  std::vector<int> tops;
};

// Fields that stand below each other, with their labels.
std::vector<FieldColumn> ColumnsOf(const GroupExtent& group) {
  std::vector<FieldColumn> columns;
  for (size_t i = 0; i < group.fieldRects.size(); ++i) {
    const Rect &field = group.fieldRects[i], &label = group.labelRects[i];
    // Relies on fields that come column by column: another left edge than that of the field before
    // begins a new column. Left edges of 100, 100 and 300 give two columns, of two fields and one.
    // Labels have to match the fields by index.
    if (columns.empty() || columns.back().fields != field.left)
      columns.push_back({.left = field.left, .fields = field.left});
    FieldColumn& column = columns.back();
    // An empty label may hold zeros, which would pull the column to the edge of the form.
    if (!IsEmpty(label)) column.left = std::min<int>(column.left, label.left);
    column.right = std::max<int>(column.right, field.right);
    column.tops.push_back(IsEmpty(label) ? field.top : std::min(field.top, label.top));
  }
  return columns;
}

}  // namespace

// --- One record ---

PageFrame OrnateStyle::FramePage(FormMaker& maker, const Rect& page, const BarExtent& bar) const {
  PageFrame frame;
  Ornaments ornaments(maker, frame.objects);
  // The line tone is left out here, as its frame stands further in and has to lie over the
  // background.
  ornaments.Area(page, {.fill = fLook.ground.fill}, kGrowsBoth);
  ornaments.Add(maker.MakeBackground(page), kGrowsBoth);
  Rect room = Inset(page, fLook.edge, fLook.edge);
  // Halfway into the edge: with an edge of 10 the frame stands 5 inside the page and 5 outside the
  // room.
  if (fLook.ground.line != kNoTone)
    ornaments.Area(Inset(page, fLook.edge / 2, fLook.edge / 2), {.line = fLook.ground.line},
                   kGrowsBoth);

  // Runs at one of two places below, picked by `barIsOutside`, and cuts its band from the room
  // that is left by then.
  const auto addBar = [&] {
    if (bar.side == BarSide::kNone) return;
    const bool isRow = bar.side == BarSide::kTop || bar.side == BarSide::kBottom;
    const int pad = fLook.barPad;
    const int thickness = (isRow ? bar.bounds.bottom : bar.bounds.right) + 2 * pad;
    // At a side the band is at least as wide as `sideBand`; as a row it is just as high as buttons
    // and padding need.
    frame.band = TakeStrip(room, bar.side, std::max<int>(thickness, isRow ? 0 : fLook.sideBand));
    // Centres the buttons in a band that is wider than they need: a thickness of 28 in a side band
    // of 36 leaves 4 at either side.
    const int spare = isRow ? 0 : std::max(fLook.sideBand - thickness, 0) / 2;
    frame.bar = isRow ? Inset(frame.band, std::max<int>(pad, Numbers().insetH), pad)
                      : Inset(frame.band, pad + spare, std::max<int>(pad, Numbers().insetV));
    ornaments.Strip(frame.band, bar.side, fLook.bar);
  };
  // Cut before foot and head, the band runs along the whole side of the room and they stop at it.
  // Cut after them, it lies between them.
  if (fLook.barIsOutside) addBar();
  if (fLook.footBand > 0)
    ornaments.Strip(TakeStrip(room, BarSide::kBottom, fLook.footBand), BarSide::kBottom,
                    {.fill = fLook.head.fill});
  AddHead(maker, fLook, room, frame.objects);
  if (!fLook.barIsOutside) addBar();
  const bool isBarAtSide = bar.side == BarSide::kLeft || bar.side == BarSide::kRight;
  // A bar at a side already has the width of the side band, so a second band would stand beside
  // it. As the head is cut earlier, the band begins below it, and the sign of MakeHead stands
  // above.
  if (fLook.sideBand > 0 && !isBarAtSide)
    ornaments.Strip(TakeStrip(room, BarSide::kLeft, fLook.sideBand), BarSide::kLeft, fLook.bar);
  if (maker.Sample().IsOnPaper() && maker.Sample().Has(kShowsPageNumber)) {
    // Cut after the bands, so the number stands inside them and above a foot or a bar at the
    // bottom.
    const Rect foot = TakeStrip(room, BarSide::kBottom, kPageNumberHeight);
    ornaments.Add(
        maker.MakeHeadText(RectOf(foot.right - kHeadTextWidth, foot.top, foot.right, foot.bottom),
                           kPageNumberText, true),
        0);
  }
  // The plate and the content are the same rectangle, so the fields' inset is also their distance
  // from the plate's edge.
  ornaments.Area(room, fLook.plate, kGrowsBoth);
  frame.content = room;
  return frame;
}

NewObjects OrnateStyle::DecorateGroup(FormMaker& maker, const GroupExtent& group) const {
  NewObjects objects;
  Ornaments ornaments(maker, objects);
  const Rect& fields = group.fields;
  const int h = Numbers().insetH, v = Numbers().insetV;
  constexpr int kNearly = 3;
  // Lets bands of labels grow with the window when the fields end within 3 of the free area. A
  // group that ends higher may have others below it, which a growing band would run into.
  const bool reachesEnd = fields.bottom + kNearly >= group.area.bottom;
  // Bands and lines need fields in columns. Named groups pass by this and get the box of the base
  // class.
  if (group.name.empty() && maker.Sample().Has(kOneFieldPerRow)) {
    const std::vector<FieldColumn> columns = ColumnsOf(group);
    for (const FieldColumn& column : columns) {
      // Compares addresses, so the loop has to go over the vector by reference. A line that grew
      // in another column than the last would run into its neighbour.
      const uint8_t flags = &column == &columns.back() ? uint8_t{kGrowsHorizontally} : uint8_t{0};
      // The first band reaches past its labels to the edge of the content, one pixel inside: with
      // the area at 22 and an inset of 12 it begins at 11. Later ones begin half an inset before
      // their labels. Without labels `left` equals `fields`, and there is no band.
      const bool isFirst = column.left <= group.area.left + h;
      if (fLook.rows == OrnateLook::Rows::kLabelBand && column.left < column.fields)
        ornaments.Area(RectOf(isFirst ? group.area.left - h + 1 : column.left - h / 2,
                              fields.top - v + 1, column.fields - 4, fields.bottom + v - 1),
                       {.fill = kGroundTone}, reachesEnd ? uint8_t{kGrowsVertically} : uint8_t{0});
      if (fLook.rows != OrnateLook::Rows::kLines) continue;
      // Starts at 1, since the first field has none above it. The line halves the gap: with a
      // `rowGap` of 14, fields that end at 100 and begin at 114 get it at 106.
      for (size_t i = 1; i < column.tops.size(); ++i) {
        const int top = column.tops[i] - Numbers().rowGap / 2 - 1;
        ornaments.Line(RectOf(column.left, top, column.right, top), kLineTone, flags);
      }
    }
  }
  // Negative insets widen the frame to 2 less than the insets of the form: 16 and 12 put it 14 and
  // 10 outside the fields.
  if (fLook.framesLooseFieldsOnPaper && group.name.empty() && maker.Sample().IsOnPaper())
    ornaments.Area(Inset(fields, 2 - h, 2 - v), {.line = kLineTone}, 0);
  AppendObjects(objects, AFormDecorator::DecorateGroup(maker, group));
  return objects;
}

// --- Lists ---

ListFrame OrnateStyle::FrameList(FormMaker& maker, const ListExtent& list) const {
  constexpr int kAroundText = 3;
  const bool isOnPaper = maker.Sample().IsOnPaper();
  ListFrame frame;
  Ornaments ornaments(maker, frame.objects);
  const int width = list.width;
  int y = 0;
  const auto addBar = [&](BarSide side) {
    if (list.bar.side == BarSide::kNone) return;
    frame.band = RectOf(0, y, width, y + list.bar.bounds.bottom + 2 * fLook.barPad);
    frame.bar = Inset(frame.band, Numbers().leftMargin, fLook.barPad);
    // The line of a bar below the rows stands above it, where the last row has its own.
    ornaments.Strip(frame.band, side, fLook.bar);
    y = frame.band.bottom;
  };
  // Bars for the left or right side go below the rows as well, since a list places them just above
  // or below.
  const bool isBarAbove = list.bar.side == BarSide::kTop;
  if (isBarAbove && fLook.barIsOutside) addBar(BarSide::kTop);
  // The room is exactly as high as the head, so after a cut its top is where the list goes on.
  // Without a head y stays, and no gap is left.
  Rect room = RectOf(0, y, width, y + HeightOfHead(maker, fLook.headHeight));
  if (AddHead(maker, fLook, room, frame.objects)) y = room.top;
  if (isBarAbove && !fLook.barIsOutside) addBar(BarSide::kTop);

  if (list.labelHeight > 0) {
    // The extra 1 is for the line that Strip draws on the last pixel row. Labels 12 high at y 40
    // give a strip from 40 to 59, with the text at 43 and the line at 58.
    const Rect strip = RectOf(0, y, width, y + list.labelHeight + 2 * kAroundText + 1);
    ornaments.Strip(strip, BarSide::kTop, fLook.headings);
    frame.labelTop = y + kAroundText;
    y = strip.bottom;
  }
  frame.headerEnd = y;
  // From a header's end at 59, fields 16 high stand from 61 to 77, the hairline at 79, and the row
  // ends at 80.
  frame.fieldTop = y + kAroundText - 1;
  y = frame.fieldTop + list.rowHeight + kAroundText;
  if (!isOnPaper)
    ornaments.Area(RectOf(0, frame.headerEnd, width, y - 1), {.fill = kRowTone},
                   kGrowsHorizontally);
  ornaments.Line(RectOf(0, y - 1, width, y - 1), kHairlineTone, kGrowsHorizontally);
  frame.detailEnd = frame.breakEnd = y;
  if (!isBarAbove) addBar(BarSide::kBottom);
  // The number belongs to the footer, which grows by 19 for it.
  if (isOnPaper && maker.Sample().Has(kShowsPageNumber)) {
    y += kAroundText;
    const int right = width - Numbers().rightMargin;
    ornaments.Add(
        maker.MakeHeadText(RectOf(right - kHeadTextWidth, y, right, y + kPageNumberHeight),
                           kPageNumberText, true),
        0);
    y += kPageNumberHeight;
  }
  frame.footerEnd = y;
  return frame;
}

// A line has one part above the rows and one in each of them. It stands behind the place where
// users drag the edge of its column, which pushes it along.
NewObjects OrnateStyle::DecorateRow(FormMaker& maker, const ListFrame& frame,
                                    std::span<const ListColumn> columns) const {
  NewObjects objects;
  Ornaments ornaments(maker, objects);
  // `columns.back()` below needs at least one column.
  if (columns.empty()) return objects;
  // Without labels FrameList leaves `labelTop` at 0, and the upper part would begin above the
  // form.
  const bool hasLabels =
      std::ranges::any_of(columns, [](const ListColumn& column) { return !IsEmpty(column.label); });
  const auto add = [&](int at, int32_t tone, uint8_t flags) {
    if (hasLabels)
      ornaments.Line(RectOf(at, frame.labelTop - 3, at, frame.headerEnd - 1), tone, flags);
    ornaments.Line(RectOf(at, frame.headerEnd, at, frame.detailEnd - 1), tone, flags);
  };
  // 2 right of the middle is the right edge of the divider that the base class makes. Between
  // fields that end at 100 and begin at 116 the divider covers 106 to 110, and the line stands at
  // 110.
  for (size_t i = 0; i + 1 < columns.size(); ++i)
    add((columns[i].field.right + columns[i + 1].field.left) / 2 + 2, fLook.columnLines, 0);
  add(0, fLook.outline, 0);
  // The right outline takes the last pixel of the margin: a field that ends at 488 and a margin of
  // 12 give 499.
  add(columns.back().field.right + Numbers().rightMargin - 1, fLook.outline, kMovesHorizontally);
  // Added last, so that the dividers lie in front of the lines. On paper there are none, and the
  // lines stand alone.
  AppendObjects(objects, AFormDecorator::DecorateRow(maker, frame, columns));
  return objects;
}

// --- The looks ---

const OrnateLook* FindOrnateLook(int16_t number) {
  constexpr int16_t kSign = 898;
  // Pairs of fill and line. `kUnderlined` has no fill, so a strip with it shows just its inner
  // line.
  constexpr Tones kBand{kBandTone, kLineTone}, kGround{kGroundTone, kLineTone},
      kWhitePlate{kRowTone, kLineTone}, kUnderlined{kNoTone, kLineTone};
  constexpr Rect kMargins{30, 12, 12, 12};
  using Rows = OrnateLook::Rows;
  // Static, because the answer points into it. Members that a look doesn't name keep their
  // defaults, and those it names have to follow the order of their declaration. A new look needs a
  // number of its own, since the search stops at the first match.
  static constexpr OrnateLook kLooks[] = {
      // Bands above and beside the fields, which lie on a white plate.
      {.number = 1,
       .numbers = {.rowGap = 10,
                   .fieldGap = 20,
                   .insetH = 16,
                   .insetV = 16,
                   .groupMargins = kMargins,
                   .columnGap = 9 + 4},
       .edge = 10,
       .ground = kGround,
       .sign = kSign,
       .head = kBand,
       .bar = kBand,
       .sideBand = 36,
       .plate = kWhitePlate,
       .headings = kBand,
       .columnLines = kHairlineTone,
       .outline = kLineTone},
      // As a page of the web: a sign, a title, and all white.
      {.number = 2,
       .numbers = {.rowGap = 10,
                   .fieldGap = 20,
                   .insetH = 20,
                   .insetV = 14,
                   .groupMargins = kMargins,
                   .columnGap = 14},
       .ground = {.fill = kRowTone},
       .headHeight = 50,
       .sign = kSign,
       .head = {kRowTone, kLineTone},
       .bar = {.fill = kGroundTone},
       .headings = {kRowTone, kLineTone},
       .columnLines = kLineTone,
       .outline = kLineTone},
      // Labels stand on a band of their own.
      {.number = 3,
       .numbers = {.rowGap = 10,
                   .fieldGap = 20,
                   .insetH = 12,
                   .insetV = 12,
                   .groupMargins = kMargins,
                   .columnGap = 13},
       .headHeight = 40,
       .head = kBand,
       .bar = {.fill = kBandTone},
       .plate = {.line = kLineTone},
       .rows = Rows::kLabelBand,
       .headings = {kGroundTone, kLineTone},
       .columnLines = kLineTone,
       .outline = kLineTone},
      // Plates with lines between the fields.
      {.number = 4,
       .numbers = {.rowGap = 14,
                   .fieldGap = 24,
                   .insetH = 20,
                   .insetV = 20,
                   .groupMargins = kMargins,
                   .columnGap = 14,
                   .leftMargin = 20,
                   .rightMargin = 20},
       .edge = 10,
       .ground = {.fill = kBandTone},
       .sign = kSign,
       .head = kWhitePlate,
       .plate = kGround,
       .rows = Rows::kLines,
       .headings = kBand,
       .columnLines = kHairlineTone},
      // A frame around everything, and lists in a frame of their own.
      {.number = 5,
       .numbers = {.rowGap = 10,
                   .fieldGap = 20,
                   .insetH = 15,
                   .insetV = 15,
                   .groupMargins = kMargins,
                   .columnGap = 14},
       .edge = 10,
       .ground = kGround,
       .headHeight = 32,
       .head = kUnderlined,
       .headings = {kGroundTone, kLineTone},
       .columnLines = kHairlineTone,
       .outline = kLineTone},
      // A frame alone.
      {.number = 6,
       .numbers = {.rowGap = 10,
                   .fieldGap = 20,
                   .insetH = 15,
                   .insetV = 15,
                   .groupMargins = kMargins,
                   .columnGap = 13},
       .edge = 10,
       .ground = {.line = kLineTone},
       .headHeight = 32,
       .head = kUnderlined,
       .headings = kUnderlined},
      // White titles on a strong band, and a strip of the same below.
      {.number = 7,
       .numbers = {.rowGap = 10,
                   .fieldGap = 20,
                   .insetH = 15,
                   .insetV = 15,
                   .groupMargins = kMargins,
                   .columnGap = 15},
       .headHeight = 36,
       .head = {.fill = kStrongTone},
       .footBand = 8,
       .headings = kUnderlined,
       .columnLines = kHairlineTone},
      // Buttons on a band at the edge, as tool bars stand.
      {.number = 10,
       .numbers = {.rowGap = 9,
                   .fieldGap = 15,
                   .insetH = 16,
                   .insetV = 12,
                   .groupMargins = kMargins,
                   .columnGap = 12,
                   .leftMargin = 15,
                   .rightMargin = 15},
       .headHeight = 34,
       .head = {.fill = kGroundTone},
       .barIsOutside = true,
       .bar = kBand,
       .plate = {.fill = kGroundTone},
       .framesLooseFieldsOnPaper = true,
       .headings = kBand,
       .columnLines = kHairlineTone,
       .outline = kLineTone},
      // The same with more room, in a paler tone.
      {.number = 11,
       .numbers = {.rowGap = 10,
                   .fieldGap = 15 + 9,
                   .insetH = 23,
                   .insetV = 16,
                   .groupMargins = kMargins,
                   .columnGap = 20,
                   .leftMargin = 24,
                   .rightMargin = 24},
       .headHeight = 34,
       .head = {.fill = kRowTone},
       .barPad = 14,
       .barIsOutside = true,
       .bar = kGround,
       .plate = {.fill = kRowTone},
       .headings = kGround,
       .columnLines = kHairlineTone},
  };
  // The place in the table doesn't matter, and numbers may have gaps: 8 finds nothing, and
  // NewFormDecorator then takes Plain.
  const auto* look = std::ranges::find(kLooks, number, &OrnateLook::number);
  return look == std::end(kLooks) ? nullptr : look;
}

}  // namespace zv
