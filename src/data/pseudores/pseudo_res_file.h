// A file of structure resources. Most of the program asks through pseudo_res_manager.h, which finds
// the file; this is for who has one of its own.
//
// Unless it says otherwise, a call leaves its outcome in PseudoResError, and true means success. A
// file that isn't open answers nothing and leaves the error alone.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "data/pseudores/pseudo_res_manager.h"
#include "data/pseudores/pseudo_res_map.h"
#include "platform/files/catalog.h"
#include "toolbox/containers/resource_listeners.h"
#include "toolbox/core/pstring.h"

namespace zv {

class CPseudoCustResFile;
class LocalPseudoResStore;
class PseudoResStore;
class ServerPseudoResStore;
struct ServerRequest;

// One resource of a list, as the file knows it.
struct PseudoResListing {
  PseudoResKey key;
  int32_t size = 0;
  int32_t offset = 0;
  uint32_t date = 0;
};

// Told how many steps are done. False: stop.
using PseudoResProgress = std::function<bool(int32_t step, int32_t total)>;
// What is done with a resource while it is surely in memory.
using CPseudoResFunctor = std::function<void(const PseudoResEntry&)>;

enum class HandleStateChange : uint8_t {
  kLock = 1,
  kUnlock,
  kMakePurgeable,
  kMakeNonPurgeable,
  kProtectVariant = 6,
  kProtect,
  kUnprotect,
};

class CPseudoResFile {
 public:
  CPseudoResFile(const FSSpec& spec, bool isReadOnly);
  virtual ~CPseudoResFile();
  CPseudoResFile(const CPseudoResFile&) = delete;
  CPseudoResFile& operator=(const CPseudoResFile&) = delete;

  // A file on this machine. `allowInUse`: also when somebody writes it, or did not finish.
  [[nodiscard]] bool Open(bool allowInUse);
  // One that exists is opened.
  [[nodiscard]] bool Create(OSType creator, OSType fileType);
  // A file of the server, whose data is kept in the file on this machine too.
  [[nodiscard]] bool OpenOnServer(int32_t serverReference);
  bool IsOpen() const { return fStore != nullptr; }
  // Writes what changed if `update` says so. The object remains.
  void Close(bool update);

  int16_t Number() const { return fNumber; }  // by which the free functions name it
  bool IsLocal() const;
  bool IsNative() const;  // big-endian
  int32_t ServerReference() const { return fServerReference; }
  ResType Kind() const { return fKind; }
  void SetKind(ResType kind) { fKind = kind; }
  const FSSpec& Spec() const { return fSpec; }
  virtual OSType GetFileType() const { return "LOCZ"_4; }  // of the file on this machine

  // The user's own forms and the like, beside those of the structure. Null: never opened.
  CPseudoCustResFile* CustomFile() const { return fCustomFile.get(); }
  void SetCustomFile(std::unique_ptr<CPseudoCustResFile> file);

  // Getting. The data is in memory and stays there until it is made purgeable.
  Handle GetResource(PseudoResKey key, bool includeProtected = true);
  Handle GetIndResource(ResType type, int32_t n);  // from 1
  std::vector<IndexedPseudoResource> GetAllIndResources(ResType type, int32_t count);
  // Of a file of the server: what isn't on this machine yet comes in one exchange, behind the
  // answers to other requests, which are made soon.
  void LoadTogether(bool (*isWanted)(const PseudoResMap::TypeList&),
                    std::vector<ServerRequest> others);
  // Afterwards the resource is as purgeable as it was.
  [[nodiscard]] bool ApplyToResource(PseudoResKey key, bool includeProtected,
                                     const CPseudoResFunctor& functor);
  Handle Peek(PseudoResKey key);             // null: not in memory
  [[nodiscard]] bool Load(Handle resource);  // brings it up to date
  // Read anew from a local file, and scrambled if the resource is protected.
  OwnedHandle ReadCopy(PseudoResKey key, uint32_t& date);

