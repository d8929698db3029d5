// Items of the file system, named by colon paths: "Disk:Folder:file". Folders end with ":"; a path
// that begins with ":" starts at the working directory. VFile and VFolder derive from VPath.
#pragma once

#include <memory>
#include <string_view>

#include "platform/files/file_types.h"
#include "toolbox/core/object.h"
#include "toolbox/core/string.h"

namespace zv {

class VFileObject_Mac;
class VFolder;

// What stands at a path. Asked once and then remembered, until this object changes the disk.
enum PathState : int32_t {
  kPathNotAsked = 0,
  kNothingAtPath = 1,
  kOtherKindAtPath = 2,  // a file where a folder is meant, or the other way round
  kPathExists = 3,
  // Files: open, with a permission.
  kOpenToRead = 4,
  kOpenToWrite = 5,
  kOpenToReadWrite = 6,
  kOpenShared = 7,
};

// Calls with an int32_t answer 0 or a FileError.
class VPath : public VObject {
 public:
  PathState GetState() const;
  bool Exists() const { return GetState() >= kPathExists; }
  bool ExistsAsOtherKind() const { return GetState() == kOtherKindAtPath; }
  virtual bool IsFolder() const = 0;

  const VText& GetPathText() const { return fPath; }
  virtual void GetPath(VString& path) const;
  virtual int32_t GetName(VString& name) const;
  // With its "."; empty for folders and names without one.
  void GetExtension(VString& extension) const;
  bool GetPosixPath(VString& path) const;
  // Null: not known.
  std::unique_ptr<VFolder> GetParentFolder() const;
  int32_t GetFSSpec(FSSpec& spec) const;
  bool GetFSRef(FSRef& ref) const;  // false: the item doesn't exist

  // For the owner. IsWritable also asks whether the system lets us write.
  int32_t MakeWritable();
  bool IsWritable() const;

  const VFileObject_Mac& GetItem() const { return Item(); }

 protected:
  VPath() = default;
  explicit VPath(const VString& path) : fPath(path) {}
  explicit VPath(std::u16string_view path) : fPath(path) {}

  // Learns about the disk when it is asked, so it changes in constant paths too.
  virtual VFileObject_Mac& Item() const = 0;
  void TakePathFromItem();  // the text becomes the item's own path
  // Before it is made: its folder may be there by now, or others deleted the item.
  void FindPlace();

  VText fPath;
  mutable PathState fState = kPathNotAsked;
};

// Parts of path texts. The output may be the path itself.

enum PathSeparator : int32_t { kColonPath = 1, kSlashPath = 2, kBackslashPath = 3 };

// "file" of "Disk:Folder:file", "Folder" of "Disk:Folder:", "Disk" of "Disk:".
void GetNamePartOfPath(const VString& path, VString& name);
// "Disk:Folder" of "Disk:Folder:file" and of "Disk:Folder:Sub:". The whole path when it has one
// part only.
void GetFolderPartOfPath(const VString& path, VString& folder,
                         PathSeparator separator = kColonPath);
// "Disk:Folder" of "Disk:Folder:"; empty without a ":".
void GetPathBeforeLastColon(const VString& path, VString& before);

}  // namespace zv
