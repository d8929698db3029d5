/*
 * Shows a label for editing and turns mouse, keys and drops into changes of the LabelDesign. The
 * model half hands the elements to the canvas under keys counted from 1 and writes back the places
 * that the canvas gives it; the area half adds shapes, fields and texts and answers the Edit menu.
 * Both alter `fDesign.label` first and then call Changed or SelectionChanged, which tell the
 * history. A label that prints a form shows that form and offers no elements to take hold of.
 */
#include "labels/label_canvas.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/tables.h"
#include "forms/model/layout/form_preview.h"
#include "labels/label_drawing.h"
#include "labels/label_form.h"
#include "labels/label_values.h"
#include "net/protocol/resource_types.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "toolbox/core/keys.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/system/host/system_services.h"
#include "toolbox/views/frames/key_switch.h"

namespace zv {
namespace {

constexpr int32_t kLeastSize = 2;

// The size may be negative: a line whose second end lies further left or higher keeps its
// direction that way.
VRect Spanned(int32_t left, int32_t top, int32_t right, int32_t bottom) {
  VRect rect;
  rect.SetPosition(left, top);
  rect.SetSize(right - left, bottom - top);
  return rect;
}

// Of a line from its first end to the second.
VRect PlaceOf(const LabelElement& element) {
  const Rect& bounds = element.bounds;
  if (element.kind == LabelKind::kLine) {
    switch (element.justification) {
      case kRisingLine: return Spanned(bounds.left, bounds.bottom, bounds.right, bounds.top);
      case kVerticalLine:
        // Undoes the room that BoundsOfLine gives: an upright line at 50 has bounds from 49 to 51,
        // so it lies one point inside them.
        return Spanned(bounds.left + 1, bounds.top, bounds.left + 1, bounds.bottom);
      case kHorizontalLine:
        return Spanned(bounds.left, bounds.top + 1, bounds.right, bounds.top + 1);
      default: break;
    }
  }
  return Spanned(bounds.left, bounds.top, bounds.right, bounds.bottom);
}

Rect Ordered(const VRect& place) {
  // The braces matter: this form of std::minmax returns values, while the one with two arguments
  // would return references to temporaries that are gone by the next line.
  const auto [left, right] = std::minmax({place.GetX(), place.GetRight()});
  const auto [top, bottom] = std::minmax({place.GetY(), place.GetBottom()});
  return {ClampToPort(top), ClampToPort(left), ClampToPort(bottom), ClampToPort(right)};
}

// Upright and level lines have a point of room at either side.
Rect BoundsOfLine(const VRect& place, int16_t& direction) {
  // The reverse of PlaceOf. Which end was drawn first is not kept, only how the line slants.
  Rect bounds = Ordered(place);
  if (place.GetWidth() == 0) {
    direction = kVerticalLine;
    InsetRect(&bounds, -1, 0);
  } else if (place.GetHeight() == 0) {
    direction = kHorizontalLine;
    InsetRect(&bounds, 0, -1);
  } else {
    // Width and height of the same sign fall to the right, from whichever end the line was drawn:
    // 30 by 20 and -30 by -20 are both falling, 30 by -20 is rising.
    direction = (place.GetWidth() > 0) == (place.GetHeight() > 0) ? kFallingLine : kRisingLine;
  }
  return bounds;
}

// A line that is nearly upright or level is meant to be so.
VRect Straightened(const VRect& line) {
  // A line of 100 by 3 becomes 100 by 0, but one of 15 by 3 is too short to tell and stays
  // slanted. The first end keeps its place and the second one moves.
  constexpr int32_t kTremor = 4, kLength = 5 * kTremor;
  const int32_t width = std::abs(line.GetWidth()), height = std::abs(line.GetHeight());
  VRect straight = line;
  if (height <= kTremor && width >= kLength) straight.SetSize(line.GetWidth(), 0);
  if (width <= kTremor && height >= kLength) straight.SetSize(0, line.GetHeight());
  return straight;
}

// Dragging one end of a line past the other can change its slant, so a line gets its direction
// anew together with its bounds.
void MoveTo(LabelElement& element, const VRect& place) {
  if (element.kind == LabelKind::kLine)
    element.bounds = BoundsOfLine(place, element.justification);
  else
    element.bounds = Ordered(place);
}

// How far a point is from a line.
bool IsNear(const VRect& line, const VPoint& point) {
  constexpr double kReach = 3;
  const double h = line.GetWidth(), v = line.GetHeight();
  const double length = h * h + v * v;
  const double dh = point.GetX() - line.GetX(), dv = point.GetY() - line.GetY();
  // The nearest point of the line, as a share of its length, held between its ends. For a line
  // from 0 to 100 on one level, a point at 50 and 2 below is 2 away and near; one at 104 is
  // measured from the end, 4 away, and is not. A line without length counts as its one point.
  const double along = length > 0 ? std::clamp((dh * h + dv * v) / length, 0.0, 1.0) : 0;
  const double awayH = dh - along * h, awayV = dv - along * v;
  return awayH * awayH + awayV * awayV <= kReach * kReach;
}

}  // namespace

// What is dropped here becomes an element as soon as the editor has its turn.
class LabelCanvas::TextDrops final : public DropTarget {
 public:
  explicit TextDrops(LabelCanvas& canvas) : fCanvas(canvas) {}

