/*
 * Runs the two lists in which fields are chosen for a new form, and draws that form after each
 * change. The list of chosen rows holds the state: Groups() reads the field groups from it
 * whenever they are needed, and nothing else stores them. Button hits come in through
 * HandleFieldHit and list events through HandleDialogEvent. Both first catch up with changes of
 * the structure, then change the lists, and finish with ShowChosen, UpdateButtons and
 * FieldsChanged, which leads to the preview by default. The functions at the end serve the related
 * dialogs with names, choices and fault messages.
 */
#include "design/wizard/dialogs/field_chooser.h"

#include <algorithm>
#include <string>
#include <tuple>

#include "design/wizard/build_form.h"
#include "design/wizard/dialogs/preview_picture.h"
#include "design/wizard/sample_store.h"
#include "forms/model/runtime/form_events.h"
#include "resources/forms/records/queries.h"
#include "resources/forms/wizard/dialogs.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/core/formatted_strings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/text_compare.h"
#include "toolbox/views/lists/list_rows.h"
#include "toolbox/views/lists/list_view.h"

namespace zv {
namespace {

constexpr char kFields[] = "tFields", kChosen[] = "tGroups", kKind[] = "tListKind",
               kPreview[] = "vPreview", kMessage[] = "vMessage";

// As they stand in the structure, since forms take them over in this order.
constexpr uint16_t kFieldsOfForms = kWithoutSubtables | kWithoutBlobs;

// The variable receives a reference and no copy, so the list must live as long as the dialog shows
// it.
void ShowList(DialogContext& dialog, PView variable, HList& list) {
  SetDialogNumVariable(dialog, variable, AddrToRef(&list));
}

}  // namespace

// Starts from the current count of resource changes, so only later ones make FollowStructure
// rebuild the lists.
ADialFieldSelect::ADialFieldSelect(const char* formName, TableDefinition table)
    : ADialZv(formName),
      fTable(table),
      fFields(std::make_unique<HList>()),
      fChosen(std::make_unique<HList>()),
      fSeenChanges(gResourceChanges) {
  fChosen->options.isEditable = true;
  fChosen->options.maximumTextLength = kLongestName;
}

void ADialFieldSelect::BeforeOpen() {
  constexpr int16_t kKinds = 3;
  NameChoice kinds;
  // Element numbers equal the values of FieldListKind. HandleFieldHit relies on this when it casts
  // the selected element back.
  for (int16_t kind = 1; kind <= kKinds; ++kind)
    kinds.Add(GetIndexedString(kFieldScopeTexts[kind]), kind);
  kinds.Select(static_cast<int32_t>(fListKind));
  ShowChoice(Context(), kKind, std::move(kinds));
  BuildTableFieldList(fTable, fListKind, kFieldsOfForms, *fFields);
  ShowFields();
  ShowChosen();
}

// Buttons and preview ask Sample(), which is pure virtual here, so they cannot be brought up to
// date in the constructor.
void ADialFieldSelect::InitObjects() {
  ShowInProportion(Context(), kPreview);
  UpdateButtons();
  UpdatePreview();
}

// --- The lists ---

void ADialFieldSelect::ShowFields() {
  HListRebuildIfNeeded(*fFields);
  ShowList(Context(), kFields, *fFields);
}

void ADialFieldSelect::ShowChosen() {
  HListRebuildIfNeeded(*fChosen);
  ShowList(Context(), kChosen, *fChosen);
}

void ADialFieldSelect::UpdateButtons() {
  const bool hasChosen = HListGetRowCount(*fChosen) > 0;
  EnableVariable("bOne", HListGetSelectedRow(*fFields) > 0);
  EnableVariable("bAll", HListGetRowCount(*fFields) > 0);
  // Only forms that are not lists can have groups.
  EnableVariable("bNewGroup", CanMakeGroups());
  EnableVariable("bRemoveOne", HListGetSelectedRow(*fChosen) > 0);
  EnableVariable("bRemoveAll", hasChosen);
}

// The same table again keeps the chosen fields. With another one they are dropped, and the preview
// is left to the caller, as FieldsChanged is not called here.
void ADialFieldSelect::SetTable(TableDefinition table) {
  if (table == fTable) return;
  fTable = table;
  BuildTableFieldList(fTable, fListKind, kFieldsOfForms, *fFields);
  HListClear(*fChosen);
  ShowFields();
  ShowChosen();
  UpdateButtons();
}

void ADialFieldSelect::ChooseFields(const AFieldGroupArray& groups) {
  HListClear(*fChosen);
  for (const AFieldGroup& group : groups) {
    if (group.IsNamed()) AppendFieldGroup(*fChosen, group.name);
    // The row count below is the row of the new group only after the rebuild.
    HListRebuildIfNeeded(*fChosen);
    const int32_t row = group.IsNamed() ? HListGetRowCount(*fChosen) : 0;
    // Each one that goes into a group becomes its first.
    const size_t count = group.fields.size();
    for (size_t i = 0; i < count; ++i) {
      // Counted from the back inside a group: for fields 1, 2, 3 the rows go in as 3, 2, 1, and
      // each new one pushes the others down, which gives 1, 2, 3. Without a group they are
      // appended in plain order.
      const ChosenField& field = group.fields[row ? count - 1 - i : i];
      // A field that the table no longer has finds no place and is dropped. FollowStructure gets
      // rid of deleted fields this way.
      if (const FieldPlace place = PlaceOfChosenField(fTable, field))
        InsertFieldRow(*fChosen, fTable, place, row);
    }
  }
  HListSelectNothing(*fChosen);
  ShowChosen();
}

void ADialFieldSelect::AddSelected(int32_t row) {
  const HListItem* source = HListGetSelectedItem(*fFields);
  if (source) AddSourceItemToList(*fChosen, fTable, *source, row, true);
}

// Into the group that is selected, or at the end. A group gets its fields in the order in which
// they come.
void ADialFieldSelect::Add() {
  HListItem* group = HListGetSelectedItem(*fChosen);
  // A selected field stands for its group. One outside of all groups has no parent, and the new
  // field then goes to the end.
  if (group && !IsFieldGroupItem(*group)) group = HListGetParent(*fChosen, *group);
  std::vector<HListItem*> before;
  for (HListItem* item = group ? HListGetChildren(*group) : nullptr; item; item = item->next)
    before.push_back(item);
  AddSelected(group ? HListGetItemRow(group, fChosen.get()) : 0);
  HListItem* added = group ? HListGetChildren(*group) : nullptr;
  // If the first child is still the same, nothing was added and the order is right already.
  if (before.empty() || added == before.front()) return;
  // The new field came in as the first child, so the older ones are moved ahead of it one by one:
  // n a b becomes a n b and then a b n. Items are taken out and put back, not made anew, so the
  // pointers in `before` stay valid.
  for (HListItem* item : before)
    HListInsertItemBefore(*fChosen, *added, HListTakeItem(*fChosen, *item));
  HListRebuildRows(*fChosen);
}

void ADialFieldSelect::AddAll() {
  for (const HListItem* item = fFields->items.first; item; item = item->next)
    AddSourceItemToList(*fChosen, fTable, *item, 0, false);
  // With nothing selected, the button for a single field goes off at the next UpdateButtons.
  HListSelectNothing(*fFields);
  ShowFields();
}

void ADialFieldSelect::AddGroup() {
  AppendFieldGroup(*fChosen, GetIndexedString(kGroupOfFieldsText));
  // The new row has to be shown before its name can be edited.
  ShowChosen();
  GotoDialogObject(Context(), kChosen);
  EditDialogListItem(Context(), kChosen);
}

// Serves dragging and removing alike: kOutOfList as target takes the row out. Without a selected
// row nothing happens.
void ADialFieldSelect::Move(int32_t target) {
  const int32_t row = HListGetSelectedRow(*fChosen);
  if (row > 0) MoveGroupListRow(*fChosen, row, target);
}

bool ADialFieldSelect::HandleFieldHit() {
  FollowStructure();
  if (IsHitObject("bOne")) {
    Add();
    // So that one click after the other takes the fields in their order.
    const int32_t row = HListGetSelectedRow(*fFields);
    // After the last field the selection is cleared, so that one more click does not try to add
    // the same field again.
    if (HListItem* next = HListGetRowItem(fFields.get(), row + 1))
      HListSelectItem(*fFields, *next);
    else
      HListSelectNothing(*fFields);
    ShowFields();
  } else if (IsHitObject("bAll")) {
    AddAll();
  } else if (IsHitObject("bNewGroup") && CanMakeGroups()) {
    AddGroup();
    UpdateButtons();
    return true;  // it is empty
  } else if (IsHitObject("bRemoveOne")) {
    Move(kOutOfList);
  } else if (IsHitObject("bRemoveAll")) {
    HListClear(*fChosen);
  } else if (IsHitObject(kKind)) {
    // Another scope changes only what is offered at the left. The chosen fields stay, so the
    // preview need not be drawn again.
    fListKind = static_cast<FieldListKind>(GetDialogNumVariable(Context(), kKind));
    BuildTableFieldList(fTable, fListKind, kFieldsOfForms, *fFields);
    ShowFields();
    UpdateButtons();
    return true;
  } else {
    return false;
  }
  ShowChosen();
  UpdateButtons();
  FieldsChanged();
  return true;
}

void ADialFieldSelect::HandleDialogEvent(PView object, int32_t event) {
  FollowStructure();
  // Read after FollowStructure, which may have rebuilt the rows.
  const int32_t drop = GetDropRow();
  switch (ClassifyHit(object, event, kFields, kChosen)) {
    case ListHit::kAppend: Add(); break;
    case ListHit::kInsert: AddSelected(drop); break;
    // A drop on no row moves the field to the end.
    case ListHit::kMove: Move(drop > 0 ? drop : kToEnd); break;
    case ListHit::kRemove:
      // Leaves before the lists are shown again, so that an edit in progress is not disturbed.
      if (HListIsEditing(*fChosen)) return;
      Move(kOutOfList);
      break;
    case ListHit::kNone:
      if (event == kEventSelectionChange &&
          (DialogNameEquals(object, kFields) || DialogNameEquals(object, kChosen)))
        UpdateButtons();
      // Selecting ends here, as it changes no field. Only a finished edit in the chosen list goes
      // on to the update below.
      if (event != kEventDataChange || !DialogNameEquals(object, kChosen)) return;
      break;  // a group has another name
  }
  BeginDialogUpdate(Context());
  ShowChosen();
  UpdateButtons();
  FieldsChanged();
  EndDialogUpdate(Context());
}

// Others may rename and remove fields while the dialog is open.
void ADialFieldSelect::FollowStructure() {
  // Rebuilding would take away the row that is being edited. The count is not noted in that case,
  // so the next hit or event after the edit catches up.
  if (fSeenChanges == gResourceChanges || HListIsEditing(*fChosen)) return;
  fSeenChanges = gResourceChanges;
  BeginDialogUpdate(Context());
  // Must be read first, because ChooseFields clears the list that the groups come from.
  const AFieldGroupArray groups = Groups();
  BuildTableFieldList(fTable, fListKind, kFieldsOfForms, *fFields);
  ShowFields();
  ChooseFields(groups);
  UpdateButtons();
  FieldsChanged();
  EndDialogUpdate(Context());
}

// --- The preview ---

void ADialFieldSelect::UpdatePreview() {
  const AFieldGroupArray groups = Groups();
  const BuiltForm built = BuildForm(Sample(), fTable, groups);
  Rect area{};
  FindDialogObjectByVariable(Context(), kPreview, area);
  // Moves the area to the origin and keeps its size: left 40, top 20, right 240, bottom 170
  // becomes 0, 0, 200, 150.
  OffsetRect(&area, -area.left, -area.top);
  SetDialogPictureVariable(Context(), kPreview, DrawNewForm(built, Sample(), fTable, area));
  // One message at a time, and fields without room come before buttons. When everything fits, the
  // empty text clears the earlier message.
  const auto count = static_cast<int32_t>(built.missing.size());
  PStr<255> message;
  if (count > 0)
    message = FormatIndexedString(kFieldsWithoutRoomText, {count});
  else if (built.missingButtons > 0)
    message = FormatIndexedString(kButtonsWithoutRoomText, {int32_t{built.missingButtons}});
  SetDialogTextVariable(Context(), kMessage, message);
}

// --- For all of these dialogs ---

void ShowChoice(DialogContext& dialog, PView variable, NameChoice choice) {
  // Only the names go to the dialog. A caller that needs the numbers later has to copy them before
  // it passes the choice.
  DefineDialogVariable(dialog, variable, std::move(choice.names), true);
}

// Elements count from 1. With the numbers 4 and 7, element 2 gives 7, while 0 or 3 gives 0 for no
// choice.
int16_t ChosenNumber(DialogContext& dialog, PView variable, const std::vector<int16_t>& numbers) {
  const int32_t element = GetDialogNumVariable(dialog, variable);
  return element >= 1 && element <= std::ssize(numbers) ? numbers[size_t(element - 1)] : int16_t{0};
}

void ShowInProportion(DialogContext& dialog, PView picture) {
  constexpr char kFormat[] = "\x16";
  SetDialogObjectFormat(dialog, picture, kFormat);
}

// The entry is committed first, or text still being typed would be missed. The name is cleaned
// before it is cut to 31 characters, so the limit applies to what remains. Writing it back shows
// the user the name that is really used.
PStr<31> TakeName(DialogContext& dialog, PView variable) {
  std::ignore = CommitDialogEntry(dialog);
  PStr<255> typed = GetDialogTextVariable(dialog, variable);
  CleanUpPString(typed);
  TruncatePString(typed, kLongestName);
  SetDialogTextVariable(dialog, variable, typed);
  return typed;
}

void ShowFaultOf(DialogContext& dialog, PView variable, PView fault) {
  constexpr int32_t kWhole = 32767;
  SetDialogTextVariable(dialog, kMessage, fault);
  // The focus must be set before the selection, which names no object. The end at 32767 lies
  // beyond any entry of 255 characters.
  GotoDialogObject(dialog, variable);
  SetDialogTextSelection(dialog, 0, kWhole);
}

// Names need to differ only within one kind. The comparison is the one by which ChooseSample finds
// a recipe by name, so two names that it takes as equal could not be told apart there.
PStr<255> FaultOfTemplateName(FormKind kind, PView name) {
  if (name.empty()) return GetIndexedString(kTemplateNameMissingText);
  const std::vector<SampleName> known = ListSamples(kind);
  const bool isTaken = std::ranges::any_of(
      known, [name](const SampleName& sample) { return AreTextsEqual(PView(sample.name), name); });
  return isTaken ? GetIndexedString(kTemplateNameTakenText) : PStr<255>();
}

}  // namespace zv