  // Editing, see pseudo_res_manager.h.
  Handle GetForEdit(PseudoResKey key, bool& lockedByOther, bool includeProtected = true);
  int16_t WhoLocked(PseudoResKey key);
  bool Unload(PseudoResKey key);

  // Changing. `isOurs`: the data lies in our byte order.
  [[nodiscard]] virtual bool AddResource(OwnedHandle&& data, PseudoResKey key, bool isOurs = true);
  // Into a local file at once, and not kept in memory; date 0 is now.
  [[nodiscard]] virtual bool AddResourceData(std::string_view data, PseudoResKey key,
                                             uint32_t date = 0);
  [[nodiscard]] bool WriteResource(Handle resource);
  [[nodiscard]] bool RemoveByHandle(Handle resource);
  [[nodiscard]] bool Remove(PseudoResKey key, bool includeProtected = true);
  [[nodiscard]] bool RemoveAllOfType(ResType type);
  bool Forget(PseudoResKey key);  // from a local file; nobody is told, and its name stays

  bool SetHandleState(Handle resource, HandleStateChange change);
  OwnedHandle Detach(Handle resource);  // the caller owns it; the resource remains
  bool WasPurgeable(Handle resource) const;

  // Asking.
  PseudoResEntry* FindEntry(PseudoResKey key, bool includeProtected = true) const;
  PseudoResEntry* FindHandle(Handle resource) const { return fMap.FindHandle(resource); }
  bool GetInfo(Handle resource, PseudoResKey& key);
  uint32_t GetHandleDate(Handle resource);
  uint32_t GetDate(PseudoResKey key, bool includeProtected = true);
  int32_t GetSize(PseudoResKey key);  // -1: there is none
  PStr<31> GetName(PseudoResKey key);
  [[nodiscard]] bool SetName(PseudoResKey key, PView name);
  int16_t GetIDByName(ResType type, PView name);  // 0: none
  bool GetIndAttributes(ResType type, int32_t n, uint16_t& attributes, int16_t& id);
  int16_t UniqueID(ResType type);  // 0: all are taken

  std::vector<PStr<31>> GetNames(ResType type);  // one for each of the ids, in their order
  std::vector<int16_t> GetIDs(ResType type) const;
  std::vector<ResType> GetTypes() const;
  int32_t CountTypes() const { return static_cast<int32_t>(fMap.Types().size()); }
  ResType GetIndType(int32_t n) const;  // '????': there is none
  int32_t Count(ResType type, bool includeProtected = true);
  std::vector<PseudoResListing> ListResources() const;

  // Whether the file makes sense: local files only.
  std::vector<PseudoResListing> FindDuplicates(const PseudoResProgress& progress);
  bool CheckAllocation(const PseudoResProgress& progress = {});

  [[nodiscard]] bool Update();
  // Another client changed a resource. `kind` is that of the ResourceNotice.
  void ServerChanged(PseudoResKey key, int16_t kind);

  // Frees data that nobody needs, until so many bytes are free; what was used least goes first.
  int32_t PurgePseudoResFile(int32_t wanted, int32_t mostUses);

 private:
  [[nodiscard]] OSErr OpenLocal(bool allowInUse);
  bool MayGoOnUnmarked();
  void NoteChange(PseudoResEntry& entry, ResourceChange change);
  Handle Use(PseudoResKey key);
  LocalPseudoResStore* Local() const;
  ServerPseudoResStore* Server() const;

  PseudoResMap fMap;
  std::unique_ptr<PseudoResStore> fStore;  // null: the file isn't open
  std::unique_ptr<CPseudoCustResFile> fCustomFile;
  const FSSpec fSpec;
  const int16_t fNumber;
  const bool fIsReadOnly;
  int32_t fServerReference = 0;
  ResType fKind = "None"_4;
};

}  // namespace zv
