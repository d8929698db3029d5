/*
 * Gives plug-ins access to resources by two paths. Calls that fetch, list, describe, rename or
 * remove are turned into a StructureCall, answered by gStructure and copied back. Others work on
 * pseudo-resources directly, under a guard for the file of the call, and report through the shared
 * PseudoResError. Opening and closing files use neither path and set the error of the call
 * themselves.
 */
#include "plugins/services/services.h"

#include <string>
#include <tuple>
#include <vector>

#include "data/pseudores/pseudo_res_manager.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "plugins/services/table_service.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/system/files/spec_files.h"

namespace zv {
namespace {

using Call = HostCallBlock;

ResType TypeOfCall(const Call& call) { return static_cast<ResType>(call.long1); }
// Cut to 16 bits here, while StructureCallOf passes on 32 bits of the same field.
int16_t IdOfCall(const Call& call) { return static_cast<int16_t>(call.long2); }

// --- What the toolbox asks the structure for directly, too ---

StructureCall StructureCallOf(const Call& call) {
  // Only a flag1 of exactly 1 sets the flag; 2 or -1 counts as not set.
  return {.file = call.shortArg1,
          .flag = call.flag1 == 1,
          .name = PView(call.text),
          .handle = HandleOfCall(call),
          .type = TypeOfCall(call),
          .id = static_cast<int32_t>(call.long2)};
}

// The operation is fixed at compile time, so each table entry gets a plain function of its own.
// The error is stored here, and callers copy only the results they need.
template <void (*Structure::*kOperation)(StructureCall&)>
StructureCall AskStructure(Call& call) {
  StructureCall asked = StructureCallOf(call);
  (gStructure.*kOperation)(asked);
  call.error = asked.error;
  return asked;
}

template <void (*Structure::*kOperation)(StructureCall&)>
void AnswerHandle(Call& call, int16_t) {
  // Handle and flag are written back on failure too, so a caller has to look at the error first.
  const StructureCall asked = AskStructure<kOperation>(call);
  call.handle = reinterpret_cast<intptr_t>(asked.handle);
  call.flag1 = asked.flag;
}

template <void (*Structure::*kOperation)(StructureCall&)>
void Change(Call& call, int16_t) {
  call.long2 = AskStructure<kOperation>(call).id;
}

void Count(Call& call, int16_t) { call.long3 = AskStructure<&Structure::Count>(call).result; }

void Describe(Call& call, int16_t) {
  const StructureCall found = AskStructure<&Structure::Info>(call);
  call.long1 = static_cast<int32_t>(found.type);
  call.long2 = found.id;
  // The id is told twice: whole in long2 and cut to 16 bits here.
  call.shortArg3 = static_cast<int16_t>(found.id);
  // A negative result is told as 0.
  call.long3 = found.result > 0 ? found.result : 0;
  PBuffer(call.text).Assign(found.name);
}

// --- The others work in the file of the call, too ---

template <void (*kWork)(Call&)>
void InFile(Call& call, int16_t) {
  // The guard lives until the function returns, so the work and the reading of the error both
  // happen under it.
  const StPseudoResFile file(call.shortArg1);
  // The error is shared and outlives a call; left uncleared, an old one would pass for a failure
  // of this work.
  PseudoResError() = 0;
  kWork(call);
  call.error = PseudoResError();
}

// Takes the handle over, unless it fails.
void Add(Call& call) {
  if (!IsHandleValid(HandleOfCall(call))) {
    PseudoResError() = kNoSuchPseudoRes;
    return;
  }
  // Must come before IdOfCall is used below, which reads the new id from long2. The caller finds
  // it there as well.
  if (call.flag1 == 1) call.long2 = UniquePseudoResID(TypeOfCall(call));
  OwnedHandle data(HandleOfCall(call));
  const bool isAdded = PutPseudoResource(std::move(data), TypeOfCall(call), IdOfCall(call));
  // If adding failed and the handle is still in data, the destructor would dispose of it;
  // releasing leaves it to the caller.
  data.release();
  const PView name(call.text);
  // Named only if it was added, since the type and id could otherwise belong to another resource
  // that would be renamed.
  if (isAdded && !name.empty())
    std::ignore = SetPseudoResourceName(TypeOfCall(call), IdOfCall(call), name);
}

void MakePurgeable(Call& call) {
  // A handle found by type and id stays in the call, so the caller gets it too.
  if (!call.handle)
    call.handle = reinterpret_cast<intptr_t>(GetPseudoResource(TypeOfCall(call), IdOfCall(call)));
  if (call.handle) MakePseudoResourcePurgeable(HandleOfCall(call));
}

void Lock(Call& call) {
  call.flag1 == 1 ? LockPseudoResource(HandleOfCall(call))
                  : UnlockPseudoResource(HandleOfCall(call));
}

void GiveBack(Call& call) {
  // A handle takes precedence; type and id are read only without one.
  call.handle ? UnloadPseudoResourceOfHandle(HandleOfCall(call))
              : UnloadPseudoResource(TypeOfCall(call), IdOfCall(call));
}

void ListTypes(Call& call) {
  const std::vector<ResType> types = GetPseudoResourceTypes();
  // Four bytes for each type and no count in front: 3 types give 12 bytes, and the caller divides
  // the size by 4. No types give a handle of 0.
  ByteWriter list;
  for (const ResType type : types) list.U32(type);
  call.handle =
      types.empty() ? 0 : reinterpret_cast<intptr_t>(NewHandleOf(list.Data(), list.Size()));
}

void FindFile(Call& call) {
  // Without a handle, the type is taken from long5 and the id from shortArg3, as long1 carries the
  // answer.
  call.long1 = call.handle
                   ? FindPseudoResFileOfHandle(HandleOfCall(call))
                   : FindPseudoResFileOfResource(static_cast<ResType>(call.long5), call.shortArg3);
  // Goes through the shared error because InFile copies that into the call afterwards.
  if (call.long1 == 0) PseudoResError() = kNoSuchPseudoRes;
}

// --- Files ---

// The resources of such a file may lie beside it.
int16_t OpenResourcesBeside(PView path, Call& call) {
  // The most that the length byte of a Pascal string can count.
  constexpr size_t kLongestPath = 255;
  FSSpec file;
  if (path.size() > kLongestPath) return -1;
  call.error = PathToFileSpec(path, file, false);
  if (call.error != 0) return -1;
  int16_t opened = OpenResourceForkOfFile(file, kPermReadWrite);
  // The file itself is tried first; the name ending in RSR is tried only if that fails.
  if (opened == -1) {
    AppendPascalString(file.name, PView(file.name), "RSR");
    opened = OpenResourceForkOfFile(file, kPermReadWrite);
  }
  // Read after the last attempt, so a failed first one does not count when the second worked.
  call.error = ResError();
  return opened;
}

void OpenFile(Call& call, int16_t) {
  const char* path = AtAddress<const char>(call.handle);
  PseudoResError() = 0;
  const int16_t file = path ? OpenPseudoResFileByPath(PView(path)) : int16_t{-1};
  const int16_t error = PseudoResError();
  call.error = error;
  call.shortArg1 = file > 0 ? file : int16_t{-1};
  call.shortArg2 = -1;
  // A long1 of PRez asks for the pseudo-resources alone, and shortArg2 stays -1.
  if (file <= 0 || error != 0 || call.long1 == intptr_t{"PRez"_4}) return;
  call.shortArg2 = OpenResourcesBeside(PView(path), call);
  if (call.shortArg2 != -1) return;
  // The caller gets both files or neither. The error is already in the call, so closing does not
  // change it.
  std::ignore = ClosePseudoResFile(file, true);
  call.shortArg1 = -1;
}

// The structure stays open as long as the database.
void CloseFile(Call& call, int16_t) {
  if (call.shortArg1 == StructurePseudoResFile())
    call.error = kNoSuchService;
  else if (!ClosePseudoResFile(call.shortArg1, true))
    call.error = PseudoResError();
}

// The lambdas capture nothing, which lets them serve as function pointers. Note that
// kZvUnlockResource unloads through GiveBack, while unlocking is kZvLockResource with a flag1
// other than 1.
constexpr HostService kServices[] = {
    {kZvGetResource, AnswerHandle<&Structure::Get>},
    {kZvGetNthResource, AnswerHandle<&Structure::GetIndexed>},
    {kZvResourceIds, AnswerHandle<&Structure::IdList>},
    {kZvResourceNames, AnswerHandle<&Structure::NameList>},
    {kZvRemoveResource, Change<&Structure::Remove>},
    {kZvNameResource, Change<&Structure::SetName>},
    {kZvCountResources, Count},
    {kZvResourceInfo, Describe},

    {kZvAddResource, InFile<Add>},
    {kZvMayForgetResource, InFile<MakePurgeable>},
    {kZvLockResource, InFile<Lock>},
    {kZvUnlockResource, InFile<GiveBack>},
    {kZvFileOfResource, InFile<FindFile>},
    {kZvResourceTypes, InFile<ListTypes>},
    {kZvCountResourceTypes, InFile<[](Call& call) { call.long3 = CountPseudoResourceTypes(); }>},
    {kZvNthResourceType, InFile<[](Call& call) {
       call.long1 =
           static_cast<int32_t>(GetIndPseudoResourceType(static_cast<int32_t>(call.long3)));
     }>},
    {kZvFreeResourceId,
     InFile<[](Call& call) { call.long2 = UniquePseudoResID(TypeOfCall(call)); }>},
    {kZvLoadResources, [](Call& call, int16_t) { call.flag1 = 1; }},

    {kZvOpenResourceFile, OpenFile},
    {kZvCloseResourceFile, CloseFile},
};

}  // namespace

void InstallResourceServices() { RegisterHostServices(kServices); }

}  // namespace zv
