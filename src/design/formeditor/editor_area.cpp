/*
 * Joins a scrolling canvas to the form being edited, and turns presses, keys and commands into
 * changes of that form, depending on the tool in hand. Press chooses the action by tool and
 * returns false for what it leaves to the canvas. Columns and entry order are dragged by VDragger
 * objects, which show a line while they move. Texts are typed in place through fTyping, which is
 * ended before another tool, press or selection takes over. Changes of the form and its selection
 * come back through FormChanged and SelectionChanged, which tell the canvas. gOpen lists the open
 * areas, so that changed preferences reach them together.
 */
#include "design/formeditor/editor_area.h"

#include <algorithm>
#include <cstdlib>
#include <ranges>
#include <utility>

#include "design/common/design_commands.h"
#include "design/formeditor/edit/entry_order_edit.h"
#include "design/formeditor/edit/marker_drag.h"
#include "design/formeditor/edit/natural_size.h"
#include "design/formeditor/edit/object_methods.h"
#include "design/formeditor/edit/paste.h"
#include "design/formeditor/edit/tool_keys.h"
#include "design/formeditor/editor_commands.h"
#include "design/formeditor/form_menus.h"
#include "design/formeditor/listbox/columns.h"
#include "design/formeditor/tool_buttons.h"
#include "forms/look/hsv.h"
#include "forms/model/layout/entry_order.h"
#include "forms/model/layout/object_places.h"
#include "platform/draw/draw_port.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_events.h"
#include "resources/formeditor/menus.h"
#include "shell/design_windows.h"
#include "toolbox/controls/bridge/cursor.h"
#include "toolbox/core/keys.h"
#include "toolbox/screen/colours.h"
#include "toolbox/views/canvas/canvas_drags.h"
#include "toolbox/views/drag/dragger.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

// In the hue of what is highlighted on this desktop, and as strong as ever.
int32_t HandleColour(int32_t usual) {
  RGBColor highlight, colour = RGBFromLong(usual);
  LMGetHiliteRGB(&highlight);
  HSVFloat hsv, wanted;
  RGBToHSV(highlight, wanted);
  // A grey highlight has saturation 0 and so no hue of its own; taking one over would tint the
  // handles in a colour that means nothing.
  if (wanted.saturation == 0) return usual;
  RGBToHSV(colour, hsv);
  hsv.hue = wanted.hue;
  HSVToRGB(hsv, colour);
  return LongFromRGB(colour);
}

// A press that trembled, where the canvas doesn't tell it from a drag.
bool IsTooSmallForText(const VRect& drawn) {
  // Both sides must reach 4: a frame of 3 by 40 is refused, one of 4 by 4 is taken. DrawObject
  // asks this for typed texts alone, since a line may well be flat.
  constexpr int32_t kSmallest = 4;
  return drawn.GetWidth() < kSmallest || drawn.GetHeight() < kSmallest;
}

}  // namespace

// Members are built in the order of their declaration, so fCanvas exists before fTyping, which is
// given it. UseOptions comes last and brings grid, colours and display into the new canvas.
// `toolChanged` must hold a function, since SetTool calls it without a test.
EditorArea::EditorArea(const AreaPlace& place, LayoutEditor& editor, CommandTarget& target,
                       std::function<void()> toolChanged)
    : VPlugIn(place),
      FormCanvasModel(editor),
      fCanvas(MakeCanvas()),
      fTarget(target),
      fToolChanged(std::move(toolChanged)),
      fTyping(fCanvas, editor) {
  GetEditor().AddWatcher(*this);
  SetActive(true);
  gOpen.push_back(this);
  UseOptions();
}

// Runs while fCanvas is being initialised, so members declared after it, such as fTyping and
// fTool, don't exist yet and must not be used here. The canvas comes from the scroller, so fCanvas
// depends on the scroller staying the content view.
VCanvas& EditorArea::MakeCanvas() {
  auto* scroller = new VCanvasScroller(this, *this);
  SetContentView(scroller);
  return scroller->GetCanvas();
}

// The area first leaves gOpen and the watchers, so that neither new options nor a changed form can
// call an area that is half gone. The content view has to go while the members still stand,
// because they are destroyed right after this body.
EditorArea::~EditorArea() {
  std::erase(gOpen, this);
  GetEditor().RemoveWatcher(*this);
  SetContentView(nullptr);  // it asks this one for its objects
}

