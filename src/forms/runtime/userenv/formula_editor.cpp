/*
 * Lets the user write a formula in a modal dialog and copies the accepted tokens into the caller's
 * stream. The typed text is the source: after a hit, and after a key in the formula, it is
 * tokenized anew and checked, and the outcome sets the message and enables or disables the button
 * that accepts. Lists, token buttons and documents only change that text, so what they bring in
 * passes the same check. The lists are filled before the dialog opens, and the first text is
 * checked once its objects are there. The caller's tokens stay untouched until the user has
 * accepted.
 */
#include "forms/runtime/userenv/formula_editor.h"

#include <algorithm>
#include <memory>
#include <vector>

#include "data/structure/chooser_lists.h"
#include "data/structure/chooser_names.h"
#include "data/structure/method_list.h"
#include "data/structure/module_objects.h"
#include "data/structure/tables.h"
#include "forms/model/runtime/form_events.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/runtime_error.h"
#include "lang/interp/process/variable_table.h"
#include "lang/tokens/command_enabler.h"
#include "lang/tokens/line_tokenizer.h"
#include "lang/tokens/plugin_help.h"
#include "lang/tokens/token_check.h"
#include "lang/tokens/token_text.h"
#include "lang/values/value_kinds.h"
#include "lang/values/value_ops.h"
#include "net/link/language_host.h"
#include "net/protocol/record_format.h"
#include "net/protocol/resource_types.h"
#include "platform/base/bytes.h"
#include "platform/draw/fonts.h"
#include "resources/forms/records/formulas.h"
#include "resources/lang/query_commands.h"
#include "shell/dialog_class.h"
#include "shell/user_documents.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/compiled_variables.h"
#include "toolbox/core/formatted_strings.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/value_text.h"
#include "toolbox/screen/window_help.h"
#include "toolbox/views/lists/list_rows.h"

namespace zv {
namespace {

// Hits, events and variables are matched by these names, so they must be the same as in the
// dialog's form.
constexpr char kFormula[] = "vFormula", kMessage[] = "vMessage", kFields[] = "tFields",
               kListKind[] = "tListKind", kRoutines[] = "tRoutines", kRoutineOrder[] = "bRoutines";

// What a row of the list of routines stands for.
enum RoutineRow : int16_t { kThemeRow = 0, kCommandRow = 1, kMethodRow = 2 };

// What the list of fields shows, until the user chooses otherwise.
FieldListKind gListKind = FieldListKind::kRelatedFields;

// Those of compiled code are there, with their type, before it sets them.
bool IsUnset(const TypedValue& value) {
  if (value.type == kZvUndefined) return true;
  // Without compiled variables a type shows that something was assigned, so 0 or an empty text
  // counts as set.
  if (!gCompiledVariables.AreUsed()) return false;
  if (value.type == kZvDate) return !IsDateSet(value.date);
  // In compiled code the type says nothing, so the value decides: an empty text or the number 0
  // counts as unset. What is neither date, text nor pure number counts as set.
  return IsTextType(value.type) ? ValueText(value).empty()
                                : IsPureNumber(value.type) && ValueToReal(value) == 0;
}

// A misspelled field or command is read as a variable. What works on many records at once would
// fill them with nothing, or give what it has worked out for each to nobody. Methods that the
// formula calls may set theirs first, and so may formulas without fields.
bool NamesUnsetVariable(Handle formula) {
  const std::vector<TokenRecord> line = ReadTokens(formula);
  if (std::ranges::count(line, kMethodToken, &TokenRecord::kind) > 0) return false;
  // The assignment sign can only be the second token: in vSum:=vSum+Amount, token 0 is the target
  // and token 1 the sign. The test of the size comes first, as a line may have one token or none.
  const bool isAssigned = line.size() > 1 && line[1].kind == kAssignment;
  const bool hasField = std::ranges::count(line, kFieldToken, &TokenRecord::kind) > 0;
  return std::ranges::any_of(line, [&](const TokenRecord& token) {
    if (token.kind != kProcessVariable) return false;
    TypedValue value;
    const bool isThere = GetVariableByName(kProcessScope, token.text, value);
    // This holds wherever the target stands, on the right side too. Without a field it is never
    // reported. With one, it must have a type already, but may still be 0 or empty: a compiled
    // vSum that is 0 passes in vSum:=vSum+Amount, where another variable that is 0 would be
    // reported.
    if (isAssigned && IsSameVariable(token.text, line[0].text))
      return hasField && (!isThere || value.type == kZvUndefined);
    return !isThere || IsUnset(value);
  });
}

// A number or a date that this desktop doesn't write so.
bool IsUnreadValue(const TokenRecord& token) {
  const std::string_view text = token.text.View();
  return token.kind == kUnresolvedText && !text.empty() &&
         (text[0] == '!' || (text[0] >= '0' && text[0] <= '9'));
}

// Gives a number and a date as examples, written with the separators and the date order of this
// desktop. With a comma for thousands and a point for decimals the number reads 1,234.5; the day
// 31 can't be mistaken for a month.
PStr<255> HowValuesAreWritten() {
  const std::string number =
      std::string("1") + gSettings.thousandsSeparator + "234" + gSettings.decimalSeparator + "5";
  PStr<80> date;
  FormatDate({31, 12, 2024}, date, kNumericFullYear);
  return FormatIndexedString(kValuesAreWrittenText, {PView(number), PView(date)});
}

class ADialEditCalc final : public ADialZv {
 public:
  ADialEditCalc(TableDefinition table, std::string text, FormulaUse use, PView title)
      : ADialZv("Calc Editor"),
        fTitle(title),
        fTable(table),
        fUse(use),
        fTokens(NewTokenStream()),
        fText(std::move(text)) {}

