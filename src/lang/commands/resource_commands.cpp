// Files with resources, and resources of any type.
#include "lang/commands/resource_commands.h"

#include "lang/commands/language_documents.h"
#include "lang/commands/resource_args.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/bytes_args.h"
#include "lang/interp/run/target_args.h"
#include "lang/values/array_value.h"
#include "platform/base/bytes.h"
#include "resources/lang/resource_commands.h"
#include "shell/base/locations.h"
#include "toolbox/core/settings.h"
#include "toolbox/system/files/document_path.h"
#include "toolbox/system/files/spec_files.h"

namespace zv {
namespace {

// Message numbers for ReportError and ReportFileError. The enum has a fixed underlying type, so
// Message{...} can also hold a number that isn't listed, as SetName and SetAttributes do with
// kResourceNotWritten.
enum Message : int16_t { kNotRemoved = 44, kNotOpened = 75, kNotCreated = 76, kNotRead = 113 };

// --- Files ---

OSType FileTypeOf(std::string_view code, OSType usual) {
  if (code.empty()) return usual;
  // The reader takes four bytes, so a longer code is cut and a shorter one filled up with zero
  // bytes: "ab" becomes 'a', 'b', 0, 0.
  std::string type(code.substr(0, 4));
  type.resize(4);
  return ByteReader(type).U32();
}

// The common end of opening and creating. It sets the number and OK only on success, so both
// callers must have set them to 0 and false before, which is then what a failure leaves.
void OpenFile(CommandParams& params, const ChosenDocument& document) {
  int16_t number = 0;
  if (const OSErr error = OpenLanguageResFile(document.file, number))
    return ReportFileError(kNotOpened, error, document.path);
  SetResultTime(params, number);
  SetOK(true);
}

void OpenResources(CommandParams& params) {
  // Set first, because a document that isn't chosen ends the command without a further word on
  // either.
  SetOK(false);
  SetResultTime(params, 0);
  const OSType type = FileTypeOf(ArgText(params, 2), "@@@@"_4);
  if (const auto document = ChooseDocument({.path = ArgText(params, 1), .kind = type}, kNotOpened))
    OpenFile(params, *document);
}

void CreateResources(CommandParams& params) {
  SetOK(false);
  SetResultTime(params, 0);
  const OSType type = FileTypeOf(ArgText(params, 2), "res "_4);
  auto document = ChooseNewDocument({.path = ArgText(params, 1), .type = type}, kNotCreated);
  if (!document) return;
  int16_t volume = 0;
  int32_t folder = 0;
  FindLastPathColon(document->path, volume, folder);
  OSErr error = CreateFileWithType(volume, folder, document->path, true, type,
                                   gSettings.applicationCreator, document->file);
  // The fork is made only for a file that now exists. Whichever of the two steps fails first gives
  // the error that is reported, and nothing is opened then.
  if (!error)
    error =
        CreateResourceFork(document->file, gSettings.applicationCreator, type, HasStar(params, 3));
  if (error) return ReportFileError(kNotCreated, error, document->path);
  OpenFile(params, *document);
}

void CloseResources(CommandParams& params) { CloseLanguageResFile(ArgLongint(params, 1)); }

// --- Lists ---

void ListTypes(CommandParams& params) {
  // Must live as long as the resources are used: its file is the current one only until the object
  // goes, and the file that was current before then comes back.
  const CommandResFile file(params, 2);
  TypedValue* const codes = BeginResultTextArray(params, 1);
  for (const ResType type : file.Types()) {
    ByteWriter code;
    code.U32(type);
    // Without an array to fill, or when it can't grow, the list ends here. Elements added before
    // stay.
    if (!codes || !AppendResultArrayElement(*codes, code.View())) return;
  }
}

void ListResources(CommandParams& params) {
  const CommandResFile file(params, 4);
  const auto type = ResourceTypeOf(ArgText(params, 1));
  if (!type) return;
  const int16_t count = file.Count(*type);
  // The numbers' array gets its full size at once and is filled by position, while the names'
  // array grows with each append. If either can't be had, names is null and the loop never starts.
  TypedValue* const ids = PrepareNumericArrayArgument(params, 2, count);
  TypedValue* const names = ids ? BeginResultTextArray(params, 3) : nullptr;
  for (int16_t n = 1; names && n <= count; ++n) {
    // Both start afresh in each round, so that a resource without information doesn't show the
    // number or name of the one before.
    int16_t id = 0;
    Str255 name = {};
    GetResInfo(file.FindNth(*type, n), &id, nullptr, name);
    SetNumericArrayElement(*ids, n, id);
    if (!AppendResultArrayElement(*names, TextOf(name))) return;
  }
}

// --- Single ones: their type and number are the first arguments ---

// Null: there is none. OK tells it.
Handle FindResource(const CommandParams& params, const CommandResFile& file) {
  // A type of fewer than four characters is treated like a resource that isn't there: null, and OK
  // false.
  const auto type = ResourceTypeOf(ArgText(params, 1));
  const Handle found = type ? file.Find(*type, ArgLongint(params, 2)) : nullptr;
  SetOK(found != nullptr);
  return found;
}

// Null, too, if it isn't the method's to change.
Handle FindOwnResource(const CommandParams& params, const CommandResFile& file, Message message) {
  // Three outcomes: a missing resource gives null without a report, with OK already false; one
  // that may not be changed is reported, and the OK that FindResource had set to true is taken
  // back; any other is returned with OK true.
  const Handle found = FindResource(params, file);
  const OSErr error = found ? file.MayChange(found) : OSErr{0};
  if (error == 0) return found;
  ReportError(message, error);
  SetOK(false);
  return nullptr;
}

void EndChange(OSErr error) {
  if (error) ReportError(kResourceNotWritten, error);
  SetOK(error == 0);
}

void DeleteResource(CommandParams& params) {
  const CommandResFile file(params, 3);
  const Handle resource = FindOwnResource(params, file, kNotRemoved);
  if (!resource) return;
  // The error is read before anything else can replace it. After a successful removal the handle
  // no longer belongs to the file, so it is freed here; after a failure it is still the file's and
  // must be left alone.
  RemoveResource(resource);
  const OSErr error = ResError();
  if (!error) DisposeHandle(resource);
  if (error) ReportError(kNotRemoved, error);
  SetOK(error == 0);
}

void ResourceToBlob(CommandParams& params) {
  const CommandResFile file(params, 4);
  const Handle resource = FindResource(params, file);
  if (!resource) return;
  // The blob gets its own copy, since the resource's handle stays with the file. FindResource has
  // already set OK to true, so a failed copy must set it again. Both tests of the copy come before
  // it is moved away.
  OwnedHandle copy = gMemoryMgr.NewHandleFromData(*resource, GetHandleSize(resource));
  if (!copy) ReportError(kNotRead, kErrNoMemory);
  SetOK(copy != nullptr);
  if (copy) AssignBlobToArgument(params, 3, std::move(copy));
}

void BlobToResource(CommandParams& params) {
  SetOK(false);
  const auto type = ResourceTypeOf(ArgText(params, 1));
  const Handle blob = GetArgumentBlob(params, 3);
  // A short type or an argument that is no blob ends here with OK false, before the current file
  // is changed. Otherwise Put settles OK.
  if (!type || !blob) return;
  const CommandResFile file(params, 4);
  // This is a view of the blob's own bytes, not a copy, so the blob must neither move nor change
  // until Put returns.
  file.Put(*type, ArgLongint(params, 2), {*blob, static_cast<size_t>(GetHandleSize(blob))});
}

void TellName(CommandParams& params) {
  const CommandResFile file(params, 3);
  // Stays empty when nothing is found, so the result is then an empty text. Only OK tells this
  // from a resource without a name.
  Str255 name = {};
  if (const Handle resource = FindResource(params, file))
    GetResInfo(resource, nullptr, nullptr, name);
  SetResultText(params, TextOf(name));
}

void SetName(CommandParams& params) {
  const CommandResFile file(params, 4);
  const Handle resource = FindOwnResource(params, file, Message{kResourceNotWritten});
  if (!resource) return;
  // The number passed is the one by which the resource was found, so only the name changes.
  SetResInfo(resource, ArgInteger(params, 2), PStr<255>(ArgText(params, 3)));
  ChangedResource(resource);
  // Writing is tried only if marking the resource as changed gave no error. EndChange then gets
  // the error of the last call made.
  if (!ResError()) WriteResource(resource);
  EndChange(ResError());
}

void TellAttributes(CommandParams& params) {
  const CommandResFile file(params, 3);
  const Handle resource = FindResource(params, file);
  // 0 is also what a resource without attributes gives; OK tells the two apart.
  SetResultLongint(params, resource ? GetResAttrs(resource) : 0);
}

void SetAttributes(CommandParams& params) {
  const CommandResFile file(params, 4);
  const Handle resource = FindOwnResource(params, file, Message{kResourceNotWritten});
  if (!resource) return;
  SetResAttrs(resource, ArgInteger(params, 3));
  // Attributes are kept in the file's resource map and not in the resource's data, so the file
  // that holds the resource is updated instead of the resource being written.
  if (!ResError()) UpdateResFile(HomeResFile(resource));
  EndChange(ResError());
}

}  // namespace

void InstallResourceCommands() {
  InstallLanguageResFiles();
  RegisterCommand(kOpenResourceFileCommand, OpenResources);
  RegisterCommand(kCreateResourceFileCommand, CreateResources);
  RegisterCommand(kCloseResourceFileCommand, CloseResources);
  RegisterCommand(kListResourceTypesCommand, ListTypes);
  RegisterCommand(kListResourcesCommand, ListResources);
  RegisterCommand(kDeleteResourceCommand, DeleteResource);
  RegisterCommand(kResourceToBLOBCommand, ResourceToBlob);
  RegisterCommand(kBLOBToResourceCommand, BlobToResource);
  RegisterCommand(kResourceNameCommand, TellName);
  RegisterCommand(kSetResourceNameCommand, SetName);
  RegisterCommand(kResourceAttributesCommand, TellAttributes);
  RegisterCommand(kSetResourceAttributesCommand, SetAttributes);
}

}  // namespace zv