// Choosing the tool that is already in hand sets fToolStays, which keeps it there after drawing:
// the first choice of the line tool leaves the flag false, the second makes it true. For users the
// entry order tool is refused; the call then ends typing and changes nothing else.
void EditorArea::SetTool(int16_t tool) {
  fTyping.End();
  if (tool == kEntryOrderTool && GetEditor().IsForUsers()) return;
  const bool showsOrder = tool == kEntryOrderTool;
  if (showsOrder) Select({});
  fToolStays = fTool == tool;
  fTool = tool;
  // exchange stores the new flag and returns the old one, so the canvas is redrawn when the entry
  // order appears or disappears, but not on a change between two drawing tools.
  if (std::exchange(display.entryOrder, showsOrder) != showsOrder)
    GetCanvas().Refresh(Redraw::kLater);
  fToolChanged();
}

// What is selected comes to the middle.
void EditorArea::SetZoom(double zoom) {
  // The middle of the common bounds is the page point that is brought to the middle of the canvas:
  // bounds from 100 to 300 across give 200, which lands at half the canvas width. With nothing
  // selected there is no such point, and the canvas gets the zoom alone.
  const std::vector<ObjectRef> selected = GetEditor().GetSelectedObjects();
  if (selected.empty()) return GetCanvas().SetZoom(zoom);
  const Rect all = BoundsOf(selected);
  GetCanvas().SetZoom(zoom, {(all.left + all.right) / 2, (all.top + all.bottom) / 2},
                      {GetCanvas().GetWidth() / 2, GetCanvas().GetHeight() / 2});
}

void EditorArea::UseOptionsEverywhere() {
  for (EditorArea* area : gOpen) area->UseOptions();
}

// Starts from the current settings, so what isn't set here stays. The handle colour is worked out
// from the default in a fresh CanvasSettings, so a second call doesn't tint a colour that was
// tinted before. SetDisplay at the end adds the settings of the display and asks for the redraw.
void EditorArea::UseOptions() {
  const FormEditorOptions& options = GetFormEditorOptions();
  CanvasSettings settings = GetCanvas().GetSettings();
  settings.snaps = options.snaps;
  settings.gridStep = GetEditor().duplicateStep = options.step;
  settings.pushesOthers = true;
  settings.handleColour = HandleColour(CanvasSettings().handleColour);
  GetCanvas().SetSettings(settings);
  SetDisplay(display);
}

// Replaces the whole display, so a caller that changes one part copies GetDisplay, alters the copy
// and hands it back. The margin is 20 or 0, while the room of 200 doesn't depend on what is shown.
void EditorArea::SetDisplay(const EditorDisplay& shown) {
  constexpr int32_t kMargin = 20, kRoom = 200;
  display = shown;
  CanvasSettings settings = GetCanvas().GetSettings();
  settings.showsRulers = shown.rulers;
  settings.unit = shown.unit;
  settings.margin = shown.margin ? kMargin : 0;
  settings.room = kRoom;
  GetCanvas().SetSettings(settings);
  GetCanvas().Refresh(Redraw::kLater);
}

// Finds an object of the current page by its name. Without a match `inWindow` stays untouched.
bool EditorArea::FindPart(PView object, PView, Rect& inWindow) {
  ObjectRef found;
  ForEachObject(GetEditor().GetPageObjects(), [&](const ObjectRef& candidate) {
    if (candidate->name == object) found = candidate;
    return found != nullptr;
  });
  if (!found) return false;
  const Rect bounds = NormalisedBounds(*found);
  // VRect takes a position and a size, not two corners: left 10 and right 110 give x 10 and width
  // 100. ToView leads from the page to the canvas, and the origin added below leads from there to
  // the window.
  VRect place = GetCanvas().ToView(
      VRect(bounds.left, bounds.top, bounds.right - bounds.left, bounds.bottom - bounds.top));
  int32_t h, v;
  GetCanvas().GetOrigin(h, v);
  place.SetPosition(place.GetX() + h, place.GetY() + v);
  place.ToQDRect(inWindow);
  return true;
}

