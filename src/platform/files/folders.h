#pragma once

// The folders that the host keeps for its users and programs, and aliases: records and files that
// lead to another item.

#include <string_view>

#include "platform/files/file_types.h"

namespace zv {

enum FolderDomain : int16_t {
  kUserDomain = -32763,
  kLocalDomain = -32765,
  kSystemDomain = -32766,
  kOnStartUpDisk = -32768,  // the user's folder, else the machine's
};

// `type`: "pref"_4 preferences, "docs"_4 documents, "desk"_4 the desktop, "down"_4 downloads,
// "asup"_4 application support, "temp"_4 and others. kErrNotFound: unknown, or missing and not to
// be created.
OSErr FSFindFolder(int16_t domain, OSType type, bool create, FSRef* folder);
OSErr FindFolder(int16_t domain, OSType type, bool create, int16_t* volume, int32_t* folder);

// An alias record finds its item by its place relative to the alias first, then by its full path.
// The caller owns the handle.

// kErrNotFound comes with a good record: the item may be made later. `relativeTo` may be null.
OSErr FSNewAliasUnicode(const FSRef* relativeTo, const FSRef& parent, std::u16string_view name,
                        bool isFolder, Handle* alias);
OSErr ResolveAlias(const FSSpec* relativeTo, Handle alias, FSSpec* target);
OSErr FSResolveAlias(const FSRef* relativeTo, Handle alias, FSRef* target);

// Alias files hold a record as resource 'alis' 0 and have kFlagAlias; links of the host count too.
OSErr FSIsAliasFile(const FSRef& item, Boolean* isAlias, Boolean* isFolder);

// Replaces an alias by what it leads to, in the end or, without `followChain`, at its first step.
// An item that is no alias stays. The user is never asked; kErrNotFound: it leads nowhere.
OSErr FSResolveAliasFile(FSRef* item, bool followChain, Boolean* isFolder, Boolean* wasAlias);
OSErr ResolveAliasFile(FSSpec* item, bool followChain, Boolean* isFolder, Boolean* wasAlias);

}  // namespace zv
