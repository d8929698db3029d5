#pragma once

#include <memory>

#include "toolbox/core/array_kinds.h"
#include "toolbox/system/files/file_object.h"
#include "toolbox/system/files/path.h"

namespace zv {

enum EntryKind : int32_t { kAllEntries = 0, kFilesOnly = 1, kFoldersOnly = 2 };

// Its path text ends with ":". Calls with an int32_t answer 0 or a FileError.
class VFolder final : public VPath {
 public:
  VFolder();  // knows no place
  explicit VFolder(const VString& path);
  explicit VFolder(std::u16string_view path);
  explicit VFolder(PView path, CharSet charSet = kMacCharSet);
  VFolder(const VFolder& parent, const VString& name);  // need not exist yet
  explicit VFolder(SpecialFolder kind);                 // the path is empty when there is none
  explicit VFolder(const FSSpec& spec);
  explicit VFolder(const FSRef& ref);
  VFolder(const FSRef& ref, const VString& path);  // that was just seen there
  VFolder(int16_t volume, int32_t directory, PView name = {});

  void SetPath(const VString& path);

  bool IsFolder() const override { return true; }
  void GetPath(VString& path) const override;  // as the disk has it, without ":" at the end
  int32_t GetName(VString& name) const override;
  int32_t GetVolumeAndNodeID(int32_t* nodeID, int16_t* volume, bool resolveAlias) const {
    return fItem.GetVolumeAndNodeID(nodeID, volume, resolveAlias);
  }

  // `replace` takes the place of an empty folder only.
  int32_t Create(bool replace = false);
  int32_t DeleteEmpty();
  int32_t DeleteContents(bool recursive);
  int32_t Delete(bool contentsOnly = false);  // with all that is in it

  // The paths of the entries; files may be chosen by type. Null when there are none.
  std::unique_ptr<VArrayString> GetContents(const VArrayLong* types = nullptr,
                                            EntryKind kind = kAllEntries) const;

  const VFolder_Mac& GetItem() const { return fItem; }

 private:
  VFolder_Mac& Item() const override { return fItem; }
  void EnsureTrailingColon();

  mutable VFolder_Mac fItem;
};

// Makes each missing folder of the path. Null: one could not be made; those above it stay.
std::unique_ptr<VFolder> CreateFolderPath(const VString& path);

}  // namespace zv