std::vector<CanvasObject> EditorArea::GetSelected() {
  std::vector<CanvasObject> objects = GetObjects();
  std::erase_if(objects, [](const CanvasObject& object) { return !object.isSelected; });
  return objects;
}

bool EditorArea::Arrange(const CanvasOrder& across, const CanvasOrder& down,
                         const VRect* reference) {
  // No places means that nothing has to move; Apply is skipped then, and the form gets no change.
  const CanvasChange change = ArrangeObjects(GetSelected(), across, down, reference);
  if (!change.places.empty()) Apply(change);
  return !change.places.empty();
}

// Selecting just the object that is typed in leaves typing on; another selection, the empty one
// too, ends it first. So no text frame stays open over an object that has lost the selection.
void EditorArea::Select(std::vector<CanvasKey> keys) {
  if (keys != std::vector<CanvasKey>{fTyping.GetObject()}) fTyping.End();
  FormCanvasModel::Select(std::move(keys));
  GetCanvas().ModelChanged();
}

// --- Mouse ---

// With Option in the text that is typed: fields that it can show.
bool EditorArea::DispatchClick(VClic& click) {
  // A refused press counts as handled, so it goes no further.
  if (mayPress && !mayPress()) return true;
  if (const VNatifEditFrame* typed = GetTypedText();
      typed && click.HasOptionKey() && !click.IsReleased()) {
    // The difference of the two origins puts the text into the area's own coordinates, in which
    // the click is compared: a text at 130 in an area at 100 begins at 30.
    const FramePlace place = typed->GetPlace(), own = GetPlace();
    const VRect text(place.originH - own.originH, place.originV - own.originV, place.width,
                     place.height);
    if (text.Contains(click)) {
      fTyping.OfferFields(click.HasShiftKey());
      return true;
    }
  }
  return VPlugIn::DispatchClick(click);
}

bool EditorArea::CanDo(int32_t command) {
  const std::optional<CommandState> state = fTarget.GetCommandState(command);
  return state && state->isPossible;
}

// The order of the tests matters for the selecting tool. A marker goes before what lies under it.
// Option with Command numbers variables where that is possible, and otherwise works like Option
// alone. Command alone is for the lower right handle, and elsewhere the press goes on to
// PressColumn. With the two text tools a press on a text types in it, and a press beside one draws
// a new object.
bool EditorArea::Press(VClic& click, const VPoint& onPage) {
  fTyping.End();
  switch (fTool) {
    case kSelectTool:
      if (const CanvasKey marker = FindMarker(onPage)) return PressSign(marker, click), true;
      if (click.HasOptionKey() && click.HasCommandKey() && CanDo(kNumberVariablesCommand))
        return fTarget.DoCommand(kNumberVariablesCommand);
      if (click.HasCommandKey() && !click.HasOptionKey() && FitToContents(click)) return true;
      return click.HasOptionKey() ? PressWithOption(click, onPage) : PressColumn(click, onPage);
    case kEntryOrderTool: ChangeOrderAt(click, onPage); return true;
    case kHandTool: GetCanvas().TrackHand(click); return true;
    case kZoomTool: return ZoomWith(click, onPage);
    case kTextTool:
    case kGroupBoxTool:
      if (TypeAt(click, onPage)) return true;
      [[fallthrough]];
    default: return DrawObject(click);
  }
}

void EditorArea::PressSign(CanvasKey key, VClic& click) {
  fTyping.End();
  PressMarker(*this, GetCanvas(), key, click);
}

// No value means that the selecting tool asks for no special cursor here. Shift is read at the
// moment of the call, so the cursor of the zoom tool shows which way a click would go.
std::optional<int32_t> EditorArea::GetCursor(const VPoint& onPage) {
  constexpr int32_t kText = 1, kHand = 555, kSmaller = 559, kLarger = 560, kMarker = 9009;
  const bool isShifted = GetCurrentKeyModifiers() & kShiftModifier;
  switch (fTool) {
    case kSelectTool:
      if (FindMarker(onPage) == 0) return {};
      return IsEditable() ? kMarker : int32_t{kArrowCursor};
    case kHandTool: return kHand;
    case kZoomTool: return isShifted ? kSmaller : kLarger;
    case kTextTool:
    case kGroupBoxTool: return FindTypedText(onPage) ? kText : int32_t{kArrowCursor};
    default: return kArrowCursor;
  }
}

