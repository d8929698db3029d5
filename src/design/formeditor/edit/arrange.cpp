#include "design/formeditor/edit/arrange.h"

#include <algorithm>
#include <utility>

#include "forms/model/layout/object_names.h"
#include "forms/model/layout/object_places.h"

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

// Each selected object changes places with the next one that isn't selected.
template <class Iterator, class Test>
void MoveByOne(Iterator first, Iterator last, const Test& isSelected) {
  for (Iterator next = first; next != last; ++next)
    if (next != first && isSelected(*next) && !isSelected(*std::prev(next)))
      std::iter_swap(next, std::prev(next));
}

}  // namespace

void ChangeOrder(LayoutEditor& editor, OrderChange change) {
  if (SelectedInPage(editor).empty()) return;
  const auto isSelected = [&](const ObjectRef& object) { return editor.IsSelected(object->key); };
  FormEdit edit(editor, UndoKind::kOrder);
  PageObjects& page = edit.Pages()[editor.GetPageNumber()];
  switch (change) {
    case OrderChange::kToFront:
      std::ranges::stable_partition(page, std::not_fn(isSelected));
      return;
    case OrderChange::kToBack: std::ranges::stable_partition(page, isSelected); return;
    case OrderChange::kBackward: return MoveByOne(page.begin(), page.end(), isSelected);
    case OrderChange::kForward: return MoveByOne(page.rbegin(), page.rend(), isSelected);
  }
}

bool CanGroup(const LayoutEditor& editor) {
  const size_t count = SelectedInPage(editor).size();
  return count > 1 && count == editor.GetSelection().size();
}

// The group stands where the first of them stood.
void GroupSelection(LayoutEditor& editor) {
  if (!CanGroup(editor)) return;
  auto group = std::make_shared<GroupObject>();
  group->members = SelectedInPage(editor);
  group->layer = editor.GetForm().properties.currentLayer;
  const LayoutPlace place = editor.FindPlace(group->members.front()->key);
  FormEdit edit(editor, UndoKind::kGroup);
  AssignKindDefaultName(*group, edit.Counters());
  group->name = ObjectNames(editor.GetForm()).MakeUniqueObjectName(group->name);
  FitGroup(*group);
  const ObjectKey key = group->key;
  edit.Remove(editor.GetSelection());
  edit.Insert(std::move(group), place);
  edit.Select({key});
}

bool CanUngroup(const LayoutEditor& editor) {
  return std::ranges::any_of(SelectedInPage(editor), IsGroup);
}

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
    for (const ObjectRef& member : static_cast<const GroupObject&>(*object).members) {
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
  edit.Select({});
}

void SelectAll(LayoutEditor& editor) {
  std::vector<ObjectKey> all;
  for (const ObjectRef& object : editor.GetPageObjects())
    if (editor.IsLayerActive(*object)) all.push_back(object->key);
  editor.Select(std::move(all));
}

}  // namespace zv
