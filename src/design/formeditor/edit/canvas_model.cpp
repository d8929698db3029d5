/*
 * Presents one page of a form to the canvas as keyed rectangles, draws it, and writes moved or
 * resized places back. GetObjects hands out the keys that come back in HitTest, FitBounds, Select
 * and Apply: those from kMarkerKeys up mean marker lines, lower ones mean objects of the form.
 * While something is dragged, DrawPage gets a CanvasChange and shows it with copies, so the form
 * itself changes only in Apply, through one FormEdit. The private drawing methods draw into the
 * current port, which DrawPage sets first, and shift page coordinates by the origin it gives them.
 */
#include "design/formeditor/edit/canvas_model.h"

#include <algorithm>
#include <functional>
#include <ranges>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "data/structure/label_width.h"
#include "design/formeditor/edit/entry_order_edit.h"
#include "design/formeditor/edit/natural_size.h"
#include "design/formeditor/edit/object_marks.h"
#include "design/formeditor/listbox/columns.h"
#include "design/formeditor/properties/more_properties.h"
#include "forms/model/layout/entry_order.h"
#include "forms/model/layout/form_preview.h"
#include "forms/model/layout/object_places.h"
#include "forms/model/layout/text_styles.h"
#include "forms/model/records/text_metrics.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/draw/draw_shapes.h"
#include "platform/draw/quickdraw_text.h"
#include "platform/ui/ui_events.h"
#include "toolbox/graphics/painter/painter.h"
#include "toolbox/graphics/quickdraw/port_scopes.h"
#include "toolbox/screen/colours.h"
#include "toolbox/screen/port_help.h"

