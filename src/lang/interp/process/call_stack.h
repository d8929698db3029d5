// The code that a process is running, innermost last: for the local variables of each call, for
// error messages and for the debugger.
#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "lang/interp/process/code_descriptor.h"
#include "lang/interp/process/variable_table.h"
#include "toolbox/core/object.h"
#include "toolbox/core/pstring.h"

namespace zv {

struct StackEntry {
  StackEntry* outer = nullptr;            // what called it
  std::unique_ptr<ACodeDesc> descriptor;  // of a project method: made when somebody asks
  int16_t method = 0, codeId = 0;
  // What the interpreter runs it in; null while it isn't running yet, or no longer.
  const void* context = nullptr;
  int32_t call = 0;  // names the call as long as the process lives; 0: see AStack::TopCall
  VZvVariables* locals = nullptr;
};

class AStack : public VObject {
 public:
  int32_t GetCount() const;
  // From 0, the outermost; its descriptor has been resolved. Null when there is none. Good until
  // the stack changes.
  const StackEntry* GetEntry(int32_t index);
  const StackEntry* FindEntry(const void* context);  // the outermost one with this context

  void Push(std::unique_ptr<ACodeDesc> descriptor, VZvVariables* currentLocals);
  void PushMethod(int16_t method, VZvVariables* currentLocals);  // its number in the method list
  void Pop();
  void Enter(const void* context, int16_t codeId, VZvVariables* locals);
  void Leave();

  // For project methods that others call: the caller keeps the entry, and has filled it.
  void Call(StackEntry& entry, int16_t method) {
    entry.method = method;
    entry.call = 0;
    entry.outer = std::exchange(fTop, &entry);
  }
  void Return(StackEntry& entry) {
    fTop = entry.outer;
    if (entry.descriptor) [[unlikely]]
      entry.descriptor = nullptr;
  }

  // Null: there is no such call. `currentLocals` are those of the innermost one.
  VZvVariables* LocalsOfContext(const void* context, VZvVariables* currentLocals);
  VZvVariables* LocalsOfCall(int32_t call, VZvVariables* currentLocals) const;
  // A call that has been entered gets its number when somebody asks. 0: there is none.
  int32_t TopCall();

  void NoteLowStackLevel(int32_t freeBytes);
  int32_t LowestStackLevel() const { return fLowestLevel; }  // -1: not known

 private:
  StackEntry& PushEntry(VZvVariables* currentLocals);
  void Resolve(StackEntry& entry);

  StackEntry* fTop = nullptr;  // the innermost one
  std::vector<std::unique_ptr<StackEntry>> fPushed;
  int32_t fLastCall = 0;
  int32_t fLowestLevel = -1;
};

// The stack of the process that is worked for. Every push has its pop, also after an error.
// Databases that run compiled have no stack: nothing is pushed there. Within the program's own
// dialogs, methods and forms have no names.
void PushMethodDescriptor(int16_t method);  // its number in the method list
void PushNamedMethodDescriptor(PView method);
void PushFormMethodDescriptor(const TableReference& table, int16_t form);
void PushScriptDescriptor(const TableReference& table, int16_t form, int16_t codeId, PView object);
void PushTableFormulaDescriptor(const TableReference& table);
void PushDatabaseMethodDescriptor(int16_t method);
void PushCallbackDescriptor();
void PushExpressionDescriptor();
void PopCodeDescriptor();

// The interpreter starts and ends the lines of the innermost code.
void EnterStackFrame(const void* context, int16_t codeId);
void LeaveStackFrame();

const StackEntry* FindStackEntryByContext(const void* context);
VZvVariables* GetContextLocals(const void* context);
VZvVariables* GetFrameLocals(int32_t call);
int32_t GetTopFrameSerial();  // the innermost call; 0: none

void NoteLowStackLevel(int32_t freeBytes);

}  // namespace zv
