/*
 * Turns the events that reach a page area into loading, showing, printing, editing and storing of
 * its document. HandlePageEvent chooses the steps and hands what it has not finished to
 * HandleAreaEvent. Open areas stand in one list and are looked up by reference. Formulas, methods
 * and dialogs may end an area while it works, so a FrameRef taken before such a call is tested
 * before members are touched again. Charts that follow records are only marked as old by
 * ExpectOtherRecords; UpdateOldCharts reads them again just before the page is shown or printed.
 */
#include "chart/editor/chart_area.h"

#include <algorithm>

#include "chart/document/objects/object_geometry.h"
#include "chart/document/storage/page_clipboard.h"
#include "chart/document/storage/page_picture.h"
#include "chart/document/text/reference_values.h"
#include "chart/editor/chart_methods.h"
#include "chart/editor/chart_parts.h"
#include "chart/editor/chart_windows.h"
#include "chart/editor/files/editions.h"
#include "chart/editor/files/page_files.h"
#include "chart/editor/files/record_pages.h"
#include "chart/editor/files/unsaved_pages.h"
#include "chart/editor/page_preferences.h"
#include "chart/editor/tools/corner_editing.h"
#include "chart/editor/tools/shape_tools.h"
#include "chart/editor/tools/text_editing.h"
#include "chart/editor/tools/text_tool.h"
#include "chart/editor/view/menu_strip.h"
#include "chart/editor/view/page_button.h"
#include "chart/editor/view/page_ruler.h"
#include "chart/editor/view/tool_strip.h"
#include "data/records/lists_behind.h"
#include "data/records/record_buffer.h"
#include "data/records/record_host.h"
#include "data/records/related_records.h"
#include "data/records/table_state.h"
#include "data/structure/tables.h"
#include "lang/interp/scheduler/event_router.h"
#include "platform/ui/ui_windows.h"
#include "resources/charts/pages.h"
#include "resources/lang/plugins.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/processes.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "zvprint.h"

