#pragma once

// The Resource Manager: open resource files, searched newest first, and the handles of their
// resources. Every call sets ResError.

#include "platform/files/res_file.h"

namespace zv {

// The system's own file ends every search. It holds nothing and can't be closed.
constexpr int16_t kSystemResFile = 0;

OSErr ResError();

// Opens the program's own file, Contents/Resources/ZvClient.rsrc beside the executable's folder, to
// read it; -1 without one. Called once, before anything else is opened.
int16_t OpenProgramResources();

// The newly opened file becomes the current one, where searches begin; they go on to older files
// only. A file that is open already is opened again with kPermRead only; any other permission gives
// the number that it has.
OSErr FSOpenResourceFile(const FSRef& file, const HFSUniStr255& forkName, int8_t permission,
                         int16_t* number);
// From the resource fork. -1: failed, see ResError.
int16_t FSpOpenResFile(const FSSpec& file, int8_t permission);
bool FSResourceFileAlreadyOpen(const FSRef& file, int16_t* number);

// Writes an empty map. kErrExists: the fork holds one already.
OSErr FSCreateResourceFork(const FSRef& file, const HFSUniStr255& forkName);

// Writes what changed and frees the file's resources; detached ones live on.
void CloseResFile(int16_t number);
void UpdateResFile(int16_t number);

int16_t CurResFile();
void UseResFile(int16_t number);
int16_t HomeResFile(Handle resource);  // -1: no resource

// Finding resources: "1" = in the current file alone. The same resource gives the same handle until
// it is released; null: ResError is kErrResNotFound. Indexes count from 1, names ignore case.

Handle GetResource(ResType type, int16_t id);
Handle Get1Resource(ResType type, int16_t id);
Handle GetNamedResource(ResType type, ConstStr255Param name);
Handle Get1NamedResource(ResType type, ConstStr255Param name);
Handle GetIndResource(ResType type, int16_t index);
Handle Get1IndResource(ResType type, int16_t index);
int16_t CountResources(ResType type);
int16_t Count1Resources(ResType type);
int16_t CountTypes();
int16_t Count1Types();
void GetIndType(ResType* type, int16_t index);  // 0 past the end
void Get1IndType(ResType* type, int16_t index);
int16_t UniqueID(ResType type);  // the lowest free one from 128
int16_t Unique1ID(ResType type);

void LoadResource(Handle resource);
void ReleaseResource(Handle resource);  // a changed one stays until it is written
void DetachResource(Handle resource);   // the caller owns the handle from then on

void GetResInfo(Handle resource, int16_t* id, ResType* type, StringPtr name);
void SetResInfo(Handle resource, int16_t id, ConstStr255Param name);  // null or empty: keeps it
int16_t GetResAttrs(Handle resource);
void SetResAttrs(Handle resource, int16_t attributes);
int32_t GetResourceSizeOnDisk(Handle resource);

// Hands the handle over to the current file. A twin of the same type and id is not looked for.
void AddResource(Handle data, ResType type, int16_t id, ConstStr255Param name);
// Takes the resource out of its file, whichever is current; the caller owns the handle then.
void RemoveResource(Handle resource);
void ChangedResource(Handle resource);
void WriteResource(Handle resource);

// 'STR ' resource: length-prefixed text, owned by its file.
Handle GetString(int16_t id);
// Item `index` of a 'STR#' list; empty when missing.
void GetIndString(StringPtr text, int16_t id, int16_t index);

}  // namespace zv
