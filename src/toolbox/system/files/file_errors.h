// Results of everything that is done with files and folders, and what the platform said about them.
#pragma once

#include <vector>

#include "platform/files/file_types.h"
#include "toolbox/core/object.h"
#include "toolbox/core/string.h"

namespace zv {

// Stored with settings and shown to users. Streams share the numbers from 100 on.
enum FileError : int32_t {
  kFileOk = 0,
  kFileFailed = -1,         // for a reason without a number of its own
  kFileBadPermission = -2,  // not one of StreamFile::Permission
  kFileNoPlace = -3,        // neither the item nor its folder exists
  kFileNoMemory = 100,
  kFileAtEnd = 200,  // fewer bytes than asked were there
  kFileNotOpen = 201,
  kFileInUse = 202,  // open where it must be closed, or open elsewhere
  kFileDiskFull = 203,
  kFileLocked = 204,
  kFileNotFound = 208,
  kFileNotReplaced = 210,
  kFileNoAccess = 211,
  kFileNotClosed = 212,
  kFileReadOnly = 213,  // not open for writing
  kFileExists = 217,
  kFileCancelled = 218,
  kFileBadName = 219,
  kArchiveDamaged = 220,
};

// One failure of the platform.
class VFileError final : public VObject {
 public:
  VFileError() = default;
  VFileError(OSErr platformResult, int32_t code);

  const VString& GetMessage() const { return fMessage; }
  int32_t GetOSError() const { return fPlatformResult; }

 private:
  VText fMessage;
  int32_t fPlatformResult = 0, fCode = 0;
};

// Oldest first; positions count from 1.
class VFileErrorStack final : public VObject {
 public:
  int32_t GetCount() const { return static_cast<int32_t>(fErrors.size()); }
  const VFileError* GetAt(int32_t position) const;  // null: there is none
  void Push(const VFileError& error) { fErrors.push_back(error); }

 private:
  std::vector<VFileError> fErrors;
};

// The file error of a platform result. With a stack, failures are noted there.
int32_t FileErrorFromOSError(OSErr platformResult, VFileErrorStack* stack = nullptr);

}  // namespace zv