namespace zv {
namespace {

// Goes into event.modifiers as the answer to kZvAreaSizeLimits; the limits themselves go into
// event.message.
constexpr uint16_t kZvAreaHasLimits = 121;

std::vector<ChartArea*> gAreas;  // in the order in which they were opened
// A number and not a pointer, as the area may be closed in the meantime: Find then answers null.
PerProcess<int32_t> gCurrent;    // reference of the area that was used last
// 0 until GetDefault first makes the page. It may outlive its area, so it is used through Find.
int32_t gDefault = 0;            // of page -1

// With the suffix "Test" this is " Test", with none it is empty. SetTitle appends it and GetTitle
// takes it off, so both must get it from here.
std::string SuffixOfTitles() {
  const PStr<15> suffix = GetPagePreferences().windowSuffix;
  return suffix.IsEmpty() ? std::string() : " " + std::string(suffix.View());
}

}  // namespace

// PageModel takes its reference from the parameter before that is moved into fDocument, since
// bases are built before members. A large window is given the document of its owner here, so both
// work on the same page.
ChartArea::ChartArea(const AreaPlace& place, const Start& start,
                     std::shared_ptr<ChartDocument> document)
    : VPlugIn(place),
      PageModel(*document),
      fReference(ZvRefMake(this)),
      fStart(start),
      fDocument(std::move(document)),
      fField(start.isWindow ? int16_t{0} : FindPageField(start.table, start.name)) {
  const PagePreferences preferences = GetPagePreferences();
  usesServerFiles = preferences.usesServerFiles;
  fShowsSheets = start.isWindow;
  SetNameFromPString(start.name);
  gAreas.push_back(this);
  fDocument->AddWatcher(*this);
  SetActive(start.kind == ChartAreaKind::kLive);
  if (start.kind == ChartAreaKind::kButton) fButton = new PageButton(*this);
  // The other kinds have no view: fTools stays null, and code that needs a view must ask first.
  if (start.kind != ChartAreaKind::kLive) return;
  ChartArea* owner = GetOwner();
  // A large window is named after its area in the form. A title that a method has given stays;
  // what has none gets the next number.
  if (owner)
    SetTitle(owner->GetAreaName());
  else if (!HasOwnTitle())
    SetTitle(MakeTitle());
  fTools = new ToolStrip(*this);
  if (!start.isWindow) fMenus = new MenuStrip(*this);
  fRuler = new PageRuler(*this, false);
  fUprightRuler = new PageRuler(*this, true);
  fRulerOrigin = new RulerOrigin(*this);
  SetContentView(new VCanvasScroller(this, *this));
  CanvasSettings canvas = GetCanvas().GetSettings();
  canvas.framesTakeTouched = preferences.framesTakeTouched;
  GetCanvas().SetSettings(canvas);
  LayoutPage();
  if (!owner) return;
  // From now on the owner finds this window through GetLargeWindow, and its IsEditable answers
  // false: the page is changed in one place only.
  owner->fLargeWindow = fReference;
  owner->LayoutPage();
}

ChartArea::~ChartArea() {
  fDocument->RemoveWatcher(*this);
  // Must come before the owner is laid out below. The owner keeps the old number in fLargeWindow,
  // and only because Find no longer meets this area does it know that its window is gone.
  std::erase(gAreas, this);
  ZvRefFree(fReference);
  if (ChartArea* owner = GetOwner()) {
    // The owner can be edited again, so other commands may be possible in its menus.
    owner->fMenusAreOld = true;
    owner->LayoutPage();
  }
  VView::MarkDestroying();
  SetContentView(nullptr);  // it asks this one for its objects
}

// --- Who it is ---

ChartArea* ChartArea::Find(int32_t reference) {
  const auto found = std::ranges::find(gAreas, reference, &ChartArea::GetReference);
  return found == gAreas.end() ? nullptr : *found;
}

ChartArea* ChartArea::GetCurrent() { return Find(*gCurrent); }
void ChartArea::SetCurrent(const ChartArea* area) { *gCurrent = area ? area->GetReference() : 0; }

ChartArea* ChartArea::MakeHidden() { return new ChartArea({}, {.kind = ChartAreaKind::kHidden}); }

bool ChartArea::CloseHidden() {
  // A copy, because the destructor of an area takes it out of gAreas while this loop runs.
  const std::vector<ChartArea*> areas = gAreas;
  bool isOneForgotten = false;
  for (ChartArea* area : areas) {
    const bool isHidden = area->GetKind() == ChartAreaKind::kHidden;
    // Areas whose window still stands are left alone. Hidden ones go, and so do others that have
    // lost their window.
    if (!isHidden && area->GetWindowRef()) continue;
    // Page -1 is hidden too, but stays open on purpose and doesn't count as forgotten.
    isOneForgotten |= isHidden && area->GetReference() != gDefault;
    // Its process has ended without a word, as when the server was lost.
    if (area->IsOwnWindow()) KeepUnsavedPage(*area);
    DestroyFrame(area);
  }
  return isOneForgotten;
}

void KeepUnsavedPagesOf(ProcessNumber process) {
  const std::vector<ChartArea*> areas = gAreas;
  for (ChartArea* area : areas) {
    if (area->GetKind() != ChartAreaKind::kLive ||
        GetProcessOfWindow(area->GetWindowRef()) != process)
      continue;
    // A text is on the page only when its writing ends; without this step the kept copy would lack
    // it.
    area->EndDrawing();
    KeepUnsavedPage(*area);
  }
}

bool HasChangedPage() {
  // Pages of records count whatever asksToSave says. Windows and pages for all records count only
  // if it is set. In both cases there must be a change, and the page must be one that can be
  // stored.
  return std::ranges::any_of(gAreas, [](const ChartArea* area) {
    const ChartDocument& page = area->GetDocument();
    const bool isOfUser =
        (area->IsOwnWindow() || area->IsForAllRecords()) && page.settings.asksToSave;
    return (area->IsOfRecord() || isOfUser) && page.IsChanged() && page.CanBeStored();
  });
}

ChartArea& ChartArea::GetDefault() {
  // Also makes a new one after CloseHidden has destroyed the former: its number finds nothing any
  // more.
  if (ChartArea* area = Find(gDefault)) return *area;
  ChartArea* made = MakeHidden();
  gDefault = made->GetReference();
  return *made;
}

void ChartArea::BeginAnew() {
  // Page -1 can't begin with itself, so it starts from a fresh document, as others do while there
  // is no page -1.
  const ChartArea* usual = Find(gDefault);
  const std::shared_ptr<const ChartDocument> begins =
      usual && usual != this ? usual->fDocument : ChartDocument::Make();
  PageSettings settings = begins->settings;
  settings.publisher = 0;
  fDocument->Replace({begins->GetObjects(), begins->GetSize(), {}}, std::move(settings),
                     begins->GetLastId());
}

// Of its window, or of the object in its form.
PStr<255> ChartArea::GetTitle() const {
  if (!IsOwnWindow()) return fStart.name;
  PStr<255> title;
  if (const WindowRef window = const_cast<ChartArea*>(this)->GetWindowRef())
    GetWTitle(window, title.bytes);
  // SetTitle has added the suffix to what the window shows: "Sales Test" is answered as "Sales".
  // An empty suffix cuts nothing, and a title without the suffix comes back whole.
  const std::string suffix = SuffixOfTitles();
  const std::string_view whole = title.View();
  return PView(whole.ends_with(suffix) ? whole.substr(0, whole.size() - suffix.size()) : whole);
}

PStr<255> ChartArea::MakeTitle() {
  // Shared by all areas and never counted back: when page 1 is closed, the next one is still 2.
  static int32_t number = 0;
  PStr<255> title;
  AppendPascalString(title, GetIndexedString(kUntitledPageText), std::to_string(++number));
  return title;
}

// That a method has given to the window; others are numbered.
bool ChartArea::HasOwnTitle() const {
  const PStr<255> title = GetTitle(), numbered = GetIndexedString(kNumberedWindowText);
  return !title.IsEmpty() && !title.View().starts_with(numbered.View());
}

void ChartArea::SetTitle(PView title) {
  // Areas in forms are passed over, as their name is that of the form's object.
  if (IsOwnWindow()) SetWTitle(GetWindowRef(), PStr<255>(std::string(title) + SuffixOfTitles()));
}

void ChartArea::PropagateState(bool busy) {
  // Views and formulas called from here may end the area. Each later step that touches members
  // relies on this check, or on the answer of UpdateOldCharts.
  const FrameRef self(this);
  if (!busy && fPolygon) {
    int32_t h, v;
    GetCanvas().GetMouseLocal(h, v);
    fPolygon->FollowMouse(ToolPoint({h, v}));
  }
  if (!busy && fText) fText->Idle();
  VPlugIn::PropagateState(busy);
  if (busy || !self || !fTools) return;
  UpdateMenus();
  FollowInRulers();
  NoteView();
  // The polygon may have left the page since, for instance by a method; its corners can't be moved
  // then.
  if (fCorners && !fCorners->IsOnPage()) fCorners.reset();
  // False means that the area is gone: not even fHasOldCharts may be written then.
  if (!UpdateOldCharts()) return;
  // The page shows now, so later selections no longer change its charts until ExpectOtherRecords
  // marks them again.
  fHasOldCharts = false;
  fTips.Idle();
  // Set to 0 before the user is told, so that a call that arrives during the message doesn't tell
  // it twice.
  if (self && fUnread != 0) TellUnreadPage(std::exchange(fUnread, 0));
}

// --- Edit menu ---

int32_t ChartArea::GetEditCommands() const {
  // A text that is being written answers for itself. Otherwise a page that can't be edited still
  // allows copying a selection and selecting all, but nothing that changes it.
  if (fText) return fText->GetEditState();
  const bool isEditable = fDocument->IsEditable(),
             hasSelection = !fDocument->GetSelection().empty();
  int32_t state = 0;
  const auto allow = [&](EditCommand command, bool isPossible) {
    if (isPossible) state |= EditBit(command);
  };
  allow(kEditUndo, isEditable && fDocument->GetSteps().CanUndo());
  allow(kEditRedo, isEditable && fDocument->GetSteps().CanRedo());
  allow(kEditCopy, hasSelection);
  allow(kEditCut, isEditable && hasSelection);
  allow(kEditClear, isEditable && hasSelection);
  allow(kEditPaste, isEditable && CanPasteOnPage());
  allow(kEditSelectAll, !fDocument->GetObjects().empty());
  return state;
}

void ChartArea::DoEditCommand(EditCommand command) {
  // Commands also come from keys and events, not only from a menu that shows what is possible, so
  // they are checked again here.
  if (!(GetEditCommands() & EditBit(command))) return;
  if (fText) return fText->DoEditCommand(command);
  fCorners.reset();
  switch (command) {
    case kEditUndo:
    case kEditRedo:
      command == kEditUndo ? fDocument->GetSteps().Undo() : fDocument->GetSteps().Redo();
      // The step may bring back charts with the values of its time. They are marked as old and
      // then brought to the records of now.
      ExpectOtherRecords();
      FollowRecords(*fDocument);
      break;
    case kEditCut: CutSelection(*fDocument); break;
    case kEditCopy: CopySelection(*fDocument); break;
    case kEditPaste:
      SetTool(kArrowTool);  // for what comes next: it is moved to its place
      PasteOnPage(*fDocument);
      break;
    case kEditClear: fDocument->DeleteSelection(); break;
    case kEditSelectAll: fDocument->SelectAll(); break;
  }
}

// While a text is written, each key and click may have changed what they show.
void ChartArea::UpdateMenus() {
  if (!std::exchange(fMenusAreOld, false) && !fText) return;
  // Stays true as long as a text is written. So the first call after its end still updates once,
  // for the commands of the objects, and only then is there rest.
  fMenusAreOld = fText != nullptr;
  if (IsOwnWindow())
    gChartMenus.updateBar(*this);
  else if (fMenus)
    fMenus->Update();
}

void ChartArea::ShowEditMenu() {
  // The same choice as in GetEditCommands: the names must belong to the steps that the enabled
  // commands would undo or redo.
  const UndoSteps& steps = fText ? fText->GetSteps() : fDocument->GetSteps();
  VStr<255> undo, redo;
  undo.FromPString(PStr<255>(GetUndoState(steps).name));
  redo.FromPString(PStr<255>(GetRedoState(steps).name));
  VEngine::SetMenuEnableBits(GetEditCommands(), undo, redo);
}

// --- The record ---

// Nothing stands around it, and nobody changes it there. What methods draw shows.
void ChartArea::MakePlain() {
  PageSettings& settings = fDocument->settings;
  // These settings belong to the document, and a page that is read brings its own. That is why
  // LoadRecord calls this again after each reading.
  for (bool* shown :
       {&settings.showsMenuBar, &settings.showsTools, &settings.showsChartButton,
        &settings.showsHorizontalBar, &settings.showsVerticalBar, &settings.showsHorizontalRuler,
        &settings.showsVerticalRuler, &settings.isEnterable, &settings.asksToSave})
    *shown = false;
  fDocument->SetCanBeStored(fField == 0);  // the record keeps its page with the bars
  if (!GetContentView()) return;
  CanvasSettings canvas = GetCanvas().GetSettings();
  canvas.margin = 0;
  GetCanvas().SetSettings(canvas);
  LayoutPage();
}

void ChartArea::BeginPage() {
  // The sources are tried in this order: the field of the record, an empty plain page, the owner's
  // page, an unsaved page, the page stored for all records, and last what methods have made of
  // page -1.
  if (fField != 0) return LoadRecord();
  if (fStart.isPlain) {
    BeginAnew();
    return MakePlain();
  }
  // A large window shares the document of its owner and has nothing to load. An unsaved page is
  // offered only to a window that no method has asked for.
  if (GetOwner() || (IsOwnWindow() && !IsChartWindowForCaller() && TakeUnsavedPage(*this))) return;
  // Only a page that was really found has charts to follow; they show the values of the time when
  // it was saved. The second entry of usesServerFiles is the one for loading.
  chartsFollow = fHasOldCharts =
      !IsOwnWindow() && LoadAreaPage(*fDocument, fStart.name, usesServerFiles[1], storedForAll);
  fUnread = storedForAll.error;
  // Without a page -1 the document stays as it was made, which is empty already.
  if (!fHasOldCharts && gDefault != 0) BeginAnew();
}

namespace {

// Another number: other records have been selected in tables that the charts show.
int64_t CountSelections(const ChartDocument& page) {
  // A table shown by two charts counts twice, which does no harm, as sums are only compared. Two
  // charts of a table with 4 changes and one of a table with 1 give 9; after another selection in
  // the first table it is 11.
  int64_t count = 0;
  ForEachObject(page.GetObjects(), [&](const ChartObject& object) {
    const int16_t table = object.GetChart() ? object.GetChart()->source.table : int16_t{0};
    if (const TableState* state = StateOfTable(table)) count += state->selectionChanges;
    return true;
  });
  return count;
}

// Of other tables than the row's, but for those whose records are open.
TableSet TablesBeside(int16_t table, const ChartDocument& page) {
  TableSet tables;
  ForEachObject(page.GetObjects(), [&](const ChartObject& object) {
    const int16_t shown = object.GetChart() ? object.GetChart()->source.table : int16_t{0};
    if (StateOfTable(shown) && shown != table && !gRecordHost.Current().tablesLeftAlone.Has(shown))
      tables.Add(shown);
    return true;
  });
  return tables;
}

// Charts in a row show what belongs to its record, as on paper. Others are selected again behind
// it.
class RecordsOfRow {
 public:
  // fBefore is built before the body runs, so it takes the rows as they were before the selection
  // below.
  RecordsOfRow(int16_t table, const TableSet& shown) : fBefore(shown) {
    LoadContext context;
    // Tables marked as visited are not selected. With five tables of which only 3 is shown, 1, 2,
    // 4 and 5 are marked, so only records of table 3 change. An empty set marks all of them, and
    // nothing is selected.
    for (int16_t other = 1; other <= CountTables(); ++other)
      if (!shown.Has(other)) context.visited.Add(other);
    LoadOneToMany(table, context);
  }