  // The dialog keeps ownership. Null when no stream could be made, and then OpenFormulaEditor
  // doesn't run the dialog.
  Handle Tokens() const { return fTokens.get(); }
  const std::string& Text() const { return fText; }

 private:
  void BeforeOpen() override {
    NameChoice kinds;
    FillThreeChoiceArray(kinds, static_cast<int16_t>(gListKind));
    DefineDialogVariable(Context(), kListKind, std::move(kinds.names), true);
    FillFieldList();
    // FillRoutineList reads this choice back from the dialog variable, so it has to be defined
    // before that call. 1 lists all commands in one sorted row, 2, chosen at first, puts them
    // under their themes.
    NameChoice orders;
    orders.Add(GetIndexedString(kAllCommandsText), 1);
    orders.Add(GetIndexedString(kCommandsByThemeText), 2);
    orders.Select(2);
    DefineDialogVariable(Context(), kRoutineOrder, std::move(orders.names), true);
    FillRoutineList();
    ShowFormulaText();
  }

  void InitObjects() override {
    if (!fTitle.empty()) SetWindowTitleIfChanged(Context().form->GetWindow(), fTitle);
    NameButton();
    // The first text may be an unfinished one that the caller has kept, so message and button must
    // fit it before any key is pressed.
    Check();
    GotoDialogObject(Context(), kFormula);
    SetDialogTextSelection(Context(), 0, INT16_MAX);  // what was written last gives way to typing
  }

  // By what it does with many records.
  void NameButton() {
    // The button then keeps the title that it has in the form.
    if (fUse == FormulaUse::kValue) return;
    const TextId title = fUse == FormulaUse::kSearch ? kSearchButtonText : kApplyButtonText;
    SetDialogObjectFormat(Context(), "bOK", GetIndexedString(title));
  }

