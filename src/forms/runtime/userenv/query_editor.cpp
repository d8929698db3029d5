/*
 * Runs the dialog in which a query is put together line by line, and then the query itself. The
 * dialog edits the caller's lines directly. One line at a time is current: ShowQueryLine brings it
 * into the entry objects and CommitQueryValue writes its value back, which has to happen before
 * another line becomes current or the lines shift. MayLeaveValue checks the typed value before
 * that and keeps the user there if it is wrong. RunQueryEditor brings old values up to date first,
 * and afterwards searches by the complete lines.
 */
#include "forms/runtime/userenv/query_editor.h"

#include <algorithm>
#include <memory>
#include <tuple>

#include "data/lists/choice_lists.h"
#include "data/records/relations.h"
#include "data/structure/chooser_lists.h"
#include "data/structure/chooser_names.h"
#include "data/structure/title_lists.h"
#include "forms/model/runtime/form_events.h"
#include "forms/runtime/userenv/field_masks.h"
#include "forms/runtime/userenv/query_document.h"
#include "forms/runtime/userenv/searched_value.h"
#include "forms/runtime/userenv/web_query.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/values/dialog_arrays.h"
#include "lang/tokens/token_text.h"
#include "lang/values/value_kinds.h"
#include "net/link/keep_alive.h"
#include "net/link/language_host.h"
#include "resources/forms/records/queries.h"
#include "shell/app_window.h"
#include "shell/dialog_class.h"
#include "shell/user_documents.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

constexpr char kListKind[] = "tListKind", kFields[] = "lfields", kComparisons[] = "lcomp",
               kConjunction[] = "llogic";
constexpr char kText[] = "rechval", kChoice[] = "enumrechval", kTrue[] = "xboolrechval1",
               kFalse[] = "xboolrechval2";

// The columns of the list of lines.
constexpr char kFieldColumn[] = "sfields";
constexpr const char* kColumns[] = {kFieldColumn, "slogic", "scomp", "sval"};

// What the list of fields shows, until the user chooses otherwise.
FieldListKind gListKind = FieldListKind::kRelatedFields;

// Each stands one behind its code. Code 0 has none.
PStr<255> TextOfCode(TextList list, uint8_t code) {
  return code == 0 ? PStr<255>() : GetIndexedString(list[code + 1]);
}

// The number of an element is its code.
OwnedValue ConjunctionNames() {
  NameChoice choice;
  for (const uint8_t code : {kAndLine, kOrLine, kExceptLine})
    choice.Add(TextOfCode(kConjunctionTexts, code), code);
  choice.Select(kAndLine);
  return std::move(choice.names);
}

constexpr UserDocument kQueryDocument = {.type = "RECH"_4, .readError = 37, .writeError = 38};

// A line needs a field and a comparison. The value may be empty.
bool IsComplete(const QueryCriterion& criterion) {
  return criterion.line.field != 0 && criterion.line.comparison != kNoComparison;
}

// Only the first line joins nothing.
void JoinLines(std::vector<QueryCriterion>& lines) {
  // Called whenever lines were added, removed or loaded. If the first line goes, the "or" of the
  // second becomes kFirstLine. If one is put before the first, the former first line becomes an
  // "and".
  for (QueryCriterion& criterion : lines) {
    uint8_t& conjunction = criterion.line.conjunction;
    if (&criterion == &lines.front()) {
      conjunction = kFirstLine;
    } else if (conjunction == kFirstLine) {
      conjunction = kAndLine;
    }
  }
}

// What stays of a value when its line gets a field of another type.
std::string TextForType(const QueryCriterion& criterion, uint8_t type) {
  // The type of the old value decides, not that of the old field. A number field takes over the
  // text of any value, a text field that of a text alone, and others, such as dates, that of their
  // own type.
  const uint8_t before = criterion.line.type;
  const bool isText = type == kAlphaField || type == kTextField;
  const bool isNumber = type == kRealField || type == kBooleanField || type == kIntegerField ||
                        type == kLongintField || type == kInteger64Field;
  const bool stays = isText ? before == kZvText : isNumber || before == type;
  return stays ? GetQueryValueText(criterion) : std::string();
}

