/*
 * Fills a dialog's property list, object menu, tabs and value field from the selection in the
 * layout editor, and sends what the user types or picks back through each row's set function. Show
 * rebuilds everything; fShown points into fRows, so both are replaced together. Clicks and key
 * events arrive in HandleEvent or TypeInList, which choose a row by name or hand the typed text to
 * TakeValue. A refused text is remembered in fRefused, so that a second attempt to leave gives it
 * up. Folding, tab and menu order are shared by all panels.
 */
#include "design/formeditor/properties/property_panel.h"

#include <algorithm>
#include <functional>
#include <set>
#include <span>
#include <tuple>
#include <utility>

#include "design/formeditor/listbox/columns.h"
#include "design/formeditor/properties/property_texts.h"
#include "design/formeditor/tool_buttons.h"
#include "forms/model/runtime/form_events.h"
#include "lang/values/array_value.h"
#include "platform/base/clock.h"
#include "platform/base/text_memory.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_events.h"
#include "resources/design/form_editor.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/preferences.h"
#include "toolbox/core/text_compare.h"

namespace zv {
namespace {

// Names of the dialog's variables and objects. The list has three columns: kNames and kValues hold
// the texts and kList the highlighting, while kValue is the single field for the chosen property.
constexpr char kList[] = "listProps", kNames[] = "property", kValues[] = "setting",
               kValue[] = "vSetting", kObjects[] = "dropObject", kNext[] = "pl_b_plus",
               kPrevious[] = "pl_b_moins", kForm[] = "editor", kTabs[] = "onglet_domaine",
               kOrder[] = "PL_bMode";

// --- Folded themes, by their titles: in all windows, and the next time ---

constexpr int16_t kFoldingThemes[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 18};
// One byte per theme follows the head, in the order of kFoldingThemes. Theme 1 is at offset 12 and
// theme 18 at offset 22, which makes 23 bytes. Reordering the array would give stored states to
// the wrong themes.
constexpr ResType kListState = "PRLA"_4;
constexpr size_t kHeadOfState = 12;  // then for each of the themes 0 if it is folded, else 1

// Themes count as unfolded if the resource is missing or too short to have a byte for them.
std::set<std::string> ReadFoldedThemes() {
  std::set<std::string> folded;
  const OwnedHandle stored = ReadPrefResourceHandle(kListState, 0, kPreferencesFile);
  if (!stored) return folded;
  const std::string_view state = BytesOfHandle(stored.get());
  size_t place = kHeadOfState;
  for (const int16_t theme : kFoldingThemes) {
    if (place < state.size() && state[place] == 0) folded.insert(NameOfTheme(theme));
    ++place;
  }
  return folded;
}

// The resource is read once, at the first call; from then on this set is the truth, and whoever
// changes it must call StoreFoldedThemes.
std::set<std::string>& FoldedThemes() {
  static std::set<std::string> folded = ReadFoldedThemes();
  return folded;
}

void StoreFoldedThemes() {
  std::string state(kHeadOfState, '\0');
  // A byte is written for unfolded themes too, since the reader finds a theme by its position
  // alone.
  for (const int16_t theme : kFoldingThemes)
    state += FoldedThemes().contains(NameOfTheme(theme)) ? '\0' : '\1';
  WritePrefResource(kListState, 0, state.data(), static_cast<int32_t>(state.size()),
                    kPreferencesFile);
}

// Also in all windows: the tab, and what the menu of objects begins with.
int32_t gTab = 1;
bool gSortsObjects = false, gShowsDataFirst = false;

// Each tab has some of the themes, the first one all.
bool IsInTab(const std::string& theme) {
  constexpr int16_t kLookThemes[] = {2, 3, 7, 8, 18}, kEvents = 5;
  enum Tab : int8_t { kAll = 1, kData, kLooks, kEventsTab };
  // Themes are compared by title, as rows carry no number. The data tab gets whatever is neither
  // look nor event, so a new theme lands there unless it is added to kLookThemes.
  const bool isLook =
      std::ranges::any_of(kLookThemes, [&](int16_t name) { return theme == NameOfTheme(name); });
  const bool isEvents = theme == NameOfTheme(kEvents);
  switch (gTab) {
    case kData: return !isLook && !isEvents;
    case kLooks: return isLook;
    case kEventsTab: return isEvents;
    default: return true;
  }
}

// Of folded themes the titles.
std::vector<const PropertyRow*> UnfoldedRows(const std::vector<PropertyRow>& rows) {
  // The pointers lead into the given vector and are good only until it is changed or assigned
  // anew.
  std::vector<const PropertyRow*> shown;
  bool isInTab = true, isFolded = false;
  for (const PropertyRow& row : rows) {
    // A row without a set function is a theme's title. Its tab and folding hold for the rows after
    // it, up to the next title, so the order of the rows matters.
    if (!row.set) isInTab = IsInTab(row.name), isFolded = FoldedThemes().contains(row.name);
    if (isInTab && (!row.set || !isFolded)) shown.push_back(&row);
  }
  return shown;
}

// Elements count from 1, and current is the chosen one; 0 means that none is.
OwnedValue ArrayOf(const std::vector<std::string>& texts, int32_t current) {
  OwnedValue array;
  InitTextArrayValue(array);
  for (const std::string& text : texts) AppendTextArrayElement(array, text);
  array.array.current = current;
  return array;
}

// The variable goes before the field: the first of the two properties that yields a value gives
// the name, and the result is empty if neither does.
std::string SourceName(const LayoutObject& object, TableDefinition table) {
  for (const int16_t number : {kVariableProperty, kFieldProperty})
    if (const auto name = FindObjectProperty(number)->get(object, table))
      return std::get<std::string>(*name);
  return {};
}

std::string ShownName(const PropertyRow& row) {
  constexpr char kMore[] = " \xC9";
  // Properties are indented below their theme. The result is only for display; searches use the
  // bare name.
  if (row.set) return "  " + row.name;
  return FoldedThemes().contains(row.name) ? row.name + kMore : row.name;
}

const PropertyRow* FindIn(const std::vector<PropertyRow>& rows, const std::string& name) {
  // Titles are passed over, so a theme with the same name as a property is never found in its
  // place.
  const auto row = std::ranges::find_if(
      rows, [&](const PropertyRow& candidate) { return candidate.set && candidate.name == name; });
  return row == rows.end() ? nullptr : &*row;
}

// Searches only the rows that are shown: a property in a folded theme or another tab gives null,
// even though it is still chosen.
const PropertyRow* FindRow(const std::vector<const PropertyRow*>& rows, const std::string& name) {
  const auto row = std::ranges::find_if(rows, [&](const PropertyRow* candidate) {
    return candidate->set && candidate->name == name;
  });
  return row == rows.end() ? nullptr : *row;
}

// Texts of objects are longer than what dialogs usually hold.
std::string EditedText(DialogContext& dialog) {
  // Called for its effect on the form alone; the text it returns is dropped because it may be cut
  // short.
  std::ignore = GetDialogEditedText(dialog);  // the form has it then
  return dialog.form ? dialog.form->GetEditedText() : std::string();
}

}  // namespace

void PropertyPanel::Show() {
  // The order matters: assigning fRows invalidates the pointers in fShown, which must be made anew
  // before ShowRows and ShowValue look through it. Callers must not use a row they got before this
  // call.
  fRows = ListProperties(fEditor);
  fLooks.reset();
  fShown = UnfoldedRows(fRows);
  ShowRows();
  ShowObjects();
  ShowOrders();
  ShowValue();
}

void PropertyPanel::ShowRows() {
  OwnedValue names, values, marks;  // the row of the chosen one is highlighted
  InitTextArrayValue(names);
  InitTextArrayValue(values);
  InitBooleanArrayValue(marks);
  // Null if nothing is chosen or the chosen row is hidden; then no row is marked and current stays
  // 0.
  const PropertyRow* chosen = FindRow(fShown, fChosen);
  int32_t number = 0, current = 0;
  for (const PropertyRow* row : fShown) {
    AppendTextArrayElement(names, ShownName(*row));
    AppendTextArrayElement(values, row->text);
    AppendBooleanArrayElement(marks, row == chosen);
    ++number;
    if (row == chosen) current = number;
  }
  // Names and values must keep the same length and current row, as ChooseRow reads the number from
  // kNames and uses it as a place in fShown.
  names.array.current = values.array.current = current;
  DefineDialogVariable(fDialog, kNames, std::move(names), true);
  DefineDialogVariable(fDialog, kValues, std::move(values), true);
  DefineDialogVariable(fDialog, kList, std::move(marks), true);
}

// Also those that others cover, and the columns of list boxes. Lines part the form, what holds
// data, and the rest.
void PropertyPanel::ShowObjects() {
  using Item = std::pair<std::string, Choice>;
  std::vector<Item> ofData, others;
  ForEachObject(fEditor.GetPageObjects(), [&](const ObjectRef& object) {
    if (object->name.IsEmpty() || !fEditor.IsLayerActive(*object)) return false;
    // The source is looked up only when data goes first; otherwise it stays empty and all objects
    // fall into the second group. With source Total, an object Field3 is listed as "Total
    // (Field3)".
    const std::string name(object->name.View()),
        source = gShowsDataFirst ? SourceName(*object, fEditor.GetTable()) : std::string();
    source.empty() ? others.emplace_back(name, Choice{object->key})
                   : ofData.emplace_back(source + " (" + name + ")", Choice{object->key});
    const auto* box = dynamic_cast<const VLayoutGrid*>(object.get());
    // Columns count from 1 up to the first that isn't found. They go to the second group even if
    // their list box is in the first.
    for (int32_t column = 1; box && FindColumn(*box, column); ++column)
      others.emplace_back(std::string(FindColumn(*box, column)->name.View()),
                          Choice{object->key, column});
    return false;
  });
  // names and fObjects grow in step: menu item n belongs to fObjects[n - 1], and item 1 is the
  // form.
  std::vector<std::string> names = {TextOf(kFormThemeText)};
  fObjects = {Choice()};
  for (std::vector<Item>* items : {&ofData, &others}) {
    if (items->empty()) continue;
    if (gSortsObjects) {
      // Stable, so that objects with equal names keep the order of the page.
      std::ranges::stable_sort(*items, [](const Item& a, const Item& b) {
        return CompareKeyStrings(a.first, b.first) == kFirstTextBefore;
      });
    }
    // The line goes in after sorting, which could otherwise move it. Its Choice has no object, by
    // which StepObject and TakeClick know it.
    items->insert(items->begin(), Item("-", {}));
    for (const auto& [name, choice] : *items) names.push_back(name), fObjects.push_back(choice);
  }
  const std::vector<ObjectKey>& selection = fEditor.GetSelection();
  // Nothing selected shows the form, item 1; several objects show no item. A single one shows its
  // own, or none if it isn't in the menu, for instance because it has no name.
  int32_t current = selection.empty() ? 1 : 0;
  if (selection.size() == 1) {
    const auto found = std::ranges::find(fObjects, Choice{selection.front(), fEditor.GetColumn()});
    if (found != fObjects.end()) current = static_cast<int32_t>(found - fObjects.begin()) + 1;
  }
  DefineDialogVariable(fDialog, kObjects, ArrayOf(names, current), true);
}

// A menu that keeps its title; dots mark what is on.
void PropertyPanel::ShowOrders() {
  constexpr int16_t kTabCount = 4;
  const auto marked = [](TextId text, bool isOn) { return (isOn ? "\xA5 " : "") + TextOf(text); };
  // The current item is 1 each time, the title, so the menu never stays on one of its switches.
  DefineDialogVariable(fDialog, kOrder,
                       ArrayOf({TextOf(kSortObjectsText), marked(kSortByNameText, gSortsObjects),
                                marked(kSortDataFirstText, gShowsDataFirst)},
                               1),
                       true);
  std::vector<std::string> tabs;
  // The texts of the tabs must have consecutive numbers, in the order of the values that IsInTab
  // compares with gTab.
  for (int16_t tab = 0; tab < kTabCount; ++tab) tabs.push_back(TextOf(kFirstPropertyTabText + tab));
  DefineDialogVariable(fDialog, kTabs, ArrayOf(tabs, gTab), true);
}

void PropertyPanel::SelectObject(const Choice& choice) {
  // Copied, not referred to: StepObject passes an element of fObjects, which ShowObjects replaces.
  const auto [key, column] = choice;
  fEditor.Select(key ? std::vector{key} : std::vector<ObjectKey>());
  if (key != 0) fEditor.SelectColumn(column);
}

void PropertyPanel::StepObject(int32_t step) {
  int32_t choice = GetDialogNumVariable(fDialog, kObjects) + step;
  const auto count = static_cast<int32_t>(fObjects.size());
  // Lines are stepped over. With the form, a line and one object, a step from 1 gives 2, which has
  // no object, and so 3; back from 3 it gives 1. Item 1 has no object either, but it is the form
  // and a valid goal. Groups are never empty, so a line always has an item on both sides.
  if (choice > 1 && choice <= count && fObjects[static_cast<size_t>(choice - 1)].object == 0)
    choice += step;
  choice<1 || choice> count ? SysBeep(1) : SelectObject(fObjects[static_cast<size_t>(choice - 1)]);
}

void PropertyPanel::ShowValue() {
  const PropertyRow* row = FindRow(fShown, fChosen);
  OwnedValue value;
  InitTextArrayValue(value);
  if (row) {
    for (const std::string& choice : row->choices) AppendTextArrayElement(value, choice);
    // Element 0 holds the property's present text, and the choices follow from 1. TakeValue reads
    // whichever element is current.
    SetTextArrayElement(value, 0, row->text);
  }
  DefineDialogVariable(fDialog, kValue, std::move(value), true);
  EnableDialogVariableObjects(fDialog, kValue, row && fEditor.IsEditable());
}

// With Command all of them become like this one.
void PropertyPanel::FoldTheme(const std::string& theme) {
  // Read before the loop changes the set, so that with Command all themes take the new state of
  // this one instead of each being toggled.
  const bool isFolded = FoldedThemes().contains(theme);
  const bool isForAll = fDialog.event && (fDialog.event->modifiers & kCommandModifier) != 0;
  for (const PropertyRow& row : fRows) {
    // Only themes listed for the present selection are reached; others keep their state.
    if (row.set || (!isForAll && row.name != theme)) continue;
    if (isFolded)
      FoldedThemes().erase(row.name);
    else
      FoldedThemes().insert(row.name);
  }
  StoreFoldedThemes();
}

void PropertyPanel::ChooseRow(bool entersValue) {
  const int32_t number = GetDialogNumVariable(fDialog, kNames);
  const bool isRow = number >= 1 && number <= static_cast<int32_t>(fShown.size());
  const PropertyRow* row = isRow ? fShown[static_cast<size_t>(number - 1)] : nullptr;
  const bool isProperty = row && row->set;
  // Entering a title folds or unfolds it and leaves the chosen property as it was. Merely
  // selecting a title, further down, clears the choice.
  if (entersValue && row && !isProperty) {
    FoldTheme(row->name);
    return Show();
  }
  fChosen = isProperty ? row->name : std::string();
  // The refused text belonged to the property chosen before; kept, it could stop FinishTyping from
  // trying the same text for this one.
  fRefused.clear();
  ShowValue();
  if (isProperty && entersValue && fEditor.IsEditable()) GotoDialogObject(fDialog, kValue);
}

void PropertyPanel::EnterFirstValue() {
  constexpr int16_t kUsual[] = {3, 5, 4, 1};  // title, field, variable, name
  for (const int16_t name : kUsual) {
    // This looks in fRows, so a property in a folded theme counts as well; EnterValue brings it
    // into view.
    if (FindProperty(name)) return EnterValue(name);
  }
  Show();
  if (fEditor.IsEditable()) GotoDialogObject(fDialog, kValue);
}

void PropertyPanel::EnterValue(int16_t property) {
  fChosen = NameOfProperty(property);
  // Hidden by folding or by the tab: all themes are unfolded, also for the next time, and the
  // first tab is chosen, which shows everything.
  if (!FindRow(fShown, fChosen)) {
    FoldedThemes().clear();
    StoreFoldedThemes();
    gTab = 1;
  }
  Show();
  if (fEditor.IsEditable()) GotoDialogObject(fDialog, kValue);
}

const PropertyRow* PropertyPanel::FindProperty(int16_t property) const {
  return FindIn(fRows, NameOfProperty(property));
}

const PropertyRow* PropertyPanel::FindLook(int16_t property) const {
  // With no selection the rows are those of the form, which must not pass for the look of an
  // object.
  if (fEditor.GetSelection().empty()) return nullptr;
  const PropertyRow* ofAll = FindProperty(property);
  if (ofAll || fEditor.GetColumn() != 0) return ofAll;
  // Listed at the first request and kept until Show resets it, which also ends the life of the
  // pointers returned from here.
  if (!fLooks) fLooks = ListLooks(fEditor);
  return FindIn(*fLooks, NameOfProperty(property));
}

void PropertyPanel::ChooseOrder(PView object, int32_t choice) {
  enum Order : int8_t { kByName = 2, kDataFirst = 3 };
  if (DialogNameEquals(object, kTabs)) {
    // No tab chosen, 0, becomes the first one.
    gTab = std::max(choice, 1);
  } else if (choice == kByName) {
    gSortsObjects = !gSortsObjects;
  } else if (choice == kDataFirst) {
    gShowsDataFirst = !gShowsDataFirst;
  }
  // Also needed when the menu's title was picked and nothing changed, as it rebuilds the rows for
  // a new tab and sets the menu back to item 1.
  Show();
}

bool PropertyPanel::TypeInList(char letter) {
  constexpr char kForwardDelete = 0x7F;
  if (fListHasKeys && (letter == kReturnCharacter || letter == kEnterCharacter)) {
    ChooseRow(true);
    return true;
  }
  // The cast keeps letters above 0x7F, which are negative where char is signed, from being taken
  // for control characters.
  if (!fListHasKeys || static_cast<uint8_t>(letter) <= ' ' || letter == kForwardDelete)
    return false;
  const std::string& typed = fTyped.Type(letter, TickCount());
  const auto chosen = std::ranges::find(fShown, FindRow(fShown, fChosen));
  const size_t count = fShown.size();
  // The same letter again goes on to the next one.
  const auto first = static_cast<size_t>(chosen - fShown.begin()) + (typed.size() == 1 ? 1 : 0);
  // Goes round once at most. With the chosen row at index 4 of 10, one letter starts at 5 and
  // comes to 4 last; a second letter starts at 4, so a row that still fits stays chosen.
  for (size_t n = 0; n < count; ++n) {
    const PropertyRow* row = fShown[(first + n) % count];
    if (!row->set || !BeginsWithText(row->name, typed)) continue;
    BeginDialogUpdate(fDialog);
    fChosen = row->name;
    fRefused.clear();
    ShowRows();
    ShowValue();
    EndDialogUpdate(fDialog);
    break;
  }
  // The letter counts as used even if no row begins with it.
  return true;
}

// For all: the value of one event becomes that of the others, too.
std::string PropertyPanel::SetValue(const PropertyRow& row, std::string_view value, bool isForAll) {
  constexpr int16_t kEvents = 5;
  using Set = std::function<std::string(std::string_view)>;
  // The functions are copied before any is called: the first may rebuild fRows, and with it the
  // row that was passed in.
  std::vector<Set> sets = {row.set};  // the rows change with the value
  if (isForAll) {
    const auto first = std::ranges::find(fRows, NameOfTheme(kEvents), &PropertyRow::name);
    const auto isTitle = [](const PropertyRow& other) { return !other.set; };
    // The events reach from their theme's title to the next title or the end. Without that theme
    // the range is empty, and any_of keeps subspan(1) from being reached.
    const auto last = first == fRows.end() ? first : std::find_if(first + 1, fRows.end(), isTitle);
    const std::span events(first, last);
    // Compared by address, so the row must be an element of fRows and not a copy. The title is
    // then left out, as it has no set function to call.
    if (std::ranges::any_of(events, [&](const PropertyRow& other) { return &other == &row; }))
      for (const PropertyRow& other : events.subspan(1)) sets.push_back(other.set);
  }
  std::string reason;
  std::optional<FormEdit> all;
  // Lives until the return, so that it spans all the calls; a single value needs none here.
  if (sets.size() > 1) all.emplace(fEditor, UndoKind::kProperty);
  // After the first refusal the remaining events are no longer tried, and its reason is the
  // answer.
  for (const Set& set : sets)
    if (reason.empty()) reason = set(value);
  return reason;
}

std::string PropertyPanel::TakeValue(bool isForAll) {
  TypedValue value;
  const PropertyRow* row = FindRow(fShown, fChosen);
  if (!row || !GetDialogVariableValue(fDialog, kValue, value)) return {};
  const std::string typed(ArrayElementText(value, value.array.current));
  // An unchanged text isn't set, which avoids a needless edit each time the field is merely left.
  if (typed == row->text) return {};
  // From here on row may point to nothing, as setting can rebuild the rows; ShowValue looks it up
  // again by name.
  std::string reason = SetValue(*row, typed, isForAll);
  fRefused = reason.empty() ? std::string() : typed;
  if (reason.empty()) ShowValue();  // "Choose…" isn't what it has become
  return reason;
}

bool PropertyPanel::IsBeingTyped(bool unlessStored) {
  if (!fDialog.form || !DialogNameEquals(fDialog.form->GetEditedVariable(), kValue)) return false;
  const PropertyRow* row = FindRow(fShown, fChosen);
  // Without a chosen row there is nothing to compare with, and the typing counts as not stored.
  return !unlessStored || !row || EditedText(fDialog) != row->text;
}

std::string PropertyPanel::FinishTyping() {
  if (!IsBeingTyped(false) || EditedText(fDialog) == fRefused) return {};
  // The entry must be committed first, because TakeValue reads the dialog's variable and not the
  // text being edited.
  return CommitDialogEntry(fDialog) ? TakeValue(false) : std::string();
}

void PropertyPanel::TakeTypedText() {
  const PropertyRow* row = IsBeingTyped(true) ? FindRow(fShown, fChosen) : nullptr;
  if (!row) return;
  // Takes the text straight from the form, without committing the entry or touching fRefused.
  std::ignore = SetValue(*row, EditedText(fDialog), false);
}

std::string PropertyPanel::LeaveValue() {
  if (!IsBeingTyped(false)) return {};
  // If "abc" is refused, the first call returns the reason and fRefused is "abc". At the second,
  // FinishTyping finds the same text and returns nothing, so the stored value is shown and the
  // field is left.
  std::string reason = FinishTyping();
  if (!reason.empty()) return reason;
  fRefused.clear();
  ShowValue();
  GotoDialogObject(fDialog, kForm);
  return {};
}

bool PropertyPanel::IsPressHeld() const {
  // Events are told apart by their time; 0 means that no press is held.
  return fHeldPress != 0 && fDialog.event && fDialog.event->when == fHeldPress;
}

// Buttons and menus leave the keys to the value that is typed, and many then show another one.
std::optional<std::string> PropertyPanel::TakeClick(PView object) {
  // Read before the typing is finished, since setting the value may rebuild the menus and lose the
  // item that was picked.
  const int32_t number = GetDialogNumVariable(fDialog, object);
  const std::vector<Choice> objects = fObjects;  // both are made anew with the value
  const bool wasTyped = IsBeingTyped(false);
  const std::string reason = wasTyped ? FinishTyping() : std::string();
  if (!reason.empty()) {
    // The press is spent on the refusal. The menus are shown anew because the click has already
    // changed their current item, though nothing was selected.
    if (fDialog.event) fHeldPress = fDialog.event->when;
    ShowObjects();
    ShowOrders();
    return reason;
  }
  if (wasTyped) {  // what was refused before is given up
    fRefused.clear();
    ShowValue();
  }
  // Who hears of the value has shown the present tool there.
  if (DialogNameEquals(object, ToolButtons::kMenu)) SetDialogNumVariable(fDialog, object, number);
  if (DialogNameEquals(object, kObjects) && number >= 1 && number <= std::ssize(objects)) {
    const Choice& choice = objects[static_cast<size_t>(number - 1)];
    // Item 1 is the form; any other item without an object is a line and selects nothing.
    if (number == 1 || choice.object != 0) SelectObject(choice);
  }
  if (DialogNameEquals(object, kNext)) StepObject(1);
  if (DialogNameEquals(object, kPrevious)) StepObject(-1);
  if (DialogNameEquals(object, kTabs) || DialogNameEquals(object, kOrder))
    ChooseOrder(object, number);
  // An empty text reports that typing was ended without a refusal; nothing at all means that no
  // value was involved.
  return wasTyped ? std::optional<std::string>("") : std::nullopt;
}

std::optional<std::string> PropertyPanel::HandleEvent(PView object, int32_t event) {
  if (IsPressHeld()) {
    // The press may have moved the list's or the menu's own selection, so the real one is shown
    // again.
    if (DialogNameEquals(object, kList)) ShowRows();
    if (DialogNameEquals(object, kObjects)) ShowObjects();
    return {};
  }
  if (event == kEventClick && !DialogNameEquals(object, kList) && !DialogNameEquals(object, kValue))
    return TakeClick(object);
  if (DialogNameEquals(object, kList)) {
    if (event == kEventGainFocus || event == kEventLoseFocus)
      fListHasKeys = event == kEventGainFocus;
    const std::string before = fChosen;
    // A click enters the value or folds a theme; a mere change of selection only chooses. Folding
    // leaves fChosen alone and so answers nothing.
    if (event == kEventClick || event == kEventSelectionChange) ChooseRow(event == kEventClick);
    return fChosen == before ? std::nullopt : std::optional<std::string>("");
  }
  const bool isOver = event == kEventLoseFocus || event == kEventClick;
  if (!isOver || !DialogNameEquals(object, kValue)) return {};
  const bool isByKey = fDialog.event && fDialog.event->what == kKeyDown;
  const bool isByMouse = fDialog.event && fDialog.event->what == kMouseDown;
  // Kept because TakeValue overwrites fRefused, and the comparison below needs the text refused
  // before.
  const std::string refused = fRefused;
  // In the open list only the keys that are held tell. A press elsewhere merely ends the typing.
  const bool isForAll =
      event == kEventClick && !isByKey && (GetCurrentKeyModifiers() & kCommandModifier) != 0;
  std::string reason = TakeValue(isForAll);
  // The first press after typing "abc" finds fRefused empty before and "abc" after, so the reason
  // is returned and the press held. The next finds "abc" both times, and the stored value comes
  // back.
  if (isByMouse && !reason.empty() && refused == fRefused) {  // he knows it, and goes on
    fRefused.clear();
    ShowValue();
    return "";
  }
  // The low byte of a key event's message is the character code.
  const char key = isByKey ? static_cast<char>(fDialog.event->message & 0xFF) : '\0';
  if (!reason.empty()) GotoDialogObject(fDialog, kValue);  // to be mended there
  // Further events of this same press are then stopped at the top, so it can't also select or
  // switch something.
  if (!reason.empty() && isByMouse) fHeldPress = fDialog.event->when;
  if (reason.empty() && (key == kReturnCharacter || key == kEnterCharacter))
    GotoDialogObject(fDialog, kForm);  // whose keys are tools
  return reason;
}

}  // namespace zv
