/*
 * Gives an object's variable its starting content, and finds the list behind a variable.
 * FillListObjectFromArray gathers texts from the record or a choice list and replaces the value
 * once the whole array is built. AttachChoiceListAsHierList builds a tree, keeps it in the record
 * and stores a reference to it, which GetObjectHierList later resolves and claims for an owner.
 */
#include "forms/model/runtime/list_objects.h"

#include <algorithm>
#include <tuple>
#include <vector>

#include "data/lists/choice_list_dialogs.h"
#include "forms/model/runtime/element_text.h"
#include "forms/model/runtime/form_context.h"
#include "lang/values/array_value.h"

namespace zv {
namespace {

// 0 or below: none.
int16_t ChoiceListOf(const ActiveObjectRecord& record) {
  return record.entry ? record.entry->choiceList : DisplayAttributes::kNoList;
}

bool KeepsItsValue(VFormObject& object) {
  // Asked of the top context, so that it holds for subforms within a dialog too.
  return object.GetContext().GetTopContext().GetDialogContext() &&
         object.GetValueType() != kZvUndefined;
}

struct Choices {
  std::vector<PStr<255>> texts;
  bool areOfChoiceList = false;
  bool exist = false;
};
Choices ChoicesOf(const ActiveObjectRecord& record, ArrayUse use) {
  // Texts given in the form win over a choice list.
  if (record.choices) return {*record.choices, false, true};
  if (use == ArrayUse::kOwnTexts || ChoiceListOf(record) <= 0) return {};
  ChoiceList list;
  // A failed load is not an error here: the choices still exist, so the variable becomes an array
  // all the same.
  std::ignore = LoadChoiceList(ChoiceListOf(record), list);
  Choices choices{{}, true, true};
  for (const ChoiceItem& item : list.items) choices.texts.push_back(item.text);
  return choices;
}

// 0: none. `before` is the element that was selected.
int32_t SelectionAmong(const Choices& choices, int32_t before, ArrayUse use) {
  const auto count = static_cast<int32_t>(choices.texts.size());
  // With 3 texts and element 5 selected before, texts of the form give 0, those of a choice list
  // 3.
  if (!choices.areOfChoiceList) return before <= count ? before : 0;
  return std::min(before == 0 && use == ArrayUse::kShowsOne ? 1 : before, count);
}

}  // namespace

void FillListObjectFromArray(VFormObject& object, ArrayUse use) {
  const ActiveObjectRecord& record = *AsActiveRecord(&object.GetRecord());
  const Choices choices = ChoicesOf(record, use);
  if (!choices.exist || KeepsItsValue(object)) return;
  TypedValue before;
  object.GetValue(before);
  const int32_t selected = before.type == kZvTextArray ? before.array.current : 1;

  OwnedValue array;
  InitTextArrayValue(array);
  for (const PStr<255>& text : choices.texts) {
    // Leaves the variable as it was, since it is replaced only at the end.
    if (!AppendTextArrayElement(array, text)) return;
  }
  array.array.current = SelectionAmong(choices, selected, use);
  object.ReplaceValue(std::move(array));
}

void AttachChoiceListAsHierList(VFormObject& object) {
  ActiveObjectRecord& record = *AsActiveRecord(&object.GetRecord());
  if (ChoiceListOf(record) <= 0 || KeepsItsValue(object)) return;
  // Built once; later calls refer to the same tree again.
  if (!record.choiceTree) {
    ChoiceList list;
    if (LoadChoiceList(ChoiceListOf(record), list)) return;
    record.choiceTree = std::make_unique<HList>();
    ShowChoiceList(list, *record.choiceTree);
  }
  OwnedValue reference;
  reference.type = kZvLongint;
  // The record owns the tree and the variable holds a mere number, which is good only while the
  // record keeps the tree.
  reference.longint = AddrToRef(record.choiceTree.get());
  object.ReplaceValue(std::move(reference));
}

HList* GetObjectHierList(VFormObject& object, ListOwner* owner) {
  HList* list = AsActiveRecord(&object.GetRecord()) ? ListOfObject(object) : nullptr;
  return list && HListAttachOwner(*list, owner) ? list : nullptr;
}

}  // namespace zv
