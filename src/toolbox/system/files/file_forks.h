// The platform's half of a file: its item and one open fork.
#pragma once

#include <memory>

#include "toolbox/system/files/file_object.h"

namespace zv {

enum ForkChoice : int32_t { kDataFork = 0, kResourceFork = 1, kBothForks = 2 };

// What a file is made with.
struct FileKind {
  OSType type = 0;  // of our own, see file_types.h
  OSType creator = 0;
};

// Calls with an int32_t answer 0 or a FileError; failures of the platform are noted in the errors.
class VFile_Mac final : public VFileObject_Mac {
 public:
  VFile_Mac() = default;
  VFile_Mac(const VFile_Mac& other);  // a copy is closed
  VFile_Mac& operator=(const VFile_Mac&) = delete;
  ~VFile_Mac();

  int32_t OpenFork(int32_t permission, bool resourceFork);
  int32_t CloseFork();
  int32_t FlushFork();
  int32_t Read(void* bytes, int32_t& count);  // the count comes back as what was there
  int32_t Write(const void* bytes, int32_t count);
  int32_t SetForkPosition(int64_t position);
  int64_t GetForkPosition() const;  // 0 without an open fork
  int32_t SetForkSize(int64_t size);
  // Of the open fork, else of those chosen; -1: not known.
  int64_t GetForkSize(ForkChoice forks) const;

  int32_t Create(const FileKind& kind);  // 0 too when it exists
  int32_t ReadTypeAndCreator(FileKind& kind) const;

  bool IsAliasFile() const;
  // Null: it leads nowhere. The file itself when it is no alias or can't be followed.
  std::unique_ptr<VPath> ResolveAliasFile() const;
  int32_t MakeAliasTo(const VPath& target, const FileKind& kind);

  const VFileErrorStack& GetErrors() const { return fErrors; }

 private:
  int32_t Map(OSErr result) const { return FileErrorFromOSError(result, &fErrors); }

  int16_t fFork = 0;  // 0: none is open
  mutable VFileErrorStack fErrors;
};

}  // namespace zv