  // There is room for one drop: another one before the next Idle replaces it.
  void Drop(DataDrag& drag, Point mouse) override {
    fCanvas.fDropped = {std::string(ByteView(drag.GetText())), mouse};
  }

 private:
  LabelCanvas& fCanvas;
};

LabelCanvas::LabelCanvas(const AreaPlace& place, LabelDesign& design, DraggedField draggedField)
    : LabelArea(place, design), LabelCanvasModel(design), fDraggedField(std::move(draggedField)) {
  SetContentView(new VCanvasScroller(this, *this));
  CanvasSettings settings = GetCanvas().GetSettings();
  settings.gridStep = 10;
  GetCanvas().SetSettings(settings);
}

LabelCanvas::~LabelCanvas() { SetContentView(nullptr); }  // it asks this one for its elements

// The cast relies on the VCanvasScroller that the constructor sets as content view, so nothing
// else may be put there, and this can't be called once the destructor has taken it away.
VCanvas& LabelCanvas::GetCanvas() const {
  return static_cast<VCanvasScroller*>(GetContentView())->GetCanvas();
}

void LabelCanvas::LabelChanged() {
  // The form is loaded before the canvas is told, as DrawPage draws from it.
  LoadForm();
  GetCanvas().ModelChanged();
  const VRect page = GetPage();
  // Zooms when the label has another size and not at each change, which would undo the zoom that
  // the user has chosen.
  if (!(fShownPage == page)) {
    fShownPage = page;
    GetCanvas().ZoomTo(page);
  }
  GetCanvas().Refresh(Redraw::kLater);
}

void LabelCanvasModel::LoadForm() {
  const int16_t form = FindFormOfLabel(fDesign.label, fDesign.table);
  // The number is noted before reading, so a form that isn't found is not looked for again at each
  // change, but first when another one was chosen. Until then `fForm` is null and DrawForm draws
  // nothing.
  if (std::exchange(fShownForm, form) == form) return;
  fForm = nullptr;
  if (form == 0) return;
  const Handle stored = GetPseudoResource(kFormType, GetTable(fDesign.table).Form(form).id);
  if (!stored) return;
  fForm = std::make_unique<FormLayout>();
  FormLayout::Read(stored, *fForm);  // what there is of a damaged form shows
}

void LabelCanvasModel::DrawForm(const Rect& page) const {
  if (!fForm) return;
  ClipSaver clip;
  // The form may be larger than the label; what goes beyond the page is cut off.
  clip.ClipTo(page);
  DrawFormPage(*fForm, {.table = GetTable(fDesign.table), .origin = {page.top, page.left}}, 1);
}

// Keys are places in the list, so a key and the pointer it gives hold only until elements are
// added, removed or put in another order.
LabelElement* LabelCanvasModel::FindElement(CanvasKey key) {
  LabelElements& elements = fDesign.label.elements;
  return key >= 1 && key <= elements.size() ? &elements[key - 1] : nullptr;
}

bool LabelCanvas::FindPart(PView element, PView, Rect& inWindow) {
  const auto isIt = [&](const LabelElement& candidate) {
    return candidate.HasText() && candidate.text == element;
  };
  // The first match from the back is taken, and `inWindow` stays untouched when there is none.
  const LabelElements& elements = fDesign.label.elements;
  const auto found = std::ranges::find_if(elements, isIt);
  if (found == elements.end()) return false;
  VRect place = GetCanvas().ToView(PlaceOf(*found));
  int32_t h, v;
  GetCanvas().GetOrigin(h, v);
  place.SetPosition(place.GetX() + h, place.GetY() + v);
  place.ToQDRect(inWindow);
  return true;
}

// --- The model ---

VRect LabelCanvasModel::GetPage() { return {0, 0, fDesign.label.width, fDesign.label.height}; }

std::vector<CanvasObject> LabelCanvasModel::GetObjects() {
  std::vector<CanvasObject> objects;
  // Without objects the canvas has nothing to select or drag over a form.
  if (!IsEditable()) return objects;
  CanvasKey key = 0;
  for (const LabelElement& element : fDesign.label.elements)
    objects.push_back({.key = ++key,
                       .bounds = PlaceOf(element),
                       .isLine = element.kind == LabelKind::kLine,
                       .isSelected = element.isSelected});
  return objects;
}

bool LabelCanvasModel::HitTest(CanvasKey key, const VPoint& point) {
  const LabelElement* element = FindElement(key);
  if (!element) return false;
  const VRect place = PlaceOf(*element);
  // A level or upright line has no area that could contain a point, so lines are hit by distance.
  return element->kind == LabelKind::kLine ? IsNear(place, point) : place.Contains(point);
}

void LabelCanvasModel::DrawPage(VPainter& painter, const VRect&, const CanvasChange* dragged) {
  constexpr int kCorner = 16;
  int32_t h = 0, v = 0;
  painter.PrepareText();  // makes the port the current one
  painter.GetPortOrigin(h, v);
  const Label& label = fDesign.label;
  Rect page{0, 0, label.height, label.width};
  OffsetRect(&page, h, v);
  {
    const StPortColors plain(kBlackRGB, kWhiteRGB);
    PenNormal();
    EraseRoundRect(&page, kCorner, kCorner);
    FrameRoundRect(&page, kCorner, kCorner);
  }
  if (label.PrintsForm()) return DrawForm(page);
  CanvasKey key = 0;
  for (const LabelElement& element : label.elements) {
    // A copy, so that a drag shows the element at its new place while the label stays unchanged
    // until Apply.
    LabelElement shown = element;
    // The key is counted up with or without a drag, so that it matches the keys of GetObjects.
    if (const VRect* place = dragged ? dragged->Find(++key) : (++key, nullptr))
      MoveTo(shown, *place);
    OffsetRect(&shown.bounds, h, v);
    const bool hasFields = element.kind == LabelKind::kFields;
    // Needs a variable of its own, since the text handed on below is only a view of it. Fields
    // show their names here, not what records hold.
    const std::string names = hasFields ? NameLabelFields(element.fields) : std::string();
    DrawLabelElement(shown, shown.bounds,
                     {.text = hasFields ? std::string_view(names) : std::string_view(element.text),
                      .picture = element.picture});
  }
}

// Replaces the whole selection; keys without an element are passed over. This is no step to undo,
// but it ends a running series of them.
void LabelCanvasModel::Select(std::vector<CanvasKey> keys) {
  DeselectAllLabelElements(fDesign.label);
  for (const CanvasKey key : keys)
    if (LabelElement* element = FindElement(key)) element->isSelected = true;
  fDesign.SelectionChanged();
}

VRect LabelCanvasModel::FitBounds(CanvasKey key, const VRect& wanted) {
  const LabelElement* element = FindElement(key);
  VRect fit(wanted);
  // Lines may be flat, as level and upright ones are. Anything else keeps at least 2 points each
  // way, so that it can still be seen and grabbed: 0 by 15 becomes 2 by 15.
  if (element && element->kind != LabelKind::kLine)
    fit.SetSize(std::max(wanted.GetWidth(), kLeastSize), std::max(wanted.GetHeight(), kLeastSize));
  return fit;
}

void LabelCanvasModel::Apply(const CanvasChange& change) {
  // However many elements were moved, they make one change. Those by arrow keys name a series, so
  // that repeated presses can belong together; a drag stands alone.
  for (const auto& [key, place] : change.places)
    if (LabelElement* element = FindElement(key)) MoveTo(*element, place);
  const bool isByKey =
      change.action == CanvasAction::kNudge || change.action == CanvasAction::kNudgeSize;
  const bool sizes =
      change.action == CanvasAction::kResize || change.action == CanvasAction::kNudgeSize;
  fDesign.Changed(sizes ? LabelChange::kResize : LabelChange::kMove,
                  isByKey ? kArrowKeys : kNoSeries);
}

// As high as its lines, or as large as its picture. What has no such size is dragged.
bool LabelCanvas::FitByCorner(const VPoint& inCanvas) {
  constexpr int32_t kReach = 5;
  for (LabelElement& element : fDesign.label.elements) {
    const bool hasSize = element.kind == LabelKind::kPicture
                             ? element.picture != nullptr
                             : element.HasText() && !LabelValues::ShowsPicture(element);
    // Compared as shown in the view, so the reach stays the same at any zoom.
    const VRect place = GetCanvas().ToView(PlaceOf(element));
    if (!element.isSelected || !hasSize || std::abs(place.GetRight() - inCanvas.GetX()) > kReach ||
        std::abs(place.GetBottom() - inCanvas.GetY()) > kReach)
      continue;
    const Rect before = element.bounds;
    FitLabelElement(element);
    // If a text from 10 to 60 shrinks to end at 40, it is moved down by 20 and lies from 40 - 10 =
    // 30 points high at its old bottom of 60.
    if (element.HasText())  // the last line stays where it is
      OffsetRect(&element.bounds, 0, static_cast<int16_t>(before.bottom - element.bounds.bottom));
    fDesign.Changed(LabelChange::kResize);
    return true;
  }
  return false;
}

// False leaves the click to the canvas for its own selecting and dragging. With a drawing tool the
// click is used up even when nothing was drawn; the tool then stays chosen, since only AddShape
// puts it back.
bool LabelCanvas::Press(VClic& click, const VPoint&) {
  const int16_t tool = fDesign.tool;
  if (!IsEditable()) return false;
  if (tool == kLabelArrow) return click.HasCommandKey() && FitByCorner(click);
  const auto drawn = GetCanvas().TrackNewObject(click, tool == kLineTool);
  if (drawn && (drawn->GetWidth() != 0 || drawn->GetHeight() != 0)) AddShape(*drawn);
  return true;
}

bool LabelCanvas::DrawAround(const VPoint& onPage) {
  constexpr int32_t kWidth = 60, kHeight = 30;
  if (fDesign.tool == kLabelArrow) return false;
  const VRect label = GetPage();  // often smaller than what shows
  // On a label of 255 by 113, a place outside gives the middle 127, 56. A shape then goes from 97,
  // 41 to 157, 71, and a line lies level at 56.
  const VPoint middle =
      label.Contains(onPage) ? onPage : VPoint(label.GetWidth() / 2, label.GetHeight() / 2);
  const int32_t height = fDesign.tool == kLineTool ? 0 : kHeight;
  const int32_t left = middle.GetX() - kWidth / 2, top = middle.GetY() - height / 2;
  AddShape(Spanned(left, top, left + kWidth, top + height));
  return true;
}

void LabelCanvas::AddShape(const VRect& drawn) {
  // The arrow comes back before Changed is called, so that whoever it tells already finds the new
  // tool. It comes back too when the shape is refused.
  const int16_t tool = std::exchange(fDesign.tool, kLabelArrow);
  int16_t direction = 0;
  const Rect bounds =
      tool == kLineTool ? BoundsOfLine(Straightened(drawn), direction) : Ordered(drawn);
  // The tool's number is used as the kind, so the drawing tools must be numbered like LabelKind.
  if (AddShapeElement(fDesign.label, fDesign.look, static_cast<LabelKind>(tool), bounds, direction))
    fDesign.Changed(LabelChange::kAdd);
  else
    VSystem::Beep();
}

// --- Fields and texts that come from the dialog ---

VPoint LabelCanvas::ToLabel(const VPoint& inArea) const {
  int32_t areaH, areaV, h, v;
  GetOrigin(areaH, areaV);
  GetCanvas().GetOrigin(h, v);
  // Adding the origin of the area and taking off that of the canvas leads from one to the other:
  // with origins at 20 and 30, 50 in the area is 40 in the canvas. ToPage then allows for how the
  // label is shown.
  return GetCanvas().ToPage({inArea.GetX() + areaH - h, inArea.GetY() + areaV - v});
}

// One that is dropped on other fields joins them; with Shift in a line of its own.
void LabelCanvas::AddField(LabelFieldRef field, std::optional<VPoint> onLabel) {
  const int16_t type = IsLabelField(field) ? TypeOfLabelField(field) : int16_t{kSubtableField};
  if (!IsEditable() || !CanPrintField(type)) return VSystem::Beep();
  LabelElement* const target = onLabel ? FindElement(GetCanvas().FindObject(*onLabel)) : nullptr;
  // A picture field doesn't join others but gets an element of its own, also when dropped on
  // fields.
  if (target && CanAddFieldToElement(*target) && type != kPictureField) {
    field.startsLine = IsShiftKeyDown();
    AddFieldToElement(*target, field, type, fDesign.label.width);
    return fDesign.Changed(LabelChange::kAdd);
  }
  // Stays empty without a drop, which leaves the place to AddFieldElement.
  LabelPoint place;
  if (onLabel) place = Point{ClampToPort(onLabel->GetY()), ClampToPort(onLabel->GetX())};
  if (!AddFieldElement(fDesign.label, fDesign.look, field, type, place)) return VSystem::Beep();
  fDesign.Changed(LabelChange::kAdd);
}

// While the object is merely dragged over, this tells whether it would be taken; the field is
// added once it is dropped.
bool LabelCanvas::TakeObject(const ZvDragged& object, const VPoint& place, bool isDropped) {
  const auto field = IsEditable() ? fDraggedField(PView(object.name)) : std::nullopt;
  if (field && isDropped) AddField(*field, ToLabel(place));
  return field.has_value();
}

DropTarget* LabelCanvas::GetDropTarget(const DataDrag& drag) {
  if (!drag.HasText() || !IsEditable()) return nullptr;
  // Made at the first drag and kept, since the caller gets a bare pointer that this area goes on
  // owning.
  if (!fDrops) fDrops = std::make_unique<TextDrops>(*this);
  return fDrops.get();
}

void LabelCanvas::Idle(bool) {
  if (!fDropped) return;
  // Emptied before the text is added, so that one drop can't be added twice.
  const Dropped drop = *std::exchange(fDropped, std::nullopt);
  int32_t h, v;
  GetScreenOrigin(h, v);
  // The mouse was noted in global coordinates; less the area's origin on the screen, it is what
  // ToLabel expects.
  const VPoint place = ToLabel({drop.mouse.h - h, drop.mouse.v - v});
  if (AddTextElement(fDesign.label, fDesign.look, drop.text,
                     Point{ClampToPort(place.GetY()), ClampToPort(place.GetX())}))
    fDesign.Changed(LabelChange::kAdd);
}

// --- Keys and the Edit menu ---

KeyResult LabelCanvas::HandleKey(VKeySwitch& key) {
  const int16_t number = key.GetKey();
  if (number == kDeleteKey && IsEditable()) {
    if (RemoveLastLabelFields(fDesign.label)) fDesign.Changed(LabelChange::kDelete);
    // New elements go back to the usual look, also when there was no field to remove.
    fDesign.look = fDesign.label.usualLook;
    return kKeyUsed;
  }
  if (number == kForwardDeleteKey && IsEditable()) {
    fDesign.Delete();
    return kKeyUsed;
  }
  if (!key.HasCommandKey() || !IsEditable()) return kKeyNotUsed;
  if (number >= '0' && number <= '9') {
    // The digit itself is the value: '3' - '0' gives 3.
    if (FrameLabelElements(fDesign.label, fDesign.look, static_cast<int16_t>(number - '0')))
      fDesign.Changed(LabelChange::kFrame);
    return kKeyUsed;
  }
  if (number != 'D') return kKeyNotUsed;
  fDesign.UseTool(kDuplicate);
  return kKeyUsed;
}

int32_t LabelCanvas::GetEditState() {
  const bool isEditable = IsEditable(), hasSelection = CountSelectedElements(fDesign.label) > 0;
  // Undo and redo stay possible while a form is shown; the other commands need elements that can
  // be edited.
  int32_t state = LabelArea::GetEditState();
  const auto allow = [&](EditCommand command, bool isPossible) {
    if (isPossible) state |= EditBit(command);
  };
  for (const EditCommand command : {kEditCut, kEditCopy, kEditClear})
    allow(command, isEditable && hasSelection);
  allow(kEditPaste, isEditable && fDesign.CanPaste());
  allow(kEditSelectAll, isEditable && !fDesign.label.elements.empty());
  return state;
}

bool LabelCanvas::HandleCommand(VObject* sender, int32_t command, intptr_t parameter) {
  switch (command) {
    case kEditCut:
      // Copied first, as Delete removes the very elements that Copy takes. The step is named as a
      // cut.
      fDesign.Copy();
      fDesign.Delete(LabelChange::kCut);
      break;
    case kEditCopy: fDesign.Copy(); break;
    case kEditPaste: fDesign.Paste(); break;
    case kEditClear: fDesign.Delete(); break;
    case kEditSelectAll:
      SelectAllLabelElements(fDesign.label);
      fDesign.SelectionChanged();
      break;
    default: return LabelArea::HandleCommand(sender, command, parameter);
  }
  return true;
}

}  // namespace zv
