#include "chart/editor/chart_area.h"

#include <algorithm>
#include <cctype>

#include "chart/document/objects/attached_charts.h"
#include "chart/document/objects/hit_test.h"
#include "chart/document/objects/object_drawing.h"
#include "chart/document/objects/object_geometry.h"
#include "chart/document/storage/page_clipboard.h"
#include "chart/editor/chart_parts.h"
#include "chart/editor/chart_windows.h"
#include "chart/editor/files/editions.h"
#include "chart/editor/files/page_files.h"
#include "chart/editor/files/record_pages.h"
#include "chart/editor/tools/chart_part_drag.h"
#include "chart/editor/tools/corner_editing.h"
#include "chart/editor/tools/shape_tools.h"
#include "chart/editor/tools/text_editing.h"
#include "chart/editor/tools/text_tool.h"
#include "chart/editor/view/menu_strip.h"
#include "chart/editor/view/page_ruler.h"
#include "chart/editor/view/tool_strip.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/ui_windows.h"
#include "toolbox/controls/bridge/engine.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/processes.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/alerts.h"
#include "zvplugin.h"

namespace zv {
namespace {

constexpr uint16_t kZvAreaHasLimits = 121;

std::vector<ChartArea*> gAreas;  // in the order in which they were opened
PerProcess<int32_t> gCurrent;    // reference of the area that was used last
int32_t gDefault = 0;            // of page -1

}  // namespace

ChartArea::ChartArea(const AreaPlace& place, const Start& start,
                     std::shared_ptr<ChartDocument> document)
    : VPlugIn(place),
      PageModel(*document),
      fReference(ZvRefMake(this)),
      fStart(start),
      fDocument(std::move(document)),
      fField(start.isWindow ? int16_t{0} : FindPageField(start.table, start.name)) {
  SetNameFromPString(start.name);
  gAreas.push_back(this);
  fDocument->AddWatcher(*this);
  SetActive(start.kind == ChartAreaKind::kLive);
  if (start.kind != ChartAreaKind::kLive) return;
  ChartArea* owner = GetOwner();
  if (owner)
    SetTitle(owner->GetAreaName());
  else if (!HasOwnTitle())
    SetTitle(MakeTitle());
  fTools = new ToolStrip(*this);
  if (!start.isWindow) fMenus = new MenuStrip(*this);
  fRuler = new PageRuler(*this, false);
  fUprightRuler = new PageRuler(*this, true);
  SetContentView(new VCanvasScroller(this, *this));
  LayoutPage();
  if (!owner) return;
  owner->fLargeWindow = fReference;
  owner->LayoutPage();
}

ChartArea::~ChartArea() {
  fDocument->RemoveWatcher(*this);
  std::erase(gAreas, this);
  ZvRefFree(fReference);
  if (ChartArea* owner = GetOwner()) owner->LayoutPage();
  VView::MarkDestroying();
  SetContentView(nullptr);  // it asks this one for its objects
}

// --- Who it is ---

ChartArea* ChartArea::Find(int32_t reference) {
  const auto found = std::ranges::find(gAreas, reference, &ChartArea::GetReference);
  return found == gAreas.end() ? nullptr : *found;
}

ChartArea* ChartArea::GetCurrent() { return Find(*gCurrent); }
void ChartArea::MakeCurrent() { *gCurrent = fReference; }

ChartArea* ChartArea::MakeHidden() { return new ChartArea({}, {.kind = ChartAreaKind::kHidden}); }

bool ChartArea::CloseHidden() {
  const std::vector<ChartArea*> areas = gAreas;
  bool isOneForgotten = false;
  for (ChartArea* area : areas) {
    if (area->GetKind() != ChartAreaKind::kHidden) continue;
    isOneForgotten |= area->GetReference() != gDefault;
    delete area;
  }
  return isOneForgotten;
}

ChartArea& ChartArea::GetDefault() {
  if (ChartArea* area = Find(gDefault)) return *area;
  ChartArea* made = MakeHidden();
  gDefault = made->GetReference();
  return *made;
}

// Of its window, or of the object in its form.
PStr<255> ChartArea::GetTitle() const {
  if (!IsOwnWindow()) return fStart.name;
  PStr<255> title;
  if (const WindowRef window = const_cast<ChartArea*>(this)->GetWindowRef())
    GetWTitle(window, title.bytes);
  return title;
}

PStr<255> ChartArea::MakeTitle() {
  constexpr int16_t kTexts = 14512, kUntitled = 1;
  static int32_t number = 0;
  PStr<255> title;
  AppendPascalString(title, GetIndexedString(kTexts, kUntitled), std::to_string(++number));
  return title;
}

// That a method has given to the window; others are numbered.
bool ChartArea::HasOwnTitle() const {
  constexpr int16_t kWindowTexts = 163, kNumberedTitle = 2;
  const PStr<255> title = GetTitle(), numbered = GetIndexedString(kWindowTexts, kNumberedTitle);
  return !title.IsEmpty() && !title.View().starts_with(numbered.View());
}

void ChartArea::SetTitle(PView title) {
  if (IsOwnWindow()) SetWTitle(GetWindowRef(), PStr<255>(title));
}

// --- The view ---

VCanvas& ChartArea::GetCanvas() const {
  return static_cast<VCanvasScroller*>(GetContentView())->GetCanvas();
}

// Menus and tools, one below the other. Answers where the page can begin.
int32_t ChartArea::LayoutStrips() {
  const PageSettings& settings = fDocument->settings;
  const bool hasMenus = fMenus && settings.showsMenuBar && !GetLargeWindow(),
             hasTools = settings.showsTools || settings.showsChartButton || GetLargeWindow();
  int32_t top = 0;
  const auto place = [&](VView* strip, bool isShown, int32_t height) {
    if (!strip) return;
    strip->SetVisible(isShown);
    strip->SetPosition(0, top, Redraw::kLater);
    strip->SetSize(fWidth, isShown ? height : 0, Redraw::kLater);
    if (isShown) top += height;
  };
  place(fMenus, hasMenus, MenuStrip::kHeight);
  place(fTools, hasTools, ToolStrip::kHeight);
  return top;
}

void ChartArea::Layout() {
  VFrame* content = GetContentView();
  if (!fTools || !content) return;
  const PageSettings& settings = fDocument->settings;
  int32_t top = LayoutStrips();
  const int32_t left = settings.showsVerticalRuler ? PageRuler::kWidth : 0;
  fRuler->SetVisible(settings.showsHorizontalRuler);
  fRuler->SetPosition(left, top, Redraw::kLater);
  fRuler->SetSize(fWidth - left, PageRuler::kHeight, Redraw::kLater);
  if (settings.showsHorizontalRuler) top += PageRuler::kHeight;
  fUprightRuler->SetVisible(settings.showsVerticalRuler);
  fUprightRuler->SetPosition(0, top, Redraw::kLater);
  fUprightRuler->SetSize(PageRuler::kWidth, std::max(fHeight - top, 0), Redraw::kLater);
  GetScroller().ShowBars(settings.showsHorizontalBar || settings.showsVerticalBar);
  content->SetPosition(left, top, Redraw::kLater);
  content->SetSize(fWidth - left, std::max(fHeight - top, 0), Redraw::kLater);
  FitAttachedCharts(*fDocument, kChartFillsView, GetShownArea());
}

void ChartArea::LayoutPage() {
  if (!GetContentView()) return;
  const PageSettings& settings = fDocument->settings;
  CanvasSettings canvas = GetCanvas().GetSettings();
  canvas.gridStep = std::max<int32_t>(PixelsOfUnits(settings.gridStep), 1);
  GetCanvas().SetSettings(canvas);
  Layout();
  Refresh(Redraw::kLater);
}

void ChartArea::SetZoom(double zoom) {
  VCanvas& canvas = GetCanvas();
  if (zoom == canvas.GetZoom()) return;
  EndText();
  const VPoint middle(canvas.GetWidth() / 2, canvas.GetHeight() / 2);
  VPoint onPage = canvas.ToPage(middle);
  const ChartObjectList selected = fDocument->GetSelected();
  VRect place = ToPage(ExtentOf(selected.empty() ? fDocument->GetObjects() : selected));
  if (selected.empty()) {
    const VPoint from = canvas.ToPage(VPoint(0, 0)),
                 to = canvas.ToPage(VPoint(canvas.GetWidth(), canvas.GetHeight()));
    place &= VRect(from.GetX(), from.GetY(), to.GetX() - from.GetX(), to.GetY() - from.GetY());
  }
  if (!place.IsEmpty())
    onPage = VPoint(place.GetX() + place.GetWidth() / 2, place.GetY() + place.GetHeight() / 2);
  canvas.SetZoom(zoom, onPage, middle);
  fDocument->settings.zoom = static_cast<Fixed>(zoom * 65536);
  if (GetTool() == kTextTool && zoom != 1) SetTool(kArrowTool);
  fTools->Refresh(Redraw::kLater);
}

// --- Tools ---

void ChartArea::SetTool(ChartTool tool, bool stays) {
  fCorners.reset();
  if (tool != kTextTool) EndText();
  if (const auto polygon = std::move(fPolygon)) polygon->Finish(false);
  PageSettings& settings = fDocument->settings;
  settings.toolStays = stays;
  if (settings.tool == tool) return;
  settings.tool = tool;
  if (tool != kArrowTool) fDocument->Select({});
  if (fTools) fTools->Refresh(Redraw::kLater);
}

DocPoint ChartArea::ToolPoint(const VPoint& inCanvas) const {
  const DocPoint point = ToDocument(GetCanvas().ToPage(inCanvas));
  return fDocument->settings.snapsToGrid ? fDocument->SnapToGrid(point) : point;
}

void ChartArea::ShowDrawn(ChartObjectRef object) {
  const ChartObjectRef before = std::exchange(fDrawn, std::move(object));
  if (!GetContentView()) return;
  for (const ChartObjectRef& changed : {before, fDrawn})
    if (changed) RefreshPage(InkBounds(*changed), Redraw::kNow);
}

void ChartArea::InsertDrawn(ChartObject object) {
  constexpr int16_t kErrors = 14521, kOffPage = 23;
  if (!fDocument->GetSize().extent.Meets(ExtentOf(object))) {
    EndTool();
    return Alert(GetIndexedString(kErrors, kOffPage));
  }
  {
    ChartChange change(*fDocument, ChartUndoKind::kInsert);
    change.Select({change.Add(std::move(object))});
  }
  EndTool();
}

void ChartArea::EndTool() {
  if (!fDocument->settings.toolStays) SetTool(kArrowTool);
}

bool ChartArea::PressTool(VClic& click, DocPoint point) {
  switch (GetTool()) {
    case kArrowTool: return false;
    case kTextTool: PressText(click, point); return true;
    case kPolygonTool: {
      auto polygon = std::move(fPolygon);  // it ends the tool when it is done
      const bool goesOn = polygon ? polygon->Press(point) : true;
      if (!polygon) polygon = std::make_unique<PolygonDrawing>(*this, point);
      if (goesOn) fPolygon = std::move(polygon);
      return true;
    }
    default: DragNewShape(*this, click, point); return true;
  }
}

// Before the canvas gets it, which moves the selection with the arrow keys.
bool ChartArea::TakeToolKey(ZvEvent& event) {
  constexpr uint32_t kIsKey = 1u << 31;
  const EventRecord record{
      event.what, static_cast<uint32_t>(event.message) & ~kIsKey, event.when, {}, event.modifiers};
  if (!fPolygon && !fText) {
    const int16_t key = VKeySwitch(record, true).GetKey();
    if (key == kEscapeKey && fCorners) {
      fCorners.reset();
      event.message = kZvRunMethod;
      return true;
    }
    const bool deletes = key == kDeleteKey || key == kForwardDeleteKey;
    if (!deletes) return false;
    DoEditCommand(kEditClear);
    event.message = kZvRunMethod;
    return true;
  }
  event.message = kZvRunMethod;
  if (!fToolKey.SetFromEvent(record, true)) return true;
  if (fText) {
    const int16_t key = fToolKey.GetKey();
    if (key == kEscapeKey || key == kEnterKey)
      EndText();
    else if (fText->HandleKey(fToolKey) == kKeyNotUsed)
      event.message = kZvNotDone;
    return true;
  }
  auto polygon = std::move(fPolygon);
  const PolygonDrawing::Key result = polygon->HandleKey(fToolKey);
  if (result != PolygonDrawing::Key::kDone) fPolygon = std::move(polygon);
  if (result == PolygonDrawing::Key::kNotUsed) event.message = kZvNotDone;
  return true;
}

// F1 to F4 undo, cut, copy and paste. With Ctrl and Shift a letter is for the page's menus.
bool ChartArea::TakePageKey(const ZvEvent& event) {
  constexpr EditCommand kCommands[] = {kEditUndo, kEditCut, kEditCopy, kEditPaste};
  constexpr uint32_t kIsKey = 1u << 31;
  const uint32_t message = static_cast<uint32_t>(event.message) & ~kIsKey;
  const int16_t key =
      VKeySwitch({event.what, message, event.when, {}, event.modifiers}, true).GetKey();
  if (key >= kF1Key && key < kF1Key + std::ssize(kCommands)) {
    DoEditCommand(kCommands[key - kF1Key]);
    return true;
  }
  constexpr uint16_t kForPage = kCommandModifier | kShiftModifier;
  if (IsOwnWindow() || (event.modifiers & kForPage) != kForPage) return false;
  const int character = std::toupper(static_cast<int>(message & 0xFF));
  return character >= 'A' && character <= 'Z' &&
         gChartMenus.takeKey(*this, static_cast<char>(character));
}

void ChartArea::PropagateState(bool busy) {
  if (!busy && fPolygon) {
    int32_t h, v;
    GetCanvas().GetMouseLocal(h, v);
    fPolygon->FollowMouse(ToolPoint({h, v}));
  }
  if (!busy && fText) fText->Idle();
  VPlugIn::PropagateState(busy);
  if (!busy && fTools) fTips.Idle();
  if (!busy) UpdateMenus();
  for (PageRuler* ruler : {fRuler, fUprightRuler})
    if (ruler && ruler->IsVisible()) ruler->Follow();
}

// --- Texts ---

PagePlace ChartArea::PlaceInWindow() const {
  int32_t h, v;
  GetCanvas().GetOrigin(h, v);
  const VPoint corner = GetCanvas().ToView(VPoint(0, 0));
  const DocRect& page = fDocument->GetSize().extent;
  return {{page.top, page.left}, {ClampToPort(v + corner.GetY()), ClampToPort(h + corner.GetX())}};
}

void ChartArea::DrawTool(const ObjectDrawing& drawing, const DocRect& area) {
  if (fText) return fText->Draw(drawing.place);
  PageModel::DrawTool(drawing, area);
  if (fCorners) fCorners->Draw(drawing.place);
}

void ChartArea::BeginText(const ChartObject& text) {
  EndText();
  if (!GetContentView() || !IsEditable() || text.rotation % 360 != 0 || GetCanvas().GetZoom() != 1)
    return;
  fDocument->Select({});
  fText = std::make_unique<TextEditing>(*this, text);
  fText->SetFocused(HasFocus() || IsOwnWindow());
}

void ChartArea::EndText() {
  const auto text = std::move(fText);
  if (!text) return;
  text->Finish();
  EndTool();
}

std::optional<ChartArea::PausedText> ChartArea::PauseText() {
  if (!fText) return {};
  PausedText paused{fText->GetObject().id, fText->GetSelection()};
  EndText();
  const ChartObjectRef written = fDocument->GetSingleSelection();
  if (paused.id == 0 && written) paused.id = written->id;  // it is on the page only now
  return fDocument->FindIndex(paused.id) ? std::optional(paused) : std::nullopt;
}

void ChartArea::ResumeText(const std::optional<PausedText>& text) {
  const ChartObjectRef object = text ? fDocument->Find(text->id, false) : nullptr;
  if (!object) return;
  BeginText(*object);
  if (fText) fText->Select(text->selection);
}

// In a text, or beside all of them: then it begins there, in a box as wide as it is drawn.
void ChartArea::PressText(VClic& click, DocPoint point) {
  const FrameRef self(this);
  if (fText && !fText->Contains(point)) {
    const bool stays = std::exchange(fDocument->settings.toolStays, true);
    EndText();
    fDocument->settings.toolStays = stays;
  }
  if (!fText) {
    const ChartObjectRef text = TextAt(fDocument->GetObjects(), point);
    if (text)
      BeginText(*text);
    else
      BeginText(NewText(*this, click, point));
    if (!text) return;
  }
  if (self && fText) fText->Click(click, point);
}

void ChartArea::SetLook(Look look, const LookValue& value) {
  if (fText)
    fText->SetLook(look, value);
  else
    zv::SetLook(*fDocument, look, value);
}

void ChartArea::ActivateArea() {
  VPlugIn::ActivateArea();
  RefreshEditions(*fDocument);
  fDocument->NoteEvent(ChartEvent::kActivated);
  if (fText) fText->SetFocused(true);
}

void ChartArea::DeactivateArea() {
  EndText();
  fDocument->NoteEvent(ChartEvent::kDeactivated);
  VPlugIn::DeactivateArea();
}

// --- What has changed ---

void ChartArea::SelectionChanged() {
  fMenusAreOld = true;
  if (GetContentView()) GetCanvas().Refresh(Redraw::kLater);
}

void ChartArea::PageSizeChanged() {
  FitAttachedCharts(*fDocument, kChartFillsPage, fDocument->GetSize().extent);
  if (GetContentView()) LayoutPage();
}

void ChartArea::RefreshPage(const DocRect& area, Redraw redraw) {
  constexpr int32_t kHandles = 8;
  VRect changed = GetCanvas().ToView(ToPage(area));
  changed.Inset(-kHandles, -kHandles);
  GetCanvas().RefreshRect(changed.GetX(), changed.GetY(), changed.GetWidth(), changed.GetHeight(),
                          redraw);
}

DocRect ChartArea::GetShownArea() const {
  if (!GetContentView()) return {};
  const VCanvas& canvas = GetCanvas();
  const DocPoint corner = ToDocument(canvas.ToPage(VPoint(0, 0))),
                 end = ToDocument(canvas.ToPage(VPoint(canvas.GetWidth(), canvas.GetHeight())));
  DocRect shown = fDocument->GetSize().extent;
  shown.top = std::min(shown.top, corner.v);
  shown.left = std::max(shown.left, corner.h);
  shown.bottom = std::max(shown.bottom, end.v);
  shown.right = std::min(shown.right, end.h);
  return shown;
}

void ChartArea::PageChanged(const DocRect& area) {
  if (!GetContentView()) return;
  fMenusAreOld = true;
  RefreshPage(area, Redraw::kLater);
}

bool ChartArea::FindPart(PView object, PView, Rect& inWindow) {
  constexpr std::string_view kTool = "tool", kMenu = "menu",
                             kPage = "page";  // "tool3", "menu1", "page"
  VFrame* frame = nullptr;
  VRect place;
  if (object.starts_with(kTool) && fTools) {
    frame = fTools;
    place = fTools->RectOf(1 + object.back() - '0');
  } else if (object.starts_with(kMenu) && fMenus) {
    frame = fMenus;
    place = fMenus->RectOf(static_cast<size_t>(object.back() - '1'));
  } else if (object == kPage && GetContentView()) {
    frame = &GetCanvas();
    place = GetCanvas().ToView(GetPage());
  }
  if (!frame) return VPlugIn::FindPart(object, {}, inWindow);
  int32_t h, v;
  frame->GetOrigin(h, v);
  place.SetPosition(place.GetX() + h, place.GetY() + v);
  place.ToQDRect(inWindow);
  return true;
}

// --- Presses ---

bool ChartArea::Press(VClic& click, const VPoint& onPage) {
  if (GetLargeWindow()) return OpenLargeWindow(*this), true;
  MakeCurrent();
  const DocPoint point = ToDocument(onPage);
  fDocument->settings.lastClick = point;
  fPressedPart.reset();
  if (click.HasCommandKey()) fDocument->NoteEvent(ChartEvent::kCommandClick);
  if (!IsEditable()) return false;
  if (fCorners && fCorners->Press(click, point)) return true;
  fCorners.reset();
  if (fText && GetTool() == kArrowTool) {
    if (fText->Contains(point)) return fText->Click(click, point), true;
    EndText();
  }
  if (GetTool() != kArrowTool) {
    const DocPoint from = ToolPoint(click);
    return PressTool(click, from);
  }

  // The first press selects the chart, the next ones what is in it.
  const ChartObjectRef chart = fDocument->GetSingleSelection();
  const bool isInside = chart && chart->GetChart() && !click.HasShiftKey() &&
                        ObjectAt(fDocument->GetObjects(), point) == chart;
  if (!isInside || click.IsDoubleClick()) return false;
  const ChartPart part = ChartPartAt(*chart, point);
  if (part && part == chart->GetChart()->selected && DragChartPart(*this, click, *chart, point))
    return true;
  fPressedPart = {chart, part};
  return false;
}

// A press that has moved nothing chooses a part of the chart.
void ChartArea::FinishClick() {
  const auto pressed = std::exchange(fPressedPart, std::nullopt);
  if (pressed && fDocument->GetSingleSelection() == pressed->chart)
    fDocument->SelectChartPart(pressed->chart->id, pressed->part);
}

bool ChartArea::DispatchClick(VClic& click) {
  const FrameRef self(this);
  const bool isTaken = VPlugIn::DispatchClick(click);
  if (self && !click.IsReleased()) FinishClick();
  return isTaken;
}

void ChartArea::DoubleClick(CanvasKey key, VClic&) {
  fDocument->NoteEvent(ChartEvent::kDoubleClick);
  const bool isTold = eventMask >> (static_cast<int>(ChartEvent::kDoubleClick) - 1) & 1;
  const ChartObjectRef object = fDocument->Find(static_cast<int32_t>(key), false);
  if (!object || isTold) return;
  if (object->Kind() == ChartObjectKind::kText)
    BeginText(*object);
  else if (CornerEditing::IsFor(*object) && IsEditable())
    fCorners = std::make_unique<CornerEditing>(*this, *object);
  else
    gChartMenus.openDialog(*this, *object);
}

void ChartArea::ShowContextMenu(VClic&) {
  if (!GetLargeWindow()) gChartMenus.showContextMenu(*this);
}

// --- Edit menu ---

int32_t ChartArea::GetEditCommands() const {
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
  if (!(GetEditCommands() & EditBit(command))) return;
  if (fText) return fText->DoEditCommand(command);
  fCorners.reset();
  switch (command) {
    case kEditUndo: fDocument->GetSteps().Undo(); break;
    case kEditRedo: fDocument->GetSteps().Redo(); break;
    case kEditCut: CutSelection(*fDocument); break;
    case kEditCopy: CopySelection(*fDocument); break;
    case kEditPaste: PasteOnPage(*fDocument); break;
    case kEditClear: fDocument->DeleteSelection(); break;
    case kEditSelectAll: fDocument->SelectAll(); break;
  }
}

// While a text is written, each key and click may have changed what they show.
void ChartArea::UpdateMenus() {
  if (!IsOwnWindow() || !(std::exchange(fMenusAreOld, false) || fText)) return;
  fMenusAreOld = fText != nullptr;
  gChartMenus.updateBar(*this);
}

void ChartArea::ShowEditMenu() {
  const UndoSteps& steps = fText ? fText->GetSteps() : fDocument->GetSteps();
  VStr<255> undo, redo;
  undo.FromPString(PStr<255>(GetUndoState(steps).name));
  redo.FromPString(PStr<255>(GetRedoState(steps).name));
  VEngine::SetMenuEnableBits(GetEditCommands(), undo, redo);
}

// --- The record ---

// What is shown belongs to the record that was current until now: it has been stored with it.
void ChartArea::LoadRecord() {
  if (ChartArea* large = GetLargeWindow()) large->LoadRecord();
  fText.reset();
  fCorners.reset();
  fPolygon.reset();
  if (fField != 0) LoadPageOfRecord(*fDocument, fStart.table, fField);
}

void ChartArea::StoreRecord() {
  EndText();
  if (ChartArea* large = GetLargeWindow()) large->EndText();
  if (fField != 0 && fDocument->IsChanged() && fDocument->IsEditable()) KeepPageOfRecord(*this);
}

// --- Events ---

// Slices one below the other, as large as the page is. Nobody tells the area of the records that
// are printed.
ZvEvent ChartArea::Print(const AreaPlace& place, ZvEvent event) {
  if (event.what == kZvAreaPrintHeight && fPrinted == 0 && !fDocument->IsChanged()) LoadRecord();
  const DocRect& page = fDocument->GetSize().extent;
  const ChartObjectList& objects = fDocument->GetObjects();
  const int32_t height =
      objects.empty() ? 0 : PixelsOfUnits(int64_t{page.top} - ExtentOf(objects).bottom) + 1;
  if (event.what == kZvAreaPrintHeight) {
    event.message = std::max(height - fPrinted, 0);
    return event;
  }
  ClipSaver clip;
  clip.ClipTo(place.rect);
  const DocPoint corner{AddUnits(page.top, -int64_t{UnitsOfPixels(fPrinted)}), page.left};
  const ObjectDrawing drawing{{corner, {place.rect.top, place.rect.left}},
                              fDocument->settings.showsValues};
  const DocPoint end = drawing.place.ToPage({place.rect.bottom, place.rect.right});
  DrawObjects(objects, drawing, RectBetween(corner, end));
  fPrinted += place.rect.bottom - place.rect.top;
  if (fPrinted >= height) fPrinted = 0;  // the next record begins anew
  return event;
}

ZvEvent ChartArea::HandlePageEvent(const AreaPlace& place, ZvEvent event) {
  constexpr int16_t kLeastWidth = 300, kLeastHeight = 150;
  switch (event.what) {
    case kZvAreaPrintHeight:
    case kZvAreaPrint: return Print(place, event);
    case kZvAreaSizeLimits:
      event.message = kLeastHeight << 16 | kLeastWidth;
      event.modifiers = kZvAreaHasLimits;
      return event;
    case kZvAreaRecordChanged:
      LoadRecord();
      event.modifiers = 1;
      return event;
    case kZvAreaRecordIsLeft:
      if (event.when == 0) StoreRecord();
      return event;
    case kZvAreaInitialise:
      if (fField == 0 && !IsOwnWindow()) LoadAreaPage(*fDocument, fStart.name, usesServerFiles[1]);
      LoadRecord();
      break;
    case kZvAreaEnd:
      EndText();
      if (AskToKeepPage(*this) || event.message == kZvClosedByProgram) {
        CloseLargeWindow(*this);
        break;
      }
      event.message = kZvStaysOpen;
      return event;
    case kZvAreaDeselect: StoreRecord(); break;
    case kZvAreaActivate:
    case kZvAreaDeactivate:
      if (IsOwnWindow()) gChartMenus.showInBar(*this, event.what == kZvAreaActivate);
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
  const FrameRef self(this);
  event = HandleAreaEvent(place, event);
  if (self && event.what == kZvAreaEnd && event.message != kZvStaysOpen) DestroyFrame(this);
  return event;
}

}  // namespace zv