uint8_t TypeOfField(const QueryCriterion& criterion, TableDefinition table) {
  // A field that can't be found gives kZvUndefined, which ReadValuesAnew takes as a reason to
  // leave the line alone.
  const FieldPlace place = ResolveFieldToken(FieldOfCriterion(criterion), table);
  return place ? place.definition.Field(place.field).type : uint8_t{kZvUndefined};
}

// Values of one kind compare as they are.
uint8_t KindOfType(uint8_t type) {
  // Both text types count as one kind, and so do the pure numbers. An integer value in a field
  // that is now real needs no new reading.
  if (type == kTextField) return kAlphaField;
  return IsPureNumber(type) ? uint8_t{kRealField} : type;
}

// Fields may have got another type since the lines were written. Answers the first line, from 1,
// whose value is none for its field; it keeps that.
int32_t ReadValuesAnew(std::vector<QueryCriterion>& lines, TableDefinition table) {
  int32_t wrong = 0;
  for (int32_t number = static_cast<int32_t>(lines.size()); number > 0; --number) {
    QueryCriterion& criterion = lines[number - 1];
    const uint8_t type = TypeOfField(criterion, table);
    const bool isValue = criterion.line.type != kZvUndefined && type != kZvUndefined;
    if (!isValue || KindOfType(criterion.line.type) == KindOfType(type)) continue;
    const std::string text = GetQueryValueText(criterion);
    if (!ReadSearchedValue(text, type, EntryMessages::kNone, criterion)) wrong = number;
  }
  return wrong;
}

class QueryDialog final : public ADialZv {
 public:
  QueryDialog(TableDefinition table, std::vector<QueryCriterion>& lines, QueryRange range)
      : ADialZv("Search Form"), fTable(table), fLines(lines), fRange(range) {}

  QueryRange Range() const { return fRange; }

 private:
  // Tells which object holds the value of the current line. ShowValueEntry sets it, and reading,
  // checking and focusing go by it.
  enum class Entry : uint8_t { kText, kChoice, kBoolean };

  void BeforeOpen() override {
    NameChoice kinds;
    FillThreeChoiceArray(kinds, static_cast<int16_t>(gListKind));
    DefineDialogVariable(Context(), kListKind, std::move(kinds.names), true);
    // Each item carries its code as reference, which SelectedComparison reads back. ShowQueryLine
    // finds the item by using the code as row number, so the items must stay in the order of their
    // codes and without gaps.
    for (uint8_t code = kIsEqual; code <= kContainsNot; ++code) {
      const PStr<255> text = TextOfCode(kComparisonTexts, code);
      HListAppendNewItem(*fComparisons, {.text = text.View(), .reference = code});
    }
    HListRebuildRows(*fComparisons);
    ShowFields();
    DefineDialogVariable(Context(), kConjunction, ConjunctionNames(), true);
    if (fLines.empty()) fLines.push_back(CriterionOfField({}, 0));
    RefreshQueryLineArrays();
  }

  void InitObjects() override {
    ShowQueryLine(1);
    UpdateQueryEditorButtons();
  }

  int32_t HandleHit(DialogHit& hit) override {
    struct Action {
      const char* object;
      void (QueryDialog::*run)();
    };
    constexpr Action kActions[] = {
        {kListKind, &QueryDialog::TakeListKind},
        {"bClearAll", &QueryDialog::ClearAll},
        {"bload", &QueryDialog::LoadQueryDocument},
        {"bsave", &QueryDialog::SaveQueryDocument},
        {"badd", &QueryDialog::AddQueryEditorLine},
        {"bins", &QueryDialog::InsertQueryEditorLine},
        {"bdel", &QueryDialog::DeleteQueryEditorLine},
        {kFields, &QueryDialog::ChooseField},
        {kConjunction, &QueryDialog::TakeLogic},
        {kComparisons, &QueryDialog::ChooseComparison},
        {kColumns[0], &QueryDialog::ChooseLine},
        {kColumns[1], &QueryDialog::ChooseLine},
        {kColumns[2], &QueryDialog::ChooseLine},
        {kColumns[3], &QueryDialog::ChooseLine},
    };
    if (hit.cancelled) return 0;
    // The value being typed is checked and committed first, then the lines are checked against
    // their fields. If either fails, the dialog stays open.
    if (hit.ended) {
      if (MayLeaveValue()) {
        CommitQueryValue();
        hit.ended = MayUseValues();
      } else {
        hit.ended = false;
      }
      if (!hit.ended) return 1;
      // Changed only once the dialog really ends. A refused attempt leaves the range as it was,
      // and "bOK" depends on it.
      if (IsHitObject("bOK2")) fRange = QueryRange::kSelection;
      return 1;
    }
    for (const Action& action : kActions)
      if (IsHitObject(action.object)) (this->*action.run)();
    // Actions may change the current line or complete the first one, and the state of the buttons
    // follows from both.
    UpdateQueryEditorButtons();
    return 1;
  }

