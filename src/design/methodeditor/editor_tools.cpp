// The tool bar, the search field and the lists of the window in which a method is written.
#include <algorithm>

#include "design/common/code_owners.h"
#include "design/common/design_change.h"
#include "design/common/design_commands.h"
#include "design/common/design_process.h"
#include "design/common/search_history.h"
#include "design/common/stored_forms.h"
#include "design/common/stored_methods.h"
#include "design/methodeditor/command_help.h"
#include "design/methodeditor/edit_commands.h"
#include "design/methodeditor/editor_menu.h"
#include "design/methodeditor/find_dialogs.h"
#include "design/methodeditor/macro_expansion.h"
#include "design/methodeditor/macro_list.h"
#include "design/methodeditor/method_editor.h"
#include "design/methodeditor/shared_texts.h"
#include "forms/look/look_context.h"
#include "forms/model/runtime/form_events.h"
#include "forms/model/runtime/form_object.h"
#include "lang/commands/object_args.h"
#include "lang/interp/process/debugger_host.h"
#include "lang/tokens/command_syntax.h"
#include "lang/tokens/plugin_help.h"
#include "lang/values/array_value.h"
#include "net/protocol/resource_types.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_events.h"
#include "platform/ui/ui_menu_keys.h"
#include "platform/ui/ui_menus.h"
#include "resources/design/method_editor.h"
#include "resources/users/access.h"
#include "toolbox/controls/menus/command_menu.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/keys.h"
#include "toolbox/screen/window_help.h"