// Texts are typed where they stand, everything else in the list of properties.
void EditorArea::DoubleClick(CanvasKey key, VClic&) {
  const ObjectRef object = GetEditor().FindObject(key);
  if (object && IsTypedText(*object) && IsEditable()) {
    fTyping.Begin(key, true);
  } else {
    fTarget.DoCommand(kShowPropertiesCommand);
  }
}

void EditorArea::ShowContextMenu(const VPoint& onPage, Point onScreen) {
  const Point point = AsPoint(onPage);
  if (const auto box = SelectedListBox(GetEditor()); box && IsInHeaders(*box, point)) {
    // A click on one of several selected columns keeps them: with 2 and 3 selected, a click on 3
    // leaves both, and one on 5 selects 5 alone.
    const std::vector<int32_t> selected = SelectedColumns(GetEditor());
    const int32_t under = ColumnAt(*box, display.hiddenColumns, point.h);
    if (std::ranges::find(selected, under) == selected.end()) GetEditor().SelectColumn(under);
  }
  // The menu is about what has just been selected, and so is the list beside the form.
  GetCanvas().Refresh(Redraw::kNow);
  const WindowRef window = GetWindowRef();
  SendWindowEvent(window, {.what = kUpdateEvent, .message = reinterpret_cast<intptr_t>(window)});
  PopUpFormMenu(fTarget, GetEditor(), onScreen);
}

// By the lower right handle.
bool EditorArea::FitToContents(const VClic& click) {
  CanvasObject object;
  if (GetCanvas().FindHandle(click, object) != (kRightEdge | kBottomEdge)) return false;
  // The press is used up even after the beep; otherwise it would go on as an ordinary press on the
  // handle.
  if (!IsEditable() || !UseNaturalSizeOf(GetEditor(), object.key)) SysBeep(1);
  return true;
}

// The method of the object there. Where none is, a frame selects several, and a click what lies
// behind the page.
bool EditorArea::PressWithOption(VClic& click, const VPoint& onPage) {
  if (const CanvasKey key = GetCanvas().FindObject(onPage)) {
    Select({key});
    OpenSelectedMethods(GetEditor());
    return true;
  }
  if (GetCanvas().SelectInBand(click)) return true;
  if (const ObjectKey behind = FindBehindPage(onPage)) {
    // Page 0 has to be current first, since the object found lies there and not on the page in
    // front.
    GetEditor().GotoPage(0);
    Select({behind});
  }
  return true;
}

// A frame is shown as large as it fits; a click zooms by one step.
bool EditorArea::ZoomWith(VClic& click, const VPoint& onPage) {
  // Both sides must exceed 10: a frame of 11 by 11 is zoomed to, one of 40 by 8 counts as a click.
  // If the tracking gives no band, the zoom stays as it is.
  constexpr int32_t kSmallestBand = 10;
  const bool zoomsIn = !click.HasShiftKey();
  const auto band = GetCanvas().TrackRubberBand(click);
  if (band && band->GetWidth() > kSmallestBand && band->GetHeight() > kSmallestBand) {
    GetCanvas().ZoomTo(*band);
  } else if (band) {
    GetCanvas().StepZoom(zoomsIn, onPage);
  }
  return true;
}

bool EditorArea::DrawObject(VClic& click) {
  if (!IsEditable()) {
    SysBeep(1);
    return true;
  }
  const int16_t tool = fTool;
  const auto drawn = GetCanvas().TrackNewObject(click, tool == kLineTool);
  auto object = drawn ? NewObjectOfTool(tool, GetEditor()) : nullptr;
  if (!object || (IsTypedText(*object) && IsTooSmallForText(*drawn))) return true;
  // SetTool ends typing, so it has to come before InsertObject, which begins it in a new text; the
  // other way round that text would be closed at once. Where nothing was drawn, the return above
  // leaves the tool in hand.
  if (!fToolStays) SetTool(kSelectTool);
  InsertObject(std::move(object), OnPage(*drawn));
  return true;
}

