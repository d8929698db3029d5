/*
 * Turns a path, or the user's answer in a dialog, into a ChosenDocument and leaves its path in the
 * process variable DOCUMENT. SelectDocumentToSave and SelectDocumentToOpen pick the way: Named
 * builds the file reference from a path without asking, while a platform dialog's answer goes
 * through Chosen, which checks it. DocumentKinds tells which types a code offers, and DialogTypes
 * keeps types registered for as long as the dialog and its answer need them. Both ways end in
 * Noted, which sets DOCUMENT unless the request has setDocument off.
 */
#include "lang/interp/process/document_choice.h"

#include <algorithm>
#include <string>
#include <vector>

#include "lang/interp/process/debugger_host.h"
#include "lang/interp/process/document_types.h"
#include "lang/interp/process/variable_ref.h"
#include "net/protocol/resource_types.h"
#include "platform/files/catalog.h"
#include "platform/files/folders.h"
#include "platform/files/resources.h"
#include "resources/lang/errors.h"
#include "shell/base/locations.h"
#include "toolbox/core/dialog_host.h"
#include "toolbox/core/indexed_strings.h"
#include "toolbox/core/settings.h"
#include "toolbox/core/window_host.h"
#include "toolbox/screen/alerts.h"
#include "toolbox/system/files/document_path.h"
#include "toolbox/system/files/file_types.h"
#include "toolbox/system/host/system_services.h"

namespace zv {
namespace {

// One less than PStr<255> holds, so a path that passes this check fits whole in
// ChosenDocument::path.
constexpr int32_t kMaxPathLength = 254;
// In seconds: 12 * 3600 = 43200.
constexpr int32_t kHalfADay = 43200;

// The codes that stand for several types, or offer all files beside their own.
struct DocumentKind {
  OSType code;
  std::vector<OSType> types;
  bool offersAllFiles = false;
  // Counts only together with DocumentToOpen::attachToWindow; either one alone leaves the dialog
  // without a parent window.
  bool belongsToWindow = false;
  bool hasGeneralName = false;  // "any document" in place of the words for the first type
  // The words for the filter of all files; read only when offersAllFiles is set.
  const char* allFiles = "Custom";
  bool hasImages = false;  // together with all images that can be read
};

// Searched by code from the start. Rows with no types, such as code 0, leave the dialog with the
// filter for all files alone, which is why they must set offersAllFiles.
const std::vector<DocumentKind>& DocumentKinds() {
  static const std::vector<DocumentKind> kinds = {
      {.code = 0, .types = {}, .offersAllFiles = true, .belongsToWindow = true},
      {.code = "@@@@"_4, .types = {}, .offersAllFiles = true, .belongsToWindow = true},
      {.code = "!!!!"_4, .types = {"BAS5"_4, "BAS3"_4, "BASY"_4}, .hasGeneralName = true},
      {.code = "$$$$"_4, .types = {"dat5"_4, "dax5"_4}},
      {.code = "----"_4, .types = {"ZvSE"_4, "REPT"_4}},
      {.code = "////"_4, .types = {"dat5"_4, "data"_4, "ZvBK"_4, "ZvBL"_4}, .hasGeneralName = true},
      {.code = "ZvET"_4, .types = {"ZvET"_4}, .belongsToWindow = true},
      {.code = "FILT"_4, .types = {"FILT"_4}, .belongsToWindow = true},
      {.code = "RECH"_4, .types = {"RECH"_4}, .offersAllFiles = true, .belongsToWindow = true},
      {.code = "TFRM"_4, .types = {"TFRM"_4}, .offersAllFiles = true, .belongsToWindow = true},
      {.code = "ZLOG"_4, .types = {"ZLOG"_4}, .hasGeneralName = true},
      {.code = "WSDL"_4,
       .types = {"XML1"_4},
       .offersAllFiles = true,
       .belongsToWindow = true,
       .allFiles = "Wsdl"},
      {.code = "XML1"_4, .types = {"XML1"_4}, .offersAllFiles = true, .belongsToWindow = true},
      {.code = "daxx"_4, .types = {"dax5"_4}},
      {.code = "ZvUG"_4, .types = {"ZvUG"_4}, .offersAllFiles = true},
      {.code = "EFRM"_4, .types = {"EFRM"_4}, .offersAllFiles = true},
      {.code = "PaTH"_4, .types = {"PaTH"_4}, .offersAllFiles = true},
      {.code = kCodeType, .types = {"TEXT"_4, kCodeType}},
      {.code = "PICT"_4, .types = {"PICT"_4}, .hasImages = true},
      {.code = kPagesAndImages, .types = {"PICT"_4, "CTDC"_4}, .hasImages = true},
  };
  return kinds;
}

// Four types that a resource of the program names.
DocumentKind KindOfResource(OSType code) {
  const Handle resource = GetResource("ZvTY"_4, 0);
  // Four types of 4 bytes need 16. A resource that is missing or shorter gives no types but all
  // files, so that the dialog still has a filter.
  if (!resource || GetHandleSize(resource) < 16) return {.code = code, .offersAllFiles = true};
  const auto* types = HPtr<beu32>(resource);
  return {.code = code, .types = {types[0], types[1], types[2], types[3]}};
}

// A code without a row stands for itself: "dat5" gives the types {"dat5"} and no filter for all
// files.
DocumentKind KindOf(OSType code) {
  if (code == "***+"_4) return KindOfResource(code);
  const auto found = std::ranges::find(DocumentKinds(), code, &DocumentKind::code);
  return found == DocumentKinds().end() ? DocumentKind{.code = code, .types = {code}} : *found;
}

VText TextOf(PView text) {
  VText made;
  made.FromPString(text);
  return made;
}

PStr<255> DescriptionOf(OSType type) {
  const DocumentType* known = LookupFileType(type);
  return known ? PStr<255>(known->description) : GetIndexedString(kPlainDocumentText);
}

// Types that the program doesn't know are those of the platform; dialogs have to be told.
class DialogTypes {
 public:
  DialogTypes() = default;
  // A copy would unregister the same types a second time.
  DialogTypes(const DialogTypes&) = delete;
  DialogTypes& operator=(const DialogTypes&) = delete;
  ~DialogTypes() {
    for (const OSType type : fMade) gFileTypes.Unregister(type);
  }

