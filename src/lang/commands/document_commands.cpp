/*
 * Opens, makes, closes and deletes documents for methods, keeps variables in a document and lets
 * the user choose a folder. A handler reads its arguments, in most cases lets a chooser settle
 * which document is meant, and then works on the file. Most of them set OK to false first and to
 * true last, so an early return already answers a failure. Saving and loading share one layout:
 * AppendVariable writes it and ReadVariable reads it back, so the two have to change together.
 */
#include "lang/commands/document_commands.h"

#include "lang/commands/language_documents.h"
#include "lang/commands/value_stream.h"
#include "lang/interp/process/document_choice.h"
#include "lang/interp/process/error_dialogs.h"
#include "lang/interp/run/command_args.h"
#include "lang/interp/run/target_args.h"
#include "platform/base/bytes.h"
#include "platform/files/catalog.h"
#include "platform/files/forks.h"
#include "resources/lang/document_commands.h"
#include "shell/base/locations.h"
#include "toolbox/core/settings.h"
#include "toolbox/system/files/document_path.h"
#include "users/access/users_document.h"

namespace zv {
namespace {

enum Message : int16_t {
  kVariablesNotCreated = 28,
  kVariablesNotWritten = 29,
  kVariablesNotRead = 30,
  kNotOpened = 75,
  kNotCreated = 76,
  kNotDeleted = 110,
};

// Opening. The second argument is a type, or the mode already.

enum AccessMode : int32_t { kReadWrite = 0, kWriteOnly = 1, kReadOnly = 2, kOnlyChoose = 3 };

// A mode of -1 means that the caller gave none; PermissionOf then falls back to the command's own
// permission.
struct OpenArguments {
  PView path;
  OSType type;
  int32_t mode = -1;
};

// A second argument that is a text or a string is a type, and the mode is looked for in the third.
// Any other second argument is the mode itself.
OpenArguments ReadOpenArguments(const CommandParams& params, OSType defaultType) {
  OpenArguments arguments{ArgText(params, 1), defaultType};
  const std::string_view type = ArgText(params, 2);
  // Three characters are filled up with a zero byte, not a space, and of longer texts only the
  // first four count. Anything shorter than three leaves the default type.
  if (type.size() >= 3) {
    std::string code(type.substr(0, 4));
    code.resize(4);
    arguments.type = ByteReader(code).U32();
  }
  const int modeArgument =
      ArgValue(params, 2).type == kZvText || ArgValue(params, 2).type == kZvString ? 3 : 2;
  if (HasArg(params, modeArgument)) arguments.mode = ArgLongint(params, modeArgument);
  return arguments;
}

// Modes outside 0 to 2, among them -1 for none, get the permission of the command.
int8_t PermissionOf(int32_t mode, int8_t otherwise) {
  switch (mode) {
    case kReadWrite: return kPermReadWrite;
    case kWriteOnly: return kPermWrite;
    case kReadOnly: return kPermRead;
    default: return otherwise;
  }
}

// Its number becomes the result; 0: none was opened.
void OpenFork(CommandParams& params, const ChosenDocument& document, int8_t permission,
              Message message, bool atEnd) {
  int16_t fork = 0;
  if (const OSErr error = FSpOpenDF(document.file, permission, &fork))
    return ReportFileError(message, error, document.path);
  HoldDocument(fork);
  // An offset of 0 from the end: the next write goes behind what the document holds already.
  if (atEnd) FSSetForkPosition(fork, kPosFromEnd, 0);
  SetResultTime(params, fork);
  SetOK(true);
}

void OpenExisting(CommandParams& params, int8_t defaultPermission, bool atEnd) {
  constexpr OSType kAnyType = "@@@@"_4;
  SetOK(false);
  SetResultTime(params, 0);
  const OpenArguments arguments = ReadOpenArguments(params, kAnyType);
  DocumentToOpen choice{.path = arguments.path, .kind = arguments.type};
  FSRef existing;
  // In mode 3 a path at which nothing is found is dropped, so the chooser starts without a path
  // instead of with one that leads nowhere.
  if (arguments.mode == kOnlyChoose && FindItem(choice.path, existing) != 0) choice.path = {};
  const auto document = ChooseDocument(choice, kNotOpened);
  if (!document) return;
  // The result stays 0 although OK is true, since no fork was opened that the method would have to
  // close.
  if (arguments.mode == kOnlyChoose) return SetOK(true);
  OpenFork(params, *document, PermissionOf(arguments.mode, defaultPermission), kNotOpened, atEnd);
}

// The permission named here counts only when the caller gives no mode from 0 to 2.
void OpenDocument(CommandParams& params) { OpenExisting(params, kPermCurrent, false); }
void AppendToDocument(CommandParams& params) { OpenExisting(params, kPermReadWrite, true); }

void CreateDocument(CommandParams& params) {
  SetOK(false);
  SetResultTime(params, 0);
  const OpenArguments arguments = ReadOpenArguments(params, "TEXT"_4);
  auto document = ChooseNewDocument({.path = arguments.path, .type = arguments.type}, kNotCreated);
  if (!document) return;
  if (arguments.mode == kOnlyChoose) return SetOK(true);
  int16_t volume = 0;
  int32_t folder = 0;
  // Creating a file takes volume and folder as numbers, which are worked out from the chosen path
  // first.
  FindLastPathColon(document->path, volume, folder);
  // The document isn't const because its file is handed over here for the new file, which OpenFork
  // opens next.
  if (const OSErr error = CreateFileWithType(volume, folder, document->path, true, arguments.type,
                                             gSettings.applicationCreator, document->file))
    return ReportFileError(kNotCreated, error, document->path);
  OpenFork(params, *document, PermissionOf(arguments.mode, kPermCurrent), kNotCreated, false);
}

// Success leaves OK as it was; only a failed close changes it. The message is the one for opening.
void CloseOpenDocument(CommandParams& params) {
  const OSErr error = CloseDocument(ArgLongint(params, 1));
  if (!error) return;
  ReportError(kNotOpened, error);
  SetOK(false);  // what was written may be lost
}

void DeleteDocument(CommandParams& params) {
  SetOK(false);
  const std::string_view path = ArgText(params, 1);
  FSRef item;
  FSCatalogInfo info;
  OSErr error = FindItem(path, item);
  if (!error) error = FSGetCatalogInfo(item, kCatNodeFlags, &info);
  // A folder is answered like something that isn't there, so this command never deletes one. Each
  // step runs only if the one before it gave no error.
  if (!error) error = info.nodeFlags & kNodeFolder ? kErrNotFound : FSDeleteObject(item);
  if (error) return ReportFileError(kNotDeleted, error, path);
  SetOK(true);
}

// Variables: each has its type, a flag, a length where the type says nothing of it, and its bytes.
// The type of what is undefined ends the document, so a variable without content has another one.

constexpr OSType kVariablesDocument = "VAR1"_4;
// ReadVariable has no size for this code, so HasStoredBytes has to refuse it; otherwise four bytes
// would be taken that belong to the next variable.
constexpr uint8_t kNoContent = 12;

// The length is written only for texts, pictures and blobs. Booleans and strings are brought to a
// fixed size instead: a string with a capacity of 20 fills 23 bytes however short its content is,
// and ReadVariable arrives at the same 20 + 3.
void AppendVariable(ByteWriter& out, const TypedValue& value) {
  out.U8(value.type == kZvUndefined ? kNoContent : value.type);
  out.U8(0);
  std::string bytes = BytesOfValue(value);
  switch (value.type) {
    case kZvText: out.U16(static_cast<uint16_t>(bytes.size())); break;
    case kZvPicture:
    case kZvBlob: out.U32(static_cast<uint32_t>(bytes.size())); break;
    case kZvBoolean: bytes.resize(2); break;
    case kZvString: bytes.resize(static_cast<size_t>(value.string.capacity) + 3); break;
  }
  out.Bytes(bytes);
}

// False: the document ends too early or contradicts itself. The end is an undefined value.
bool ReadVariable(ByteReader& reader, OwnedValue& value) {
  const uint8_t type = reader.U8();
  reader.Skip(1);
  if (!HasStoredBytes(type)) {
    value = {};
    return reader.Ok();
  }
  int64_t size = 0;
  switch (type) {
    case kZvReal: size = 10; break;
    case kZvText: size = reader.U16(); break;
    case kZvDate: size = 6; break;
    case kZvBoolean: size = 2; break;
    case kZvPicture:
    case kZvBlob: size = reader.U32(); break;
    case kZvString: {
      // Looks at the capacity through a copy, so that the reader itself stays in front of it:
      // those two bytes are part of what ReadValueBytes gets.
      ByteReader ahead = reader;
      size = ahead.U16() + 3;
      break;
    }
    // Whatever type isn't listed is taken to have four bytes. A new type of another size needs a
    // case here.
    default: size = 4;
  }
  // Expect comes before Bytes, so a length that the document states but doesn't hold ends the
  // reading instead of being used.
  return reader.Expect(size) &&
         ReadValueBytes(type, reader.Bytes(static_cast<size_t>(size)), value);
}

void SaveVariables(CommandParams& params) {
  SetOK(false);
  // The variables are checked before a document is chosen, so a refusal neither asks the user nor
  // touches a file.
  if (!HaveStoredBytes(params, 2)) return;
  const auto document = ChooseNewDocument({.path = ArgText(params, 1), .type = kVariablesDocument},
                                          kVariablesNotCreated);
  if (!document) return;
  ByteWriter variables;
  DocumentFork fork;
  for (int n = 2; n <= params.Count(); ++n) {
    const OwnedValue value = GetArgumentValue(params, n);
    AppendVariable(variables, value);
    // One blob with users in it makes the whole document private; later variables can't take that
    // back.
    fork.isPrivate |= value.type == kZvBlob && HoldsUsers(BytesOfValue(value));
  }
  // The end mark has the shape of a variable's head, a type byte and a flag of 0, written as one
  // number.
  variables.U16(kZvUndefined << 8);
  // Everything has been gathered in memory by now, so the document is written in a single call.
  const OSErr error = WriteDocument(document->path, kVariablesDocument, variables.View(), fork);
  if (error) return ReportFileError(kVariablesNotWritten, error, document->path);
  SetOK(true);
}

void LoadVariables(CommandParams& params) {
  SetOK(false);
  const auto document =
      ChooseDocument({.path = ArgText(params, 1), .kind = kVariablesDocument}, kVariablesNotRead);
  if (!document) return;
  std::string bytes;
  OSErr error = ReadDocument(document->file, bytes);
  // This one error is not reported; the method only sees that OK is false.
  if (error == kErrNotFound) return;

  // All of them are sound before the first variable changes.
  std::vector<OwnedValue> values;
  ByteReader reader(bytes);
  for (int n = 2; !error && n <= params.Count(); ++n) {
    // Looks ahead on a copy. Bytes that run out without an end mark fail Ok, so the loop goes on
    // to ReadVariable, which turns that into an error. With a proper mark, variables beyond those
    // stored keep their values and OK still becomes true.
    if (ByteReader ahead = reader; ahead.U8() == kZvUndefined && ahead.Ok()) break;
    if (!ReadVariable(reader, values.emplace_back())) error = kErrEndOfFile;
  }
  if (error) return ReportFileError(kVariablesNotRead, error, document->path);
  // The first value belongs to argument 2, behind the path. If one can't be taken, OK stays false,
  // but the variables before it have changed already.
  for (size_t i = 0; i < values.size(); ++i)
    if (!TakeReceivedValue(params, static_cast<int>(i) + 2, std::move(values[i]))) return;
  SetOK(true);
}

// --- Folders and types ---

void ChooseFolder(CommandParams& params) {
  SetOK(false);
  SetResultText(params, {});
  const auto folder =
      SelectDocumentToOpen({.prompt = ArgText(params, 1), .folder = true, .setDocument = false});
  if (!folder) return;
  std::string path(folder->path.View());
  // The path always ends in a colon, so that a method can append a name: "Disk:Letters" becomes
  // "Disk:Letters:".
  if (!path.ends_with(':')) path += ':';
  SetResultText(params, path);
  SetOK(true);
}

// Only Windows needs to be told: here types belong to the files.
void MapFileType(CommandParams& params) {
  constexpr int16_t kBadTypeError = 65, kBadExtensionError = 66;
  const size_t extension = ArgText(params, 2).size();
  // The type is checked first and ends the command, so at most one of the two errors is raised.
  if (ArgText(params, 1).size() != 4) return RaiseError(params, kBadTypeError);
  if (extension < 1 || extension > 3) RaiseError(params, kBadExtensionError);
}

}  // namespace

void InstallDocumentCommands() {
  InstallLanguageDocuments();
  RegisterCommand(kOpenDocumentCommand, OpenDocument);
  RegisterCommand(kAppendToDocumentCommand, AppendToDocument);
  RegisterCommand(kCreateDocumentCommand, CreateDocument);
  RegisterCommand(kCloseDocumentCommand, CloseOpenDocument);
  RegisterCommand(kDeleteDocumentCommand, DeleteDocument);
  RegisterCommand(kSaveVariablesCommand, SaveVariables);
  RegisterCommand(kLoadVariablesCommand, LoadVariables);
  RegisterCommand(kChooseFolderCommand, ChooseFolder);
  RegisterCommand(kMapFileTypeCommand, MapFileType);
}

}  // namespace zv