  void HandleDialogEvent(PView object, int32_t event) override {
    const EventRecord* cause = Context().event;
    // Kept for ChooseField and ChooseComparison, which move the focus on after a click of the
    // mouse.
    fWasMouse = cause && cause->what == kMouseDown;
    const auto is = [&](const char* name) { return DialogNameEquals(object, name); };
    // A list that gets the focus applies its selected item to the line. So a new line takes the
    // item that is already selected, without a click on it.
    if (event == kEventGainFocus) {
      if (is(kFields)) SetQueryLineField();
      if (is(kComparisons)) TakeComparison();
    } else if (is(kTrue) || is(kFalse)) {
      if (event == kEventClick || event == kEventBeforeKey || event == kEventDataChange)
        CommitAndShow();
    } else if (is(kText) || is(kChoice)) {
      const bool isChosen = is(kChoice) && event == kEventClick;
      if (isChosen || event == kEventAfterKey || event == kEventDataChange) CommitAndShow();
      // Losing the focus counts as finishing the line only if Return caused it. Tab or a click
      // elsewhere leaves the line current.
      if (event == kEventLoseFocus && cause && IsReturn(*cause)) GoOn();
    }
  }

  // The low byte of the message is the character. Return with the Command key is left out.
  static bool IsReturn(const EventRecord& event) {
    return (event.what == kKeyDown || event.what == kAutoKey) &&
           (event.message & 0xFF) == kReturnCharacter && !(event.modifiers & kCommandModifier);
  }

  // Return in the last line begins another one.
  void GoOn() {
    if (!MayLeaveValue()) return;
    // Also true when there are no lines, since both are 0. AddQueryEditorLine commits the value
    // itself; the other branch has to do it before it moves on.
    if (fCurrent == Count()) {
      AddQueryEditorLine();
    } else {
      CommitQueryValue();
      ShowQueryLine(fCurrent + 1);
    }
    UpdateQueryEditorButtons();
    GotoDialogObject(Context(), kFields);
  }

  void TakeListKind() {
    gListKind = static_cast<FieldListKind>(GetDialogNumVariable(Context(), kListKind));
    ShowFields();
  }

  void ClearAll() {
    fLines.clear();
    // No line is current any more, so AddQueryEditorLine neither checks nor commits the value that
    // is still in the entry object. Otherwise it would reach for a line that has been removed.
    fCurrent = 0;
    AddQueryEditorLine();
  }

  void LoadQueryDocument() {
    // The present lines are replaced only when the whole document could be read. A damaged one
    // leaves them as they are.
    const auto take = [this](std::string_view document) {
      auto lines = UnpackQueryLines(document);
      if (lines) fLines = std::move(*lines);
      return lines.has_value();
    };
    if (!ReadUserDocument(kQueryDocument, take)) return;
    JoinLines(fLines);
    // If a value doesn't fit its field, MayUseValues has already shown that line. Otherwise the
    // first line is shown, or none if the document was empty.
    if (MayUseValues()) ShowQueryLine(fLines.empty() ? 0 : 1);
  }
  void SaveQueryDocument() {
    if (!MayLeaveValue()) return;
    // Puts the typed value into its line, so that the document gets it. Incomplete lines are saved
    // too.
    CommitAndShow();
    WriteUserDocument(kQueryDocument, fDocumentName, PackQueryLines(fLines));
  }