  int32_t HandleHit(DialogHit& hit) override {
    // On cancelling, fText stays as the last key or hit has left it, and OpenFormulaEditor still
    // hands it to the caller.
    if (hit.cancelled) return 0;
    // Fetched before the branches, because InsertText may append to fText and the save branch
    // writes it out.
    fText = VariableText();
    if (IsHitObject(kListKind)) {
      gListKind = static_cast<FieldListKind>(GetDialogNumVariable(Context(), kListKind));
      FillFieldList();
    } else if (IsHitObject(kRoutineOrder)) {
      FillRoutineList();
    } else if (IsHitObject(kFields)) {
      TakeFromList(&ADialEditCalc::InsertField);
    } else if (IsHitObject(kRoutines)) {
      TakeFromList(&ADialEditCalc::RoutineClicked);
    } else if (IsHitObject("bGuillemet")) {
      InsertText(SymbolText(kTextSymbol));
    } else if (IsHitObject("bLoad")) {
      LoadFormulaFile();
    } else if (IsHitObject("bSave")) {
      SaveFormulaFile();
    } else if (const std::string_view token = TextOfTokenButton(hit.object); !token.empty()) {
      InsertText(token);
    }
    const bool isSound = Check();
    // While the cursor is in the formula, rewriting would change the text under the user's hands,
    // so it waits until he is elsewhere. An unsound text is never rewritten here.
    if (isSound && !IsEdited()) {
      fText = TextOf(fTokens.get(), Notation::kOfDesktop);  // with names as they are written
      ShowFormulaText();
    }
    // A hit that would close the dialog is held back while there is a fault. So fTokens holds a
    // sound formula when the dialog ends with acceptance.
    if (!isSound) hit.ended = false;
    return 1;
  }

  void HandleDialogEvent(PView object, int32_t event) override {
    // TakeFromList reads this flag to tell the second click of a double click from the first.
    if (event == kEventClick || event == kEventDoubleClick)
      fIsSecondClick = event == kEventDoubleClick;
    if (event != kEventAfterKey || !DialogNameEquals(object, kFormula)) return;
    // Keeps fText up to date between hits. Only message and button change here; the formula on the
    // screen is left alone.
    fText = Context().form->GetEditedText();
    BeginDialogUpdate(Context());
    Check();
    EndDialogUpdate(Context());
  }

  // --- The formula ---

  std::string VariableText() {
    // During editing the form's own text counts; otherwise that of the variable, where a missing
    // handle stands for an empty text.
    if (IsEdited()) return Context().form->GetEditedText();
    const OwnedHandle text = GetDialogTextHandle(Context(), kFormula);
    return text ? std::string(*text, static_cast<size_t>(GetHandleSize(text.get())))
                : std::string();
  }
  bool IsEdited() { return DialogNameEquals(Context().form->GetEditedVariable(), kFormula); }

  void ShowFormulaText() {
    OwnedHandle text = NewHandleErr(static_cast<Size>(fText.size()));
    // Without memory the shown text stays as it was. Otherwise the handle passes to the dialog
    // variable.
    if (!text) return;
    std::ranges::copy(fText, *text);
    SetDialogTextHandle(Context(), kFormula, std::move(text));
  }

  bool Read(std::string text, Notation notation, Handle tokens) const {
    // The formula is read as a single line of code, so line ends count as spaces. This works on a
    // copy: fText and the screen keep the user's lines.
    std::ranges::replace(text, '\r', ' ');
    return TokenizeLine(fTable, tokens, text, TextEscapes::kRead, notation);
  }
  std::string TextOf(Handle tokens, Notation notation) const {
    return TokensToText(fTable, tokens, -1, notation).text;
  }

  // Leaves the text as it was typed.
  bool Check() {
    // Each stage runs only if those before it found no fault: reading, the rules for tokens, and
    // then, unless the formula gives a value, those for many records. fTokens is overwritten in
    // any case, so after a fault it holds no formula to be used.
    const bool isRead = Read(fText, Notation::kOfDesktop, fTokens.get());
    const Assignments assignments =
        fUse == FormulaUse::kSearch ? Assignments::kRefused : Assignments::kAllowed;
    FormulaFault fault = kHasUnknownName;
    if (isRead) fault = CheckFormulaTokens(fTokens.get(), assignments, FormulaOrigin::kTyped);
    if (fault == kSoundFormula && fUse != FormulaUse::kValue) fault = FaultForManyRecords();
    SetDialogTextVariable(Context(), kMessage, TextOfFault(fault));
    EnableVariable("bOK", fault == kSoundFormula);
    return fault == kSoundFormula;
  }

