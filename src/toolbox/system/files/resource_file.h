// Files with resources: blocks of data with a type, a number and possibly a name. Texts, dialogs,
// pictures and settings lie in them.
#pragma once

#include <memory>
#include <utility>

#include "platform/files/resources.h"
#include "toolbox/core/array_kinds.h"
#include "toolbox/core/memory.h"
#include "toolbox/core/resource_source.h"
#include "toolbox/core/string.h"

namespace zv {

constexpr int16_t kNewResourceID = -1;
constexpr OSErr kNoResourceFile = 401;

// Handles stay the file's until they are released or detached. Indexes count from 1. A file that is
// not open finds nothing and takes nothing.
class VResourceFile : public VObject, public ResourceSource {
 public:
  virtual bool IsOpen() const = 0;
  // Its number, -1: it could not be added. Takes the place of a resource of the same number.
  virtual int16_t AddResource(ResType type, int16_t id, PView name, const void* data,
                              int32_t length) = 0;
  int16_t AddResourceFromHandle(OwnedHandle data, ResType type, int16_t id, PView name);

  // Its handle is gone afterwards.
  virtual bool RemoveResource(ResType type, int16_t id) = 0;
  virtual bool RemoveResourceHandle(Handle resource) = 0;
  bool RemoveResourceByName(ResType type, const VString& name);
  virtual bool RemoveAll(ResType type) = 0;

  // `heldByOther`: see ResourceSource.
  Handle GetResource(ResType type, int16_t id, bool* heldByOther = nullptr) override = 0;
  virtual Handle GetResourceByPName(ResType type, PView name, bool* heldByOther = nullptr) = 0;
  // A name that is just a decimal number is that number.
  virtual Handle GetResourceByNameOrNumber(ResType type, const VString& name,
                                           bool* heldByOther = nullptr) = 0;
  virtual Handle GetIndResource(ResType type, int16_t index, bool* heldByOther = nullptr) = 0;
  virtual bool Exists(ResType type, int16_t id) = 0;

  void ReleaseResource(Handle resource) override = 0;
  virtual void ReleaseResourceByID(ResType type, int16_t id) = 0;
  virtual OwnedHandle Detach(Handle resource) = 0;  // null, and nothing changes: it can't be done

  // The missing are -1 in resource files, 0 in the structure.
  int16_t GetIDByName(ResType type, const VString& name) override;
  virtual int16_t GetIDByPName(ResType type, PView name) = 0;
  virtual int16_t GetIDByIndex(ResType type, int16_t index) = 0;
  virtual int16_t GetIDOfHandle(Handle resource) = 0;
  virtual int16_t UniqueID(ResType type) = 0;

  virtual int16_t Count(ResType type) = 0;
  // Null: the file isn't open.
  virtual std::unique_ptr<VArrayLong> GetTypes() = 0;
  virtual std::unique_ptr<VArrayWord> GetIDs(ResType type) = 0;
  virtual std::unique_ptr<VArrayString> GetNames(ResType type) = 0;  // empty ones too

  virtual void GetNameOfHandle(VString& name, Handle resource) = 0;
  virtual void GetName(VString& name, ResType type, int16_t id) = 0;
  virtual void SetName(ResType type, int16_t id, PView name) = 0;

  virtual char* Lock(Handle resource) = 0;
  virtual void Unlock(Handle resource) = 0;
  int32_t GetSize(Handle resource) const { return GetHandleSize(resource); }
  virtual bool SetSize(Handle resource, int32_t size) = 0;
  virtual int32_t GetSizeOnDisk(ResType type, int16_t id) = 0;
  virtual void Write(Handle resource) = 0;  // after a change
  virtual OSErr Update() = 0;  // writes all that changed; kNoResourceFile when it isn't open

  // Makes this the file where the platform's own searches begin, until Restore.
  virtual void Use() = 0;
  virtual void Restore() = 0;

  CharSet GetTextCharSet() const { return kMacCharSet; }
  int32_t SwapOwnerValue(int32_t value) { return std::exchange(fOwnerValue, value); }

  // Texts: item `index` of a 'STR#' list, or the 'STR ' of that number when the index is 0. Empty
  // when missing.
  void GetString(VString& text, int16_t id, int16_t index) override;
  void GetStringByName(VString& text, const VString& name, int16_t index);
  // ":id,index" and ":id" name such a text; any other reference is the text itself.
  void GetStringByRef(VString& text, PView reference);

  // Lists as a whole. Null: there is none, or it is empty.
  void AppendStringList(int16_t id, VArrayString& list) override;
  void LoadStringList(int16_t id, VArrayString& list);
  std::unique_ptr<VArrayString> GetStringList(int16_t id);
  std::unique_ptr<VArrayString> GetStringListByName(const VString& name);

 protected:
  // A handle that was only looked at. Whoever else holds it goes on using it.
  virtual void DoneReading(Handle resource) = 0;

 private:
  int32_t fOwnerValue = 0;
};

}  // namespace zv
