// What is done to the selection of a page.
#include <algorithm>
#include <cstdlib>

#include "chart/document/chart_change.h"
#include "chart/document/objects/object_geometry.h"
#include "platform/ui/sound.h"

namespace zv {
namespace {

// Wherever its parts are.
bool TouchesPage(const ChartObject& object, const DocRect& page) {
  return ForEachObject(object, [&](const ChartObject& part) {
    // A group answers true so that the walk goes on to its members. Every part that is no group
    // has to meet the page: a single one beside it ends the walk with false.
    return MembersOf(part) || page.Meets(ExtentOf(part));
  });
}

ChartObjectRef Moved(const ChartObjectRef& object, int32_t dh, int32_t dv) {
  // The page, steps of undo and the clipboard may hold the same object, so the move is made on a
  // copy and only the caller's reference changes.
  auto copy = std::make_shared<ChartObject>(*object);
  OffsetObject(*copy, dh, dv);
  return copy;
}

void MoveAll(ChartObjectList& objects, int32_t dh, int32_t dv) {
  for (ChartObjectRef& object : objects) object = Moved(object, dh, dv);
}

std::vector<int32_t> IdsOf(const ChartObjectList& objects) {
  std::vector<int32_t> ids;
  for (const ChartObjectRef& object : objects) ids.push_back(object->id);
  return ids;
}

// Distances from the edge of the page. What has room on the sheet around its middle stays whole
// there, and nothing begins beside the page.
int64_t StartOnSheet(int64_t start, int64_t length, int64_t middle, int32_t sheet) {
  // Without a sheet, or with something longer than one, only the edge of the page counts. This
  // also keeps the limits of the clamp below in order, as it needs the lower one first.
  if (sheet <= 0 || length > sheet) return std::max<int64_t>(start, 0);
  // The division finds the sheet that the middle is on. With sheets of 1000, a length of 200 and a
  // start of 890, a middle of 990 lies on the first sheet, so the start becomes 800. A middle of
  // 1000 with a start of 900 lies on the second, and the start becomes 1000.
  const int64_t edge = std::max<int64_t>(middle, 0) / sheet * sheet;
  return std::clamp(start, edge, edge + sheet - length);
}

}  // namespace

bool ChartDocument::StayOnPage(const ChartObjectList& objects) const {
  // An empty list passes, so callers that need something selected check for that themselves.
  return std::ranges::all_of(objects, [this](const ChartObjectRef& object) {
    return TouchesPage(*object, fContents.size.extent);
  });
}

// A group first, then what is in it.
void ChartDocument::NumberAnew(ChartObjectRef& object) {
  // Members are replaced in the list of this copy, and each of them is copied in its turn. The
  // group it came from keeps its members and their numbers.
  auto copy = std::make_shared<ChartObject>(*object);
  copy->id = NewId();
  if (auto* group = copy->As<ChartObject::Group>())
    for (ChartObjectRef& member : group->members) NumberAnew(member);
  object = std::move(copy);
}

// In the middle of what is selected, of the last click or of what shows, as far as paper allows. A
// copy of the selection doesn't hide it.
DocPoint ChartDocument::PlaceForNew(const DocRect& bounds) const {
  const ChartObjectList selected = GetSelected();
  const DocRect around = ExtentOf(selected);
  DocRect shown = fContents.size.extent;
  // With several watchers, the last one that shows anything decides. With none, the whole page
  // counts as shown.
  for (const ChartWatcher* watcher : fWatchers)
    if (const DocRect seen = watcher->GetShownArea(); seen.Width() > 0) shown = seen;
  DocPoint anchor = selected.empty() ? settings.lastClick : around.Centre();
  // INT32_MIN stands for no click yet. A click or a selection that has been scrolled out of sight
  // doesn't count either, so that what is new appears where it can be seen.
  if (anchor.h == INT32_MIN || !shown.Contains(anchor)) anchor = shown.Centre();
  const DocPoint middle = bounds.Centre();
  // The top left corner that brings the middle of the new bounds onto the anchor.
  DocPoint place{AddUnits(bounds.top, int64_t{anchor.v} - middle.v),
                 AddUnits(bounds.left, int64_t{anchor.h} - middle.h)};
  if (settings.snapsToGrid) place = SnapToGrid(place);
  constexpr int32_t kLeastStep = 10 * kUnitsPerPixel;
  const auto areAlike = [](int64_t a, int64_t b) { return std::abs(a - b) < kLeastStep; };
  const bool hidesSelection = !selected.empty() && areAlike(around.Width(), bounds.Width()) &&
                              areAlike(around.Height(), bounds.Height());
  // Less than 10 pixels of difference in both width and height counts as the same size. The new
  // object then goes one step to the right and down, by at least 10 pixels even if the grid is
  // finer.
  const int32_t step = hidesSelection ? std::max(settings.gridStep, kLeastStep) : 0;
  const PageFormat& format = fContents.size;
  const DocRect& page = format.extent;
  const bool hasOwnSheet = selected.empty();  // else it belongs to what is selected
  // Distances run from the top left corner of the page to the right and down, hence the turned
  // sign of v here and in the result. With a selection the sheet is multiplied by 0, which makes
  // StartOnSheet keep to the edge of the page alone.
  const int64_t across = StartOnSheet(int64_t{place.h} + step - page.left, bounds.Width(),
                                      int64_t{anchor.h} - page.left, hasOwnSheet * format.width),
                down = StartOnSheet(int64_t{page.top} - place.v + step, bounds.Height(),
                                    int64_t{page.top} - anchor.v, hasOwnSheet * format.height);
  return {AddUnits(page.top, -down), AddUnits(page.left, across)};
}

DocPoint ChartDocument::SnapToGrid(DocPoint point) const {
  const DocRect& page = fContents.size.extent;
  // The grid starts at the origin of the rulers, which is measured from the top left corner of the
  // page, downwards for v. A point is snapped by its distance from there, and a step of 0 leaves
  // it where it is.
  const int32_t left = AddUnits(page.left, settings.rulerOrigin.h),
                top = AddUnits(page.top, -int64_t{settings.rulerOrigin.v}),
                step = settings.gridStep;
  return {AddUnits(top, SnapToStep(AddUnits(point.v, -int64_t{top}), step)),
          AddUnits(left, SnapToStep(AddUnits(point.h, -int64_t{left}), step))};
}

bool ChartDocument::Insert(ChartObjectList objects, std::optional<DocPoint> at,
                           ChartUndoKind kind) {
  // The limit is checked before anything is touched, and counts a group as one object whatever it
  // has inside.
  if (objects.empty() || fContents.objects.size() + objects.size() > kMostChartObjects)
    return false;
  const DocRect bounds = ExtentOf(objects);
  const DocPoint place = at.value_or(PlaceForNew(bounds));
  // All move by the same distance, so that the top left corner of their common extent comes to the
  // place and they keep their order and gaps.
  MoveAll(objects, AddUnits(place.h, -int64_t{bounds.left}),
          AddUnits(place.v, -int64_t{bounds.top}));
  // Numbers have to be new before the objects join the list: those pasted or copied from this page
  // would otherwise share theirs, and the selection goes by number.
  for (ChartObjectRef& object : objects) NumberAnew(object);
  ChartChange change(*this, kind);
  ChartObjectList& list = change.EditList();
  // The end of the list is the front of the page.
  list.insert(list.end(), objects.begin(), objects.end());
  change.Select(IdsOf(objects));
  return true;
}

bool ChartDocument::DeleteSelection(ChartUndoKind kind) {
  if (fSelection.empty()) return false;
  ChartChange change(*this, kind);
  // Looks at the objects of the page itself. The members of a selected group go with it.
  std::erase_if(change.EditList(), [this](const auto& object) { return IsSelected(object->id); });
  return true;
}

// As far away as the last copy was, else as far as usual; on the original if it would leave the
// page.
bool ChartDocument::DuplicateSelection() {
  // Down and to the right, since v grows upwards.
  constexpr DocPoint kUsual{-10 * kUnitsPerPixel, 10 * kUnitsPerPixel};
  ChartObjectList copies = GetSelected();
  if (copies.empty() || fContents.objects.size() + copies.size() > kMostChartObjects) return false;
  DocPoint offset;
  bool isRefused = false;
  // Each try starts from the unmoved copies. If both fail, the copies stay as they are and the
  // offset stays 0, 0. The exchange lets it beep once at most.
  for (const DocPoint wanted : {fDuplicateOffset.value_or(kUsual), kUsual}) {
    ChartObjectList moved = copies;
    MoveAll(moved, wanted.h, wanted.v);
    if (StayOnPage(moved)) {
      copies = std::move(moved);
      offset = wanted;
      break;
    }
    if (!std::exchange(isRefused, true)) SysBeep(2);
  }
  // Until here the copies bear the numbers of their originals.
  for (ChartObjectRef& object : copies) NumberAnew(object);
  {
    ChartChange change(*this, ChartUndoKind::kDuplicate);
    ChartObjectList& list = change.EditList();
    list.insert(list.end(), copies.begin(), copies.end());
    change.Select(IdsOf(copies));
  }
  fDuplicateOffset = offset;
  return true;
}

// --- Places ---

bool ChartDocument::MoveObjects(int32_t dh, int32_t dv, UndoSeries series) {
  ChartObjectList moved = GetSelected();
  if (moved.empty() || (dh == 0 && dv == 0)) return false;
  MoveAll(moved, dh, dv);
  // Tried on copies first, so a refused move opens no change and leaves the page alone.
  if (!StayOnPage(moved)) return false;
  {
    ChartChange change(*this, ChartUndoKind::kMove, series);
    // The moved copies kept their numbers, by which the objects to overwrite are found.
    for (const ChartObjectRef& object : moved) *change.Edit(ObjectId(object->id)) = *object;
  }
  // A copy that is dragged on changes where the next one goes: made 10 pixels to the right and
  // moved 5 more, it is followed by one 15 further on.
  if (fDuplicateOffset)
    fDuplicateOffset =
        DocPoint{AddUnits(fDuplicateOffset->v, dv), AddUnits(fDuplicateOffset->h, dh)};
  return true;
}

bool ChartDocument::RotateObjects(int32_t degrees) {
  if (fSelection.empty() || degrees % 360 == 0) return false;
  ChartChange change(*this, ChartUndoKind::kRotate);
  // Each is turned by itself, without a common centre.
  for (const int32_t id : fSelection) RotateObject(*change.Edit(ObjectId(id)), degrees);
  return true;
}

bool ChartDocument::AlignObjects(int32_t horizontally, int32_t vertically) {
  const ResizeAnchor modes{horizontally, vertically};
  ChartObjectList aligned = GetSelected();
  // The same point, say the left edge, is taken of all together and then of each one. Objects that
  // start at 10 and at 40 would then both start at 10.
  const DocPoint target = AnchorOf(ExtentOf(aligned), modes);
  for (ChartObjectRef& object : aligned) {
    const DocPoint place = AnchorOf(ExtentOf(*object), modes);
    object =
        Moved(object, AddUnits(target.h, -int64_t{place.h}), AddUnits(target.v, -int64_t{place.v}));
  }
  if (aligned.empty() || !StayOnPage(aligned)) return false;
  ChartChange change(*this, ChartUndoKind::kAlign);
  for (const ChartObjectRef& object : aligned) *change.Edit(ObjectId(object->id)) = *object;
  return true;
}

// --- The stack ---

bool ChartDocument::MoveInStack(StackMove move) {
  if (fSelection.empty()) return false;
  const auto isSelected = [this](const ChartObjectRef& object) { return IsSelected(object->id); };
  const bool goesFar = move == StackMove::kToFront || move == StackMove::kToBack;
  ChartChange change(*this, goesFar ? ChartUndoKind::kToEnd : ChartUndoKind::kStepInStack);
  ChartObjectList& list = change.EditList();
  switch (move) {
    // The end of the list is the front, so what isn't selected comes first. The partition is
    // stable: both halves keep their own order.
    case StackMove::kToFront: std::ranges::stable_partition(list, std::not_fn(isSelected)); break;
    case StackMove::kToBack: std::ranges::stable_partition(list, isSelected); break;
    case StackMove::kForward:
      // Runs from the front, so that neighbours move together and by one place alone. With A and B
      // selected in A B C, B passes C first, then A does: C A B. The other way round A would be
      // stuck behind B. kBackward mirrors this.
      for (size_t i = list.size() - 1; i > 0; --i)
        if (isSelected(list[i - 1]) && !isSelected(list[i])) std::swap(list[i - 1], list[i]);
      break;
    case StackMove::kBackward:
      for (size_t i = 1; i < list.size(); ++i)
        if (isSelected(list[i]) && !isSelected(list[i - 1])) std::swap(list[i - 1], list[i]);
      break;
  }
  return true;
}

// --- Groups ---

// At the place of the first one.
bool ChartDocument::GroupSelection() {
  const ChartObjectList members = GetSelected();
  if (members.size() < 2) return false;
  ChartObject group = MakeGroup(members);
  group.id = NewId();
  group.owner = settings.owner;
  ChartChange change(*this, ChartUndoKind::kGroup);
  ChartObjectList& list = change.EditList();
  // Compares references, not contents, so it finds this very object.
  const auto place = std::ranges::find(list, members.front());
  change.Select({group.id});
  *place = std::make_shared<const ChartObject>(std::move(group));
  std::erase_if(list, [this](const auto& object) { return IsSelected(object->id); });
  return true;
}

bool ChartDocument::UngroupSelection(bool allLevels) {
  ChartObjectList list;
  std::vector<int32_t> selection;
  // Puts an object into the new list, or its members in its place. With A and a group of B and C
  // inside a selected group, one level gives A and the inner group, all levels give A, B and C.
  const std::function<void(const ChartObjectRef&, bool)> add = [&](const ChartObjectRef& object,
                                                                   bool dissolves) {
    const ChartObjectList* members = dissolves ? MembersOf(*object) : nullptr;
    if (!members) return list.push_back(object);
    for (const ChartObjectRef& member : *members) add(member, allLevels);
  };
  for (const ChartObjectRef& object : fContents.objects) {
    const size_t before = list.size();
    add(object, IsSelected(object->id));
    // Whatever came out of a selected object is selected. One that is no group came out as itself
    // and stays so.
    if (IsSelected(object->id))
      for (size_t i = before; i < list.size(); ++i) selection.push_back(list[i]->id);
  }
  // The lists are compared by reference: they are equal if no group was dissolved. Ungrouping can
  // lengthen the list, so the limit applies here too.
  if (list == fContents.objects || list.size() > kMostChartObjects) return false;
  ChartChange change(*this, ChartUndoKind::kUngroup);
  change.EditList() = std::move(list);
  change.Select(std::move(selection));
  return true;
}

}  // namespace zv
