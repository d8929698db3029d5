#include "lang/commands/file_commands.h"

#include <optional>

#include "lang/commands/channel_io.h"
#include "lang/commands/document_dialog.h"
#include "lang/commands/language_documents.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "net/link/process_status.h"
#include "platform/base/bytes.h"
#include "platform/base/text_encodings.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "platform/files/volumes.h"
#include "resources/lang/file_commands.h"
#include "toolbox/core/calendar.h"
#include "toolbox/core/int64.h"
#include "toolbox/core/processes.h"
#include "toolbox/system/files/document_path.h"
#include "toolbox/system/files/file.h"
#include "toolbox/system/files/folder.h"
#include "toolbox/system/files/path_refs.h"
#include "toolbox/system/files/spec_files.h"

namespace zv {
namespace {

enum Message : int16_t {
  kNoArray = 62,
  kNotAccessible = 75,
  kFolderNotMade = 103,
  kNoSuchPlace = 104,
  kNotMoved = 109,
  kNotDeletedOrCopied = 110,
};

// The result of work on a path becomes OK, or a report.
void Finish(OSErr error, Message message, std::string_view path) {
  if (error) ReportFileError(message, error, path);
  SetOK(error == 0);
}

PStr<255> MacName(const HFSUniStr255& name) {
  PStr<255> text;
  VText(std::u16string_view(reinterpret_cast<const char16_t*>(name.unicode), name.length))
      .ToPString(text);
  return text;
}

bool IsFolder(const FSRef& item) {
  FSCatalogInfo info;
  return FSGetCatalogInfo(item, kCatNodeFlags, &info) == 0 && info.nodeFlags & kNodeFolder;
}

// --- Lists ---

void ListVolumes(CommandParams& params) {
  TypedValue* names = BeginResultTextArray(params, 1);
  VolumeInfo volume;
  for (int32_t i = 1; names && FSGetVolumeInfo(kDefaultVolume, i, &volume) == 0; ++i)
    if (!AppendResultArrayElement(*names, MacName(volume.name))) return;
}

void VolumeSpace(CommandParams& params) {
  const std::string_view path = ArgText(params, 1);
  const PStr<255> name(path);
  int16_t number = 0;
  VolumeInfo volume;
  OSErr error = path.size() > 255 ? kErrBadName : VolumeByName(name, &number);
  if (!error) error = FSGetVolumeInfo(number, 0, &volume);
  if (error) volume = {};
  const int64_t used = volume.totalBytes - volume.freeBytes;
  int n = 2;
  for (const int64_t bytes : {volume.totalBytes, used, volume.freeBytes}) {
    if (HasArg(params, n)) SetArgumentNumber(params, n, static_cast<double>(bytes));
    ++n;
  }
  Finish(error, kNoSuchPlace, path);
}

// A name alone is first that of a volume.
OSErr FindFolderToList(std::string_view path, FSRef& folder) {
  int16_t volume = 0;
  const bool isVolume = !path.empty() && path.size() <= 255 && path.find(':') == path.npos &&
                        VolumeByName(PStr<255>(path), &volume) == 0;
  return FindItem(isVolume ? std::string(path) + ":" : std::string(path), folder);
}

template <bool kFolders>
void ListFolder(CommandParams& params) {
  SetOK(false);
  const std::string path(ArgText(params, 1));
  FSRef folder;
  FSIterator entries = nullptr;
  OSErr error = FindFolderToList(path, folder);
  if (!error) error = FSOpenIterator(folder, &entries);
  // Also for nothing, or those of the folder before would pass for its own.
  TypedValue* names = BeginResultTextArray(params, 2);
  if (error) return Finish(error, kNoSuchPlace, path);
  bool hasRoom = names != nullptr;
  while (hasRoom && !error) {
    FSCatalogInfo info;
    FSRef item;
    int32_t count = 0;
    error = FSGetCatalogInfoBulk(entries, 1, &count, kCatNodeFlags, &info, &item, nullptr);
    if (count == 1 && ((info.nodeFlags & kNodeFolder) != 0) == kFolders)
      hasRoom = AppendResultArrayElement(*names, NameInPath(item));
  }
  FSCloseIterator(entries);
  SetOK(hasRoom);
}

// --- Items ---

void CreateFolder(CommandParams& params) {
  const std::string_view path = ArgText(params, 1);
  ItemPlace place;
  OSErr error = FindItemPlace(path, place);
  if (!error) error = FSCreateDirectoryUnicode(place.folder, place.name, kCatNone, nullptr);
  Finish(error, kFolderNotMade, path);
}

void DeleteFolder(CommandParams& params) {
  const std::string_view path = ArgText(params, 1);
  FSRef item;
  FSCatalogInfo info;
  OSErr error = FindItem(path, item);
  if (!error) error = FSGetCatalogInfo(item, kCatNodeFlags, &info);
  if (!error) error = info.nodeFlags & kNodeFolder ? FSDeleteObject(item) : kErrNotFound;
  Finish(error, kNotDeletedOrCopied, path);
}

void TestPath(CommandParams& params) {
  FSRef item;
  FSCatalogInfo info;
  OSErr error = FindItem(ArgText(params, 1), item);
  if (!error) error = FSGetCatalogInfo(item, kCatNodeFlags, &info);
  SetResultNumber(params, error ? error : info.nodeFlags & kNodeFolder ? 0 : 1);
}

void GetProperties(CommandParams& params) {
  const std::string_view path = ArgText(params, 1);
  FSRef item;
  FSCatalogInfo info;
  OSErr error = FindItem(path, item);
  if (!error)
    error = FSGetCatalogInfo(
        item, kCatNodeFlags | kCatFinderInfo | kCatCreateDate | kCatContentModDate, &info);
  if (error) return Finish(error, kNotAccessible, path);
  if (HasArg(params, 2)) SetArgumentBoolean(params, 2, info.nodeFlags & kNodeLocked);
  if (HasArg(params, 3)) SetArgumentBoolean(params, 3, info.finderInfo.fdFlags & kFlagInvisible);
  int n = 4;
  for (const UTCDateTime& when : {info.createDate, info.contentModDate}) {
    DateRecord date;
    int32_t time = 0;
    UTCDateTimeToDateAndTime(when, &date, &time, true);
    if (HasArg(params, n)) SetArgumentDate(params, n, date);
    if (HasArg(params, n + 1)) SetArgumentTime(params, n + 1, time);
    n += 2;
  }
  SetOK(true);
}

// A date and the time behind it. The empty date leaves what is there; false: files have no such
// day.
bool TakeDate(const CommandParams& params, int n, UTCDateTime& when) {
  constexpr int16_t kFirstYear = 1904;
  const DateRecord& date = ArgValue(params, n).date;
  if (date == DateRecord()) return true;
  if (!IsValidDate(date) || date.year < kFirstYear) return false;
  when = LocalDateAndTimeToUTC(date, ArgLongint(params, n + 1));
  return true;
}

void SetProperties(CommandParams& params) {
  const std::string_view path = ArgText(params, 1);
  FSRef item;
  FSCatalogInfo info;
  OSErr error = FindItem(path, item);
  if (!error) error = FSGetCatalogInfo(item, kCatSettable, &info);
  if (error) return Finish(error, kNotAccessible, path);
  // One that was locked is unlocked for the change, and stays so unless it is locked again.
  info.nodeFlags = static_cast<uint16_t>(ArgBoolean(params, 2) ? info.nodeFlags | kNodeLocked
                                                               : info.nodeFlags & ~kNodeLocked);
  uint32_t fields = kCatNodeFlags;
  if (HasArg(params, 3)) {
    uint16_t& flags = info.finderInfo.fdFlags;
    flags = static_cast<uint16_t>(ArgBoolean(params, 3) ? flags | kFlagInvisible
                                                        : flags & ~kFlagInvisible);
    info.contentModDate = CurrentUTCDateTime();
    fields |= kCatFinderInfo | kCatContentModDate;
  }
  if (HasArg(params, 7)) {
    const bool canBeStored =
        TakeDate(params, 4, info.createDate) && TakeDate(params, 6, info.contentModDate);
    if (!canBeStored) return Finish(kErrParameter, kNotAccessible, path);
    fields |= kCatCreateDate | kCatContentModDate;
  }
  Finish(FSSetCatalogInfo(item, fields, info), kNotAccessible, path);
}

// --- Types and creators ---

template <OSType FInfo::*kCode>
void GetCode(CommandParams& params) {
  const std::string_view path = ArgText(params, 1);
  FSRef item;
  FSCatalogInfo info;
  OSErr error = FindItem(path, item);
  if (!error) error = FSGetCatalogInfo(item, kCatFinderInfo, &info);
  SetResultText(params, {});
  if (error) return ReportFileError(kNotAccessible, error, path);
  ByteWriter code;
  code.U32(info.finderInfo.*kCode);
  SetResultText(params, code.View());
}

template <OSType FInfo::*kCode>
void SetCode(CommandParams& params) {
  const std::string_view path = ArgText(params, 1);
  std::string code(ArgText(params, 2).substr(0, 4));
  code.resize(4, ' ');
  FSRef item;
  FSCatalogInfo info;
  OSErr error = FindItem(path, item);
  if (!error) error = FSGetCatalogInfo(item, kCatFinderInfo, &info);
  info.finderInfo.*kCode = ByteReader(code).U32();
  if (!error) error = FSSetCatalogInfo(item, kCatFinderInfo, info);
  Finish(error, kNotAccessible, path);
}

// --- Open documents ---

bool NamesOpenDocument(const CommandParams& params) {
  const uint8_t type = ArgValue(params, 1).type;
  return type != kZvText && type != kZvString;
}

// More than a longint holds, as sizes and positions are answered, too.
int64_t ArgByteCount(const CommandParams& params, int n) {
  return int64::FromReal(ArgReal(params, n));
}

OSErr SizeOf(const CommandParams& params, int64_t& size) {
  if (NamesOpenDocument(params)) {
    const int32_t document = ArgLongint(params, 1);
    const OSErr error = CheckDocument(document);
    return error ? error : GetEOF(static_cast<int16_t>(document), &size);
  }
  FSRef item;
  FSCatalogInfo info;
  OSErr error = FindItem(ArgText(params, 1), item);
  if (!error) error = FSGetCatalogInfo(item, kCatDataSize | kCatResourceSize, &info);
  if (!error) size = HasStar(params, 2) ? info.rsrcLogicalSize : info.dataLogicalSize;
  return error;
}

void DocumentSize(CommandParams& params) {
  int64_t size = 0;
  const OSErr error = SizeOf(params, size);
  SetResultNumber(params, error ? 0 : static_cast<double>(size));
  Finish(error, kNotAccessible, ArgText(params, 1));
}

void SetDocumentSize(CommandParams& params) {
  const int32_t document = ArgLongint(params, 1);
  OSErr error = CheckDocument(document);
  if (!error) error = SetEOF(static_cast<int16_t>(document), ArgByteCount(params, 2));
  NoteDocumentsChanged();
  if (error) PendingRuntimeError() = error;
  SetOK(error == 0);
}

void DocumentPosition(CommandParams& params) {
  const int32_t document = ArgLongint(params, 1);
  int64_t position = 0;
  const bool isThere =
      CheckDocument(document) == 0 && GetFPos(static_cast<int16_t>(document), &position) == 0;
  SetResultNumber(params, isThere ? static_cast<double>(position) : -1);
}

void SetDocumentPosition(CommandParams& params) {
  const int32_t number = ArgLongint(params, 1);
  if (CheckDocument(number) != 0) return;
  const auto document = static_cast<int16_t>(number);
  const int32_t anchor = HasArg(params, 3) ? ArgLongint(params, 3) : int32_t{kPosFromStart};
  int64_t start = 0;
  if (anchor == kPosFromEnd) GetEOF(document, &start);
  if (anchor == kPosFromMark) GetFPos(document, &start);
  if (anchor >= kPosFromStart && anchor <= kPosFromMark)
    SetFPos(document, kPosFromStart, std::max<int64_t>(start + ArgByteCount(params, 2), 0));
}

// --- Moving and copying ---

// The bytes of a fork, while other processes run.
OSErr CopyForkData(const FSRef& source, const FSRef& target, bool isResourceFork) {
  constexpr int64_t kPart = 65536;
  const HFSUniStr255 fork = GetForkName(isResourceFork);
  int16_t from = 0, to = 0;
  if (const OSErr error = FSOpenFork(source, fork, kPermRead, &from)) return error;
  OSErr error = FSOpenFork(target, fork, kPermReadWrite, &to);
  std::string bytes(kPart, '\0');
  for (int64_t read = kPart; !error && read == kPart;) {
    error = FSReadFork(from, kPart, bytes.data(), &read);
    if (error == kErrEndOfFile) error = 0;
    if (!error && read > 0) error = FSWriteFork(to, read, bytes.data());
    gProcesses.YieldIfSliceElapsed();
  }
  FSCloseFork(from);
  const OSErr closing = to ? FSCloseFork(to) : OSErr{0};
  return error ? error : closing;
}

// A new item beside others, with a name that none of them has.
OSErr CreateBeside(const FSRef& folder, const FSCatalogInfo& info, FSRef& created) {
  OSErr error = kErrExists;
  for (char16_t mark = u'A'; error == kErrExists && mark <= u'Z'; ++mark)
    error = FSCreateFileUnicode(folder, std::u16string(u"Unfinished copy ") + mark, kCatFinderInfo,
                                &info, &created);
  return error;
}

OSErr TakePlaceOf(const FSRef& old, const FSRef& fresh, const FSRef& folder,
                  std::u16string_view name) {
  FSCatalogInfo info;
  FSRef spare;
  if (const OSErr error = CreateBeside(folder, info, spare)) return error;
  HFSUniStr255 spareName;
  FSGetCatalogInfo(spare, kCatNone, nullptr, &spareName);
  FSDeleteObject(spare);
  const std::u16string aside(spareName.unicode, spareName.unicode + spareName.length);
  if (const OSErr error = FSRenameUnicode(old, aside)) return error;
  if (const OSErr error = FSRenameUnicode(fresh, name)) {
    FSRenameUnicode(old, name);
    return error;
  }
  FSDeleteObject(old);  // the new one stands, whatever becomes of it
  return 0;
}

// Deleted when the process ends meanwhile.
struct UnfinishedCopy {
  std::optional<FSRef> item;

