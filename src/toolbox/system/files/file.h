#pragma once

#include <memory>
#include <string_view>

#include "toolbox/core/stream_file.h"
#include "toolbox/system/files/file_forks.h"
#include "toolbox/system/files/path.h"

namespace zv {

// Calls with an int32_t answer 0 or a FileError.
class VFile final : public VPath, public StreamFile {
 public:
  // The file need not exist. Without a type, type and creator are read from it.
  explicit VFile(const VString& path, OSType type = 0, OSType creator = 0);
  explicit VFile(std::u16string_view path, OSType type = 0, OSType creator = 0);
  explicit VFile(PView path, CharSet charSet = kMacCharSet, OSType type = 0, OSType creator = 0);
  VFile(const VFolder& folder, const VString& name, OSType type = 0, OSType creator = 0);
  explicit VFile(const FSSpec& spec, OSType type = 0, OSType creator = 0);
  explicit VFile(const FSRef& ref, OSType type = 0, OSType creator = 0);
  // One that was just seen there.
  VFile(const FSRef& ref, const VString& path, const FileKind& kind);
  VFile(const VFile& other);  // a copy is closed
  VFile& operator=(const VFile&) = delete;

  bool IsFolder() const override { return false; }
  void GetNameWithExtension(VString& name) const { GetName(name); }
  OSType GetType() const { return fKind.type; }
  OSType GetCreator() const { return fKind.creator; }
  void SetTypeAndCreator(OSType type, OSType creator) { fKind = {type, creator}; }

  bool IsOpen() override { return fState >= kOpenToRead; }
  bool MayWrite() override { return fState >= kOpenToWrite; }
  // Permission 0: the widest that can be had.
  int32_t Open(int16_t permission = 0, bool resourceFork = false) override;
  // What could not be written is an error, but the file is closed.
  int32_t Close() override { return Close(false); }
  int32_t Close(bool mustBeOpen);

  // At the file's position, which moves on, or at one from the start. Less than asked: kFileAtEnd,
  // and the count says how much.
  int32_t GetData(void* bytes, int32_t& count) override;
  int32_t GetDataAt(void* bytes, int32_t& count, int64_t position);
  int32_t ReadAt(void* bytes, int32_t count, int64_t position);
  int32_t PutData(const void* bytes, int32_t count) override;
  int32_t PutDataAt(const void* bytes, int32_t count, int64_t position);
  int32_t SetPosition(int64_t position) override;
  int32_t SetSize(int64_t size) override;
  // Of the open fork, with what its stream has not written yet; else of those chosen. -1: no file.
  int64_t GetSize() override { return GetSize(kDataFork); }
  int64_t GetSize(ForkChoice forks);

  VFileStream* AttachedStream() override { return fStream; }
  int32_t AttachStream(VFileStream* stream) override;

  int32_t Create(bool replace = false);  // open for reading and writing then
  // Its whole data at once; made when missing. Until all of it is on the disk it is as it was, and
  // after an error, too. `isPrivate`: only its owner may read it.
  int32_t ReplaceData(std::string_view bytes, bool isPrivate = false);
  int32_t Delete();
  int32_t Rename(const VString& newName);
  // One fork. For the data fork the destination is made, for the resource fork it must be there.
  int32_t CopyTo(VFile& destination, bool replace, bool resourceFork = false);
  int32_t Reassign(const FSSpec& spec);

  bool IsAlias() const;
  std::unique_ptr<VPath> ResolveAlias() const;  // see VFile_Mac::ResolveAliasFile
  int32_t MakeAlias(const VPath& target);

  // Universal time. The answer counts seconds from 1904; 0: not known. Outputs may be null.
  int64_t GetModificationDate(DateRecord* date, int32_t* timeOfDay) const {
    return fItem.GetModificationDate(date, timeOfDay);
  }

  const VFileErrorStack& GetErrors() const { return fItem.GetErrors(); }
  const VFile_Mac& GetItem() const { return fItem; }

 private:
  VFile_Mac& Item() const override { return fItem; }
  void ReadMissingKind();
  void FlushStream();
  int32_t CopyFork(VFile& destination, bool resourceFork);

  FileKind fKind;
  VFileStream* fStream = nullptr;  // the one that writes
  mutable VFile_Mac fItem;
};

}  // namespace zv
