/*
 * Lets the user edit the borders of the selected cells of a report in a dialog. EditReportBorders
 * first folds the lines of the cells into one set of six places, four outer and two inner, and
 * marks a place as mixed where cells disagree. The dialog changes that set through check boxes,
 * buttons, a list of line kinds and a colour menu, and a viewer redraws it after a change. When
 * the dialog is accepted, the set is spread over the same cells again, and places still mixed
 * leave the cells as they were. SelectedBorders does the walk in both directions, so reading and
 * writing agree on which line is which.
 */
#include <algorithm>
#include <array>
#include <string>

#include "report/builder/builder_commands.h"
#include "report/builder/report_dialogs.h"
#include "report/outputs/report_text.h"
#include "resources/report/reports.h"
#include "toolbox/controls/dialogs/dialog.h"
#include "toolbox/controls/menus/chooser.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/system/host/system_services.h"
#include "toolbox/views/areas/area_view.h"

namespace zv {
namespace {

// The chooser is constructed with this command, and the plug-ins of the dialog create it too.
constexpr int32_t kLineChosen = 100;  // command

// --- The kinds of lines ---

class CQRBorderChooser final : public VChooser {
 public:
  // Items count from 1 and kinds from 0, so the item of a kind is the kind plus 1 and there is one
  // item more than the number of the last kind. The hairline is selected at the start, and the
  // list may not become empty.
  explicit CQRBorderChooser(VView* parent) : VChooser(parent, 110, 25, kLineChosen, 0) {
    SetMayBeEmpty(false);
    SetItemCount(kQRThickLine + 1);
    SelectItem(kQRHairline + 1, false);
  }

  // Without the lower bound, an index of 0 would give -1, which becomes 255 as a byte.
  uint8_t GetKind() const { return static_cast<uint8_t>(std::max(GetSelectedIndex() - 1, 0)); }
  void SetColour(int32_t colour) {
    fColour = colour;
    Refresh(Redraw::kLater);
  }

 private:
  // The first kinds are written as words, the others drawn as a sample in the current colour.
  void DrawCell(VPainter& painter, int32_t item, bool isSelected) override {
    constexpr int32_t kSelectedGround = 0xFFEBD6, kWidth = 110, kHeight = 25;
    if (isSelected) {
      painter.SetFillPattern(kPatternSolid);
      painter.SetFillColor(kSelectedGround);
      painter.PaintRectCoords(0, 0, kWidth, kHeight);
    }
    const int32_t kind = item - 1;
    if (kind <= kQRThinLine) {  // on the screen they would look alike
      // Indexed by kind, so the names must keep the order of the kinds.
      constexpr TextId kNames[] = {kNoLineText, kHairLineText, kThinLineText};
      QRDrawTextInBox(painter, {}, TextOf(kNames[kind]), kQRPlaceCenter,
                      {5, 5, kWidth - 10, kHeight - 6});
      return;
    }
    // The sample is the top border of a flat box, which gives a single line: it starts at 10, 12
    // and is 90 wide. It goes through the same drawing function as the viewer.
    QRBorderSet line;
    line[kQRTop] = {.kind = static_cast<uint8_t>(kind), .color = fColour};
    QRDrawBorders(painter, line, {10, kHeight / 2, kWidth - 20, 1});
  }

  int32_t fColour = 0;
};

// --- How they look ---

class CQRBorderViewer final : public VFrame {
 public:
  explicit CQRBorderViewer(VView* parent) : VFrame(parent) {}

  // The viewer keeps a copy of the set, so later changes show up after another call.
  void Show(const QRBorderSet& borders, bool hasColumns, bool hasRows) {
    fBorders = borders;
    fHasColumns = hasColumns;
    fHasRows = hasRows;
    Refresh(Redraw::kLater);
  }

