#include "lang/interp/run/method_code.h"

#include <algorithm>

#include "data/pseudores/pseudo_res_manager.h"
#include "lang/interp/process/task_user.h"
#include "lang/interp/run/method_bytes.h"
#include "lang/tokens/token_stream.h"
#include "platform/base/bytes.h"
#include "platform/files/resources.h"
#include "toolbox/core/last_error.h"
#include "toolbox/core/structure_calls.h"

namespace zv {
namespace {

constexpr ResType kCodeType = "CCZv"_4;
constexpr OSErr kDamagedCode = -1;
constexpr OSErr kNoChangesError = -44;

// What is stored of a line, beside its tokens.
constexpr int32_t kLineOverhead = sizeof(TokenStreamHeader) + 2;

OwnedHandle ReadLine(ByteReader& bytes, OSErr& error) {
  const int16_t length = bytes.S16();
  const std::string_view line = length < 1 ? std::string_view() : bytes.Bytes(length);
  if (line.empty()) {
    error = kDamagedCode;
    return nullptr;
  }
  // Room for a header that was cut off, so that nobody reads beyond the line.
  const Size size = std::max<Size>(length, sizeof(TokenStreamHeader));
  OwnedHandle handle = NewHandleKeepReserve(size);
  if (!handle) {
    error = LastError;
    return nullptr;
  }
  std::fill_n(*handle, size, '\0');
  std::ranges::copy(line, *handle);
  return handle;
}

// All lines or none.
LoadedMethod UnpackMethodCode(std::string_view stored, int16_t id) {
  ByteReader bytes(stored);
  auto code = MakeCounted<MethodCode>();
  code->id = id;
  code->editorWindow = bytes.Get<beRect>();
  const int32_t count = bytes.S16();  // below 0: a listing
  code->isFlowchart = count > 0;
  if (!bytes.Ok() || !bytes.Expect(std::abs(count), sizeof(int16_t)))
    return {.error = kDamagedCode};
  LoadedMethod loaded;
  for (int32_t left = std::abs(count); left > 0; --left) {
    code->lines.push_back(ReadLine(bytes, loaded.error));
    if (loaded.error != 0) return loaded;
  }
  loaded.code = std::move(code);
  return loaded;
}

bool PackMethodCode(const MethodCode& code, ByteWriter& bytes) {
  const auto count = static_cast<int32_t>(code.lines.size());
  if (count > INT16_MAX) return false;
  beRect window;
  window = code.editorWindow;
  bytes.Put(window);
  bytes.U16(static_cast<uint16_t>(code.isFlowchart ? count : -count));
  for (const OwnedHandle& line : code.lines) {
    const int32_t length = HPtr<TokenStreamHeader>(line.get())->usedLength + kLineOverhead;
    if (length < kLineOverhead || length > INT16_MAX || length > GetHandleSize(line.get()))
      return false;
    bytes.U16(static_cast<uint16_t>(length));
    bytes.Bytes(*line, length);
  }
  return bytes.Ok();
}

LoadedMethod LoadMethodCodeFromResources(int16_t id) {
  const Handle resource = GetResource(kCodeType, id);
  if (!resource) return {.error = ResError()};
  return UnpackMethodCode({*resource, static_cast<size_t>(GetHandleSize(resource))}, id);
}

bool InProgramDialog() {
  const TaskUser* user = CurrentTaskUser();
  return user && user->dialogContextEntered;
}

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
  if (!resource) {
    const OSErr error = PseudoResError();
    return {.error = error != 0 ? error : OSErr{kPseudoResNotFound}};
  }
  LoadedMethod loaded =
      UnpackMethodCode({*resource, static_cast<size_t>(GetHandleSize(resource))}, id);
  loaded.isLockedByOther = isLocked;
  MakePseudoResourcePurgeable(resource);
  return loaded;
}

LoadedMethod ReadMethodCode(std::string_view stored) { return UnpackMethodCode(stored, 0); }

OSErr SaveMethodCode(MethodCode& code) {
  if (!gStructure.IsOpen()) return kNoChangesError;
  ByteWriter bytes;
  if (!PackMethodCode(code, bytes)) return kDamagedCode;
  const StPseudoResFile file(StructurePseudoResFile());
  // The resource of a deleted method is gone: the code gets a new one.
  const bool exists = code.id != 0 && GetPseudoResource(kCodeType, code.id);
  if (!exists && code.id != 0 && PseudoResError() != 0 && PseudoResError() != kPseudoResNotFound)
    return PseudoResError();
  if (!exists) return AddNewCode(code, bytes.View());
  return PutPseudoResource(bytes.View(), kCodeType, code.id) ? OSErr{0} : PseudoResError();
}

}  // namespace zv
