/*
 * Lays out the plain style around the fields of a form, and picks the decorator that a recipe asks
 * for. Frames are worked out by taking room away step by step, for the buttons and for the head,
 * until the rest is answered as the content of a page or as heights down a list. DecorateRow reads
 * the heights that FrameList has set, so the frame has to be made first. Objects are added from
 * the back to the front, which makes the order of the calls the order of drawing.
 */
#include "design/wizard/styles/form_decorator.h"

#include <algorithm>

#include "design/wizard/styles/ornate_style.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {
namespace {

constexpr int kTitleHeight = 24, kBelowTitle = 8, kHeadTextWidth = 120;

Rect RectOf(int left, int top, int right, int bottom) {
  return {ClampToPort(top), ClampToPort(left), ClampToPort(bottom), ClampToPort(right)};
}

// Drops null, so that an absent title or text leaves no hole in the list.
void Append(NewObjects& objects, std::unique_ptr<LayoutObject> object) {
  if (object) objects.push_back(std::move(object));
}

// The title at the left of a line, the texts of the head at its right. Answers where it ends.
int MakeHead(FormMaker& maker, const Rect& line, NewObjects& objects) {
  const AFormSample& sample = maker.Sample();
  // Falls with each text that is placed, so that the next one and at last the title end left of
  // it. With a line from 20 to 480 the first text gets 360 to 480; if it keeps that width, the
  // next one ends at 352.
  int right = line.right;
  const size_t before = objects.size();
  const auto add = [&](int16_t action) {
    auto text = maker.MakeHeadText(
        RectOf(std::max<int>(right - kHeadTextWidth, line.left), line.top, right, line.bottom),
        action, true);
    if (!text) return;
    // Texts keep their distance from the right edge of the window while the title grows by as
    // much, so they don't run into each other.
    if (!sample.IsOnPaper()) text->resizeFlags = kMovesHorizontally;
    right = text->bounds.left - kBelowTitle;
    Append(objects, std::move(text));
  };
  if (const int16_t date = DateTextOfHead(sample)) add(date);
  if (!sample.IsOnPaper())
    for (const int16_t text : HeadTexts(sample))
      if (text != kPageOfPagesText) add(text);  // buttons tell that there are more
  auto title = maker.MakeTitle(RectOf(line.left, line.top, right, line.bottom));
  if (title && !sample.IsOnPaper()) title->resizeFlags = kGrowsHorizontally;
  Append(objects, std::move(title));
  // The unchanged top tells callers that there is no head, and that its room stays with the
  // fields.
  return objects.size() == before ? line.top : line.bottom + kBelowTitle;
}

}  // namespace

PageFrame AFormDecorator::FramePage(FormMaker& maker, const Rect& page,
                                    const BarExtent& bar) const {
  constexpr int kPageNumberHeight = 16;
  PageFrame frame{.content = page};
  Append(frame.objects, maker.MakeBackground(page));
  const int h = fNumbers.insetH, v = fNumbers.insetV;
  const int width = bar.bounds.right, height = bar.bounds.bottom;
  Rect& content = frame.content;
  // The buttons keep the inset from the page's edge, and the content begins right at their other
  // side. The inset of the fields within the content then makes the gap between both.
  switch (bar.side) {
    case BarSide::kNone: break;
    case BarSide::kTop:
      frame.bar = RectOf(page.left + h, page.top + v, page.right - h, page.top + v + height);
      content.top = frame.bar.bottom;
      break;
    case BarSide::kBottom:
      frame.bar = RectOf(page.left + h, page.bottom - v - height, page.right - h, page.bottom - v);
      content.bottom = frame.bar.top;
      break;
    case BarSide::kLeft:
      frame.bar = RectOf(page.left + h, page.top + v, page.left + h + width, page.bottom - v);
      content.left = frame.bar.right;
      break;
    case BarSide::kRight:
      frame.bar = RectOf(page.right - h - width, page.top + v, page.right - h, page.bottom - v);
      content.right = frame.bar.left;
      break;
  }
  // Measured after the bar is cut off, so a bar above pushes the head down and one at a side
  // narrows it.
  const Rect line = RectOf(content.left + h, content.top + v, content.right - h,
                           content.top + v + HeightOfHead(maker, kTitleHeight));
  // The fields are inset by `v` within the content, hence it is taken off here. With a page from
  // 0, an inset of 20 and a head of 24, the line ends at 44, MakeHead answers 52 and the content
  // begins at 32, which puts the fields at 52.
  if (const int end = MakeHead(maker, line, frame.objects); end > line.top)
    content.top = ClampToPort(end - v);
  if (maker.Sample().IsOnPaper() && maker.Sample().Has(kShowsPageNumber)) {
    Append(frame.objects, maker.MakeHeadText(RectOf(page.right - h - kHeadTextWidth,
                                                    page.bottom - v - kPageNumberHeight,
                                                    page.right - h, page.bottom - v),
                                             kPageNumberText, true));
    content.bottom = ClampToPort(content.bottom - kPageNumberHeight);
  }
  return frame;
}