namespace zv {
namespace {

constexpr char kMessage[] = "vError", kRun[] = "me_tb_1", kWay[] = "me_tb_run",
               kMacros[] = "me_tb_4", kCopied[] = "me_tb_5", kLists[] = "me_tb_17",
               kTakeLock[] = "me_tb_18", kSearchField[] = "me_SearchFieldM";
// Those that stand for a command.
constexpr std::pair<const char*, int32_t> kCommandTools[] = {
    {"me_tb_2", kFindCommand},
    {"me_tb_15", kCollapseAllCommand},
    {"me_tb_16", kExpandAllCommand},
    {"me_tb_19", kMethodPropertiesCommand}};
constexpr int32_t kShownClipboards = 9, kFirstClipboard = 6;  // "me_tb_6" to "me_tb_14"

// Numbers count from 0 here and from 1 where DescribeTool shows them: number 0 is "me_tb_6" and
// reads as clipboard 1.
PStr<31> ClipboardButton(int32_t number) {
  return PStr<31>("me_tb_" + std::to_string(number + kFirstClipboard));
}

// The object's rectangle counts from the window, but a menu pops up at a place on the screen, so
// the global origin of the content is added. A Point takes the vertical part first.
Point BelowObject(DialogContext& dialog, PView name) {
  Rect object{};
  FindDialogObjectByName(dialog, name, object);
  const Rect content = GetWindowGlobalBounds(dialog.form->GetWindow());
  return {static_cast<int16_t>(content.top + object.bottom),
          static_cast<int16_t>(content.left + object.left)};
}

constexpr int16_t kToolMenu = 229;

// Answers the item, from 1; 0: none.
int16_t PopUp(MenuRef menu, Point place) {
  return ItemOfCommand(PopUpMenuSelect(menu, place.v, place.h, 0));
}

}  // namespace

// --- The dialog ---

void MethodEditor::BeforeOpen() {
  OwnedValue ways = ChoiceOfTexts({}, {});
  // Two ways to run, or four with a debugger. Their texts follow each other from
  // kFirstWayToRunText on, so the order there is that of the list.
  const int32_t count = gDebugger.isInstalled ? 4 : 2;
  for (int32_t way = 0; way < count; ++way)
    AppendTextArrayElement(ways, TextOf(kFirstWayToRunText + way));
  ways.array.current = 1;
  DefineDialogVariable(Context(), kWay, std::move(ways), true);
  ShowSearches();
}

void MethodEditor::InitObjects() {
  fIsOpen = true;
  // The lists open before ShowState, since ShowTools reaches the form through them.
  fLists.Open();
  ShowState();
}

int32_t MethodEditor::HandleHit(DialogHit& hit) {
  const EventRecord* event = Context().event;
  const bool isKey = event && (event->what == kKeyDown || event->what == kAutoKey);
  // The test for a key comes first, so a key neither ends the dialog nor stores the method.
  // Otherwise it ends only after Save has succeeded.
  if (hit.ended && (isKey || !Save())) hit.ended = false;  // Escape gives up less than a method
  return 0;
}

void MethodEditor::HandleDialogEvent(PView object, int32_t event) {
  // People write macros in another program meanwhile.
  if (event == kEventActivate && ReloadMacrosIfChanged()) RefreshMacroLists();
  if (fLists.HandleEvent(object, event)) return;
  if (event == kEventClick && object.starts_with("me_tb_")) return PressTool(object);
  if (event == kEventMouseEnter) return DescribeTool(object);
  if (event == kEventMouseLeave) {
    // The exchange empties fMessageBefore, so a second leave without a new enter changes nothing.
    if (fMessageBefore) ShowMessage(*std::exchange(fMessageBefore, {}));
    return;
  }
  if (DialogNameEquals(object, kSearchField)) {
    if (event == kEventClick) SearchForField();
    return;
  }
  const DesignItem* item = fLists.SelectedIn(object);
  const bool isTaken = event == kEventDoubleClick ||
                       (event == kEventBeforeKey && Context().event &&
                        static_cast<uint8_t>(Context().event->message) == kReturnCharacter);
  if (!item || !isTaken) return;
  // A copy, since a macro runs code of its own while it is inserted, and the lists may change
  // under the pointer. Giving the caret as the place makes InsertItem replace the selection.
  const DesignItem chosen = *item;
  InsertItem(fMethod.GetCaret(), chosen, true);
}

// --- What shows ---

std::string MethodEditor::WhyReadOnly() const {
  // The first reason that fits wins. A flowchart is read only whoever holds it; then comes a
  // method that nobody else edits or owns; without the name of an editor it is the ownership that
  // bars it. Else that name ends the text. fUnsaved chooses the wording for text that still waits
  // to be stored.
  if (fStored.isFlowchart) return TextOf(kMethodIsFlowchartText);
  const PStr<31> other = GetNameOfEditor(kCodeType, id);
  if (other.IsEmpty() && !BelongsToOthers(kCodeType, id)) return TextOf(kMethodIsFreeText);
  if (other.IsEmpty()) return TextOf(fUnsaved ? kUnsavedTextOfGroupText : kBelongsToOthersText);
  return TextOf(fUnsaved ? kUnsavedTextWaitsText : kMethodIsEditedByText) +
         std::string(other.View());
}

void MethodEditor::ShowState() {
  // An editable method keeps the message it has. Callers that want it gone use ShowMessage({})
  // first, as RetryLock does.
  if (!fMethod.isEditable) ShowMessage(WhyReadOnly());
  ShowTools();
}

// Those that the window has no room for give way to the search field.
void MethodEditor::ShowTools() {
  Rect field{}, button{};
  // Without the search field there is no edge to measure against. The return stands before
  // BeginDialogUpdate, so that each begin has its end.
  if (!FindDialogObjectByName(Context(), kSearchField, field)) return;
  BeginDialogUpdate(Context());
  const bool isEditable = fMethod.isEditable, isLocked = !isEditable && !fStored.isFlowchart;
  const auto show = [&](PView name, bool isUseful) {
    if (!FindDialogObjectByName(Context(), name, button)) return;
    // A window that grows takes along what it had no room for.
    const Rect place = fToolPlaces.try_emplace(std::string(name), button).first->second;
    // The first call only notes where a button stands, so it moves nothing. Later calls put back
    // what the window has shifted and leave alone what is in place.
    if (button != place)
      MoveMatchingFormObjects(fLists.Form(), *VFormObjectRef::OfName(name),
                              {place.left, place.top, place.right, place.bottom, true});
    // With the field at 300, a button that ends at 299 shows and one that ends at 300 is hidden.
    ShowObject(name, ObjectsBy::kName, isUseful && place.right < field.left);
  };
  for (int32_t number = 0; number < kShownClipboards; ++number)
    show(ClipboardButton(number), isEditable);
  ShowClipboards();
  show(kMacros, isEditable && !Macros().empty());
  show(kCopied, isEditable);
  show(kTakeLock, isLocked);
  show(kLists, true);
  for (const auto& [tool, command] : kCommandTools) {
    show(tool, true);
    EnableObject(tool, GetCommandState(command)->isPossible);
  }
  // A method that was deleted while its window is open has no record in the project, and there is
  // nothing to run.
  const bool isProjects = FindMethodRecord(id).has_value();
  EnableObject(kRun, isProjects);
  EnableObject(kWay, isProjects);
  EndDialogUpdate(Context());
}

// Empty ones are grey. They can be pressed all the same, since that may fill them.
void MethodEditor::ShowClipboards() {
  constexpr int32_t kGrey = 0xA0A0A0;
  for (int32_t number = 0; number < kShownClipboards; ++number) {
    const int32_t color = GetNumberedClipboard(number).text.empty() ? kGrey : kLookForeColour;
    ForEachMatchingFormObject(fLists.Form(), *VFormObjectRef::OfName(ClipboardButton(number)),
                              [color](VFormObject& button, bool) {
                                button.SetColours(color, color, kLookBackColour, kLookBackColour);
                              });
  }
}

void MethodEditor::ShowMessage(const std::string& text) {
  // The same text again costs no redraw. fShownMessage keeps it so that DescribeTool can set it
  // aside and bring it back.
  if (std::exchange(fShownMessage, text) == text) return;
  BeginDialogUpdate(Context());
  SetDialogTextVariable(Context(), kMessage, PStr<255>(text));
  EndDialogUpdate(Context());
}

void MethodEditor::ListsChanged() {
  fLists.Refresh();
  // Macros may have come or gone, and the button of their menu shows only while there are some.
  ShowTools();
}

// The syntax of a command while somebody writes its arguments; then what the line lacks. A line
// that is being typed is never called wrong.
void MethodEditor::SelectionChanged() {
  const std::optional<int32_t> left = std::exchange(fTypedLine, fMethod.GetTypedLine());
  const TextRange selection = fMethod.GetSelection();
  const bool isElsewhere = std::exchange(fSeenSelection, selection) != selection;
  // What the mouse had set aside is outdated now, and leaving the tool must not bring it back.
  fMessageBefore.reset();
  // When the text only gets the keys again, what was said of it stays.
  if (!fMethod.isEditable || (!isElsewhere && !left && !fTypedLine)) return;
  if (static_cast<size_t>(fMethod.CountLines()) > kMostMethodLines)
    return ShowMessage(TextOf(kMethodHasTooManyLinesText));
  std::string message;
  if (fTypedLine) {
    CParser parser;
    parser.Lex(fMethod.Home(), fMethod.TextOf(*fTypedLine));
    message = CCurrentCommand::Locate(parser, fMethod.GetCaret().column);
  }
  // The syntax goes before the fault. An empty message is shown as well, which clears what was
  // said of another place.
  if (message.empty() && left && left != fTypedLine) message = FaultOf(*left);
  ShowMessage(message);
}

std::string MethodEditor::FaultOf(int32_t line) const {
  // The line that was left may be deleted by now, so its number can lie behind the end. An empty
  // line, or a handle that can't be had, counts as no fault.
  if (line >= fMethod.CountLines()) return {};
  const std::string& code = fMethod.Line(line).content->code;
  const OwnedHandle tokens(NewHandleOf(code.data(), code.size()));
  const LineFault fault =
      tokens && !code.empty() ? CCurrentCommand::Locate(tokens.get()) : LineFault();
  return fault ? fault.Text() : std::string();
}

// Lines count from 1 in the place and from 0 in the text: 12 selects index 11, and 500 in a text
// of 40 lines selects the last one, 39. With 0 the selection stays, and the search starts there.
// The error is shown last, since SelectionChanged writes to the same message.
void MethodEditor::Reveal(const ObjectPlace& place) {
  if (place.line > 0) fMethod.SelectLine(std::min(place.line, fMethod.CountLines()) - 1);
  const TextPlace from = fMethod.GetSelection().start;
  if (const auto found = FindText(fMethod, {.text = place.text.View()}, from))
    fMethod.Select(found->start, found->end);
  if (!place.error.IsEmpty()) ShowMessage(std::string(place.error.View()));
}

PStr<255> MethodEditor::NameOnPaper() const {
  const CodeOwner* known = FindCodeOwner(id);
  return known ? NameOfCode(*known) : PStr<255>(fTitle);
}

// --- What the text asks for ---

void MethodEditor::CheckMethod() {
  const LineFault fault = fMethod.CheckStructure();
  ShowMessage(fault ? fault.Text() : std::string());
}

// Of a method, or of a form, which methods name in the same way: what is selected, or stands around
// the caret. Empty: there is none.
std::string MethodEditor::CalledName() const {
  const auto isKnown = [](const std::string& name) {
    return FindMethodCalled(name) != 0 || FindFormCalled(name) != 0;
  };
  const auto withoutQuotes = [](std::string name) {
    // The length is tested because a lone quote mark both starts and ends with one, and cutting
    // two characters from it would fail.
    const bool isText = name.size() > 1 && name.starts_with('"') && name.ends_with('"');
    return isText ? name.substr(1, name.size() - 2) : name;
  };
  if (const std::string selected = fMethod.GetSelectedText(); isKnown(selected)) return selected;
  const auto [line, column] = fMethod.GetSelection().start;
  const LineContent& content = *fMethod.Line(line).content;
  for (const TextRun& run : content.runs) {
    // Both ends belong to a run, so a caret between two touches both. At column 5 the runs 0 to 5
    // and 5 to 9 are tried in this order, and the first known name wins.
    if (column < run.start || column > run.end) continue;
    std::string name = content.text.substr(static_cast<size_t>(run.start),
                                           static_cast<size_t>(run.end - run.start));
    // Where nothing but blanks stands, the search answers npos, and npos + 1 is 0, so the whole
    // name goes.
    name.erase(name.find_last_not_of(" \xCA") + 1);
    name = withoutQuotes(std::move(name));
    if (isKnown(name)) return name;
  }
  return {};
}

void MethodEditor::OpenCalled() {
  const std::string name = CalledName();
  // A method goes before a form of the same name; code 0 means that there is none.
  if (const int16_t code = FindMethodCalled(name)) {
    OpenDocument(kCodeType, code);
  } else if (const int16_t form = FindFormCalled(name)) {
    OpenDocument(kFormType, form, {.table = FindTableOfForm(form)});
  } else {
    SysBeep(1);
  }
}

void MethodEditor::ShowHelpOn(int16_t command) {
  ShowMessage(GetCommandTipText(command));
  if (!OpenCommandHelp(command)) SysBeep(1);
}

// The first list; the last one leads back.
void MethodEditor::LeaveText() {
  if (fLists.AreShown()) GotoDialogObject(Context(), SideLists::kFirstList);
}

void MethodEditor::GoToText() { GotoDialogObject(Context(), "editor"); }

void MethodEditor::InsertMacro(const TextRange& range, int32_t number) {
  if (!fMethod.isEditable || number < 0 || number >= std::ssize(Macros())) return SysBeep(1);
  // A copy, since the macro's code runs during the expansion and the list may be loaded anew
  // meanwhile.
  const ME_Macro macro = Macros()[static_cast<size_t>(number)];
  const int16_t code = id;
  // Settled before the macro runs. If the range was the selection, the result replaces the
  // selection as it is afterwards; another range stays as it was given.
  const bool isSelection = range == fMethod.GetSelection();
  const std::optional<MacroResult> result = ExpandMacro(macro, fMethod, PView(NameOnPaper()));
  // Its code may have closed this window, or changed the line.
  if (!result || FindDocument(type, code) != this) return;
  InsertMacroResult(fMethod, isSelection ? fMethod.GetSelection() : range, *result);
  GoToText();
}

// `plainly`: a command without its arguments.
void MethodEditor::InsertItem(TextPlace place, const DesignItem& item, bool plainly) {
  // At the caret the item replaces what is selected. Elsewhere the range is empty, so a drop
  // replaces nothing.
  const bool isAtCaret = place == fMethod.GetCaret();
  const TextRange range = isAtCaret ? fMethod.GetSelection() : TextRange{place, place};
  // The ids of macros count from 1, InsertMacro from 0.
  if (item.kind == DesignKind::kMacro) return InsertMacro(range, item.id - 1);
  std::string text = TextInMethods(item);
  const bool isOfPlugin = item.kind == DesignKind::kPluginCommand;
  if ((item.kind == DesignKind::kCommand || isOfPlugin) && !plainly) {
    const std::string syntax =
        isOfPlugin ? GetPluginCommandTipText(item.id) : GetCommandTipText(item.id);
    // "Abc (a; b) -> Result" becomes "Abc (a; b)". Without an arrow find answers npos and the
    // whole syntax stays; without a syntax the plain name does.
    if (!syntax.empty()) text = syntax.substr(0, syntax.find(" ->"));
  }
  if (!InsertText(fMethod, range, text, "Drop")) SysBeep(1);
  GoToText();
}

// --- Tools ---

void MethodEditor::PressTool(PView object) {
  const auto is = [object](const char* name) { return DialogNameEquals(object, name); };
  for (const auto& [tool, command] : kCommandTools)
    if (is(tool)) {
      // The text gets the keys before the command runs, since IsForSearchField claims the Edit
      // commands while the search field is edited.
      GoToText();
      DoCommand(command);
      return;
    }
  if (is(kRun)) return Run();
  if (is(kMacros)) return PopUpMacros();
  if (is(kCopied)) return PopUpCopiedTexts();
  if (is(kTakeLock)) return RetryLock();
  if (is(kLists)) {
    fLists.Show(!fLists.AreShown());
    if (Area()) Area()->GetEditor().ScrollToSelection();
    return;
  }
  for (int32_t number = 0; number < kShownClipboards; ++number)
    if (DialogNameEquals(object, ClipboardButton(number)))
      return PressClipboard(number, IsShiftKeyDown());
}

// What a numbered clipboard holds, while the mouse is over it.
void MethodEditor::DescribeTool(PView object) {
  for (int32_t number = 0; number < kShownClipboards; ++number) {
    if (!DialogNameEquals(object, ClipboardButton(number))) continue;
    const std::string kept = GetNumberedClipboard(number).text;
    // Noted once: going straight from one clipboard to the next keeps the message from before the
    // first.
    if (!fMessageBefore) fMessageBefore = fShownMessage;
    ShowMessage(std::to_string(number + 1) + ": " +
                (kept.empty() ? TextOf(kClipboardIsEmptyText) : kept.substr(0, kept.find('\r'))));
  }
}

void MethodEditor::PressClipboard(int32_t number, bool stores) {
  const std::string kept = GetNumberedClipboard(number).For(fMethod.Home());
  if (stores) {
    // With nothing selected the clipboard keeps what it holds.
    const CopiedCode selected = CopySelection(fMethod);
    if (selected.text.empty()) return SysBeep(1);
    SetNumberedClipboard(number, selected);
    // The windows share the numbered clipboards, so a button may turn from grey to black in other
    // editors, too.
    return ForEachDocument([](DesignDocument& document) {
      if (auto* editor = dynamic_cast<MethodEditor*>(&document)) editor->ShowTools();
      return false;
    });
  }
  if (kept.empty() || !PasteText(fMethod, kept, "Clipboard")) SysBeep(1);
  GoToText();
}

namespace {

// Some commands work backwards while Shift is held, and have one key for both ways.
bool TakeWithoutShift(const EventRecord& key) {
  // A key that the menus know with Shift is left to them. Otherwise its command is looked up with
  // a copy that lacks Shift, while the event of the caller stays as it is. False lets the key go
  // on its usual way.
  if (!(key.modifiers & kShiftModifier) || IsMenuKey(key)) return false;
  EventRecord plain = key;
  plain.modifiers = static_cast<uint16_t>(plain.modifiers & ~kShiftModifier);
  const int32_t command = MenuEvent(&plain);
  if (command != 0) DesignMenuCommand(command);
  return command != 0;
}

}  // namespace

// What is typed there has its own Edit menu.
bool MethodEditor::IsForSearchField(int32_t command) {
  return EditCommandOf(command) != 0 && Context().form &&
         DialogNameEquals(Context().form->GetEditedVariable(), kSearchField);
}

// With Ctrl a digit takes what the clipboard of its number holds, and with Shift fills it. Return
// searches for what stands in the search field.
bool MethodEditor::TakeShortcut(const EventRecord& key) {
  if (static_cast<uint8_t>(key.message) == kReturnCharacter &&
      DialogNameEquals(Context().form->GetEditedVariable(), kSearchField)) {
    SearchForField();
    return true;
  }
  // Key codes of 1 to 9, and of those on the keypad.
  constexpr uint8_t kDigits[] = {18, 19, 20, 21, 23, 22, 26, 28, 25,
                                 83, 84, 85, 86, 87, 88, 89, 91, 92};
  constexpr uint16_t kCtrl = kCommandModifier | kControlModifier;
  // The low byte of a key's message is the character, the next one the key code.
  const auto code = static_cast<uint8_t>(key.message >> 8);
  const auto* digit = std::ranges::find(kDigits, code);
  // Command or Control will do; with Option the key isn't taken.
  if (!(key.modifiers & kCtrl) || (key.modifiers & kOptionModifier)) return false;
  if (digit == std::end(kDigits)) return TakeWithoutShift(key);
  // The table holds nine keys of the upper row and then nine of the keypad, so the remainder
  // brings both to one clipboard: 85 stands at index 11, and 11 % 9 is 2, which is also the index
  // of 20.
  PressClipboard(static_cast<int32_t>(digit - kDigits) % kShownClipboards,
                 (key.modifiers & kShiftModifier) != 0);
  return true;
}

void MethodEditor::PopUpMacros() {
  const OwnedMenu menu(NewMenu(kToolMenu, PStr<31>()));
  FillMacroMenu(menu.get());
  const int16_t item = PopUp(menu.get(), BelowObject(Context(), kMacros));
  if (item > 0) InsertMacro(fMethod.GetSelection(), MacroOfMenuItem(item));
}

void MethodEditor::PopUpCopiedTexts() {
  const OwnedMenu menu(NewMenu(kToolMenu, PStr<31>()));
  FillCopiedTextsMenu(menu.get());
  if (CountMenuItems(menu.get()) == 0) return SysBeep(1);
  const int16_t item = PopUp(menu.get(), BelowObject(Context(), kCopied));
  if (item > 0) InsertCopiedText(item);
}

// By its place in the menu.
void MethodEditor::InsertCopiedText(int16_t item) {
  const std::vector<KeptText> texts = ListKeptTexts();
  // Items count from 1, texts from 0. isThere is tested before the text is fetched, so an item
  // beyond the list only beeps.
  const bool isThere = item > 0 && item <= std::ssize(texts);
  if (!isThere || !PasteText(fMethod, texts[static_cast<size_t>(item - 1)].code.For(fMethod.Home()),
                             "Clipboard"))
    SysBeep(1);
  GoToText();
}

// --- The search field ---

void MethodEditor::ShowSearches() {
  // gFindState outlives the window, so the field opens with the text last searched for and offers
  // the earlier ones.
  DefineDialogVariable(Context(), kSearchField, ChoiceOfTexts(gFindState.find, FindHistory()),
                       true);
}

// From the selection on, and then from the beginning.
void MethodEditor::SearchForField() {
  PStr<255> text;
  GetEditedText(kSearchField, text);
  if (text.IsEmpty()) return;
  AddToFindHistory(text);
  // FindNext is given no text, so gFindState must hold it before the call.
  gFindState.find = text.View();
  if (!FindNext(fMethod, CaretWay::kForward)) SysBeep(1);
}

}  // namespace zv
