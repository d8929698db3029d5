#include "toolbox/system/files/code_library.h"

#include "platform/files/catalog.h"

namespace zv {

void VLibrary::Load(const VPath& path) {
  Unload();
  FSRef item;
  FSSpec spec;
  if (!path.GetFSRef(item) || path.GetFSSpec(spec) != 0) return;
  fFile = std::make_unique<VFile>(item);

  FInfo info;
  const bool isFile = FSpGetFInfo(spec, &info) == 0;
  if (!isFile || (info.fdFlags & kFlagHasBundle)) {
    const auto url = CFURLCreateFromFSRef(item);
    fBundle = url ? CFBundleCreate(url.get()) : nullptr;
    if (fBundle && !CFBundleLoadExecutable(fBundle.get())) {
      fBundle.reset();
      return;
    }
  }
  if (!isFile || fBundle) return;
  Str255 errorText;
  if (GetDiskFragment(spec, &fFragment, nullptr, errorText) != 0) fFragment = nullptr;
}

void VLibrary::Unload() {
  if (fFragment) CloseConnection(&fFragment);
  fFragment = nullptr;
  fBundle.reset();
  fFile.reset();
}

void* VLibrary::GetSymbol(const VString& name) const {
  if (fBundle) return CFBundleGetFunctionPointerForName(fBundle.get(), name.CreateCFString().get());
  void* address = nullptr;
  SymbolClass kind;
  const PStr<255> symbol = PView(ByteView(name));
  if (!fFragment || FindSymbol(fFragment, symbol, &address, &kind) != 0) return nullptr;
  return kind == kCodeSymbol || kind == kTransitionVectorSymbol || kind == kGlueSymbol ? address
                                                                                       : nullptr;
}

void* VLibrary::GetProcAddress(const char* name) const {
  return GetSymbol(VText(PView(name), kAnsiCharSet));
}

}  // namespace zv