ListFrame AFormDecorator::FrameList(FormMaker& maker, const ListExtent& list) const {
  constexpr int kAboveText = 3, kAroundRow = 2, kAroundBar = 8, kPageNumberHeight = 16;
  const bool isOnPaper = maker.Sample().IsOnPaper();
  const int width = list.width, right = width - fNumbers.rightMargin, left = fNumbers.leftMargin;
  ListFrame frame;
  int y = 0;
  const auto placeBar = [&] {
    frame.bar = RectOf(left, y + kAroundBar, right, y + kAroundBar + list.bar.bounds.bottom);
    y = frame.bar.bottom + kAroundBar;
  };
  const bool hasBar = list.bar.side != BarSide::kNone;
  const bool isBarAbove = list.bar.side == BarSide::kTop;
  if (hasBar && isBarAbove) placeBar();
  const int top = y + kBelowTitle / 2;  // as much room above the title as below it
  const int headEnd = MakeHead(
      maker, RectOf(left, top, right, top + HeightOfHead(maker, kTitleHeight)), frame.objects);
  if (headEnd > top) y = headEnd - kBelowTitle / 2;

  const auto addLine = [&](int at, int32_t colour) {
    auto line = maker.MakeLine(RectOf(0, at, width, at), colour);
    if (!isOnPaper) line->resizeFlags = kGrowsHorizontally;
    frame.objects.push_back(std::move(line));
  };
  constexpr int32_t kHeadLineTone = 0xB0B0B0;
  if (list.labelHeight > 0) {
    frame.labelTop = y + kAboveText;
    y = frame.labelTop + list.labelHeight + kAroundRow;
    // The line takes the last pixel row of the header, so it shows once. Labels 12 high at y 32
    // stand at 35, with the line at 49 and the header's end at 50.
    addLine(y++, kHeadLineTone);
  }
  frame.headerEnd = y;
  frame.fieldTop = y + kAroundRow;
  y = frame.fieldTop + list.rowHeight + kAroundRow;
  // The ground stops at the hairline, the last pixel row of a row. From a header's end at 50,
  // fields 16 high stand at 52, the hairline at 69, and the row ends at 70.
  if (!isOnPaper) {
    auto ground = maker.MakeRect(RectOf(0, frame.headerEnd, width, y - 1), kRowTone);
    ground->resizeFlags = kGrowsHorizontally;
    frame.objects.push_back(std::move(ground));
  }
  addLine(y - 1, kHairlineTone);
  frame.detailEnd = frame.breakEnd = y;
  if (hasBar && !isBarAbove) placeBar();
  if (isOnPaper && maker.Sample().Has(kShowsPageNumber)) {
    y += kAroundBar;
    Append(frame.objects,
           maker.MakeHeadText(RectOf(right - kHeadTextWidth, y, right, y + kPageNumberHeight),
                              kPageNumberText, true));
    y += kPageNumberHeight;
  }
  frame.footerEnd = y;
  return frame;
}

NewObjects AFormDecorator::DecorateRow(FormMaker& maker, const ListFrame& frame,
                                       std::span<const ListColumn> columns) const {
  constexpr int kAboveText = 3, kHalf = 2;  // wide enough to be hit
  NewObjects dividers;
  if (maker.Sample().IsOnPaper()) return dividers;
  // Written as `i + 1`, since `size() - 1` would wrap around without columns. Fields that end at
  // 100 and begin at 116 give a divider from 106 to 110.
  for (size_t i = 0; i + 1 < columns.size(); ++i) {
    const int middle = (columns[i].field.right + columns[i + 1].field.left) / 2;
    const int top = frame.labelTop > 0 ? frame.labelTop - kAboveText : frame.headerEnd;
    dividers.push_back(maker.MakeDivider(
        RectOf(middle - kHalf, top, middle + kHalf, frame.detailEnd), static_cast<int16_t>(i + 1)));
  }
  return dividers;
}

NewObjects AFormDecorator::DecorateGroup(FormMaker& maker, const GroupExtent& group) const {
  NewObjects objects;
  if (group.name.empty()) return objects;
  const Rect &fields = group.fields, &margins = fNumbers.groupMargins;
  objects.push_back(
      maker.MakeGroupBox(RectOf(fields.left - margins.left, fields.top - margins.top,
                                fields.right + margins.right, fields.bottom + margins.bottom),
                         group.name));
  return objects;
}

int32_t HeightOfHead(const FormMaker& maker, int32_t usual) {
  // A title that measures 30 asks for 34, which wins over a usual 24.
  constexpr int32_t kAroundTitle = 4;
  if (!maker.Sample().Has(kWithTitle)) return usual;
  return std::max(usual, MeasureText("0", maker.Style(kTitleElement)).height + kAroundTitle);
}

std::unique_ptr<AFormDecorator> NewFormDecorator(const AFormSample& sample) {
  // The look lies in a static table, so the decorator may outlive this call without losing it.
  if (const OrnateLook* look = FindOrnateLook(sample.decorator))
    return std::make_unique<OrnateStyle>(*look);
  StyleNumbers plain;
  if (sample.IsOnPaper()) {
    // On paper plain fields reach to the edges of the area they are given; gaps and group margins
    // stay.
    plain.insetH = plain.insetV = plain.leftMargin = plain.rightMargin = 0;
  }
  return std::make_unique<AFormDecorator>(plain);
}

}  // namespace zv