  FormulaFault FaultForManyRecords() const {
    if (NamesUnsetVariable(fTokens.get())) return kHasUnknownName;
    // An empty formula gets no fault from this method, whether it is to search or to apply.
    // WriteFormula, which opens the editor for both, doesn't run one.
    const bool isSafe = !TokensOf(fTokens.get()).empty() && IsSafeExpression(fTokens.get());
    // IsNoCondition evaluates the formula, and this happens at each key. So it is tried only on
    // what IsSafeExpression accepts; other conditions pass untested.
    if (fUse == FormulaUse::kSearch)
      return isSafe && IsNoCondition(fTokens.get()) ? kIsNoCondition : kSoundFormula;
    // To apply an expression that only works out a value, such as Amount+1, would leave the
    // records as they are. Amount:=Amount+1 gets past this and is then tested for its table.
    return isSafe ? kChangesNothing : ChangesOtherTable() ? kChangesOtherTable : kSoundFormula;
  }
  bool ChangesOtherTable() const {
    const std::vector<TokenRecord> line = ReadTokens(fTokens.get());
    // Table 0 stands for the formula's own table. For a formula of table 3, targets in tables 0
    // and 3 pass, and one in table 5 is a fault.
    return line.size() > 1 && line[0].kind == kFieldToken && line[1].kind == kAssignment &&
           line[0].field.table != 0 && line[0].field.table != fTable->number;
  }
  // Without a record fields are empty, but have their types.
  bool IsNoCondition(Handle formula) const {
    // The user is still typing, so errors of this trial must not be shown. A formula that can't be
    // evaluated, or gives an undefined value, isn't blamed here. Amount>1 gives a Boolean and
    // passes; Amount+1 gives a number and is no condition.
    const StQuietErrors quiet(true, QuietLineError::kIsPassed);
    OwnedValue value;
    return gLanguageHost.PrepareFormula(fTable->number, formula)(kNoRecord, value) &&
           value.type != kZvBoolean && value.type != kZvUndefined;
  }

  PStr<255> TextOfFault(FormulaFault fault) const {
    if (fault == kSoundFormula) return {};
    // An unread number or date ends as an unknown name, too. The user is helped more by an example
    // of how to write it than by the general message.
    if (fault == kHasUnknownName && std::ranges::any_of(ReadTokens(fTokens.get()), IsUnreadValue))
      return HowValuesAreWritten();
    // The fault is the index into the texts, so both must keep the same order.
    return GetIndexedString(kLineFaultTexts[fault]);
  }

  // In place of the selection, or at the end.
  void InsertText(std::string_view text) {
    // Only the form knows where the selection was, so fText is read back from it. If it takes
    // nothing, the text is appended to fText and shown anew.
    if (Context().form->InsertText(text)) {
      fText = Context().form->GetEditedText();
    } else {
      fText += text;
      ShowFormulaText();
    }
  }

  // Buttons are named for what they insert: "d6" the operator 6, "a4" the token of kind 4.
  std::string_view TextOfTokenButton(PView name) {
    if (name.size() < 2 || (name[0] != 'a' && name[0] != 'd')) return {};
    // Names that merely begin with these letters end here, before std::stoi, which throws when it
    // finds no number.
    if (!std::ranges::all_of(name.substr(1), [](char c) { return c >= '0' && c <= '9'; }))
      return {};
    const auto number = static_cast<uint8_t>(std::stoi(std::string(name.substr(1))));
    TokenRecord token;
    token.kind = name[0] == 'a' ? number : uint8_t{kOperatorToken};
    token.operatorCode = name[0] == 'd' ? number : uint8_t{0};
    // The caller gets a view, so the text has to stay in a member. It is good until the next call.
    fTokenText = FormatValueForDisplay(fTable, token).text;
    return fTokenText;
  }

