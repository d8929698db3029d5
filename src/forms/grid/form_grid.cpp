/*
 * Joins the parts of a list box in a form: the rows, a header for each column, the methods of
 * columns and the view that shows it all. Report sends events to form methods, which may change
 * the arrays or end the list box, so methods such as Click hold an ObjectGuard and ask it before
 * they go on. BindColumns comes before SyncWithArrays when the list box is attached, prepared or
 * printed. SyncWithArrays then brings headers, sort marks and rows in line with the variables, and
 * RefreshValue redraws if anything has changed.
 */
#include "forms/grid/form_grid.h"

#include <algorithm>
#include <utility>

#include "forms/grid/form_grid_view.h"
#include "forms/look/edges.h"
#include "forms/model/runtime/form_context.h"
#include "forms/model/runtime/form_window.h"

namespace zv {
namespace {

VariableRef SelectionOf(const ListBoxRecord& box) {
  VariableRef variable;
  variable.name = box.variable;
  variable.scope = box.scope;
  return variable;
}

}  // namespace

// The method of a column. Events of its header have the header's variable as the current object.
class VFormGrid::ColumnScript final : public VSubObjectScriptRef {
 public:
  explicit ColumnScript(const GridColumn& column)
      : VSubObjectScriptRef(column.variable.name, column.objectMethod, column.eventMask,
                            column.variable),
        fHeader(column.header.variable) {}

  // For the two header events the method sees the header's variable; all others keep the answer of
  // the base class. Report makes the same distinction, so a new header event has to be added in
  // both places.
  std::optional<VariableRef> GetVariableRef(int32_t event) override {
    const bool isOfHeader = event == kEventSorted || event == kEventHeaderClick;
    return isOfHeader ? fHeader : VSubObjectScriptRef::GetVariableRef(event);
  }

