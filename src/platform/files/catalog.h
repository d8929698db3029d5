#pragma once

// The catalog: naming items, reading and changing what is known about them, making, deleting,
// renaming, moving and listing them.
//
// Names are 16-bit texts of at most 255 characters in which "/" is allowed and ":" is not. Looking
// one up goes by the exact name first, then without regard to composition and case.

#include <string>
#include <string_view>

#include "platform/files/file_types.h"

namespace zv {

// `name` is an item of the folder, a path from the folder (":Sub:file", "::" goes up) or a full
// path
// ("Disk:Folder:file"); empty for the folder itself. kErrNotFound: only the item itself is missing,
// and `spec` names the place for it. kErrBadName: a name has more than 31 bytes; go through
// FSMakeFSRefUnicode.
OSErr FSMakeFSSpec(int16_t volume, int32_t folder, ConstStr255Param name, FSSpec* spec);

OSErr FSpMakeFSRef(const FSSpec& spec, FSRef* ref);
OSErr FSMakeFSRefUnicode(const FSRef& parent, std::u16string_view name, FSRef* ref);

// Slash paths in UTF-8. A link at the end of the path stands for itself. "/Volumes/Name/..." is
// understood, never returned.
OSErr FSPathMakeRef(std::string_view path, FSRef* ref, Boolean* isFolder = nullptr);
OSErr FSRefMakePath(const FSRef& ref, std::string* path);
// For loaded modules: zero-terminated, kErrBadName when `size` bytes don't hold it.
extern "C" OSStatus FSRefMakePath(const FSRef* ref, uint8_t* path, uint32_t size);

// Colon paths, without a final ":" when returned. A relative one starts at the working directory.
OSErr RefFromColonPath(std::u16string_view path, FSRef* ref);
OSErr ColonPathOfRef(const FSRef& ref, std::u16string* path);

// `fields` are CatalogField bits; every output may be null. Using the parent of a volume's root
// gives kErrNotFound.
OSErr FSGetCatalogInfo(const FSRef& ref, uint32_t fields, FSCatalogInfo* info,
                       HFSUniStr255* name = nullptr, FSSpec* spec = nullptr,
                       FSRef* parent = nullptr);
OSErr FSSetCatalogInfo(const FSRef& ref, uint32_t fields, const FSCatalogInfo& info);

// `info` may be null with no fields.
OSErr FSCreateFileUnicode(const FSRef& parent, std::u16string_view name, uint32_t fields,
                          const FSCatalogInfo* info, FSRef* ref = nullptr, FSSpec* spec = nullptr);
OSErr FSCreateDirectoryUnicode(const FSRef& parent, std::u16string_view name, uint32_t fields,
                               const FSCatalogInfo* info, FSRef* ref = nullptr,
                               FSSpec* spec = nullptr, int32_t* number = nullptr);
OSErr PBCreateDirectoryUnicodeSync(const FSRef& parent, std::u16string_view name, int32_t* number);

// kErrBusy: the folder isn't empty. Files may be open.
OSErr FSDeleteObject(const FSRef& ref);
OSErr FSpDelete(const FSSpec& spec);

// Neither ever replaces another item, and moving stays on the volume. The old reference stays good.
OSErr FSRenameUnicode(const FSRef& ref, std::u16string_view name, FSRef* renamed = nullptr);
// Both at once.
OSErr FSMoveAndRename(const FSRef& ref, const FSRef& folder, std::u16string_view name);

// A listing as the folder was when it was opened, sorted by name, so that deleting while walking is
// safe. Items deleted since are left out.
class FolderListing;
using FSIterator = FolderListing*;
OSErr FSOpenIterator(const FSRef& folder, FSIterator* iterator);
// Up to `maximum` items into the arrays, each of which may be null. kErrNoMoreItems comes together
// with the last ones.
OSErr FSGetCatalogInfoBulk(FSIterator iterator, int32_t maximum, int32_t* count, uint32_t fields,
                           FSCatalogInfo* infos, FSRef* refs, HFSUniStr255* names);
OSErr FSCloseIterator(FSIterator iterator);

// The same order by index from 1; kErrNotFound past the end.
OSErr GetIndexedItem(int16_t volume, int32_t folder, int32_t index, FSSpec* spec,
                     uint32_t fields = kCatNone, FSCatalogInfo* info = nullptr);

OSErr FSpCreate(const FSSpec& spec, OSType creator, OSType type);
OSErr FSpGetFInfo(const FSSpec& spec, FInfo* info);  // files only
OSErr FSpSetFInfo(const FSSpec& spec, const FInfo& info);

struct LSItemInfo {
  OSType type = 0;
  OSType creator = 0;
  std::u16string extension;  // without the "."
  bool isFolder = false;
  bool isPackage = false;  // a folder that is shown as one document
  bool isInvisible = false;
  bool isAlias = false;
};
OSErr LSCopyItemInfoForRef(const FSRef& ref, LSItemInfo* info);

}  // namespace zv
