#pragma once

// How names of items look on disk, and which names mean the same item. For the sources of the file
// services.
//
// On disk a name is UTF-8, with ":" where the catalog shows "/". The names that we give are
// composed, as are all in the catalog. Bytes that aren't UTF-8 appear as U+F700 + byte.

#include <string>
#include <string_view>

#include "platform/files/file_types.h"

namespace zv {

// kErrBadName: a name that no item can have ("", ".", "..", with ":" or a zero, or too long).
OSErr DiskName(std::u16string_view name, std::string* diskName);
std::u16string CatalogName(std::string_view diskName);
void SetName(std::u16string_view name, HFSUniStr255* out);

// Mac Roman, as in file specifications.
std::u16string NameFromMac(ConstStr255Param name);

// Equal for names that mean the same item; also the order of listings.
std::u16string FoldedName(std::u16string_view name);

// Side files keep what the disk has no other place for, so the catalog never shows them.
inline bool IsSideFileName(std::string_view diskName) { return diskName.starts_with("._"); }

// The name under which the item stands in the folder: the exact one first, else one that differs in
// composition, else one that differs in case. Empty: none.
std::string FindNameInFolder(const std::string& folder, std::u16string_view name);

}  // namespace zv
