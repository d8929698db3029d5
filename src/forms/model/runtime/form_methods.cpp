/*
 * Runs the methods of a form for an event. DispatchFormEvent goes through the objects first, then
 * the table's method and then the form's, while ExecuteObjectsEvent and ExecuteObjectsInBand run
 * only those of chosen objects. Each dispatch begins by clearing FormEventStopped, which a method
 * may set to spare the objects that follow. Subforms are handled by a context of their own for the
 * rows, which goes through the same dispatch again.
 */
#include "data/structure/structure_prefs.h"
#include "data/structure/tables.h"
#include "forms/model/records/form_lookup.h"
#include "forms/model/runtime/button_tracking.h"
#include "forms/model/runtime/form_context.h"
#include "lang/interp/process/call_stack.h"
#include "lang/interp/process/debugger_host.h"
#include "net/link/keep_alive.h"
#include "shell/base/debug_log.h"
#include "shell/dialogs.h"

namespace zv {
namespace {

bool RunsTableMethods() {
  // Without preferences no table method runs.
  const StructurePrefs* prefs = GetStructurePrefs();
  return prefs && prefs->runsTableMethods;
}

// Most methods of buttons ask no event what it is: neither paper nor a row that is drawn has been
// clicked. Those that ask may hide or name the button in each row. On paper only picture buttons
// show what their methods set; the others would take its event for a click.
bool WaitsForClick(VFormObject& object, bool isOnPaper) {
  const ActiveObjectRecord* active = AsActiveRecord(&object.GetRecord());
  const DisplayType type = active ? active->displayType : kEntryDisplay;
  const bool isButton = IsMomentaryControl(object) || type == kButtonGridDisplay;
  if (!isButton && type != kPictureButtonDisplay) return false;
  // On paper a button waits even if its method asks for the event; a picture button waits only if
  // it doesn't ask, on paper as well as on screen.
  return (isButton && isOnPaper) || !object.AsksForEvent();
}

}  // namespace

TableReference VFormContext::GetTableReference() const {
  // A table with number 0 is looked for as a subtable: the reference then names the field that
  // holds it in its owner, one level deeper. An empty reference means a program form, no table or
  // no owner.
  if (!fTable || fSource == FormSource::kProgram) return {};
  if (fTable->number != 0) return ReferenceToTable(fTable->number);
  const SubtablePlace place = FindFieldInSubtables(fTable);
  if (!place.owner) return {};
  TableReference reference = MakeFieldReference(place.owner->definition, place.field);
  ++reference.depth;
  return reference;
}

bool VFormContext::DispatchFormEvent(int32_t event, bool skipTableMethod) {
  const bool isDialog = GetDialogContext() != nullptr;
  if (!isDialog) PollServer();
  FormEventStopped() = false;
  // False tells the caller that nothing ran: the form has no objects, or didn't ask for the event.
  // In the second case the objects aren't asked either.
  if (CurrentChain().IsEmpty() || !FormHasEventEnabled(fForm.get(), event)) return false;

  const FormEventScope scope(*this);
  const int32_t effective = FormEventEnabled(*fForm, event).effective;
  // The objects get the event as it came, since each has its own mask. If the form asks only for
  // clicks, a double click goes to them as 13 and to the form's method as 4.
  DispatchToObjects(event, skipTableMethod);
  RecordBuffer* buffer = fTableContext ? fTableContext->GetRecordBuffer() : nullptr;
  // Stands between the objects' methods and those of the table and the form, so only the objects'
  // run before the bits are cleared.
  if (!isDialog && buffer) ClearFormChangeBits(*buffer);
  if (!skipTableMethod && !fIsListForm) ExecuteTableMethod(effective);
  // FormEventStopped isn't asked here: a method that stops the walk spares the remaining objects,
  // but not the table's and the form's methods.
  ExecuteFormMethod(effective);
  gDebugger.CloseTraceWindow();
  return true;
}

void VFormContext::DispatchToObjects(int32_t event, bool skipTableMethod) {
  ForEachObject([&](VFormObject& object) {
    // True ends the walk, false goes on to the next object.
    if (FormEventStopped()) return true;
    if (const SubformRecord* subform = AsSubformRecord(&object.GetRecord())) {
      DispatchToSubrecords(*subform, event, skipTableMethod);
    } else {
      object.RunObjectMethod(event);
    }
    return false;
  });
}

// The methods of a subform run for each subrecord in turn, which is the current one meanwhile.
void VFormContext::DispatchToSubrecords(const SubformRecord& subform, int32_t event,
                                        bool skipTableMethod) {
  // Without a source above 0 there is no subtable, so nothing runs for the subform.
  const TableDefinition subtable =
      subform.source > 0 ? GetSubformTable(subform, fTable) : TableDefinition();
  const SubtablePlace place = subtable ? FindFieldInSubtables(subtable) : SubtablePlace();
  const Subrecords* subrecords = place.owner ? GetSubrecordsAt(place) : nullptr;
  if (!subrecords) return;

  VFormContext rows(*this, subtable);
  if (!rows.LoadForm(GetSubformForm(subform, subtable), true)) return;
  // The size is read anew in each round, because the selection may change. A stop from a row's
  // method ends the rows here and then the walk through the outer objects.
  for (size_t n = 0; n < subrecords->selection.size() && !FormEventStopped(); ++n) {
    SetCurrentSubrecord(place, subrecords->selection[n]);
    rows.DispatchFormEvent(event, skipTableMethod);
    subrecords = GetSubrecordsAt(place);  // a method may have loaded another record
    if (!subrecords) return;
  }
  // Once the rows are done, no subrecord is the current one.
  SetCurrentSubrecord(place, nullptr);
}

std::string VFormContext::DescribeForLog(int32_t event) const {
  return "[" + std::to_string(fTableNumber) + "]" + std::string(fFormName.View()) +
         "; event: " + NameOfFormEvent(event);
}

void VFormContext::ExecuteFormMethod(int32_t event, MethodParameters* parameters) {
  if (fFormMethodId == 0) return;
  // The descriptor is on the stack just while the method runs, so each push needs its pop.
  PushFormMethodDescriptor(GetTableReference(), fFormId);
  const LoggedCall logged(gDebugLogIsOn, "form",
                          gDebugLogIsOn ? DescribeForLog(event) : std::string());
  RunMethod(fFormMethod, MakeStatement(event, parameters));
  PopCodeDescriptor();
}

void VFormContext::ExecuteTableMethod(int32_t event, MethodParameters* parameters) {
  if (!fTableMethod || GetDialogContext() || !RunsTableMethods()) return;
  PushTableFormulaDescriptor(GetTableReference());
  RunMethod(fTableMethod, MakeStatement(event, parameters));
  PopCodeDescriptor();
}

// The event is cut to eight bits, which is enough for the form events, whose highest is 45.
StatementContext VFormContext::MakeStatement(int32_t event, MethodParameters* parameters) {
  return {.records = fTableContext.get(),
          .table = fTableNumber,
          .form = this,
          .formEvent = static_cast<uint8_t>(event),
          .parameters = SlotsOf(parameters)};
}

void VFormContext::ExecuteObjectsEvent(int32_t event, int32_t filter) {
  RunObjectMethods(event, [=](VFormObject& object) {
    // Loading reaches buttons too; for other events, those that wait for a click are passed over.
    if (event != kEventLoad && WaitsForClick(object, false)) return false;
    return object.MatchesAreaFilter(filter);
  });
}

void VFormContext::ExecuteObjectsInBand(int32_t event, int32_t top, int32_t bottom,
                                        const std::function<void()>& begins) {
  RunObjectMethods(event, [&](VFormObject& object) {
    if (event != kEventLoad && WaitsForClick(object, true)) return false;
    const Rect& bounds = object.GetStoredRect();
    // Both edges belong to the band: an object from 10 to 20 counts for a band from 20 to 40.
    const bool isInBand = bounds.top <= bottom && bounds.bottom >= top;
    // Called before the method of each object in the band, so it can come several times for one
    // band and not at all for an empty one.
    if (isInBand) begins();
    return isInBand;
  });
}

// Unlike DispatchFormEvent, this neither asks the form's mask nor enters the rows of subforms, and
// runs no table or form method.
void VFormContext::RunObjectMethods(int32_t event, const std::function<bool(VFormObject&)>& takes) {
  PollServer();
  FormEventStopped() = false;
  const FormEventScope scope(*this);
  for (FormObjectRecord& record : CurrentChain()) {
    if (FormEventStopped()) return;
    VFormObject* object = ObjectOf(&record);
    if (object && takes(*object)) object->RunObjectMethod(event);
  }
}

VZvVariables* VFormContext::GetVariableTable(uint8_t scope) {
  if (scope == kInterprocessScope) return &InterprocessVariables();
  if (scope == kLocalScope) return fProcess ? fProcess->localVariables : nullptr;
  if (scope != kProcessScope) return nullptr;
  // A dialog's own variables go before those of the process. Null means an unknown scope, or that
  // there is no process to take them from.
  if (DialogContext* dialog = GetDialogContext()) return dialog->variables.get();
  if (!fProcess) return nullptr;
  // While a dialog's variables stand in their place, the process's own are kept beside them.
  const Counted<VZvVariables>& saved = fProcess->savedProcessVariables;
  return saved ? saved.get() : fProcess->processVariables.get();
}

}  // namespace zv