  ~UnfinishedCopy() {
    if (item) FSDeleteObject(*item);
  }
};
PerProcess<UnfinishedCopy> gUnfinishedCopy;

OSErr CopyItem(const FSRef& source, const FSRef& folder, std::u16string_view name,
               bool keepsResources) {
  FSCatalogInfo info;
  FSRef old, copy;
  const bool exists = FSMakeFSRefUnicode(folder, name, &old) == 0;
  if (exists && old == source) return 0;
  if (exists && IsFolder(old)) return kErrExists;
  OSErr error = FSGetCatalogInfo(
      source, kCatNodeFlags | kCatFinderInfo | kCatPermissions | kCatResourceSize, &info);
  if (!error && info.nodeFlags & kNodeFolder) error = kErrNotFound;
  info.finderInfo.fdLocation = {};
  if (!error) error = CreateBeside(folder, info, copy);
  if (error) return error;
  gUnfinishedCopy->item = copy;
  error = CopyForkData(source, copy, false);
  const FSRef* resources = info.rsrcLogicalSize > 0   ? &source
                           : exists && keepsResources ? &old
                                                      : nullptr;
  if (!error && resources) error = CopyForkData(*resources, copy, true);
  if (!error) error = exists ? TakePlaceOf(old, copy, folder, name) : FSRenameUnicode(copy, name);
  gUnfinishedCopy->item.reset();
  if (!error) return FSSetCatalogInfo(copy, kCatPermissions | kCatNodeFlags, info);
  FSDeleteObject(copy);
  return error;
}

void CopyDocument(CommandParams& params) {
  const std::string_view path = ArgText(params, 1);
  FSRef item;
  ItemPlace target;
  OSErr error = FindItem(path, item);
  if (!error) error = FindItemPlace(ArgText(params, 2), target);
  if (!error) error = CopyItem(item, target.folder, target.name, !HasStar(params, 3));
  Finish(error, kNotDeletedOrCopied, path);
}

// To another disk, where nothing can be moved: the old document goes when the new one is complete.
OSErr MoveByCopying(const FSRef& item, const FSRef& folder, std::u16string_view name) {
  constexpr OSErr kStaysOnDisk = -1303;
  constexpr uint32_t kDates = kCatCreateDate | kCatContentModDate;
  FSCatalogInfo info;
  FSRef copy;
  if (const OSErr error = FSGetCatalogInfo(item, kCatNodeFlags | kDates, &info)) return error;
  if (info.nodeFlags & kNodeFolder) return kStaysOnDisk;
  if (info.nodeFlags & kNodeLocked) return kErrFileLocked;
  if (FSMakeFSRefUnicode(folder, name, &copy) == 0) return kErrExists;
  OSErr error = CopyItem(item, folder, name, false);
  if (!error) error = FSMakeFSRefUnicode(folder, name, &copy);
  if (error) return error;
  FSSetCatalogInfo(copy, kDates, info);
  error = FSDeleteObject(item);
  if (error) FSDeleteObject(copy);
  return error;
}

void MoveDocument(CommandParams& params) {
  const std::string_view path = ArgText(params, 1);
  const std::string target = ColonPath(ArgText(params, 2));
  const size_t colon = target.rfind(':');
  FSRef item;
  FSRef folder;
  HFSUniStr255 oldName;
  ItemPlace place;
  OSErr error = FindItem(path, item);
  if (!error) error = FSGetCatalogInfo(item, kCatNone, nullptr, &oldName, nullptr, &folder);
  if (!error && colon != target.npos && colon > 0)
    error = FindItem(target.substr(0, colon + 1), folder);
  if (!error && !TextToUnicode(target.substr(colon + 1), kTextEncodingMacRoman, place.name))
    error = kErrBadName;
  if (place.name.empty()) place.name.assign(oldName.unicode, oldName.unicode + oldName.length);
  if (!error) error = FSMoveAndRename(item, folder, place.name);
  if (error == kErrParameter) error = MoveByCopying(item, folder, place.name);
  Finish(error, kNotMoved, path);
}

// --- Aliases, and the file manager ---

void CreateAlias(CommandParams& params) {
  const std::string_view target = ArgText(params, 1), path = ArgText(params, 2);
  FSRef item;
  ItemPlace place;
  if (path.size() < 4 || FindItem(target, item) != 0 || FindItemPlace(path, place) != 0)
    return SetOK(false);
  VFile alias(VFolder(place.folder), VText(place.name));
  SetOK((IsFolder(item) ? alias.MakeAlias(VFolder(item)) : alias.MakeAlias(VFile(item))) ==
        kFileOk);
}

void ResolveAliasPath(CommandParams& params) {
  SetVariableArgumentString(params, 2, {});
  SetOK(false);
  FSRef item;
  if (FindItem(ArgText(params, 1), item) != 0) return;
  const VFile alias(item);
  const std::unique_ptr<VPath> target = alias.IsAlias() ? alias.ResolveAlias() : nullptr;
  if (!target) return;
  VText path;
  target->GetPath(path);
  SetVariableArgumentString(params, 2, ByteView(path, kMacCharSet));
  SetOK(true);
}

void ShowOnDisk(CommandParams& params) {
  FSRef item;
  if (FindItem(ArgText(params, 1), item) != 0) return SetOK(false);
  SetOK(IsFolder(item) ? RevealInFinder(VFolder(item), HasStar(params, 2))
                       : RevealInFinder(VFile(item), false));
}

// The user chooses one.
void SelectDocument(CommandParams& params) {
  std::vector<std::unique_ptr<VFile>> chosen;
  SelectDocumentsDialog({.path = ArgText(params, 1),
                         .rememberedAs = ArgLongint(params, 1),
                         .types = ArgText(params, 2),
                         .title = ArgText(params, 3),
                         .options = ArgLongint(params, 4)},
                        chosen);
  const auto pathOf = [](const std::unique_ptr<VFile>& file) {
    FSRef item;
    return file->GetFSRef(item) ? PathOfItem(item) : std::string();
  };
  TypedValue* paths = HasArg(params, 5) ? BeginResultTextArray(params, 5) : nullptr;
  for (const auto& file : chosen)
    if (paths && !AppendResultArrayElement(*paths, pathOf(file))) break;
  const std::string path = chosen.empty() ? std::string() : pathOf(chosen.front());
  SetDocumentVariable(PStr<255>(path));
  SetResultText(params, std::string_view(path).substr(path.rfind(':') + 1));
  SetOK(!chosen.empty());
}

}  // namespace

OSErr CopyFileWithForks(const FSRef& source, const FSRef& folder, std::u16string_view name) {
  return CopyItem(source, folder, name, false);
}

void InstallFileCommands() {
  RegisterCommand(kListVolumesCommand, ListVolumes);
  RegisterCommand(kVolumeSpaceCommand, VolumeSpace);
  RegisterCommand(kListFoldersCommand, ListFolder<true>);
  RegisterCommand(kListDocumentsCommand, ListFolder<false>);
  RegisterCommand(kCreateFolderCommand, CreateFolder);
  RegisterCommand(kDeleteFolderCommand, DeleteFolder);
  RegisterCommand(kTestPathCommand, TestPath);
  RegisterCommand(kGetDocumentPropertiesCommand, GetProperties);
  RegisterCommand(kSetDocumentPropertiesCommand, SetProperties);
  RegisterRefusal(kTestPathCommand, AnswerNone);
  RegisterCommand(kDocumentSizeCommand, DocumentSize);
  RegisterCommand(kSetDocumentSizeCommand, SetDocumentSize);
  RegisterCommand(kDocumentPositionCommand, DocumentPosition);
  RegisterCommand(kSetDocumentPositionCommand, SetDocumentPosition);
  RegisterCommand(kDocumentTypeCommand, GetCode<&FInfo::fdType>);
  RegisterCommand(kDocumentCreatorCommand, GetCode<&FInfo::fdCreator>);
  RegisterCommand(kSetDocumentTypeCommand, SetCode<&FInfo::fdType>);
  RegisterCommand(kSetDocumentCreatorCommand, SetCode<&FInfo::fdCreator>);
  RegisterCommand(kMoveDocumentCommand, MoveDocument);
  RegisterCommand(kCopyDocumentCommand, CopyDocument);
  RegisterCommand(kCreateAliasCommand, CreateAlias);
  RegisterCommand(kResolveAliasCommand, ResolveAliasPath);
  RegisterCommand(kSelectDocumentCommand, SelectDocument);
  RegisterCommand(kShowOnDiskCommand, ShowOnDisk);
}

}  // namespace zv
