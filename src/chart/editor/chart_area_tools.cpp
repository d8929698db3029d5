// What the user does on a page with tools, mouse and keys.
#include "chart/editor/chart_area.h"

#include <algorithm>
#include <cctype>

#include "chart/document/objects/hit_test.h"
#include "chart/document/objects/object_drawing.h"
#include "chart/document/objects/object_geometry.h"
#include "chart/editor/chart_parts.h"
#include "chart/editor/chart_windows.h"
#include "chart/editor/files/editions.h"
#include "chart/editor/tools/chart_part_drag.h"
#include "chart/editor/tools/corner_editing.h"
#include "chart/editor/tools/shape_tools.h"
#include "chart/editor/tools/text_editing.h"
#include "chart/editor/tools/text_tool.h"
#include "chart/editor/view/tool_strip.h"
#include "resources/charts/pages.h"
#include "toolbox/core/keys.h"
#include "toolbox/screen/alerts.h"
#include "zvplugin.h"

namespace zv {

// --- Tools ---

void ChartArea::SetTool(ChartTool tool, bool stays) {
  // Runs before the test for the same tool, so choosing the current tool again still ends the
  // corner handles and a begun polygon. A text being written goes on only when the new tool is the
  // text tool.
  fCorners.reset();
  if (tool != kTextTool) EndText();
  EndPolygon();
  PageSettings& settings = fDocument->settings;
  settings.toolStays = stays;
  // The wish to stay is noted by now: choosing the same tool a second time can still make it stay,
  // or stop it from staying.
  if (settings.tool == tool) return;
  settings.tool = tool;
  if (tool != kArrowTool) fDocument->Select({});
  if (fTools) fTools->Refresh(Redraw::kLater);
}

// The member is emptied before the polygon finishes. Should finishing lead back here through
// EndTool and SetTool, there is no polygon left to finish twice.
void ChartArea::EndPolygon() {
  if (const auto polygon = std::move(fPolygon)) polygon->Finish(false);
}

void ChartArea::EndDrawing() {
  EndText();
  EndPolygon();
}

// From canvas pixels to page pixels to document units. Snapping comes last because the grid is one
// of the document, not of the screen.
DocPoint ChartArea::ToolPoint(const VPoint& inCanvas) const {
  const DocPoint point = ToDocument(GetCanvas().ToPage(inCanvas));
  return fDocument->settings.snapsToGrid ? fDocument->SnapToGrid(point) : point;
}

// Refreshes the place of the old drawing as well as that of the new one, so that nothing of the
// old one is left behind. Null is allowed on either side: null as the new object just wipes the
// old.
void ChartArea::ShowDrawn(ChartObjectRef object) {
  const ChartObjectRef before = std::exchange(fDrawn, std::move(object));
  if (!GetContentView()) return;
  for (const ChartObjectRef& changed : {before, fDrawn})
    if (changed) RefreshPage(InkBounds(*changed), Redraw::kNow);
}

void ChartArea::RefuseOffPage() { Alert(kMovesOffPageText); }

// An object that doesn't touch the page at all is dropped, with an alert after the tool has ended.
// One that only partly overlaps the page is kept.
void ChartArea::InsertDrawn(ChartObject object) {
  if (!fDocument->GetSize().extent.Meets(ExtentOf(object))) {
    EndTool();
    return RefuseOffPage();
  }
  {
    // The inner block closes the change before EndTool runs. Going back to the arrow leaves the
    // selection alone, so the new object is still selected afterwards.
    ChartChange change(*fDocument, ChartUndoKind::kInsert);
    change.Select({change.Add(std::move(object))});
  }
  EndTool();
}

void ChartArea::EndTool() {
  if (!fDocument->settings.toolStays) SetTool(kArrowTool);
}

// Draws at a default size around a point, with no dragging. The point isn't snapped to the grid,
// unlike the one from ToolPoint. False means that the arrow is chosen and there is nothing to
// draw.
bool ChartArea::DrawAround(const VPoint& onPage) {
  const DocPoint middle = ToDocument(onPage);
  if (GetTool() == kArrowTool) return false;
  if (GetTool() == kTextTool)
    BeginText(NewTextAround(*this, middle));
  else
    InsertDrawn(NewShapeAround(GetTool(), middle, fDocument->settings));
  return true;
}

bool ChartArea::PressTool(VClic& click, DocPoint point) {
  switch (GetTool()) {
    case kArrowTool: return false;
    case kTextTool: PressText(click, point); return true;
    case kPolygonTool: {
      auto polygon = std::move(fPolygon);  // it ends the tool when it is done
      // The first press finds no polygon, so it counts as going on and a new one is made from the
      // point. A later press goes to the polygon taken out above, which is put back only if it
      // wants more points; otherwise it dies with this block.
      const bool goesOn = polygon ? polygon->Press(point) : true;
      if (!polygon) polygon = std::make_unique<PolygonDrawing>(*this, point);
      if (goesOn) fPolygon = std::move(polygon);
      return true;
    }
    default: DragNewShape(*this, click, point); return true;
  }
}

// Before the canvas gets it, which moves the selection with the arrow keys. Digits choose a tool.
bool ChartArea::TakeToolKey(ZvEvent& event) {
  constexpr uint32_t kIsKey = 1u << 31;
  const EventRecord record{
      event.what, static_cast<uint32_t>(event.message) & ~kIsKey, event.when, {}, event.modifiers};
  if (!fPolygon && !fText) {
    const int16_t key = VKeySwitch(record, true).GetKey();
    // One too many would cancel the record, and what was drawn with it.
    const bool isKept = fField != 0 && fDocument->GetSelection().empty() &&
                        fDocument->IsEditable() && fDocument->GetSteps().CanUndo();
    // Escape takes one thing at a time: with corner handles showing, the first press removes only
    // these. Without them it brings back the arrow, or is swallowed for the reason above.
    if (key == kEscapeKey && (fCorners || GetTool() != kArrowTool || isKept)) {
      fCorners ? fCorners.reset() : SetTool(kArrowTool);
      event.message = kZvRunMethod;
      return true;
    }
    const bool deletes = key == kDeleteKey || key == kForwardDeleteKey;
    if (deletes) DoEditCommand(kEditClear);
    const bool isPlain = (event.modifiers & (kCommandModifier | kOptionModifier)) == 0;
    // The digit becomes an index from 0: '1' gives 0 and '3' gives 2. Other keys give numbers
    // outside the tools, so it is for ChooseTool to say whether it took the key. With Command or
    // Option held, no tool is asked.
    if (!deletes && !(isPlain && fTools && fTools->ChooseTool(key - '1'))) return false;
    event.message = kZvRunMethod;
    return true;
  }
  // From here on a text or a polygon is being made, and it gets the key first. The event counts as
  // handled unless the text or polygon says that it didn't use the key; then kZvNotDone passes it
  // on.
  event.message = kZvRunMethod;
  if (!fToolKey.SetFromEvent(record, true)) return true;
  if (fText) {
    const int16_t key = fToolKey.GetKey();
    // Escape ends a text just as Enter does: both go through EndText, which finishes it.
    if (key == kEscapeKey || key == kEnterKey)
      EndText();
    else if (fText->HandleKey(fToolKey) == kKeyNotUsed)
      event.message = kZvNotDone;
    return true;
  }
  // Taken out while it handles the key, as in PressTool, since a key may end the tool and with it
  // any polygon still held by the area. It goes back unless it is done, also when it had no use
  // for the key.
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
  // Relies on the codes of F1 to F4 following one another in the order of the table: F1 gives
  // index 0, undo, and F4 gives index 3, paste. Modifiers make no difference here.
  if (key >= kF1Key && key < kF1Key + std::ssize(kCommands)) {
    DoEditCommand(kCommands[key - kF1Key]);
    return true;
  }
  constexpr uint16_t kForPage = kCommandModifier | kShiftModifier;
  if (IsOwnWindow() || (event.modifiers & kForPage) != kForPage) return false;
  // The mask keeps the value between 0 and 255, which toupper needs. The letters then match in
  // either case: 'c' is asked for as 'C'.
  const int character = std::toupper(static_cast<int>(message & 0xFF));
  return character >= 'A' && character <= 'Z' &&
         gChartMenus.takeKey(*this, static_cast<char>(character));
}

// --- Texts ---

PagePlace ChartArea::PlaceInWindow() const {
  // Pairs the page's top left corner with the point where it shows in the window: the canvas
  // origin plus the corner's place in the canvas. With an origin of 20 and a corner scrolled to
  // -300, that is -280. Far scrolling is clamped to what a port coordinate can hold.
  int32_t h, v;
  GetCanvas().GetOrigin(h, v);
  const VPoint corner = GetCanvas().ToView(VPoint(0, 0));
  const DocRect& page = fDocument->GetSize().extent;
  return {{page.top, page.left}, {ClampToPort(v + corner.GetY()), ClampToPort(h + corner.GetX())}};
}

// While a text is being written it alone is drawn, and the rest is passed over. Corner handles
// come last, so they lie on top.
void ChartArea::DrawTool(const ObjectDrawing& drawing, const DocRect& area) {
  if (fText) return fText->Draw(drawing.place);
  PageModel::DrawTool(drawing, area);
  if (fCorners) fCorners->Draw(drawing.place);
}

// May refuse, so callers have to look at fText afterwards. A text must be upright, where 360 or
// 720 degrees count as upright and 90 doesn't, and the zoom must be 1. The text before it has
// ended even if the new one is refused.
void ChartArea::BeginText(const ChartObject& text) {
  EndText();
  if (!GetContentView() || !IsEditable() || text.rotation % 360 != 0 || GetCanvas().GetZoom() != 1)
    return;
  fDocument->Select({});
  fText = std::make_unique<TextEditing>(*this, text);
  fText->SetFocused(HasFocus() || IsOwnWindow());
}

// Texts are written at their own size, so the page shows in its own from now on.
void ChartArea::OpenText(const ChartObject& text) {
  // Tests the same as BeginText, so that the zoom doesn't change for a text that would then be
  // refused.
  if (IsEditable() && text.rotation % 360 == 0) SetZoom(1);
  BeginText(text);
}

// The member must be empty before EndTool: that may call SetTool with the arrow, which comes back
// to EndText and then finds nothing to do.
void ChartArea::EndText() {
  const auto text = std::move(fText);
  if (!text) return;
  text->Finish();
  EndTool();
}

std::optional<ChartArea::PausedText> ChartArea::PauseText() {
  if (!fText) return {};
  // Id and selection are copied first, because EndText destroys the editing object. Nothing is
  // answered if the text is no longer on the page once it has ended.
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

TextEditing* ChartArea::TakeUpText() {
  if (!fText && fLeftText) {
    // The left text is forgotten even if it can't be resumed, so it is tried once only. fIsTakenUp
    // marks a text opened here, which LeaveTakenText puts away again; one the user has opened
    // stays open.
    ResumeText(std::exchange(fLeftText, std::nullopt));
    fIsTakenUp = fText != nullptr;
  }
  return fText.get();
}

void ChartArea::LeaveTakenText() {
  if (std::exchange(fIsTakenUp, false)) LeaveText();
}

// In a text, or beside all of them: then it begins there, in a box as wide as it is drawn.
void ChartArea::PressText(VClic& click, DocPoint point) {
  const FrameRef self(this);
  if (PressWrittenText(click, point)) return;
  if (fText) {
    // EndText would go back to the arrow unless the tool stays. It is made to stay for that one
    // call, so that this press can go on with the text tool, and then gets its own setting back.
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
    // For a new text the press has already been used to draw its box. Only a text that was there
    // before gets the click, to place the caret.
    if (!text) return;
  }
  // The area may be gone by now, or BeginText may have refused.
  if (self && fText) fText->Click(click, point);
}

// With Option the user chooses a field for the place of the caret.
bool ChartArea::PressWrittenText(VClic& click, DocPoint point) {
  if (!fText || !fText->Contains(point)) return false;
  if (click.HasOptionKey())
    gChartMenus.chooseField(*this, click.HasShiftKey() || IsOwnWindow());
  else
    fText->Click(click, point);
  return true;
}

// The text being written comes before the document. The qualifier is needed because this method
// hides the free function of the same name.
void ChartArea::SetLook(Look look, const LookValue& value) {
  if (fText)
    fText->SetLook(look, value);
  else
    zv::SetLook(*fDocument, look, value);
}

void ChartArea::ActivateArea() {
  VPlugIn::ActivateArea();
  fLeftText.reset();
  RefreshEditions(*fDocument);
  fDocument->NoteEvent(ChartEvent::kActivated);
  if (fText) fText->SetFocused(true);
}

// The mirror of ActivateArea: the text ends and the event is noted while the area is still active,
// and the base class comes last.
void ChartArea::DeactivateArea() {
  EndText();
  fDocument->NoteEvent(ChartEvent::kDeactivated);
  VPlugIn::DeactivateArea();
}

// --- Presses ---

bool ChartArea::Press(VClic& click, const VPoint& onPage) {
  if (GetLargeWindow()) return OpenLargeWindow(*this), true;
  SetCurrent(this);
  const DocPoint point = ToDocument(onPage);
  fDocument->settings.lastClick = point;
  fPressedPart.reset();
  if (click.HasCommandKey()) fDocument->NoteEvent(ChartEvent::kCommandClick);
  if (fStart.isPlain) return true;
  if (!IsEditable()) return false;
  // Corner handles get the press first. One that misses them puts them away and then goes on as an
  // ordinary press.
  if (fCorners && fCorners->Press(click, point)) return true;
  fCorners.reset();
  if (fText && GetTool() == kArrowTool) {
    if (PressWrittenText(click, point)) return true;
    EndText();
  }
  if (GetTool() != kArrowTool) {
    const DocPoint from = ToolPoint(click);
    return PressTool(click, from);
  }

  // The first press selects the chart, the next ones what is in it.
  const ChartObjectRef chart = fDocument->GetSingleSelection();
  // Looks at the selection as it was before this press. The chart must also be the object found at
  // the point, so one lying over it keeps the press for itself.
  const bool isInside = chart && chart->GetChart() && !click.HasShiftKey() &&
                        ObjectAt(fDocument->GetObjects(), point) == chart;
  if (!isInside || click.IsDoubleClick()) return false;
  const ChartPart part = ChartPartAt(*chart, point);
  // Only a part that is already chosen can be dragged. Any other is just remembered, and
  // FinishClick chooses it if the chart hasn't moved in the meantime.
  if (part && part == chart->GetChart()->selected && DragChartPart(*this, click, *chart, point))
    return true;
  fPressedPart = {chart, part};
  return false;
}

// Whoever drags the chart chooses none of its parts, also when the drag is given up.
void ChartArea::FitDrag(CanvasChange& change) {
  PageModel::FitDrag(change);
  if (!fPressedPart) return;
  const ChartObject& chart = *fPressedPart->chart;
  const VRect* const place = change.Find(static_cast<CanvasKey>(chart.id));
  if (place && !(*place == ToPage(ExtentOf(chart)))) fPressedPart.reset();
}

// A press that has moved nothing chooses a part of the chart.
void ChartArea::FinishClick() {
  const auto pressed = std::exchange(fPressedPart, std::nullopt);
  // If the press has changed the selection, or put another object in the chart's place, the
  // references differ and no part is chosen.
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
  // Event number n has bit n - 1 of the mask, so event 5 would be bit 4. If the form listens for
  // double clicks, it decides what happens and nothing is opened here.
  const bool isTold = eventMask >> (static_cast<int>(ChartEvent::kDoubleClick) - 1) & 1;
  const ChartObjectRef object = fDocument->Find(static_cast<int32_t>(key), false);
  if (!object || isTold) return;
  if (object->Kind() == ChartObjectKind::kText) {
    OpenText(*object);
  } else if (CornerEditing::IsFor(*object) && IsEditable()) {
    fCorners = std::make_unique<CornerEditing>(*this, *object);
    ShowDrawn(fDrawn);  // with the handles
  } else {
    gChartMenus.openDialog(*this, *object);
  }
}

void ChartArea::ShowContextMenu(const VPoint&, Point onScreen) {
  if (GetLargeWindow() || fStart.isPlain) return;
  GetCanvas().Refresh(Redraw::kNow);  // the menu is about what has just been selected
  gChartMenus.showContextMenu(*this, onScreen);
}

}  // namespace zv
