#pragma once

// Dialogs that ask the user for files and folders.
//
// A dialog is made, run and asked for its reply, then disposed of. The callback hears in this
// order: kNavCBCustomize, kNavCBStart, then events and choices as they come, kNavCBTerminate.
//
// Tests prepare the answer with UiAnswer("file", ...); the dialog then shows no window. Lines:
//   a full slash path; several for several files; for saving the file to be made
//   format 2     chooses an item of the format menu first, from 1
//   button 1     then clicks a control of the callback's, from 1
//   cancel       as is an empty answer

#include <span>
#include <string>
#include <vector>

#include "platform/files/file_types.h"
#include "platform/ui/apple_events.h"
#include "platform/ui/ui_types.h"

namespace zv {

struct NavDialogObject;
using NavDialogRef = NavDialogObject*;

enum NavOption : uint32_t {
  kNavNoTypePopup = 0x1,  // no format menu
  kNavDontAutoTranslate = 0x2,
  kNavDontAddTranslateItems = 0x4,
  kNavAllowStationery = 0x20,
  kNavAllowPreviews = 0x40,  // pictures are shown before they are opened
  kNavAllowMultipleFiles = 0x80,
  kNavDontResolveAliases = 0x200,      // an alias is chosen itself, not what it leads to
  kNavSelectAllReadableItem = 0x800,   // where the format menu begins in any case
  kNavSupportPackages = 0x1000,        // packages are listed as files
  kNavAllowOpenPackages = 0x2000,      // and can be entered
  kNavPreserveFileExtension = 0x20000  // the name's extension isn't selected, and put back
};

enum NavModality : uint32_t { kNavAppModal = 2, kNavWindowModal = 3 };

struct NavDialogCreationOptions {
  uint32_t optionFlags = kNavDontAddTranslateItems | kNavAllowPreviews;
  Point location{-1, -1};  // of the window, global; -1, -1: the platform places it
  std::u16string windowTitle;
  std::u16string message;
  std::u16string saveFileName;
  OSType preferenceKey = 0;  // what the last folder, size and place are remembered under
  std::vector<std::u16string> popupExtension;  // items of the format menu
  uint32_t modality = kNavAppModal;
  WindowRef parentWindow = nullptr;  // for kNavWindowModal
};
OSStatus NavGetDefaultDialogCreationOptions(NavDialogCreationOptions* options);

// An item of the format menu. Those of `popupExtension` have the creator 'extn' and their index
// from 0 as type; the platform's own ones have the type and creator of the file.
constexpr OSType kNavExtensionItem = "extn"_4;
struct NavMenuItemSpec {
  OSType creator = 0;
  OSType type = 0;
  std::u16string name;
};

enum NavCallbackMessage : int32_t {
  // Something that happened while the dialog was up: events for other windows, clicks on the
  // callback's controls, and null events while nothing happens, in which other processes may run.
  kNavCBEvent = 0,
  kNavCBCustomize = 1,  // `customRect` may be made larger: room for the callback's controls
  kNavCBStart = 2,      // the window is there and not shown yet
  kNavCBTerminate = 3,
  kNavCBAdjustRect = 4,  // `customRect` has moved
  kNavCBPopupMenuSelect = 5,
};
struct NavCBRec {
  NavDialogRef context = nullptr;
  WindowRef window = nullptr;
  Rect customRect{};                          // local to the window
  EventRecord* event = nullptr;               // kNavCBEvent
  const NavMenuItemSpec* menuItem = nullptr;  // kNavCBPopupMenuSelect
};
using NavEventUPP = void (*)(NavCallbackMessage message, NavCBRec* record, void* userData);

// Says whether an item is listed, given as 'fsrf'. Invisible items are never asked for.
struct NavFileOrFolderInfo {
  Boolean isFolder = false;
  FInfo finderInfo;
};
using NavObjectFilterUPP = Boolean (*)(const AEDesc& item, const NavFileOrFolderInfo& info,
                                       void* userData);

// Callbacks may be null. `types`: file types to be listed; none lists all.
OSStatus NavCreateGetFileDialog(const NavDialogCreationOptions& options,
                                std::span<const OSType> types, NavEventUPP callback,
                                NavObjectFilterUPP filter, void* userData, NavDialogRef* dialog);
// A creator other than '****' adds an item for the type to the format menu.
OSStatus NavCreatePutFileDialog(const NavDialogCreationOptions& options, OSType type,
                                OSType creator, NavEventUPP callback, void* userData,
                                NavDialogRef* dialog);
OSStatus NavCreateChooseFolderDialog(const NavDialogCreationOptions& options, NavEventUPP callback,
                                     NavObjectFilterUPP filter, void* userData,
                                     NavDialogRef* dialog);

// Returns when the user has chosen or cancelled (kErrCancelled).
OSStatus NavDialogRun(NavDialogRef dialog);

enum NavUserAction : uint32_t {
  kNavUserActionNone = 0,
  kNavUserActionCancel = 1,
  kNavUserActionOpen = 2,
  kNavUserActionSaveAs = 3,
  kNavUserActionChoose = 4,
};
WindowRef NavDialogGetWindow(NavDialogRef dialog);
void NavDialogDispose(NavDialogRef dialog);

struct NavReplyRecord {
  Boolean validRecord = false;  // the user chose something
  Boolean replacing = false;    // a file has the name already; the caller deletes it
  Boolean isStationery = false;
  AEDesc selection;  // a list of 'fsrf'; for saving: the folder
  std::u16string saveFileName;
};
static_assert(sizeof(NavReplyRecord) <= 256);
OSStatus NavDialogGetReply(NavDialogRef dialog, NavReplyRecord* reply);

// What a callback may ask of its dialog; beside each what the parameter points to.
enum NavControlMessage : int32_t {
  kNavCtlAddControl,        // ControlObject: one of the callback's own, in the window already
  kNavCtlShowLocation,      // AEDesc, 'fss ' or 'fsrf': a folder, or an item in its folder
  kNavCtlSelectCustomType,  // NavMenuItemSpec
  kNavCtlCancel,            // null
};
OSStatus NavCustomControl(NavDialogRef dialog, NavControlMessage message,
                          const void* parameter = nullptr);

}  // namespace zv
