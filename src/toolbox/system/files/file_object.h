// How files and folders are known to the platform: by reference while they exist, by folder and
// name while they don't, so that they can be named before they are made.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "platform/files/file_types.h"
#include "toolbox/core/string.h"
#include "toolbox/system/files/file_errors.h"

namespace zv {

class VFolder;
class VPath;

// Calls with an int32_t answer 0 or a FileError.
class VFileObject_Mac {
 public:
  // kFileNoPlace: neither the item nor its folder exists.
  int32_t SetFromPath(std::u16string_view path);
  // kFileNotFound also when only the item is missing, which then can be made.
  int32_t SetFromFolderAndName(const VFolder& folder, const VString& name);
  void SetFromFSSpec(const FSSpec& spec);
  void SetFromFSRef(const FSRef& ref);

  bool IsKnown() const { return fKnown != kNothing; }
  // Looks at the disk.
  bool Refresh(bool* isFolder = nullptr);
  bool CopyFSRef(FSRef* ref) const;  // false: the item doesn't exist

  // Afterwards the object still names the place. Folders must be empty.
  int32_t Delete();
  int32_t Rename(const VString& newName);

  // Permission bits.
  int32_t SetAccessMode(uint16_t mode, bool add);
  int32_t GetAccessMode(uint16_t* mode) const;

  int32_t GetName(VString& name) const;
  bool GetHFSPath(VString& path) const;
  bool GetPosixPath(VString& path) const;
  std::unique_ptr<VFolder> GetParentFolder() const;  // null: not known
  int32_t GetFSSpec(FSSpec* spec) const;

  int16_t GetVolume() const;  // 0: not known
  int32_t GetVolumeSpace(uint64_t* free, uint64_t* total) const;
  // Universal time. The answer counts seconds from 1904; 0: not known. Outputs may be null.
  int64_t GetModificationDate(DateRecord* date, int32_t* timeOfDay) const;

 protected:
  VFileObject_Mac() = default;
  ~VFileObject_Mac() = default;

  enum Known : uint8_t { kNothing, kPlace, kItem };
  Known fKnown = kNothing;
  FSRef fRef;            // kItem: the item; kPlace: its folder
  std::u16string fName;  // kPlace
};

enum SpecialFolder : int32_t {
  kUserDocumentsFolder = 0,
  kLocalSharedFolder = 1,  // made when missing
};

class VFolder_Mac final : public VFileObject_Mac {
 public:
  int32_t SetToSpecialFolder(SpecialFolder kind);
  int32_t SetFromVolumeAndDirectory(int16_t volume, int32_t directory, PView name = {});

  int32_t Create();  // 0 too when it exists
  // With `resolveAlias`, of the folder that an alias leads to.
  int32_t GetVolumeAndNodeID(int32_t* nodeID, int16_t* volume, bool resolveAlias) const;
};

// Outputs may be null.
int32_t GetVolumeSpace(int16_t volume, uint64_t* free, uint64_t* total);
int64_t UTCDateTimeToDateAndTime(const UTCDateTime& when, DateRecord* date, int32_t* timeOfDay,
                                 bool localTime);
UTCDateTime LocalDateAndTimeToUTC(const DateRecord& date, int32_t timeOfDay);

// The caller owns the handle. The target need not exist, its folder must. `relativeTo` may be null.
int32_t NewAliasForPath(const VPath& target, OwnedHandle& alias, const VPath* relativeTo);

}  // namespace zv