  void Draw(VPainter& painter) override {
    constexpr int32_t kMargin = 16, kWhite = 0xFFFFFF, kCorner = 0xC0C0C0;
    painter.SetFillPattern(kPatternSolid);
    painter.SetFillColor(kWhite);
    painter.PaintRectCoords(0, 0, fWidth, fHeight);
    // Two columns or rows are enough to show an inner line. Without inner lines in a direction,
    // one cell fills it.
    const int32_t columns = fHasColumns ? 2 : 1, rows = fHasRows ? 2 : 1;
    // With a width of 200 and two columns, a cell is (200 - 32) / 2 = 84 wide, and the marks stand
    // at 16, 100 and 184.
    const int32_t width = (fWidth - 2 * kMargin) / columns, height = (fHeight - 2 * kMargin) / rows;
    painter.SetLinePattern(kPatternSolid);
    painter.SetLineColor(kCorner);
    // There is one more corner than there are cells in each direction, hence the "<=". The marks
    // come before the cells, so that the borders lie on top of them.
    for (int32_t column = 0; column <= columns; ++column) {
      for (int32_t row = 0; row <= rows; ++row) {
        const int32_t x = kMargin + column * width, y = kMargin + row * height;
        painter.DrawLine(x - 5, y, x + 5, y);
        painter.DrawLine(x, y - 5, x, y + 5);
      }
    }
    for (int32_t column = 0; column < columns; ++column)
      for (int32_t row = 0; row < rows; ++row)
        DrawCell(painter, column == 0, column + 1 == columns, row == 0, row + 1 == rows,
                 {kMargin + column * width, kMargin + row * height, width, height});
  }

 private:
  // An edge at the outside of the sample takes the outer line, an edge between two cells the inner
  // one. Neighbours draw their common edge twice, but with the same line. In a sample of one
  // column both isLeft and isRight hold, so the inner vertical line is not used.
  void DrawCell(VPainter& painter, bool isLeft, bool isRight, bool isTop, bool isBottom,
                const VRect& box) const {
    constexpr int32_t kGrey = 0xD0D0D0;
    QRBorderSet shown;
    shown[kQRLeft] = fBorders[isLeft ? kQRLeft : kQRInnerVertical];
    shown[kQRRight] = fBorders[isRight ? kQRRight : kQRInnerVertical];
    shown[kQRTop] = fBorders[isTop ? kQRTop : kQRInnerHorizontal];
    shown[kQRBottom] = fBorders[isBottom ? kQRBottom : kQRInnerHorizontal];
    // A mixed place has no single look to draw, so a thick grey line stands for it.
    for (QRBorderLine& line : shown.lines)
      if (line.kind == kQRMixedLine) line = {.kind = kQRThickLine, .color = kGrey};
    QRDrawBorders(painter, shown, box);
  }

  QRBorderSet fBorders;
  bool fHasColumns = true, fHasRows = true;
};

// --- The dialog ---

constexpr std::array<const char*, kQRBorderPlaces> kBoxes = {"chkLeft", "chkVInner", "chkRight",
                                                             "chkTop",  "chkHInner", "chkBottom"};

// The set being edited is the public member shown, which the caller reads after Open. The set as
// it came stays in fBefore for the Restore button.
class CQRCellBorderDialog final : public VDialZv {
 public:
  CQRCellBorderDialog(const QRBorderSet& borders, bool hasColumns, bool hasRows)
      : VDialZv(nullptr, "NQR Borders"),
        shown(borders),
        fBefore(borders),
        fHasColumns(hasColumns),
        fHasRows(hasRows) {}

  QRBorderSet shown;

 private:
  // Called for the areas of the form: vChooser becomes the list of kinds, another name the viewer.
  // The viewer gets its borders here, because it may not have existed at an earlier ShowBorders.
  VPlugIn* NewAreaObject(const VString& area, const AreaPlace& place) override {
    auto* view = new VPlugIn(place, this);
    view->CreateCommand(kLineChosen, VStr<1>());
    if (area.EqualsCString("vChooser")) {
      fChooser = new CQRBorderChooser(view);
      view->SetContentView(fChooser);
      view->SetActive(true);
    } else {
      fViewer = new CQRBorderViewer(view);
      view->SetContentView(fViewer);
      ShowBorders();
    }
    return view;
  }

