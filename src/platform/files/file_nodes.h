#pragma once

// Where items stand on disk: the table behind directory numbers and references. For the sources of
// the file services.
//
// An item gets its number when it is first seen. The table remembers its folder, its name and which
// file that was, so that a number stays good when the item is renamed or moved, by us or by others,
// and when an editor replaces the file by a new one. Numbers are never used again.

#include <string>
#include <string_view>

#include "platform/files/file_types.h"

struct statx;

namespace zv {

struct NodeID {
  int16_t volume = 0;
  int32_t number = 0;
  bool operator==(const NodeID&) const = default;
};

FSRef RefOfNode(NodeID node);
OSErr NodeOfRef(const FSRef& ref, NodeID* node);  // kErrInvalidRef

// The folder that a volume and a directory number name. Volume 0 is the default one, folder 0 its
// working directory or a volume's root.
OSErr NodeOfFolder(int16_t volume, int32_t folder, NodeID* node);

// The item's present path, and what the disk says about it.
OSErr PathOfNode(NodeID node, std::string* path, struct statx* status = nullptr);

// The item at an absolute path. A link at its end stands for itself.
OSErr NodeOfPath(const std::string& path, NodeID* node);

// An item that was just seen in a folder whose path is known.
NodeID NodeInFolder(NodeID folder, const std::string& folderPath, const std::string& diskName,
                    const struct statx& status);

NodeID ParentOfNode(NodeID node);  // of a root: number kParentOfRootID, which has no path
std::u16string NameOfNode(NodeID node);

// What this program did to an item itself.
void NodeWasMoved(NodeID node, NodeID folder, const std::string& diskName);
void NodeWasDeleted(NodeID node);

// The name for a file specification: the item's own in Mac Roman; when it is too long or has other
// characters, a beginning of it, "#", the node's number in hexadecimal and the extension.
std::string MacNameOfNode(NodeID node);
// The item that such a name means; number 0: none.
NodeID NodeOfShortName(NodeID folder, std::u16string_view name);

std::string PathInFolder(const std::string& folder, std::string_view diskName);

// Like lstat, with the birth time that tells a file from a later one of the same inode.
int StatItem(const std::string& path, struct statx* status);

OSErr ErrorOfErrno(int hostErrno);

}  // namespace zv
