/*
 * Handlers for commands that work on the form of the running statement: scroll bars, focus,
 * scrolling, the number of the row being drawn, spelling, and a property of a stored form. Those
 * that name objects first call ArgObjects, whose `next` tells where the remaining arguments start,
 * and then reach the form or its entry through the statement. Most of their results lie in the
 * form itself; the others come back as a number, in a variable argument or in OK.
 */
#include "lang/commands/form_commands.h"

#include <optional>

#include "data/structure/form_reference.h"
#include "data/structure/tables.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/runtime/form_context.h"
#include "forms/runtime/entry/browser_host.h"
#include "forms/runtime/list/list_context.h"
#include "lang/commands/object_args.h"
#include "lang/commands/table_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/interpreter_errors.h"
#include "lang/interp/run/target_args.h"
#include "resources/lang/form_commands.h"
#include "toolbox/controls/spelling/speller.h"
#include "toolbox/controls/spelling/spelling.h"

namespace zv {
namespace {

void SetScrollBars(CommandParams& params) {
  const ObjectDesignation named = ArgObjects(params);
  const bool horizontal = ArgBoolean(params, named.next);
  const bool vertical = ArgBoolean(params, named.next + 1);
  ForEachMatchingFormObject(StatementForm(params), *named.objects, [&](VFormObject& object, bool) {
    object.SetScrollBars(horizontal, vertical, named.objects.get());
  });
}

void GoToObject(CommandParams& params) {
  const ObjectDesignation named = ArgObjects(params);
  // Leaving the element out and passing -1 come to the same thing here.
  const int32_t element = HasArg(params, named.next) ? ArgLongint(params, named.next) : -1;
  if (EntryHost* entry = StatementEntry(params))
    entry->SetTargetObjectRefAt(named.objects, element);
}

void DisplayedLineNumber(CommandParams& params) {
  // Rows have a number only during the row event; in any other event, or outside a list, the
  // result is 0. Drawing row 0 gives 1.
  const bool isRow = params.statementContext && params.statementContext->formEvent == kEventRow;
  VFormContext* form = isRow ? StatementForm(params) : nullptr;
  ListHost* list = form ? form->AsFormListContext() : nullptr;
  SetResultNumber(params, list ? list->GetDrawingRow() + 1 : 0);
}

void ScrollToLine(CommandParams& params) {
  const ObjectDesignation named = ArgObjects(params);
  const int n = named.next;
  // The line may be left out with the star still given. With a star right behind the objects,
  // `line` stays -1 and the star is read at n; with 5 and a star, the star is read at n + 1.
  const bool hasLine = HasArg(params, n) && !HasStar(params, n);
  const int32_t line = hasLine ? ArgLongint(params, n) : -1;
  const bool onTop = HasStar(params, hasLine ? n + 1 : n);
  if (!StatementEntry(params)) return;
  auto* list = dynamic_cast<VFormListContext*>(StatementForm(params));
  // If the designation means the table of the list, the list itself takes the request and no
  // single object is scrolled.
  if (list && list->RefDesignatesTable(*named.objects))
    return list->SetListScrollRequest(line, onTop);
  ForEachMatchingFormObject(StatementForm(params), *named.objects, [&](VFormObject& object, bool) {
    object.ScrollToElement(line, onTop, named.objects.get());
  });
}

// Loads the form to look at it. None: there is no such form.
std::optional<bool> IsFormMirrored(int16_t table, PView name) {
  const TableDefinition definition = GetTable(table);
  // Position 0 covers a missing table as well as an unknown name.
  const int16_t position = definition ? FindTableFormByName(definition, name) : int16_t{0};
  if (position == 0) return {};
  FormReference reference;
  InitFormReference(reference, definition);
  SetFormReferenceFromList(reference, position);
  VFormContext form(definition, false);
  // A form that is found but does not load counts as not mirrored, which differs from none.
  return form.LoadForm(reference, false) && form.IsDirectionReversed();
}

void GetFormProperty(CommandParams& params) {
  constexpr int32_t kKeepsItsDirection = 0;
  const auto [table, next] = ArgLeadingTable(params);
  const auto isMirrored = IsFormMirrored(table, GetValueText80(ArgValue(params, next)));
  // With an unknown form or another selector the variable keeps its value and no error is raised.
  if (!isMirrored || ArgLongint(params, next + 1) != kKeepsItsDirection) return;
  const uint8_t type = GetArgumentType(params, next + 2);
  // An undefined variable is accepted too.
  if (type != kZvUndefined && type != kZvReal && type != kZvInteger && type != kZvLongint)
    return RaiseError(params, kIndexNotNumericError);
  // The answer is the opposite of mirrored: a mirrored form gives 0, one that keeps its direction
  // gives 1.
  SetArgumentLongint(params, next + 2, !*isMirrored);
}

// Of the text that is being edited at the screen, whose user has the dictionary.
void CheckSpellingOfFocus(CommandParams& params) {
  if (gBrowserHost.ShowsForms()) return;
  EntryHost* entry = StatementEntry(params);
  VFormObject* focus = entry ? entry->GetCurrentObject() : nullptr;
  if (VFrameTextEdit* editor = focus ? focus->GetEditFrame() : nullptr) CheckSpelling(*editor);
}

void ChooseSpellingLanguage(CommandParams& params) {
  // Without an argument no language is set and OK becomes false.
  SetOK(HasArg(params, 1) && SetSpellingLanguage(ArgLongint(params, 1)));
}

}  // namespace

void InstallFormCommands() {
  RegisterCommand(kFormPropertyCommand, GetFormProperty);
  RegisterCommand(kSetScrollBarsCommand, SetScrollBars);
  RegisterCommand(kGoToObjectCommand, GoToObject);
  RegisterCommand(kDisplayedLineNumberCommand, DisplayedLineNumber);
  RegisterCommand(kScrollToLineCommand, ScrollToLine);
  RegisterCommand(kCheckSpellingCommand, CheckSpellingOfFocus);
  RegisterCommand(kSetSpellingLanguageCommand, ChooseSpellingLanguage);
}

}  // namespace zv
