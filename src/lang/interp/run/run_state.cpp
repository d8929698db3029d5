/*
 * Keeps, for each process, a pointer to the statement being run, as a chain: a RunState remembers
 * the pointer it finds, points it at its own statement, and puts the old one back when it ends.
 * Tokens with a slot are answered by the MethodFrame, which keeps the entries it has found and
 * looks a variable up by name when its slot is still empty. Other tokens are searched by name in
 * the table of their scope.
 */
#include "lang/interp/run/run_state.h"

#include <algorithm>

#include "data/structure/tables.h"
#include "net/link/process_status.h"

namespace zv {
namespace {

PerProcess<const StatementContext*> gCurrentStatement;

}  // namespace

const StatementContext* CurrentStatement() { return *gCurrentStatement; }

// The entries stay in their table and lose just their values, so the pointers kept by slot remain
// good for the next call.
void MethodFrame::Empty() {
  for (int32_t i = 0; i < fLocals->GetCount(); ++i) {
    VariableEntry& entry = fLocals->GetAt(i);
    entry.value = {};
    entry.flag = entry.typed = false;
    entry.changeStamp = 0;
  }
  loops.clear();
  parameters.slots.resize(1);
  parameters.slots[0] = {};
}

void MethodFrame::Forget() {
  std::ranges::fill(fEntries, nullptr);
  // Without this the next Find would see the old count and drop the slots again.
  fRemovals = gVariableRemovals;
}

VariableEntry* MethodFrame::LookUp(const CodeToken& token) const {
  VZvVariables* variables = token.code == kLocalScope     ? fLocals.get()
                            : token.code == kProcessScope ? fProcessVariables
                                                          : &InterprocessVariables();
  return variables ? variables->FindVariableEntry(*token.name) : nullptr;
}

RunState::RunState(const StatementContext& context, MethodFrame* frame)
    : statement(context),
      fCurrent(*gCurrentStatement),
      fBefore(fCurrent),
      fUser(CurrentTaskUser()),
      fFrame(frame),
      fError(PendingRuntimeError()) {
  MakeCurrent();
}

RunState::RunState(const RunState& caller, MethodFrame& frame)
    : statement(caller.statement),
      fCurrent(caller.fCurrent),
      fBefore(fCurrent),
      fUser(caller.fUser),
      fFrame(&frame),
      fError(caller.fError) {
  // The copy still points to the caller's parameters and object; the called method must see the
  // parameters of its own frame.
  statement.parameters = &frame.parameters;
  statement.object = nullptr;
  MakeCurrent();
}

// Relies on RunStates ending in the reverse order of their beginning.
RunState::~RunState() { fCurrent = fBefore; }

TableDefinition StatementContext::Table() const {
  return records ? records->Definition() : GetTable(table);
}

TableDefinition RunState::Table() const { return statement.Table(); }

VariableEntry* RunState::FindByName(const CodeToken& token) {
  VZvVariables* variables = GetVariablesOfScope(token.code);
  return variables ? variables->FindVariableEntry(*token.name) : nullptr;
}

VariableEntry* RunState::Make(const CodeToken& token) {
  VZvVariables* variables = GetVariablesOfScope(token.code);
  return variables ? variables->CreateVariable(*token.name) : nullptr;
}

}  // namespace zv
