// The compiled methods of the open database, and the window in which they run. They come from its
// resources; include/zvcode.h says how these are made.
#pragma once

#include <memory>
#include <vector>

#include "lang/compiled/compiled_variables.h"
#include "lang/compiled/power_code.h"
#include "toolbox/core/processes.h"

namespace zv {

struct StoredHeader;

struct ParameterDescriptor {
  struct Type {
    uint8_t type = 0, capacity = 0;  // ZvType; the capacity of a string
  };
  Type result, further;
  std::vector<Type> parameters;
  Type Of(size_t number) const {  // from 1; 0 is the result
    return number == 0 ? result : number <= parameters.size() ? parameters[number - 1] : further;
  }
};

// A variable of a running method, which the program sets later.
struct NotedLocal {
  WindowAddress variable = 0, frame = 0;
  uint64_t caller = 0;  // what stands where the frame ends, as long as the method runs
};

// What a process has in the window.
struct CompiledProcess {
  std::unique_ptr<VariableBlock> variables;
  WindowAddress stack = 0;         // its lowest address
  WindowAddress stackPointer = 0;  // while the code waits for a routine
  std::vector<NotedLocal> noted;
};

class CompiledCode final : private VariableWatch, private PointerTranslator {
 public:
  static constexpr uint32_t kStackSize = 512 << 10;
  // Jumps there leave the code.
  static constexpr WindowAddress kReturn = 0x100, kFirstRoutine = 0x1000;

  // Null: the database has no code, or some that can't be used as it is. Then it runs interpreted.
  static std::unique_ptr<CompiledCode> Load();
  ~CompiledCode();

  // Method n is the n-th in the table. False: it has no sound code, or there is no room for it.
  bool LoadMethod(int32_t index);
  WindowAddress AddressOfMethod(int32_t index) const { return fMethods[index - 1].address; }
  bool IsRunning() const;                       // in any process
  int32_t DropMethods();                        // while none runs. Answers how many bytes they had
  int32_t IndexOfMethod(int16_t codeId) const;  // from 1; 0: there is none
  int16_t CodeId(int32_t index) const { return fMethods[index - 1].codeId; }
  int32_t MethodCount() const { return static_cast<int32_t>(fMethods.size()); }
  const ParameterDescriptor& Parameters(int32_t index) const {
    return fMethods[index - 1].parameters;
  }
  PStr<31> NameOfMethod(int32_t index) const;

  // Of the running process; null: there is no room.
  CompiledProcess* Process();
  void EndProcess(ProcessNumber process);

  // Before other code runs, and before this code goes on.
  void HandOver();
  void BringHome(VariableEntry& twin);

  // Of the method that has called the program.
  void NoteLocal(WindowAddress variable);
  void SetNotedLocal(WindowAddress variable, int32_t element, int32_t second,
                     const TypedValue& value);

  // A reference of compiled code; 0: it leads nowhere.
  WindowAddress Resolve(uint8_t tag, uint32_t place);
  struct Place {
    VariableBlock* block = nullptr;
    int32_t variable = -1;
  };
  Place VariableAt(WindowAddress address) const;  // no block: none begins there
  VariableRef ReferenceTo(const Place& place) const;

  bool IsChecked() const { return fIsChecked; }  // indexes, divisors and lengths
  const PowerProgram& Program() const { return *fProgram; }
  WindowValues& Values() { return fValues; }
  WindowMemory& Memory() { return fMemory; }
  const VariableBlock& Shared() const { return *fShared; }
  WindowAddress Table() const { return fTable; }
  WindowAddress Counters() const { return fCounters; }

 private:
  struct Method {
    int16_t codeId = 0;
    bool isLoaded = false;
    WindowAddress address = 0;  // which it keeps when its code is dropped
    uint32_t size = 0;
    ParameterDescriptor parameters;
  };

  CompiledCode() : fValues(fMemory, *this) {}
  bool ReadVariables(const StoredHeader& header);
  bool ReadMethods(int32_t count);
  bool MakeTables();

  uint64_t CallerOf(WindowAddress frame) const;  // 0: it is none
  bool IsRunning(const CompiledProcess& process, const NotedLocal& local) const;
  VariableBlock* BlockAt(WindowAddress address) const;  // null: no variables lie there
  void BeforeAccess(WindowAddress address, uint32_t size, bool changes) override;
  void ToProgram(const WindowPointer& pointer, PointerRecord& translated) override;
  void ToCode(const PointerRecord& pointer, WindowPointer& translated) override;

  WindowMemory fMemory;
  WindowValues fValues;
  std::unique_ptr<PowerProgram> fProgram;
  VariableLayout fSharedLayout, fProcessLayout;
  std::unique_ptr<VariableBlock> fShared;
  std::vector<std::unique_ptr<CompiledProcess>> fProcesses;  // by number
  mutable VariableBlock* fLastBlock = nullptr;               // which code used last
  std::vector<Method> fMethods;
  WindowAddress fTable = 0, fCounters = 0, fNextCode = 0, fEndOfCode = 0;
  size_t fLasting = 0;  // so many methods stay loaded
  bool fIsChecked = false;
};

}  // namespace zv