  bool Loaded() override {
    FillArrayFromResource("arColors", "STR#"_4, kBorderColourTexts.list);
    // The first colour of the menu matches the initial fColour, 0.
    SetLongByName("arColors", 1);
    // Inner lines exist only between cells, so their controls are disabled when the selection is a
    // single column or row.
    EnableVariable("chkVInner", fHasColumns);
    EnableVariable("chkHInner", fHasRows);
    EnableVariable("bColumn", fHasColumns);
    EnableVariable("bRow", fHasRows);
    EnableVariable("bAll", fHasColumns || fHasRows);
    ShowBorders();
    return true;
  }

  // Brings the check boxes and the viewer in line with shown. The names in kBoxes must follow the
  // order of the border places, since both are indexed by the same number.
  void ShowBorders() {
    for (int place = 0; place < kQRBorderPlaces; ++place) {
      const uint8_t kind = shown[place].kind;
      // A box has three states: 2 for mixed, 1 for a line of some kind, 0 for none.
      SetLongByName(kBoxes[static_cast<size_t>(place)],
                    kind == kQRMixedLine ? 2 : kind != kQRNoLine);
    }
    if (fViewer) fViewer->Show(shown, fHasColumns, fHasRows);
  }

  // Without a chooser the hairline is used, the kind the chooser itself starts with.
  QRBorderLine ChosenLine() const {
    return {.kind = fChooser ? fChooser->GetKind() : uint8_t{kQRHairline}, .color = fColour};
  }

  // Sets the six places at once. Those not named are cleared, so an empty list removes the whole
  // border and a button for the outer lines also takes away the inner ones.
  void SetAll(std::initializer_list<QRBorderPlace> places) {
    for (int place = 0; place < kQRBorderPlaces; ++place)
      shown[place] =
          std::ranges::find(places, place) != places.end() ? ChosenLine() : QRBorderLine();
  }

  void ChooseColour() {
    constexpr int32_t kColours[] = {0x000000, 0xFF0000, 0x00A000, 0xFFFF00,
                                    0x0000FF, 0xFF00FF, 0x00FFFF, 0xFFFFFF};
    const int32_t chosen = GetLongByName("arColors");
    auto colour = static_cast<uint32_t>(fColour);
    // The menu counts from 1, so choice 2 takes kColours[1]. A choice beyond the table opens the
    // system's picker; if that is cancelled, the colour stays as it was. The low 24 bits are kept.
    if (chosen >= 1 && chosen <= std::ssize(kColours))
      fColour = kColours[chosen - 1];
    else if (VSystem::PickColor(colour))
      fColour = static_cast<int32_t>(colour & 0xFFFFFF);
    if (fChooser) fChooser->SetColour(fColour);
  }

  void ObjectHit(const VString& object, int16_t) override {
    const auto is = [&](const char* name) { return object.EqualsCString(name); };
    // A new colour does not alter lines already set. It shows in the chooser and is used for the
    // lines set after it.
    if (is("arColors")) return ChooseColour();
    if (is("bRestore")) shown = fBefore;
    if (is("bNone")) SetAll({});
    if (is("bBottom")) SetAll({kQRBottom});
    if (is("bBorder")) SetAll({kQRLeft, kQRTop, kQRRight, kQRBottom});
    if (is("bColumn")) SetAll({kQRLeft, kQRTop, kQRRight, kQRBottom, kQRInnerVertical});
    if (is("bRow")) SetAll({kQRLeft, kQRTop, kQRRight, kQRBottom, kQRInnerHorizontal});
    if (is("bAll"))
      SetAll({kQRLeft, kQRTop, kQRRight, kQRBottom, kQRInnerVertical, kQRInnerHorizontal});
    for (int place = 0; place < kQRBorderPlaces; ++place) {
      const char* box = kBoxes[static_cast<size_t>(place)];
      // The box already has its new value here. A value of 1 puts the chosen line in its place,
      // any other clears it.
      if (is(box)) shown[place] = GetLongByName(box) == 1 ? ChosenLine() : QRBorderLine();
    }
    ShowBorders();
  }

