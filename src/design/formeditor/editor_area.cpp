#include "design/formeditor/editor_area.h"

#include "design/formeditor/edit/object_methods.h"
#include "forms/model/layout/object_places.h"
#include "platform/ui/ui_events.h"

namespace zv {

EditorArea::EditorArea(const AreaPlace& place, LayoutEditor& editor, CommandTarget& target)
    : VPlugIn(place), FormCanvasModel(editor), fTarget(target) {
  SetContentView(new VCanvasScroller(this, *this));
  GetEditor().AddWatcher(*this);
  SetActive(true);
}

EditorArea::~EditorArea() {
  GetEditor().RemoveWatcher(*this);
  SetContentView(nullptr);  // it asks this one for its objects
}

VCanvas& EditorArea::GetCanvas() const {
  return static_cast<VCanvasScroller*>(GetContentView())->GetCanvas();
}

void EditorArea::SetDisplay(const EditorDisplay& shown) {
  display = shown;
  GetCanvas().ModelChanged();
}

bool EditorArea::FindPart(PView object, PView, Rect& inWindow) {
  ObjectRef found;
  ForEachObject(GetEditor().GetPageObjects(), [&](const ObjectRef& candidate) {
    if (candidate->name == object) found = candidate;
    return found != nullptr;
  });
  if (!found) return false;
  const Rect bounds = NormalisedBounds(*found);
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

void EditorArea::Select(std::vector<CanvasKey> keys) {
  FormCanvasModel::Select(std::move(keys));
  GetCanvas().ModelChanged();
}

bool EditorArea::Press(VClic& click, const VPoint& onPage) {
  switch (fTool) {
    case kSelectTool: return click.HasOptionKey() && OpenMethodAt(onPage);
    case kEntryOrderTool: return false;
    case kHandTool: GetCanvas().TrackHand(click); return true;
    case kZoomTool: return ZoomWith(click, onPage);
    default: return IsEditable() && DrawObject(click);
  }
}

void EditorArea::ShowContextMenu(VClic&) {
  constexpr int16_t kObjectMenu = 288;
  const OwnedMenu menu = LoadCommandMenu(kObjectMenu);
  Point mouse;
  GetGlobalMouse(&mouse);
  if (menu) PopUpCommandMenu(menu.get(), mouse, fTarget);
}

bool EditorArea::OpenMethodAt(const VPoint& onPage) {
  const CanvasKey key = GetCanvas().FindObject(onPage);
  if (key == 0) return false;
  Select({key});
  OpenSelectedMethod(GetEditor());
  return true;
}

// A frame is shown as large as it fits; a click zooms by one step.
bool EditorArea::ZoomWith(VClic& click, const VPoint& onPage) {
  constexpr int32_t kSmallestBand = 10;
  const bool zoomsIn = !click.HasShiftKey();
  const auto band = GetCanvas().TrackRubberBand(click);
  if (band && band->GetWidth() > kSmallestBand && band->GetHeight() > kSmallestBand) {
    GetCanvas().ZoomTo(*band);
  } else {
    GetCanvas().StepZoom(zoomsIn, onPage);
  }
  return true;
}

bool EditorArea::DrawObject(VClic& click) {
  const int16_t tool = fTool;
  const auto drawn = GetCanvas().TrackNewObject(click, tool == kLineTool);
  auto object = drawn ? NewObjectOfTool(tool, GetEditor()) : nullptr;
  if (!object) return true;
  fTool = kSelectTool;
  InsertNewObject(GetEditor(), std::move(object),
                  {ClampToPort(drawn->GetY()), ClampToPort(drawn->GetX()),
                   ClampToPort(drawn->GetBottom()), ClampToPort(drawn->GetRight())});
  return true;
}

void EditorArea::FormChanged() { GetCanvas().ModelChanged(); }

void EditorArea::SelectionChanged() { GetCanvas().ModelChanged(); }

}  // namespace zv
