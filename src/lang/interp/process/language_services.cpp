/*
 * Connects the rooms below with the language by filling the entries of gLanguageHost.
 * InstallLanguageServices assigns them in groups (reports, variables, methods, processes) and
 * registers ReadArrayRule as a step for the opening of a database. Methods are passed around as
 * numbers that count from 1 in ProjectMethods, and a number outside that list is answered as no
 * method. OK and ERROR are both written through one helper that addresses them by name among the
 * variables of the process.
 */
#include "lang/interp/process/language_services.h"

#include "data/structure/method_list.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/notifications.h"
#include "lang/interp/process/process_start.h"
#include "lang/interp/process/variable_ref.h"
#include "net/link/database_steps.h"
#include "net/link/language_host.h"
#include "net/link/user_host.h"
#include "net/protocol/resource_types.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

void InstallReports() {
  gLanguageHost.ReportError = ReportError;
  gLanguageHost.ReportErrorWithText = ReportErrorWithText;
  gLanguageHost.ReportErrorCode = ReportErrorCode;
  gLanguageHost.ReportDatabaseError = ReportDatabaseError;
  gLanguageHost.ReportRecordAccessError = ReportRecordAccessError;
  gLanguageHost.ShowErrorText = ShowErrorText;
  gLanguageHost.ShowErrorTextWithDetail = ShowErrorTextWithDetail;
  gLanguageHost.PostNotification = PostNotification;
  gLanguageHost.RemoveNotification = [](int32_t notification) { RemoveNotification(notification); };
}

// Works on its own copy of the reference, as the parameter is const. The result is taken before
// ResetValueForRef, while `value` still holds what was fetched.
OwnedValue CopyOfVariable(const VariableRef& variable) {
  VariableRef reference = variable;
  TypedValue value;
  GetParameterValueOfRef(reference, value);
  OwnedValue copy = OwnedValue::CopyOf(value);
  ResetValueForRef(reference, value);
  return copy;
}

void InstallVariables() {
  gLanguageHost.SetOKVariable = SetOKVariable;
  gLanguageHost.GetVariable = CopyOfVariable;
  gLanguageHost.SetVariable = [](const VariableRef& variable, OwnedValue value) {
    VariableRef reference = variable;
    SetParameterValueOfRef(reference, std::move(value));
  };
}

// With three methods, 1 to 3 give a record, while 0, negative numbers and 4 give null.
const MethodRecord* MethodAt(int16_t method) {
  const std::span<const MethodRecord> methods = ProjectMethods();
  return method > 0 && method <= std::ssize(methods) ? &methods[method - 1] : nullptr;
}

void InstallMethods() {
  gLanguageHost.FindProjectMethod = [](PView name) {
    return FindProjectMethodByName(name, MethodsFound::kAll);
  };
  gLanguageHost.MethodName = [](int16_t method) {
    const MethodRecord* record = MethodAt(method);
    return record ? record->name : PStr<31>();
  };
  // A number without a method answers false, so the group is looked up only for a record that
  // exists.
  gLanguageHost.MayRunMethod = [](int16_t method) {
    const MethodRecord* record = MethodAt(method);
    return record && gUserHost.BelongsToGroup(record->ownerGroup);
  };
}

void InstallProcesses() {
  gLanguageHost.StartProcess = [](void (*main)(), PView name) {
    return StartProcess({.main = main, .name = name, .waits = true});
  };
  // The outcome is stored before `awaited` is cleared, so that code which sees the flag drop finds
  // `startFailed` already set.
  gLanguageHost.ReportStart = [](bool isRunning) {
    TaskUser* user = CurrentTaskUser();
    if (!user) return;
    user->startFailed = !isRunning;
    user->awaited = false;
  };
}

// Answers true even when the settings are absent or shorter than StructurePrefs. The rule for
// elements then stays as it was. Checking the size keeps the read within the resource.
bool ReadArrayRule() {
  const Handle prefs = gStructure.GetResource(kStructureType, 0);
  if (prefs && GetHandleSize(prefs) >= Size{sizeof(StructurePrefs)})
    SetLenientElementAccess(!HPtr<StructurePrefs>(prefs)->ChecksArrays());
  return true;
}

void SetSystemVariable(const char* name, int16_t number) {
  VariableRef variable{.name = name, .scope = kProcessScope};
  SetVariableRefLongint(variable, number);
}

}  // namespace

void InstallLanguageServices() {
  InstallReports();
  InstallVariables();
  InstallMethods();
  InstallProcesses();
  AtDatabaseOpen(kReadStructureSettings, ReadArrayRule);
}

void SetOKVariable() { SetSystemVariable("OK", ProcessOK()); }
void SetERRORVariable(int16_t code) { SetSystemVariable("ERROR", code); }

}  // namespace zv
