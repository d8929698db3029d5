// Between path texts and the platform's references to items. Outputs are empty after a failure.
#pragma once

#include <string>
#include <string_view>

#include "platform/files/process.h"
#include "toolbox/core/string.h"

namespace zv {

class VPath;

bool PathToFSRef(const VString& path, FSRef* ref);  // false: nothing there
bool FSSpecToFSRef(const FSSpec& spec, FSRef* ref);

// Colon paths, without a ":" at the end. The item of a specification need not exist, its folder
// must.
bool FSRefToHFSPath(const FSRef& ref, VString& path);
bool FSSpecToHFSPath(const FSSpec& spec, VString& path);
OSErr FSSpecToPath(const FSSpec& spec, VString& path);  // the same with the platform's result

// Slash paths.
bool FSRefToPosixPath(const FSRef& ref, VString& path);
bool FSSpecToPosixPath(const FSSpec& spec, VString& path);
// In place, of an item whose folder exists.
bool HFSToPosixPath(VString& path);

// Specifications hold names in Mac Roman. False: the name can't be written so.
std::u16string GetNameOfSpec(const FSSpec& spec);
bool SetNameOfSpec(std::u16string_view name, FSSpec& spec);

// kErrNoSuchProcess: none is running.
OSErr FindProcessBySignature(OSType signature, ProcessSerialNumber* process);
// Has the file manager show the item or, when asked, the first one in the folder.
bool RevealInFinder(const VPath& item, bool showContents);

}  // namespace zv
