// Code loaded from a bundle or a file of its own.
#pragma once

#include <memory>

#include "platform/files/modules.h"
#include "toolbox/system/files/file.h"

namespace zv {

class VLibrary final : public VObject {
 public:
  explicit VLibrary(const VPath& path) { Load(path); }
  ~VLibrary() override { Unload(); }
  VLibrary(const VLibrary&) = delete;
  VLibrary& operator=(const VLibrary&) = delete;

  void Load(const VPath& path);  // see IsLoaded
  void Unload();                 // entry points already given out stay good
  bool IsLoaded() const { return fBundle || fFragment; }
  VFile* GetFile() const { return fFile.get(); }  // null: the path names nothing

  void* GetSymbol(const VString& name) const;  // functions only; null: there is none
  void* GetProcAddress(const char* name) const;

 private:
  std::unique_ptr<VFile> fFile;
  CFOwned<CFBundle> fBundle;
  FragmentConnection fFragment = nullptr;
};

}  // namespace zv
