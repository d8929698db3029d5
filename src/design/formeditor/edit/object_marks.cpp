/*
 * Draws small filled boxes with a letter, a number or arrows above an object, one for each
 * requested mark that applies to it. DrawObjectMarks sets font and colours for the time of the
 * call, builds a MarkRow at the object's corner and adds the marks from left to right. The columns
 * of a list box get rows of their own first. A MarkRow remembers where the next box goes, so the
 * order of the Add calls is the order on screen.
 */
#include "design/formeditor/edit/object_marks.h"

#include <algorithm>
#include <string>

#include "design/formeditor/editor_options.h"
#include "design/formeditor/listbox/columns.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "toolbox/graphics/geometry/shapes.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/port_help.h"

namespace zv {
namespace {

constexpr int16_t kSide = 12;
constexpr RGBColor kGround{0x3000, 0x6000, 0xA000};

// From the left to the right, above the object.
class MarkRow {
 public:
  // The row starts 12 above the corner, so its boxes end just over the object.
  explicit MarkRow(Point corner) : fH(corner.h), fV(corner.v - kSide) {
    constexpr int16_t kFont = 1, kSize = 9;
    SetTextFont(kFont);
    TextSize(kSize);
    TextFace(kFaceBold);
    PenNormal();
  }

  void AddText(const std::string& text) {
    constexpr int kBaseline = 9, kMargin = 2;
    const PStr<255> shown(text);
    const int width = StringWidth(shown);
    AddBox(std::max<int>(kSide, width + 2 * kMargin));
    // AddBox has already moved fH past the box, so the text is centred from the right edge. With a
    // box from 100, 12 wide, and text 7 wide, fH is 112 and the text starts at 112 - 19 / 2 = 103.
    MoveTo(ClampToPort(fH - (fBox + width) / 2), ClampToPort(fV + kBaseline));
    DrawString(shown);
  }

  // A line with a head where the object grows, an arrow where it moves.
  void AddResizing(uint8_t flags) {
    // Growing wins where a direction has both bits: the line then has two heads, for moving alone
    // it has one.
    const bool across = flags & (kMovesHorizontally | kGrowsHorizontally);
    const bool down = flags & (kMovesVertically | kGrowsVertically);
    if (!across && !down) return;
    AddBox(kSide);
    const int left = fH - fBox + 2, right = fH - 3, top = fV + 2, bottom = fV + kSide - 3;
    const int h = (left + right) / 2, v = (top + bottom) / 2;
    if (across) Arrow(left, v, right, v, flags & kGrowsHorizontally);
    if (down) Arrow(h, top, h, bottom, flags & kGrowsVertically);
  }

 private:
  static void Line(int fromH, int fromV, int toH, int toV) {
    MoveTo(ClampToPort(fromH), ClampToPort(fromV));
    LineTo(ClampToPort(toH), ClampToPort(toV));
  }
  static void Arrow(int fromH, int fromV, int toH, int toV, bool hasTwoHeads) {
    constexpr int kHead = 2;
    // One of dh and dv is 2 and the other 0, by the direction of the line. For a line from 102 to
    // 109 across, the strokes of the head start at 107, 2 above and 2 below it.
    const int dh = fromV == toV ? kHead : 0, dv = kHead - dh;
    Line(fromH, fromV, toH, toV);
    Line(toH - dh - dv, toV - dv - dh, toH, toV);
    Line(toH - dh + dv, toV - dv + dh, toH, toV);
    if (!hasTwoHeads) return;
    Line(fromH + dh - dv, fromV + dv - dh, fromH, fromV);
    Line(fromH + dh + dv, fromV + dv + dh, fromH, fromV);
  }

  void AddBox(int width) {
    // Painted 1 less than the width and height it takes up, which leaves a gap before the next
    // box. These colours are for the box alone; the letters need the white that DrawObjectMarks
    // has set.
    const StPortColors ground(kGround, kWhiteRGB);
    const Rect box{ClampToPort(fV), ClampToPort(fH), ClampToPort(fV + kSide - 1),
                   ClampToPort(fH + width - 1)};
    PaintRect(&box);
    fBox = width;
    fH += width;
  }

  // Left edge of the next box, top of the row, and width of the last box.
  int fH, fV, fBox = 0;
};

int16_t StyleOf(const LayoutObject& object) {
  if (const auto* text = dynamic_cast<const StaticTextObject*>(&object)) return text->styleSheet;
  const auto* control = dynamic_cast<const EditableObject*>(&object);
  return control ? control->styleSheet : int16_t{-1};
}

// Inside their headers, since those of the box stand above them.
void DrawColumnMarks(const VLayoutGrid& box, uint8_t marks, Point corner) {
  // Column places and bounds are both in the form's coordinates, so their difference is added to
  // the corner. With the box at 50 in the form and 20 in the port, a column at 130 gets its row at
  // 100. Adding kSide cancels the step upwards that MarkRow takes.
  for (const ColumnPlace& place : PlacesOfColumns(box, false)) {
    const GridColumn& column = *FindColumn(box, place.column);
    MarkRow row(
        {ClampToPort(corner.v + kSide), ClampToPort(corner.h + place.left - box.bounds.left)});
    if (marks & kMethodMark && column.objectMethod != 0) row.AddText("M");
    if (marks & kTipMark && column.header.helpTip.tip != 0) row.AddText("?");
    if (marks & kFilterMark && !column.filter.IsEmpty()) row.AddText("F");
    if (marks & kStyleMark && column.font.styleSheet > 0) row.AddText("S");
  }
}

}  // namespace

void DrawObjectMarks(const LayoutObject& object, uint8_t marks, int64_t order, Point corner) {
  const FontSaver font;
  const StPortColors colours(kWhiteRGB, kGround);
  const auto* box = dynamic_cast<const VLayoutGrid*>(&object);
  if (box) DrawColumnMarks(*box, marks, corner);
  MarkRow row(corner);
  if (marks & kResizingMark) row.AddResizing(object.resizeFlags);
  if (marks & kLayerMark) row.AddText(std::to_string(object.layer + 1));
  const std::vector<int16_t> methods = object.GetMethods();  // behind the first: of columns
  if (marks & kMethodMark && !methods.empty() && methods.front() != 0) row.AddText("M");
  const auto* control = dynamic_cast<const EditableObject*>(&object);
  if (marks & kTipMark && control && control->helpTip.tip != 0) row.AddText("?");
  if (marks & kOrderMark && order > 0) row.AddText(std::to_string(order));
  if (marks & kFilterMark && control && control->entry && !control->entry->filter.IsEmpty())
    row.AddText("F");
  if (marks & kStyleMark && StyleOf(object) != -1) row.AddText("S");
  const auto* variable = dynamic_cast<const VarObject*>(&object);
  if (marks & kActionMark && variable && variable->standardAction != 0) row.AddText("A");
}

}  // namespace zv
