// What is dragged into the page of a form, and out of it.
#include <algorithm>
#include <utility>

#include "design/common/design_drag.h"
#include "design/common/object_parcel.h"
#include "design/formeditor/edit/drops.h"
#include "design/formeditor/edit/paste.h"
#include "design/formeditor/editor_area.h"
#include "design/formeditor/tool_buttons.h"
#include "forms/model/layout/object_places.h"
#include "platform/draw/draw_picture.h"

namespace zv {
namespace {

// The grip is how far into the dragged objects the mouse took hold, as DragOut works it out, so
// taking it off the mouse's place gives their top left corner. Pressed at h 130 on objects that
// start at 100, the grip is 30, and a drop at h 250 puts them at 220.
Point CornerOf(const ObjectsDrag& drag, Point onPage) {
  return {ClampToPort(onPage.v - drag.grip.v), ClampToPort(onPage.h - drag.grip.h)};
}

}  // namespace

// Keeps nothing of a drag between calls, only its area, so one target can serve one drag after
// another. What is being dragged is asked anew each time by its class.
class EditorArea::Drops final : public DropTarget {
 public:
  explicit Drops(EditorArea& area) : fArea(area) {}

  void DragOver(DataDrag& drag, Point mouse) override {
    fArea.ShowDropPreview(fArea.PreviewDrop(drag, PlaceOf(mouse)));
  }
  void DragLeft() override { fArea.ShowDropPreview({}); }
  void Drop(DataDrag& drag, Point mouse) override {
    const Point place = PlaceOf(mouse);
    // Asked before anything changes: in the form's window this takes the value typed in the panel,
    // and a refused value stops the drop.
    if (fArea.mayDrop && !fArea.mayDrop()) return;
    fArea.EndTyping();
    if (const auto* objects = dynamic_cast<const ObjectsDrag*>(&drag))
      fArea.TakeObjects(*objects, place);
    else if (const auto* tool = dynamic_cast<const ToolDrag*>(&drag))
      fArea.InsertObject(NewObjectOfTool(tool->tool, fArea.GetEditor()),
                         OnPage(VRect(place.h, place.v, 0, 0)));
    else if (const DesignItem* item = DesignDrag::ItemOf(drag))
      InsertItem(*item, fArea.GetEditor(), place);
  }

 private:
  // The mouse comes in screen coordinates. The canvas's origin on the screen is taken off first,
  // as ToPage expects a point within the view.
  Point PlaceOf(Point mouse) const {  // on the page
    const VCanvas& canvas = fArea.GetCanvas();
    int32_t h = 0, v = 0;
    canvas.GetScreenOrigin(h, v);
    return AsPoint(canvas.ToPage({mouse.h - h, mouse.v - v}));
  }

