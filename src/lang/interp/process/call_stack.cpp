/*
 * Keeps the running code of a process as a chain of entries, linked from the innermost outwards.
 * The free functions at the end find the stack of the current process and hand over to the class;
 * without a stack they do nothing, or answer null or 0. A piece of code is pushed, entered with
 * its context and locals, left and popped, in that order. The locals stored in the innermost entry
 * can be out of date, so callers pass the current ones along, and they are stored when PushEntry
 * covers that entry.
 */
#include "lang/interp/process/call_stack.h"

#include <algorithm>

#include "lang/interp/process/task_user.h"
#include "toolbox/core/compiled_variables.h"

namespace zv {
namespace {

// Null where calls are not noted.
AStack* CurrentStack() {
  TaskUser* user = CurrentTaskUser();
  return user && !gCompiledVariables.AreUsed() ? user->callStack.get() : nullptr;
}

// Needs no null check as long as it is called after CurrentStack has answered a stack, which
// proves that there is a current user.
VZvVariables* CurrentLocals() { return CurrentTaskUser()->localVariables; }

bool InProgramDialog() {
  const TaskUser* user = CurrentTaskUser();
  return user && user->dialogContextEntered;
}

template <class Descriptor>
void Push(Descriptor descriptor) {
  if (AStack* stack = CurrentStack()) {
    stack->Push(std::make_unique<Descriptor>(std::move(descriptor)), CurrentLocals());
  }
}

}  // namespace

int32_t AStack::GetCount() const {
  int32_t count = 0;
  for (const StackEntry* entry = fTop; entry; entry = entry->outer) ++count;
  return count;
}

// Entries of PushMethod and Call carry only a method number until this makes their descriptor. The
// id that Enter noted is handed on here, because there was no descriptor to take it then.
void AStack::Resolve(StackEntry& entry) {
  if (!entry.descriptor) {
    entry.descriptor = std::make_unique<AProcDesc>(AProcDesc::OfMethod(entry.method));
    if (entry.codeId != 0) entry.descriptor->SetId(entry.codeId);
  }
  entry.descriptor->Resolve();
}

const StackEntry* AStack::GetEntry(int32_t index) {
  // Indexes count from the outermost entry, but the links run from the innermost. With 3 entries,
  // index 0 means 2 steps outwards; index 3 gives -1 and so null.
  int32_t further = GetCount() - 1 - index;
  if (index < 0 || further < 0) return nullptr;
  StackEntry* entry = fTop;
  while (further-- > 0) entry = entry->outer;
  Resolve(*entry);
  return entry;
}

const StackEntry* AStack::FindEntry(const void* context) {
  StackEntry* found = nullptr;
  // The walk goes on after a match, so that the hit farthest out wins when several entries share a
  // context.
  for (StackEntry* entry = fTop; entry; entry = entry->outer)
    if (entry->context == context) found = entry;
  if (found) Resolve(*found);
  return found;
}

void AStack::Push(std::unique_ptr<ACodeDesc> descriptor, VZvVariables* currentLocals) {
  PushEntry(currentLocals).descriptor = std::move(descriptor);
}

void AStack::PushMethod(int16_t method, VZvVariables* currentLocals) {
  PushEntry(currentLocals).method = method;
}

StackEntry& AStack::PushEntry(VZvVariables* currentLocals) {
  // The covered entry must keep its locals now: from here on LocalsOfContext and LocalsOfCall read
  // them from the entry. Each entry is allocated on its own, so the links stay good when the
  // vector grows.
  if (fTop) fTop->locals = currentLocals;
  StackEntry& entry = *fPushed.emplace_back(std::make_unique<StackEntry>());
  entry.outer = std::exchange(fTop, &entry);
  return entry;
}

// The innermost entry must be one that PushEntry made, since the last owned entry is destroyed
// along with it. Entries linked by Call leave through Return.
void AStack::Pop() {
  if (!fTop) return;
  fTop = fTop->outer;
  fPushed.pop_back();
}

void AStack::Enter(const void* context, int16_t codeId, VZvVariables* locals) {
  if (!fTop) return;
  fTop->context = context;
  // Without this, an entry that is entered again would keep the number of its earlier run.
  fTop->call = 0;
  fTop->locals = locals;
  fTop->codeId = codeId;
  if (fTop->descriptor) fTop->descriptor->SetId(codeId);
}

void AStack::Leave() {
  if (fTop) fTop->context = nullptr;
}

int32_t AStack::TopCall() {
  // The first number is 1, as 0 means none. Asking again answers the same number, and one that was
  // given is still answered after Leave.
  if (fTop && fTop->context && fTop->call == 0) fTop->call = ++fLastCall;
  return fTop ? fTop->call : 0;
}

VZvVariables* AStack::LocalsOfContext(const void* context, VZvVariables* currentLocals) {
  // The innermost entry comes first, even if one farther out has the same context, because its
  // stored locals may be stale.
  if (fTop && fTop->context == context) return currentLocals;
  const StackEntry* entry = FindEntry(context);
  return entry ? entry->locals : nullptr;
}

VZvVariables* AStack::LocalsOfCall(int32_t call, VZvVariables* currentLocals) const {
  const StackEntry* entry = fTop;
  while (entry && entry->call != call) entry = entry->outer;
  return !entry ? nullptr : entry == fTop ? currentLocals : entry->locals;
}

void AStack::NoteLowStackLevel(int32_t freeBytes) {
  if (freeBytes < 0) return;
  // The initial -1 has to be replaced, not compared, or the minimum would stay -1. Levels of 5000,
  // 3000 and 4000 leave 3000.
  fLowestLevel = fLowestLevel < 0 ? freeBytes : std::min(fLowestLevel, freeBytes);
}

void PushMethodDescriptor(int16_t method) {
  if (AStack* stack = CurrentStack())
    stack->PushMethod(InProgramDialog() ? int16_t{0} : method, CurrentLocals());
}
void PushNamedMethodDescriptor(PView method) { Push(AProcDesc(method)); }
void PushFormMethodDescriptor(const TableReference& table, int16_t form) {
  Push(ALayoutDesc(table, InProgramDialog() ? int16_t{0} : form));
}
void PushScriptDescriptor(const TableReference& table, int16_t form, int16_t codeId, PView object) {
  Push(AScriptDynaDesc(table, InProgramDialog() ? int16_t{0} : form, codeId, object));
}
void PushTableFormulaDescriptor(const TableReference& table) { Push(AFileFormulaDesc(table)); }
void PushDatabaseMethodDescriptor(int16_t method) { Push(ADBProcDesc(method)); }
void PushCallbackDescriptor() { Push(AExternalCallBackDesc()); }
void PushExpressionDescriptor() { Push(AExpressionDesc()); }

void PopCodeDescriptor() {
  if (AStack* stack = CurrentStack()) stack->Pop();
}

void EnterStackFrame(const void* context, int16_t codeId) {
  AStack* stack = CurrentStack();
  if (stack) stack->Enter(context, codeId, CurrentLocals());
}

void LeaveStackFrame() {
  if (AStack* stack = CurrentStack()) stack->Leave();
}

const StackEntry* FindStackEntryByContext(const void* context) {
  AStack* stack = CurrentStack();
  return stack ? stack->FindEntry(context) : nullptr;
}

VZvVariables* GetContextLocals(const void* context) {
  AStack* stack = CurrentStack();
  return stack ? stack->LocalsOfContext(context, CurrentLocals()) : nullptr;
}

VZvVariables* GetFrameLocals(int32_t call) {
  AStack* stack = CurrentStack();
  return stack ? stack->LocalsOfCall(call, CurrentLocals()) : nullptr;
}

int32_t GetTopFrameSerial() {
  AStack* stack = CurrentStack();
  return stack ? stack->TopCall() : 0;
}

void NoteLowStackLevel(int32_t freeBytes) {
  if (AStack* stack = CurrentStack()) stack->NoteLowStackLevel(freeBytes);
}

}  // namespace zv
