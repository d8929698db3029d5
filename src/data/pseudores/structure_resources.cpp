// The structure's resources as other rooms ask for them, and how they come and go with a database.

#include <algorithm>
#include <string>
#include <tuple>

#include "data/pseudores/pseudo_res_chain.h"
#include "data/pseudores/pseudo_res_custom.h"
#include "data/pseudores/pseudo_res_server.h"
#include "data/pseudores/written_resources.h"
#include "net/link/database_steps.h"
#include "net/link/link_host.h"
#include "net/link/request_link.h"
#include "net/link/server_connection.h"
#include "net/link/structure_cache.h"
#include "net/protocol/resource_types.h"
#include "platform/base/text_memory.h"
#include "shell/base/locations.h"
#include "toolbox/core/memory_pressure.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/structure_calls.h"
#include "toolbox/system/files/file.h"

namespace zv {
namespace {

// In the file that the call names, which is the current one meanwhile.
template <class Work>
void InFileOf(StructureCall& call, const Work& work) {
  // The file stays current until this function ends. A handler that returns early leaves only its
  // lambda, so the error is still copied to the call after it.
  const StPseudoResFile file(call.file);
  work(static_cast<int16_t>(call.id));
  call.error = PseudoResError();
}

// Big-endian numbers or names, as plug-ins read them.
template <class Item, class List>
Handle ListHandle(const List& list) {
  // Building the vector turns each element into the layout that plug-ins read: three IDs become
  // three be16, a handle of 6 bytes. An empty list gives a null handle, not one of size 0.
  const std::vector<Item> items(list.begin(), list.end());
  return items.empty() ? nullptr : NewHandleOf(items.data(), items.size() * sizeof(Item));
}

// The flag works both ways: it comes in as the wish to edit, and is cleared before the call so
// that a plain read answers false. Only GetPseudoResourceForEdit can set it again.
void Get(StructureCall& call) {
  InFileOf(call, [&](int16_t id) {
    const bool forEdit = std::exchange(call.flag, false);
    call.handle = forEdit ? GetPseudoResourceForEdit(call.type, id, call.flag)
                          : GetPseudoResource(call.type, id);
  });
}

// Here the call's ID is a position among the resources of the type, not a resource ID.
void GetIndexed(StructureCall& call) {
  InFileOf(call, [&](int16_t n) { call.handle = Get1IndPseudoResource(call.type, n); });
}

void Count(StructureCall& call) {
  InFileOf(call, [&](int16_t) { call.result = CountPseudoResources(call.type); });
}

// A resource can be named in three ways, tried in this order: by handle, which yields ID and type;
// by name, if there is no handle and the ID is 0; otherwise by ID. ID 0 with an empty name means
// the resource numbered 0.
void Info(StructureCall& call) {
  InFileOf(call, [&](int16_t id) {
    if (call.handle && !GetPseudoResInfo(call.handle, id, call.type)) return;
    const bool isNamed = !call.handle && id == 0 && !call.name.IsEmpty();
    // A name that isn't found is answered with ID 0, and the size in the call is left as it was.
    if (isNamed && (id = GetPseudoResIDByName(call.type, call.name)) == 0) {
      call.id = 0;
      return;
    }
    // The name is fetched only if the caller didn't search by it.
    if (!isNamed) call.name = GetPseudoResourceName(call.type, id);
    call.id = id;
    call.result = GetPseudoResourceSize(call.type, id);
  });
}

void ListIDs(StructureCall& call) {
  InFileOf(call, [&](int16_t) { call.handle = ListHandle<be16>(GetPseudoResourceIDs(call.type)); });
}

void ListNames(StructureCall& call) {
  InFileOf(call,
           [&](int16_t) { call.handle = ListHandle<PStr<31>>(GetPseudoResourceNames(call.type)); });
}

void SetName(StructureCall& call) {
  InFileOf(call, [&](int16_t id) {
    // A handle decides over the ID and type in the call, and if it can't be resolved nothing is
    // renamed. The result can be ignored because InFileOf passes the error on.
    if (!call.handle || GetPseudoResInfo(call.handle, id, call.type))
      std::ignore = SetPseudoResourceName(call.type, id, call.name);
    call.id = id;
  });
}

void Remove(StructureCall& call) {
  InFileOf(call, [&](int16_t id) {
    if (call.handle) {
      std::ignore = RemovePseudoResource(call.handle);
    } else {
      if (id == 0 && !call.name.IsEmpty()) id = GetPseudoResIDByName(call.type, call.name);
      // After a failed search by name the ID is still 0, which is also a valid ID. Type X, ID 0
      // and an unknown name must remove nothing, while ID 0 with an empty name removes resource 0.
      if (id != 0 || call.name.IsEmpty()) std::ignore = RemovePseudoResourceById(call.type, id);
    }
  });
}

// Callers needn't have the structure current: it is made so for this one call.
OSErr Put(ResType type, int16_t id, std::string_view bytes) {
  const StPseudoResFile file(StructurePseudoResFile());
  return PutPseudoResource(bytes, type, id) ? OSErr{0} : PseudoResError();
}

OSErr RemoveByID(ResType type, int16_t id) {
  const StPseudoResFile file(StructurePseudoResFile());
  return RemovePseudoResourceById(type, id) ? OSErr{0} : PseudoResError();
}

// Comes in the middle of another request, whose caller may still want to know the error.
void PseudoResourceChangedOnServer(const ResourceNotice& notice) {
  // ServerChanged may set the error, so it is saved here and put back below. A notice about a file
  // that isn't open here has no effect.
  const int16_t error = PseudoResError();
  if (CPseudoResFile* file = gPseudoResManager.FindPseudoResFileByServerRef(notice.file))
    file->ServerChanged({notice.type, notice.id}, notice.kind);
  PseudoResError() = error;
}

// Can be called again while the structure is open. The custom file is attached to the structure
// and therefore comes second; whatever becomes of it, the answer is true.
bool OpenStructureFiles() {
  if (gPseudoResManager.StructureFile()) return true;
  FSSpec cache;
  const std::unique_ptr<VFolder> folder = GetSpecialLocation(kClientLocalFolder, true);
  if (!folder || VFile(*folder, ResourceCacheName()).GetFSSpec(cache) != 0) return false;
  if (OpenServerPseudoResFile(cache) == 0) return false;
  OpenCustomPseudoResFile(*gPseudoResManager.StructureFile(), gSettings.applicationCreator);
  return true;
}

// The tables with their lists of forms, and what there is one of: settings and lists. Forms,
// methods and pictures come when they are used.
bool IsReadAtOpening(const PseudoResMap::TypeList& list) {
  if (list.type == kTableType || list.type == kTableFormsType || list.type == kMenuBarsType)
    return true;
  const bool isLarge = list.type == kFormType || list.type == kCodeType || list.type == "PICT"_4;
  // A type with a single entry is read now, one with two waits until it is used. The large types
  // wait even if there is only one of them.
  return list.entries.size() == 1 && !isLarge;
}

// The next steps would ask one after the other, and wait each time for a slow line.
bool LoadWhatOpeningReads() {
  // Needs the open structure file. The answer is true however the loading went, so this step can't
  // stop the opening.
  const be16 allTables(-1);
  gPseudoResManager.StructureFile()->LoadTogether(
      IsReadAtOpening, {{req_nbfic, BytesOf(allTables)}, {req_gettabpack}});
  return true;
}

// Makes one that an older or incomplete structure lacks, and fills up one that is too short. What
// can't be read stays as it is.
void Complete(PseudoResKey key, std::string_view usual, size_t shortest) {
  const Handle stored = gStructure.GetResource(key.type, key.id);
  // No handle and no error means that the resource is missing and may be made. With an error it
  // may well exist, and writing would replace what is there.
  if (!stored && gStructure.ReadingError() != 0) return;
  std::string bytes(stored ? BytesOfHandle(stored) : std::string_view());
  if (stored && bytes.size() >= shortest) return;
  // Stored bytes are kept and only the tail is taken from the usual ones: choice lists of 6 bytes,
  // with 10 required, get bytes 6 to 49 and end up 50 long. The min keeps substr from throwing
  // when more is stored than is usual.
  bytes += usual.substr(std::min(bytes.size(), usual.size()));
  gStructure.PutResource(key.type, key.id, bytes);
}

bool CompleteStructure() {
  const std::string zeros(50, '\0');
  // The substr is taken of a view, because that of the string would be a temporary and leave
  // noMethods dangling. Both views point into zeros.
  const std::string_view noMethods = std::string_view(zeros).substr(0, 20), noLists = zeros;
  Complete({kDatabaseMethodsType, 0}, noMethods, noMethods.size());
  Complete({kChoiceListsType, 0}, noLists, 10);
  // With 0 as the shortest length an existing one is never touched, even if empty; a missing one
  // gets a single byte.
  Complete({"Look"_4, 128}, "\xFF", 0);
  return true;
}

void CloseStructureFiles(bool) {
  if (CPseudoResFile* structure = gPseudoResManager.StructureFile())
    gPseudoResManager.Close(*structure, true);
}

}  // namespace

int16_t OpenServerPseudoResFile(const FSSpec& cache) {
  // Comes first, since it supplies the reference by which the structure is opened below.
  ReadServerFileList(sendxrequest(req_ListPseudoResFiles));
  const be16 one(1);
  const ServerReply time = sendxrequest(req_currenttime, BytesOf(one));
  uint32_t now;
  GetDateTime(&now);
  // Ours at 1000 and the server's at 940 give 60; the other way round the unsigned difference
  // wraps, and the cast makes it -60. Without a body the former offset stays.
  if (time.HasBody()) gServerClockOffset = static_cast<int32_t>(now - time.Reader().U32());

  auto file = std::make_unique<CPseudoResFile>(cache, false);
  // On failure the unique_ptr deletes the file, and neither the list of open files nor the current
  // structure has changed.
  if (!file->OpenOnServer(gServerPseudoResFiles.structure)) return 0;
  CPseudoResFile& structure = gPseudoResManager.Link(std::move(file));
  gPseudoResManager.SetStructurePseudoResFile(&structure);
  return structure.Number();
}

void InstallPseudoResources() {
  gStructure.Get = Get;
  gStructure.GetIndexed = GetIndexed;
  gStructure.Info = Info;
  gStructure.Count = Count;
  gStructure.IdList = ListIDs;
  gStructure.NameList = ListNames;
  gStructure.SetName = SetName;
  gStructure.Remove = Remove;

  gStructure.IsOpen = [] { return gPseudoResManager.StructureFile() != nullptr; };
  gStructure.GetResource = [](ResType type, int16_t id) -> Handle {
    CPseudoResFile* structure = gPseudoResManager.StructureFile();
    return structure ? structure->GetResource({type, id}) : nullptr;
  };
  // A missing resource doesn't count as an error here; Complete relies on this to tell missing
  // from unreadable.
  gStructure.ReadingError = []() -> OSErr {
    return PseudoResError() == kPseudoResNotFound ? int16_t{0} : PseudoResError();
  };
  gStructure.PutResource = Put;
  gStructure.RemoveResource = RemoveByID;
  gStructure.UniqueId = [](ResType type) {
    const StPseudoResFile file(StructurePseudoResFile());
    return UniquePseudoResID(type);
  };

  gLinkHost.TakeResourceNotice = PseudoResourceChangedOnServer;
  AtMemoryPressure(kFreeStructureResources, PurgePseudoResourcesForMemory);
  AtDatabaseOpen(kOpenStructureFile, OpenStructureFiles);
  // This step and the next work on the structure, so the file must have been opened before them.
  AtDatabaseOpen(kCountRecords, LoadWhatOpeningReads);
  AtDatabaseOpen(kReadStructureSettings, CompleteStructure);
  AtDatabaseClose(kCloseStructureFiles, CloseStructureFiles);
}

}  // namespace zv