 private:
  const RowsOfOpenRecord fBefore;
};

}  // namespace

// The form's method may select others after its first look, until the page shows.
bool ChartArea::UpdateOldCharts() {
  // Nothing is read while the count of selections is the one that the charts were read at.
  // ExpectOtherRecords forces a reading with -1, which no sum can equal.
  if (!fHasOldCharts || fChartsAreOf == CountSelections(*fDocument)) return true;
  const FrameRef self(this);
  // A call from within a formula then returns at once instead of starting the update again.
  fHasOldCharts = false;  // formulas may look at the page
  gChartMenus.updateCharts(*fDocument);
  if (!self) return false;
  // Set again so that selections made before the page shows are still noticed; PropagateState ends
  // this.
  fHasOldCharts = true;
  // Counted anew, since formulas may have selected records themselves. The count from before would
  // make the charts look old at once.
  fChartsAreOf = CountSelections(*fDocument);
  return true;
}

void ChartArea::ExpectOtherRecords() {
  // chartsFollow is set on the area in the form, not on its large window, so the owner must
  // decide.
  if (ChartArea* owner = GetOwner()) return owner->ExpectOtherRecords();  // of the same page
  if (!chartsFollow) return;
  fHasOldCharts = true;
  // On paper the old count stays, so the charts are read again only if the selections have
  // changed.
  if (fStart.kind != ChartAreaKind::kPrinted) fChartsAreOf = -1;  // he may have changed values
}

// What is shown belongs to the record that was current until now: it has been stored with it.
void ChartArea::LoadRecord() {
  if (ChartArea* large = GetLargeWindow()) large->LoadRecord();
  // Dropped without being finished: ending them now would put them on the page of the next record.
  // StoreRecord has ended them before, while their own record was current.
  fText.reset();
  fLeftText.reset();
  fCorners.reset();
  fPolygon.reset();
  if (fField != 0) fUnread = LoadPageOfRecord(*fDocument, fStart.table, fField);
  if (fStart.isPlain) MakePlain();
  // Without a field there is no other page to read, so only the charts follow the record. A large
  // window leaves this to its owner.
  if (fField == 0 && !GetOwner()) FollowRecords(*fDocument);
}

void ChartArea::StoreRecord() {
  // Ended before IsChanged is asked, as the end of a text may be the only change. The large window
  // draws on the same page, so its drawing must end as well.
  EndDrawing();
  if (ChartArea* large = GetLargeWindow()) large->EndDrawing();
  if (fField != 0 && fDocument->IsChanged() && fDocument->CanBeStored()) KeepPageOfRecord(*this);
}

// Lists and reports show the page as it is stored. Who has only looked at the record changes
// nothing.
void ChartArea::StoreNewValues() {
  // Runs after StoreRecord, for values that changed with the record and not by drawing. An
  // unmodified record ends it here, so looking alone stores nothing.
  const TableState* state = fField != 0 ? StateOfTable(fStart.table) : nullptr;
  if (!state || !state->buffer || !IsRecordBufferModified(*state->buffer)) return;
  const FrameRef self(this);
  if (fDocument->CanBeStored() && FollowRecords(*fDocument) && self) KeepPageOfRecord(*this);
}

// The message of a formula brings the window to the front again when it closes, and would come
// back.
void ChartArea::ComeToFront() {
  // A message of a formula sends the window back and then to the front. If that happens while
  // formulas still run, fAsksFormulas stops it; if it arrives after they are done,
  // fIsBehindMessage stops it once. Without both the message would come again and again.
  const bool isAsked = fAsksFormulas || std::exchange(fIsBehindMessage, false);
  if (isAsked) return;
  const FrameRef self(this);
  fAsksFormulas = true;
  FollowRecords(*fDocument);
  if (self) fAsksFormulas = false;
}

void ChartArea::LeaveText() {
  // Keeps which text it was and what was selected in it, so that a method run by a button can take
  // it up again.
  if (fText) fLeftText = PauseText();
  StoreRecord();
}

// --- Events ---

// Slices one below the other, as large as the page is.
ZvEvent ChartArea::Print(const AreaPlace& place, ZvEvent event) {
  if (event.what == kZvAreaPrintBegin) {
    fPrinted = 0;
    // An unchanged page is read from the record again. A changed one would lose its changes by
    // that, so only its charts are updated.
    if (!fDocument->IsChanged())
      LoadRecord();
    else
      FollowRecords(*fDocument);  // what methods have drawn there
  }
  const DocRect& page = fDocument->GetSize().extent;
  const ChartObjectList& objects = fDocument->GetObjects();
  // Reaches from the top of the page to the lowest object, not to the end of the page. Heights on
  // the page grow upwards, hence top minus bottom: 300 pixels between them give 301. An empty page
  // has 0.
  const int32_t height =
      objects.empty() ? 0 : PixelsOfUnits(int64_t{page.top} - ExtentOf(objects).bottom) + 1;
  if (event.what == kZvAreaPrintBegin) {
    event.message = height > place.rect.bottom - place.rect.top ? kZvGrowsOnPaper : 0;
    return event;
  }
  if (event.what == kZvAreaPrintHeight) {
    // With a height of 301 and slices of 200, this is 301, then 101, then 0, since what is printed
    // may go beyond the end.
    event.message = std::max(height - fPrinted, 0);
    return event;
  }
  ClipSaver clip;
  clip.ClipTo(place.rect);
  // The top left corner of this slice. It lies fPrinted pixels below the top of the page, so the
  // units are subtracted.
  const DocPoint corner{AddUnits(page.top, -int64_t{UnitsOfPixels(fPrinted)}), page.left};
  const ObjectDrawing drawing{{corner, {place.rect.top, place.rect.left}},
                              fDocument->settings.showsValues};
  const DocPoint end = drawing.place.ToPage({place.rect.bottom, place.rect.right});
  DrawObjects(objects, drawing, RectBetween(corner, end));
  // Where the next slice begins. Only kZvAreaPrintBegin sets it back, so each new printing must
  // start with that event.
  fPrinted += place.rect.bottom - place.rect.top;
  return event;
}

// As a picture: there nobody can change it.
void ChartArea::GiveToBrowser(ZvEvent& event) {
  // Frees the picture given before; for kZvAreaHtmlUsed this is all that happens.
  fWebPicture = nullptr;
  if (event.what == kZvAreaHtml) event.modifiers = kZvWebPicture;
  if (event.what != kZvAreaPicture) return;
  FollowRecords(*fDocument);
  fWebPicture = DrawPagePicture(fDocument->GetObjects(), fDocument->settings.showsValues);
  // The area still owns the handle. It is valid until the next of these events or until the area
  // ends, so the receiver must not free it.
  event.message = reinterpret_cast<intptr_t>(fWebPicture.get());
  event.modifiers = 0;
}

void ChartArea::DrawInRow(const AreaPlace& place) {
  ExpectOtherRecords();  // rows come and go without a word
  // Loads the page of this record first, because TablesBeside looks at its charts. It also sets
  // fPrinted to 0, so each row begins at the top.
  Print(place, {.what = kZvAreaPrintBegin});
  // Must live until the page is drawn: the charts are read from the rows that it selects, and the
  // former ones come back when it ends.
  const RecordsOfRow records(fStart.table,
                             fHasOldCharts ? TablesBeside(fStart.table, *fDocument) : TableSet{});
  if (UpdateOldCharts()) Print(place, {.what = kZvAreaPrint});
}

// False: it stays open, or is gone already.
bool ChartArea::LeavePage(ZvEvent& event) {
  const FrameRef self(this);
  EndDrawing();
  const bool isSettled =
      AskToKeepPage(*this, IsOwnWindow() ? PageWindow::kMayStay : PageWindow::kCloses);
  // If the user doesn't want to leave, the area stays open. When the program closes it, this can't
  // be refused, and the page is kept as an unsaved one below.
  if (!isSettled && event.message != kZvClosedByProgram) {
    event.message = kZvStaysOpen;
    return false;
  }
  if (self && !isSettled) KeepUnsavedPage(*this);
  if (self) fDocument->NoteEvent(ChartEvent::kClosed);
  // The method may close the area itself, so nothing of it is used afterwards without asking.
  if (self) TellEventMethod(*this);
  if (!self) return false;
  CloseLargeWindow(*this);
  return true;
}

// Its own one comes to the front, or leaves it. False: the area is gone.
bool ChartArea::FollowWindow(bool isInFront) {
  const FrameRef self(this);
  gChartMenus.showInBar(*this, isInFront);
  if (self && isInFront) ComeToFront();
  // Sent back while formulas run, the window stands behind one of their messages; ComeToFront then
  // passes over one activation.
  if (self && !isInFront) fIsBehindMessage = fAsksFormulas;
  return static_cast<bool>(self);
}

ZvEvent ChartArea::HandlePageEvent(const AreaPlace& place, ZvEvent event) {
  constexpr int16_t kLeastWidth = 300, kLeastHeight = 150;
  switch (event.what) {
    case kZvAreaPrintBegin:
    case kZvAreaPrintHeight:
    // If the update has ended the area, the event goes back as it came.
    case kZvAreaPrint: return UpdateOldCharts() ? Print(place, event) : event;
    case kZvAreaUpdate:
      if (fStart.kind != ChartAreaKind::kInRows) break;
      DrawInRow(place);
      return event;
    case kZvAreaSizeLimits:
      // The height stands in the upper 16 bits, the width in the lower: 150 * 65536 + 300 =
      // 9830700.
      event.message = kLeastHeight << 16 | kLeastWidth;
      event.modifiers = kZvAreaHasLimits;
      return event;
    case kZvAreaRecordChanged:
      // What the user has just drawn follows, too. Charts of methods show what these have selected.
      chartsFollow |= IsForAllRecords() && fDocument->GetSteps().CanUndo();
      ExpectOtherRecords();  // those related to it
      LoadRecord();
      event.modifiers = 1;
      return event;
    case kZvAreaRecordIsLeft:
      if (event.when != 0) return event;
      StoreRecord();
      StoreNewValues();
      return event;
    case kZvAreaInitialise: BeginPage(); break;
    case kZvAreaEnd:
      // The area stays open or is gone already; in both cases HandleAreaEvent must not see the
      // end.
      if (!LeavePage(event)) return event;
      break;
    case kZvAreaHtml:
    case kZvAreaPicture:
    case kZvAreaHtmlUsed:
      if (UpdateOldCharts()) GiveToBrowser(event);
      return event;
    case kZvAreaDeselect: LeaveText(); break;
    case kZvAreaActivate:
    case kZvAreaDeactivate:
      if (IsOwnWindow() && !FollowWindow(event.what == kZvAreaActivate)) return event;
      break;

    case kZvAreaUndo: DoEditCommand(kEditUndo); return event;
    case kZvAreaCut: DoEditCommand(kEditCut); return event;
    case kZvAreaCopy: DoEditCommand(kEditCopy); return event;
    case kZvAreaPaste: DoEditCommand(kEditPaste); return event;
    case kZvAreaClear: DoEditCommand(kEditClear); return event;
    case kZvAreaSelectAll: DoEditCommand(kEditSelectAll); return event;
    case kZvAreaRedo: DoEditCommand(kEditRedo); return event;
    case kZvAreaEditMenu:
      ShowEditMenu();
      UpdateMenus();
      return event;
    case kZvAreaMenuCommand:
      // The command may close the area. Only the local event is used after it.
      event.modifiers = gChartMenus.run(*this, static_cast<int32_t>(event.message));
      return event;
    case kZvAreaKeyDown:
    case kZvAreaAutoKey:
      if (TakePageKey(event)) {
        event.message = kZvRunMethod;
        return event;
      }
      if (TakeToolKey(event)) return event;
      break;
    default: break;
  }
  // Cases that break arrive here with the area still there. HandleAreaEvent may end it, so it is
  // watched anew.
  const FrameRef self(this);
  event = HandleAreaEvent(place, event);
  // Last of all, as it deletes this object. The answer is a local copy and can still be returned.
  if (self && event.what == kZvAreaEnd && event.message != kZvStaysOpen) DestroyFrame(this);
  return event;
}

}  // namespace zv