  void AddQueryEditorLine() { InsertLineAt(Count() + 1); }
  // The new line takes the number of the current one, which moves down by one. Without a current
  // line it goes to the end.
  void InsertQueryEditorLine() { InsertLineAt(fCurrent > 0 ? fCurrent : Count() + 1); }
  // `line` counts from 1, and Count() + 1 appends. The value is committed before the insertion,
  // because fCurrent would point to the new line afterwards.
  void InsertLineAt(int32_t line) {
    if (!MayLeaveValue()) return;
    CommitQueryValue();
    fLines.insert(fLines.begin() + line - 1, CriterionOfField({}, 0));
    JoinLines(fLines);
    ShowQueryLine(line);
  }
  void DeleteQueryEditorLine() {
    if (fCurrent == 0) return;
    fLines.erase(fLines.begin() + fCurrent - 1);
    JoinLines(fLines);
    ShowQueryLine(std::min(fCurrent, Count()));
  }

  void ChooseLine() {
    // Read before anything is redrawn, as RefreshQueryLineArrays sets the columns back to
    // fCurrent. That is also how a refused change returns the selection to the line with the wrong
    // value.
    const int32_t line = GetDialogNumVariable(Context(), kFieldColumn);
    if (!MayLeaveValue()) return RefreshQueryLineArrays();
    CommitQueryValue();
    // A click below the lines leaves the one that the value belongs to.
    ShowQueryLine(line >= 1 && line <= Count() ? line : fCurrent);
  }

  void ChooseField() {
    SetQueryLineField();
    // After a click the user is led on to the comparison. With the keyboard the focus stays, so he
    // can go on moving through the list.
    if (fWasMouse) GotoDialogObject(Context(), kComparisons);
  }

  void ChooseComparison() {
    TakeComparison();
    if (fWasMouse) GotoDialogObject(Context(), EntryObject());
  }

  void SetQueryLineField() {
    const HListItem* item = HListGetSelectedItem(*fFields);
    if (fCurrent == 0 || !item) return;
    const FieldPlace place = PlaceOfItem(*item);
    // Items that stand for no field, and subtables, leave the line as it is.
    if (!place || place.definition.Field(place.field).IsSubtable()) return;
    // The old value is carried over below, so what was typed last has to be in the line first.
    CommitQueryValue();
    QueryCriterion& criterion = fLines[fCurrent - 1];
    // Built anew for the chosen field, then given the old value as far as it suits the new type,
    // and the old conjunction. The line is replaced last because these are still read from it.
    QueryCriterion changed =
        CriterionOfField(MakeFieldReference(place.definition, place.field), fTable->number);
    const uint8_t type = place.definition.Field(place.field).type;
    ParseQueryValue(TextForType(criterion, type), type, changed);
    changed.line.conjunction = criterion.line.conjunction;
    changed.line.comparison = SelectedComparison();
    criterion = std::move(changed);
    // The new field may need another entry object, for instance the two buttons of a Boolean.
    ShowValueEntry();
    RefreshQueryLineArrays();
  }

  void TakeComparison() {
    if (fCurrent == 0) return;
    CommitQueryValue();
    fLines[fCurrent - 1].line.comparison = SelectedComparison();
    RefreshQueryLineArrays();
  }

  void TakeLogic() {
    if (fCurrent == 0) return;
    CommitQueryValue();
    fLines[fCurrent - 1].line.conjunction =
        static_cast<uint8_t>(GetDialogNumVariable(Context(), kConjunction));
    // Gives the first line its kFirstLine back, whatever the pop-up says.
    JoinLines(fLines);
    RefreshQueryLineArrays();
  }

  // Always takes over what is there, even if it isn't sound: a text that ReadSearchedValue refuses
  // still goes through ParseQueryValue. It runs while the user types, so it shows no message;
  // MayLeaveValue does the strict check.
  void CommitQueryValue() {
    if (fCurrent == 0) return;
    QueryCriterion& criterion = fLines[fCurrent - 1];
    if (fEntry == Entry::kBoolean) {
      OwnedValue value;
      value.type = kZvBoolean;
      value.boolean = GetDialogNumVariable(Context(), kTrue) != 0;
      criterion.SetValue(value);
    } else {
      const std::string text = SearchedText();
      const uint8_t type = TypeOf(criterion);
      // What is being typed may not be a value yet.
      if (!ReadSearchedValue(text, type, EntryMessages::kNone, criterion))
        ParseQueryValue(text, type, criterion);
    }
  }