 private:
  const VariableRef fHeader;
};

VFormGrid::VFormGrid(VFormContext& context, ListBoxRecord& record, int32_t part)
    : VFormFrame(context, record, part),
      fBox(record),
      fRows(context, *record.settings, SelectionOf(record)) {
  // There is one header for each column, in the same order, because Column and Header use the same
  // index. Scripts exist only for columns with a method, so their index says nothing about the
  // column.
  for (const GridColumn& column : Settings().columns) {
    fHeaders.push_back(std::make_unique<VGridHeader>(context, column.header));
    if (column.objectMethod == 0) continue;
    fScripts.push_back(std::make_unique<ColumnScript>(column));
    AddSubObjectRef(*fScripts.back());
  }
  SetView(new VFormGridView(*this));
  GridView().LoadSettings();
}

// The view asks the list box until its end.
VFormGrid::~VFormGrid() { DestroyFrame(View()); }

VFormGridView& VFormGrid::GridView() const { return static_cast<VFormGridView&>(*View()); }

GridColumn* VFormGrid::Column(int32_t column) const {
  // Columns count from 1. Null for anything out of range lets callers pass 0 for no column, as
  // Report and SetSortColumn rely on.
  return column < 1 || column > CountColumns() ? nullptr : &Settings().columns[column - 1];
}

VGridHeader* VFormGrid::Header(int32_t column) const {
  return column < 1 || column > CountColumns() ? nullptr : fHeaders[column - 1].get();
}

// --- Events ---

int32_t VFormGrid::Report(int32_t event, int32_t column) {
  VFrameScriptContext context{.event = static_cast<uint8_t>(event),
                              .mode = VFrameScriptContext::kFrameOnly};
  // Without a valid column the event concerns the list box alone. With one, its variable becomes
  // the current object if it has a name, and the event is narrowed to the column's method if it
  // has one.
  if (const GridColumn* about = Column(column)) {
    const bool isOfHeader = event == kEventSorted || event == kEventHeaderClick;
    const VariableRef& variable = isOfHeader ? about->header.variable : about->variable;
    if (!variable.name.IsEmpty()) context.currentObject = variable;
    if (about->objectMethod != 0) {
      context.mode = VFrameScriptContext::kOneSubObject;
      context.subObject = about->objectMethod;
    }
  }
  GridView().CatchUp();
  PushScriptContext(std::move(context));
  // The method may end the list box. The result is local and can still be returned, but the view
  // must not be touched then.
  const ObjectGuard guard(this);
  const int32_t result = RunScriptEvent(0);
  if (guard) GridView().FollowOwnMethods();
  return result;
}

// --- Columns and rows ---

void VFormGrid::BindColumns() {
  fRows.Bind();
  for (const auto& header : fHeaders) header->CreateVariableIfUndefined();
}

void VFormGrid::MoveColumn(int32_t from, int32_t to) {
  if (!Column(from) || !Column(to) || from == to) return;
  // Rotating shifts the columns in between by one place. Of A B C D, moving 2 to 4 gives A C D B,
  // and moving 4 to 2 gives A D B C.
  const auto move = [&](auto& all) {
    const auto first = all.begin() + from - 1, last = all.begin() + to - 1;
    if (from < to) {
      std::rotate(first, first + 1, last + 1);
    } else {
      std::rotate(last, first, first + 1);
    }
  };
  move(Settings().columns);
  // Headers move with their columns, or each index would join a column to another one's header.
  move(fHeaders);
  // The rows are bound again because the columns now stand in another order, and before the view
  // is told of it.
  fRows.Bind();
  GridView().MoveColumn(from, to);
  GridView().LoadSettings();  // the last one was wider than its own width
}

void VFormGrid::SetSortColumn(int32_t column) {
  // All marks are cleared first, so at most one header is the sort column; 0 leaves none.
  for (const auto& header : fHeaders) header->isSortColumn = false;
  if (VGridHeader* header = Header(column)) header->isSortColumn = true;
}

// It has got another number.
void VFormGrid::FollowCurrentRow(int32_t before) {
  const int32_t now = fRows.GetCurrentRow();
  // The cursor follows only if it stood on the current row before; on any other row it stays where
  // it is.
  if (now == before || before <= 0 || currentCell.row != before) return;
  currentCell.row = now;
  GridView().SetCursorRow(now);
}

void VFormGrid::Sort(std::span<const GridSortKey> keys) {
  // Has to be read before sorting, which may give the current row another number.
  const int32_t before = fRows.GetCurrentRow();
  if (!fRows.Sort(keys)) return;
  FollowCurrentRow(before);
  for (int32_t column = 1; column <= CountColumns(); ++column) {
    // Columns missing from the keys lose their arrow. Those among them show their own direction,
    // so several can have one at once.
    const auto key = std::ranges::find(keys, column, &GridSortKey::column);
    Header(column)->SetSortValue(key == keys.end() ? kNotSorted
                                 : key->ascending  ? kSortedUp
                                                   : kSortedDown);
  }
  // Only the first key's column is marked as the sort column. There must be at least one key by
  // now.
  SetSortColumn(keys.front().column);
}

// Other rows have come, in whatever order.
void VFormGrid::ForgetSorting() {
  for (const auto& header : fHeaders) header->SetSortValue(kNotSorted);
  SetSortColumn(0);
}

bool VFormGrid::SyncWithArrays() {
  bool hasChanged = false;
  for (int32_t column = 1; column <= CountColumns(); ++column) {
    // A header variable set to a sort direction makes its column the sort column. If several have
    // changed, the last one wins.
    if (!Header(column)->RefreshFromVariable()) continue;
    hasChanged = true;
    const int32_t sorted = Header(column)->GetSortValue();
    if (sorted == kSortedUp || sorted == kSortedDown) SetSortColumn(column);
  }
  if (!fRows.Follow()) return hasChanged;
  // Sort marks are dropped only if the sort column's own array was filled anew and no header
  // changed in the same pass. So a method that fills the arrays and sets a header keeps the arrow
  // it asked for.
  for (int32_t column = 1; column <= CountColumns() && !hasChanged; ++column)
    if (Header(column)->isSortColumn && fRows.IsFilledAnew(column)) ForgetSorting();
  GridView().FollowRows();
  return true;
}

bool VFormGrid::ShowsFocus() { return IsFocused() && IsFormWindowActive(GetContext()); }

// --- A form object ---

bool VFormGrid::MatchesReference(const VFormObjectRef* reference) {
  if (VFormFrame::MatchesReference(reference)) return true;
  return reference &&
         !FindGridItems(*this, reference, GridItem::kColumn | GridItem::kHeader).empty();
}

// While a cell is changed it is the column's variable that is entered.
DataDesignation VFormGrid::GetDesignation() {
  DataDesignation data = VFormFrame::GetDesignation();
  const GridColumn* edited = Column(GridView().GetEditCell().column);
  // Replaced only if the designation names the list box's own variable; any other is left as the
  // base class gave it.
  if (edited && data.variable.name == fBox.variable) data.variable = edited->variable;
  return data;
}

Rect VFormGrid::GetDrawRect(bool focusRing) {
  constexpr int kRing = 5;
  Rect area = VFormFrame::GetDrawRect(focusRing);
  // The ring counts when it is asked for or when the list box has the focus; otherwise the area of
  // the base class is enough.
  if (!focusRing && !IsFocused()) return area;
  const Rect ring = InsetBy(GetWindowRect(), -kRing);
  UnionRect(&area, &ring, &area);
  return area;
}

void VFormGrid::Draw(VPainter* painter, bool withValue) {
  if (!GridView().GetParent()) {  // on paper
    // Called for what it does, not for its result: it binds the columns and reads the arrays. The
    // view is placed before it scrolls, because the bounds decide how many rows fit.
    GetPaperRows();
    GridView().ShowScrollBars(false, false);
    PlaceView();
    GridView().ScrollRowIntoView(fFirstPaperRow, true);
  }
  VFormFrame::Draw(painter, withValue);
}

VFormGrid::PaperRows VFormGrid::GetPaperRows() {
  // Arrays may have changed since the last pass, so they are read before the rows are counted.
  BindColumns();
  SyncWithArrays();
  return {fRows.Count(), Settings().rowHeight, GridView().GetHeaderHeight()};
}

VFormGrid::StPaperPart::StPaperPart(VFormGrid& grid, int32_t firstRow, int32_t count)
    : fGrid(grid), fBounds(grid.fBox.bounds) {
  const PaperRows rows = grid.GetPaperRows();
  // The bounds are made just high enough for the header and the rows of this part: a header of 20
  // and 10 rows of 15 give 170.
  grid.fBox.bounds.bottom = ClampToWord(fBounds.top + rows.headerHeight + count * rows.height);
  grid.fFirstPaperRow = firstRow;
}

VFormGrid::StPaperPart::~StPaperPart() {
  // The change lasts as long as this object, so it has to live until the part is drawn. The first
  // row goes back to 1, not to an earlier value, so parts are not meant to be nested.
  fGrid.fBox.bounds = fBounds;
  fGrid.fFirstPaperRow = 1;
}

bool VFormGrid::RefreshValue(bool force) {
  // Syncing comes first, so that a pending scroll finds the rows that a method has just added.
  bool hasChanged = SyncWithArrays();
  // The exchange empties the list before the loop, so each request is carried out once and new
  // ones can't disturb the iteration. A negative row stands for the first selected one.
  for (const Scroll& scroll : std::exchange(fPendingScrolls, {})) {
    GridView().ScrollRowIntoView(scroll.row < 0 ? fRows.FirstSelected() : scroll.row, scroll.onTop);
    hasChanged = true;
  }
  if (hasChanged) InvalidateVisible(force);
  return hasChanged;
}

void VFormGrid::AttachToWindow(int32_t) {
  VFormWindow* window = FindFormWindow(GetContext());
  if (!window) return;
  // Columns are bound before the view enters the window, and the arrays are read once it is
  // placed.
  BindColumns();
  GridView().SetParent(window);
  PlaceView();
  GridView().SetVisible(!IsHidden());
  GridView().SetActive(true);
  SyncWithArrays();
}

void VFormGrid::DetachFromWindow(int32_t) {
  if (!View()) return;
  // The edit ends while the view still has its parent.
  GridView().EndEdit(false);
  GridView().SetActive(false);
  GridView().SetParent(nullptr);
}

void VFormGrid::OnHiddenChanged(bool hidden) { GridView().SetVisible(!hidden); }

void VFormGrid::PrepareForRecord(bool) {
  BindColumns();
  SyncWithArrays();
}

bool VFormGrid::FindRow(PView row, Rect& bounds) {
  // Columns are tried from left to right and hidden ones are skipped; the first with a match fills
  // the bounds.
  for (int32_t column = 1; column <= CountColumns(); ++column)
    if (GridView().IsColumnVisible(column) && GridView().FindCell(column, row, bounds)) return true;
  return false;
}

bool VFormGrid::FindPart(PView name, PView row, Rect& bounds) {
  const Counted<VFormObjectRef> reference = VFormObjectRef::OfName(name);
  const auto items = FindGridItems(*this, reference.get(), GridItem::kColumn | GridItem::kHeader);
  // If several columns or headers have this name, only the first is searched.
  return !items.empty() && GridView().FindCell(items.front().column, row, bounds);
}

void VFormGrid::Idle() {
  const ObjectGuard guard(this);
  GridView().Wait();
  if (guard) VFormFrame::Idle();
}

// What the user selects shows at once, whether or not a method asks for the event.
void VFormGrid::Click(VClic& click) {
  const ObjectGuard guard(this);
  VFormFrame::Click(click);
  if (guard) RefreshValue(false);
}

void VFormGrid::KeyDown(const EventRecord& event) {
  const ObjectGuard guard(this);
  GridView().KeyDown(event);
  if (guard) RefreshValue(false);
}

// What was typed into a cell stays, unless the whole record is dropped. Buttons beside the list box
// work on the selected rows, so the one that was being edited is selected.
bool VFormGrid::LoseFocus(bool validated) {
  const ObjectGuard guard(this);
  GridView().CatchUp();
  // Selects the row while its cell is still open; after the edit has ended there is none to go by.
  GridView().SelectOpenRow();
  GridView().EndEditWithEvent(validated);
  // If a method has ended the list box, the answer is true and the base class is not called, as
  // this object no longer exists.
  return !guard || VFormFrame::LoseFocus(validated);
}

// Menus, and buttons that leave the focus here, work on the selected rows, too.
bool VFormGrid::Validate(bool) {
  // The selection is handed over as a callback, so CommitEdit decides when it runs, and its result
  // is the answer to the validation.
  return GridView().CommitEdit([this] { GridView().SelectOpenRow(); });
}

std::bitset<256> VFormGrid::GetKeySet() {
  std::bitset<256> keys = VFormFrame::GetKeySet();
  if (GridView().GetEditCell().column > 0) keys.reset(kTabCharacter).reset(kReturnCharacter);
  return keys;
}

bool VFormGrid::TakesKeyFirst(uint8_t key) {
  // Return and Escape are claimed only while a cell is open, so at other times they stay free for
  // the rest of the form.
  return GridView().GetEditCell().column > 0 &&
         (key == kReturnCharacter || key == kEscapeCharacter);
}

void VFormGrid::ShowHelpTip(Point point) { GridView().ShowHeaderTip(point); }

void VFormGrid::Activate(bool active, bool) {
  GridView().PropagateWindowActivated(active);
  // The editor shows focus only if the list box has it and the form's window is active; with no
  // focus or no editor there is nothing to tell.
  if (VFrameTextEdit* editor = IsFocused() ? GetEditFrame() : nullptr)
    editor->SetFocusState(active && IsFormWindowActive(GetContext()));
  InvalidateVisible(false);
}

}  // namespace zv