  const QRBorderSet fBefore;
  const bool fHasColumns, fHasRows;
  int32_t fColour = 0;
  CQRBorderChooser* fChooser = nullptr;  // both end with the form
  CQRBorderViewer* fViewer = nullptr;
};

// The set of a selection, whose outer lines are those of its outer cells.
struct SelectedBorders {
  int32_t firstColumn, lastColumn, firstRow, lastRow;

  // A first column or row of 0 stands for the whole width or height. In a list of five columns, it
  // gives columns 1 to 5. A cross table counts as three by three.
  static SelectedBorders Of(const QRArea& area) {
    const QRSelection& selection = area.selection;
    const bool isCrossTable = area.report.kind == CQR_Document::kCrossTable;
    const int32_t columns = isCrossTable ? 3 : area.report.CountColumns(),
                  rows = isCrossTable ? 3 : QRCountGridRows(area.report) - 1;
    return {std::max(selection.firstColumn, 1),
            selection.firstColumn == 0 ? columns : selection.lastColumn,
            std::max(selection.firstRow, 1), selection.firstRow == 0 ? rows : selection.lastRow};
  }
  // Which line of the selection a cell's own line is.
  int PlaceIn(int place, int32_t column, int32_t row) const {
    // With columns 2 to 4 selected, both sides of a cell in column 3 are the inner vertical line,
    // while the left side of column 2 and the right side of column 4 stay outer lines.
    if (place == kQRLeft && column > firstColumn) return kQRInnerVertical;
    if (place == kQRRight && column < lastColumn) return kQRInnerVertical;
    if (place == kQRTop && row > firstRow) return kQRInnerHorizontal;
    if (place == kQRBottom && row < lastRow) return kQRInnerHorizontal;
    return place;
  }
  // The visitor gets a reference to the cell's own line, so the same walk serves for reading and
  // for writing.
  template <class Visit>
  void ForEach(QRArea& area, const Visit& visit) const {
    for (int32_t column = firstColumn; column <= lastColumn; ++column) {
      for (int32_t row = firstRow; row <= lastRow; ++row) {
        // In a cross table the row is the line itself; in other reports it has to be looked up.
        const int line =
            area.report.kind == CQR_Document::kCrossTable ? row : QRLineOfRow(area.report, row);
        // Columns count from 1 here and from 0 in LookAt. A cell without a look is passed over.
        if (QRLook* look = area.report.LookAt(column - 1, line))
          for (const int place : {kQRLeft, kQRRight, kQRTop, kQRBottom})
            visit(look->borders[place], PlaceIn(place, column, row));
      }
    }
  }
};

}  // namespace

bool EditReportBorders(QRArea& area) {
  const SelectedBorders selected = SelectedBorders::Of(area);
  QRBorderSet borders;
  std::array<bool, kQRBorderPlaces> isKnown{};
  selected.ForEach(area, [&](const QRBorderLine& line, int place) {
    bool& known = isKnown[static_cast<size_t>(place)];
    // The first line seen at a place is taken as it is, and a different one later makes the place
    // mixed. It then stays mixed, because a mixed entry differs from the cells' lines that follow.
    // An inner line is fed from both neighbours: the right side of one cell and the left side of
    // the next must agree.
    if (known && borders[place] != line) borders[place] = {.kind = kQRMixedLine};
    if (!known) borders[place] = line;
    known = true;
  });
  CQRCellBorderDialog dialog(borders, selected.lastColumn > selected.firstColumn,
                             selected.lastRow > selected.firstRow);
  // Until here the report has only been read, so a cancelled dialog leaves nothing to take back.
  if (!dialog.Open()) return false;
  selected.ForEach(area, [&](QRBorderLine& line, int place) {
    // A place the user left mixed is skipped, so the cells keep their different lines there.
    if (dialog.shown[place].kind != kQRMixedLine) line = dialog.shown[place];
  });
  // Reported once, after the last line is written, so that the edit makes a single change under
  // one name.
  area.Changed(ReportCommandName(kQRBorders));
  return true;
}

}  // namespace zv
