// The language of the database. Each call works by itself until the interpreter fills it.
#pragma once

#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "lang/values/value_ops.h"
#include "net/link/process_status.h"
#include "toolbox/core/processes.h"
#include "toolbox/core/pstring.h"
#include "toolbox/core/typed_value.h"

namespace zv {

struct TableField {
  int16_t table = 0, field = 0;
  auto operator<=>(const TableField&) const = default;
};

// What a formula names of the database.
struct FormulaNeeds {
  std::vector<TableField> fields;  // field 0: the table itself
  bool areAll = false;  // it looks at nothing else: it calls no methods, and only plain functions
  bool assigns = false;

  void Add(const FormulaNeeds& other) {
    fields.insert(fields.end(), other.fields.begin(), other.fields.end());
    areAll = areAll && other.areAll;
    assigns = assigns || other.assigns;
  }
};

// Reports take the number of a message and the error's code, show both to the user and leave the
// code in PendingRuntimeError. Default: no language, errors are only stored.
struct LanguageHost {
  static void Store(int16_t code) { PendingRuntimeError() = code; }

  void (*ReportError)(int16_t message, int16_t code) = [](int16_t, int16_t code) { Store(code); };
  void (*ReportErrorWithText)(int16_t message, int16_t code,
                              PView text) = [](int16_t, int16_t code, PView) { Store(code); };
  void (*ReportErrorCode)(int16_t code) = Store;
  // `record` below 0: none.
  void (*ReportDatabaseError)(int16_t message, int16_t code, int16_t table, int32_t record) =
      [](int16_t, int16_t code, int16_t, int32_t) { Store(code); };
  void (*ReportRecordAccessError)(int16_t message, int16_t code, int16_t table, int32_t record) =
      [](int16_t, int16_t code, int16_t, int32_t) { Store(code); };
  // Shown, but not stored.
  void (*ShowErrorText)(int16_t message, int16_t code) = [](int16_t, int16_t) {};
  void (*ShowErrorTextWithDetail)(int16_t message, int16_t code,
                                  PView detail) = [](int16_t, int16_t, PView) {};

  // A banner that stays until the user clicks it or it is removed. 0: it could not be made.
  // Removing one that is gone does nothing.
  int32_t (*PostNotification)(PView text, bool withSound) = [](PView, bool) { return 0; };
  void (*RemoveNotification)(int32_t notification) = [](int32_t) {};

  void (*SetOKVariable)() = [] {};  // OK := ProcessOK
  // A copy of its value; undefined when there is no such variable. Setting one makes it.
  OwnedValue (*GetVariable)(const VariableRef&) = [](const VariableRef&) { return OwnedValue(); };
  void (*SetVariable)(const VariableRef&, OwnedValue value) = [](const VariableRef&, OwnedValue) {};

  // A tokenised formula for many records, of which the table's current one counts. False:
  // PendingRuntimeError says why. The tokens outlive it.
  using RecordFormula = std::function<bool(int32_t record, TypedValue& result)>;
  RecordFormula (*PrepareFormula)(int16_t table, Handle formula) = [](int16_t, Handle) {
    return RecordFormula([](int32_t, TypedValue&) { return false; });
  };

  FormulaNeeds (*NeedsOfFormula)(int16_t table, Handle formula) = [](int16_t, Handle) {
    return FormulaNeeds();
  };
  int16_t (*FindProjectMethod)(PView name) = [](PView) -> int16_t { return 0; };  // 0: none
  bool (*MayRunMethod)(int16_t method) = [](int16_t) { return true; };  // by its owner group
  bool (*IsRunningMethod)() = [] { return false; };
  void (*RunMethod)(int16_t method,
                    std::span<TypedValue> parameters) = [](int16_t, std::span<TypedValue>) {};
  PStr<31> (*MethodName)(int16_t method) = [](int16_t) { return PStr<31>(); };

  // Answers the new process once it has reported that it runs; 0: it doesn't.
  ProcessNumber (*StartProcess)(void (*main)(), PView name) = [](void (*)(), PView) { return 0; };
  void (*ReportStart)(bool isRunning) = [](bool) {};  // from the new process
  // Compiled code makes and releases the variables of the running process. False: it could not.
  bool (*StartCompiledProcess)() = [] { return true; };
  void (*EndCompiledProcess)() = [] {};
};
inline constinit LanguageHost gLanguageHost;

}  // namespace zv