  // A document holds the length of the text, and then the text. Values stand there as in code, so
  // that they are the same on every desktop; what isn't sound yet stays as it was typed.
  UserDocument Document() const {
    constexpr int16_t kCantBeRead = 39, kCantBeWritten = 40;
    // Formulas to be applied have a document type of their own; those for searching and for values
    // share the other.
    return {fUse == FormulaUse::kApply ? "EFRM"_4 : "TFRM"_4, kCantBeRead, kCantBeWritten};
  }
  std::string Rewritten(std::string_view text, Notation from, Notation to) const {
    // A stream of its own, as fTokens must keep the formula that was checked last.
    const OwnedHandle tokens = NewTokenStream();
    // Assignments are allowed even in a search: here it matters only whether the text can be read
    // and converted. Check decides afterwards whether it fits its use.
    const bool isRead = tokens && Read(std::string(text), from, tokens.get()) &&
                        CheckTokenBalance(tokens.get(), Assignments::kAllowed) == kSoundFormula;
    return isRead ? TextOf(tokens.get(), to) : std::string(text);
  }
  void SaveFormulaFile() {
    // Only the document gets the notation of code; fText and the screen stay in that of the
    // desktop.
    const std::string text = Rewritten(fText, Notation::kOfDesktop, Notation::kOfCode);
    ByteWriter bytes;
    bytes.U16(static_cast<uint16_t>(text.size()));
    bytes.Bytes(text);
    WriteUserDocument(Document(), fDocumentName, bytes.View());
  }
  void LoadFormulaFile() {
    // fText is replaced only if the length and as many bytes as it says could be read. A document
    // that is too short leaves the formula as it was. What was loaded is checked by HandleHit,
    // like typed text.
    const auto take = [this](std::string_view bytes) {
      ByteReader reader(bytes);
      const std::string_view text = reader.Bytes(reader.U16());
      if (reader.Ok()) fText = Rewritten(text, Notation::kOfCode, Notation::kOfDesktop);
      return reader.Ok();
    };
    if (ReadUserDocument(Document(), take)) ShowFormulaText();
  }

  // --- The lists ---

  void ShowList(const char* variable, HList& list) {
    // The variable holds a reference made from the list's address, so the list must stay in its
    // place while the dialog is open. That is why the two lists are refilled and never replaced.
    SetDialogNumVariable(Context(), variable, AddrToRef(&list));
  }

  void FillFieldList() {
    BuildTableFieldList(fTable, gListKind, kSortedByText | kByTitles, *fFields);
    HListRebuildRows(*fFields);
    HListSelectNothing(*fFields);
    ShowList(kFields, *fFields);
  }

  // Keys only select there. Who has clicked writes on behind what that has inserted.
  void TakeFromList(void (ADialEditCalc::*insert)()) {
    const EventRecord* event = Context().event;
    if (event && (event->what == kKeyDown || event->what == kAutoKey)) return;
    // The second click inserts nothing, but still brings the cursor back into the formula.
    if (!fIsSecondClick) (this->*insert)();
    GotoDialogObject(Context(), kFormula);
    // Equal ends make an empty selection behind the last character, whereas the 0 at opening
    // selects the whole text.
    SetDialogTextSelection(Context(), INT16_MAX, INT16_MAX);
  }

  void InsertField() {
    const HListItem* item = HListGetSelectedItem(*fFields);
    const FieldPlace place = item ? PlaceOfItem(*item) : FieldPlace();
    // Rows that stand for no field, and a click without a selected row, insert nothing.
    if (place && place.field > 0) InsertText(GetFieldNameText(place.definition, place.field));
  }

  void FillRoutineList() {
    HListClear(*fRoutines);
    GetDialogNumVariable(Context(), kRoutineOrder) == 1 ? AddCommands() : AddThemes();
    AddMethods();
    HListRebuildRows(*fRoutines);
    HListSelectNothing(*fRoutines);
    ShowList(kRoutines, *fRoutines);
  }