  EditorArea& fArea;
};

// An empty preview takes away the last one, which is how DragLeft clears the page.
void EditorArea::ShowDropPreview(DropPreview preview) {
  dropPreview = std::move(preview);
  GetCanvas().Refresh(Redraw::kNow);
}

DropPreview EditorArea::PreviewDrop(const DataDrag& drag, Point onPage) const {
  if (const auto* objects = dynamic_cast<const ObjectsDrag*>(&drag))
    return PreviewObjects(*objects, onPage);
  PlannedDrop drop;
  if (const auto* tool = dynamic_cast<const ToolDrag*>(&drag)) {
    drop.object = NewObjectOfTool(tool->tool, GetEditor());
    drop.bounds = OnPage(VRect(onPage.h, onPage.v, 0, 0));
  } else if (const DesignItem* item = DesignDrag::ItemOf(drag)) {
    drop = PlanDrop(*item, GetEditor(), onPage);
  }
  if (!drop.object) return {};
  // Without a target the object is fitted to the bounds planned for it. With one it stays as
  // PlanDrop made it, and the target goes along in the preview.
  if (drop.target == 0) drop.object = FitNewObject(std::move(drop.object), drop.bounds);
  return {.objects = {std::move(drop.object)}, .target = drop.target};
}

// Those of another form as they are there.
DropPreview EditorArea::PreviewObjects(const ObjectsDrag& drag, Point onPage) const {
  const Point corner = CornerOf(drag, onPage);
  // A picture that comes with the drag stands for the objects. It is only borrowed here and
  // remains the drag's, so the preview mustn't outlive the drag.
  if (drag.picture) {
    Rect bounds{};
    QDGetPictureBounds(reinterpret_cast<PicHandle>(drag.picture.get()), &bounds);
    OffsetRect(&bounds, corner.h - bounds.left, corner.v - bounds.top);
    return {.picture = drag.picture.get(), .pictureBounds = bounds};
  }
  DropPreview preview;
  // The source is compared as an address and not followed: if its editor has closed meanwhile, it
  // isn't found among the open ones and the preview stays empty.
  const auto source = std::ranges::find(gOpen, drag.source, [](const EditorArea* area) {
    return static_cast<const void*>(&area->GetEditor());
  });
  if (source == gOpen.end()) return preview;
  const std::vector<ObjectRef> objects = (*source)->GetEditor().GetSelectedObjects();
  const Rect all = BoundsOf(objects);
  for (const ObjectRef& object : objects) {
    // Clones are moved, as the originals still belong to the source's form.
    std::shared_ptr<LayoutObject> shown = object->Clone();
    OffsetObject(*shown, corner.h - all.left, corner.v - all.top);
    preview.objects.push_back(std::move(shown));
  }
  return preview;
}

// Into a library, or another form.
void EditorArea::DragOut(VClic& click, const VPoint& pressedOnPage) {
  const auto parcel = PackSelection(GetEditor());
  if (!parcel) return;
  const Rect all = BoundsOf(GetEditor().GetSelectedObjects());
  const Point press = AsPoint(pressedOnPage);
  int32_t h = 0, v = 0;
  GetCanvas().GetScreenOrigin(h, v);
  VRect outline =
      GetCanvas().ToView(VRect(all.left, all.top, all.right - all.left, all.bottom - all.top));
  outline.SetPosition(outline.GetX() + h, outline.GetY() + v);
  Rect onScreen;
  outline.ToQDRect(onScreen);
  // The source goes along so that TakeObjects can tell a move within the form from a drop of
  // foreign objects.
  ObjectsDrag(*parcel, {ClampToPort(press.v - all.top), ClampToPort(press.h - all.left)},
              &GetEditor())
      .Run(click, nullptr, {onScreen.top, onScreen.left}, onScreen);
}

// Those that have come back to their own form are only moved.
void EditorArea::TakeObjects(const ObjectsDrag& drag, Point onPage) {
  const Point corner = CornerOf(drag, onPage);
  if (drag.source != &GetEditor()) return DropObjects(GetEditor(), drag.parcel, corner);
  const Rect before = BoundsOf(GetEditor().GetSelectedObjects());
  CanvasChange change;
  // They all shift by the same distance, from the old corner of the selection to the new one, and
  // so keep their places among each other. With the selection's left at 100 and the corner at 220,
  // an object at 150 goes to 270.
  for (const CanvasObject& object : GetSelected()) {
    VRect place = object.bounds;
    place.SetPosition(place.GetX() + corner.h - before.left, place.GetY() + corner.v - before.top);
    change.places.emplace_back(object.key, place);
  }
  Apply(change);
}

// Null refuses the drag. A tool counts only if it yields an object for this form, and a design
// item only if it can become one.
DropTarget* EditorArea::GetDropTarget(const DataDrag& drag) {
  const DesignItem* item = DesignDrag::ItemOf(drag);
  const bool isForm = MayLeave() && IsEditable() && dynamic_cast<const ObjectsDrag*>(&drag);
  const auto* tool = dynamic_cast<const ToolDrag*>(&drag);
  const bool isTool = tool && IsEditable() && NewObjectOfTool(tool->tool, GetEditor());
  if (!isForm && !isTool && !(item && BecomesObject(*item, GetEditor()))) return nullptr;
  // Made for the first drag that is accepted and then kept, since the caller gets a bare pointer
  // that the area goes on owning.
  if (!fDrops) fDrops = std::make_unique<Drops>(*this);
  return fDrops.get();
}

}  // namespace zv
