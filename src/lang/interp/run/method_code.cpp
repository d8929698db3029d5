/*
 * Turns stored bytes into MethodCode and back. Loading chooses between the program's resources,
 * the structure for running and the structure for editing, and in each case Unpack decides whether
 * code or an error comes out. Saving packs the code before it touches the store, then writes over
 * the resource under its id or adds a new one.
 */
#include "lang/interp/run/method_code.h"

#include "data/pseudores/pseudo_res_manager.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/method_bytes.h"
#include "net/protocol/resource_types.h"
#include "platform/files/resources.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

constexpr OSErr kDamagedCode = -1;
constexpr OSErr kNoChangesError = -44;

LoadedMethod Unpack(std::string_view stored, int16_t id) {
  auto code = MakeCounted<MethodCode>();
  code->id = id;
  const OSErr error = UnpackMethodCode(stored, *code);
  return error == 0 ? LoadedMethod{.code = std::move(code)} : LoadedMethod{.error = error};
}
LoadedMethod Unpack(Handle stored, int16_t id) {
  return Unpack({*stored, static_cast<size_t>(GetHandleSize(stored))}, id);
}

LoadedMethod LoadMethodCodeFromResources(int16_t id) {
  const Handle resource = GetResource(kCodeType, id);
  if (!resource) return {.error = ResError()};
  return Unpack(resource, id);
}

bool InProgramDialog() {
  const TaskUser* user = CurrentTaskUser();
  return user && user->dialogContextEntered;
}

// The id goes into the code only once the bytes are stored, so after an error the code still has
// the id it came with.
OSErr AddNewCode(MethodCode& code, std::string_view bytes) {
  const int16_t id = UniquePseudoResID(kCodeType);
  if (id == 0) return PseudoResError();
  if (!PutPseudoResource(bytes, kCodeType, id)) return PseudoResError();
  code.id = id;
  return 0;
}

}  // namespace

LoadedMethod LoadMethodCode(int16_t id, LoadMethodTo purpose) {
  if (id == 0) return {};
  if (InProgramDialog()) return LoadMethodCodeFromResources(id);
  bool isLocked = false;
  Handle resource;
  if (purpose == LoadMethodTo::kEdit) {
    const StPseudoResFile file(StructurePseudoResFile());
    resource = GetPseudoResourceForEdit(kCodeType, id, isLocked);
  } else {
    resource = gStructure.GetResource(kCodeType, id);
  }
  // A missing resource without a recorded error gets kPseudoResNotFound, so that it differs from
  // id 0, which answers error 0.
  if (!resource) {
    const OSErr error = PseudoResError();
    return {.error = error != 0 ? error : OSErr{kPseudoResNotFound}};
  }
  LoadedMethod loaded = Unpack(resource, id);
  loaded.isLockedByOther = isLocked;
  MakePseudoResourcePurgeable(resource);
  return loaded;
}

LoadedMethod ReadMethodCode(std::string_view stored) { return Unpack(stored, 0); }

OSErr SaveMethodCode(MethodCode& code) {
  if (!gStructure.IsOpen()) return kNoChangesError;
  std::string bytes;
  if (!PackMethodCode(code, bytes)) return kDamagedCode;
  const StPseudoResFile file(StructurePseudoResFile());
  // The resource of a deleted method is gone: the code gets a new one.
  const bool exists = code.id != 0 && GetPseudoResource(kCodeType, code.id);
  // Only a resource that is really not found may lead to a new id. After another error the old one
  // may still exist, and the method would be stored twice.
  if (!exists && code.id != 0 && PseudoResError() != 0 && PseudoResError() != kPseudoResNotFound)
    return PseudoResError();
  if (!exists) return AddNewCode(code, bytes);
  return PutPseudoResource(bytes, kCodeType, code.id) ? OSErr{0} : PseudoResError();
}

}  // namespace zv