  // Commands by their subjects, and those of plug-ins where everything may stand in formulas.
  struct Theme {
    std::string name;
    std::vector<std::string> commands;
  };
  static std::vector<Theme> AllowedThemes() {
    std::vector<Theme> themes;
    for (const CommandTheme& theme : CommandThemes()) {
      Theme& allowed = themes.emplace_back(std::string(theme.name));
      for (const int16_t command : theme.commands)
        if (GetFormulaCommandEnabler().IsCommandAllowed(command))
          allowed.commands.emplace_back(CommandName(command));
    }
    const auto plugins = static_cast<int16_t>(std::ssize(gPluginNames.plugins));
    // Plug-ins are numbered from 1, and so are their commands, hence the subtraction below. Where
    // formulas are restricted the loop ends before the first.
    for (int16_t plugin = 1; ACommandEnabler::IsUnrestricted() && plugin <= plugins; ++plugin)
      for (const PluginTheme& theme : ThemesOfPlugin(plugin)) {
        Theme& allowed = themes.emplace_back(theme.name);
        for (const int16_t command : theme.commands)
          allowed.commands.emplace_back(
              gPluginNames.commands[static_cast<size_t>(command - 1)].name.View());
      }
    // A theme whose commands are all refused would be a heading with nothing below it.
    std::erase_if(themes, [](const Theme& theme) { return theme.commands.empty(); });
    return themes;
  }

  // Without a theme the command stands at the top level of the list.
  void AddCommand(const std::string& command, HListItem* theme) {
    HListAppendNewItem(*fRoutines, {.text = command, .kind = kCommandRow}, theme);
  }

  void AddCommands() {
    for (const Theme& theme : AllowedThemes())
      for (const std::string& command : theme.commands) AddCommand(command, nullptr);
    // Sorted before AddMethods runs, so that methods stay behind the commands, in an order of
    // their own.
    HListSort(*fRoutines);
  }

  void AddThemes() {
    for (const Theme& theme : AllowedThemes()) {
      HListItem* item = HListAppendNewItem(
          *fRoutines, {.text = theme.name, .kind = kThemeRow, .style = kFaceBold});
      for (const std::string& command : theme.commands) AddCommand(command, item);
    }
  }

  void AddMethods() {
    // The names are copied, so that sorting leaves the project's list of methods in its order.
    std::vector<PStr<31>> names;
    for (const MethodRecord& method : ProjectMethods()) {
      if (method.IsHidden() || !IsModuleObjectVisible(kCodeType, method.codeId)) continue;
      if (GetFormulaCommandEnabler().IsRoutineAllowed(method.name)) names.push_back(method.name);
    }
    std::ranges::sort(names,
                      [](const PStr<31>& a, const PStr<31>& b) { return a.View() < b.View(); });
    for (const PStr<31>& name : names)
      HListAppendNewItem(*fRoutines,
                         {.text = name.View(), .kind = kMethodRow, .style = kFaceItalic});
  }

  void RoutineClicked() {
    const HListItem* item = HListGetSelectedItem(*fRoutines);
    // The text of the row goes into the formula as it is, so rows must bear names that the
    // tokenizer can read. Themes are headings only.
    if (item && item->kind != kThemeRow) InsertText(item->text);
  }

  const PView fTitle;
  const TableDefinition fTable;
  const FormulaUse fUse;
  const OwnedHandle fTokens;
  std::string fText, fTokenText;
  bool fIsSecondClick = false;  // of a double click, which inserts as much as one
  PStr<63> fDocumentName;       // of the last one that was saved
  const std::unique_ptr<HList> fFields = std::make_unique<HList>(),
                               fRoutines = std::make_unique<HList>();
};

}  // namespace

bool OpenFormulaEditor(TableDefinition table, Handle tokens, FormulaUse use, std::string* typed,
                       PView title) {
  const bool hasOwnText = typed && !typed->empty();
  ADialEditCalc dialog(
      table, hasOwnText ? *typed : TokensToText(table, tokens, -1, Notation::kOfDesktop).text, use,
      title);
  const bool isAccepted = dialog.Tokens() && dialog.DoModal() != 0;
  // Also done after cancelling, so that the caller can offer the unfinished text next time.
  if (typed) *typed = dialog.Text();
  if (!isAccepted) return false;
  // The tokens are collected in a writer first, and the caller's handle changes only in Store. If
  // that fails the result is false, although the user had accepted.
  TokenWriter accepted;
  const std::string_view stream = TokensOf(dialog.Tokens());
  TokenRecord token;
  for (int32_t offset = 0; offset < std::ssize(stream);) {
    ReadNextToken(stream, token, offset);
    accepted.Append(token);
  }
  return accepted.Store(tokens);
}

}  // namespace zv