// While a text is typed, the key is for that.
bool EditorArea::DrawAround(const VPoint& onPage) {
  auto object = GetTypedText() ? nullptr : NewObjectOfTool(fTool, GetEditor());
  if (!object) return false;
  // A second object is made just to learn the usual size, which comes from an empty rectangle.
  // Both are made before SetTool, which changes fTool.
  const Rect usual = NormalisedBounds(*FitNewObject(NewObjectOfTool(fTool, GetEditor()), {}));
  if (!fToolStays) SetTool(kSelectTool);
  // Centred on the point: a usual size of 80 by 20 around (200, 100) starts at (160, 90). Width
  // and height are 0, as in the measuring above.
  InsertObject(std::move(object),
               OnPage(VRect(onPage.GetX() - (usual.right - usual.left) / 2,
                            onPage.GetY() - (usual.bottom - usual.top) / 2, 0, 0)));
  return true;
}

void EditorArea::InsertObject(std::unique_ptr<LayoutObject> object, const Rect& bounds) {
  const ObjectKey key = InsertNewObject(GetEditor(), std::move(object), bounds);
  fTyping.Begin(key, true);  // only texts
}

// Goes from the last object back to the first, so where two areas overlap the later object wins.
// Other objects get an empty rectangle, in which PtInRect finds no point.
ObjectRef EditorArea::FindTypedText(const VPoint& onPage) const {
  const Point point = AsPoint(onPage);
  const PageObjects& page = GetEditor().GetPageObjects();
  for (const ObjectRef& object : page | std::views::reverse) {
    const Rect area = IsTypedText(*object) ? TypedArea(*object) : Rect{};
    if (PtInRect(point, &area)) return object;
  }
  return nullptr;
}

// False: no text is there.
bool EditorArea::TypeAt(VClic& click, const VPoint& onPage) {
  // In a form that can't be changed no text is looked for, so Press goes on to DrawObject, which
  // beeps.
  const ObjectRef text = IsEditable() ? FindTypedText(onPage) : nullptr;
  if (!text) return false;
  fTyping.Begin(text->key, false);
  int32_t h = 0, v = 0;
  if (!GetTypedText()) return true;
  // The same click is passed on to the frame that has just opened, after being moved into its
  // coordinates: with the frame at (30, 40), a click at (35, 52) becomes (5, 12).
  GetTypedText()->GetPosition(h, v);
  click.Offset(-h, -v);
  GetTypedText()->HandleClick(click);
  return true;
}

// Both ends are in page coordinates, and no value takes the line away. The redraw is immediate, so
// that the line keeps up with the mouse.
void EditorArea::ShowDragLine(const std::optional<std::pair<VPoint, VPoint>>& line) {
  dragLine = line;
  GetCanvas().Refresh(Redraw::kNow);
}

// --- Columns of list boxes ---

// To another place, or by its right edge to another width.
class EditorArea::ColumnDrag final : public VDragger {
 public:
  ColumnDrag(EditorArea& area, const VClic& click, std::shared_ptr<const VLayoutGrid> box,
             const ColumnPlace& column, bool widens)
      : VDragger(area.GetCanvas(), click),
        fArea(area),
        fBox(std::move(box)),
        fColumn(column),
        fWidens(widens) {}

 private:
  // Measured sideways and before the conversion to the page, so the zoom doesn't change it: 2 is
  // still a click, 3 is a drag.
  static constexpr int32_t kTremor = 2;

  int32_t Mouse() const { return fArea.GetCanvas().ToPage(CurrentPoint()).GetX(); }
  bool HasMoved() const { return std::abs(CurrentPoint().GetX() - StartPoint().GetX()) > kTremor; }
  // The column in whose place it comes.
  ColumnPlace Target() const {
    const std::vector<ColumnPlace> places =
        PlacesOfColumns(*fBox, fArea.GetDisplay().hiddenColumns);
    // With right edges at 50, 120 and 200, a mouse at 60 gives the second column, and one at 300
    // the last. The list can't be empty, since PressColumn took fColumn from the same places.
    for (const ColumnPlace& place : places)
      if (Mouse() < place.right) return place;
    return places.back();
  }

