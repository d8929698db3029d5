/*
 * Converts between path texts, file references and specifications, and has the file manager show
 * an item. Conversions to text give an empty one when they fail. A slash path is made from a
 * reference directly, but from a specification by way of its colon path. RevealInFinder needs an
 * item that exists and a running file manager, which it finds by signature and then sends an
 * event.
 */
#include "toolbox/system/files/path_refs.h"

#include "platform/base/core_foundation.h"
#include "platform/files/catalog.h"
#include "platform/ui/apple_events.h"
#include "toolbox/system/files/folder.h"
#include "toolbox/system/files/folder_iterator.h"

namespace zv {
namespace {

// The folder that a specification puts its item into.
OSErr FolderOfSpec(const FSSpec& spec, FSRef* folder) {
  // An empty name makes the specification mean the folder parID itself.
  return FSpMakeFSRef({spec.vRefNum, spec.parID, {}}, folder);
}

bool AskToReveal(const ProcessSerialNumber& finder, const FSRef& item) {
  AEDesc target, items, event;
  return AECreateDesc("psn "_4, &finder, sizeof finder, &target) == 0 &&
         AECreateList(&items) == 0 && AEPutPtr(&items, 0, "fsrf"_4, &item, sizeof item) == 0 &&
         AECreateAppleEvent("misc"_4, "mvis"_4, target, &event) == 0 &&
         AEPutParamDesc(&event, kAEDirectObject, items) == 0 && AESend(event) == 0;
}

}  // namespace

bool PathToFSRef(const VString& path, FSRef* ref) {
  const UniView view(path);
  return RefFromColonPath(view, ref) == 0;
}

bool FSSpecToFSRef(const FSSpec& spec, FSRef* ref) { return FSpMakeFSRef(spec, ref) == 0; }

bool FSRefToHFSPath(const FSRef& ref, VString& path) {
  std::u16string text;
  const bool isFound = ColonPathOfRef(ref, &text) == 0;
  path.SetUniChars(isFound ? text : std::u16string());
  return isFound;
}

OSErr FSSpecToPath(const FSSpec& spec, VString& path) {
  FSRef ref;
  std::u16string text;
  OSErr error = FSpMakeFSRef(spec, &ref);
  if (!error) {
    error = ColonPathOfRef(ref, &text);
  } else {
    // The item may not exist yet, so the path is put together from its folder's: "Disk:Folder" and
    // "new" give "Disk:Folder:new".
    error = FolderOfSpec(spec, &ref);
    if (!error) error = ColonPathOfRef(ref, &text);
    if (!error) text += u':' + GetNameOfSpec(spec);
  }
  path.SetUniChars(error ? std::u16string() : text);
  return error;
}

bool FSSpecToHFSPath(const FSSpec& spec, VString& path) { return FSSpecToPath(spec, path) == 0; }

bool FSRefToPosixPath(const FSRef& ref, VString& path) {
  std::string text;
  const bool isFound = FSRefMakePath(ref, &text) == 0;
  path.SetChars(isFound ? text : std::string(), kUtf8CharSet);
  return isFound;
}

bool FSSpecToPosixPath(const FSSpec& spec, VString& path) {
  return FSSpecToHFSPath(spec, path) && HFSToPosixPath(path);
}

bool HFSToPosixPath(VString& path) {
  const auto url = CFURLCreateWithFileSystemPath(path.CreateCFString().get(), kCFURLHFSPathStyle);
  path.Empty();
  if (url) path.SetChars(url->path, kUtf8CharSet);
  return url != nullptr;
}

std::u16string GetNameOfSpec(const FSSpec& spec) {
  return CFStringCreateWithPascalString(spec.name, kTextEncodingMacRoman)->text;
}

bool SetNameOfSpec(std::u16string_view name, FSSpec& spec) {
  const auto text = CFStringCreateWithCharacters(name.data(), static_cast<int32_t>(name.size()));
  // The size includes the length byte. A name that is too long fails like one that Mac Roman can't
  // hold.
  return CFStringGetPascalString(text.get(), spec.name, sizeof spec.name, kTextEncodingMacRoman);
}

// Starts from the zero process number, which makes GetNextProcess give the first process; each
// call then goes on from the last. The end of the list comes as an error and ends the loop.
OSErr FindProcessBySignature(OSType signature, ProcessSerialNumber* process) {
  *process = {};
  while (true) {
    ProcessInfo info;
    OSErr error = GetNextProcess(process);
    if (!error) error = GetProcessInformation(*process, &info);
    if (error || info.signature == signature) return error;
  }
}

bool RevealInFinder(const VPath& item, bool showContents) {
  if (!item.Exists()) return false;
  if (showContents && item.IsFolder()) {
    VFileIterator entries(static_cast<const VFolder&>(item),
                          kWalkFolders | kWalkFiles | kWalkInvisible | kWalkResolveAliases);
    // The false keeps this to one level, even when the first entry is a folder. An empty folder
    // gives no entry and is shown itself.
    if (const auto first = entries.First()) return RevealInFinder(*first, false);
  }
  FSRef ref;
  ProcessSerialNumber finder;
  // The file manager comes to the front last, after the request has been sent.
  return item.GetFSRef(ref) && FindProcessBySignature(kFileManagerSignature, &finder) == 0 &&
         AskToReveal(finder, ref) && SetFrontProcess(finder) == 0;
}

}  // namespace zv
