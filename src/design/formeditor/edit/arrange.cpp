/*
 * Carries out the commands that change the order, grouping and selection of a page's objects. The
 * changing ones open a FormEdit, which makes the change one undoable step, and work on the page's
 * list, whose order runs from back to front. Objects are shared with the form, so those that must
 * look different are cloned first. The Can functions serve as guards, so that nothing is opened
 * when a command doesn't apply.
 */
#include "design/formeditor/edit/arrange.h"

#include <algorithm>
#include <utility>

#include "forms/model/layout/object_names.h"
#include "forms/model/layout/object_places.h"
#include "forms/model/layout/text_styles.h"
#include "forms/model/records/text_metrics.h"
#include "toolbox/graphics/geometry/shapes.h"

namespace zv {
namespace {

bool IsGroup(const ObjectRef& object) { return object->GetRecordKind() == kGroupObject; }

// Those of the page that aren't members of groups, from the back to the front.
std::vector<ObjectRef> SelectedInPage(const LayoutEditor& editor) {
  std::vector<ObjectRef> selected;
  for (const ObjectRef& object : editor.GetPageObjects())
    if (editor.IsSelected(object->key)) selected.push_back(object);
  return selected;
}

// Lists that are grouped scroll together: one bar at the right, and all as high as the one with the
// highest lines. Apart they have their own bars again.
void ShareScrollBar(GroupObject& group, bool shares) {
  // These point to the same clones that are put into the group, so changes made through them below
  // reach its members.
  std::vector<std::shared_ptr<VarObject>> lists;
  for (ObjectRef& member : group.members) {
    const auto* list = dynamic_cast<const VarObject*>(member.get());
    if (!list || list->displayType != kArrayDisplay) continue;
    // The page still refers to the old object, so only a clone may be altered.
    std::shared_ptr<LayoutObject> next = member->Clone();
    lists.push_back(std::static_pointer_cast<VarObject>(next));
    // 0 gives a list its own bar. For ungrouping that is all there is to do.
    lists.back()->drawOption = 0;
    member = std::move(next);
  }
  if (!shares || lists.size() < 2) return;
  const auto right = [](const auto& list) { return NormalisedBounds(*list).right; };
  const auto line = [](const auto& list) { return LineHeight(*ShownTextLook(*list)); };
  const auto last = *std::ranges::max_element(lists, {}, right);
  // The height is taken from the list with the highest lines, not from the highest list. If that
  // one is 80 high and another 100, both become 80, each from its own top.
  const Rect model = NormalisedBounds(**std::ranges::max_element(lists, {}, line));
  for (const auto& list : lists) {
    list->drawOption = list != last;
    list->bounds.bottom = ClampToPort(list->bounds.top + model.bottom - model.top);
  }
}

// Each selected object changes places with the next one that isn't selected.
template <class Iterator, class Test>
void MoveByOne(Iterator first, Iterator last, const Test& isSelected) {
  for (Iterator next = first; next != last; ++next)
    if (next != first && isSelected(*next) && !isSelected(*std::prev(next)))
      std::iter_swap(next, std::prev(next));
}

}  // namespace

void ChangeOrder(LayoutEditor& editor, OrderChange change) {
  // Leaves before an edit is opened, so an empty selection makes no step.
  if (SelectedInPage(editor).empty()) return;
  const auto isSelected = [&](const ObjectRef& object) { return editor.IsSelected(object->key); };
  FormEdit edit(editor, UndoKind::kOrder);
  PageObjects& page = edit.Pages()[editor.GetPageNumber()];
  switch (change) {
    case OrderChange::kToFront:
      // The end of the list is the front. Stable partitioning keeps the order among the selected
      // and among the others.
      std::ranges::stable_partition(page, std::not_fn(isSelected));
      return;
    case OrderChange::kToBack: std::ranges::stable_partition(page, isSelected); return;
    case OrderChange::kBackward: return MoveByOne(page.begin(), page.end(), isSelected);
    // Running backwards turns the same swap into a move towards the front.
    case OrderChange::kForward: return MoveByOne(page.rbegin(), page.rend(), isSelected);
  }
}

bool CanGroup(const LayoutEditor& editor) {
  const size_t count = SelectedInPage(editor).size();
  // The counts differ when something selected isn't directly on the page, such as a member of a
  // group; then grouping isn't possible.
  return count > 1 && count == editor.GetSelection().size();
}

// The group stands where the first of them stood.
void GroupSelection(LayoutEditor& editor) {
  if (!CanGroup(editor)) return;
  auto group = std::make_shared<GroupObject>();
  group->members = SelectedInPage(editor);
  group->layer = editor.GetForm().properties.currentLayer;
  // The place has to be found while the first member is still on the page, before Remove.
  const LayoutPlace place = editor.FindPlace(group->members.front()->key);
  FormEdit edit(editor, UndoKind::kGroup);
  AssignKindDefaultName(*group, edit.Counters());
  group->name = ObjectNames(editor.GetForm()).MakeUniqueObjectName(group->name);
  ShareScrollBar(*group, true);
  // Comes after ShareScrollBar, which may have changed the heights of members.
  FitGroup(*group);
  // Kept now because the group is moved away before it is selected.
  const ObjectKey key = group->key;
  edit.Remove(editor.GetSelection());
  edit.Insert(std::move(group), place);
  edit.Select({key});
}

bool CanUngroup(const LayoutEditor& editor) {
  return std::ranges::any_of(SelectedInPage(editor), IsGroup);
}

// Rebuilds the page's list with the members in the place of their group. With G and d selected, "a
// G(b c) d" becomes "a b c d" and b, c and d are selected. Only one level is opened: a group
// inside a group stays whole.
void UngroupSelection(LayoutEditor& editor) {
  if (!CanUngroup(editor)) return;
  FormEdit edit(editor, UndoKind::kUngroup);
  std::vector<ObjectKey> selection;
  PageObjects objects;
  for (const ObjectRef& object : editor.GetPageObjects()) {
    const bool isSelected = editor.IsSelected(object->key);
    if (!isSelected || !IsGroup(object)) {
      objects.push_back(object);
      if (isSelected) selection.push_back(object->key);
      continue;
    }
    // A copy, so the group that the form held before isn't touched.
    GroupObject group = static_cast<const GroupObject&>(*object);
    ShareScrollBar(group, false);
    for (const ObjectRef& member : group.members) {
      objects.push_back(member);
      selection.push_back(member->key);
    }
  }
  edit.Pages()[editor.GetPageNumber()] = std::move(objects);
  edit.Select(std::move(selection));
}

void DeleteSelection(LayoutEditor& editor, UndoKind kind) {
  FormEdit edit(editor, kind);
  edit.Remove(editor.GetSelection());
  // The keys selected before belong to removed objects, so the selection is emptied.
  edit.Select({});
}

// Takes only objects directly on the page whose layer is active; a group counts as one. No
// FormEdit is needed, as only the selection changes.
void SelectAll(LayoutEditor& editor) {
  std::vector<ObjectKey> all;
  for (const ObjectRef& object : editor.GetPageObjects())
    if (editor.IsLayerActive(*object)) all.push_back(object->key);
  editor.Select(std::move(all));
}

}  // namespace zv
