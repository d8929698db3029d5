#include "lang/commands/form_commands.h"

#include "forms/model/runtime/form_context.h"
#include "forms/runtime/list/list_context.h"
#include "lang/commands/object_args.h"
#include "lang/interp/run/command_args.h"
#include "resources/lang/form_commands.h"

namespace zv {
namespace {

void SetScrollBars(CommandParams& params) {
  const ObjectDesignation named = ArgObjects(params);
  const bool horizontal = ArgBoolean(params, named.next);
  const bool vertical = ArgBoolean(params, named.next + 1);
  ForEachMatchingFormObject(StatementForm(params), *named.objects, [&](VFormObject& object, bool) {
    object.SetScrollBars(horizontal, vertical);
  });
}

void GoToObject(CommandParams& params) {
  const ObjectDesignation named = ArgObjects(params);
  const int32_t element = HasArg(params, named.next) ? ArgLongint(params, named.next) : -1;
  if (EntryHost* entry = StatementEntry(params))
    entry->SetTargetObjectRefAt(named.objects, element);
}

void DisplayedLineNumber(CommandParams& params) {
  const bool isRow = params.statementContext && params.statementContext->formEvent == kEventRow;
  VFormContext* form = isRow ? StatementForm(params) : nullptr;
  ListHost* list = form ? form->AsFormListContext() : nullptr;
  SetResultNumber(params, list ? list->GetDrawingRow() + 1 : 0);
}

void ScrollToLine(CommandParams& params) {
  const ObjectDesignation named = ArgObjects(params);
  const int n = named.next;
  const bool hasLine = HasArg(params, n) && !HasStar(params, n);
  const int32_t line = hasLine ? ArgLongint(params, n) : -1;
  const bool onTop = HasStar(params, hasLine ? n + 1 : n);
  if (!StatementEntry(params)) return;
  auto* list = dynamic_cast<VFormListContext*>(StatementForm(params));
  if (list && list->RefDesignatesTable(*named.objects))
    return list->SetListScrollRequest(line, onTop);
  ForEachMatchingFormObject(StatementForm(params), *named.objects, [&](VFormObject& object, bool) {
    object.ScrollToElement(line, onTop, named.objects.get());
  });
}

}  // namespace

void InstallFormCommands() {
  RegisterCommand(kSetScrollBarsCommand, SetScrollBars);
  RegisterCommand(kGoToObjectCommand, GoToObject);
  RegisterCommand(kDisplayedLineNumberCommand, DisplayedLineNumber);
  RegisterCommand(kScrollToLineCommand, ScrollToLine);
}

}  // namespace zv