  // Also while it is being typed.
  std::string SearchedText() {
    // During editing the text comes from the form's editor. In other cases it is read from the
    // variable, and a missing handle counts as empty.
    if (DialogNameEquals(Context().form->GetEditedVariable(), EntryObject()))
      return Context().form->GetEditedText();
    const OwnedHandle text = GetDialogTextHandle(Context(), EntryObject());
    return text ? std::string(*text, static_cast<size_t>(GetHandleSize(text.get()))) : "";
  }

  // False: the user has been told why it can't be searched for, and goes on with it.
  bool MayLeaveValue() {
    if (fCurrent == 0 || fEntry == Entry::kBoolean) return true;
    // Takes the result of the check and is thrown away, so checking doesn't change the line.
    QueryCriterion read;
    const bool isSound = ReadSearchedValue(SearchedText(), TypeOf(fLines[fCurrent - 1]),
                                           EntryMessages::kShown, read);
    if (!isSound) GotoDialogObject(Context(), EntryObject());
    return isSound;
  }

  // False: one of them can't be in its field. The user has been told, and goes on with it.
  bool MayUseValues() {
    // Lines are converted silently. For the first one that fails, the line is shown and its value
    // read a second time, now with the message.
    const int32_t wrong = ReadValuesAnew(fLines, fTable);
    if (wrong == 0) return true;
    ShowQueryLine(wrong);
    QueryCriterion& criterion = fLines[wrong - 1];
    ReadSearchedValue(GetQueryValueText(criterion), TypeOf(criterion), EntryMessages::kShown,
                      criterion);
    GotoDialogObject(Context(), EntryObject());
    return false;
  }

  // Refreshes the list of lines but not the entry object, so the text and the cursor are left
  // alone while the user types.
  void CommitAndShow() {
    CommitQueryValue();
    BeginDialogUpdate(Context());
    RefreshQueryLineArrays();
    EndDialogUpdate(Context());
  }

  void ShowList(const char* variable, HList& list) {
    // The variable of a list holds a reference to it, not the list itself.
    SetDialogNumVariable(Context(), variable, AddrToRef(&list));
  }

  void ShowFields() {
    constexpr uint16_t kSearchableFields =
        kSortedByText | kWithoutBlobs | kWithoutPictures | kByTitles;
    BuildTableFieldList(fTable, gListKind, kSearchableFields, *fFields);
    if (gListKind == FieldListKind::kAllTables) LeaveOutUnrelatedTables();
    HListRebuildRows(*fFields);
    ShowList(kFields, *fFields);
  }

  // The server refuses to search by their fields.
  void LeaveOutUnrelatedTables() {
    for (HListItem* item = fFields->items.first; item;) {
      // Taken before the item may be deleted, as its link can't be read afterwards.
      HListItem* const next = item->next;
      if (!AreRelated(fTable->number, PlaceOfItem(*item).definition->number))
        HListDeleteItem(*fFields, *item);
      item = next;
    }
  }

  void RefreshQueryLineArrays() {
    VZvVariables& variables = *Context().variables;
    // All columns are built anew from fLines, and each line adds one element to each of them. So
    // they stay equally long, and an element's number is the line's number.
    for (const char* column : kColumns) NewNamedArray(variables, column, kZvTextArray);
    for (const QueryCriterion& criterion : fLines) {
      const QueryLine& line = criterion.line;
      const PStr<255> texts[] = {
          PStr<255>(FieldText(criterion)), TextOfCode(kConjunctionTexts, line.conjunction),
          TextOfCode(kComparisonTexts, line.comparison), PStr<255>(GetQueryValueText(criterion))};
      for (size_t i = 0; i < std::size(kColumns); ++i)
        AppendToNamedTextArray(variables, kColumns[i], -1, texts[i]);
    }
    // The arrays are new, so the selected row has to be set again in all four.
    for (const char* column : kColumns) SetDialogNumVariable(Context(), column, fCurrent);
  }

