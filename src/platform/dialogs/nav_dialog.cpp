/*
 * Runs the dialogs that open files, save a file or choose a folder. Run builds the controls, opens
 * a first folder and then takes its input from a prepared test answer or from the modal loop, both
 * of which watch fAction. OpenFolder sets the current folder and lists it; FollowSelection makes
 * the accept button, the name and the preview fit what is selected. Accept or AcceptName hands the
 * result to Finish, which fills fReply. The client's callback hears of the stages through Call.
 */
#include "platform/dialogs/nav_dialog.h"

#include <algorithm>
#include <array>
#include <sstream>
#include <utility>

#include "platform/base/clock.h"
#include "platform/base/core_foundation.h"
#include "platform/base/text_encodings.h"
#include "platform/dialogs/still_image.h"
#include "platform/draw/draw_picture.h"
#include "platform/draw/draw_port.h"
#include "platform/files/catalog.h"
#include "platform/files/file_names.h"
#include "platform/ui/sound.h"
#include "platform/ui/ui_dialogs.h"
#include "platform/ui/ui_host.h"
#include "platform/ui/ui_labels.h"
#include "platform/ui/ui_lists.h"
#include "platform/ui/ui_modal.h"
#include "platform/ui/ui_test.h"
#include "platform/ui/ui_windows.h"

