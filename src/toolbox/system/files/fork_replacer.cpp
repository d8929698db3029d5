/*
 * Writes one fork of a document whole, making the document when it is missing. An existing item
 * gets its bytes through WriteForkOf and then its type and creator; a missing one is built by
 * MakeWhole under a temporary name beside its place and renamed at the end. Both ways share
 * WriteForkOf, which chooses between a plain write and one that narrows the permissions first.
 */
#include "toolbox/system/files/fork_replacer.h"

#include <unistd.h>

#include <string>

#include "platform/base/text_encodings.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "toolbox/system/files/document_path.h"
#include "toolbox/system/files/spec_files.h"

namespace zv {
namespace {

OSErr WriteFork(const FSRef& item, bool isResourceFork, std::string_view bytes) {
  int16_t fork = 0;
  if (const OSErr error = FSOpenFork(item, GetForkName(isResourceFork), kPermReadWrite, &fork))
    return error;
  const OSErr error = ReplaceWholeFork(fork, bytes);
  const OSErr closing = FSCloseFork(fork);
  // A failed close counts too, but the error of the write comes first.
  return error ? error : closing;
}

// The new bytes get the permissions of the old ones, so these change first.
OSErr WritePrivateFork(const FSRef& item, bool isResourceFork, std::string_view bytes) {
  constexpr uint16_t kForOwner = 0600;
  FSCatalogInfo before;
  if (const OSErr error = FSGetCatalogInfo(item, kCatPermissions, &before)) return error;
  FSCatalogInfo info = before;
  info.permissions.mode = kForOwner;
  if (const OSErr error = FSSetCatalogInfo(item, kCatPermissions, info)) return error;
  const OSErr error = WriteFork(item, isResourceFork, bytes);
  // Success leaves the item at 0600; only a failed write brings the old mode back.
  if (error) FSSetCatalogInfo(item, kCatPermissions, before);
  return error;
}

OSErr WriteForkOf(const FSRef& item, const WrittenFork& fork, std::string_view bytes) {
  return (fork.isPrivate ? WritePrivateFork : WriteFork)(item, fork.isResourceFork, bytes);
}

// It gets its name when it is complete.
OSErr MakeWhole(const WrittenFork& fork, std::string_view bytes) {
  const SplitPath parts = SplitPathAtLastColon(fork.path);
  std::u16string name;
  // Tried before anything is made, so a bad name leaves no file behind.
  if (!TextToUnicode(parts.name.View(), kTextEncodingMacRoman, name)) return kErrBadName;
  std::string path(parts.folder.View());
  if (!path.empty()) path += ':';
  // The process number keeps two running programs apart: process 812 writes "Disk:Folder:file" as
  // "Disk:Folder:.new812" first.
  path += ".new" + std::to_string(getpid());
  FSSpec file;
  FSRef item;
  OSErr error =
      CreateFileWithType(fork.volume, fork.folder, path, true, fork.type, fork.creator, file);
  if (!error) error = FSpMakeFSRef(file, &item);
  if (error) return error;
  error = WriteForkOf(item, fork, bytes);
  if (!error) error = FSRenameUnicode(item, name);
  if (error) FSDeleteObject(item);
  return error;
}

}  // namespace

OSErr ReplaceFork(const WrittenFork& fork, std::string_view bytes) {
  FSSpec file;
  FSRef item;
  OSErr error = FSSpecToFSRef(fork.volume, fork.folder, fork.path, file, &item);
  if (error == kErrNotFound) return MakeWhole(fork, bytes);
  if (!error) error = WriteForkOf(item, fork, bytes);
  if (error) return error;
  FSCatalogInfo info;
  info.finderInfo.fdType = fork.type;
  info.finderInfo.fdCreator = fork.creator;
  return FSSetCatalogInfo(item, kCatFinderInfo, info);
}

}  // namespace zv
