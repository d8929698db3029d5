// A resource file of the platform.
#pragma once

#include <vector>

#include "toolbox/system/files/resource_file.h"

namespace zv {

class VPath;

// Where a file that holds no resources yet shall get them.
enum ResourceForkCreation : int16_t {
  kMustHaveResources = 0,
  kResourcesInDataFork = 1,
  kResourcesInResourceFork = 2,
};

class VMacResFile final : public VResourceFile {
 public:
  // Somebody else's open file, which stays open; -1: none.
  explicit VMacResFile(int16_t fileReference) : fFile(fileReference) {}
  // Opened for reading and writing, and closed at the end. See IsOpen.
  VMacResFile(const FSRef& file, ResourceForkCreation creation);
  VMacResFile(const VPath& file, bool create);
  ~VMacResFile() override;
  VMacResFile(const VMacResFile&) = delete;
  VMacResFile& operator=(const VMacResFile&) = delete;

  void SetFileReference(int16_t fileReference);
  int16_t GetFileReference() const { return fFile; }
  // Whether searches go on to the files that were opened before.
  void SetSearchChain(bool on) { fSearchChain = on; }

  bool IsOpen() const override { return fFile != kNone; }
  int16_t AddResource(ResType type, int16_t id, PView name, const void* data,
                      int32_t length) override;
  bool RemoveResource(ResType type, int16_t id) override;
  bool RemoveResourceHandle(Handle resource) override;
  bool RemoveAll(ResType type) override;
  Handle GetResource(ResType type, int16_t id, bool* heldByOther = nullptr) override;
  Handle GetResourceByPName(ResType type, PView name, bool* heldByOther = nullptr) override;
  Handle GetResourceByNameOrNumber(ResType type, const VString& name,
                                   bool* heldByOther = nullptr) override;
  Handle GetIndResource(ResType type, int16_t index, bool* heldByOther = nullptr) override;
  bool Exists(ResType type, int16_t id) override;
  void ReleaseResource(Handle resource) override;
  void ReleaseResourceByID(ResType type, int16_t id) override;
  OwnedHandle Detach(Handle resource) override;
  int16_t GetIDByPName(ResType type, PView name) override;
  int16_t GetIDByIndex(ResType type, int16_t index) override;
  int16_t GetIDOfHandle(Handle resource) override;
  int16_t UniqueID(ResType type) override;  // that no open file uses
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

  void DoneReading(Handle) override {}  // it stays loaded

  void Close();
  Handle Find(ResType type, int16_t id) const;

  int16_t fFile;
  bool fOwnsFile = false, fSearchChain = false;
  std::vector<int16_t> fSavedFiles;
};

}  // namespace zv