namespace zv {
namespace {

enum NavCommand : uint32_t {
  kAcceptCommand = "acpt"_4,
  kCancelCommand = "cncl"_4,
  kNewFolderCommand = "nfol"_4,
  kPlaceCommand = "plac"_4,
  kPathCommand = "path"_4,
  kUpCommand = "abov"_4,
  kFormatCommand = "frmt"_4,
  kListCommand = "list"_4,
};

// In UTF-16 units, since AcceptName compares it with the size of a u16string.
constexpr size_t kLongestName = 255;
constexpr int64_t kLargestPreview = 50'000'000;  // bytes of the file
constexpr uint32_t kTypingPause = 60;            // ticks after which typing selects afresh

void Complain(const std::u16string& message) {
  Str255 text;
  CopyToPString(message, text);
  int16_t button;
  StandardAlert(kStopAlert, text, nullptr, nullptr, &button);
}

bool AskWhetherToReplace(const std::u16string& name) {
  Str255 text;
  CopyToPString(u"“" + name + u"” already exists. Do you want to replace it?", text);
  AlertStdAlertParamRec options;
  options.defaultText = "Replace"_p;
  options.cancelText = "Cancel"_p;
  options.cancelButton = kAlertCancel;
  // Begins as cancel, so that an alert which sets no button keeps the old file.
  int16_t button = kAlertCancel;
  StandardAlert(kCautionAlert, text, "The old file is deleted."_p, &options, &button);
  return button == kAlertDefault;
}

// What stands behind the last point of a date or a number isn't one.
size_t LengthWithoutExtension(std::u16string_view name) {
  constexpr size_t kLongest = 6;
  const size_t dot = name.rfind(u'.');
  // A name whose only point is the first character, such as ".profile", counts as a name without
  // extension.
  if (dot == name.npos || dot == 0) return name.size();
  const std::u16string_view extension = name.substr(dot + 1);
  const auto isLetter = [](char16_t c) {
    return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z');
  };
  const auto isDigit = [](char16_t c) { return c >= u'0' && c <= u'9'; };
  // "Report.txt" gives 6. "Minutes 12.05" gives its full 13, since "05" has no letter, and so does
  // a name that ends in a point, where the extension is empty.
  const bool isExtension =
      extension.size() <= kLongest && std::ranges::any_of(extension, isLetter) &&
      std::ranges::all_of(extension, [&](char16_t c) { return isLetter(c) || isDigit(c); });
  return isExtension ? dot : name.size();
}

void AppendItem(MenuRef menu, const std::u16string& name) {
  const auto text = CFStringCreateWithCharacters(name.data(), static_cast<int32_t>(name.size()));
  // An empty name becomes a separator. It still takes a place in the menu, so that item n remains
  // element n - 1 of the vector the names come from.
  AppendMenuItemTextWithCFString(menu, text.get(), name.empty() ? kItemSeparator : kItemIgnoreMeta,
                                 0, nullptr);
}

ControlRef MakeButton(WindowRef window, const Rect& bounds, ConstStr255Param title,
                      uint32_t command) {
  const ControlRef button =
      NewControl(window, &bounds, title, true, 0, 0, 1, kThemePushButtonProc, 0);
  SetControlCommandID(button, command);
  return button;
}

void FillList(ControlRef box, const std::vector<NavItem>& items) {
  const ListRef list = GetListBoxList(box);
  LSetDrawingMode(false, list);
  // A count of 0 deletes all rows.
  LDelRow(0, 0, list);
  LAddRow(static_cast<int16_t>(items.size()), 0, list);
  for (size_t row = 0; row < items.size(); ++row) {
    // The cell gets the address of the item, not a copy. Whoever replaces or resizes the vector
    // has to fill the list again before it is drawn or used.
    const NavItem* item = &items[row];
    LSetCell(&item, sizeof item, {static_cast<int16_t>(row), 0}, list);
  }
  LSetDrawingMode(true, list);
}

std::vector<const NavItem*> SelectedOf(ControlRef box, const std::vector<NavItem>& items) {
  std::vector<const NavItem*> selected;
  const ListRef list = GetListBoxList(box);
  // LGetSelect moves `cell` on to the next selected row, and the increment steps past it. Rows
  // have the same numbers as the elements of `items`; the pointers returned are good until that
  // vector changes.
  for (ListCell cell = {0, 0}; LGetSelect(true, &cell, list); ++cell.v)
    selected.push_back(&items[static_cast<size_t>(cell.v)]);
  return selected;
}

void SelectOnly(ControlRef box, const std::vector<NavItem>& items, const FSRef& wanted) {
  const ListRef list = GetListBoxList(box);
  // Goes through all rows, so the old selection is taken away too. When `wanted` isn't in the
  // list, nothing stays selected, and OpenFolder relies on this for the places.
  for (size_t row = 0; row < items.size(); ++row)
    LSetSelect(items[row].ref == wanted, {static_cast<int16_t>(row), 0}, list);
  LAutoScroll(list);
}

}  // namespace

NavDialogObject::NavDialogObject(const NavDialogCreationOptions& options, const NavRules& rules,
                                 std::vector<NavMenuItemSpec> formats, NavEventUPP callback)
    : fOptions(options), fRules(rules), fFormats(std::move(formats)), fCallback(callback) {
  const bool isSheet = options.modality == kNavWindowModal && options.parentWindow;
  const Rect content = {100, 100, 520, 820};
  CreateNewWindow(isSheet ? kSheetWindow : kMovableModalWindow,
                  kWindowStandardHandler | kWindowResizable, &content, &fWindow);
  SetThemeWindowBackground(fWindow, 1, false);
  Str255 title;
  // Indexed by NavKind, like kAcceptTitles in MakeControls and kActions in Finish; a new kind
  // needs its entry at the same position in all three.
  constexpr std::array kTitles = {u"Open", u"Save", u"Choose a Folder"};
  CopyToPString(
      options.windowTitle.empty() ? kTitles[static_cast<size_t>(rules.kind)] : options.windowTitle,
      title);
  SetWTitle(fWindow, title);
}

NavDialogObject::~NavDialogObject() {
  // The field was made in the window, so it goes before the window does.
  fName.reset();
  DisposeWindow(fWindow);
  for (const MenuRef menu : {fPathMenu, fFormatMenu})
    if (menu) ReleaseMenu(menu);
  if (fPreview) KillPicture(fPreview);
}

OSStatus NavDialogObject::Run() {
  if (!UiHasUser()) return kErrCancelled;
  NavCBRec record;
  record.context = this;
  record.window = fWindow;
  if (fCallback) fCallback(kNavCBCustomize, &record, fRules.userData);
  // Only height and width count, not where the client put the rectangle: {0, 0, 40, 200} and {10,
  // 10, 50, 210} both give 40 by 200.
  fCustomSize = {static_cast<int16_t>(record.customRect.bottom - record.customRect.top),
                 static_cast<int16_t>(record.customRect.right - record.customRect.left)};
  MakeControls();

  const NavMemory memory = RecallNavDialog(fOptions.preferenceKey);
  FSRef folder;
  // The remembered folder may have been deleted or renamed since. The order matters: `folder` has
  // a value only after FSPathMakeRef has succeeded.
  const bool isKnown = !memory.folder.empty() && FSPathMakeRef(memory.folder, &folder) == 0 &&
                       IsExistingFolder(folder);
  OpenFolder(isKnown ? folder : FolderToBeginWith());
  // Sent only now, when the controls exist and a folder is listed, so that a client which selects
  // a format or a location in reply finds them.
  Call(kNavCBStart);

  if (std::string answer; UiTakeAnswer("file", answer))
    PlayAnswer(answer);
  else
    RunInWindow();
  Call(kNavCBTerminate);
  return fAction == kNavUserActionCancel ? kErrCancelled : 0;
}

void NavDialogObject::MakeControls() {
  constexpr std::array kAcceptTitles = {"Open"_p, "Save"_p, "Choose"_p};
  const NavLayout layout = LayOut();
  CreateNewMenu(0, 0, &fPathMenu);
  fPathPopup = MakePopup(layout.path, fPathMenu, kPathCommand);
  fUpButton = MakeButton(fWindow, layout.up, "Up"_p, kUpCommand);
  // An empty rectangle in the layout means that there is no format popup. SelectFormat tests for
  // that and then changes no control.
  if (layout.format.right > layout.format.left) {
    CreateNewMenu(0, 0, &fFormatMenu);
    for (const NavMenuItemSpec& format : fFormats) AppendItem(fFormatMenu, format.name);
    fFormatPopup = MakePopup(layout.format, fFormatMenu, kFormatCommand);
  }
  if (fRules.kind == NavKind::kSave) {
    fName = std::make_unique<LineField>(fWindow, layout.name);
    // With the flag, the count leaves out the extension: 6 instead of 10 for "Report.txt".
    fName->SetText(fOptions.saveFileName, fOptions.optionFlags & kNavPreserveFileExtension
                                              ? LengthWithoutExtension(fOptions.saveFileName)
                                              : fOptions.saveFileName.size());
  }
  fPlacesBox = NewListBox(fWindow, &layout.places, {kNavRowHeight, 0}, DrawRow, true);
  SetControlCommandID(fPlacesBox, kPlaceCommand);
  FillList(fPlacesBox, fPlaces);
  fListBox = NewListBox(fWindow, &layout.list, {kNavRowHeight, 0}, DrawRow, true);
  SetControlCommandID(fListBox, kListCommand);
  const bool allowsSeveral =
      fRules.kind == NavKind::kOpen && (fOptions.optionFlags & kNavAllowMultipleFiles);
  LSetSelectionFlags(allowsSeveral ? 0 : kListOnlyOne, GetListBoxList(fListBox));
  if (fRules.kind != NavKind::kOpen)
    fNewFolderButton = MakeButton(fWindow, layout.newFolder, "New Folder"_p, kNewFolderCommand);
  fCancelButton = MakeButton(fWindow, layout.cancel, "Cancel"_p, kCancelCommand);
  fAcceptButton = MakeButton(fWindow, layout.accept,
                             kAcceptTitles[static_cast<size_t>(fRules.kind)], kAcceptCommand);
  SetWindowDefaultButton(fWindow, fAcceptButton);
  SetWindowCancelButton(fWindow, fCancelButton);
  FocusName(fName != nullptr);

  constexpr EventTypeSpec kTypes[] = {{kMouseEvents, kMouseEventDown},
                                      {kTextEvents, kTextEventUnicodeForKey},
                                      {kCommandEvents, kCommandProcess},
                                      {kWindowEvents, kWindowDrawContent},
                                      {kWindowEvents, kWindowBoundsChanged}};
  // The handler holds a bare `this`, so the object has to live as long as the window, which its
  // destructor disposes of.
  InstallEventHandler(GetWindowEventTarget(fWindow), HandleEvent, kTypes, this);
}

ControlRef NavDialogObject::MakePopup(const Rect& bounds, MenuRef menu, uint32_t command) const {
  // Buttons find their menu among those that are installed.
  constexpr int16_t kPopupID = -16480;
  SetMenuID(menu, kPopupID);
  InsertMenu(menu, kHierarchicalMenu);
  const ControlRef popup =
      NewControl(fWindow, &bounds, nullptr, true, 1, kPopupID, 0, kPopupButtonFixedProc, 0);
  // Takes the menu off the list of installed ones but doesn't release it; the destructor does
  // that. The number is free again then, and the second popup uses the same one.
  DeleteMenu(kPopupID);
  SetControlCommandID(popup, command);
  return popup;
}

// Controls are drawn where the caller draws, and that may still be in the window behind.
void NavDialogObject::DrawControl(ControlRef control) const {
  const StPort port;
  SetPortWindowPort(fWindow);
  Draw1Control(control);
}

// `folder` is read again after fPath has been replaced, so a reference into fPath has to be copied
// first, as HandleCommand does. One into fPlaces can be passed as it is, because that vector isn't
// changed here.
void NavDialogObject::OpenFolder(const FSRef& folder) {
  fFolder = folder;
  fTyped.clear();
  fPath = FolderAndThoseAbove(folder);
  DeleteMenuItems(fPathMenu, 1, CountMenuItems(fPathMenu));
  for (const NavItem& above : fPath) AppendItem(fPathMenu, above.name);
  SetControl32BitMaximum(fPathPopup, static_cast<int32_t>(fPath.size()));
  // Item 1 is the open folder itself, and those above it follow. With a single entry there is
  // nothing above, and the Up button is disabled.
  SetControl32BitValue(fPathPopup, 1);
  DrawControl(fPathPopup);
  fPath.size() > 1 ? EnableControl(fUpButton) : DisableControl(fUpButton);
  SelectOnly(fPlacesBox, fPlaces, folder);
  ListAgain();
}

void NavDialogObject::ListAgain() {
  // Points into the old fItems. A new item could get the same address, and FollowSelection would
  // then take it for the one already shown.
  fShown = nullptr;
  fItems = ListNavItems(fFolder, fRules);
  // Cells number their rows with int16_t, so a longer listing is cut at 32767 items.
  fItems.resize(std::min<size_t>(fItems.size(), INT16_MAX));
  FillList(fListBox, fItems);
  DrawControl(fListBox);
  FollowSelection();
}

std::vector<const NavItem*> NavDialogObject::SelectedItems() const {
  return SelectedOf(fListBox, fItems);
}

void NavDialogObject::FollowPlace() {
  const auto places = SelectedOf(fPlacesBox, fPlaces);
  // The modal loop's condition calls this again and again, so it acts only when the selected place
  // isn't the open folder. It needs OpenFolder to keep the selection of fPlacesBox in step: a
  // place left selected would pull the user back out of every other folder.
  if (!places.empty() && places[0]->ref != fFolder) OpenFolder(places[0]->ref);
}

void NavDialogObject::FollowSelection() {
  const auto items = SelectedItems();
  // Saving needs a name with something other than spaces. Choosing a folder works with nothing
  // selected, as the open folder is meant then. Otherwise one selected item that can be chosen or
  // entered is enough.
  const bool canAccept = fName
                             ? fName->Text().find_first_not_of(u' ') != std::u16string::npos
                             : (fRules.kind == NavKind::kChooseFolder && items.empty()) ||
                                   std::any_of(items.begin(), items.end(), [](const NavItem* item) {
                                     return item->canChoose || item->canEnter;
                                   });
  if (canAccept != IsControlEnabled(fAcceptButton))
    canAccept ? EnableControl(fAcceptButton) : DisableControl(fAcceptButton);

  const NavItem* shown = items.size() == 1 ? items[0] : nullptr;
  if (shown == fShown) return;
  fShown = shown;
  // Clicking a file proposes its name. This happens only when the selection changes, because of
  // the return above; otherwise each pass would overwrite what the user types.
  if (fName && shown && !shown->isFolder) fName->SetText(shown->name, shown->name.size());
  const Rect box = LayOut().preview;
  if (box.right <= box.left) return;
  // Set to null at once, so that the destructor doesn't free the old picture again when no new one
  // follows.
  if (fPreview) KillPicture(std::exchange(fPreview, nullptr));
  FSSpec file;
  FSCatalogInfo info;
  ComponentInstance importer = nullptr;
  if (shown && !shown->isFolder &&
      FSGetCatalogInfo(shown->ref, kCatDataSize, &info, nullptr, &file) == 0 &&
      info.dataLogicalSize <= kLargestPreview &&
      GetGraphicsImporterForFile(&file, &importer) == 0) {
    if (GraphicsImportGetAsPicture(importer, &fPreview) != 0) fPreview = nullptr;
    CloseComponent(importer);
  }
  InvalWindowRect(fWindow, &box);
}

bool NavDialogObject::ShowLocation(const AEDesc& location) {
  FSRef item;
  if (AEGetDescData(location, "fsrf"_4, &item, sizeof item) != 0) return false;
  const bool isFolder = IsExistingFolder(item);
  OpenFolder(isFolder ? item : ParentFolderOf(item));
  // Has to come after OpenFolder, which fills fItems. A file that the rules keep out of the list
  // leaves nothing selected.
  if (!isFolder) SelectOnly(fListBox, fItems, item);
  return true;
}

bool NavDialogObject::SelectFormat(OSType creator, OSType type) {
  const auto format = std::find_if(fFormats.begin(), fFormats.end(), [&](const auto& known) {
    return known.creator == creator && known.type == type;
  });
  if (format == fFormats.end()) return false;
  // Popup values count from 1. When the user chose the format in the popup the value is set
  // already; this serves calls from PlayAnswer.
  if (fFormatPopup)
    SetControl32BitValue(fFormatPopup, static_cast<int32_t>(format - fFormats.begin()) + 1);
  // The client hears of the format before the folder is listed again, so the new list can already
  // follow from what it changes in reply.
  Call(kNavCBPopupMenuSelect, nullptr, &*format);
  ListAgain();
  return true;
}

void NavDialogObject::PlayAnswer(const std::string& answer) {
  std::istringstream lines(answer);
  std::vector<FSRef> chosen;
  for (std::string line; fAction == kNavUserActionNone && std::getline(lines, line);) {
    std::istringstream words(line);
    std::string word;
    size_t number = 0;
    if (line == "cancel") {
      Cancel();
    } else if (words >> word && word == "format" && words >> number) {
      // Numbers in an answer count from 1: "format 2" looks for the format with type 1, and
      // "button 2" below presses the custom control at index 1.
      SelectFormat(kNavExtensionItem, static_cast<OSType>(number - 1));
    } else if (word == "button" && words >> number) {
      PressCustomControl(number - 1);
    } else if (fName) {
      const size_t slash = line.rfind('/');
      FSRef folder, replaced;
      // "/tmp/Plan" is split into the folder "/tmp/" and the name "Plan". A line without a slash,
      // or whose folder can't be found, is skipped. No question is asked about an existing file;
      // `replacing` just tells of it.
      if (slash == line.npos || FSPathMakeRef(line.substr(0, slash + 1), &folder) != 0) continue;
      fFolder = folder;
      fReply.saveFileName = CatalogName(line.substr(slash + 1));
      fReply.replacing = FSMakeFSRefUnicode(folder, fReply.saveFileName, &replaced) == 0;
      chosen = {folder};
    } else if (FSRef item; FSPathMakeRef(line, &item) == 0) {
      chosen.push_back(item);
    }
  }
  // A line may have ended the dialog already. If none did and nothing was found, that counts as
  // cancelling, since Finish needs at least one item when there is no name field.
  if (fAction == kNavUserActionNone) chosen.empty() ? Cancel() : Finish(chosen);
}

// As if the user had pressed the control and let it go.
void NavDialogObject::PressCustomControl(size_t index) {
  if (index >= fCustomControls.size()) return;
  Rect bounds;
  GetControlBounds(fCustomControls[index], &bounds);
  EventRecord press = {.what = kMouseDown, .when = TickCount()};
  press.where = {static_cast<int16_t>((bounds.top + bounds.bottom) / 2),
                 static_cast<int16_t>((bounds.left + bounds.right) / 2)};
  CGrafPtr port;
  GetPort(&port);
  // Control bounds are in window coordinates and events in those of the screen. LocalToGlobal
  // converts by the current port, so the window's port is set for it and the caller's put back.
  SetPortWindowPort(fWindow);
  LocalToGlobal(&press.where);
  SetPort(port);
  ControlRef root;  // hidden windows are never active
  if (GetRootControl(fWindow, &root) == 0) ActivateControl(root);
  // The release is queued before the client hears of the press: tracking a control waits for the
  // button to go up, and that happens inside the call below.
  HostPostInput({.kind = HostInputKind::kMouseMoved, .where = press.where});
  HostPostInput({.kind = HostInputKind::kButtonUp, .where = press.where, .button = 1});
  Call(kNavCBEvent, &press);
}

void NavDialogObject::RunInWindow() {
  ShowPlaced();
  UiRunModal(
      fWindow,
      [this] {
        FollowPlace();
        FollowSelection();
        return fAction != kNavUserActionNone;
      },
      [this](EventRecord& record) {
        if (fName) fName->Idle();
        Call(kNavCBEvent, &record);
      });
  // Kept whichever way the dialog ended, so that the next one with the same key begins in this
  // folder, even after Cancel.
  NavMemory memory;
  GetWindowBounds(fWindow, kWindowContentRgn, &memory.window);
  if (FSRefMakePath(fFolder, &memory.folder) == 0)
    RememberNavDialog(fOptions.preferenceKey, memory);
  if (fOptions.modality == kNavWindowModal && fOptions.parentWindow) HideSheetWindow(fWindow);
  HideWindow(fWindow);
}

void NavDialogObject::ShowPlaced() {
  const NavMemory memory = RecallNavDialog(fOptions.preferenceKey);
  const bool isKnown = memory.window.bottom > memory.window.top;
  if (isKnown) SetWindowBounds(fWindow, kWindowContentRgn, &memory.window);
  if (fOptions.modality == kNavWindowModal && fOptions.parentWindow) {
    ShowSheetWindow(fWindow, fOptions.parentWindow);
  } else {
    // A location of -1, -1 means none. One given by the client goes before the remembered
    // position, though the remembered size stays, as MoveWindow changes only the place. With
    // neither, the window goes to the main screen.
    if (fOptions.location.h != -1 || fOptions.location.v != -1)
      MoveWindow(fWindow, fOptions.location.h, fOptions.location.v, false);
    else if (!isKnown)
      RepositionWindow(fWindow, nullptr, kAlertPositionOnMainScreen);
    // A remembered place may lie outside the screens there are now.
    ConstrainWindowToScreen(fWindow, kWindowStructureRgn, 0, nullptr, nullptr);
    ShowWindow(fWindow);
  }
  SelectWindow(fWindow);
}

OSStatus NavDialogObject::HandleEvent(EventHandlerCallRef, EventRef event, void* dialog) {
  auto& self = *static_cast<NavDialogObject*>(dialog);
  bool handled = false;
  switch (GetEventClass(event)) {
    case kMouseEvents: handled = self.HandlePress(event); break;
    case kTextEvents: handled = self.HandleKey(event); break;
    case kCommandEvents: {
      HICommand command;
      handled = GetEventValue(event, kParamDirect, "hcmd"_4, command) &&
                self.HandleCommand(command.commandID);
      break;
    }
    case kWindowEvents: {
      uint32_t change = 0;
      GetEventValue(event, kParamAttributes, "magn"_4, change);
      if (GetEventKind(event) == kWindowDrawContent)
        self.Draw();
      else if (change & kBoundsSizeChanged)
        self.PlaceControls();
      // `handled` stays false for window events, so that other handlers get them as well.
      break;
    }
    default: break;
  }
  return handled ? 0 : int32_t{kEventNotHandledErr};
}

bool NavDialogObject::HandleCommand(uint32_t command) {
  switch (command) {
    case kAcceptCommand: Accept(); return true;
    case kCancelCommand: Cancel(); return true;
    case kNewFolderCommand: MakeFolder(); return true;
    // Only settles the keyboard: a name being typed keeps it, otherwise the list gets it. The
    // folder itself is opened by FollowPlace.
    case kPlaceCommand: FocusName(fName && fName->HasFocus()); return true;
    case kPathCommand:
      // Copied, because OpenFolder replaces fPath while it still uses its argument.
      OpenFolder(FSRef(fPath[static_cast<size_t>(GetControlValue(fPathPopup)) - 1].ref));
      return true;
    case kUpCommand: OpenFolder(ParentFolderOf(fFolder)); return true;
    case kFormatCommand: {
      const NavMenuItemSpec& format =
          fFormats[static_cast<size_t>(GetControlValue(fFormatPopup)) - 1];
      return SelectFormat(format.creator, format.type);
    }
    case kListCommand:
      // A single click needs nothing here, since FollowSelection notices the new selection.
      if (LWasDoubleClick(GetListBoxList(fListBox))) EnterOrAccept();
      return true;
    default: return false;
  }
}

bool NavDialogObject::HandleKey(EventRef event) {
  EventRecord record;
  const std::u16string text = GetEventText(event, kParamText);
  if (text.empty() || !ConvertEventRefToEventRecord(event, &record)) return false;
  switch (static_cast<uint8_t>(record.message)) {
    case kReturnCharacter:
    case kEnterCharacter:
      if (UiFocusedButton(fWindow)) return false;  // which gets it
      // Return accepts only when the button answers the key with something other than 0; Escape
      // below cancels whatever its button answers.
      if (HandleControlKey(fAcceptButton, 0, kReturnCharacter, 0)) Accept();
      return true;
    case kEscapeCharacter:
      HandleControlKey(fCancelButton, 0, kEscapeCharacter, 0);
      Cancel();
      return true;
    case kTabCharacter:
      UiMoveFocus(fWindow, Stops(), record.modifiers & kShiftModifier);
      return true;
    case kUpArrowCharacter:
      // Without Option or Command the arrow goes on to the name field or to the other handlers.
      if (!(record.modifiers & (kOptionModifier | kCommandModifier))) break;
      OpenFolder(ParentFolderOf(fFolder));
      return true;
    case kBackspaceCharacter:
      if (fName && fName->HasFocus()) break;
      OpenFolder(ParentFolderOf(fFolder));
      return true;
    default: break;
  }
  if (fName && fName->HasFocus()) {
    // Of the keys that the field doesn't take, only text with a colon is used up here, with a
    // beep. The rest is reported as not handled.
    if (fName->EditByKey(record)) return true;
    if (text.find(u':') != text.npos) SysBeep(1);  // no name can have one
    return text.find(u':') != text.npos;
  }
  if (text[0] < u' ' || text[0] == kForwardDeleteCharacter || (record.modifiers & kCommandModifier))
    return false;
  if (text == u" " && fTyped.empty()) return false;  // presses what has the focus
  TypeToSelect(text);
  return true;
}

std::vector<FocusStop> NavDialogObject::Stops() const {
  std::vector<FocusStop> stops;
  // The order of the stops is the order in which Tab visits them, beginning with the name.
  if (fName) stops.emplace_back(fName.get());
  for (const ControlRef control : {fPlacesBox, fPathPopup, fUpButton, fListBox, fFormatPopup})
    stops.emplace_back(control);
  stops.insert(stops.end(), fCustomControls.begin(), fCustomControls.end());
  for (const ControlRef button : {fNewFolderButton, fCancelButton, fAcceptButton})
    stops.emplace_back(button);
  return stops;
}

void NavDialogObject::TypeToSelect(const std::u16string& text) {
  // Ticks are sixtieths of a second, so after more than a second a key begins a new search. Text
  // that matched nothing stays in fTyped until then, or until another folder is opened.
  if (TickCount() - fTypedTime > kTypingPause) fTyped.clear();
  fTypedTime = TickCount();
  fTyped += FoldedName(text);
  // Names that begin so come before those that have it within.
  const auto found = std::ranges::min_element(
      fItems, {}, [this](const NavItem& item) { return FoldedName(item.name).find(fTyped); });
  // The names are compared by where the typed text stands in them: for "re" that is 0 in "report",
  // 1 in "area" and npos, the largest number, in "plan". Among equals the first in the list wins.
  // When no name has the text, min_element still returns the first item, which is why the match is
  // tested again.
  if (found == fItems.end() || FoldedName(found->name).find(fTyped) == fTyped.npos) return;
  SelectOnly(fListBox, fItems, found->ref);
  FocusName(false);
}

bool NavDialogObject::HandlePress(EventRef event) {
  EventRecord record;
  if (!ConvertEventRefToEventRecord(event, &record)) return false;
  if (fName && fName->Press(record)) {
    FocusName(true);
    return true;
  }
  CGrafPtr port;
  GetPort(&port);
  SetPortWindowPort(fWindow);
  Point local = record.where;
  GlobalToLocal(&local);
  SetPort(port);
  ControlRef control;
  FindControl(local, fWindow, &control);
  if (control == fListBox) FocusName(false);
  // Presses on the client's own controls go to its callback and count as handled, so that nobody
  // else tracks them too. All others, also those in the list, go on to the standard handler.
  if (std::find(fCustomControls.begin(), fCustomControls.end(), control) == fCustomControls.end())
    return false;
  Call(kNavCBEvent, &record);
  return true;
}

void NavDialogObject::FocusName(bool focus) {
  if (fName) fName->Focus(focus);
  // Either the name or the list has the keyboard. Callers pass true only where there is a name
  // field; without one, nothing would get the keys.
  SetKeyboardFocus(fWindow, focus ? nullptr : fListBox, focus ? 0 : kListBoxPart);
}

void NavDialogObject::Call(NavCallbackMessage message, EventRecord* event,
                           const NavMenuItemSpec* menuItem) {
  if (!fCallback) return;
  // Made anew for each call, since the space for custom controls may move when the window is
  // resized. `event` and `menuItem` are null for messages that have none.
  NavCBRec record = {this, fWindow, LayOut().custom, event, menuItem};
  fCallback(message, &record, fRules.userData);
}

void NavDialogObject::EnterOrAccept() {
  const auto items = SelectedItems();
  // Only a single item can be entered. Its reference is copied, because OpenFolder replaces the
  // items it stands in.
  if (items.size() == 1 && items[0]->canEnter)
    OpenFolder(FSRef(items[0]->ref));
  else
    Accept();
}

void NavDialogObject::Accept() {
  if (fName) return AcceptName();
  std::vector<FSRef> chosen;
  const auto items = SelectedItems();
  for (const NavItem* item : items)
    if (item->canChoose) chosen.push_back(item->ref);
  // With nothing selected that can be chosen, the open folder is the choice.
  if (chosen.empty() && fRules.kind == NavKind::kChooseFolder) chosen = {fFolder};
  // Items that can't be chosen were left out above. If nothing remains, a single folder is entered
  // instead; with several the dialog simply stays open.
  if (!chosen.empty())
    Finish(chosen);
  else if (items.size() == 1 && items[0]->canEnter)
    OpenFolder(FSRef(items[0]->ref));
}

// Names may have slashes, so only what leads to a folder on the disk is a path. False: to nothing
// but a folder, which is open now.
bool NavDialogObject::FollowTypedPath() {
  const std::u16string text = fName->Text();
  if (!text.starts_with(u'/')) return true;
  std::string path;
  TextFromUnicode(text, kTextEncodingUTF8, path);
  FSRef folder;
  const bool isFolder = FSPathMakeRef(path, &folder) == 0 && IsExistingFolder(folder);
  // "/tmp/Plan", where Plan isn't a folder, opens "/tmp/" and leaves "Plan" as the name. If
  // "/tmp/" weren't there either, the whole text would stay a name with slashes.
  if (!isFolder && FSPathMakeRef(path.substr(0, path.rfind('/') + 1), &folder) != 0) return true;
  OpenFolder(folder);
  // A path to a folder holds no name for the file, so the proposed one comes back, and the false
  // below keeps AcceptName from saving at once.
  const std::u16string name = isFolder ? fOptions.saveFileName : text.substr(text.rfind(u'/') + 1);
  fName->SetText(name, name.size());
  return !isFolder;
}

void NavDialogObject::AcceptName() {
  // Comes first, because it may change both fFolder and the text of the field, which are read
  // below.
  if (!FollowTypedPath()) return;
  std::u16string name = fName->Text();
  const std::u16string& proposed = fOptions.saveFileName;
  // With "Untitled.txt" proposed, "Report" becomes "Report.txt", while "Report.pdf" keeps its own
  // extension. A proposal without one adds nothing. The length is tested afterwards, with the
  // extension counted in.
  if ((fOptions.optionFlags & kNavPreserveFileExtension) &&
      LengthWithoutExtension(name) == name.size())
    name += proposed.substr(LengthWithoutExtension(proposed));
  std::string diskName;
  if (name.size() > kLongestName || DiskName(name, &diskName) != 0)
    return Complain(u"No file can have this name. Choose a shorter one without “:”.");

  FSRef existing;
  fReply.replacing = FSMakeFSRefUnicode(fFolder, name, &existing) == 0;
  if (fReply.replacing && IsExistingFolder(existing))
    return Complain(u"“" + name + u"” is a folder. Choose another name.");
  // Answering no leaves fAction as it is, so the dialog stays open for another name.
  if (fReply.replacing && !AskWhetherToReplace(name)) return;
  fReply.saveFileName = name;
  // When saving, the selection is the folder; the name of the file is in saveFileName.
  Finish({fFolder});
}

void NavDialogObject::MakeFolder() {
  const std::u16string name = AskForFolderName();
  // No name means that the user has changed his mind, so there is no complaint.
  if (name.empty()) return;
  FSRef folder;
  switch (FSCreateDirectoryUnicode(fFolder, name, kCatNone, nullptr, &folder)) {
    case 0: return OpenFolder(folder);
    case kErrExists: return Complain(u"“" + name + u"” exists already.");
    case kErrBadName: return Complain(u"No folder can have this name.");
    default: return Complain(u"You can't make folders here.");
  }
}

void NavDialogObject::Finish(const std::vector<FSRef>& selection) {
  constexpr std::array kActions = {kNavUserActionOpen, kNavUserActionSaveAs, kNavUserActionChoose};
  AECreateList(&fReply.selection);
  // Index 0 appends to the end of the list.
  for (const FSRef& ref : selection) AEPutPtr(&fReply.selection, 0, "fsrf"_4, &ref, sizeof ref);
  FSCatalogInfo info;
  // Reads the first item, so without a name field `selection` mustn't be empty. With several
  // files, only the first decides about stationery.
  if (!fName && FSGetCatalogInfo(selection[0], kCatFinderInfo, &info) == 0)
    fReply.isStationery = (info.finderInfo.fdFlags & kFlagStationery) != 0;
  fReply.validRecord = true;
  // Ends the loops of RunInWindow and PlayAnswer, and tells Run that the dialog wasn't cancelled.
  fAction = kActions[static_cast<size_t>(fRules.kind)];
}

}  // namespace zv