  void TrackMove(int32_t, int32_t) override {
    if (!HasMoved()) return fArea.ShowDragLine({});
    const ColumnPlace target = Target();
    // Moved to the right, the column lands behind the target, so the line stands at the target's
    // right edge; moved to the left, it lands before it. While widening, the line stays at least 1
    // to the right of the column's left edge.
    const int32_t edge = target.column > fColumn.column ? target.right : target.left;
    const int32_t h = fWidens ? std::max(Mouse(), fColumn.left + 1) : edge;
    fArea.ShowDragLine(std::pair(VPoint(h, fBox->bounds.top), VPoint(h, fBox->bounds.bottom)));
  }
  void EndTracking() override {
    // The line goes first, so that it vanishes even when the drag is given up.
    fArea.ShowDragLine({});
    if (IsGivenUp()) return;
    LayoutEditor& editor = fArea.GetEditor();
    if (!HasMoved()) return editor.SelectColumn(fColumn.column);
    if (fWidens) return SetColumnWidth(editor, fColumn.column, Mouse() - fColumn.left);
    const int32_t target = Target().column;
    if (target != fColumn.column) MoveColumn(editor, fColumn.column, target);
  }

  EditorArea& fArea;
  // Shared, so the box lives until the drag is over, whatever becomes of it in the form.
  const std::shared_ptr<const VLayoutGrid> fBox;
  const ColumnPlace fColumn;
  const bool fWidens;
};

// With Shift one more column is selected, or one less.
void EditorArea::ToggleColumn(int32_t column) {
  std::vector<int32_t> columns = SelectedColumns(GetEditor());
  // erase returns how many it removed; 0 means that the column wasn't selected. With 2 and 3
  // selected, column 3 leaves 2, and column 5 gives 2, 3 and 5.
  if (std::erase(columns, column) == 0) columns.push_back(column);
  GetEditor().SelectColumns(std::move(columns));
}

// In the headers of a list box that is selected already. Below them a click only takes another
// column, and a drag moves the whole.
bool EditorArea::PressColumn(VClic& click, const VPoint& onPage) {
  constexpr int kHandle = 4;
  const auto box = SelectedListBox(GetEditor());
  const Point point = AsPoint(onPage);
  if (!box) return false;
  Rect inside = NormalisedBounds(*box);
  // The outer 4 on each side are left to the canvas for its handles.
  InsetRect(&inside, kHandle, kHandle);
  if (!PtInRect(point, &inside)) return false;
  const int32_t under = ColumnAt(*box, display.hiddenColumns, point.h),
                ending = ColumnEndingAt(*box, display.hiddenColumns, point.h);
  if (click.HasShiftKey()) {
    // Shift adds columns once one is selected; before that, the click is about the box as a whole
    // and is left to the canvas.
    const bool isForColumn = under != 0 && SelectedColumn(GetEditor()) != 0;
    if (isForColumn) ToggleColumn(under);
    return isForColumn;
  }
  if (!IsInHeaders(*box, point)) {
    // A single click into a box selected as a whole leaves it so; a double click takes the column.
    // Returning false still lets the canvas begin its drag.
    if (SelectedColumn(GetEditor()) != 0 || click.IsDoubleClick()) GetEditor().SelectColumn(under);
    return false;
  }
  // The edge wins, so a press close to a border widens the column that ends there, even if the
  // mouse is over the next one. If both are 0, no place matches and the press goes back to the
  // canvas.
  const int32_t pressed = ending ? ending : under;
  for (const ColumnPlace& place : PlacesOfColumns(*box, display.hiddenColumns)) {
    if (place.column != pressed) continue;
    if (IsEditable())
      ColumnDrag(*this, click, box, place, ending != 0).Run();
    else
      GetEditor().SelectColumn(pressed);
    return true;
  }
  return false;
}

// --- Entry order ---

// From one object to the next.
class EditorArea::OrderDrag final : public VDragger {
 public:
  OrderDrag(EditorArea& area, const VClic& click, ObjectKey from)
      : VDragger(area.GetCanvas(), click), fArea(area), fFrom(from) {}

 private:
  void TrackMove(int32_t, int32_t) override {
    const VCanvas& canvas = fArea.GetCanvas();
    fArea.ShowDragLine(std::pair(canvas.ToPage(StartPoint()), canvas.ToPage(CurrentPoint())));
  }
  void EndTracking() override {
    fArea.ShowDragLine({});
    const ObjectKey next = fArea.FindOrderedObject(fArea.GetCanvas().ToPage(CurrentPoint()));
    // Let go where no object of the entry order lies, the key is 0 and the order stays.
    if (!IsGivenUp() && next != 0) EnterNext(fArea.GetEditor(), fFrom, next);
  }

