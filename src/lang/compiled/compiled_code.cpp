/*
 * Loads compiled methods from resources into a window of memory and keeps what they need there: a
 * table of addresses, counters, blocks of variables and a stack per process. Load checks the
 * header, then reads methods, variables and tables in that order, because the tables are sized by
 * the number of methods. A method's code comes in later, when LoadMethod puts its address in the
 * table; DropMethods undoes that. The rest turns addresses into variables and back, so that code
 * and program can share values and pointers.
 */
#include "lang/compiled/compiled_code.h"

#include <algorithm>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/structure/method_list.h"
#include "lang/compiled/method_resource.h"
#include "lang/interp/process/method_lookup.h"
#include "lang/interp/process/task_user.h"
#include "net/protocol/resource_types.h"
#include "toolbox/core/structure_calls.h"
#include "zvcode.h"

namespace zv {
namespace {

constexpr ResType kCompiledCodeType = "MPPC"_4, kVariableType = "VART"_4, kOrderType = "CRCM"_4;
constexpr uint32_t kCodeSize = 32 << 20;  // of all methods together
constexpr int32_t kMostMethods = 32000;
constexpr int16_t kFirstBytes = -3;  // of the variables that all processes share

// A missing resource gives nullopt and an empty one an empty string. ReadMethods needs the
// difference: no order table is fine, one that is too short is not.
std::optional<std::string> ResourceBytes(ResType type, int16_t id) {
  const Handle resource = gStructure.GetResource(type, id);
  if (!resource) return std::nullopt;
  return std::string(*resource, static_cast<size_t>(GetHandleSize(resource)));
}

// The records that a resource is made of. What is left at its end is none.
template <class Record>
std::vector<Record> RecordsOf(std::string_view bytes) {
  // The division rounds down: 7 bytes hold three records of 2 bytes, and the last byte is ignored.
  std::vector<Record> records(bytes.size() / sizeof(Record));
  // An empty vector may have a null data(), which memcpy must not get.
  if (!records.empty())
    std::memcpy(static_cast<void*>(records.data()), bytes.data(), records.size() * sizeof(Record));
  return records;
}

// All code of the database that runs by its number.
std::vector<int16_t> TokenisedMethods() {
  if (!gStructure.IsOpen()) return {};
  const StPseudoResFile file(StructurePseudoResFile());
  return GetPseudoResourceIDs(kCodeType);
}

std::vector<int16_t> StoredCode() {
  if (!gStructure.IsOpen()) return {};
  const StPseudoResFile file(StructurePseudoResFile());
  return GetPseudoResourceIDs(kCompiledCodeType);
}

// The length byte counts a tag and a four-byte number. So 5, tag, 0, 0, 1, 32 refers to place 288,
// with the number beginning at name + 2.
constexpr uint8_t kReferenceLength = 5;
bool IsReference(const uint8_t* name) {
  return name[0] == kReferenceLength &&
         (name[1] == kZvSharedOffset || name[1] == kZvVariableAddress ||
          name[1] == kZvProcessOffset);
}

}  // namespace

// Its fields are big-endian types, so it can be laid over the resource's bytes as they are.
struct StoredHeader {
  be32 routines, methods, lasting;
  be32 processVariables, processSize, processBase, processTable;
  be32 sharedVariables, sharedSize, sharedBase, sharedTable;
  be32 table, counters, program;
  beu32 flags, mark;
};
// This compares sizes alone; the order of the fields has to be kept equal by hand.
static_assert(sizeof(StoredHeader) == sizeof(ZvCodeHeader));

std::unique_ptr<CompiledCode> CompiledCode::Load() {
  const std::optional<std::string> header = ResourceBytes(kCompiledCodeType, 0);
  if (!header || header->size() < sizeof(StoredHeader)) return nullptr;
  const auto& stored = *reinterpret_cast<const StoredHeader*>(header->data());
  // The methods' table entries begin after those of the routines, so code made for another number
  // of routines would not find its entries.
  if (stored.mark != kZvCodeMark || stored.routines != kZvRoutineCount) return nullptr;

  std::unique_ptr<CompiledCode> code(new CompiledCode);
  code->fIsChecked = stored.flags >> 31;
  // A negative number would become a huge size_t, and DropMethods would then drop nothing.
  code->fLasting = static_cast<size_t>(std::max<int32_t>(stored.lasting, 0));
  const bool isWhole = code->fMemory.Exists() && code->ReadMethods(stored.methods) &&
                       code->ReadVariables(stored) && code->MakeTables();
  return isWhole ? std::move(code) : nullptr;
}

CompiledCode::~CompiledCode() {
  // The blocks of variables go while the other members still exist, those of the processes before
  // the shared one.
  fProcesses.clear();
  fShared = nullptr;
}

bool CompiledCode::ReadMethods(int32_t count) {
  // The limit also keeps the numbers i + 1 below within an int16_t, which ends at 32767.
  if (count < 0 || count > kMostMethods) return false;
  fMethods.resize(static_cast<size_t>(count));
  const std::optional<std::string> order = ResourceBytes(kOrderType, 0);
  const std::vector<be16> numbers = RecordsOf<be16>(order.value_or(""));
  // Numbers beyond the count are ignored. Without an order table the methods are numbered 1, 2, 3
  // and so on.
  if (order && numbers.size() < fMethods.size()) return false;
  for (size_t i = 0; i < fMethods.size(); ++i)
    fMethods[i].codeId = order ? int16_t{numbers[i]} : static_cast<int16_t>(i + 1);

  // A method without code could not run: then all are left to the interpreter.
  const std::vector<int16_t> stored = StoredCode();
  const auto hasCode = [&](const Method& method) {
    return !gStructure.IsOpen() || std::ranges::count(stored, method.codeId) > 0;
  };
  // The check goes both ways: each method listed here has stored code, and each tokenised method
  // is listed here.
  return std::ranges::all_of(fMethods, hasCode) &&
         std::ranges::all_of(TokenisedMethods(),
                             [&](int16_t id) { return IndexOfMethod(id) != 0; });
}

bool CompiledCode::ReadVariables(const StoredHeader& header) {
  const auto read = [](int16_t id, int32_t count, int32_t size, int32_t base,
                       VariableLayout& layout) {
    const std::optional<std::string> table = ResourceBytes(kVariableType, id);
    if (!table || count < 0 || size < 0 || base < 0) return false;
    // A few variables take less room than what lies beside them.
    layout.base = static_cast<uint32_t>(base);
    // The size from the header is only a lower bound. With a base of 32, a size of 40 and 100
    // bytes of others, the block gets 132.
    layout.size = std::max(static_cast<uint32_t>(size), layout.base + layout.sizeOfOthers);
    layout.variables = RecordsOf<StoredVariable>(*table);
    // The header's count must match the records found, or the table belongs to something else.
    return layout.variables.size() == static_cast<size_t>(count) && layout.IsSound();
  };
  // This has to be set before the table is read, since the block's size is worked out from it.
  fProcessLayout.sizeOfOthers = sizeof(ZvCodeProcess);
  const bool areRead =
      read(0, header.sharedVariables, header.sharedSize, header.sharedBase, fSharedLayout) &&
      read(1, header.processVariables, header.processSize, header.processBase, fProcessLayout);
  fSharedLayout.firstBytes = ResourceBytes(kCompiledCodeType, kFirstBytes).value_or("");
  if (!areRead) return false;
  fShared = std::make_unique<VariableBlock>(fValues, fSharedLayout, kInterprocessScope,
                                            Counted<VZvVariables>::Share(&InterprocessVariables()));
  // The watch starts only now, because BeforeAccess looks into fShared without asking whether it
  // is there.
  fMemory.SetWatch(this);
  return fShared->Exists();
}

// Each method first stands for the routine that loads it.
bool CompiledCode::MakeTables() {
  // Routines come first, so method n, counted from 1, has entry kZvRoutineCount + n - 1.
  const auto entries = static_cast<uint32_t>(kZvRoutineCount + fMethods.size());
  fTable = fMemory.Allocate(4 * entries, WindowMemory::kFixed);
  fCounters = fMemory.Allocate(2 * entries, WindowMemory::kFixed);
  const WindowAddress code = fMemory.Allocate(kCodeSize, WindowMemory::kFixed);
  if (fTable == 0 || fCounters == 0 || code == 0) return false;
  fProgram = std::make_unique<PowerProgram>(code, kCodeSize);
  fNextCode = code;
  fEndOfCode = code + kCodeSize;
  // Entry 3 starts as 0x1000 + 12, or 0x100C, an address outside the code that tells which entry
  // was called. Counters start at 1 for routines and 0 for methods.
  for (uint32_t i = 0; i < entries; ++i) {
    *fMemory.RecordAt<beu32>(fTable + 4 * i) = kFirstRoutine + 4 * i;
    *fMemory.RecordAt<be16>(fCounters + 2 * i) = i < kZvRoutineCount;
  }
  return fProgram->Exists();
}

int32_t CompiledCode::IndexOfMethod(int16_t codeId) const {
  // Searching backwards makes the distance to rend() the index from 1: of three methods the last
  // gives 3, the first 1, and none found gives 0. If a number occurs twice, the later one counts.
  const auto found = std::find_if(fMethods.rbegin(), fMethods.rend(),
                                  [&](const Method& method) { return method.codeId == codeId; });
  return static_cast<int32_t>(fMethods.rend() - found);
}

PStr<31> CompiledCode::NameOfMethod(int32_t index) const {
  // The project's index also counts from 1, and 0 means that no method has this number; the name
  // is empty then.
  const int16_t method = FindProjectMethodIndexById(CodeId(index));
  return method == 0 ? PStr<31>() : ProjectMethods()[method - 1].name;
}

bool CompiledCode::LoadMethod(int32_t index) {
  if (index < 1 || index > MethodCount()) return false;
  Method& method = fMethods[index - 1];
  if (method.isLoaded) return true;
  const std::optional<std::string> stored = ResourceBytes(kCompiledCodeType, method.codeId);
  std::optional<MethodResource> read = stored ? ReadMethodResource(*stored) : std::nullopt;
  if (!read || read->code.empty()) return false;
  const auto size = static_cast<uint32_t>(read->code.size());
  // A dropped method keeps address and size, so code of the same size returns to its old place. A
  // first load always differs, since size starts at 0 and empty code was refused above.
  if (size != method.size) {
    // Room is handed out in steps of 16 from an area whose size is a multiple of 16, so what is
    // left is one too, and rounding up can't pass the end.
    if (size > fEndOfCode - fNextCode) return false;
    // For example, 100 bytes take 112. The room is not handed out a second time.
    method.address = std::exchange(fNextCode, fNextCode + (size + 15) / 16 * 16);
    method.size = size;
  }
  // Relocation comes before the copy and the decoding, so that both get the code as it is to run
  // at this address.
  Relocate(read->code, read->pairs, method.address);
  std::memcpy(fMemory.At(method.address, size), read->code.data(), size);
  fProgram->Decode(method.address, read->code);
  method.parameters = std::move(read->parameters);
  // The table entry changes last, when the code is in place and decoded; from then on it leads
  // straight to the method.
  method.isLoaded = true;
  *fMemory.RecordAt<beu32>(fTable + 4 * static_cast<uint32_t>(kZvRoutineCount + index - 1)) =
      method.address;
  return true;
}

CompiledProcess* CompiledCode::Process() {
  TaskUser* const user = CurrentTaskUser();
  if (!user) return nullptr;
  const auto number = static_cast<size_t>(user->number);
  if (fProcesses.size() <= number) fProcesses.resize(number + 1);
  // The variables and the stack are made when a process first asks for them, and later calls find
  // the same ones.
  if (fProcesses[number]) return fProcesses[number].get();
  auto made = std::make_unique<CompiledProcess>();
  // While a dialog of the program has its own variables, those of the process wait beside them.
  made->variables = std::make_unique<VariableBlock>(
      fValues, fProcessLayout, kProcessScope,
      user->savedProcessVariables ? user->savedProcessVariables : user->processVariables);
  made->stack = fMemory.Allocate(kStackSize);
  // The stack is used downwards, so an empty one has its pointer just past the highest byte.
  // IsRunning relies on this.
  made->stackPointer = made->stack + kStackSize;
  // Nothing has been stored in fProcesses yet, so a later call tries again.
  if (!made->variables->Exists() || made->stack == 0) {
    fMemory.Free(made->stack, kStackSize);
    return nullptr;
  }
  return (fProcesses[number] = std::move(made)).get();
}

void CompiledCode::EndProcess(ProcessNumber process) {
  const auto number = static_cast<size_t>(process);
  if (number >= fProcesses.size() || !fProcesses[number]) return;
  const CompiledProcess& ended = *fProcesses[number];
  // Values held from within the stack are released before its memory is freed, while their
  // addresses still mean something.
  fValues.ReleaseHeldBetween(ended.stack, ended.stack + kStackSize);
  fMemory.Free(ended.stack, kStackSize);
  // BlockAt would otherwise go on answering with a block that is deleted on the next line.
  fLastBlock = nullptr;
  fProcesses[number] = nullptr;
}

void CompiledCode::HandOver() {
  fShared->HandOver();
  // Process() makes the block if the process has none yet; without room only the shared variables
  // are handed over.
  if (CompiledProcess* const process = Process()) process->variables->HandOver();
}

void CompiledCode::BringHome(VariableEntry& twin) {
  fShared->HandOver(twin);
  // The twin may belong to any process, not just the running one, so all blocks are asked.
  for (const std::unique_ptr<CompiledProcess>& process : fProcesses)
    if (process) process->variables->HandOver(twin);
}

// A frame begins with the address of the frame outside it, which lies higher. If 0x8000 holds
// 0x8040, the answer is the eight bytes at 0x8040; a link that leads no higher gives 0.
uint64_t CompiledCode::CallerOf(WindowAddress frame) const {
  const beu32* const outer = fMemory.RecordAt<beu32>(frame);
  const beu64* const caller = outer ? fMemory.RecordAt<beu64>(*outer) : nullptr;
  return caller && *outer > frame ? uint64_t{*caller} : 0;
}

// The frames of methods that run lead to each other.
bool CompiledCode::IsRunning(const CompiledProcess& process, const NotedLocal& local) const {
  // The walk goes from the innermost frame outwards and must climb with each step, so damaged
  // links can't make it endless.
  WindowAddress frame = process.stackPointer;
  while (frame < local.frame) {
    const beu32* const outer = fMemory.RecordAt<beu32>(frame);
    if (!outer || *outer <= frame) return false;
    frame = *outer;
  }
  // A later method may have its frame at the same address. Comparing what stands where the frame
  // ends tells the two apart.
  return frame == local.frame && CallerOf(frame) == local.caller;
}

void CompiledCode::NoteLocal(WindowAddress variable) {
  CompiledProcess& process = *Process();
  // Notes of the same variable and of methods that have ended are removed, so a variable has one
  // note at most and the list doesn't grow with old calls.
  std::erase_if(process.noted, [&](const NotedLocal& local) {
    return local.variable == variable || !IsRunning(process, local);
  });
  process.noted.push_back({variable, process.stackPointer, CallerOf(process.stackPointer)});
}

void CompiledCode::SetNotedLocal(WindowAddress variable, int32_t element, int32_t second,
                                 const TypedValue& value) {
  const CompiledProcess* const process = Process();
  if (!process) return;
  const auto local = std::ranges::find(process->noted, variable, &NotedLocal::variable);
  // Once the method has ended its place on the stack may serve another, so the value is dropped.
  if (local == process->noted.end() || !IsRunning(*process, *local)) return;
  element == kNoElement ? fValues.Assign(variable, value)
                        : fValues.WriteElement(variable, element, second, value);
}

VariableBlock* CompiledCode::BlockAt(WindowAddress address) const {
  // Accesses tend to stay in one block, so the last one is tried before the search through all
  // processes.
  if (fLastBlock && fLastBlock->Contains(address)) return fLastBlock;
  if (fShared->Contains(address)) return fLastBlock = fShared.get();
  for (const std::unique_ptr<CompiledProcess>& process : fProcesses)
    if (process && process->variables->Contains(address))
      return fLastBlock = process->variables.get();
  return nullptr;
}

void CompiledCode::BeforeAccess(WindowAddress address, uint32_t size, bool changes) {
  // Addresses outside the blocks of variables, such as those on a stack, need no preparation here.
  if (VariableBlock* const block = BlockAt(address)) block->BeforeAccess(address, size, changes);
}

CompiledCode::Place CompiledCode::VariableAt(WindowAddress address) const {
  VariableBlock* const block = BlockAt(address);
  // An address inside a block may still lie where no variable begins; that gives -1 and an empty
  // place.
  const int32_t variable = block ? block->VariableAt(address) : -1;
  return variable < 0 ? Place() : Place{block, variable};
}

// The place must have a block, so callers check that first.
VariableRef CompiledCode::ReferenceTo(const Place& place) const {
  return {.name = place.block->NameOf(place.variable), .scope = place.block->Scope()};
}

WindowAddress CompiledCode::Resolve(uint8_t tag, uint32_t place) {
  // An address stands for itself, and the other tags count from a base: with the shared base at
  // 0x20000, place 0x10 becomes 0x20010. An unknown tag gives 0.
  if (tag == kZvVariableAddress) return place;
  if (tag == kZvSharedOffset) return fShared->Base() + place;
  CompiledProcess* const process = Process();
  return tag == kZvProcessOffset && process ? process->variables->Base() + place : 0;
}

// Names reach further than addresses: records, other processes and the server know nothing else.
void CompiledCode::ToProgram(const WindowPointer& pointer, PointerRecord& translated) {
  translated = {};
  if (!pointer.isVariable) {
    // For a field the name's bytes hold 16-bit words instead: field, table, depth and then the
    // path. ToCode writes them in the same order.
    const auto* const words = reinterpret_cast<const be16*>(pointer.name);
    // A depth of 7 is taken as 5 and a negative one as 0, so the loop reads no further than words
    // 3 to 7.
    translated.field = {words[0], words[1], std::clamp<int16_t>(words[2], 0, 5), {}};
    for (int16_t i = 0; i < translated.field.depth; ++i) translated.field.path[i] = words[3 + i];
    return;
  }
  translated.isVariable = 1;
  translated.scope = pointer.scope;
  translated.element = pointer.element;
  std::memcpy(translated.name, pointer.name, sizeof translated.name);
  if (!IsReference(pointer.name)) {
    // The length byte is limited to what the buffer holds, so that reading the name stays inside
    // it.
    translated.name[0] = std::min<uint8_t>(translated.name[0], sizeof translated.name - 1);
    return;
  }
  const uint32_t number = *reinterpret_cast<const beu32*>(pointer.name + 2);
  const Place place = VariableAt(Resolve(pointer.name[1], number));
  // If no variable begins there, the reference stays in the name as it came, and ToCode passes it
  // on unchanged.
  if (!place.block) return;
  const VariableRef variable = ReferenceTo(place);
  // The scope comes from the block that holds the variable, whatever the code's pointer said.
  translated.scope = variable.scope;
  PBuffer(translated.name).Assign(variable.name.View());
}

void CompiledCode::ToCode(const PointerRecord& pointer, WindowPointer& translated) {
  translated = {};
  if (!pointer.isVariable) {
    auto* const words = reinterpret_cast<be16*>(translated.name);
    words[0] = pointer.field.field;
    words[1] = pointer.field.table;
    words[2] = pointer.field.depth;
    for (int16_t i = 0; i < std::min<int16_t>(pointer.field.depth, 5); ++i)
      words[3 + i] = pointer.field.path[i];
    return;
  }
  translated.isVariable = 1;
  translated.scope = pointer.scope;
  translated.element = pointer.element;
  translated.secondElement = kNoElement;
  std::memcpy(translated.name, pointer.name, sizeof translated.name);
  if (IsReference(pointer.name)) return;
  // Only shared and process variables have a block to search. With another scope, or a name the
  // block doesn't know, the pointer keeps its name.
  const VariableBlock* block = pointer.scope == kInterprocessScope ? fShared.get() : nullptr;
  if (pointer.scope == kProcessScope)
    if (const CompiledProcess* const process = Process()) block = process->variables.get();
  const int32_t variable = block ? block->Layout().Find(PView(pointer.name)) : -1;
  if (variable < 0) return;
  translated.name[0] = kReferenceLength;
  // The address is complete, so Resolve returns it without adding a base.
  translated.name[1] = kZvVariableAddress;
  *reinterpret_cast<beu32*>(translated.name + 2) = block->AddressOf(variable);
}

bool CompiledCode::IsRunning() const {
  return std::ranges::any_of(fProcesses, [](const std::unique_ptr<CompiledProcess>& process) {
    // A pointer back at the top of its stack means that no method of this process is under way.
    return process && process->stackPointer != process->stack + kStackSize;
  });
}

int32_t CompiledCode::DropMethods() {
  int32_t freed = 0;
  // The first fLasting methods are passed over and stay loaded.
  for (size_t i = fLasting; i < fMethods.size(); ++i) {
    Method& method = fMethods[i];
    if (!method.isLoaded) continue;
    method.isLoaded = false;
    fProgram->Forget(method.address, method.size);
    // The entry gets the same value as in MakeTables, so the next call asks for the method to be
    // loaded again.
    const auto entry = static_cast<uint32_t>(kZvRoutineCount + i);
    *fMemory.RecordAt<beu32>(fTable + 4 * entry) = kFirstRoutine + 4 * entry;
    // This counts the code's own bytes, without the rounding to 16; the room stays reserved for
    // the method.
    freed += static_cast<int32_t>(method.size);
  }
  return freed;
}

}  // namespace zv
