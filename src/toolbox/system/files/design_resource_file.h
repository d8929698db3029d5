// The resources of the open database's structure, which lie on the server, as a resource file.
#pragma once

#include <vector>

#include "toolbox/system/files/resource_file.h"

namespace zv {

// Resources taken with `heldByOther` are locked for other users until they are released.
class VDesignResFile final : public VResourceFile {
 public:
  // The constructor is the sole place to give fFile its first value, as the field has no
  // initializer. It must become kNone when no structure is open, or IsOpen would read an undefined
  // number.
  VDesignResFile();  // the structure that is open now, if any

  // fFile alone decides this: any number but -1 counts as open, 0 included.
  bool IsOpen() const override { return fFile != kNone; }
  int16_t AddResource(ResType type, int16_t id, PView name, const void* data,
                      int32_t length) override;
  bool RemoveResource(ResType type, int16_t id) override;
  bool RemoveResourceHandle(Handle resource) override;
  bool RemoveAll(ResType type) override;
  // Default arguments follow the static type in the call, not the object, so a new default given
  // here would not reach calls made through VResourceFile.
  Handle GetResource(ResType type, int16_t id, bool* heldByOther = nullptr) override;
  Handle GetResourceByPName(ResType type, PView name, bool* heldByOther = nullptr) override;
  Handle GetResourceByNameOrNumber(ResType type, const VString& name,
                                   bool* heldByOther = nullptr) override;  // names only
  Handle GetIndResource(ResType type, int16_t index, bool* heldByOther = nullptr) override;
  bool Exists(ResType type, int16_t id) override;
  void ReleaseResource(Handle resource) override;
  void ReleaseResourceByID(ResType type, int16_t id) override;
  // The OwnedHandle passes ownership to the caller, unlike the plain Handle of GetResource, which
  // goes back through ReleaseResource.
  OwnedHandle Detach(Handle resource) override;
  int16_t GetIDByPName(ResType type, PView name) override;
  int16_t GetIDByIndex(ResType type, int16_t index) override;
  int16_t GetIDOfHandle(Handle resource) override;
  int16_t UniqueID(ResType type) override;
  int16_t Count(ResType type) override;
  std::unique_ptr<VArrayLong> GetTypes() override;
  std::unique_ptr<VArrayWord> GetIDs(ResType type) override;
  std::unique_ptr<VArrayString> GetNames(ResType type) override;
  void GetNameOfHandle(VString& name, Handle resource) override;
  void GetName(VString& name, ResType type, int16_t id) override;
  void SetName(ResType type, int16_t id, PView name) override;
  char* Lock(Handle resource) override;
  void Unlock(Handle resource) override;
  bool SetSize(Handle resource, int32_t size) override;
  int32_t GetSizeOnDisk(ResType type, int16_t id) override;
  void Write(Handle resource) override;
  OSErr Update() override;
  void Use() override;
  void Restore() override;

 private:
  static constexpr int16_t kNone = -1;

  // Private here, yet still reached when the virtual call is made through the base class.
  void DoneReading(Handle resource) override;
  bool IsEdited(Handle resource) const;

  int16_t fFile;
  std::vector<int16_t> fSavedFiles;
  // Plain Handles, so the vector frees none of them when it goes. An entry must leave before its
  // handle is disposed of, or it would dangle.
  std::vector<Handle> fEdited;
};

}  // namespace zv