  EditorArea& fArea;
  const ObjectKey fFrom;
};

ObjectKey EditorArea::FindOrderedObject(const VPoint& onPage) const {
  const PageObjects& page = GetEditor().GetPageObjects();
  for (const ObjectRef& object : page | std::views::reverse)
    if (IsEntryOrderObject(*object) && HitsObject(*object, AsPoint(onPage))) return object->key;
  return 0;
}

// A frame around several objects lets them follow their places.
void EditorArea::ChangeOrderAt(VClic& click, const VPoint& onPage) {
  if (!IsEditable()) return SysBeep(1);
  if (const ObjectKey from = FindOrderedObject(onPage)) {
    OrderDrag(*this, click, from).Run();
    return;
  }
  const auto band = GetCanvas().TrackRubberBand(click);
  std::vector<ObjectKey> inside;
  if (!band) return;
  // An object needn't lie inside the frame: overlapping it is enough.
  for (const CanvasObject& object : GetObjects())
    if (object.isReachable && object.bounds.Overlaps(*band)) inside.push_back(object.key);
  OrderByPlace(GetEditor(), inside);
}

// --- Keys ---

// What neither the canvas nor a text has used.
KeyResult EditorArea::HandleKey(VKeySwitch& key) {
  // The order of these tests decides. While a text is typed, keys that don't end it are refused
  // here, so Delete can't clear the object and a letter can't change the tool. Escape with the
  // selecting tool in hand isn't used by the second test and runs on to the tool keys.
  const int16_t code = key.GetKey();
  const bool ends = code == kEscapeKey || code == kEnterKey || code == kReturnKey;
  if (key.HasCommandKey()) return kKeyNotUsed;
  if (GetTypedText()) {
    if (ends) fTyping.End();
    return ends ? kKeyUsed : kKeyNotUsed;
  }
  if (code == kEscapeKey && fTool != kSelectTool) {
    SetTool(kSelectTool);
    return kKeyUsed;
  }
  if (code == kDeleteKey || code == kForwardDeleteKey) {
    fTarget.DoCommand(kClearDesignCommand);
    return kKeyUsed;
  }
  if (code == kEnterKey || code == kReturnKey) {
    if (!TypeSelected()) fTarget.DoCommand(kShowPropertiesCommand);
    return kKeyUsed;
  }
  if (const int16_t tool = ToolOfKey(key.GetCharacter(), key.HasShiftKey(), fTool)) {
    SetTool(tool);
    return kKeyUsed;
  }
  return kKeyNotUsed;
}

bool EditorArea::TypeSelected() {
  const std::vector<ObjectRef> selected = GetEditor().GetSelectedObjects();
  if (selected.size() != 1 || !IsTypedText(*selected[0]) || !IsEditable()) return false;
  fTyping.Begin(selected[0]->key, true);
  return true;
}

// Collects one bit for each Edit command that is possible now. The loop needs the values from
// kEditUndo to kEditSelectAll to be consecutive, as does CommandOfEdit. For designers its
// condition fails at once, and the result is 0.
int32_t EditorArea::GetEditState() {
  int32_t possible = 0;
  for (int32_t number = kEditUndo; IsEditTarget() && number <= kEditSelectAll; ++number) {
    const auto command = static_cast<EditCommand>(number);
    const auto state = fTarget.GetCommandState(CommandOfEdit(command));
    if (state && state->isPossible) possible |= EditBit(command);
  }
  return possible;
}

// The range is tested before CommandOfEdit is called, because that indexes a table without a
// check.
bool EditorArea::HandleCommand(VObject*, int32_t command, intptr_t) {
  return IsEditTarget() && command >= kEditUndo && command <= kEditSelectAll &&
         fTarget.DoCommand(CommandOfEdit(static_cast<EditCommand>(command)));
}

void EditorArea::DeactivateArea() {
  fTyping.End();
  VPlugIn::DeactivateArea();
}

void EditorArea::FormChanged() { GetCanvas().ModelChanged(); }

void EditorArea::SelectionChanged() { GetCanvas().ModelChanged(); }

}  // namespace zv