  void Add(VFileDialogFilter& filter, OSType type, PView description) {
    // RegisterPlatformType returns the type to use from here on. It replaces `type`, so that the
    // filter and fMade both get it. Types that were registered before don't enter fMade, and so
    // stay registered when this object goes.
    if (type != kAnyFileType && !gFileTypes.IsRegistered(type))
      fMade.push_back(type = gFileTypes.RegisterPlatformType(type));
    filter.AddFilter(
        std::make_unique<VFileFilter>(TextOf(description), type, gSettings.applicationCreator));
  }

 private:
  std::vector<OSType> fMade;
};

// While the user chooses, the server hears nothing from this client.
void PrepareDialog(VFileDialogFilter& filter, bool attachToWindow) {
  gDebugger.CloseTraceWindow();
  if (attachToWindow) filter.SetParentWindow(gWindowHost.FrontDocument());
  gDialogHost.ExpectPause(kHalfADay);
}

std::string PathOf(const VPath& item) {
  FSRef place;
  // A file that is yet to be saved may have no reference of its own. Its path is then made of the
  // folder above it, a colon and its name; it is empty when the folder can't be had either.
  if (item.GetFSRef(place)) return PathOfItem(place);
  const std::unique_ptr<VFolder> folder = item.GetParentFolder();
  if (!folder || !folder->GetFSRef(place)) return {};
  VText name;
  item.GetName(name);
  return PathOfItem(place) + ':' + std::string(std::string_view(ByteView(name)));
}

// Says so when documents can't be there, or have the name.
std::optional<ChosenDocument> Chosen(const VPath& item, OSType type) {
  const std::string path = PathOf(item);
  // Folders come with type 0, for which no platform type is looked up.
  ChosenDocument document{.path = PView(path),
                          .platformType = type ? gFileTypes.PlatformTypeOf(type) : 0};
  const bool isUsable = !path.empty() && path.size() <= kMaxPathLength;
  if (isUsable && item.GetFSSpec(document.file) == 0) return document;
  // The user learns of the failure here, so callers needn't tell him. For AskForFolder and
  // AskForDocument it then looks like a cancelled dialog; AskWhereToSave asks again.
  Alert(kUnusableDocumentNameText);
  return std::nullopt;
}

// Only a path that is too long yields nothing, with kErrBadName. Any other failure still yields
// the document, with the reason in `error`, since a file to be saved needn't exist yet.
std::optional<ChosenDocument> Named(std::string_view given, OSErr& error) {
  const std::string colons = ColonPath(given);
  const PView path(colons);
  ChosenDocument document{.path = path};
  int16_t volume = 0;
  int32_t folder = 0;
  FindLastPathColon(path, volume, folder);
  error = path.size() > kMaxPathLength
              ? kErrBadName
              : FSMakeFSSpec(volume, folder, document.path, &document.file);
  // For a path within the limit, kErrBadName can only come from FSMakeFSSpec. The reference is
  // then tried the other way, and that result replaces the error.
  if (error == kErrBadName && path.size() <= kMaxPathLength)
    error = FSSpecToFSRef(volume, folder, path, document.file);
  if (path.size() > kMaxPathLength) return std::nullopt;
  return document;
}

std::optional<ChosenDocument> SaveAtPath(const DocumentToSave& what, OSErr& error) {
  std::optional<ChosenDocument> document = Named(what.path, error);
  // Without `create` the caller gets the error of Named. With it, the result of CreateFileWithType
  // takes its place, so a file that isn't there yet doesn't count as a failure.
  if (!document || !what.create) return document;
  int16_t volume = 0;
  int32_t folder = 0;
  FindLastPathColon(document->path, volume, folder);
  error = CreateFileWithType(volume, folder, document->path, true, what.type,
                             gSettings.applicationCreator, document->file);
  // Returned even when creating failed; only `error` tells.
  return document;
}

// A code that is one of its own types offers the others, too.
std::vector<OSType> TypesToSaveAs(OSType code) {
  // kCodeType has a row that lists "TEXT" and itself, so both are offered. The row of "WSDL" lists
  // only "XML1", so "WSDL" is offered alone.
  std::vector<OSType> types = KindOf(code).types;
  return std::ranges::find(types, code) == types.end() ? std::vector{code} : types;
}

std::optional<ChosenDocument> AskWhereToSave(const DocumentToSave& what) {
  constexpr OSType kWithWindow[] = {"ZvET"_4, "FILT"_4, "RECH"_4, "TFRM"_4, "dax5"_4};
  // Declared before the filter, so that it is destroyed after it. It must also live until Chosen
  // has asked for the platform type, because its destructor unregisters the types.
  DialogTypes types;
  VPutFileDialogFilter filter;
  const bool isDataFile = what.type == "dat5"_4;
  for (const OSType type : TypesToSaveAs(what.type))
    types.Add(filter, type, isDataFile ? GetIndexedString(kDataFileText) : DescriptionOf(type));
  PrepareDialog(filter, std::ranges::find(kWithWindow, what.type) != std::end(kWithWindow));
  if (!what.prompt.empty()) filter.SetMessage(TextOf(what.prompt));

  int16_t volume = 0;
  int32_t start = 0;
  const std::string path = ColonPath(what.path);
  FindLastPathColon(path, volume, start);
  const VFolder folder(volume, start, SplitPathAtLastColon(path).folder);
  // The path only tells where the dialog begins. Its last part isn't proposed as the name; that
  // comes from defaultName.
  if (!what.path.empty()) filter.SetDefaultFolder(&folder);

  std::unique_ptr<VFolder> chosenFolder;
  // Ends when the user cancels or gives a usable name. After an unusable one the dialog opens
  // again with that name and its folder, so that he needn't start over.
  for (VText name = TextOf(what.defaultName);;) {
    const std::unique_ptr<VFile> file = VSystem::RunPutFileDialog(name, filter);
    if (!file) return std::nullopt;
    if (auto document = Chosen(*file, file->GetType())) return document;
    file->GetName(name);  // to be changed
    // Held outside the loop, since the filter gets a pointer to it that the next round's dialog
    // uses.
    chosenFolder = file->GetParentFolder();
    filter.SetDefaultFolder(chosenFolder.get());
  }
}

std::optional<ChosenDocument> AskForFolder(PView prompt) {
  VGetFolderDialogFilter filter(TextOf(prompt));
  PrepareDialog(filter, false);
  const std::unique_ptr<VFolder> folder = VSystem::ChooseFolderDialog(filter);
  return folder ? Chosen(*folder, 0) : std::nullopt;
}

std::unique_ptr<VFileFilter> ImagesAnd(const std::vector<OSType>& types,
                                       VFileDialogFilter& dialog) {
  // One filter for the types of the kind and the images that the dialog adds, under the words for
  // the first type. `types` must not be empty, as front() is read.
  auto filter = std::make_unique<VFileFilter>(TextOf(PView(DescriptionOf(types.front()))),
                                              types.front(), gSettings.applicationCreator);
  for (const OSType type : types) filter->AddType(type);
  dialog.AddPictureFileTypes(*filter);
  return filter;
}

std::optional<ChosenDocument> AskForDocument(const DocumentToOpen& what) {
  const DocumentKind kind = KindOf(what.kind);
  DialogTypes types;
  VGetFileDialogFilter filter;
  // Kinds with images go past DialogTypes: their types reach the filter as they are, with nothing
  // registered.
  if (kind.hasImages) {
    filter.AddFilter(ImagesAnd(kind.types, filter));
  } else {
    for (const OSType type : kind.types)
      types.Add(filter, type,
                kind.hasGeneralName ? GetIndexedString(kAnyDocumentText) : DescriptionOf(type));
  }
  if (kind.offersAllFiles) types.Add(filter, kAnyFileType, kind.allFiles);
  if (!what.prompt.empty()) filter.SetMessage(TextOf(what.prompt));
  PrepareDialog(filter, what.attachToWindow && kind.belongsToWindow);
  const std::unique_ptr<VFile> file = VSystem::RunGetFileDialog(filter);
  return file ? Chosen(*file, file->GetType()) : std::nullopt;
}

std::optional<ChosenDocument> OpenAtPath(PView path) {
  OSErr error = 0;
  std::optional<ChosenDocument> document = Named(path, error);
  Boolean isFolder = false, wasAlias = false;
  // Only `file` follows an alias; `path`, and with it DOCUMENT, still names the alias itself. A
  // file that could not be found is left as it is.
  if (document && error == 0) ResolveAliasFile(&document->file, true, &isFolder, &wasAlias);
  return document;
}

std::optional<ChosenDocument> Noted(std::optional<ChosenDocument> document, bool setDocument) {
  // When nothing was chosen the variable becomes empty instead of keeping the last document, so a
  // method can tell from it.
  if (setDocument) SetDocumentVariable(document ? document->path : PStr<255>());
  return document;
}

}  // namespace

std::optional<ChosenDocument> SelectDocumentToSave(const DocumentToSave& what, int16_t* error) {
  // Stays -666 whenever the dialog is used, cancelled or not, because that way creates nothing,
  // even with `create` set. SaveAtPath overwrites it.
  OSErr result = kDocumentToBeCreated;
  const bool asks = what.path.empty() || what.alwaysAsk;
  std::optional<ChosenDocument> document = asks ? AskWhereToSave(what) : SaveAtPath(what, result);
  if (error) *error = result;
  return Noted(std::move(document), what.setDocument);
}

std::optional<ChosenDocument> SelectDocumentToOpen(const DocumentToOpen& what) {
  // A path goes before `folder`: with both, no dialog appears.
  if (!what.path.empty()) return Noted(OpenAtPath(what.path), what.setDocument);
  return Noted(what.folder ? AskForFolder(what.prompt) : AskForDocument(what), what.setDocument);
}

void SetDocumentVariable(PView path) {
  VariableRef document{.name = "DOCUMENT", .scope = kProcessScope};
  SetVariableRefText(document, path);
}

}  // namespace zv