namespace zv {
namespace {

VRect ToCanvas(const Rect& bounds) {
  VRect rect;
  rect.SetPosition(bounds.left, bounds.top);
  rect.SetSize(bounds.right - bounds.left, bounds.bottom - bounds.top);  // of a line also below 0
  return rect;
}

// A Rect is given as top, left, bottom, right, so Y comes before X. Each edge is clamped by
// itself, so a rectangle that reaches too far loses size instead of moving.
Rect FromCanvas(const VRect& rect) {
  return {ClampToPort(rect.GetY()), ClampToPort(rect.GetX()), ClampToPort(rect.GetBottom()),
          ClampToPort(rect.GetRight())};
}

// --- Markers ---

// Beside the page, where it covers nothing.
VRect MarkerLabel(const MarkerLine& line) { return {-18, line.place - 7, 17, 14}; }

// Works on any record it is given: DrawMarkers passes a copy to show a drag, Apply passes the
// record of its edit. Both therefore get the same limits and the same pushing of other lines. Keys
// of form objects are passed over.
void MoveMarkers(FormRecord& entry, const CanvasChange& change) {
  constexpr int32_t kWidestLabel = 1000;
  // The key is read at each call, so Shift counts as it is held at the moment of drawing or of
  // applying.
  const bool pushes = GetCurrentKeyModifiers() & kShiftModifier;
  for (const auto& [key, place] : change.places) {
    // kLabelWidthKey equals kMarkerKeys, so it must be tested first, or it would be moved as
    // marker 0. A width dragged to -5 becomes 0, one dragged to 1200 becomes 1000.
    if (key == kLabelWidthKey)
      SetLabelWidth(entry, static_cast<int16_t>(std::clamp(place.GetX(), 0, kWidestLabel)));
    else if (key >= kMarkerKeys)
      MoveMarker(entry, static_cast<int>(key - kMarkerKeys), place.GetY(), pushes);
  }
}

constexpr RGBColor kMarkerLine{0xFC00, 0x6000, 0}, kMarkerGround{0xFC00, 0xFC00, 0xA000};

// Takes a rectangle in port coordinates, so callers add the origin. Used for the signs of markers
// and for the numbers of the entry order.
void DrawLabel(const Rect& label, std::string_view text) {
  constexpr int16_t kFont = 1, kSize = 9, kMargin = 2;
  const FontSaver font;
  const StPortColors colours(kMarkerLine, kMarkerGround);
  PenNormal();
  EraseRect(&label);
  FrameRect(&label);
  SetTextFont(kFont);
  TextSize(kSize);
  TextFace(0);
  FontInfo metrics;
  GetFontInfo(&metrics);
  const StPortColors black(kBlackRGB, kMarkerGround);
  // Text is drawn from its baseline, so the ascent is added to the top: with a top of 93 and an
  // ascent of 9 the pen goes to 93 + 2 + 9 = 104.
  MoveTo(ClampToPort(label.left + kMargin), ClampToPort(label.top + kMargin + metrics.ascent));
  DrawString(PStr<255>(text));
}

void DrawMarker(const MarkerLine& line, int32_t width, const Point& origin, bool hasLabel) {
  {
    // These colours are for the line only; the block ends before DrawLabel sets its own.
    const StPortColors colours(GetFormEditorOptions().bandColour, kWhiteRGB);
    PenNormal();
    Pattern dotted;  // those of the form are solid
    PenPat(GetQDGlobalsGray(&dotted));
    MoveTo(origin.h, ClampToPort(origin.v + line.place));
    LineTo(ClampToPort(origin.h + width), ClampToPort(origin.v + line.place));
    PenNormal();
  }
  if (!hasLabel) return;
  // The label is in page coordinates and starts left of the page. For a line at 100 and an origin
  // of 30 across and 0 down, it runs from 12 to 29 across and from 93 to 107 down.
  Rect label = FromCanvas(MarkerLabel(line));
  OffsetRect(&label, origin.h, origin.v);
  DrawLabel(label, line.sign);  // the properties have its name
}

// Without the text that an editor shows over it.
ObjectRef WithoutText(const ObjectRef& object) {
  // The form's object stays untouched, as only the clone loses its text. The cast isn't checked,
  // so the object has to be a StaticTextObject; DrawPage passes only the one that GetTypedObject
  // names.
  std::shared_ptr<LayoutObject> next = object->Clone();
  static_cast<StaticTextObject&>(*next).text.clear();
  return next;
}

// Where a drag has it, or members of the group that it is.
ObjectRef Dragged(const ObjectRef& object, const CanvasChange& dragged) {
  // A place for the object itself settles it, and members of a group aren't looked up any more.
  if (const VRect* place = dragged.Find(object->key))
    return PlacedCopy(*object, FromCanvas(*place));
  const auto* group = dynamic_cast<const GroupObject*>(object.get());
  if (!group) return object;
  auto next = std::make_shared<GroupObject>(*group);
  for (ObjectRef& member : next->members) member = Dragged(member, dragged);
  // Members that aren't dragged come back as the same pointers. If that holds for all of them, the
  // copy is dropped and the original returned, because DrawPage tells by the pointer whether
  // something moves.
  return next->members == group->members ? object : next;
}

// Columns that users don't see are there for designers.
ObjectRef WithAllColumns(const ObjectRef& object) {
  const auto* box = dynamic_cast<const VLayoutGrid*>(object.get());
  // Copies only a list box that hides a column. One with all columns visible, or with none at all,
  // comes back as the same pointer.
  if (!box || std::ranges::all_of(box->settings.columns, &GridColumn::isVisible)) return object;
  auto next = std::make_shared<VLayoutGrid>(*box);
  for (GridColumn& column : next->settings.columns) column.isVisible = true;
  return next;
}

// Sizing by mouse or by key counts as a resize; every other action is recorded as a move.
UndoKind KindOf(CanvasAction action) {
  return action == CanvasAction::kResize || action == CanvasAction::kNudgeSize ? UndoKind::kResize
                                                                               : UndoKind::kMove;
}

}  // namespace

// A Point holds the vertical coordinate first.
Point AsPoint(const VPoint& onPage) {
  return {ClampToPort(onPage.GetY()), ClampToPort(onPage.GetX())};
}

// Edges are cut, the rectangle isn't moved: one from -10 to 30 across becomes 0 to 30 and is 10
// narrower. One that lies wholly left of the page, from -30 to -10, ends up with no width.
Rect OnPage(const VRect& drawn) {
  const auto place = [](int32_t at) { return ClampToPort(std::max(at, 0)); };
  return {place(drawn.GetY()), place(drawn.GetX()), place(drawn.GetBottom()),
          place(drawn.GetRight())};
}

VRect FormCanvasModel::GetPage() {
  const FormExtent size = ComputeFormSize(fEditor.GetForm());
  return {0, 0, size.width, size.height};
}

// The order of the list is from back to front: objects of the background page, then those of this
// page, then the lines of lists.
std::vector<CanvasObject> FormCanvasModel::GetObjects() {
  std::vector<CanvasObject> objects;
  const std::unordered_set<ObjectKey> selected(fEditor.GetSelection().begin(),
                                               fEditor.GetSelection().end());
  const auto isSelected = [&](const ObjectRef& object) { return selected.contains(object->key); };
  const auto add = [&](const ObjectRef& object, bool isReachable, bool isInside, bool attracts) {
    const bool isLine = object->GetRecordKind() == kLineObject;
    const bool isMovable = !fEditor.IsForUsers() || MayUsersChange(*object, kPlaceForUsersProperty);
    // Lines keep their bounds as stored, since a negative width or height tells which way they
    // slope. Others are normalised, so that right and bottom aren't less than left and top.
    objects.push_back({.key = object->key,
                       .bounds = ToCanvas(isLine ? object->bounds : NormalisedBounds(*object)),
                       .isLine = isLine,
                       .isSelected = isSelected(object),
                       .isReachable = isReachable && fEditor.IsLayerActive(*object),
                       .isInside = isInside,
                       .isMovable = isMovable,
                       .isSizable = isMovable && object->key != GetTypedObject(),
                       .attracts = attracts && fEditor.IsLayerVisible(*object),
                       .baseline = BaselineOf(*object)});
  };
  // What is in a group lies below it, so that Ctrl+click comes to the group first.
  const std::function<void(const GroupObject&)> addMembers = [&](const GroupObject& group) {
    // Members attract others only while one of them is selected. Just the direct members count, so
    // a selection inside an inner group doesn't make the outer one attract.
    const bool isWorkedOn = std::ranges::any_of(group.members, isSelected);
    for (const ObjectRef& member : group.members) {
      if (const auto* inner = dynamic_cast<const GroupObject*>(member.get())) addMembers(*inner);
      add(member, true, true, isWorkedOn);
    }
  };
  // Objects behind the page can't be reached here, but dragged ones may still align with them.
  if (ShowsBackgroundPage())
    for (const ObjectRef& object : fEditor.GetForm().pages[0]) add(object, false, false, true);
  for (const ObjectRef& object : fEditor.GetPageObjects()) {
    if (const auto* group = dynamic_cast<const GroupObject*>(object.get())) addMembers(*group);
    add(object, true, false, true);
  }
  // The line for the width of labels has no width itself. DrawMarkers shows it only while the
  // change that is dragged has a place for it.
  if (!GetMarkers().empty())
    objects.push_back({.key = kLabelWidthKey,
                       .bounds = VRect(GetLabelWidth(fEditor.GetEntry()), 0, 0, 1),
                       .isReachable = false,
                       .isMovable = false,
                       .isSizable = false,
                       .attracts = false,
                       .sign = " "});
  for (const MarkerLine& line : GetMarkers()) {
    const CanvasKey key = kMarkerKeys + static_cast<CanvasKey>(line.number);
    objects.push_back({.key = key,
                       .bounds = VRect(0, line.place, GetPage().GetWidth(), 0),
                       .isSelected = key == fSelectedMarker,
                       .isSizable = false,
                       .staysInColumn = true,
                       .sign = line.sign});
  }
  return objects;
}

// Of its first line of text.
std::optional<int32_t> FormCanvasModel::BaselineOf(const LayoutObject& object) {
  // Objects without lines of text have no baseline. This also has to come before the look is
  // dereferenced below.
  if (HeightOfLines(object) == 0) return {};
  const TextLook look = *ShownTextLook(object);
  // Measuring needs a change of font in the port, and GetObjects asks for each object, so the
  // ascent is kept by font, size and face. A new entry starts at 0 and is filled in at once.
  const auto [known, isNew] = fAscents.try_emplace({look.font, look.size, look.face});
  if (isNew) {
    const FontSaver saver;
    UseFontOf(look);
    FontInfo metrics;
    GetFontInfo(&metrics);
    known->second = metrics.ascent;
  }
  // With a top of 40 and an ascent of 11 the baseline is at 51 on the page.
  return NormalisedBounds(object).top + known->second;
}

// Empty when bands are switched off, when the record has none, or when page 0 itself is edited.
// Listing, hitting and drawing all ask here, so lines that don't show can't be hit either.
std::vector<MarkerLine> FormCanvasModel::GetMarkers() const {
  const bool shows =
      display.bands && HasMarkers(fEditor.GetEntry()) && fEditor.GetPageNumber() != 0;
  return shows ? ListMarkerLines(fEditor.GetEntry()) : std::vector<MarkerLine>();
}

// The editor knows only objects of the form, so keys of lines are taken out before the rest goes
// to it. A single line is remembered, and a selection without one clears it.
void FormCanvasModel::Select(std::vector<CanvasKey> keys) {
  fSelectedMarker = 0;
  std::erase_if(keys, [this](CanvasKey key) {
    if (key >= kMarkerKeys) fSelectedMarker = key;
    return key >= kMarkerKeys;
  });
  fEditor.Select(std::move(keys));
}

bool FormCanvasModel::HitTest(CanvasKey key, const VPoint& point) {
  // A line is hit by its label beside the page, not along its length, and so not at all while
  // labels are off. Lines across the page would otherwise get in the way of the objects under
  // them.
  if (key >= kMarkerKeys) {
    return display.bandLabels && std::ranges::any_of(GetMarkers(), [&](const MarkerLine& line) {
             return kMarkerKeys + static_cast<CanvasKey>(line.number) == key &&
                    MarkerLabel(line).Contains(point);
           });
  }
  const ObjectRef object = fEditor.FindObject(key);
  return object && HitsObject(*object, {ClampToPort(point.GetY()), ClampToPort(point.GetX())});
}

// The one on top, as the others can't be moved past it.
CanvasKey FormCanvasModel::FindMarker(const VPoint& onPage) {
  const std::vector<MarkerLine> lines = GetMarkers();
  // DrawMarkers draws in the order of the list, so the last label that contains the point is the
  // one seen there.
  for (const MarkerLine& line : lines | std::views::reverse)
    if (display.bandLabels && MarkerLabel(line).Contains(onPage))
      return kMarkerKeys + static_cast<CanvasKey>(line.number);
  return 0;
}

ObjectKey FormCanvasModel::FindBehindPage(const VPoint& onPage) const {
  if (!ShowsBackgroundPage()) return 0;
  // Later objects are drawn over earlier ones, so the search runs backwards. Objects on layers
  // that aren't active are passed over, and one behind them can be found.
  for (const ObjectRef& object : fEditor.GetForm().pages[0] | std::views::reverse)
    if (fEditor.IsLayerActive(*object) && HitsObject(*object, AsPoint(onPage))) return object->key;
  return 0;
}

// Draws from back to front: ground, inherited form, background page, the page, and then lines,
// marks and previews on top. The order of the calls decides what covers what.
void FormCanvasModel::DrawPage(VPainter& painter, const VRect& area, const CanvasChange* dragged) {
  constexpr int kAround = 24;  // borders and scroll bars
  // Subclasses get their turn before the port is prepared and its origin is read.
  BeforeDrawing();
  int32_t h = 0, v = 0;
  painter.PrepareText();  // makes the port the current one
  painter.GetPortOrigin(h, v);
  LayoutView view{.table = fEditor.GetTable(),
                  .texts = display.texts,
                  .isForEditing = true,
                  .origin = {ClampToPort(v), ClampToPort(h)}};
  LayoutDrawing drawing(fEditor.GetForm().Traits(), view);
  // With a margin only the page gets the ground, otherwise the whole area that is drawn.
  Rect ground = FromCanvas(display.margin ? GetPage() : area);
  OffsetRect(&ground, view.origin.h, view.origin.v);
  drawing.DrawBackground(ground);
  if (display.inheritedForm) DrawInheritedForm(fEditor.GetForm().properties, view);

  VRect wanted(area);
  // A negative inset makes the area larger by 24 on each side, so an object that ends 10 before
  // the area is still drawn.
  wanted.Inset(-kAround, -kAround);
  const auto draw = [&](const PageObjects& objects) {
    for (const ObjectRef& object : objects) {
      if (!fEditor.IsLayerVisible(*object)) continue;
      const ObjectRef stored = display.hiddenColumns ? WithAllColumns(object) : object;
      const ObjectRef shown = dragged ? Dragged(stored, *dragged) : stored;
      // Compared with the stored state and not with the object, since WithAllColumns may have made
      // a copy of its own. A moving object is drawn even if its old place is outside the area, as
      // the new one may be inside.
      const bool isMoving = shown != stored;
      if (!isMoving && !ToCanvas(NormalisedBounds(*object)).Overlaps(wanted)) continue;
      // While it is dragged the object is drawn with its text, as the copy at the new place has to
      // show it.
      const bool isTyped = !isMoving && object->key == GetTypedObject();
      drawing.Draw(isTyped ? *WithoutText(object) : *shown);
    }
  };
  if (ShowsBackgroundPage()) draw(fEditor.GetForm().pages[0]);
  draw(fEditor.GetPageObjects());
  DrawMarkers(view.origin, dragged);
  if (display.pageBreaks) DrawPageBreaks(view.origin);
  if (display.entryOrder) DrawEntryOrder(view.origin);
  if (display.marks != 0) DrawMarks(view.origin, dragged);
  // The frames are worked out from the stored places, so they would stay behind during a drag.
  if (!dragged) DrawSelectedColumns(view.origin);
  if (dragLine) DrawDragLine(view.origin);
  DrawDropPreview(drawing, view.origin);
}

void FormCanvasModel::DrawDropPreview(LayoutDrawing& drawing, const Point& origin) {
  // The drawing already has the origin in its view, so these aren't shifted; the picture and the
  // frame below go straight to the port and are.
  for (const ObjectRef& object : dropPreview.objects) drawing.Draw(*object);
  if (dropPreview.picture) {
    Rect place = dropPreview.pictureBounds;
    OffsetRect(&place, origin.h, origin.v);
    DrawPicture(reinterpret_cast<PicHandle>(dropPreview.picture), &place);
  }
  // Looked up anew by its key, so a target that no longer exists gets no frame.
  const ObjectRef target = dropPreview.target ? fEditor.FindObject(dropPreview.target) : nullptr;
  if (!target) return;
  constexpr int16_t kAround = 2;
  Rect frame = NormalisedBounds(*target);
  OffsetRect(&frame, origin.h, origin.v);
  // The pen draws inside the rectangle. Enlarged by 2 and drawn with a pen of 2, the frame lies
  // just around the object and covers none of it.
  InsetRect(&frame, -kAround, -kAround);
  const StPortColors colours(kMarkerLine, kMarkerGround);
  PenNormal();
  PenSize(kAround, kAround);
  FrameRect(&frame);
  PenNormal();
}

// Those behind the page come first in the order.
int64_t FormCanvasModel::CountOrderBehind() const {
  if (!ShowsBackgroundPage()) return 0;
  return std::ranges::count_if(fEditor.GetForm().pages[0],
                               [](const ObjectRef& object) { return IsEntryOrderObject(*object); });
}

// Beside what is dragged the others keep theirs.
void FormCanvasModel::DrawMarks(const Point& origin, const CanvasChange* dragged) {
  // Stays empty unless the order is among the marks; an object that isn't found in it is drawn
  // with 0 as its number.
  std::unordered_map<ObjectKey, int64_t> order;
  int64_t number = CountOrderBehind();
  if (display.marks & kOrderMark)
    for (const ObjectRef& object : ListEntryOrder(fEditor)) order[object->key] = ++number;
  ForEachObject(fEditor.GetPageObjects(), [&](const ObjectRef& object) {
    const Rect bounds = NormalisedBounds(*object);
    const auto place = order.find(object->key);
    if (fEditor.IsLayerVisible(*object) && !(dragged && dragged->Find(object->key)))
      DrawObjectMarks(*object, display.marks, place == order.end() ? 0 : place->second,
                      {ClampToPort(origin.v + bounds.top), ClampToPort(origin.h + bounds.left)});
    return false;
  });
}

// Puts a small label with its number on the top left corner of each object. It isn't told of a
// drag, so the labels stay at the stored places until the change is applied.
void FormCanvasModel::DrawEntryOrder(const Point& origin) {
  constexpr int16_t kWidth = 22, kHeight = 13;
  int64_t number = CountOrderBehind();
  for (const ObjectRef& object : ListEntryOrder(fEditor)) {
    const Rect bounds = NormalisedBounds(*object);
    const int left = origin.h + bounds.left, top = origin.v + bounds.top;
    DrawLabel({ClampToPort(top), ClampToPort(left), ClampToPort(top + kHeight),
               ClampToPort(left + kWidth)},
              std::to_string(++number));
  }
}

// What is printed beside or below these lines comes on further pages.
void FormCanvasModel::DrawPageBreaks(const Point& origin) {
  const VRect page = GetPage();
  // The size of a sheet is kept together with the page setup it was worked out from, and is asked
  // for again only when the setup differs.
  if (!fSheet || fSheet->first != fEditor.GetPageSetup())
    fSheet = {fEditor.GetPageSetup(), SheetOf(fEditor)};
  const auto [width, height] = fSheet->second;
  constexpr RGBColor kBreakColour{0x9000, 0x9000, 0xE000};
  const StPortColors colours(kBreakColour, kWhiteRGB);
  PenNormal();
  // Starts at the first break, not at the edge: a page 1200 wide on sheets of 500 gets lines at
  // 500 and 1000, and one of exactly 500 gets none. The step has to be above 0 for the loop to
  // end.
  for (int32_t h = width; h < page.GetWidth(); h += width) {
    MoveTo(ClampToPort(origin.h + h), origin.v);
    LineTo(ClampToPort(origin.h + h), ClampToPort(origin.v + page.GetHeight()));
  }
  for (int32_t v = height; v < page.GetHeight(); v += height) {
    MoveTo(origin.h, ClampToPort(origin.v + v));
    LineTo(ClampToPort(origin.h + page.GetWidth()), ClampToPort(origin.v + v));
  }
}

void FormCanvasModel::DrawSelectedColumns(const Point& origin) {
  const std::vector<int32_t> columns = SelectedColumns(fEditor);
  const auto box = SelectedListBox(fEditor);
  if (!box) return;
  const StPortColors colours(kMarkerLine, kMarkerGround);
  PenNormal();
  PenSize(2, 2);
  // Takes the same setting for hidden columns as DrawPage, so that the frames lie on the columns
  // as they are drawn.
  for (const ColumnPlace& place : PlacesOfColumns(*box, display.hiddenColumns)) {
    if (std::ranges::find(columns, place.column) == columns.end()) continue;
    // Left and right are already places on the page, so the left edge of the box isn't added.
    const Rect area{ClampToPort(origin.v + box->bounds.top), ClampToPort(origin.h + place.left),
                    ClampToPort(origin.v + box->bounds.bottom),
                    ClampToPort(origin.h + place.right)};
    FrameRect(&area);
  }
  PenNormal();
}

// There has to be a line when this is called; DrawPage checks it.
void FormCanvasModel::DrawDragLine(const Point& origin) {
  const StPortColors colours(kMarkerLine, kMarkerGround);
  PenNormal();
  PenSize(2, 2);
  const auto& [from, to] = *dragLine;
  MoveTo(ClampToPort(origin.h + from.GetX()), ClampToPort(origin.v + from.GetY()));
  LineTo(ClampToPort(origin.h + to.GetX()), ClampToPort(origin.v + to.GetY()));
  PenNormal();
}

void FormCanvasModel::DrawMarkers(const Point& origin, const CanvasChange* dragged) {
  if (GetMarkers().empty()) return;
  // A copy of the record, so that a drag can be tried on it. Lines that are pushed along show at
  // their new places too, while the form keeps the old ones.
  FormRecord entry = fEditor.GetEntry();
  if (dragged) MoveMarkers(entry, *dragged);
  // Drawn at the width that MoveMarkers has stored in the copy, so the line stops at the limits
  // even if the mouse goes further.
  if (dragged && dragged->Find(kLabelWidthKey)) {
    const StPortColors colours(GetFormEditorOptions().bandColour, kWhiteRGB);
    MoveTo(ClampToPort(origin.h + GetLabelWidth(entry)), origin.v);
    LineTo(ClampToPort(origin.h + GetLabelWidth(entry)),
           ClampToPort(origin.v + GetPage().GetHeight()));
  }
  for (const MarkerLine& line : ListMarkerLines(entry))
    DrawMarker(line, GetPage().GetWidth(), origin, display.bandLabels);
}

// The top left corner stays as wanted and only the size is fitted. A key without an object gets
// back what was wanted; an object that users may not move gets its present place.
VRect FormCanvasModel::FitBounds(CanvasKey key, const VRect& wanted) {
  const ObjectRef object = fEditor.FindObject(key);
  if (!object) return wanted;
  if (fEditor.IsForUsers() && !MayUsersChange(*object, kPlaceForUsersProperty))
    return ToCanvas(NormalisedBounds(*object));
  const ObjectSize least = LeastSizeOf(*object);
  // The least size is applied first: 5 by 40 with a least size of 10 by 8 goes on as 10 by 40, and
  // ConstrainSize has the last word.
  const ObjectSize size = ConstrainSize(*object, {std::max(wanted.GetWidth(), least.width),
                                                  std::max(wanted.GetHeight(), least.height)});
  VRect fit(wanted);
  fit.SetSize(size.width, size.height);
  if (object->GetRecordKind() != kSubformObject) return fit;
  // The size of a subform also depends on the form in it, so a copy is fitted and its bounds are
  // taken, with the form unchanged.
  const std::unique_ptr<LayoutObject> subform = PlacedCopy(*object, FromCanvas(fit));
  FitToForm(*subform, fEditor.GetTable());
  return ToCanvas(subform->bounds);
}

// All places of one change go into a single edit, and so into one undo step.
void FormCanvasModel::Apply(const CanvasChange& change) {
  const bool isByKey =
      change.action == CanvasAction::kNudge || change.action == CanvasAction::kNudgeSize;
  const bool movesMarker = std::ranges::any_of(
      change.places, [](const auto& place) { return place.first >= kMarkerKeys; });
  // Keys are tested first for the series: a line nudged with the arrow keys is a kMoveMarker in
  // the series kArrowKeys, a dragged one is in kMarkerSeries.
  FormEdit edit(fEditor, movesMarker ? UndoKind::kMoveMarker : KindOf(change.action),
                isByKey       ? kArrowKeys
                : movesMarker ? kMarkerSeries
                              : kNoSeries);
  if (movesMarker) MoveMarkers(edit.Entry(), change);
  for (const auto& [key, place] : change.places) {
    const Rect bounds = FromCanvas(place);
    edit.Change(key, [&](LayoutObject& object) { PlaceObject(object, bounds); });
  }
}

}  // namespace zv