  void ShowQueryLine(int32_t number) {  // 0: none
    // Set first, because the functions called below take the line to show from it.
    fCurrent = number;
    RefreshQueryLineArrays();
    ShowValueEntry();
    const QueryLine* line = number > 0 ? &fLines[number - 1].line : nullptr;
    SetDialogNumVariable(Context(), kConjunction, line ? line->conjunction : uint8_t{kAndLine});
    // A line without a comparison shows kIsEqual as selected, though the line itself doesn't have
    // it yet. SetQueryLineField writes the selected comparison into the line together with the
    // field.
    const int32_t comparison = line ? std::max<int32_t>(line->comparison, kIsEqual) : kIsEqual;
    if (HListItem* item = HListGetRowItem(fComparisons.get(), comparison))
      HListSelectItem(*fComparisons, *item);
    ShowList(kComparisons, *fComparisons);
    SelectField();
    ShowList(kFields, *fFields);
  }

  void SelectField() {
    // If the field isn't in the present kind of list, nothing stays selected. SetQueryLineField
    // then does nothing, and the line keeps its field when the list gets the focus.
    HListSelectNothing(*fFields);
    if (fCurrent == 0) return;
    const FieldPlace place = PlaceOf(fLines[fCurrent - 1]);
    if (HListItem* item = place ? FindField(fFields->items.first, place) : nullptr)
      HListSelectItem(*fFields, *item, true);
  }

  // Fields can show again below those that relate to their table: the uppermost one counts.
  static HListItem* FindField(HListItem* first, const FieldPlace& place) {
    for (HListItem* item = first; item; item = item->next) {
      const FieldPlace shown = PlaceOfItem(*item);
      if (shown.definition == place.definition && shown.field == place.field) return item;
    }
    // Goes deeper only after all items of this level were compared. An item without children ends
    // the search below it at once.
    for (HListItem* item = first; item; item = item->next)
      if (HListItem* found = FindField(HListGetChildren(*item), place)) return found;
    return nullptr;
  }

  // In the object that fits the field.
  void ShowValueEntry() {
    const QueryLine* line = fCurrent > 0 ? &fLines[fCurrent - 1].line : nullptr;
    const FieldPlace place = line ? PlaceOf(fLines[fCurrent - 1]) : FieldPlace();
    const FieldRecord* field = place ? &place.definition.Field(place.field) : nullptr;
    const std::string text =
        line && !IsEmpty(*line) ? GetQueryValueText(fLines[fCurrent - 1]) : std::string();
    // Plain text is also the entry for a line without a field, or with one that can't be found.
    fEntry = Entry::kText;
    if (field && field->type == kBooleanField) {
      fEntry = Entry::kBoolean;
      SetDialogNumVariable(Context(), kTrue, IsTrue(*line));
      SetDialogNumVariable(Context(), kFalse, !IsTrue(*line));
    } else if (field && !field->IsSubtable() && field->attributes & kFieldHasChoiceList) {
      fEntry = Entry::kChoice;
      ShowChoices(field->choiceList, text);
    }
    SetDialogTextVariable(Context(), kText, text);
    // Exactly one kind of entry is visible, the one that fEntry names. Otherwise SearchedText
    // would read an object that the user doesn't see.
    ShowObject(kTrue, ObjectsBy::kVariable, fEntry == Entry::kBoolean);
    ShowObject(kFalse, ObjectsBy::kVariable, fEntry == Entry::kBoolean);
    ShowObject(kChoice, ObjectsBy::kVariable, fEntry == Entry::kChoice);
    ShowObject(kText, ObjectsBy::kVariable, fEntry == Entry::kText);
  }

  // A 0 that nobody has typed would only mix with what he does type.
  static bool IsEmpty(const QueryLine& line) {
    return std::ranges::all_of(line.value, [](uint8_t byte) { return byte == 0; });
  }
  // Either of the first two bytes makes the value true.
  static bool IsTrue(const QueryLine& line) { return line.value[0] != 0 || line.value[1] != 0; }

  // Element 0 is what the user typed.
  void ShowChoices(int16_t id, PView text) {
    ChoiceList choices;
    std::ignore = LoadChoiceList(id, choices);  // else nothing is offered
    VZvVariables& variables = *Context().variables;
    // Made anew, so that the choices of the previous field don't stay in it.
    NewNamedArray(variables, kChoice, kZvTextArray);
    AppendToNamedTextArray(variables, kChoice, 0, text);
    for (const ChoiceItem& item : choices.items)
      AppendToNamedTextArray(variables, kChoice, -1, item.text);
  }

