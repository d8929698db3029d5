// The resources of the structure: forms, methods, menus, lists, pictures, settings. They are known
// by a type and a number, and perhaps a name, and lie on the server or in local files.
//
// The open files form a chain, the newest first. Each process has a current file, the structure's
// unless it chose another. Searches by type and id begin there and go on with the older files;
// searches by handle look into all files.
//
// A handle is borrowed: it stays with its file, and is good until somebody makes it purgeable or
// removes the resource. Its bytes may change at any yield, when another client wrote it.
//
// Whatever lies on the server is asked for and changed there at once, so nearly all of these may
// yield. PseudoResError then says how the last one went.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "data/pseudores/pseudo_res_error.h"
#include "platform/base/memory.h"
#include "platform/files/catalog.h"
#include "toolbox/core/pstring.h"

namespace zv {

// Getting. Null when there is no such resource, or it can't be had.
Handle GetPseudoResource(ResType type, int16_t id, bool includeProtected = true);
// Of the current file alone; n counts from 1.
Handle Get1PseudoResource(ResType type, int16_t id);
Handle Get1IndPseudoResource(ResType type, int32_t n);
// Only if its data is in memory already.
Handle PeekPseudoResource(ResType type, int16_t id);
// Brings a handle up to date that another client's change has made old.
[[nodiscard]] bool LoadPseudoResource(Handle resource);

// Up to `count` resources of a type in one exchange; without data where it can't be had.
struct IndexedPseudoResource {
  Handle data = nullptr;
  int16_t id = 0;
  PStr<31> name;
};
std::vector<IndexedPseudoResource> GetAllIndPseudoResources(ResType type, int32_t count);

// Editing. The server lets one client at a time edit a resource; `lockedByOther` says that it isn't
// this one. See also edit_lock.h.
Handle GetPseudoResourceForEdit(ResType type, int16_t id, bool& lockedByOther,
                                bool includeProtected = true);
// Asks once a second. False: the resource is gone, or the process has been asked to stop.
[[nodiscard]] bool WaitForPseudoResourceLock(Handle resource);
int16_t GetPseudoResourceLockOwner(ResType type, int16_t id);  // a process of the server; 0: nobody
// Gives it back.
bool UnloadPseudoResource(ResType type, int16_t id);
bool UnloadPseudoResourceOfHandle(Handle resource);

// Changing. The current file takes the handle unless this fails, and stores it in place of the
// resource that it has, if any.
[[nodiscard]] bool PutPseudoResource(OwnedHandle&& data, ResType type, int16_t id);
[[nodiscard]] bool PutPseudoResource(std::string_view bytes, ResType type, int16_t id);
// For data that lies in the server's byte order already.
[[nodiscard]] bool PutPseudoResourceNoSwap(OwnedHandle&& data, ResType type, int16_t id);
// The same for a new resource only: one that exists stays as it is, and that is no failure.
[[nodiscard]] bool PutPseudoResourceNoReplace(OwnedHandle&& data, ResType type, int16_t id);
// Into a local file at once. Date 0 is now.
[[nodiscard]] bool AddPseudoResourceData(std::string_view data, ResType type, int16_t id,
                                         uint32_t date = 0);
// After the bytes of a handle were changed.
[[nodiscard]] bool WritePseudoResource(Handle resource);
[[nodiscard]] bool RemovePseudoResource(Handle resource);
[[nodiscard]] bool RemovePseudoResourceById(ResType type, int16_t id, bool includeProtected = true);

// The handle itself. Purgeable: nobody needs it now.
bool LockPseudoResource(Handle resource);
bool UnlockPseudoResource(Handle resource);
bool MakePseudoResourcePurgeable(Handle resource);
bool MakePseudoResourceNonPurgeable(Handle resource);
// The caller owns it from now on; the resource remains. Null when no file holds it.
OwnedHandle DetachPseudoResource(Handle resource);

// Asking. What is missing has the type '????' or '!!!!', the id -10000, date 0 and no name.
bool GetPseudoResInfo(Handle resource, int16_t& id, ResType& type);
uint32_t GetPseudoResourceHandleDate(Handle resource);
uint32_t GetPseudoResourceDate(ResType type, int16_t id, bool includeProtected = true);
int32_t GetPseudoResourceSize(ResType type, int16_t id);
PStr<31> GetPseudoResourceName(ResType type, int16_t id);
[[nodiscard]] bool SetPseudoResourceName(ResType type, int16_t id, PView name);
int16_t GetPseudoResIDByName(ResType type, PView name);  // 0: none

// Of the current file.
std::vector<PStr<31>> GetPseudoResourceNames(ResType type);  // in the order of the ids
std::vector<int16_t> GetPseudoResourceIDs(ResType type);
std::vector<ResType> GetPseudoResourceTypes();
int32_t CountPseudoResourceTypes();
ResType GetIndPseudoResourceType(int32_t n);
int32_t CountPseudoResources(ResType type, bool includeProtected = true);
int16_t UniquePseudoResID(ResType type);  // 0: all are taken

// Files, by number.
int16_t CurPseudoResFile();
void UsePseudoResFile(int16_t file);  // 0: the structure's
int16_t StructurePseudoResFile();     // 0: no database is open
// The file that holds a resource; 0: none.
int16_t FindPseudoResFileOfHandle(Handle resource);
int16_t FindPseudoResFileOfResource(ResType type, int16_t id);
// 0 when it can't be had. An existing file is opened.
int16_t CreatePseudoResFileFromSpec(const FSSpec& file, OSType creator, OSType type);
int16_t OpenPseudoResFileByPath(PView path);  // -1: it is no path
bool IsLocalPseudoResFile(int16_t file);
bool IsPseudoResFileNative(int16_t file);  // big-endian
[[nodiscard]] bool UpdatePseudoResFile(int16_t file);
[[nodiscard]] bool ClosePseudoResFile(int16_t file, bool update);

// Puts the process's current file back as it was.
class StPseudoResFile {
 public:
  explicit StPseudoResFile(int16_t file) : fBefore(CurPseudoResFile()) { UsePseudoResFile(file); }
  ~StPseudoResFile() { UsePseudoResFile(fBefore); }
  StPseudoResFile(const StPseudoResFile&) = delete;
  StPseudoResFile& operator=(const StPseudoResFile&) = delete;

 private:
  int16_t fBefore;
};

// Writes what changed in local files.
void FlushLocalPseudoResFiles();
// For the main loop: does so ten seconds after the last time, when there is something to write.
void FlushLocalPseudoResFilesIfDue();
// The bytes that were freed.
int32_t PurgePseudoResourcesForMemory(int32_t wanted);

// How often a resource has been written since the start, by this client. Who keeps something that
// was made from it sees whether it is still good.
int16_t GetResourceWriteCount(ResType type, int16_t id);

// Databases open with their resources from now on, and gStructure answers from them.
void InstallPseudoResources();

}  // namespace zv
