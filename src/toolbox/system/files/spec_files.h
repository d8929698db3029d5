// Files named by specification: their resource forks, and what packages say about themselves.
#pragma once

#include "platform/files/catalog.h"
#include "toolbox/core/pstring.h"

namespace zv {

HFSUniStr255 GetForkName(bool resourceFork);

// Outputs may be null. False, and zeros: the item is no bundle.
bool GetBundlePackageInfo(const FSRef& item, OSType* type, OSType* creator);
bool GetBundlePackageInfoOfSpec(const FSSpec& item, OSType* type, OSType* creator);

// From the resource fork, or from the data fork when that holds none. With kPermCurrent, a file
// that is open already gives the number that it has. -1: there are no resources.
int16_t OpenResourceForkOfFile(const FSSpec& file, int8_t permission);
OSErr CreateFileFromSpec(const FSSpec& file, OSType creator, OSType type);
// Of a colon path of any length. kErrNotFound: there is no such file yet, but `file` names its
// place; with `create` it is made as a text.
OSErr PathToFileSpec(PView path, FSSpec& file, bool create);
// Makes the file when it is missing. In the data fork, an existing file is replaced.
OSErr CreateResourceFork(const FSSpec& file, OSType creator, OSType type, bool inDataFork);

// The code file in a folder that an alias leads to: the alias that comes first there, and what that
// leads to.
bool ResolveFolderAliasToFile(const FSSpec& alias, FSSpec* file);

}  // namespace zv