  void UpdateQueryEditorButtons() {
    // Looks at the first line alone. Incomplete lines further down don't prevent a search;
    // RunQueryEditor leaves them out.
    const bool canSearch = !fLines.empty() && IsComplete(fLines.front());
    EnableVariable(kConjunction, fCurrent > 1);
    EnableVariable("bdel", fCurrent > 0);
    EnableVariable("bOK2", canSearch);
    // Stays disabled when the dialog was opened for the selection. "bOK2" is then the way to
    // search.
    EnableVariable("bOK", canSearch && fRange == QueryRange::kWholeTable);
  }

  int32_t Count() const { return static_cast<int32_t>(fLines.size()); }

  const char* EntryObject() const {
    switch (fEntry) {
      case Entry::kBoolean: return kTrue;
      case Entry::kChoice: return kChoice;
      default: return kText;
    }
  }

  uint8_t SelectedComparison() const {
    const HListItem* item = HListGetSelectedItem(*fComparisons);
    // Without a selected item the line gets kNoComparison and counts as incomplete.
    return item ? static_cast<uint8_t>(item->reference) : uint8_t{kNoComparison};
  }

  FieldPlace PlaceOf(const QueryCriterion& criterion) const {
    return ResolveFieldToken(FieldOfCriterion(criterion), fTable);
  }
  uint8_t TypeOf(const QueryCriterion& criterion) const { return TypeOfField(criterion, fTable); }

  std::string FieldText(const QueryCriterion& criterion) const {
    ZvFieldReference field = FieldOfCriterion(criterion);
    // A field of the searched table is passed on with table 0, while fields of other tables keep
    // their table number.
    if (field.table == fTable->number) field.table = 0;
    return FieldReferenceText(field, fTable);
  }

  const TableDefinition fTable;
  // The caller's own lines. What is changed here stays changed even if the user cancels.
  std::vector<QueryCriterion>& fLines;
  QueryRange fRange;
  // The variables of the dialog get the addresses of these lists, so they are created once and
  // then refilled, never replaced.
  const std::unique_ptr<HList> fFields = std::make_unique<HList>(),
                               fComparisons = std::make_unique<HList>();
  // Is 0 when there is no line. Any other value is used as an index without a check, so it must
  // not exceed Count().
  int32_t fCurrent = 0;  // the line being edited, from 1
  Entry fEntry = Entry::kText;
  bool fWasMouse = false;  // that caused the last event
  PStr<63> fDocumentName = GetTableDisplayName(fTable);
};

}  // namespace

void RedrawProcessWindow() {
  const TaskUser* user = CurrentTaskUser();
  if (user && user->currentWindow) InvalWindowBounds(user->currentWindow);
}

bool RunQueryEditor(int16_t table, std::vector<QueryCriterion>& lines, QueryRange range) {
  PollServerNow();  // others may have changed the fields
  bool isAccepted = false;
  const TableDefinition definition = GetTable(table);
  const TaskUser* user = CurrentTaskUser();
  if (definition && user && user->isWeb) {
    isAccepted = RunWebQueryEditor(definition, lines);
  } else if (definition) {
    ReadValuesAnew(lines, definition);  // else the dialog tells
    QueryDialog dialog(definition, lines, range);
    isAccepted = dialog.DoModal() != 0;
    // Read after the dialog has ended, since the user may have chosen to search the selection.
    range = dialog.Range();
  }
  std::vector<QueryCriterion> complete;
  // Copied, so that the incomplete lines stay in `lines` for the caller. Joining comes afterwards,
  // because the first line may have been left out and the next one then has to become kFirstLine.
  if (isAccepted) std::ranges::copy_if(lines, std::back_inserter(complete), IsComplete);
  JoinLines(complete);
  AddTextsWithoutSigns(complete, definition);
  bool isDone = false;
  // Covers a cancelled dialog, an unknown table and lines that are all incomplete. No query runs
  // here, so OK has to be set to 0 at this place.
  if (complete.empty()) {
    ProcessOK() = 0;
    gLanguageHost.SetOKVariable();
  } else {
    // Counts as done as soon as there is an answer, whatever its value is.
    isDone = RunQueryLines(table, complete, range).has_value();
  }
  RedrawProcessWindow();
  return isDone;
}

}  // namespace zv
