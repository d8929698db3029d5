/*
 * Carries out the commands on the pages, sizes, resizing, timer and events of the form that a
 * statement runs in. Handlers look up the form or its entry first, and most do nothing when there
 * is none. Page commands only leave a request with the entry, while the size commands write to the
 * form's size rule and then raise the change count. InstallPageCommands ties the handlers to their
 * command numbers.
 */
#include "lang/commands/page_commands.h"

#include <algorithm>

#include "data/structure/tables.h"
#include "forms/runtime/entry/saisierec.h"
#include "lang/commands/form_windows.h"
#include "lang/commands/object_args.h"
#include "lang/commands/table_args.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "platform/base/clock.h"
#include "resources/lang/page_commands.h"
#include "shell/event_handlers.h"

namespace zv {
namespace {

constexpr int16_t kSizeError = 48, kNotAllowedError = -4;
// Also holds for negated sizes: the values from -32000 to 32000 fit the 16-bit fields of the size
// rule, so the casts lose nothing.
constexpr int32_t kLargestSize = 32000;
constexpr size_t kLongestName = 31;  // of objects

// Null both when the statement has no entry and when the entry's context is of another class, so
// callers must test the result.
saisierec* EntryOf(const CommandParams& params) {
  EntryHost* entry = StatementEntry(params);
  return entry ? dynamic_cast<saisierec*>(&entry->Context()) : nullptr;
}

// --- Pages. The form turns to them when the event is over. ---

void RequestPage(saisierec& entry, int32_t page) {
  // The inner maximum keeps the upper bound from falling below 1, which std::clamp requires. On a
  // form of 4 pages, 9 becomes 4 and -2 becomes 1.
  page = std::clamp(page, 1, std::max(entry.GetForm()->PageCount(), 1));
  // A request of 0 stands for none. Asking for the page already shown therefore cancels a request
  // made earlier in the same event.
  entry.pages.RequestPage(page == entry.GetCurrentPage() ? 0 : page);
}

void GoToPage(CommandParams& params) {
  if (saisierec* entry = EntryOf(params)) RequestPage(*entry, ArgLongint(params, 1));
}

template <int32_t kStep>
void TurnPage(CommandParams& params) {
  saisierec* entry = EntryOf(params);
  if (!entry) return;
  // Steps count from the pending request, if there is one. Two steps forward from page 1 within
  // one event ask for page 2 and then 3, although the current page is still 1.
  const int32_t asked = entry->pages.GetRequestedPage();
  RequestPage(*entry, (asked ? asked : entry->GetCurrentPage()) + kStep);
}

void GoToFirstPage(CommandParams& params) {
  if (saisierec* entry = EntryOf(params)) RequestPage(*entry, 1);
}

void GoToLastPage(CommandParams& params) {
  if (saisierec* entry = EntryOf(params)) RequestPage(*entry, entry->GetForm()->PageCount());
}

void TellPage(CommandParams& params) {
  const saisierec* entry = EntryOf(params);
  SetResultNumber(params, entry ? entry->GetCurrentPage() : 0);
}

// --- Size ---

bool IsSize(int32_t size) { return size >= 0 && size <= kLargestSize; }

void TellProperties(CommandParams& params) {
  // The table may be left out; n is the position of the form's name, and the results follow it.
  const auto [number, n] = ArgLeadingTable(params);
  const TableDefinition table = GetTable(number);
  const std::optional<FormShape> shape =
      table ? ShapeOfForm(table, ArgText(params, n)) : std::nullopt;
  // An unknown table or form leaves the caller's variables as they were.
  if (!shape) return;
  SetArgumentLongint(params, n + 1, shape->width);
  SetArgumentLongint(params, n + 2, shape->height);
  if (HasArg(params, n + 3)) SetArgumentLongint(params, n + 3, shape->pages);
  if (HasArg(params, n + 4)) SetArgumentBoolean(params, n + 4, shape->hasFixedWidth);
  if (HasArg(params, n + 5)) SetArgumentBoolean(params, n + 5, shape->hasFixedHeight);
  if (HasArg(params, n + 6)) SetVariableArgumentString(params, n + 6, shape->title.View());
}

// Either a size, or what stands around an object or, with the star, around all objects.
void SetSize(CommandParams& params) {
  VFormContext* form = StatementForm(params);
  if (!form || !form->GetForm()) return;
  // A third argument other than the star means that the first one names an object, which moves the
  // two sizes to positions 2 and 3.
  const bool namesObject = HasArg(params, 3) && !HasStar(params, 3);
  const int first = namesObject ? 2 : 1;
  const int32_t width = ArgLongint(params, first), height = ArgLongint(params, first + 1);
  const PView object = namesObject ? ArgText(params, 1) : PView();
  // Everything is checked before the rule is touched, so a refused call changes nothing.
  if (!IsSize(width) || !IsSize(height) ||
      (namesObject && (object.empty() || object.size() > kLongestName)))
    return RaiseError(params, kSizeError);
  // The sign tells the two meanings apart in the same fields: 300 and 200 alone are stored as they
  // are, as a size, while 10 and 20 with the star become -10 and -20, space around the objects.
  const int sign = namesObject || HasStar(params, 3) ? -1 : 1;
  FormSizeRule& rule = form->GetForm()->size;
  rule.sizeObject = object;
  rule.horizontal = static_cast<int16_t>(sign * width);
  rule.vertical = static_cast<int16_t>(sign * height);
  form->IncrementChangeCount();
}

// The member pointers choose the direction, so that widths and heights share one body and the same
// checks.
template <bool FormSizeRule::*kIsFixed, int16_t FormSizeRule::*kMinimum,
          int16_t FormSizeRule::*kMaximum>
void SetResizing(CommandParams& params) {
  VFormContext* form = StatementForm(params);
  if (!form || !form->GetForm()) return;
  const bool hasMinimum = HasArg(params, 2), hasMaximum = HasArg(params, 3);
  // A bound left out counts as 0 just to pass the check; it is not stored, and the rule keeps its
  // earlier bound.
  const int32_t minimum = hasMinimum ? ArgLongint(params, 2) : 0;
  const int32_t maximum = hasMaximum ? ArgLongint(params, 3) : 0;
  if (!IsSize(minimum) || !IsSize(maximum)) return RaiseError(params, kSizeError);
  FormSizeRule& rule = form->GetForm()->size;
  // The argument says whether the form may be resized, the field whether it is fixed, hence the
  // negation.
  rule.*kIsFixed = !ArgBoolean(params, 1);
  if (hasMinimum) rule.*kMinimum = static_cast<int16_t>(minimum);
  if (hasMaximum) rule.*kMaximum = static_cast<int16_t>(maximum);
  form->IncrementChangeCount();
}

// --- The rest ---

void TellTable(CommandParams& params) {
  const TableDefinition table = StatementTable(params);
  ZvPointer pointer{};
  // Without a table the pointer is marked as one to a variable and no table number is filled in.
  pointer.isVariable = !table;
  pointer.element = -1;
  if (table) pointer.field.table = table->number;
  params.result = PointerValue(pointer);
}

void SetTimer(CommandParams& params) {
  if (saisierec* entry = EntryOf(params)) entry->idle.SetTimer(ArgLongint(params, 1), TickCount());
}

// What was entered is refused: the entry stays open on its record. A field that is named gets the
// focus, and asks for its value again.
void OverrideEvent(CommandParams& params) {
  // Having no form is an error, but a form without an entry is passed over silently.
  if (!StatementForm(params)) return RaiseError(params, kNotAllowedError);
  saisierec* entry = EntryOf(params);
  if (!entry) return;
  entry->entryRejected = true;
  if (!HasArg(params, 1)) return;
  const ObjectDesignation named = ArgObjects(params);
  // Only a field sets the table and field to go to; the named objects are handed to the entry
  // whatever their kind.
  if (named.data && named.data->kind == Designation::kField) {
    entry->gotoFieldTable = named.data->field.table;
    entry->gotoField = named.data->field.field;
  }
  entry->SetTargetObjectRef(named.objects);
}

void TellDoubleClick(CommandParams& params) { SetResultBoolean(params, WasDoubleClick()); }
void TellMenuClick(CommandParams& params) { SetResultBoolean(params, WasContextualMenuClick()); }

}  // namespace

void InstallPageCommands() {
  RegisterCommand(kGoToPageCommand, GoToPage);
  RegisterCommand(kNextPageCommand, TurnPage<1>);
  RegisterCommand(kPreviousPageCommand, TurnPage<-1>);
  RegisterCommand(kFirstPageCommand, GoToFirstPage);
  RegisterCommand(kLastPageCommand, GoToLastPage);
  RegisterCommand(kCurrentPageCommand, TellPage);
  RegisterCommand(kGetFormPropertiesCommand, TellProperties);
  RegisterCommand(kSetFormSizeCommand, SetSize);
  RegisterCommand(kSetHorizontalResizingCommand,
                  SetResizing<&FormSizeRule::hasFixedWidth, &FormSizeRule::minimumWidth,
                              &FormSizeRule::maximumWidth>);
  RegisterCommand(kSetVerticalResizingCommand,
                  SetResizing<&FormSizeRule::hasFixedHeight, &FormSizeRule::minimumHeight,
                              &FormSizeRule::maximumHeight>);
  RegisterCommand(kCurrentTablePointerCommand, TellTable);
  RegisterCommand(kSetFormTimerCommand, SetTimer);
  RegisterCommand(kOverrideFormEventCommand, OverrideEvent);
  RegisterCommand(kDoubleClickedCommand, TellDoubleClick);
  RegisterCommand(kMenuClickedCommand, TellMenuClick);
}

}  // namespace zv
