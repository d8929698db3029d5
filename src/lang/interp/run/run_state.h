// What running code holds on to: the statement that commands see, and the variables it has found.
#pragma once

#include <vector>

#include "lang/interp/process/task_user.h"
#include "lang/interp/run/method_runner.h"
#include "lang/interp/run/prepared_code.h"

namespace zv {

// A counted loop, or the head of another one, that the method is in.
struct OpenLoop {
  int32_t line = 0;                    // to go back to
  const CodeToken* counter = nullptr;  // of a counted loop
  bool hasStarted = false;
  double step = 1, end = 0;
};

// The local variables of a call, and where those that its code names are. Frames are used again by
// later calls of the method: then their variables exist already, without a value.
class MethodFrame {
 public:
  explicit MethodFrame(int32_t slots) : fEntries(slots) {}

  VZvVariables& Locals() const { return *fLocals; }
  // At the beginning of every line: a dialog may have put other variables in place.
  void UseProcessVariables(VZvVariables* variables) {
    if (fProcessVariables == variables) return;
    fProcessVariables = variables;
    Forget();
  }

  // Null: there is no such variable.
  VariableEntry* Find(const CodeToken& token) {
    if (fRemovals != gVariableRemovals) Forget();
    VariableEntry*& entry = fEntries[token.slot];
    if (!entry) entry = LookUp(token);
    return entry;
  }

  // Before another call uses the frame.
  void Empty();

  std::vector<OpenLoop> loops;
  MethodParameters parameters;

 private:
  void Forget();
  VariableEntry* LookUp(const CodeToken& token) const;

  Counted<VZvVariables> fLocals = MakeCounted<VZvVariables>();
  VZvVariables* fProcessVariables = nullptr;
  std::vector<VariableEntry*> fEntries;  // by slot
  uint32_t fRemovals = gVariableRemovals;
};

// While it lives, CurrentStatement is the one that it holds.
class RunState {
 public:
  explicit RunState(const StatementContext& context, MethodFrame* frame = nullptr);
  // For a method that the code calls.
  RunState(const RunState& caller, MethodFrame& frame);
  ~RunState();
  RunState(const RunState&) = delete;
  RunState& operator=(const RunState&) = delete;

  // After code that may have left another one behind.
  void MakeCurrent() { fCurrent = &statement; }

  bool HasError() const { return fError != 0; }
  int16_t& Error() const { return fError; }
  TaskUser* User() const { return fUser; }
  MethodFrame* Frame() const { return fFrame; }
  // Whose fields need no table.
  TableDefinition Table() const;

  VariableEntry* Find(const CodeToken& token) const {
    return fFrame && token.slot >= 0 ? fFrame->Find(token) : FindByName(token);
  }
  VariableEntry* FindOrMake(const CodeToken& token) const {
    VariableEntry* entry = Find(token);
    return entry ? entry : Make(token);
  }

  StatementContext statement;

 private:
  static VariableEntry* FindByName(const CodeToken& token);
  static VariableEntry* Make(const CodeToken& token);

  const StatementContext*& fCurrent;  // of the process
  const StatementContext* const fBefore;
  TaskUser* const fUser;
  MethodFrame* const fFrame;
  int16_t& fError;
};

}  // namespace zv
